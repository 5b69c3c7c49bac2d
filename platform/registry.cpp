#include "platform/registry.h"

#include <QFileInfo>
#include <QHostAddress>
#include <QSettings>
#include <QStandardPaths>
#include <QUrl>
#include <cmath>
#include <limits>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace registry {
namespace {

// Keeps a key without values in the file.
constexpr auto KeyMark = "@";

// Programs that are started from here get it, too.
constexpr auto givenFolder = "TARSK_SETTINGS";
// An installation with several users makes this folder and lets them write there.
const QString sharedFolder = u"/etc/tarsk"_s;

QString fileOf(Root root) {
    const QString name = root == Root::User ? u"/user.ini"_s : u"/machine.ini"_s;
    if (const QString folder = qEnvironmentVariable(givenFolder); !folder.isEmpty())
        return folder + name;
    if (root == Root::Machine && QFileInfo(sharedFolder).isWritable())
        return sharedFolder + name;
    return QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) + u"/tarsk"_s + name;
}

// Letter case does not count in keys and names.
QString group(const QString &key) {
    return QString(key).replace(u'\\', u'/').toLower();
}

struct Path {
    Root root;
    QString key;
    QString name;
};

Path split(const QString &path) {
    const qsizetype rootEnd = path.indexOf(u'\\');
    const qsizetype nameStart = path.lastIndexOf(u'\\') + 1;
    return {path.startsWith(u"HKLM"_s) ? Root::Machine : Root::User,
            path.mid(rootEnd + 1, qMax(nameStart - rootEnd - 2, 0)), path.mid(nameStart)};
}

bool isDottedAddress(const QString &text) {
    return text.count(u'.') == 3 && QHostAddress(text).protocol() == QAbstractSocket::IPv4Protocol;
}

QString stored(const QString &value) {
    const QString text = value.trimmed();
    if (text.size() > 1 && text[0] == u'0' && text[1].isDigit())
        return text; // a telephone number or a password would lose its zero
    bool isNumber = false;
    const double number = std::nearbyint(text.toDouble(&isNumber));
    const bool fits = isNumber && std::abs(number) <= std::numeric_limits<quint32>::max();
    return fits && !isDottedAddress(text) ? QString::number(qint64(number)) : text;
}

} // namespace

bool keyExists(Root root, const QString &key) {
    QSettings settings(fileOf(root), QSettings::IniFormat);
    settings.beginGroup(group(key));
    return !settings.allKeys().isEmpty();
}

void makeKey(Root root, const QString &key) {
    QSettings(fileOf(root), QSettings::IniFormat)
        .setValue(group(key) + u'/' + QLatin1String(KeyMark), QString());
}

QStringList keysBelow(Root root, const QString &key) {
    QSettings settings(fileOf(root), QSettings::IniFormat);
    settings.beginGroup(group(key));
    return settings.childGroups();
}

QString read(Root root, const QString &key, const QString &name) {
    const QSettings settings(fileOf(root), QSettings::IniFormat);
    // What people write into the file without quotes is a list as soon as it holds a comma.
    return settings.value(group(key) + u'/' + name.toLower()).toStringList().join(u',');
}

bool write(Root root, const QString &key, const QString &name, const QString &value) {
    QSettings settings(fileOf(root), QSettings::IniFormat);
    settings.setValue(group(key) + u'/' + name.toLower(), stored(value));
    settings.sync();
    // Passwords stand there, too: only those who may write into a shared folder read them.
    const QString file = settings.fileName();
    QFile::Permissions readers = QFile::ReadOwner | QFile::WriteOwner;
    if (file.startsWith(sharedFolder) &&
        ::chown(QFile::encodeName(file).constData(), uid_t(-1), QFileInfo(sharedFolder).groupId()) == 0)
        readers |= QFile::ReadGroup | QFile::WriteGroup;
    QFile::setPermissions(file, readers);
    return settings.status() == QSettings::NoError;
}

std::optional<QString> readPath(const QString &path) {
    const auto [root, key, name] = split(path);
    const QVariant value =
        QSettings(fileOf(root), QSettings::IniFormat).value(group(key) + u'/' + name.toLower());
    return value.isValid() ? std::optional(value.toString()) : std::nullopt;
}

bool writePath(const QString &path, const QString &value) {
    const auto [root, key, name] = split(path);
    return write(root, key, name, value);
}

QString keyPart(const QString &name) {
    return QString::fromLatin1(QUrl::toPercentEncoding(name, " "));
}

void useFolder(const QString &folder) {
    qputenv(givenFolder, folder.toUtf8());
}

} // namespace registry
