// Cameras in front of a press: how they are set up, tried out and stored.
#include "console/vision/frmConfVision.h"
#include "console/vision/frmConfVisionIP.h"
#include "console/vision/frmProcVision.h"
#include "console/vision/frmSnapShot.h"
#include "example/camera/cameraPicture.h"
#include "platform/ui/ListBox.h"
#include "tests/console/ConsoleTest.h"

#include <QBuffer>
#include <QDir>
#include <QNetworkProxy>
#include <QTcpServer>
#include <QTcpSocket>

using namespace Qt::StringLiterals;
using namespace console;

namespace {

QByteArray pictureOf(const CameraScene &scene, const char *format = "JPG") {
    QByteArray content;
    QBuffer buffer(&content);
    cameraPicture(scene).save(&buffer, format);
    return content;
}

// Stands for every address in the network.
class NetworkCamera : public QTcpServer {
public:
    // The system picks a free port, so serverPort has a value only after listen.
    NetworkCamera() {
        listen(QHostAddress::LocalHost);
        connect(this, &QTcpServer::newConnection, this, [this] {
            // One signal can stand for several connections, hence the loop. With the socket as
            // context, the inner connection ends when the socket does.
            while (QTcpSocket *socket = nextPendingConnection())
                connect(socket, &QTcpSocket::readyRead, socket, [this, socket] { serve(socket); });
        });
        // As the proxy of the whole application this server receives requests for any host, with
        // the full address in the first line. Nothing has to exist at 10.0.0.40.
        QNetworkProxy::setApplicationProxy({QNetworkProxy::HttpProxy, u"127.0.0.1"_s, serverPort()});
    }
    // The setting is global, and later tests would otherwise send their requests to a closed port.
    ~NetworkCamera() override { QNetworkProxy::setApplicationProxy(QNetworkProxy::NoProxy); }

    // Read anew for each request, so a test can change it while the camera is being watched.
    QByteArray picture;
    // BrokenOff announces the full length and sends half. CutShort sends half without a length, so
    // at the level of HTTP it looks complete and only the picture itself can give it away.
    // Refusing sends a whole picture under status 503, and Silent leaves the connection open
    // without an answer.
    enum { Whole, BrokenOff, CutShort, Refusing, Silent } answers = Whole;
    // The first line of each request in order of arrival. Its growth is also the clock by which
    // the test waits.
    QByteArrayList requests;

private:
    void serve(QTcpSocket *socket) {
        requests << socket->readAll().split('\r').first();
        if (answers == Silent)
            return;
        const bool isHalf = answers == BrokenOff || answers == CutShort;
        const QByteArray sent = isHalf ? picture.first(picture.size() / 2) : picture;
        socket->write(answers == Refusing ? "HTTP/1.1 503 Busy\r\n" : "HTTP/1.1 200 OK\r\n");
        // One says how long the picture is, the other ends it by closing.
        if (answers != CutShort)
            socket->write("Content-Length: " + QByteArray::number(picture.size()) + "\r\n");
        socket->write("Connection: close\r\n\r\n" + sent);
        // Closes only after the waiting bytes are written. For an answer without a length this is
        // what marks its end.
        socket->disconnectFromHost();
    }
};

class CameraWindowsTest : public ConsoleTest {
protected:
    // Members exist before this body runs, so the temporary folder is there when the path is set,
    // and the windows of the tests find their files in it.
    CameraWindowsTest() {
        paths::setProgramFolder(program.path());
        QDir(paths::clientFolder()).mkdir(u"cameras"_s);
    }
    // Runs before the members are destroyed, so the program folder never points to a deleted
    // directory.
    ~CameraWindowsTest() override { paths::setProgramFolder({}); }

    // A picture file is a camera.
    static void see(const QByteArray &picture, const QString &camera = u"press.jpg"_s) {
        ASSERT_TRUE(ui::replacePicture(paths::clientFolder() + u"/cameras/"_s + camera, picture));
    }
    static void see(const CameraScene &scene) { see(pictureOf(scene)); }

