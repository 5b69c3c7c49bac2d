// Which version this program is. The company's database must have the same one.
#pragma once
#include <QStringView>

namespace programversion {

inline constexpr QStringView version = u"202407"; // year and month
inline constexpr int build = 684;

} // namespace programversion
