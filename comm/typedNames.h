// Names of terminals, which messages carry.
#pragma once
#include <QString>

namespace VarnekUti {

bool IsInvalidDeviceName(const QString &name);

} // namespace VarnekUti
