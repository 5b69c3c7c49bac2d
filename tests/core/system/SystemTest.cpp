/*
 * Checks the layer between program and system: user and computer data, opening documents and
 * starting programs, colours, and a canvas that turns drawing calls into script. Documents go to a
 * callback that only notes them, while programs are really started. A canvas needs Reset first;
 * after that, pen and brush settings shape the drawing calls that follow them, CanvasDraw gives
 * the bare calls and CanvasScript the whole script block.
 */
#include "core/common/modClient.h"
#include "core/system/Canvas.h"
#include "core/system/RunTimeError.h"
#include "core/system/SystemInfo.h"
#include "core/system/VarnekProcWin.h"
#include "platform/paths.h"
#include "platform/process.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>
#include <sys/stat.h>

using namespace Qt::StringLiterals;

TEST(SystemInfo, NamesTheUserTheSameEachTime) {
    EXPECT_FALSE(systemInfo().CurrentUser().isEmpty());
    EXPECT_EQ(systemInfo().SystemErrorCode(), 0);
    EXPECT_EQ(systemInfo().GetCurrentUserSid(), systemInfo().GetCurrentUserSid());
    EXPECT_TRUE(systemInfo().IsLaterThanWindowsXP());
    SystemInfo::Workstation here;
    EXPECT_TRUE(systemInfo().WindowsDomainNameAndInfo(here));
    EXPECT_EQ(here.computerName, systemInfo().ComputerName());
    // toInt gives 0 for a text that is no number, so this also shows that the version was filled
    // in.
    EXPECT_GT(here.versionMajor.toInt(), 0);
}

class ShellExecuteFile : public testing::Test {
protected:
    // The opener takes the place of the desktop. It notes what it is asked to open and answers
    // with canOpen, so that a test can play a missing application by setting it to false.
    ShellExecuteFile() {
        process::setDocumentOpener([this](const QString &what) {
            opened.append(what);
            return canOpen;
        });
    }
    // Gives the number of the error and what follows ".ShellEx(" in its description, or 0 and an
    // empty text when nothing is thrown. As the cut falls behind the opening bracket, the expected
    // texts have only the closing one.
    static std::pair<int, QString> errorOf(const QString &file) {
        try {
            VarnekProcWin::ShellExecuteFile(file);
        } catch (const RunTimeError &error) {
            return {error.number(), error.description().section(u".ShellEx("_s, 1)};
        }
        return {};
    }
    QTemporaryDir folder;
    QStringList opened;
    bool canOpen = true;
};

TEST_F(ShellExecuteFile, OpensAddressesAndDocuments) {
    paths::write(folder.filePath(u"Help.html"_s), "x");
    EXPECT_TRUE(VarnekProcWin::ShellExecuteFile(u"http://server/rep.php?a=1"_s));
    // The name comes with a backslash and in capitals, and must still find Help.html where file
    // names are told apart by case.
    EXPECT_TRUE(VarnekProcWin::ShellExecuteFile(folder.path() + u"\\HELP.HTML"_s));
    EXPECT_EQ(opened, QStringList({u"http://server/rep.php?a=1"_s, folder.filePath(u"Help.html"_s)}));
}

TEST_F(ShellExecuteFile, NamesFileAndReasonButNoSecrets) {
    const QString missing = folder.filePath(u"none.exe"_s);
    // 53 means that the folder is there but the file is not, 76 that the folder itself is missing.
    EXPECT_EQ(errorOf(missing), std::pair(53, missing + u"): File not found"_s));
    EXPECT_EQ(errorOf(u"/no/such/folder/x"_s), std::pair(76, u"/no/such/folder/x): Path not found"_s));
    canOpen = false;
    // User, password and everything from the question mark on must be gone from the message, as it
    // may be shown or logged.
    EXPECT_EQ(errorOf(u"http://ana:pw@server/rep.php?password=secret"_s),
              std::pair(-2147220425,
                        u"http://server/rep.php): No application is associated with this file type."_s));
}

