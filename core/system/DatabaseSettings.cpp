/*
 * Reads a text file of names and values into the account, line by line; names it does not know are
 * passed over, and of a repeated name the last line counts.
 */
#include "core/system/DatabaseSettings.h"

using namespace Qt::StringLiterals;

bool readDatabaseSettings(const QString &file, DatabaseAccount &account) {
    QFile settings(file);
    if (!settings.open(QIODevice::ReadOnly))
        return false;
    account.file = file;
    // The names map to the account's own fields, so a match below writes straight into it.
    const QMap<QString, QString *> texts{{u"driver"_s, &account.driver},
                                         {u"host"_s, &account.host},
                                         {u"user"_s, &account.user},
                                         {u"password"_s, &account.password},
                                         {u"directorySchema"_s, &account.directorySchema},
                                         {u"updateServer"_s, &account.updateServer},
                                         {u"company"_s, &account.company}};
    for (const QString &line : QString::fromUtf8(settings.readAll()).split(u'\n')) {
        // Only the first sign divides: "password=a=b" gives "a=b". Trimming also removes the
        // carriage return of Windows line ends.
        const qsizetype sign = line.indexOf(u'=');
        const QString name = line.left(sign).trimmed();
        const QString value = line.mid(sign + 1).trimmed();
        if (QString *text = texts.value(name))
            *text = value;
        else if (name == u"port"_s)
            account.port = value.toInt();
    }
    return true;
}
