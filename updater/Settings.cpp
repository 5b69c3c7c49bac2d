#include "updater/Settings.h"

#include "platform/paths.h"

#include <QFile>
#include <QMap>
#include <optional>

using namespace Qt::StringLiterals;

namespace updater {

static constexpr QChar scrambledMark = u'~';

QString UnscrambleText(const QString &text) {
    QString result = text;
    for (qsizetype i = 0; i < text.size(); ++i)
        result[i] = QChar(text[i].unicode() ^ char16_t(i + 1));
    return result;
}

static QString scrambled(const QString &text) {
    return scrambledMark + QLatin1String(UnscrambleText(text).toUtf8().toBase64());
}

// Nothing for a text in plain view, also for a password that only begins as scrambled ones do.
static std::optional<QString> unscrambled(const QString &value) {
    const QString text = UnscrambleText(QString::fromUtf8(QByteArray::fromBase64(value.mid(1).toLatin1())));
    const bool isReadable = !text.isEmpty() && std::none_of(text.begin(), text.end(), [](QChar letter) {
        return letter.category() == QChar::Other_Control;
    });
    return isReadable && scrambled(text) == value ? std::optional(text) : std::nullopt;
}

// Values are taken as they stand: passwords may hold any character.
Settings Settings::read(const QString &folder) {
    const QString path = folder + u"/Z9Updater.ini"_s;
    Settings settings;
    const QMap<QString, QString *> texts{{u"port"_s, &settings.port},
                                         {u"certificates"_s, &settings.certificates}};
    const QMap<QString, QString *> secrets{{u"account1"_s, &settings.accounts[0].user},
                                           {u"password1"_s, &settings.accounts[0].password},
                                           {u"account2"_s, &settings.accounts[1].user}};
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return settings;
    QStringList lines = QString::fromUtf8(file.readAll()).split(u'\n');
    file.close();
    bool isPlain = false;
    for (QString &line : lines) {
        const QString name = line.section(u'=', 0, 0).trimmed(), value = line.section(u'=', 1).trimmed();
        if (name == u"tls")
            settings.tls = value != u"0";
        else if (QString *text = texts.value(name))
            *text = value;
        QString *secret = secrets.value(name);
        if (!secret || value.isEmpty())
            continue;
        const std::optional<QString> former = unscrambled(value);
        *secret = former.value_or(value);
        if (former)
            continue;
        line = name + u'=' + scrambled(value);
        isPlain = true;
    }
    if (isPlain)
        paths::write(path, lines.join(u'\n').toUtf8());
    return settings;
}

} // namespace updater