    // Monitor 7 takes 640 x 480 at rate 20 and is processed at 160 x 120. Both areas are required:
    // the upper one must be over 2100000, the lower one under 1400000. The upper one is inserted
    // first although its id sorts last.
    void storeLamp(const QString &source) {
        database().run(u"INSERT INTO z9visi VALUES (7,'%1',640,480,20,160,120);"
                       "INSERT INTO z9viar VALUES (7,'20240101080000AAC',0,0.735,0.1,0.83,0.2,0,2100000,1),"
                       "(7,'20240101080000AAB',0,0.735,0.335,0.83,0.435,1,1400000,1)"_s.arg(source));
    }
    // One line for the monitor and one for each area, sorted by id so that the text can be
    // compared. Nothing stored gives an empty string.
    QString stored() {
        return database()
            .run(u"SELECT CONCAT_WS(' ',Id_Moni,DriverIP,CapWidth,CapHeight,CapRate,ProWidth,ProHeight) FROM "
                 "z9visi; SELECT CONCAT_WS(' ',Id_Moni,x1,y1,x2,y2,LowGreat,Threshold,AndOr) FROM z9viar "
                 "ORDER BY Id"_s)
            .trimmed();
    }

    // Sends the signal itself, which a disabled button would not do for a user. Whether it can be
    // pressed has to be asked with canPress.
    static void press(const ui::Form &form, const char *button) {
        emit hand::control<TarskButton>(form, QLatin1StringView(button)).clicked();
    }
    static void type(const ui::Form &form, const char *box, const char *text) {
        hand::control<ui::TextBox>(form, QLatin1StringView(box)).setText(QLatin1StringView(text));
    }
    static QString textIn(const ui::Form &form, const char *box) {
        return hand::control<ui::TextBox>(form, QLatin1StringView(box)).text();
    }
    static bool canPress(const ui::Form &form, const char *button) {
        return hand::control<TarskButton>(form, QLatin1StringView(button)).enabled();
    }
    // Null when no such window is open. Callers that use the result directly rely on the window
    // being there.
    template <typename Form>
    static Form *opened() {
        for (ui::Form *form : ui::forms()) {
            if (auto *found = qobject_cast<Form *>(form))
                return found;
        }
        return nullptr;
    }
    static bool showsPulse(const ui::Form &form) {
        return hand::control<ui::CheckBox>(form, u"chkPulse"_s).isTicked();
    }
    // Looks the preview up again on every try, and needs it to be open all that time.
    static bool waitForPulse(bool on) {
        return hand::waitUntil([on] { return showsPulse(*opened<SnapShot>()) == on; });
    }
    static void pressPicture(const ui::Form &editor, int x, int y) {
        emit hand::control<ui::PictureBox>(editor, u"picProc"_s).mousePressed(ui::LeftButton, 0, x, y);
    }

    QTemporaryDir program;
    std::shared_ptr<ServerSession> session = sessionOf(database());
};

} // namespace

