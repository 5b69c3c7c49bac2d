/*
 * Tests the way of a machine picture from the file dialog through StoreImageFile to a web server
 * inside the test, and the way back through DownloadImage. The fixture points the program at that
 * server, which replies with whatever m_answer holds at the moment. Notices about the server's
 * result go to m_notices and other messages to m_shown, so a test can tell at which stage an
 * upload ended.
 */
#include "core/lang/MessageWindow.h"
#include "core/system/ProgramState.h"
#include "core/system/upload.h"
#include "core/ui/pictures.h"
#include "tests/support/HttpServer.h"
#include "tests/support/LocalFolder.h"
#include "tests/support/Texts.h"
#include "tests/support/ui/Hand.h"

#include <QFileDialog>
#include <QTemporaryDir>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

// A user who chooses a picture for machines, and the web server that keeps it.
class ImagesTest : public testing::Test {
protected:
    ImagesTest() {
        useTexts();
        program().company.WebServerUrl = m_server.address().chopped(1);
        messageWindow().showNotice = [this](const QString &text, int) { m_notices.append(text); };
    }
    ~ImagesTest() override {
        // The notice handler holds a pointer to this fixture and must be gone before the fixture
        // is.
        messageWindow() = {};
        resetProgram();
    }

    QString makePicture(const QString &name) const {
        const QString path = m_folder.filePath(name);
        QPixmap picture(4, 3);
        picture.fill(Qt::red);
        EXPECT_TRUE(picture.save(path, "BMP"));
        return path;
    }
    bool upload(const QString &path, const QString &records) {
        // Has to be queued first: ChooseImageFile blocks while its dialog is open, and the timer
        // then runs inside the dialog's own event loop.
        QTimer::singleShot(0, [path] {
            auto *window = qobject_cast<QFileDialog *>(QApplication::activeModalWidget());
            ASSERT_TRUE(window);
            window->selectFile(path);
            // Goes past the file dialog's own version of done and closes it with the selected
            // file.
            window->QDialog::done(QDialog::Accepted);
        });
        QString folder = m_folder.path();
        const QString chosen = modGUI_Uti::ChooseImageFile(&m_dialog, folder);
        // Without a chosen file nothing is sent.
        return !chosen.isEmpty() && modGUI_Uti::StoreImageFile(chosen, u"Mach"_s, records);
    }
    int requestsWith(const char *part) const {
        const QByteArrayList requests = m_server.requests();
        return int(std::count_if(requests.begin(), requests.end(),
                                 [&](const auto &each) { return each.contains(part); }));
    }

    QTemporaryDir m_folder;
    // Declared before the server, which reads it for each request, so it outlives the server.
    QByteArray m_answer = "[0]Stored";
    HttpServer m_server{[this](const QByteArray &) { return HttpServer::answer(200, "OK", m_answer); }};
    QStringList m_notices;
    ShownMessages m_shown;
    ui::FileDialog m_dialog;
};

TEST_F(ImagesTest, StoresThePictureForEachMachine) {
    // Two records make two uploads, each with its own file name and notice. The [0] in the answer
    // means success and is left out of the notice.
    EXPECT_TRUE(upload(makePicture(u"press.bmp"_s), u"M1,M2"_s));
    EXPECT_EQ(requestsWith("filename=\"Mach_M2_bmp\""), 1);
    EXPECT_EQ(m_notices, QStringList(2, u"Result: Stored"_s));
}

TEST_F(ImagesTest, TellsWhenAPictureCantBeTaken) {
    // The content is a real picture; its name with a space is what sets it apart from the accepted
    // one.
    EXPECT_FALSE(upload(makePicture(u"my press.bmp"_s), u"M1"_s));
    // The reverse case: a fitting name, but content that is no picture. Both are refused with a
    // message before anything reaches the server.
    QFile text(m_folder.filePath(u"text.bmp"_s));
    ASSERT_TRUE(text.open(QIODevice::WriteOnly));
    text.write("no picture");
    text.close();
    EXPECT_FALSE(upload(text.fileName(), u"M1"_s));
    EXPECT_TRUE(m_server.requests().isEmpty());
    EXPECT_EQ(m_shown.texts.size(), 2);

    // A number other than 0 is a refusal by the server, so the upload fails although the file was
    // sent.
    m_answer = "[5]Disk full";
    EXPECT_FALSE(upload(makePicture(u"press.bmp"_s), u"M1"_s));
}

TEST_F(ImagesTest, IdsOfAreasMayHoldSlashes) {
    const LocalFolder folder;
    program().company.WebServerUrl = m_server.address().chopped(1);
    program().company.CurrentCompanyId = u"0000000001"_s;
    const QString file = modMain::DownloadImage(u"Line_A/B\\C_jpg"_s);
    // Slash and backslash are written as %2F and %5C, both in the request and in the local name.
    // Left as they are, they would be taken for folders.
    EXPECT_EQ(QFileInfo(file).fileName(), u"Line_A%2FB%5CC_jpg");
    EXPECT_EQ(modMain::FileToString(file), m_answer);
    EXPECT_EQ(requestsWith("Line_A%2FB%5CC_jpg"), 1);
}
