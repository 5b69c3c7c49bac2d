/*
 * Writes a service as the text of a systemd unit and reads it back. unitText puts display name and
 * user through line and the command through commandLine, which quotes each word; readUnit undoes
 * this with unquoted and the same table of escapes, so a change on one side needs its counterpart
 * on the other. Reading takes up description, user and command and passes over other lines.
 */
#include "platform/unitFile.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace services {
namespace {

constexpr auto SystemAccount = "LocalSystem"_L1;
constexpr auto ThisComputer = ".\\"_L1;

// Two characters of the file for one of the text.
constexpr std::pair<QLatin1StringView, QLatin1StringView> escapes[] = {
    {"\\"_L1, "\\\\"_L1}, {"\""_L1, "\\\""_L1}, {"\n"_L1, "\\n"_L1},
    {"\r"_L1, "\\r"_L1},  {"%"_L1, "%%"_L1},    {"$"_L1, "$$"_L1},
};

QString quoted(QString text) {
    // The backslash must come first in the table: later replacements add backslashes of their own,
    // which it would double. A line break becomes \n, not \\n.
    for (const auto &[plain, escaped] : escapes)
        text.replace(plain, escaped);
    return u'"' + text + u'"';
}

// Reads only what stands between quotes, as quoted writes it; anything outside them is passed
// over. In "a\"b" the pair \" is taken as one character and skipped whole, so its quote doesn't
// end the word.
QStringList unquoted(const QString &line) {
    QStringList words;
    bool isInside = false;
    for (qsizetype i = 0; i < line.size(); ++i) {
        if (line[i] == u'"') {
            isInside = !isInside;
            if (isInside)
                words.append(QString());
            continue;
        }
        if (!isInside)
            continue;
        const QStringView pair = QStringView(line).mid(i, 2);
        const auto escape =
            std::ranges::find_if(escapes, [&](const auto &each) { return pair == each.second; });
        words.last() += escape == std::end(escapes) ? QString(line[i]) : QString(escape->first);
        i += escape == std::end(escapes) ? 0 : 1;
    }
    return words;
}

// One line, whatever the text holds.
QString line(const QString &text) {
    static const QRegularExpression control(u"[\\x00-\\x1f]+"_s);
    return QString(text).replace(control, u" "_s).replace(u'%', u"%%"_s);
}

} // namespace

QString unitName(const QString &name) {
    QString result;
    const QByteArray bytes = name.toUtf8();
    // Goes by UTF-8 bytes: "a/b" gives "a:2fb", and a letter such as é gives two codes, ":c3:a9".
    // The colon is written as a code too, so different names stay different.
    for (const char byte : bytes) {
        const bool isPlain = (byte >= '0' && byte <= '9') || (byte >= 'A' && byte <= 'Z') ||
                             (byte >= 'a' && byte <= 'z') || byte == '_';
        result += isPlain ? QString(QLatin1Char(byte)) : u":%1"_s.arg(uchar(byte), 2, 16, QLatin1Char('0'));
    }
    return result;
}

QString commandLine(const QString &program, const QStringList &arguments) {
    QStringList words{quoted(program)};
    for (const QString &argument : arguments)
        words.append(quoted(argument));
    return words.join(u' ');
}

QByteArray unitText(const Service &service) {
    QStringList lines{u"[Unit]"_s, u"Description="_s + line(service.displayName),
                      u"Wants=network-online.target"_s, u"After=network-online.target mariadb.service"_s,
                      QString(), u"[Service]"_s, u"Type=exec"_s,
                      u"ExecStart="_s + commandLine(service.program, service.arguments),
                      // After a power cut a database on another computer may be there later than this one.
                      u"Restart=on-failure"_s, u"RestartSec=10"_s};
    if (service.account != SystemAccount)
        lines.append(u"User="_s + line(service.account.startsWith(ThisComputer) ? service.account.mid(2)
                                                                                : service.account));
    lines << QString() << u"[Install]"_s << u"WantedBy=multi-user.target"_s << QString();
    return lines.join(u'\n').toUtf8();
}

Service readUnit(const QString &name, const QByteArray &text) {
    // A unit without a User line belongs to the system account, for which unitText writes none.
    Service service{.name = name, .account = SystemAccount};
    const QStringList lines = QString::fromUtf8(text).split(u'\n');
    for (const QString &each : lines) {
        const QString value = each.section(u'=', 1);
        if (each.startsWith("Description="_L1)) {
            service.displayName = QString(value).replace(u"%%"_s, u"%"_s);
        } else if (each.startsWith("User="_L1)) {
            const QString user = QString(value).replace(u"%%"_s, u"%"_s);
            // unitText cuts ".\" off a local account, so "User=operator" becomes ".\operator"
            // again, while "FIRM\operator" has its backslash and stays as it is.
            service.account = user.contains(u'\\') ? user : ThisComputer + user;
        } else if (each.startsWith("ExecStart="_L1)) {
            service.arguments = unquoted(value);
            service.program = service.arguments.isEmpty() ? QString() : service.arguments.takeFirst();
        }
    }
    return service;
}

} // namespace services