TEST_F(CameraWindowsTest, ANewMonitorGetsItsCameraAndAnArea) {
    see(CameraScene());
    see(pictureOf({}, "PNG"), u"second.png"_s);
    // The two files are the last names in the list. Without real cameras this is 0, and second.png
    // has index 1.
    const int first = int(ui::Camera::names().size()) - 2; // behind real ones
    {
        frmConfVision source(session, 7);
        source.showModeless();
        EXPECT_EQ(source.caption(), u"7 - Configure Vision"_s);
        QStringList sizes;
        for (const char *box : {"txtCapWidth", "txtCapHeight", "txtCapRate", "txtProcWidth", "txtProcHeight"})
            sizes << textIn(source, box);
        EXPECT_EQ(sizes.join(u' '), u"160 120 160 160 120"_s);
        // The values a new monitor starts with don't count as a change, so there is nothing to
        // save yet.
        EXPECT_FALSE(canPress(source, "cmdSave"));
        hand::control<ui::ListBox>(source, u"lstDrivers"_s).setListIndex(first + 1);
        type(source, "txtCapRate", "5");
        press(source, "cmdTry");
        // Stays off while the preview is open, so a second one can't be started.
        EXPECT_FALSE(canPress(source, "cmdTry"));
        // The editor works on this file, so it has to be there before the button is pressed.
        ASSERT_TRUE(hand::waitUntil([&] { return QFile::exists(source.snapshotFile()); }));
        press(*opened<SnapShot>(), "cmdProcess");
        auto &editor = *opened<frmProcVision>();
        // Two presses give the corners of an area. The same point twice encloses nothing, so no
        // area is added and the next press starts a new one.
        pressPicture(editor, 240, 180);
        pressPicture(editor, 240, 180); // no area has room there
        EXPECT_TRUE(source.areas().isEmpty());
        pressPicture(editor, 240, 180);
        // Opposite corner to 240, 180. Stored as 0.25 0.1 0.5 0.5, which fits a box of 480 x 360:
        // 120 / 480 = 0.25 and 36 / 360 = 0.1.
        pressPicture(editor, 120, 36);
        // Only the number at the start counts, so 2.5 is stored.
        type(editor, "txtThreshold", "2.5 or so");
        // The answer has to be set before the press, because the question appears while the press
        // is being handled.
        willPress(u"Yes"_s);
        press(source, "cmdSave");
        EXPECT_FALSE(source.visible());
        EXPECT_EQ(opened<SnapShot>(), nullptr);
        EXPECT_EQ(opened<frmProcVision>(), nullptr);
    }
    // The camera is kept as its place in the list, here first + 1.
    EXPECT_EQ(stored(), u"7 %1 160 120 5 160 120\n7 0.25 0.1 0.5 0.5 0 2.5 0"_s.arg(first + 1));
    frmConfVision again(session, 7);
    again.load();
    EXPECT_EQ(hand::control<ui::ListBox>(again, u"lstDrivers"_s).text(), u"second.png"_s);
    ASSERT_EQ(again.areas().size(), 1);
    EXPECT_EQ(again.areas()[0].Threshold, 2.5);
    // Filling the window from the database must not count as a change.
    EXPECT_FALSE(again.isChanged());
}

TEST_F(CameraWindowsTest, ThePulseFollowsTheLamp) {
    see({.isProducing = true});
    // The camera just added is the last name, so its index is the size less one.
    storeLamp(QString::number(ui::Camera::names().size() - 1));
    frmConfVision source(session, 7);
    source.showModeless();
    press(source, "cmdTry");
    ASSERT_TRUE(waitForPulse(true));
    SnapShot &preview = *opened<SnapShot>();
    // Each third picture, from 3 to 27, has the lamp off, while the other two numbers of the scene
    // change every time. The pulse has to follow the lamp alone.
    for (quint32 noise = 2; noise < 30; ++noise) {
        const bool isProducing = noise % 3 != 0;
        ASSERT_TRUE(ui::replacePicture(source.snapshotFile(),
                                       pictureOf({isProducing, int(noise) * 997, noise}, "BMP")));
        // Called directly instead of waiting for the timer, so the picture just written is the one
        // judged.
        preview.showPicture();
        EXPECT_EQ(showsPulse(preview), isProducing) << noise;
    }
    see({.isProducing = false});
    ASSERT_TRUE(waitForPulse(false));
    // Half a picture skips its turn.
    const QByteArray lit = pictureOf({.isProducing = true});
    // The lamp is lit in this cut picture, so a pulse would show that it had been used. The
    // snapshot is removed because a new one would show that it had been copied.
    see(lit.first(lit.size() * 3 / 4));
    QFile::remove(source.snapshotFile());
    bool hasTicked = false;
    // Without waiting for a tick, the missing file would prove nothing: the camera might not have
    // been asked yet.
    QObject::connect(preview.find<ui::Timer>(u"tmrCapture"_s), &ui::Timer::ticked, &preview,
                     [&] { hasTicked = true; });
    ASSERT_TRUE(hand::waitUntil([&] { return hasTicked; }));
    EXPECT_FALSE(QFile::exists(source.snapshotFile()));
    EXPECT_FALSE(showsPulse(preview));
    see(lit);
    EXPECT_TRUE(waitForPulse(true));
}

