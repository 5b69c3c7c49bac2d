/*
 * Checks the register window frmLog: which messages of z9regi a person finds in it, how they are
 * marked, deleted and answered, and how links lead there. Tests fill the table with one-letter
 * Ids, open the window over caller, press its buttons and read back the letters of the list, the
 * text on show and the viewed messages. Older messages come first in the list. Opening hides the
 * form given as returnTo, and cmdClose brings it back. Questions and notices end up in
 * ShownMessages, where a test queues its answers.
 */
#include "app/frmCommunicate.h"
#include "app/screens.h"
#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/system/PlantChanges.h"
#include "messages/frmLog.h"
#include "tests/app/ProgramTest.h"

using namespace Qt::StringLiterals;

namespace {

// A shift leader in front of the register.
class RegisterTest : public ProgramTest {
protected:
    RegisterTest() {
        database().fillWithExamplePlant();
        database().run(u"DELETE FROM z9regi"_s);
        EXPECT_TRUE(openCompany());
        logOn(u"SHORVAT"_s);
        caller.showModeless();
        window.load();
        // Makes this window the one that opens records of the kind REGI, so that following a link
        // to another message stays in the window under test. A null result says that the message
        // couldn't be shown.
        screens().openRecord[u"REGI"_s].open = [this](const QString &id, ui::Form *owner, int) -> ui::Form * {
            return window.ShowIn(id, {}, owner) ? &window : nullptr;
        };
    }

    static void logOn(const QString &id, qint64 withoutRoles = 0) {
        Pers person;
        person.LoadById(id);
        person.Roles &= ~withoutRoles;
        SetCurrentPerson(person);
    }
    static QString hoursAgo(int hours) {
        return VarnekUtiCommon::StampAfter(VarnekUtiCommon::GetNowStamp(), -hours * 3600);
    }
    // The pointers own nothing: texts built at run time, such as the links in the deletion tests,
    // must live until add() has returned.
    struct Message {
        const char *id;
        int hours; // ago
        const char *to = "SHORVAT";
        const char *machine = "IM03";
        bool seen = false;
        const char *link = "";
    };
    // The subject holds a real tab and line break, so that a test can see them turned into spaces
    // in the list. Viewed is filled for seen messages but Id_Pers_Viewed isn't, so viewed()
    // doesn't count them.
    static void add(const QList<Message> &messages) {
        for (const Message &each : messages)
            database().run(
                u"INSERT INTO z9regi (Id,DateTime,Created,Level,Id_Author,Destination,Id_Mach,Viewed,"
                "Link,Subject) VALUES ('%1','%2','%2',1,'TWEBER','%3','%4','%5','%6','%1\tis\nit')"_s.arg(
                    QLatin1StringView(each.id), hoursAgo(each.hours), QLatin1StringView(each.to),
                    QLatin1StringView(each.machine), each.seen ? hoursAgo(0) : QString(),
                    QLatin1StringView(each.link)));
    }
    // A failed ASSERT leaves open() alone, not the test that called it, which goes on with its
    // next line.
    void open() { ASSERT_TRUE(window.ShowIt({.returnTo = &caller})); }

    template <typename T = ui::FlexGrid>
    T &control(const char *name = "mshLog") {
        return hand::control<T>(window, QString::fromLatin1(name));
    }
    void press(const char *name) { emit control<TarskButton>(name).clicked(); }
    // The range may run upwards: choose(3, 1) marks rows 1 to 3. A lastRow of 0 means the one row.
    // selChanged is emitted by hand, as if a person had chosen.
    void choose(int row, int lastRow = 0) {
        control().setRow(row);
        control().setRowSel(lastRow ? lastRow : row);
        emit control().selChanged();
    }
    QString chosen() { return control().cellText(control().row(), 16); }
    QString text() { return control<ui::TextBox>("txtMessage").text().left(1); }
    QString listed() {
        QString ids;
        for (int row = 1; row < control().rows(); ++row)
            ids += control().cellText(row, 16);
        return ids;
    }
    // Counts what SHORVAT has marked; a message that another person marked doesn't appear.
    static QString viewed() {
        return database()
            .run(
                u"SELECT GROUP_CONCAT(Id ORDER BY Id SEPARATOR '') FROM z9regi WHERE Id_Pers_Viewed='SHORVAT'"_s)
            .trimmed();
    }