TEST_F(ShellExecuteFile, StartsProgramsWithTheirParameters) {
    const QString program = folder.filePath(u"Z9Updater"_s);
    const QString result = folder.filePath(u"result"_s);
    // A named pipe makes the test wait for the program: opening it to read blocks until the script
    // opens it to write, and readAll ends when the script closes it. A plain file could be read
    // before anything is in it.
    ASSERT_EQ(mkfifo(result.toUtf8().constData(), 0600), 0);
    // The script writes its working folder and each argument with a bar behind it, which shows
    // where the parameters were split. It names the result without a path, so it also has to be
    // started in the right folder.
    paths::write(program, "#!/bin/sh\nprintf '%s|' \"$PWD\" \"$@\" > result\n");
    QFile::setPermissions(program, QFile::ReadOwner | QFile::ExeOwner);
    // Z9UPDATER.EXE has to find the program Z9Updater. The quotes keep "a b" together as one
    // argument, and ;ls must arrive as text instead of being run by a shell.
    EXPECT_TRUE(VarnekProcWin::ShellExecuteFile(folder.path() + u"\\Z9UPDATER.EXE"_s,
                                                u"10.0.0.1 \"a b\" ;ls"_s, folder.path()));
    QFile pipe(result);
    ASSERT_TRUE(pipe.open(QIODevice::ReadOnly));
    EXPECT_EQ(pipe.readAll(), folder.path().toUtf8() + "|10.0.0.1|a b|;ls|");
    EXPECT_TRUE(opened.isEmpty());
}

TEST(modClient, ConvertsColoursBothWays) {
    // Red sits in the lowest byte: 255 is full red, 255 * 256 = 65280 full green and 255 * 65536 =
    // 16711680 full blue. So 10 is a dark red, #0A0000.
    const std::pair<int, QString> cases[] = {{255, u"#FF0000"_s},
                                             {65280, u"#00FF00"_s},
                                             {16711680, u"#0000FF"_s},
                                             {10, u"#0A0000"_s},
                                             {0, u"#000000"_s}};
    for (const auto &[color, text] : cases) {
        EXPECT_EQ(modClient::ColorToHtml(color), text);
        EXPECT_EQ(modClient::HtmlToColor(text), color);
    }
    // The sign is dropped, so -255 gives the same red as 255.
    EXPECT_EQ(modClient::ColorToHtml(-255), u"#FF0000"_s);
    EXPECT_THROW(modClient::HtmlToColor({}), RunTimeError);
    EXPECT_THROW(modClient::HtmlToColor(u"#12x400"_s), RunTimeError);
}

TEST(Canvas, WritesADrawingCallAsOneLine) {
    Canvas canvas;
    EXPECT_EQ(canvas.PenColor(), 0);
    EXPECT_EQ(canvas.PenPattern(), 0);
    // Before Reset the setter throws; after it 2 is taken, while 5 is still refused.
    EXPECT_THROW(canvas.setPenPattern(1), RunTimeError);
    canvas.Reset();
    canvas.setPenColor(255);
    canvas.setPenWidth(2);
    canvas.setPenPattern(2);
    canvas.DrawLine(1, -2, 3, 4);
    // Pattern 2 comes out as the dashes [1,4] and colour 255 as rgba(255,0,0,1). The getters below
    // still give back the plain numbers.
    EXPECT_EQ(canvas.CanvasDraw(),
              u"ctx.shadowOffsetX=0;ctx.shadowOffsetY=0;ctx.shadowBlur=0;ctx.shadowColor='rgba(0,0,0,0.5)';"
              "ctx.strokeStyle='rgba(255,0,0,1)';ctx.lineWidth=2;ctx.setLineDash([1,4]);ctx.beginPath();"
              "ctx.moveTo(1,-2);ctx.lineTo(3,4);ctx.stroke();\r\n"_s);
    EXPECT_EQ(canvas.PenPattern(), 2);
    EXPECT_EQ(canvas.PenColor(), 255);
    EXPECT_THROW(canvas.setPenPattern(5), RunTimeError);
}

