#include "core/system/RunTimeError.h"
#include "tests/support/UpdateServer.h"
#include "updater/cFTP.h"

#include <QElapsedTimer>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using updater::cFTP;

namespace {

class FtpTest : public testing::Test {
protected:
    bool connect(const UpdateServer &server, bool tls = true) {
        m_ftp.SetSecurity(tls, tls ? server.certificate() : QString());
        return m_ftp.OpenConnection(u"127.0.0.1"_s, QString::number(server.port()), u"update"_s, u"secret"_s);
    }
    QByteArray local(const QString &name) const {
        QFile file(m_folder.filePath(name));
        return file.open(QIODevice::ReadOnly) ? file.readAll() : "none";
    }

    QTemporaryDir m_folder;
    QStringList m_log;
    cFTP m_ftp{[this](const QString &text) { m_log.append(text); }};
};

TEST_F(FtpTest, BringsFilesWholeOrNotAtAll) {
    const UpdateServer server;
    const QByteArray large(300'000, 'x');
    server.put(u"empty"_s, "");
    server.put(u"a b#%[1]/größe.txt"_s, "one\r\ntwo");
    server.put(u"broken"_s, large);
    ASSERT_TRUE(connect(server)) << m_ftp.GetLastErrorMessage().toStdString();

    ASSERT_TRUE(m_ftp.GetDirectoryListing(u"*.*"_s));
    EXPECT_EQ(m_ftp.DirCount(), 3);
    EXPECT_THROW(m_ftp.DirFileName(3), RunTimeError);
    EXPECT_FALSE(m_ftp.GetDirectoryListing(u"*.exe"_s));
    EXPECT_EQ(m_ftp.DirFileName(0), QString());
    EXPECT_EQ(m_log, QStringList()) << "an empty list is no failure";

    QFile longer(m_folder.filePath(u"b"_s));
    ASSERT_TRUE(longer.open(QIODevice::WriteOnly) && longer.write("something longer than the new file") > 0);
    longer.close();
    EXPECT_TRUE(m_ftp.FTPDownloadfile(u"empty"_s, m_folder.filePath(u"a"_s), u"/"_s, false));
    EXPECT_EQ(local(u"a"_s), "");
    EXPECT_TRUE(m_ftp.FTPDownloadfile(u"größe.txt"_s, m_folder.filePath(u"b"_s), u"/a b#%[1]"_s, false));
    EXPECT_EQ(local(u"b"_s), "one\r\ntwo");
    EXPECT_FALSE(m_ftp.FTPDownloadfile(u"broken"_s, m_folder.filePath(u"c"_s), u"/"_s, true));
    EXPECT_EQ(m_log, QStringList()) << "errors were to be ignored";
    EXPECT_FALSE(m_ftp.FTPDownloadfile(u"missing"_s, m_folder.filePath(u"c"_s), u"/"_s, false));
    EXPECT_TRUE(m_log.value(0).startsWith(u"FtpOpenFile:GetFile error code: 78 Message: "))
        << m_log.value(0).toStdString();

    QString from = u" "_s + m_folder.filePath(u"b"_s) + u"  "_s, to = u" sent "_s;
    EXPECT_TRUE(m_ftp.SetFTPDirectory(u"/"_s) && m_ftp.FTPUploadFile(from, to));
    EXPECT_EQ(to, u"sent"_s);
    EXPECT_TRUE(m_ftp.RenameFTPFile(u"sent"_s, u"kept"_s) && m_ftp.CreateFTPDirectory(u"new"_s));
    EXPECT_TRUE(QFile::exists(server.filePath(u"kept"_s)) && QFile::exists(server.filePath(u"new"_s)));
    EXPECT_TRUE(m_ftp.DeleteFTPFile(u"kept"_s) && m_ftp.RemoveFTPDirectory(u"new"_s));
    EXPECT_FALSE(m_ftp.SetFTPDirectory(u"/new"_s));
}

TEST_F(FtpTest, TrustsOnlyACheckedServer) {
    const UpdateServer server, other, plain(UpdateServer::Plain);
    m_ftp.SetSecurity(true, other.certificate());
    EXPECT_FALSE(
        m_ftp.OpenConnection(u"127.0.0.1"_s, QString::number(server.port()), u"update"_s, u"secret"_s));
    EXPECT_FALSE(connect(plain)) << "nothing is sent in plain view";
    EXPECT_TRUE(connect(plain, false)) << "unless a setting says so";
    EXPECT_FALSE(
        m_ftp.OpenConnection(u"127.0.0.1"_s, QString::number(plain.port()), u"update"_s, u"wrong"_s));
    EXPECT_FALSE(m_log.join(u' ').contains(u"secret"));
}

TEST_F(FtpTest, LeavesASilentServerAtOnce) {
    UpdateServer server(UpdateServer::Plain);
    ASSERT_TRUE(connect(server, false));
    server.keepSilent();
    QElapsedTimer clock;
    clock.start();
    m_ftp.CloseConnection();
    EXPECT_LT(clock.elapsed(), 10'000);
}

} // namespace