    ui::Form caller{u"frmCaller"_s};
    frmLog window;
    ShownMessages messages;
};

} // namespace

TEST_F(RegisterTest, BeginsWithWhatWaitsForThePerson) {
    add({{"a", 9, "SHORVAT", "IM03", true},
         {"b", 5},
         {"c", 4},
         {"d", 3, "SHORVAT", "IM03", true},
         {"e", 2, "JKELLER"},
         {"f", 1, "SHORVAT", ""}});
    open();
    EXPECT_FALSE(caller.visible());
    EXPECT_EQ(listed(), u"abcdf"_s) << "a message about no machine reaches its addressee, too";
    // a is older but already seen, so the text starts with b, the oldest that waits.
    EXPECT_EQ(text(), u"b"_s);
    EXPECT_EQ(control().cellText(2, 8), u"b is it"_s);
    EXPECT_EQ(control<ui::Label>("lblStatus").caption(), u"Records: 5"_s);
    EXPECT_TRUE(control<ui::Label>("lblMessage").caption().startsWith(u"TWEBER → SHORVAT, IM03-"_s));
    // d has been seen and is passed over: from b to c, then f.
    press("cmdNext");
    press("cmdNext");
    EXPECT_EQ(text(), u"f"_s);
    press("cmdNext"); // round the end
    EXPECT_EQ(text(), u"b"_s);
    press("cmdPrevious");
    EXPECT_EQ(text(), u"f"_s);

    control<ui::ComboBox>("cmbPersonnel").setListIndex(0);
    press("cmdSearch");
    EXPECT_EQ(listed(), u"abcdef"_s);
    EXPECT_EQ(text(), u"f"_s) << "what was read stays chosen";
    control<ui::TextBox>("txtStart").setText(u"02/01/2030"_s);
    // A period that ends before it starts is refused, and the old list stays.
    press("cmdSearch");
    EXPECT_EQ(messages.texts, QStringList(u"The end must not be before the start."_s));
    EXPECT_EQ(listed(), u"abcdef"_s);
    press("cmdClose");
    EXPECT_TRUE(caller.visible());

    logOn(u"SHORVAT"_s, 1 << Pers::ReadsRegister);
    // Without the role ShowIt returns false, leaves the window closed and adds a second message to
    // the one above.
    EXPECT_FALSE(window.ShowIt({.returnTo = &caller}));
    EXPECT_EQ(messages.texts.size(), 2);
    EXPECT_FALSE(window.visible());
}

TEST_F(RegisterTest, LeadsToWaitingMessagesThatTheListLeavesOut) {
    add({{"a", 5}});
    open();
    control<ui::ComboBox>("cmbId_Mach").setListIndex(1);
    press("cmdSearch");
    ASSERT_EQ(listed(), QString());
    // The machine filter has left no row, so cmdNext has to fetch the waiting message from the
    // table.
    press("cmdNext");
    EXPECT_EQ(text(), u"a"_s);
    EXPECT_TRUE(messages.texts.isEmpty());
    // a still waits, but it is the one on show, and there is no other.
    press("cmdNext");
    EXPECT_EQ(messages.texts, QStringList(u"There are no messages waiting."_s));
}