TEST_F(CameraWindowsTest, ANetworkCameraNeverHoldsTheWindow) {
    NetworkCamera camera;
    camera.picture = pictureOf({.isProducing = true});
    storeLamp(u"10.0.0.40"_s);
    frmConfVisionIP source(session, 7);
    source.showModeless();
    EXPECT_EQ(textIn(source, "txtIP"), u"10.0.0.40"_s);
    press(source, "cmdTry");
    ASSERT_TRUE(waitForPulse(true));
    // The size in the address is that of the capture, 640 x 480, and not that of the processing.
    EXPECT_EQ(camera.requests.first(),
              "GET http://10.0.0.40/axis-cgi/jpg/image.cgi?resolution=640x480 HTTP/1.1");
    // The goal is worked out once, when wait is called, while the count is read again on each try.
    const auto wait = [&](qsizetype count) {
        return hand::waitUntil(
            [&, to = camera.requests.size() + count] { return camera.requests.size() >= to; });
    };
    // The lamp is off from here on, but none of the three faulty answers may get that through:
    // pulse and file must stay those of the last whole picture.
    camera.picture = pictureOf({.isProducing = false});
    for (const auto answer : {NetworkCamera::BrokenOff, NetworkCamera::CutShort, NetworkCamera::Refusing}) {
        camera.answers = answer;
        ASSERT_TRUE(wait(2)); // the picture before may still be on its way
        // The same scene encodes to the same bytes, so this is what the file held after the first
        // good answer.
        const QByteArray before = pictureOf({.isProducing = true});
        ASSERT_TRUE(wait(2));
        EXPECT_TRUE(showsPulse(*opened<SnapShot>())) << answer;
        QFile last(source.snapshotFile());
        ASSERT_TRUE(last.open(QIODevice::ReadOnly));
        EXPECT_EQ(last.readAll(), before) << answer;
    }
    // Now the dark picture arrives whole, and the pulse goes out.
    camera.answers = NetworkCamera::Whole;
    ASSERT_TRUE(waitForPulse(false));
    camera.answers = NetworkCamera::Silent;
    // This request stays without an answer. Meanwhile the editor must still open and the preview
    // still close.
    ASSERT_TRUE(wait(1));
    press(*opened<SnapShot>(), "cmdProcess");
    EXPECT_NE(opened<frmProcVision>(), nullptr);
    // Closing the preview takes the editor with it and frees the button for another try.
    opened<SnapShot>()->unload();
    EXPECT_EQ(opened<frmProcVision>(), nullptr);
    EXPECT_TRUE(canPress(source, "cmdTry"));
}

TEST_F(CameraWindowsTest, TellsWhichEntryIsWrong) {
    struct Case {
        const char *entry, *text, *message;
    };
    frmConfVisionIP source(session, 7);
    source.showModeless();
    const char address[] = "A valid capture IP address must be typed.", field[] = "Field is not correct.";
    // Three parts instead of four and 256 in the last part are refused as addresses. The numbers
    // must be neither empty, negative nor fractions.
    for (const Case &wrong : {Case{"txtIP", "", address},
                              {"txtIP", "10.0.40", address},
                              {"txtIP", "10.0.0.256", address},
                              {"txtCapWidth", "", field},
                              {"txtCapRate", "-5", field},
                              {"txtProcHeight", "1.5", field}}) {
        // Put back at the end of the round, so each case has just one wrong entry.
        const QString right = textIn(source, wrong.entry);
        type(source, wrong.entry, wrong.text);
        // The comparison below is with the whole list, so messages of earlier rounds have to go.
        messages.clear();
        willPress(u"OK"_s);
        press(source, "cmdSave");
        EXPECT_EQ(messages, QStringList(QString::fromLatin1(wrong.message))) << wrong.entry << wrong.text;
        // The cursor goes to the entry that the message is about.
        EXPECT_EQ(source.activeControl()->name(), QLatin1StringView(wrong.entry));
        type(source, wrong.entry, right.toLatin1());
    }
    // The old texts are back, yet the window still counts as changed and asks. No keeps it open.
    willPress(u"No"_s);
    EXPECT_FALSE(source.unload());
    EXPECT_EQ(messages.last(), u"Changes will be lost. Proceed?"_s);
    EXPECT_EQ(stored(), QString());
    willPress(u"Yes"_s);
    EXPECT_TRUE(source.unload());
}

