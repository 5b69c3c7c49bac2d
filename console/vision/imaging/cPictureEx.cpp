#include "console/vision/imaging/cPictureEx.h"
#include "console/vision/imaging/mPalette.h"

#include <QFileInfo>

using namespace Qt::StringLiterals;

namespace console {
namespace {

enum FileErrors { FileNotFound = 53, ObjectNotSet = 91, InvalidPicture = 481 };

QString localPath(const QString &path) {
    return QString(path).replace(u'\\', u'/');
}

int fileTypeOf(const QString &path) {
    const QString ending = path.right(3).toUpper();
    return ending == u"JPG" || ending == u"PEG" ? 2 : ending == u"GIF" ? 3 : 1;
}

// Chooses the pixel in the middle of those that one of the new ones stands for: the values of detection
// areas depend on single pixels.
QImage stretched(const QImage &picture, int width, int height) {
    const QImage from = picture.convertToFormat(QImage::Format_ARGB32_Premultiplied);
    QImage to(width, height, from.format());
    const auto sourceOf = [](int place, int size, int sourceSize) {
        return int((2 * qint64(place) + 1) * sourceSize / (2 * qint64(size)));
    };
    for (int y = 0; y < height; ++y) {
        const auto *source =
            reinterpret_cast<const QRgb *>(from.constScanLine(sourceOf(y, height, from.height())));
        auto *line = reinterpret_cast<QRgb *>(to.scanLine(y));
        for (int x = 0; x < width; ++x)
            line[x] = source[sourceOf(x, width, from.width())];
    }
    return to;
}

ImageBits cut(const ImageBits &picture, const QRect &part) {
    ImageBits result(part.width(), part.height());
    for (int y = 0; y < part.height(); ++y)
        std::copy_n(picture.pixel(part.left(), part.top() + y), 3 * part.width(), result.line(y));
    return result;
}

void paste(const ImageBits &part, ImageBits &picture, QPoint at) {
    for (int y = 0; y < part.height(); ++y)
        std::copy_n(part.line(y), 3 * part.width(), picture.pixel(at.x(), at.y() + y));
}

} // namespace

cPictureEx::cPictureEx() {
    forward(m_filter);
    forward(m_histogram);
    forward(m_imgProcess);
}

cPictureEx::~cPictureEx() {
    SharedImageBits = {};
}

void cPictureEx::forward(const PictureWork &work) {
    connect(&work, &PictureWork::ProgressInit, this, &PictureWork::ProgressInit);
    connect(&work, &PictureWork::ProgressChanged, this, &PictureWork::ProgressChanged);
    connect(&work, &PictureWork::ProgressEnd, this, &PictureWork::ProgressEnd);
}

ui::PictureBox &cPictureEx::box() const {
    if (!m_box)
        throw RunTimeError(ObjectNotSet, u"Object variable not set"_s);
    return *m_box;
}

void cPictureEx::setPicture(const QPixmap &picture) {
    SharedImageBits = {};
    box().setPicture(picture);
    mGDI::GetImageBits(box(), SharedImageBits);
}

void cPictureEx::remember(const QString &path, int type) {
    m_lastFile = QFileInfo(localPath(path)).fileName();
    m_fileType = type;
}

int cPictureEx::LoadFromFile(QString &path) {
    if (path.isEmpty())
        path = m_lastFile;
    if (!QFileInfo(localPath(path)).isFile())
        return FileNotFound;
    const QPixmap picture = ui::loadPixmap(path);
    if (picture.isNull())
        return InvalidPicture;
    try {
        setPicture(picture);
    } catch (const RunTimeError &error) {
        return error.number();
    }
    remember(path, fileTypeOf(path));
    return 0;
}

int cPictureEx::SaveToFile(QString &path) {
    if (path.isEmpty())
        path = m_lastFile;
    try {
        if (!picture().save(localPath(path), "BMP"))
            return RunTimeError::PathAccess;
    } catch (const RunTimeError &error) {
        return error.number();
    }
    remember(path, 1);
    return 0;
}

// No filter runs here that could read it.
int cPictureEx::LoadFromFileMSF(const QString &path) {
    return path.isEmpty() ? -1 : int(InvalidPicture);
}

int cPictureEx::SaveToFileMSF(QString &path) {
    if (path.isEmpty())
        path = m_lastFile;
    if (path.isEmpty())
        return -1;
    if (!m_box)
        return ObjectNotSet;
    if (!m_formats.MsoSavePicture(localPath(path), box()))
        return RunTimeError::PathAccess;
    remember(path, fileTypeOf(path));
    return 0;
}

void cPictureEx::SetSelectedArea(int left, int top, int width, int height) {
    m_selection = width == 0 ? QRect() : QRect(left, top, width, height);
}

void cPictureEx::Balance(int type, int amount, int channel) {
    ImageBits preview = SharedImageBits;
    if (type == Brightness)
        m_imgProcess.ChangeBrightness(preview, amount, channel);
    else if (type == Contrast)
        m_imgProcess.ChangeContrast(preview, amount, channel);
    else if (type == Gamma)
        m_imgProcess.ChangeGamma(preview, amount, channel);
    mGDI::SetImageBits(box(), preview);
}

void cPictureEx::UpdateChanges(bool update) {
    if (!update)
        box().clear();
    keepDrawing();
}

void cPictureEx::keepDrawing() {
    box().setPicture(box().image());
}

void cPictureEx::ApplyFilter(int filter, int kernelSize, int power, int spread) {
    if (power != 0)
        m_filter.setFilterPower(power);
    if (kernelSize != 0)
        m_filter.setKernelSize(kernelSize);
    if (spread != 0)
        m_filter.setGaussian_SD(float(spread));
    switch (filter) {
    case 0:
    case 1:
        m_filter.Convolve(SharedImageBits, filter + 1);
        break;
    case 2:
        m_filter.DeConvolve(SharedImageBits, cFilter::Gaussian);
        break;
    case 3:
        m_filter.EdgeDetection(SharedImageBits, cFilter::FirstEdge, 0, true);
        break;
    case 4:
    case 5:
    case 6:
        m_filter.RankFilter(SharedImageBits, filter - 3);
        break;
    case 7:
    case 8:
    case 9:
        m_filter.DeConvolve(SharedImageBits, cFilter::Exponential);
        break;
    }
    mGDI::SetImageBits(box(), SharedImageBits);
    keepDrawing();
}

void cPictureEx::Crop(int x, int y, int width, int height) {
    const QPixmap whole = picture();
    box().setPicture({});
    box().drawPicture(whole, QRectF(x, y, width, height), QRectF(0, 0, width, height));
    setPicture(box().image());
}

void cPictureEx::ResizeImage(int width, int height) {
    box().resize(width, height);
    if (m_useResampling) {
        m_imgProcess.Resample(SharedImageBits, width, height);
        box().setPicture({});
        mGDI::SetImageBits(box(), SharedImageBits);
        keepDrawing();
        return;
    }
    const QImage whole = picture().toImage();
    box().setPicture({});
    if (!whole.isNull())
        box().drawPicture(QPixmap::fromImage(stretched(whole, width, height)), {},
                          QRectF(0, 0, width, height));
    setPicture(box().image());
}

void cPictureEx::ProcessImage(int operation, int amount, int flipDirection, int rotateDirection) {
    const int height = SharedImageBits.height();
    // Lines count from the bottom.
    const QRect selected = QRect(m_selection.left(), height - m_selection.top() - m_selection.height(),
                                 m_selection.width(), m_selection.height()) &
                           QRect(0, 0, SharedImageBits.width(), height);
    if (selected.isEmpty() || operation == Rotate) {
        process(SharedImageBits, operation, amount, flipDirection, rotateDirection);
    } else {
        ImageBits part = cut(SharedImageBits, selected);
        process(part, operation, amount, flipDirection, rotateDirection);
        paste(part, SharedImageBits, selected.topLeft());
    }
    if (operation == Rotate)
        box().resize(SharedImageBits.width(), SharedImageBits.height());
    box().setPicture({});
    mGDI::SetImageBits(box(), SharedImageBits);
    keepDrawing();
}

void cPictureEx::process(ImageBits &picture, int operation, int amount, int flipDirection,
                         int rotateDirection) {
    switch (operation) {
    case AddNoise:
        return m_imgProcess.AddNoise(picture, amount);
    case Equalize:
        return m_histogram.EqualizeHisto(picture, cHistogram::Average);
    case BathRoom:
        return m_imgProcess.BathRoom(picture);
    case Caricature:
        m_imgProcess.Caricature(picture, 0, 0);
        return m_imgProcess.Pixelize(picture, 5);
    case Fade:
        return m_imgProcess.Fade(picture, amount);
    case FishEye:
        return m_imgProcess.FishEye(picture, 0, 0);
    case Swirle:
        return m_imgProcess.Swirle(picture, float(amount), 0, 0);
    case Melt:
        return m_imgProcess.Melt(picture);
    case Negative:
        return m_imgProcess.Negative(picture);
    case Pixelize:
        return m_imgProcess.Pixelize(picture, amount);
    case Relief:
        return m_imgProcess.Relief(picture);
    case Flip:
        return m_imgProcess.Flip(picture, flipDirection);
    case Rotate:
        return m_imgProcess.Rotate(picture, rotateDirection);
    case BlackWhite:
        return m_imgProcess.BlackWhite(picture);
    case GrayScale:
        return m_imgProcess.GrayScale(picture);
    case ReduceColors:
        mPalette::InitPalette();
        return m_imgProcess.ReduceColors(picture, amount != 0);
    case Colourise:
        return m_imgProcess.Colourise(picture, float(amount));
    }
}

} // namespace console