// Machines and persons are those of now, and whose messages were looked for stays.
TEST_F(RegisterTest, OffersWhoHasComeMeanwhile) {
    open();
    auto &persons = control<ui::ComboBox>("cmbPersonnel");
    const QString chosen = persons.text();
    // ! comes before letters in ASCII, so the new person may move the others down; a choice kept
    // as an index would then name somebody else. The rows in z9peli give this person the plant's
    // lines.
    database().run(u"INSERT INTO z9pers (Id,Roles) VALUES ('!NEW',1);"
                   "INSERT INTO z9peli (Id_Pers,Id_Line) SELECT '!NEW',Id FROM z9line;"
                   "UPDATE z9mach SET `Desc`='Renamed' WHERE Id='IM03'"_s);
    open();
    const auto offers = [](const ui::ComboBox &list, const QString &text) {
        for (int i = 0; i < list.listCount(); ++i) {
            if (list.list(i).startsWith(text))
                return true;
        }
        return false;
    };
    EXPECT_TRUE(offers(persons, u"!NEW"_s));
    EXPECT_EQ(persons.text(), chosen);
    EXPECT_TRUE(offers(control<ui::ComboBox>("cmbId_Mach"), u"IM03-Renamed"_s));
}

TEST_F(RegisterTest, MarksWhatWasChosenAndGoesOn) {
    add({{"a", 9}, {"b", 8, "JKELLER"}, {"c", 7}, {"d", 6, "SHORVAT", "IM03", true}, {"e", 5}, {"f", 4}});
    open();
    control<ui::ComboBox>("cmbPersonnel").setListIndex(0);
    press("cmdSearch");
    // Added after the search, so the list and its row numbers stay as they are; x can be met only
    // through the table.
    add({{"x", 100}}); // comes before all others
    choose(3, 1);
    // The range c, b, a holds JKELLER's b, which is refused with a message while a and c are
    // marked. The text then goes on to e, because d has been seen.
    press("cmdChecked");
    EXPECT_EQ(messages.texts.takeLast(), u"This message is addressed to another person."_s);
    EXPECT_EQ(viewed(), u"ac"_s);
    EXPECT_EQ(text(), u"e"_s);
    choose(2);
    EXPECT_FALSE(control<TarskButton>("cmdChecked").enabled());
    choose(5);
    press("cmdChecked");
    EXPECT_EQ(viewed(), u"ace"_s);

    // Somebody else was faster: that stays known.
    database().run(u"UPDATE z9regi SET Viewed='20260101000000',Id_Pers_Viewed='TWEBER' WHERE Id='f'"_s);
    // The text on show is still f. TWEBER's mark stays, so f doesn't join SHORVAT's.
    press("cmdChecked");
    EXPECT_EQ(viewed(), u"ace"_s);
    EXPECT_EQ(text(), u"x"_s) << "nothing waits in the list any more, but in the register";
    press("cmdChecked");
    EXPECT_EQ(viewed(), u"acex"_s);
    EXPECT_TRUE(messages.texts.isEmpty());
}

// Who marks one after the other is asked once whether all are meant.
TEST_F(RegisterTest, OffersToMarkAllThatWait) {
    add({{"a", 9}, {"b", 8}, {"c", 7}, {"d", 6}, {"e", 5}, {"f", 4, "JKELLER"}, {"g", 3}});
    open();
    for (int i = 0; i < 3; ++i)
        press("cmdChecked");
    EXPECT_TRUE(messages.texts.isEmpty());
    // a, b and c were marked without a question. The fourth press asks, and after it d, e and g
    // are marked, too; f is for JKELLER and stays.
    press("cmdChecked");
    EXPECT_EQ(messages.texts, QStringList(u"Mark all messages that are waiting for you as viewed?"_s));
    EXPECT_EQ(viewed(), u"abcdeg"_s);
}

