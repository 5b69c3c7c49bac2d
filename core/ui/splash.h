// What the first windows of all programs look like.
#pragma once
#include <QPixmap>

namespace splash {

inline const QColor accent(0, 120, 215);

// A pale hall behind the texts, with the sign of the system at the top left.
QPixmap background(const QSize &size);

} // namespace splash