TEST_F(CameraWindowsTest, TwoConsolesKeepEachOthersAreas) {
    storeLamp(u"10.0.0.40"_s);
    frmConfVisionIP one(session, 7), other(session, 7);
    // Both windows read the same state before either of them saves.
    for (frmConfVisionIP *source : {&one, &other})
        source->showModeless();
    one.areas().clear();
    type(one, "txtIP", "10.0.0.41");
    type(other, "txtCapRate", "30");
    willPress(u"Yes"_s);
    press(one, "cmdSave");
    const QString ofOne = stored();
    // There is no second line, as the areas were cleared along with the change of address.
    EXPECT_EQ(ofOne, u"7 10.0.0.41 640 480 20 160 120"_s);
    // Yes answers the question about saving, OK the message after it. The stored state is no
    // longer the one this window read, so it must not be overwritten unseen.
    willPress(u"Yes"_s, {u"OK"_s});
    press(other, "cmdSave");
    EXPECT_TRUE(messages.last().startsWith("Nothing was saved"_L1)) << messages.last().toStdString();
    EXPECT_EQ(stored(), ofOne);
    // After that message the same window may save, and its own values win: the old address is back
    // and the rate is 30.
    willPress(u"Yes"_s);
    press(other, "cmdSave"); // who has read that decides
    EXPECT_TRUE(stored().startsWith("7 10.0.0.40 640 480 30"_L1)) << stored().toStdString();
}

TEST_F(CameraWindowsTest, WhatCannotBeReadOrStoredStays) {
    // A database of its own, because the test drops a table that the others need.
    ScratchDatabase company;
    session = sessionOf(company);
    frmConfVisionIP source(session, 7);
    source.showModeless();
    type(source, "txtIP", "10.0.0.41");
    modGraphWin::AddArea(source.areas(), {.Id = u"20240101080000AAB"_s});
    // The monitor gets a row, but the table of its areas is gone, so saving can't succeed as a
    // whole.
    company.run(u"INSERT INTO z9visi (Id_Moni,DriverIP) VALUES (7,'10.0.0.40'); DROP TABLE z9viar"_s);
    willPress(u"Yes"_s, {u"OK"_s});
    press(source, "cmdSave");
    // 1146 is the server's number for a table that doesn't exist.
    EXPECT_TRUE(messages.last().startsWith("1146-"_L1)) << messages.last().toStdString();
    EXPECT_TRUE(source.visible());
    EXPECT_TRUE(source.isChanged());
    // Still the old address: the monitor must not be changed when its areas can't be stored.
    // Window and entries stay, so saving can be tried again.
    EXPECT_EQ(company.run(u"SELECT DriverIP FROM z9visi"_s).trimmed(), u"10.0.0.40"_s);

    // Here reading itself fails, with one message. Such a window can't save, and it closes without
    // asking although a text was typed.
    frmConfVisionIP unread(session, 7);
    willPress(u"OK"_s);
    unread.showModeless();
    type(unread, "txtIP", "10.0.0.42");
    EXPECT_FALSE(canPress(unread, "cmdSave")) << "the stored areas would be lost";
    EXPECT_TRUE(unread.unload());
}

