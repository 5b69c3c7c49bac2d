/*
 * Keeps pictures in a list whose positions, counted from 1, are their numbers, and caches combined
 * pairs until a picture is replaced or the list is cleared.
 */
#include "platform/ui/ImageList.h"

#include <QPainter>

namespace ui {

int ImageList::add(const QString &key, const QPixmap &picture, const QString &tag) {
    const int known = numberOf(key);
    if (!known) {
        m_images.append({key, picture, tag});
        return count();
    }
    m_images[known - 1] = {key, picture, tag};
    m_overlays.clear();
    return known;
}

void ImageList::clear() {
    m_images.clear();
    m_overlays.clear();
}

int ImageList::numberOf(const QString &key) const {
    // An empty key finds nothing, so each picture added under one is appended.
    for (int i = 0; i < count() && !key.isEmpty(); ++i) {
        if (m_images.at(i).key == key)
            return i + 1;
    }
    return 0;
}

QPixmap ImageList::picture(int number) const {
    return m_images.value(number - 1).picture;
}

QPixmap ImageList::overlay(int base, int badge) {
    QPixmap &combined = m_overlays[{base, badge}];
    if (combined.isNull()) {
        combined = picture(base);
        if (const QPixmap over = picture(badge); !combined.isNull() && !over.isNull()) {
            // Painting detaches the copy, so the base picture in m_images stays unchanged.
            QPainter painter(&combined);
            painter.drawPixmap(combined.rect(), over);
        }
    }
    return combined;
}

} // namespace ui