TEST_F(RegisterTest, OpensOnOneMessageWhateverWasLookedFor) {
    add({{"a", 120 * 24, "JKELLER", "IM04", true}, {"b", 3}, {"c", 2, "JKELLER", "NONE"}});
    const QString moment = database().run(u"SELECT DateTime FROM z9regi WHERE Id='a'"_s).trimmed();
    // a is 120 days old and now lies in the history table alone, so opening it must look there,
    // too.
    database().run(
        u"INSERT INTO z9regi_h SELECT * FROM z9regi WHERE Id='a';DELETE FROM z9regi WHERE Id='a'"_s);
    open();
    // Settings left over from an earlier search: ShowIn must not let them hide a, and it sets time
    // and machine to those of the message.
    control<ui::CheckBox>("chkUnattended").setValue(ui::CheckTicked);
    control<ui::CheckBox>("chkLasts").setValue(ui::CheckTicked);
    control<ui::ComboBox>("cmbLevel").setListIndex(2);
    control<ui::TextBox>("txtSearch").setText(u"X"_s);
    ASSERT_TRUE(window.ShowIn(u"a"_s, {}, &caller));
    EXPECT_EQ(text(), u"a"_s);
    EXPECT_FALSE(control<ui::CheckBox>("chkUnattended").isTicked());
    EXPECT_EQ(control<ui::TextBox>("txtStartTime").text().remove(u':'), moment.right(6));
    EXPECT_TRUE(control<ui::ComboBox>("cmbId_Mach").text().startsWith(u"IM04-"_s));
    press("cmdDelete");
    EXPECT_EQ(text(), u"a"_s) << "nobody changes history";

    for (const char *id : {"c", "gone"}) { // a machine that the person doesn't see
        EXPECT_FALSE(window.ShowIn(QString::fromLatin1(id), {}, &caller));
        EXPECT_EQ(messages.texts.takeLast(), u"The linked record was not found."_s);
    }
    // An empty Id asks for a person's messages instead of one record.
    ASSERT_TRUE(window.ShowIn({}, u"SHORVAT"_s, &caller));
    EXPECT_EQ(listed(), u"b"_s);
}

TEST_F(RegisterTest, DeletesOnlyWhatWasMeant) {
    const QStringList periods =
        database().run(u"SELECT Id FROM z9tstu ORDER BY MachDate LIMIT 2"_s).trimmed().split(u'\n');
    const QByteArray first = "TSTU" + periods[0].toUtf8(), second = "TSTU" + periods[1].toUtf8();
    // The first period points back to message a, the second to a message that isn't among these
    // rows. Deleting a and b must clear the first link and leave the second.
    database().run(u"UPDATE z9tstu SET Link='Regia' WHERE Id='%1';UPDATE z9tstu SET Link='Reginew' WHERE "
                   "Id='%2'"_s.arg(periods[0], periods[1]));
    add({{"a", 9, "SHORVAT", "IM03", true, first.constData()},
         {"b", 8, "SHORVAT", "IM03", true, second.constData()},
         {"c", 7, "SHORVAT", "IM03", true, "Subs1"},
         {"d", 6, "SHORVAT", "IM03", true}});
    open();
    int changes = 0;
    QObject::connect(&plantChanges(), &PlantChanges::changed, &window, [&] { ++changes; });
    messages.answers = {VarnekLan::No};
    choose(1);
    press("cmdDelete");
    EXPECT_EQ(listed(), u"abcd"_s);
    choose(3, 1);
    press("cmdDelete");
    EXPECT_EQ(listed(), u"d"_s);
    EXPECT_EQ(text(), u"d"_s);
    // Three messages go, but two of them are linked to z9tstu records, hence two changes.
    EXPECT_EQ(changes, 2) << "their windows show it";
    EXPECT_EQ(database().run(u"SELECT GROUP_CONCAT(Id) FROM z9regi"_s).trimmed(), u"d"_s);
    // The first row's Link is now empty, and trimming removes its line; Reginew remains.
    EXPECT_EQ(database()
                  .run(u"SELECT Link FROM z9tstu WHERE Id IN ('%1') ORDER BY MachDate"_s.arg(
                      periods.join(u"','"_s)))
                  .trimmed(),
              u"Reginew"_s);
    press("cmdDelete");
    EXPECT_EQ(control().rows(), 1);
    EXPECT_EQ(text(), QString());
}

