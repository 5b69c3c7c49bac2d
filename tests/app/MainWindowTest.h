// The main window in front of the example plant.
#pragma once
#include "app/frmEnterNumber.h"
#include "app/frmMain.h"
#include "app/screens.h"
#include "core/ui/lists.h"
#include "tests/app/ProgramTest.h"

#include <QMenu>

using namespace Qt::StringLiterals;

// Every test starts with ADMIN logged in and the first tile visible. The helpers find controls by
// name in the one main window and read tiles through their captions, so tests can speak of ids
// such as HALL1 instead of positions.
class MainWindowTest : public ProgramTest {
protected:
    MainWindowTest() {
        database().fillWithExamplePlant(1);
        // Comes before openCompany(), so that the company is opened with a local station address
        // and without an API host. Tests that want a station set it themselves.
        database().run(u"USE `%1`;UPDATE comp SET SrvIP='127.0.0.1',SrvPort=1,APIHostClient=''"_s.arg(
            database().directorySchema()));
        clockwork::freezeAt(clockwork::localNow());
        openCompany();
        logIn(u"ADMIN"_s);
    }
    // Tests put functions into screens() that refer to their own local variables, so these are
    // dropped before the next test.
    ~MainWindowTest() override {
        window().LogOut(true);
        screens() = {};
    }
    static void logIn(const QString &person) {
        modGUI_Uti::StartUserSession(person, u"test"_s, {});
        window().ShowInit(nullptr, false, true);
        // Waits for a tile, so this cannot be used for somebody who comes back to the tree.
        EXPECT_TRUE(hand::waitUntil([] { return tile(0).isVisible(); }));
    }
    static frmMain &window() { return the<frmMain>(); }
    template <typename T = TarskButton>
    static T &control(const char *name, int index = -1) {
        return hand::control<T>(window(), QString::fromLatin1(name), index);
    }
    static TarskButton &tile(int index) { return control("cmdSelect", index); }
    static QString idOn(int index) {
        // A caption such as HALL1-Hall 1 Moulding gives HALL1. A hidden tile may still have an old
        // caption, so it counts as empty.
        return tile(index).isVisible() ? tile(index).caption().section(u'-', 0, 0) : QString();
    }
    static QString idsOnTiles() {
        QStringList ids;
        for (int i = 0; i < PlantWalk::pageSize; ++i)
            ids << idOn(i);
        // Hidden tiles at the end leave only blanks, which are trimmed. A gap between two tiles
        // would remain as a double blank.
        return ids.join(u' ').trimmed();
    }
    static bool shows(const QString &first) {
        return hand::waitUntil([&] { return idOn(0) == first; });
    }
    static bool tells(const char *label, const QString &text) {
        return hand::waitUntil([&] { return control<ui::Label>(label).caption().contains(text); });
    }
    // Down to the machine, as somebody touches it.
    static void open(const QString &machine) {
        // Has to start at the top of the plant. A failed ASSERT leaves only this function; the
        // test itself goes on.
        for (const char *id : {"HALL1", "MOULD"}) {
            ASSERT_TRUE(hand::waitUntil([&] { return idsOnTiles().contains(QLatin1String(id)); }));
            touch(QString::fromLatin1(id));
        }
        ASSERT_TRUE(hand::waitUntil([&] { return idsOnTiles().contains(machine); }));
        touch(machine);
        ASSERT_TRUE(hand::waitUntil([] { return control<ui::ComboBox>("cmbMachId").isVisible(); }));
    }
    static void touch(const QString &id) {
        for (int i = 0; i < PlantWalk::pageSize; ++i) {
            if (idOn(i) == id) {
                clockwork::step(1000);
                hand::click(tile(i));
                return;
            }
        }
        FAIL() << id.toStdString() << " is not there: " << idsOnTiles().toStdString();
    }
    static QString ask(const QString &question) { return database().run(question).simplified(); }
    // By the menu of a tile; the keypad gets the answers, in lists the ids to tick.
    static void choose(const char *entry, const QString &id, QStringList answers = {}) {
        // The signal at the end may not return before menu and keypad are closed, so both are
        // worked by timers that were started earlier. One answer is used for each keypad that
        // appears.
        QTimer operating;
        QObject::connect(&operating, &QTimer::timeout, [&] {
            auto &keypad = the<frmEnterNumber>();
            if (!keypad.visible() || answers.isEmpty())
                return;
            const QString answer = answers.takeFirst();
            auto &list = hand::control<ui::ListBox>(keypad, u"lstSelect"_s);
            // Sets every row, so rows that are not named lose their tick: ADMIN TWEBER leaves
            // exactly these two.
            for (int i = 0; list.isVisible() && i < list.listCount(); ++i)
                list.setSelected(i, answer.split(u' ').contains(list.list(i)));
            if (!list.isVisible())
                hand::control<ui::TextBox>(keypad, u"txtText"_s).setText(answer);
            emit hand::control<TarskButton>(keypad, u"cmdEnter"_s).clicked();
        });
        operating.start(0);
        QTimer::singleShot(0, [entry] {
            auto *menu = qobject_cast<QMenu *>(QApplication::activePopupWidget());
            ASSERT_TRUE(menu);
            const QString text = VarnekLan::TranslateText(QString::fromLatin1(entry));
            for (QAction *action : menu->actions()) {
                if (action->text() == text)
                    action->trigger();
            }
            menu->close();
        });
        for (int i = 0; i < PlantWalk::pageSize; ++i) {
            if (idOn(i) == id)
                return emit tile(i).mouseReleased(ui::RightButton, 0, 5, 5);
        }
        FAIL() << id.toStdString() << " is not there";
    }
    static void tick(int seconds) {
        // The handler runs once, however many seconds are given: tick(61) is one call, 61 seconds
        // later.
        clockwork::step(seconds * 1000);
        emit window().findChild<ui::Timer *>(u"tmrControl"_s)->ticked();
    }
};