TEST_F(CameraWindowsTest, WithoutACameraOfItsKind) {
    // The messages below depend on an empty list, which can't be had where a real camera is
    // connected.
    if (!ui::Camera::names().isEmpty())
        GTEST_SKIP() << "this computer has one";
    storeLamp(u"10.0.0.40"_s);
    frmConfVision none(session, 7);
    willPress(u"OK"_s);
    none.showModeless();
    EXPECT_EQ(messages, QStringList(u"No capture hardware detected."_s));
    see(CameraScene());
    // The stored source is an address and not an index. After the message the first camera is
    // chosen, and the other stored values, such as the width of 640, are still taken over.
    frmConfVision other(session, 7); // it had one in the network
    willPress(u"OK"_s);
    other.showModeless();
    EXPECT_EQ(messages.last(), u"13-Type mismatch"_s);
    EXPECT_EQ(hand::control<ui::ListBox>(other, u"lstDrivers"_s).listIndex(), 0);
    EXPECT_EQ(textIn(other, "txtCapWidth"), u"640"_s);
    QFile::remove(paths::clientFolder() + u"/cameras/press.jpg"_s);
    // The second try shows that a failed one leaves the button usable and doesn't add another
    // preview.
    for (int i = 0; i < 2; ++i) {
        willPress(u"OK"_s);
        press(other, "cmdTry");
        EXPECT_EQ(messages.last(), u"Could not connect to driver."_s);
        EXPECT_TRUE(canPress(other, "cmdTry"));
    }
    EXPECT_EQ(std::ranges::count_if(ui::forms(), [](auto *form) { return form->name() == "frmSnapShot"_L1; }),
              1);
    EXPECT_FALSE(hand::control<ui::TextBox>(other, u"txtProcWidth"_s).enabled());
    // Left by another company's monitor of that number
    QDir().mkpath(program.path() + u"/img"_s);
    // The file exists, but this preview has not received a picture yet. It must say so, and the
    // editor must show no pulse from the foreign picture.
    ASSERT_TRUE(ui::replacePicture(other.snapshotFile(), pictureOf({})));
    willPress(u"OK"_s);
    press(*opened<SnapShot>(), "cmdProcess");
    EXPECT_EQ(messages.last(), u"53-There is no picture of the camera yet."_s);
    EXPECT_FALSE(showsPulse(*opened<frmProcVision>()));
}

TEST_F(CameraWindowsTest, TheEditorChangesTheChosenArea) {
    see(CameraScene());
    storeLamp(QString::number(ui::Camera::names().size() - 1));
    frmConfVision source(session, 7);
    source.load();
    QDir().mkpath(program.path() + u"/img"_s);
    // Written by hand, since no preview runs here that would fetch it.
    ASSERT_TRUE(ui::replacePicture(source.snapshotFile(), pictureOf({.isProducing = true})));
    frmProcVision editor(source, {160, 120});
    editor.showModeless();
    // Threshold, direction and link of the chosen area in one text. With none chosen it is 0 > Or.
    const auto values = [&] {
        return u"%1 %2 %3"_s.arg(
            textIn(editor, "txtThreshold"), hand::control<TarskButton>(editor, u"cmdLowGreat"_s).caption(),
            hand::control<ui::CheckBox>(editor, u"chkAndOr"_s).isTicked() ? u"And"_s : u"Or"_s);
    };
    EXPECT_EQ(values(), u"0 > Or"_s);
    // Both stored areas are required, so with the lamp on both of them hold.
    EXPECT_TRUE(showsPulse(editor));
    EXPECT_EQ(hand::control<ui::Label>(editor, u"lblAreas"_s).caption(), u"Areas: 2"_s);
    press(editor, "cmdDel"); // none is chosen
    EXPECT_FALSE(source.isChanged());
    // In a box of 480 x 360 this is 0.78 and 0.39, inside the lower area, which reaches from 0.735
    // to 0.83 and from 0.335 to 0.435.
    pressPicture(editor, 375, 140);
    EXPECT_EQ(values(), u"1400000 < And"_s);
    EXPECT_GT(textIn(editor, "txtFirm").toDouble(), 100'000);
    // Choosing an area is not a change, turning its direction is.
    EXPECT_FALSE(source.isChanged());
    press(editor, "cmdLowGreat");
    EXPECT_TRUE(source.isChanged());
    // The sum was under 1400000 and now has to be over it. This required area fails, and with it
    // the pulse.
    press(editor, "cmdRefresh");
    EXPECT_FALSE(showsPulse(editor));
    EXPECT_EQ(values(), u"1400000 > And"_s);
    // Removes only the chosen area, and none is chosen afterwards. The one left is the upper one
    // with 2100000.
    press(editor, "cmdDel");
    EXPECT_EQ(values(), u"0 > Or"_s);
    ASSERT_EQ(source.areas().size(), 1);
    EXPECT_EQ(source.areas()[0].Threshold, 2'100'000);
    // Unlike the removal of one area this asks first, and No leaves the list as it is.
    willPress(u"No"_s);
    press(editor, "cmdDelAll");
    EXPECT_EQ(source.areas().size(), 1);
    willPress(u"Yes"_s);
    press(editor, "cmdDelAll");
    EXPECT_EQ(source.areas().size(), 0);
}
