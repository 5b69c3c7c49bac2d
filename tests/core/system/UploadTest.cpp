/*
 * Checks uploading and deleting files on the web server, with a local server in its place that
 * keeps the requests. It answers with m_status and m_answer as they are at that moment, so a test
 * can change them between calls. The answer begins with a number in brackets, where 0 means
 * success: UploadFile hands on the whole answer, DeleteFile only the text behind the number.
 */
#include "core/system/upload.h"
#include "core/system/ProgramState.h"
#include "tests/support/HttpServer.h"

#include <QTemporaryFile>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

class UploadTest : public testing::Test {
protected:
    UploadTest() {
        program().company.WebServerUrl = m_server.address().chopped(1);
        program().company.CurrentCompanyId = u"0000000001"_s;
        EXPECT_TRUE(m_file.open());
        // The length is given because the data begins with a zero byte, where a plain C string
        // would end.
        m_file.write(QByteArray("\x00\xFF\r\n", 4));
        m_file.flush();
    }
    ~UploadTest() override { resetProgram(); }

    // Status and answer stand before the server because its handler reads them: members are made
    // in this order and destroyed in reverse.
    int m_status = 200;
    QByteArray m_answer = "[0]Done";
    HttpServer m_server{[this](const QByteArray &) { return HttpServer::answer(m_status, "OK", m_answer); }};
    QTemporaryFile m_file;
};

TEST_F(UploadTest, SendsTheFileAsItIs) {
    QString reply;
    EXPECT_TRUE(modMain::UploadFile(m_file.fileName(), u"Mach_\"M1\"_jpg"_s, reply));
    EXPECT_EQ(reply, u"[0]Done"_s);
    const QByteArray request = m_server.requests().value(0);
    EXPECT_TRUE(request.startsWith("POST /tarskZ9/client/image.php?co_id=0000000001&action=upload HTTP/1.1"));
    EXPECT_TRUE(request.contains("multipart/form-data; boundary=Xu02=$\r\n"));
    // Quotes in the name become %22, or they would end the file name in the header. The four bytes
    // of the file must arrive unchanged, zero byte and line break included.
    EXPECT_TRUE(request.endsWith(
        QByteArray("--Xu02=$\r\n"
                   "Content-Disposition: form-data; name=\"upload\"; filename=\"Mach_%22M1%22_jpg\"\r\n"
                   "Content-type: file\r\n\r\n") +
        QByteArray("\x00\xFF\r\n", 4) + "\r\n--Xu02=$--"));
}

TEST_F(UploadTest, SendsNothingWhenTheFileCannotBeRead) {
    QString reply;
    // A file that can't be read must not reach the server as an empty upload; the reason comes
    // back in reply.
    EXPECT_FALSE(modMain::UploadFile(u"/missing.jpg"_s, u"Mach_M1_jpg"_s, reply));
    EXPECT_TRUE(reply.startsWith(u"Error in FileToString:53-"_s));
    EXPECT_TRUE(m_server.requests().isEmpty());
}

TEST_F(UploadTest, DeletesByOneEncodedName) {
    QString reply;
    EXPECT_TRUE(modMain::DeleteFile(u"Mach_A & B_jpg"_s, reply));
    EXPECT_EQ(reply, u"Done"_s);
    // Unencoded, the & would end the file name and begin another parameter, and a wrong file could
    // be deleted.
    EXPECT_TRUE(m_server.requests().value(0).contains("&action=delete&filename=Mach_A%20%26%20B_jpg HTTP"));
    m_answer = "[1]In use";
    EXPECT_FALSE(modMain::DeleteFile(u"x"_s, reply));
    EXPECT_EQ(reply, u"In use"_s);
    m_status = 404;
    EXPECT_FALSE(modMain::DeleteFile(u"x"_s, reply));
    // With any other status the body doesn't count, so "In use" is not shown again.
    EXPECT_EQ(reply, u"Unspected status (404)"_s);
}

TEST(StripAfterDash, KeepsTheFirstPart) {
    EXPECT_EQ(modMain::StripAfterDash(u"A-B-C"_s), u"A"_s);
    // Without a dash the result is empty and not the whole text.
    EXPECT_EQ(modMain::StripAfterDash(u"ABC"_s), QString());
}