TEST_F(RegisterTest, DeletingTheLastMessageAboutARecordLeavesTheOthersWithinReach) {
    const QString period = database().run(u"SELECT MIN(Id) FROM z9tstu"_s).trimmed();
    const QByteArray link = "TSTU" + period.toUtf8();
    add({{"a", 9, "SHORVAT", "IM03", true, link.constData()},
         {"b", 8, "SHORVAT", "IM03", true, link.constData()},
         {"c", 7, "SHORVAT", "IM03", true, link.constData()}});
    database().run(
        u"UPDATE z9regi SET Level=20 WHERE Id='c';UPDATE z9tstu SET Link='Regib' WHERE Id='%1'"_s.arg(
            period));
    const auto leadsTo = [&] {
        return database().run(u"SELECT Link FROM z9tstu WHERE Id='%1'"_s.arg(period)).trimmed();
    };
    Regi message;
    // c is newer than a, but its level 20 makes it a recommendation, so the link falls back to a,
    // and after a to nothing.
    ASSERT_TRUE(message.GetRecord(u"b"_s) && message.Delete());
    EXPECT_EQ(leadsTo(), u"Regia"_s);
    ASSERT_TRUE(message.GetRecord(u"a"_s) && message.Delete());
    EXPECT_EQ(leadsTo(), QString()) << "a recommendation has a way of its own";
}

TEST_F(RegisterTest, AnswersTheAuthor) {
    add({{"a", 9}, {"b", 8, "SHORVAT", "IM03", false, "Regia"}});
    // The period ended 30 seconds ago and the clock later moves on by 90, so the answer lies after
    // its end. It must be listed all the same.
    const QString shownLast = VarnekUtiCommon::StampAfter(hoursAgo(0), -30);
    ASSERT_TRUE(window.ShowIt({.from = hoursAgo(10), .to = shownLast, .returnTo = &caller}));
    choose(2);
    // b links to Regia, and the handler set in the constructor shows a in the same window.
    press("cmdNavigateToLink");
    EXPECT_EQ(text(), u"a"_s);
    clockwork::freezeAt(Regional::SafeNow().addSecs(90)); // the period goes on
    press("cmdNavigateToLink");                           // about nothing: an answer is what remains
    auto &writing = the<frmCommunicate>();
    ASSERT_TRUE(writing.visible());
    EXPECT_TRUE(hand::control<ui::ComboBox>(writing, u"cmbDestination"_s).text().startsWith(u"TWEBER"_s));
    hand::control<ui::TextBox>(writing, u"txtMessage"_s).setText(u"Thank you"_s);
    // The answer goes to TWEBER, so a list for SHORVAT alone would leave it out.
    control<ui::ComboBox>("cmbPersonnel").setListIndex(0);
    emit hand::control<TarskButton>(writing, u"cmdNew"_s).clicked();
    EXPECT_TRUE(window.visible());
    EXPECT_EQ(control().rows(), 4);
    EXPECT_EQ(text(), u"a"_s);
    EXPECT_EQ(
        database().run(u"SELECT Destination,Id_Mach FROM z9regi WHERE Link='Regia' AND Id<>'b'"_s).trimmed(),
        u"TWEBER\tIM03"_s);
    EXPECT_EQ(viewed(), u"a"_s) << "it would pop up again";
}

