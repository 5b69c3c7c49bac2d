// Two stores of settings, one of the user and one of the machine. Keys are paths with "\" between the parts.
#pragma once
#include <QStringList>
#include <optional>

namespace registry {

enum class Root { User, Machine };

bool keyExists(Root root, const QString &key);
void makeKey(Root root, const QString &key);
// Names of the keys right below it.
QStringList keysBelow(Root root, const QString &key);
// "" when the key or the value is missing.
QString read(Root root, const QString &key, const QString &name);
// Makes the key. A number becomes a whole one of 32 bits, except an IPv4 address; a text is trimmed.
// False: the store cannot be written.
bool write(Root root, const QString &key, const QString &name, const QString &value);

// The same by a full path that begins with "HKCU\" or "HKLM\" and ends with the name of the value.
std::optional<QString> readPath(const QString &path);
bool writePath(const QString &path, const QString &value);

// A name (of a company, a process) as one part of a key, whatever characters it holds.
QString keyPart(const QString &name);

// Where both stores are kept; empty: in the user's and the machine's settings folders.
void useFolder(const QString &folder);

} // namespace registry
