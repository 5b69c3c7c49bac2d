/*
 * Sorts a text by its form into one of the picture sources.
 */
#include "data/area/pictureKind.h"

#include <QHostAddress>

PictureKind pictureKind(const QString &driver) {
    if (driver == stateVideo)
        return PictureKind::StateVideo;
    // QHostAddress also accepts short forms such as 12; without counting dots, a camera number
    // would pass as an address.
    if (driver.count(u'.') == 3 && QHostAddress(driver).protocol() == QAbstractSocket::IPv4Protocol)
        return PictureKind::NetworkCamera;
    const bool isNumber =
        !driver.isEmpty() && std::all_of(driver.begin(), driver.end(), [](QChar c) { return c.isDigit(); });
    return isNumber ? PictureKind::LocalCamera : PictureKind::Still;
}