// Log-ons have neither machine nor addressee, too.
TEST_F(RegisterTest, ANoteForEverybodyIsFoundByAll) {
    // Without a person the receiver stays as the window offers it, which is everybody. The loop
    // starts at 1 to pass over the first entry.
    const auto write = [this](const QString &text, const QString &person = {}) {
        press("cmdN");
        auto &writing = the<frmCommunicate>();
        auto &receivers = hand::control<ui::ComboBox>(writing, u"cmbDestination"_s);
        for (int i = 1; i < receivers.listCount() && !person.isEmpty(); ++i) {
            if (receivers.list(i).startsWith(person))
                receivers.setListIndex(i);
        }
        hand::control<ui::TextBox>(writing, u"txtMessage"_s).setText(text);
        emit hand::control<TarskButton>(writing, u"cmdSave"_s).clicked();
    };
    // Gives the first letters of the subjects found, first for the person alone, then for all
    // persons: A/AK means that K turns up only in the wider search.
    const auto subjects = [this](const QString &person) {
        logOn(person);
        EXPECT_TRUE(window.ShowIt({.returnTo = &caller}));
        QStringList found;
        for (const bool all : {false, true}) {
            if (all)
                control<ui::ComboBox>("cmbPersonnel").setListIndex(0);
            press("cmdSearch");
            QString line;
            for (int row = 1; row < control().rows(); ++row)
                line += control().cellText(row, 8).left(1);
            found << line;
        }
        return found.join(u'/');
    };
    // Two rows without machine and addressee that aren't notes; neither l nor w may appear in the
    // results below.
    database().run(u"INSERT INTO z9regi (Id,DateTime,Level,Id_Author,Subject) VALUES "
                   "('l','%1',2,'SHORVAT','logs on'),('w','%1',4,'','wrong')"_s.arg(hoursAgo(1)));
    open();
    write(u"All"_s);
    EXPECT_EQ(text(), u"A"_s) << "who wrote it sees it";
    write(u"Keller"_s, u"JKELLER-"_s);
    EXPECT_EQ(subjects(u"SHORVAT"_s), u"A/AK"_s);
    EXPECT_EQ(subjects(u"JKELLER"_s), u"AK/AK"_s);
    // TWEBER neither wrote nor receives K and doesn't find it even among all persons.
    EXPECT_EQ(subjects(u"TWEBER"_s), u"A/A"_s);
    database().run(u"UPDATE z9even SET AvailableForUsers=0 WHERE Id=101;"
                   "UPDATE z9regi SET Level=101 WHERE Subject='All'"_s);
    EXPECT_EQ(subjects(u"TWEBER"_s), u"A/A"_s) << "also of an event that nobody can choose any more";
}

// The period is for looking: who writes needs only the machine.
TEST_F(RegisterTest, AWrongDateKeepsNobodyFromWriting) {
    add({{"a", 9}});
    open();
    control<ui::TextBox>("txtStart").setText(u"31/02"_s);
    press("cmdN");
    auto &writing = the<frmCommunicate>();
    ASSERT_TRUE(writing.visible());
    hand::control<ui::TextBox>(writing, u"txtMessage"_s).setText(u"It's done"_s);
    emit hand::control<TarskButton>(writing, u"cmdSave"_s).clicked();
    // The straight apostrophe that was typed is stored as a typographic one.
    EXPECT_EQ(database().run(u"SELECT COUNT(*) FROM z9regi WHERE Subject='It’s done'"_s), u"1\n"_s);
    EXPECT_EQ(control().rows(), 3) << "the last period that could be read, with what he wrote now";
}

TEST_F(RegisterTest, FindsEveryLetter) {
    database().run(u"INSERT INTO z9regi (Id,DateTime,Created,Level,Destination,Id_Mach,Subject) VALUES "
                   "('a','%1','%1',1,'SHORVAT','IM03','Gießkopf ist’s')"_s.arg(hoursAgo(1)));
    open();
    // Searching ignores capitals, matches ß, and finds the stored typographic apostrophe by a
    // typed straight one.
    for (const QString &wanted : {u"gieß"_s, u"ist's"_s}) {
        control<ui::TextBox>("txtSearch").setText(wanted);
        press("cmdSearch");
        EXPECT_EQ(listed(), u"a"_s) << wanted.toStdString();
    }
}

// Who logs off leaves nothing that the next person could send, and who can't get a message is named first.
TEST_F(RegisterTest, AMessageHasAnAuthorAndAReader) {
    open();
    auto &writing = the<frmCommunicate>();
    writing.ShowNew(
        {.returnTo = &window, .destination = u"LMORENO"_s, .machine = u"IM03"_s, .text = u"hall 2"_s});
    messages.answers = {VarnekLan::No};
    emit hand::control<TarskButton>(writing, u"cmdNew"_s).clicked();
    EXPECT_EQ(messages.texts.size(), 1);
    EXPECT_EQ(database().run(u"SELECT COUNT(*) FROM z9regi"_s), u"0\n"_s);
    writing.forget();
    EXPECT_FALSE(writing.visible());
    EXPECT_EQ(hand::control<ui::TextBox>(writing, u"txtMessage"_s).text(), QString());
}