TEST(Canvas, KeepsTextsInsideTheirQuotes) {
    Canvas canvas;
    canvas.Reset();
    // The slash is escaped so that the text can't end the script block, and quote, backslash and
    // line break so that it can't leave its string. Besides, 10e3 is shown as 10^3 and the closing
    // -M1 is dropped, while the a-b further down keeps its dash.
    canvas.DrawText(5, 6, u"</script>'\\\n-x10e3-M1"_s, true, u"left"_s, u"top"_s, 0);
    EXPECT_TRUE(canvas.CanvasDraw().contains(uR"(ctx.font='bold 18px Trebuchet MS';)"_s));
    EXPECT_TRUE(canvas.CanvasDraw().endsWith(u"ctx.fillText('<\\/script>\\'\\\\\\n-x10^3',5,6);\r\n"_s));
    // For a turned text the origin moves to the point and the text is drawn at 0,0, so that it
    // turns about that point. save and restore keep the turn away from later calls.
    canvas.DrawText(5, 6, u"a-b"_s, false, u"left"_s, u"top"_s, -45.5);
    EXPECT_TRUE(canvas.CanvasDraw().endsWith(u"ctx.save();ctx.translate(5,6);ctx.rotate(Math.PI*-45.5/180);"
                                             "ctx.fillText('a-b',0,0);ctx.restore();\r\n"_s));
}

TEST(Canvas, FillsWithBrushAndOpacity) {
    Canvas canvas;
    canvas.Reset();
    canvas.setBrushColor(10);
    // -1 leaves the colour as it was, so 10 still counts. The style is the transparent share: 0.25
    // gives an opacity of 1 - 0.25 = 0.75.
    canvas.setBrushColor(-1);
    canvas.setBrushStyle(0.25);
    // The label goes into the list of rectangles only up to its line break.
    canvas.DrawRectangle(1, 2, 3, 4, u"M1-x-P\r\nrest"_s);
    EXPECT_TRUE(canvas.CanvasDraw().contains(
        u"ctx.fillStyle='rgba(10,0,0,0.75)';ctx.fillRect(1,2,3,4);"
        "ctx.strokeStyle='transparent';ctx.lineWidth=0;ctx.strokeRect(1,2,3,4);\r\n"
        "m_rect=[1,2,3,4,'M1-x-P'];m_array.push(m_rect);\r\n"_s));
    // The radius is two thirds of the given width as a whole number: 9 gives 6, and 2 gives 1.33,
    // cut to 1. The height of 0 plays no part.
    for (const auto &[rx, radius] : {std::pair(3, 2), std::pair(9, 6), std::pair(2, 1)}) {
        canvas.DrawEllipse(7, 8, rx, 0);
        EXPECT_TRUE(canvas.CanvasDraw().endsWith(
            u"ctx.arc(7,8,%1, 0, Math.PI*2, false);ctx.fill();\r\n"_s.arg(radius)));
    }
}

TEST(Canvas, WrapsTheDrawingInAScriptBlock) {
    Canvas canvas;
    canvas.Reset();
    canvas.setParentDiv(u"div'1"_s);
    canvas.setWidth(300);
    canvas.DrawImage(u"first.png"_s, 0, 0, 1, 1);
    // With an image but nothing drawn there is no script at all.
    EXPECT_EQ(canvas.CanvasScript(), QString());
    // The canvas holds one image, so this one takes the place of the first.
    canvas.DrawImage(u"second.png"_s, 0, 0, 1, 1);
    canvas.DrawEllipse(1, 1, 1, 1);
    const QString script = canvas.CanvasScript();
    EXPECT_TRUE(script.startsWith(u"<script language='javascript'>\r\n"_s));
    EXPECT_TRUE(script.endsWith(u"\r\n} else {\r\ncanvasWarning();\r\n}\r\n</script>\r\n"_s));
    EXPECT_TRUE(script.contains(
        u"canvas.width = 300;canvas.height = 0;var res = document.getElementById('div\\'1');"_s));
    EXPECT_TRUE(script.contains(u"img.src='second.png';"_s) && !script.contains(u"first.png"_s));
    // The shapes have to come after the start of drawVector, which holds the drawing.
    EXPECT_LT(script.indexOf(u"function drawVector() {\r\n"_s), script.indexOf(u"ctx.arc("_s));
}
