// Libraries that a customer or the maker puts beside the programs. That one is missing is the normal case.
#pragma once
#include <QString>

namespace addons {

// The path of the library in the program folder; empty when it isn't installed.
QString find(const QString &name);

// A function that the library exports under its plain C name. It stays loaded until the program ends.
// nullptr, with the reason, when the library can't be loaded or lacks the function.
QFunctionPointer resolve(const QString &path, const char *function, QString &error);

} // namespace addons
