// Pictures by key or by number from 1, each with a tag.
#pragma once
#include "platform/ui/Control.h"

#include <QPixmap>

namespace ui {

class ImageList : public QObject, public Control {
    Q_OBJECT

public:
    explicit ImageList(QObject *parent = nullptr) : QObject(parent), Control(this) {}

    // The number of the new picture. An existing key gets the new picture and keeps its number.
    int add(const QString &key, const QPixmap &picture, const QString &tag = {});
    void clear();
    int count() const { return int(m_images.size()); }
    // 0 for an unknown key.
    int numberOf(const QString &key) const;
    QPixmap picture(int number) const;
    QPixmap picture(const QString &key) const { return picture(numberOf(key)); }
    // The first picture with the second one over it; made once and kept.
    QPixmap overlay(int base, int badge);

private:
    struct Image {
        QString key;
        QPixmap picture;
        QString tag;
    };
    QList<Image> m_images;
    QHash<std::pair<int, int>, QPixmap> m_overlays;
};

} // namespace ui
