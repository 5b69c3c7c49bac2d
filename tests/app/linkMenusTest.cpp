/*
 * Opens menus of links, presses their buttons and checks what was opened, started or changed. A
 * stored text of links is split into entries, ids are put in for the placeholders, and frmMessage
 * shows a button for each usable entry. The fixture sets a document opener that catches the
 * address; links that begin with an exclamation mark start a program instead. The help menu stays
 * open while colours and tips are switched and closes when a page is opened.
 */
#include "app/linkMenus.h"
#include "app/frmMessage.h"
#include "core/common/ChangeRecord.h"
#include "core/ui/modTooltips.h"
#include "data/machine/Devi.h"
#include "platform/process.h"
#include "tests/app/ProgramTest.h"

using namespace Qt::StringLiterals;

namespace {

class LinkMenusTest : public ProgramTest {
protected:
    LinkMenusTest() {
        process::setDocumentOpener([this](const QString &address) {
            opened = address;
            return true;
        });
        owner.showModeless();
        program().person.Id = u"ADMIN"_s;
    }
    // The opener holds a pointer to this fixture, so it is taken away before the fixture goes.
    ~LinkMenusTest() override { process::setDocumentOpener({}); }

    // Walks the buttons by index until none is found. Hidden ones are left out here, while
    // choose() takes the button's own index.
    static QStringList options() {
        QStringList captions;
        for (int i = 0; auto *option = the<frmMessage>().find<TarskButton>(u"cmdOption"_s, i); ++i) {
            if (option->visible())
                captions << option->caption();
        }
        return captions;
    }
    static void choose(int option) {
        emit hand::control<TarskButton>(the<frmMessage>(), u"cmdOption"_s, option).clicked();
    }

    ui::Form owner{u"frmOwner"_s};
    QString opened;
    ShownMessages messages;
};

} // namespace

TEST_F(LinkMenusTest, FillsTheIdsIntoTheLink) {
    // The last = separates address from caption, as m=1=Manual shows, and an entry without one is
    // dropped. Here %61 stands for =. Ids are encoded when they are filled in, and a placeholder
    // inside an id is not filled again.
    const QString links = u"http://docs/?q%61(Id)&m=1=Manual,loose,http://m/(MachId)/(ProdId)=Machine"_s;
    const modMain::LinkIds ids{u"A&b=(ProdId)"_s, u"M 1"_s, u"P/1"_s};
    modMain::ShowURLs(links, ids, &owner);
    EXPECT_EQ(options(), QStringList({u"Manual"_s, u"Machine"_s}));
    choose(0);
    EXPECT_EQ(opened, u"http://docs/?q=A%26b%3D%28ProdId%29&m=1"_s);
    EXPECT_FALSE(the<frmMessage>().visible());
    modMain::ShowURLs(links, ids, &owner);
    choose(1);
    EXPECT_EQ(opened, u"http://m/M%201/P%2F1"_s);
}

// Stored links have the characters encoded that no change record can carry.
TEST_F(LinkMenusTest, OpensWhatWasTypedAlsoWithSeparators) {
    const QTemporaryDir folder;
    const QString drawing = folder.filePath(u"Plan#1~b.pdf"_s);
    ASSERT_TRUE(QFile(drawing).open(QIODevice::WriteOnly));
    // The # typed in a link stays as it is, whereas the one from the id becomes %23, since a plain
    // # would begin a fragment of the address.
    const QString links = ChangeRecord::percentEncoded(drawing + u"=Plan #1,http://erp/#order-(Id)=Order"_s);
    modMain::ShowURLs(links, {u"7#"_s, {}, {}}, &owner);
    EXPECT_EQ(options(), QStringList({u"Plan #1"_s, u"Order"_s}));
    choose(0);
    EXPECT_EQ(opened, drawing);
    modMain::ShowURLs(links, {u"7#"_s, {}, {}}, &owner);
    choose(1);
    EXPECT_EQ(opened, u"http://erp/#order-7%23"_s);
}

// An id can't add arguments, nor commands.
TEST_F(LinkMenusTest, StartsProgramsWithoutAShell) {
    const QTemporaryDir folder;
    modMain::ShowURLs(u"!touch \"%1/(MachId)\"=Program,!%1/none=Missing"_s.arg(folder.path()),
                      {{}, u"M 1; touch x"_s, {}}, &owner);
    // The missing program is tried first: the menu stays open after a failed start and can be used
    // again.
    choose(1);
    EXPECT_TRUE(the<frmMessage>().visible()); // nothing was started
    choose(0);
    EXPECT_TRUE(hand::waitUntil([&] { return QFileInfo::exists(folder.filePath(u"M 1; touch x"_s)); }));
}

TEST_F(LinkMenusTest, HelpsAndSwitchesColoursAndTips) {
    database().fillWithExamplePlant();
    ASSERT_TRUE(openCompany());
    program().company.WebServerUrl = u"http://web"_s;
    VarnecPDB::PdbSetValue(u"Opti"_s, u"ExternalHelpURL"_s, u"http://own=Own help"_s);
    program().device.Theme = 1;
    modMain::ShowHelp(u"page.html"_s);
    const QStringList before = options();
    EXPECT_EQ(before.size(), 5);
    EXPECT_EQ(before.last(), u"Own help"_s);
    choose(3);
    EXPECT_EQ(program().device.Theme, 3);
    Devi::DevicesUpdate(); // as every minute
    EXPECT_EQ(program().device.Theme, 3);
    EXPECT_EQ(CurrentDevice().Theme, 3);
    EXPECT_EQ(VarnecPDB::PdbGetValue(u"Opti"_s, u"Theme"_s), u"3"_s);
    EXPECT_NE(options()[3], before[3]);
    choose(3);
    EXPECT_EQ(program().device.Theme, 1);
    program().device.Theme = 4;
    for (const int theme : {5, 4}) {
        choose(3);
        EXPECT_EQ(program().device.Theme, theme);
    }
    const bool wereOff = modTooltips::TooltipsOff();
    choose(2);
    EXPECT_NE(modTooltips::TooltipsOff(), wereOff);
    choose(2);
    // Theme 4 shows the same caption as theme 1 did, so the menus match once the tips are switched
    // back.
    EXPECT_EQ(options(), before);
    choose(0);
    EXPECT_TRUE(opened.endsWith(u"/tarskZ9/help/en/page.html"_s));
    EXPECT_FALSE(the<frmMessage>().visible());
    program().person.Id.clear();
    modMain::ShowHelp(u"page.html"_s);
    EXPECT_FALSE(options().contains(u"Own help"_s)) << "nobody is logged on";
}
