// What a stop, or an issue of a consumption, is called until somebody has explained it.
#pragma once
#include <QString>

inline const QString unjustified = QStringLiteral("FAI");
