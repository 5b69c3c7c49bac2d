#include "console/vision/ProcessedPicture.h"

namespace console {

int ProcessedPicture::load(QString file) {
    if (const int error = m_picture.LoadFromFile(file))
        return error;
    m_seen = m_picture.picture();
    m_picture.ResizeImage(m_size.width(), m_size.height());
    m_picture.ProcessImage(cPictureEx::BlackWhite);
    if (m_reference.isEmpty())
        mGDI::SizeLikeSharedImage(m_reference);
    mGDI::CopyFirstChannel(m_reference, m_size.width(), m_size.height());
    return 0;
}

double ProcessedPicture::valueOf(const AreaSet &areas, int index) const {
    return isEmpty() ? 0 : mGDI::AreaValue(areas, index, m_reference, m_size.width(), m_size.height());
}

bool ProcessedPicture::isPulse(const AreaSet &areas) const {
    return !isEmpty() && mGDI::EvaluateAreas(areas, m_reference, m_size.width(), m_size.height());
}

void showFitted(ui::PictureBox &box, const QRect &room, const QPixmap &picture, Fit fit) {
    if (picture.isNull())
        return;
    QSize size = picture.size().scaled(room.size(), Qt::KeepAspectRatio).expandedTo({1, 1});
    if (const int step = size.width() / picture.width(); fit == Fit::Pixels && step > 0)
        size = step * picture.size();
    QRect place({}, size);
    place.moveCenter(room.center());
    box.setGeometry(place);
    box.setPicture(picture.scaled(size, Qt::IgnoreAspectRatio,
                                  fit == Fit::Smooth ? Qt::SmoothTransformation : Qt::FastTransformation));
}

} // namespace console
