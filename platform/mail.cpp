#include "platform/mail.h"

#include <QDateTime>
#include <QRegularExpression>
#include <QStringList>
#include <QUuid>
#include <curl/curl.h>
#include <memory>

using namespace Qt::StringLiterals;

namespace mail {
namespace {

// A line break would begin a header of its own.
QString oneLine(const QString &text) {
    static const QRegularExpression controls(u"[\\x00-\\x1F\\x7F]+"_s);
    return QString(text).replace(controls, u" "_s).trimmed();
}

bool isAddress(const QString &address) {
    static const QRegularExpression form(u"^[^\\s<>,;\"\\x00-\\x20\\x7F]+@[^\\s<>,;\"\\x00-\\x20\\x7F]+$"_s);
    return form.match(address).hasMatch();
}

// Other letters than those of ASCII, in the form that headers have for them: words of 75 characters at most.
QByteArray encodedWords(const QString &text) {
    const QString line = oneLine(text);
    const bool isPlain = std::all_of(line.begin(), line.end(), [](QChar c) { return c.unicode() < 0x7F; });
    if (isPlain)
        return line.toLatin1();
    constexpr qsizetype longestPart = 45; // bytes
    QByteArray words, part;
    const auto finish = [&] {
        words += (words.isEmpty() ? "=?UTF-8?B?" : "\r\n =?UTF-8?B?") + part.toBase64() + "?=";
        part.clear();
    };
    for (const char32_t letter : line.toUcs4()) {
        const QByteArray bytes = QString::fromUcs4(&letter, 1).toUtf8();
        if (part.size() + bytes.size() > longestPart)
            finish();
        part += bytes;
    }
    finish();
    return words;
}

QByteArray person(const Address &address) {
    QString name = oneLine(address.name);
    if (name.isEmpty())
        return '<' + address.address.toUtf8() + '>';
    QByteArray shown = encodedWords(name);
    if (!shown.startsWith("=?"))
        shown = '"' + shown.replace('\\', "\\\\").replace('"', "\\\"") + '"';
    return shown + " <" + address.address.toUtf8() + '>';
}

QList<Address> each(const Address &recipients) {
    const QStringList addresses = recipients.address.split(u';');
    if (addresses.size() == 1)
        return {recipients};
    const QStringList names = recipients.name.split(u';');
    QList<Address> all;
    for (const QString &address : addresses)
        all << Address{address.trimmed(), names.value(all.size())};
    return all;
}

QByteArray persons(const Address &recipients) {
    QByteArrayList all;
    for (const Address &one : each(recipients))
        all << person(one);
    return all.join(",\r\n ");
}

QByteArray written(const Message &message) {
    QByteArray mail = "Date: " + QDateTime::currentDateTime().toString(Qt::RFC2822Date).toLatin1() +
                      "\r\nMessage-ID: <" + QUuid::createUuid().toByteArray(QUuid::WithoutBraces) + '@' +
                      message.from.address.section(u'@', -1).toUtf8() + ">\r\nFrom: " + person(message.from) +
                      "\r\nTo: " + persons(message.to);
    if (!message.copy.address.isEmpty())
        mail += "\r\nCc: " + persons(message.copy);
    if (!message.replyTo.isEmpty())
        mail += "\r\nReply-To: " + person({message.replyTo});
    mail += "\r\nSubject: " + encodedWords(message.subject) +
            "\r\nMIME-Version: 1.0\r\nContent-Type: text/plain; charset=UTF-8\r\n"
            "Content-Transfer-Encoding: base64\r\n\r\n";
    QString text = message.text;
    const QByteArray body = text.replace(u"\r\n"_s, u"\n"_s).replace(u'\n', u"\r\n"_s).toUtf8().toBase64();
    constexpr qsizetype lineLength = 76;
    for (qsizetype from = 0; from < body.size(); from += lineLength)
        mail += body.mid(from, lineLength) + "\r\n";
    return mail;
}

using Handle = std::unique_ptr<CURL, decltype(&curl_easy_cleanup)>;

// What both kinds of server need. A server that knows TLS must prove who it is before it gets a password; to
// one without, as some plants have it beside their machines, it goes in the clear.
Handle connection(const QByteArray &address, const Account &account) {
    constexpr long patience = 15;
    Handle curl(curl_easy_init(), &curl_easy_cleanup);
    if (!curl)
        return curl;
    curl_easy_setopt(curl.get(), CURLOPT_URL, address.constData());
    curl_easy_setopt(curl.get(), CURLOPT_NOSIGNAL, 1L);
    curl_easy_setopt(curl.get(), CURLOPT_CONNECTTIMEOUT, patience);
    curl_easy_setopt(curl.get(), CURLOPT_TIMEOUT, patience);
    curl_easy_setopt(curl.get(), CURLOPT_USE_SSL, long(CURLUSESSL_TRY));
    if (account.user.isEmpty()) {
        curl_easy_setopt(curl.get(), CURLOPT_SSL_VERIFYPEER, 0L);
        curl_easy_setopt(curl.get(), CURLOPT_SSL_VERIFYHOST, 0L);
    } else {
        curl_easy_setopt(curl.get(), CURLOPT_USERNAME, account.user.toUtf8().constData());
        curl_easy_setopt(curl.get(), CURLOPT_PASSWORD, account.password.toUtf8().constData());
    }
    return curl;
}

QString perform(const Handle &curl, const QString &server) {
    const CURLcode code = curl ? curl_easy_perform(curl.get()) : CURLE_FAILED_INIT;
    return code == CURLE_OK ? QString()
                            : u"%1 (%2)"_s.arg(QString::fromUtf8(curl_easy_strerror(code)), server);
}

QString logInToPop(const Account &account) {
    const Handle curl = connection("pop3://" + account.popServer.trimmed().toUtf8() + '/', account);
    const auto ignore = [](char *, size_t, size_t size, void *) -> size_t { return size; };
    if (curl)
        curl_easy_setopt(curl.get(), CURLOPT_WRITEFUNCTION, +ignore);
    return perform(curl, account.popServer);
}

struct Unsent {
    QByteArray bytes;
    qsizetype sent = 0;

