// What is left of a camera's picture for the detection areas: black and white, at the processing size.
#pragma once
#include "console/vision/imaging/cPictureEx.h"

namespace console {

class ProcessedPicture {
public:
    explicit ProcessedPicture(QSize size) : m_size(size) { m_picture.setBoundPictureBox(&m_box); }

    // The number of the error, 0 for none; then the last picture stays.
    int load(QString file);
    bool isEmpty() const { return m_reference.isEmpty(); }
    const QPixmap &seen() const { return m_seen; } // as the camera sent it
    QPixmap picture() const { return m_picture.picture(); }
    QSize size() const { return m_size; }

    // Without a picture areas have the value 0, and there is no pulse.
    double valueOf(const AreaSet &areas, int index) const;
    bool isPulse(const AreaSet &areas) const;

private:
    QSize m_size;
    ui::PictureBox m_box; // never shown: it takes the processing size
    cPictureEx m_picture;
    QPixmap m_seen;
    ImageBits m_reference;
};

// Fitted into the room that the box has got in its window. The pixels of a processed picture stay sharp: each
// becomes as many as there is room for.
enum class Fit { Smooth, Pixels };
void showFitted(ui::PictureBox &box, const QRect &room, const QPixmap &picture, Fit fit);

} // namespace console
