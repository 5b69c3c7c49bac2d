/*
 * Sends mails to a local server that refuses one recipient, and compares the recorded commands and
 * mails with what was asked for. mail::send() reports success as an empty string and failure as a
 * reason. Every test gets a fresh fixture, so changes to the message stay within one test.
 */
#include "platform/mail.h"
#include "tests/support/MailServer.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

class MailTest : public testing::Test {
protected:
    // Must be declared before the account, which takes its port during initialization.
    MailServer server{"gone@example.com"};
    const mail::Account account{
        .server = u"127.0.0.1 "_s, .port = server.port(), .user = u"plant"_s, .password = u"s3cret"_s};
    mail::Message message{.from = {u"plant@example.com"_s, u"Werk Süd"_s},
                          .to = {u"ana@example.com"_s, u"Ana \"Nan\" Li"_s},
                          .copy = {u"office@example.com"_s},
                          .replyTo = u"plant@example.com"_s,
                          .subject = u"Einladung für Ana\r\nBcc: all@example.com"_s,
                          .text = u"Hallo!\nGrüße"_s};
};

TEST_F(MailTest, ArrivesWholeAndReadable) {
    EXPECT_EQ(mail::send(account, message), QString());
    const QByteArrayList commands = server.commands();
    // The length is given because the text starts with a zero byte: 1 + 5 + 1 + 6 = 13.
    EXPECT_TRUE(commands.contains(QByteArray("\0plant\0s3cret", 13).toBase64()));
    EXPECT_TRUE(commands.contains("RCPT TO:<ana@example.com>") &&
                commands.contains("RCPT TO:<office@example.com>"));
    ASSERT_EQ(server.mails().size(), 1);
    const QByteArray mail = server.mails().first();
    EXPECT_TRUE(
        mail.contains("From: =?UTF-8?B?" + QByteArray("Werk Süd").toBase64() + "?= <plant@example.com>"));
    EXPECT_TRUE(mail.contains("To: \"Ana \\\"Nan\\\" Li\" <ana@example.com>"));
    EXPECT_FALSE(mail.contains("\r\nBcc:")); // no text becomes a header
    // Line ends become CRLF before the Base64 encoding, not after it.
    EXPECT_TRUE(mail.endsWith("\r\n\r\n" + QByteArray("Hallo!\r\nGrüße").toBase64() + "\r\n"));
}

TEST_F(MailTest, TellsWhyItDidNotArrive) {
    message.to.address = u"gone@example.com"_s;
    EXPECT_NE(mail::send(account, message), QString());
    // The line break would smuggle in a second recipient command, so the address is refused as a
    // whole.
    message.to.address = u"ana@example.com>\r\nRCPT TO:<all@example.com"_s;
    EXPECT_TRUE(mail::send(account, message).startsWith(u"No valid e-mail address"_s));
    message.to.address = u"ana@example.com"_s;
    const QString reason =
        mail::send({.server = u"127.0.0.1"_s, .port = 1, .password = u"s3cret"_s}, message);
    EXPECT_TRUE(reason.contains(u"127.0.0.1"_s) && !reason.contains(u"s3cret"_s));
    // The copy recipient alone would have been accepted, yet one refused recipient stops the whole
    // mail.
    EXPECT_TRUE(server.mails().isEmpty());
}
