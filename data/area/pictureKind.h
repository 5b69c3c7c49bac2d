// Where the picture of an area comes from, as its column DriverIP tells.
#pragma once
#include <QString>

enum class PictureKind {
    Still, // its plan or photo, if it has one
    LocalCamera,
    StateVideo, // a video that tells how the area does
    NetworkCamera
};
inline constexpr QStringView stateVideo = u"<VIDEO_DEMO>";

// The number of a camera, the sign of the videos, or the address of a network camera.
PictureKind pictureKind(const QString &driver);
