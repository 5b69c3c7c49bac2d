// New areas and their machines, answered at the keypad as a person does.
#include "app/areaDialogs.h"
#include "app/frmEnterNumber.h"
#include "data/area/plantTree.h"
#include "platform/ui/ListBox.h"
#include "tests/app/ProgramTest.h"

#include <QTimer>

using namespace Qt::StringLiterals;
using namespace modGUI_Uti;

namespace {

class AreaDialogsTest : public ProgramTest {
protected:
    AreaDialogsTest() {
        database().run(
            u"INSERT INTO z9mach (Id,`Desc`) VALUES ('M1','Press'),('M-2','Saw'),('M3','Oven');"
            "INSERT INTO z9line (Id,`Desc`) VALUES ('1','Hall'),('2','Yard');"
            "INSERT INTO z9lili VALUES ('*','1');INSERT INTO z9lima (Id_Line,Id_Mach) VALUES ('1','M1');"
            "INSERT INTO z9peli (Id_Pers,Id_Line,Roles) VALUES ('ANN','1',5);"
            "INSERT INTO z9pema VALUES ('ANN','M1'),('ANN','M-2'),('BEN','M-2');"
            "INSERT INTO z9pers (Id,Roles) VALUES ('ANN',6144),('BEN',0);INSERT INTO z9devi (Id) VALUES ('T1')"_s);
        Pers person;
        person.LoadById(u"ANN"_s);
        SetCurrentPerson(person);
        program().device.CurrentDeviceId = u"T1"_s;
        m_hand.setInterval(0);
        m_hand.callOnTimeout([this] {
            auto &keypad = the<frmEnterNumber>();
            if (!keypad.visible())
                return;
            const bool leaves = m_steps.isEmpty();
            if (!leaves)
                m_steps.takeFirst()();
            emit hand::control<TarskButton>(keypad, leaves ? u"cmdCancel"_s : u"cmdEnter"_s).clicked();
        });
    }

    // What the person does at the keypad, one step for each time that it opens. Without a step: leaves.
    void answer(const QList<std::function<void()>> &steps) {
        m_steps = steps;
        m_hand.start();
    }
    static std::function<void()> type(const QString &text) {
        return [text] { hand::control<ui::TextBox>(the<frmEnterNumber>(), u"txtText"_s).setText(text); };
    }
    static std::function<void()> tick(const QStringList &wanted) {
        return [wanted] {
            auto &list = hand::control<ui::ListBox>(the<frmEnterNumber>(), u"lstSelect"_s);
            for (int i = 0; i < list.listCount(); ++i)
                list.setSelected(i, wanted.contains(list.list(i)));
        };
    }
    static std::function<void()> choose(const QString &text) {
        return [text] {
            auto &list = hand::control<ui::ListBox>(the<frmEnterNumber>(), u"lstSelect"_s);
            for (int i = 0; i < list.listCount(); ++i) {
                if (list.list(i) == text)
                    list.setListIndex(i);
            }
        };
    }
    static QString ask(const QString &question) { return database().run(question).simplified(); }

    ShownMessages messages;

private:
    QTimer m_hand;
    QList<std::function<void()>> m_steps;
};

} // namespace

TEST_F(AreaDialogsTest, ANewAreaBelongsToWhoeverCreatesIt) {
    answer({[] {}, type(u"Paint shop"_s)}); // takes the proposed id
    EXPECT_TRUE(CreateArea(u"1"_s));
    EXPECT_EQ(ask(u"SELECT Id,`Desc`,eType FROM z9line WHERE Id='3'"_s), u"3 Paint shop 0"_s);
    EXPECT_EQ(ask(u"SELECT Id_Line1 FROM z9lili WHERE Id_Line2='3'"_s), u"1"_s);
    EXPECT_EQ(ask(u"SELECT Id_Pers,Roles FROM z9peli WHERE Id_Line='3'"_s), u"ANN 5"_s);
    EXPECT_EQ(ask(u"SELECT Id_Devi FROM z9deli WHERE Id_Line='3'"_s), u"T1"_s);

    answer({type(u"top"_s), type(u"Top"_s)});
    EXPECT_TRUE(CreateArea({}));
    EXPECT_EQ(ask(u"SELECT Id_Line1 FROM z9lili WHERE Id_Line2='TOP'"_s), u"*"_s);
    for (const QString &id : {u"top"_s, u"A,B"_s, u"A|B"_s, u"A-B"_s, u" "_s}) {
        answer({type(id), type(u"Again"_s)});
        EXPECT_FALSE(CreateArea(u"1"_s)) << id.toStdString();
    }
    EXPECT_EQ(messages.texts.size(), 5);
    answer({type(u"NEW"_s)});
    EXPECT_FALSE(CreateArea(u"1"_s));

    // Nothing is left of what failed.
    database().run(u"ALTER TABLE z9deli ADD CONSTRAINT none CHECK (Id_Line<>'NEW')"_s);
    answer({type(u"NEW"_s), type(u"New"_s)});
    EXPECT_FALSE(CreateArea(u"1"_s));
    database().run(u"ALTER TABLE z9deli DROP CONSTRAINT none"_s);
    EXPECT_EQ(ask(u"SELECT COUNT(*) FROM z9lili WHERE Id_Line2='NEW'"_s), u"0"_s);
}

TEST_F(AreaDialogsTest, MachinesComeWithTheirPersons) {
    database().run(
        u"INSERT INTO z9sche (Id,MachDate,Id_Line,Status) VALUES ('O','M320260101060000','2',1)"_s);
    answer({tick({u"M-2-Saw"_s, u"M3-Oven"_s})});
    EXPECT_TRUE(ChooseProcessForArea(u"1"_s));
    EXPECT_EQ(ask(u"SELECT Id_Line FROM z9sche"_s), u"1"_s) << "what is still to make comes, too";
    EXPECT_EQ(ask(u"SELECT GROUP_CONCAT(Id_Mach ORDER BY Id_Mach) FROM z9lima WHERE Id_Line='1'"_s),
              u"M-2,M3"_s);
    EXPECT_EQ(ask(u"SELECT COUNT(*) FROM z9peli WHERE Id_Line='1'"_s), u"2"_s);
    answer({});
    EXPECT_FALSE(ChooseProcessForArea(u"1"_s));
    EXPECT_FALSE(ChooseProcessForArea(QString::fromLatin1(NoArea))); // would hide them
    program().company.CurrentCompanyId = u"0000000001"_s;
    answer({tick({u"M1-Press"_s})});
    EXPECT_FALSE(ChooseProcessForArea(u"0000000001"_s)); // the top of the plant, where it would be lost, too
    EXPECT_EQ(ask(u"SELECT COUNT(*) FROM z9lima"_s), u"2"_s);
}

TEST_F(AreaDialogsTest, AMachineIsChosenInItsArea) {
    database().run(u"INSERT INTO z9lima (Id_Line,Id_Mach) VALUES ('1','M-2')"_s);
    answer({choose(u"1-Hall"_s), choose(u"M-2-Saw"_s)});
    const auto chosen = ChooseAreaAndProcess({.prompt = u"?"_s, .title = u"?"_s});
    ASSERT_TRUE(chosen);
    EXPECT_EQ(chosen->area + u' ' + chosen->areaDescription + u' ' + chosen->process + u' ' +
                  chosen->processDescription,
              u"1 Hall M-2 Saw"_s);
    answer({choose(u"1-Hall"_s)});
    EXPECT_FALSE(ChooseAreaAndProcess({.prompt = u"?"_s, .title = u"?"_s}));
}