    static size_t take(char *buffer, size_t size, size_t count, void *self) {
        auto &unsent = *static_cast<Unsent *>(self);
        const qsizetype length = std::min(qsizetype(size * count), unsent.bytes.size() - unsent.sent);
        std::copy_n(unsent.bytes.constData() + unsent.sent, length, buffer);
        unsent.sent += length;
        return size_t(length);
    }
};

} // namespace

QString send(const Account &account, const Message &message) {
    QStringList recipients;
    for (const Address &one : each(message.to))
        recipients << one.address;
    if (!message.copy.address.isEmpty()) {
        for (const Address &one : each(message.copy))
            recipients << one.address;
    }
    for (const QString &address : QStringList{message.from.address} + recipients) {
        if (!isAddress(address))
            return u"No valid e-mail address: \"%1\""_s.arg(oneLine(address));
    }
    if (account.server.trimmed().isEmpty())
        return u"No mail server is set up"_s;
    if (account.popLoginFirst) {
        if (const QString refused = logInToPop(account); !refused.isEmpty())
            return refused;
    }
    constexpr int encryptedPort = 465;
    const QByteArray scheme = account.port == encryptedPort ? "smtps://" : "smtp://";
    const Handle curl = connection(
        scheme + account.server.trimmed().toUtf8() + ':' + QByteArray::number(account.port), account);
    if (!curl)
        return perform(curl, account.server);
    std::unique_ptr<curl_slist, decltype(&curl_slist_free_all)> list(nullptr, &curl_slist_free_all);
    for (const QString &address : std::as_const(recipients))
        list.reset(curl_slist_append(list.release(), address.toUtf8().constData()));
    Unsent unsent{written(message)};
    curl_easy_setopt(curl.get(), CURLOPT_MAIL_FROM, message.from.address.toUtf8().constData());
    curl_easy_setopt(curl.get(), CURLOPT_MAIL_RCPT, list.get());
    curl_easy_setopt(curl.get(), CURLOPT_UPLOAD, 1L);
    curl_easy_setopt(curl.get(), CURLOPT_READFUNCTION, &Unsent::take);
    curl_easy_setopt(curl.get(), CURLOPT_READDATA, &unsent);
    return perform(curl, account.server);
}

} // namespace mail
