#include "updater/Settings.h"

#include <QSettings>

using namespace Qt::StringLiterals;

namespace updater {
namespace {

constexpr QChar scrambledMark = u'~';

QString readScrambled(QSettings &file, const QString &key) {
    const QString value = file.value(key).toString();
    if (value.startsWith(scrambledMark))
        return UnscrambleText(QString::fromUtf8(QByteArray::fromBase64(value.mid(1).toLatin1())));
    if (!value.isEmpty())
        file.setValue(key, scrambledMark + QString::fromLatin1(UnscrambleText(value).toUtf8().toBase64()));
    return value;
}

} // namespace

QString UnscrambleText(const QString &text) {
    QString result = text;
    for (qsizetype i = 0; i < text.size(); ++i)
        result[i] = QChar(text[i].unicode() ^ char16_t(i + 1));
    return result;
}

Settings Settings::read(const QString &folder) {
    QSettings file(folder + u"/Z9Updater.ini"_s, QSettings::IniFormat);
    Settings settings;
    settings.port = file.value(u"port"_s, settings.port).toString();
    settings.tls = file.value(u"tls"_s, u"1"_s).toString() != u"0";
    settings.certificates = file.value(u"certificates"_s).toString();
    settings.accounts[0] = {readScrambled(file, u"account1"_s), readScrambled(file, u"password1"_s)};
    settings.accounts[1] = {readScrambled(file, u"account2"_s), {}};
    return settings;
}

} // namespace updater
