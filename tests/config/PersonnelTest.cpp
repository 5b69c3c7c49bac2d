/*
 * Works the personnel window through its controls and compares the outcome with the database, the
 * messages told and the session. A person is chosen or the boxes are filled, then cmdInsert,
 * cmdModify or cmdDelete prepares a change, and save() presses cmdAccept to write it. SQL run
 * between those two steps plays another administrator, or the person concerned, who alters the
 * same rows meanwhile. After SQL that the list has to reflect, the window is shown again before a
 * person is chosen. Refusals can come at the first press or at the save, and the tests tell the
 * two apart.
 */
#include "comm/VarnekDev.h"
#include "config/frmConfPersonnel.h"
#include "core/system/CSHA256.h"
#include "data/area/PeMa.h"
#include "data/area/peli.h"
#include "tests/config/ConfigurationTest.h"
#include "tests/support/WaitingMessages.h"

using namespace Qt::StringLiterals;

// GoogleTest builds a new instance for each test, so changes left waiting in one window cannot
// reach the next test. The base class is constructed before the window and destroyed after it.
class PersonnelTest : public ConfigurationTest {
protected:
    PersonnelTest() {
        window.load();
        window.ShowIt();
    }
    void choosePerson(const QString &id) { chooseId(window, u"grdPersonnel"_s, id); }
    void set(const QString &box, const QString &text) { write(window, box, text); }
    // As a press on it does.
    void toggle(int role) {
        auto &roles = hand::control<ui::ListBox>(window, u"lstRole"_s);
        // Looked up by the shown text, so the order of the list may differ from the numbers of the
        // roles.
        const int place = roles.indexOf(VarnekDev::GetRoleText(role));
        roles.setSelected(place, !roles.isSelected(place));
        // The window answers at the click itself: AnAdministratorRemains reads a refusal right
        // after toggle(), with no button pressed.
        emit roles.clicked();
    }
    // Prepares the person without saving. Further boxes must be filled before the call, because
    // cmdInsert is pressed at its end. The role is flipped, not set, so it must not be selected
    // beforehand.
    void addPerson(const QString &id, const QString &password) {
        set(u"txtId"_s, id);
        set(u"txtPassword"_s, password);
        toggle(Pers::IdentifiesAtTerminals);
        press(window, u"cmdInsert"_s);
    }
    // False, and the window stays, when it was refused.
    bool save() {
        press(window, u"cmdAccept"_s);
        // An accepted save closes the window, so its visibility is the result. It is shown again
        // for the next step; after a refusal it is left alone with its waiting changes, and save()
        // can be tried once more.
        const bool isStored = !window.visible();
        if (isStored)
            window.ShowIt();
        return isStored;
    }
    // Joins the columns with bars, or gives an empty string when there is no such person. An empty
    // column keeps its bar, as in "0.5|", whereas CONCAT_WS leaves out a NULL together with its
    // separator.
    static QString stored(const QString &columns, const QString &id) {
        return rows(u"SELECT CONCAT_WS('|',%1) FROM z9pers WHERE Id='%2'"_s.arg(columns, id));
    }
    void logOnAsPlainAdministrator() { // not over all
        // Shifted in 64 bits, since bit 32, which the tests below treat as the super
        // administrator, does not fit into an int.
        logOn(u"ADMIN"_s, qint64(1) << Pers::SuperAdministrator);
        database().run(u"UPDATE z9pers SET Roles=Roles&~(1<<32) WHERE Id='ADMIN'"_s);
    }

    frmConfPersonnel window;
};

TEST_F(PersonnelTest, ANewPersonCanLogOnAndWorkAtOnce) {
    set(u"txtLines"_s, u"mould"_s);
    set(u"txtExpireDate"_s, u"31/12/2099"_s);
    set(u"txtExpireTime"_s, u"18:00:00"_s);
    set(u"txtLastName"_s, u"O'Neil"_s);
    // The identifier is trimmed and put in capitals, " new.one " becoming NEW.ONE. The password
    // keeps its leading blank, as the hash expected below shows.
    addPerson(u" new.one "_s, u" Secret 1"_s);
    EXPECT_EQ(told, QStringList());
    // Insert alone writes nothing; the row appears with the save.
    EXPECT_EQ(stored(u"Id"_s, u"NEW.ONE"_s), QString());
    ASSERT_TRUE(save()) << lastTold().toStdString();
    // Roles is 1 for the single role toggled, MaxUnits is 1 without being typed, and date and time
    // are joined to 20991231180000. The straight apostrophe of O'Neil is stored as a typographic
    // one.
    EXPECT_EQ(stored(u"Roles,Pass,MaxUnits,Expire,LastName"_s, u"NEW.ONE"_s),
              u"1|"_s + CSHA256::SHA256(u" Secret 1"_s) + u"|1|20991231180000|O’Neil"_s);
    EXPECT_EQ(peli::LinesByPerson().value(u"NEW.ONE"_s).join(u','), u"HALL1,MOULD"_s); // with the way there
    // No machine was typed: those of MOULD come with the area, in the order of the machines' own
    // Order column.
    EXPECT_EQ(
        PeMa::Load(u"NEW.ONE"_s).join(u','),
        rows(u"SELECT GROUP_CONCAT(m.Id ORDER BY m.`Order`) FROM z9mach m JOIN z9lima l ON l.Id_Mach=m.Id "
             "WHERE l.Id_Line='MOULD'"_s));
    for (const QString &message : messagesToEverybody() + messagesToCentral())
        EXPECT_FALSE(message.contains(u"Secret"_s));
}

TEST_F(PersonnelTest, AnAreaComesWithAllBelowIt) {
    choosePerson(u"JKELLER"_s);
    set(u"txtLines"_s, u"HALL2"_s);
    press(window, u"cmdModify"_s);
    ASSERT_TRUE(save()) << lastTold().toStdString();
    // Only HALL2 was typed; ASSY and PACK lie below it and are stored as well.
    EXPECT_EQ(peli::LinesByPerson().value(u"JKELLER"_s).join(u','), u"ASSY,HALL2,PACK"_s);
    // DISTINCT, because a machine listed in both areas still gives the person one row.
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9pema WHERE Id_Pers='JKELLER'"_s),
              rows(u"SELECT COUNT(DISTINCT Id_Mach) FROM z9lima WHERE Id_Line IN ('ASSY','PACK')"_s));
}

// The plant is entered from the top. What was taken away on purpose stays away.
TEST_F(PersonnelTest, OneMoreMachineComesWithItsWay) {
    // Leaves the person HALL2 without the areas below it, and one machine, AS01.
    database().run(u"DELETE FROM z9peli WHERE Id_Pers='JKELLER';DELETE FROM z9pema WHERE Id_Pers='JKELLER';"
                   "INSERT INTO z9peli (Id_Pers,Id_Line) VALUES ('JKELLER','HALL2');"
                   "INSERT INTO z9pema VALUES ('JKELLER','AS01')"_s);
    window.ShowIt();
    choosePerson(u"JKELLER"_s);
    set(u"txtProcesses"_s, u"AS01,IM01"_s);
    press(window, u"cmdModify"_s);
    ASSERT_TRUE(save()) << lastTold().toStdString();
    // IM01 is new and brings MOULD and, above that, HALL1. AS01 was held before, so typing it
    // again adds no area.
    EXPECT_EQ(peli::LinesByPerson().value(u"JKELLER"_s).join(u','), u"HALL1,HALL2,MOULD"_s);
    EXPECT_EQ(PeMa::Load(u"JKELLER"_s).join(u','), u"IM01,AS01"_s);
}

// Who was entered before the areas has none.
TEST_F(PersonnelTest, TheEmptyBoxOfAPersonStaysEmptyUntilSomethingIsTyped) {
    // Both lists are emptied behind the window, which is therefore shown again to read them.
    database().run(
        u"DELETE FROM z9peli WHERE Id_Pers='JKELLER';DELETE FROM z9pema WHERE Id_Pers='JKELLER'"_s);
    window.ShowIt();
    auto &areas = hand::control<ui::TextBox>(window, u"txtLines"_s);
    auto &machines = hand::control<ui::TextBox>(window, u"txtProcesses"_s);
    // Gives the text a box shows while it has the focus. The signals are emitted by hand, as the
    // window swaps a short text such as "All" for the full list on entering and back on leaving.
    const auto lookAt = [](ui::TextBox &box) {
        emit box.gotFocus();
        const QString seen = box.text();
        emit box.lostFocus();
        return seen;
    };
    choosePerson(u"JKELLER"_s);
    // The sum is empty only if each of the four texts is: both boxes, with the focus and after it.
    // Merely passing through must not fill them.
    EXPECT_EQ(lookAt(areas) + areas.text() + lookAt(machines) + machines.text(), QString());
    emit areas.gotFocus();
    areas.setText(u"all"_s);
    emit areas.lostFocus();
    // Typed in small letters, the word is recognised and replaced by its translated form.
    EXPECT_EQ(areas.text(), VarnekLan::TranslateText(u"All"_s));
    EXPECT_TRUE(lookAt(areas).contains(u"HALL1"_s)) << areas.text().toStdString();
    EXPECT_TRUE(lookAt(machines).contains(u"IM01"_s)) << "they come with the areas";
    EXPECT_EQ(machines.text(), VarnekLan::TranslateText(u"All"_s));
    press(window, u"cmdModify"_s);
    ASSERT_TRUE(save()) << lastTold().toStdString();
    // "All" is stored as one row for each area, not as a word; the same holds for the machines
    // below.
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9peli WHERE Id_Pers='JKELLER'"_s),
              rows(u"SELECT COUNT(*) FROM z9line"_s));
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9pema WHERE Id_Pers='JKELLER'"_s),
              rows(u"SELECT COUNT(*) FROM z9mach"_s));
}

TEST_F(PersonnelTest, AllAreasTakeNothingAwayThatTheUserDoesNotSee) {
    // The person holds HALL1 and MOULD, which the administrator at work no longer has and so does
    // not see.
    database().run(u"DELETE FROM z9peli WHERE Id_Pers='JKELLER' OR (Id_Pers='ADMIN' AND Id_Line IN "
                   "('HALL1','MOULD'));"
                   "INSERT INTO z9peli (Id_Pers,Id_Line) VALUES ('JKELLER','HALL1'),('JKELLER','MOULD')"_s);
    logOnAsPlainAdministrator();
    window.ShowIt();
    choosePerson(u"JKELLER"_s);
    set(u"txtLines"_s, VarnekLan::TranslateText(u"All"_s));
    press(window, u"cmdModify"_s);
    ASSERT_TRUE(save()) << lastTold().toStdString();
    const QStringList areas = peli::LinesByPerson().value(u"JKELLER"_s);
    // HALL2 and ASSY are added by "All", while HALL1 and MOULD must survive although they were not
    // on offer.
    for (const QString &area : {u"HALL1"_s, u"MOULD"_s, u"HALL2"_s, u"ASSY"_s})
        EXPECT_TRUE(areas.contains(area)) << area.toStdString();
}

TEST_F(PersonnelTest, OnlyWhatWasChangedIsWritten) {
    choosePerson(u"JKELLER"_s);
    set(u"txtName"_s, u"Joe"_s);
    // The change is prepared from what was read so far. The statements that follow alter the same
    // person before it is written.
    press(window, u"cmdModify"_s);
    // Another administrator, meanwhile.
    database().run(u"UPDATE z9pers SET Pass='x',Roles=3,MaxUnits=0.5 WHERE Id='JKELLER'"_s);
    database().run(u"DELETE FROM z9peli WHERE Id_Pers='JKELLER'"_s);
    ASSERT_TRUE(save()) << lastTold().toStdString();
    // Name alone comes from this window. The other three are the values set meanwhile, which
    // writing the whole row would have put back.
    EXPECT_EQ(stored(u"Name,Pass,Roles,MaxUnits"_s, u"JKELLER"_s), u"Joe|x|3|0.5"_s);
    // The areas were not touched here, so those removed meanwhile do not return.
    EXPECT_EQ(peli::LinesByPerson().value(u"JKELLER"_s), QStringList());
    EXPECT_TRUE(messagesToCentral().contains(u"[A3]|JKELLER"_s));
}

TEST_F(PersonnelTest, RolesThatOthersGaveOrTookMeanwhileStaySo) {
    // Prepares a change of one box and one role without saving, so that the caller can alter the
    // row first.
    const auto change = [this](const QString &id, const QString &box, const QString &text, int role) {
        choosePerson(id);
        set(box, text);
        toggle(role);
        press(window, u"cmdModify"_s);
    };
    // Roles starts as 3. Before the save it becomes 1 plus bit 32: one role taken away, another
    // given.
    database().run(u"UPDATE z9pers SET Roles=1+2 WHERE Id='JKELLER'"_s);
    logOnAsPlainAdministrator();
    window.ShowIt();
    change(u"JKELLER"_s, u"txtName"_s, u"Joe"_s, Pers::Inspects);
    database().run(u"UPDATE z9pers SET Roles=1+(1<<32) WHERE Id='JKELLER'"_s);
    ASSERT_TRUE(save()) << lastTold().toStdString();
    // Only the bit toggled here is merged into the current value: the 2 taken meanwhile stays
    // away, bit 32 stays, and Inspects is added.
    EXPECT_EQ(stored(u"Name,Roles"_s, u"JKELLER"_s),
              u"Joe|"_s + QString::number(1 + (1 << Pers::Inspects) + (qint64(1) << 32)));

    // Who has become super administrator meanwhile keeps the password.
    choosePerson(u"TWEBER"_s);
    set(u"txtPassword"_s, u"Secret1"_s);
    press(window, u"cmdModify"_s);
    database().run(u"UPDATE z9pers SET Roles=Roles|(1<<32) WHERE Id='TWEBER'"_s);
    // At cmdModify the person was not yet super administrator, so this refusal shows that the save
    // checks the current row again.
    EXPECT_FALSE(save());
    EXPECT_TRUE(lastTold().contains(VarnekLan::TranslateText(u"OnlySuperAdmin"_s)));
}

TEST_F(PersonnelTest, WhoIsNeededMeanwhileStays) {
    addPerson(u"NEW"_s, u"Secret1"_s);
    ASSERT_TRUE(save()) << lastTold().toStdString();
    choosePerson(u"NEW"_s);
    press(window, u"cmdDelete"_s);
    // The deletion was already accepted for saving when the person joins a team. The team is taken
    // from the existing ones, so at least one must exist.
    database().run(u"INSERT INTO z9tepe (Id_Team,Id_Pers) SELECT Id,'NEW' FROM z9team LIMIT 1"_s);
    EXPECT_FALSE(save());
    EXPECT_TRUE(lastTold().contains(VarnekLan::TranslateText(u"TheTeam"_s))) << lastTold().toStdString();
    // The refused save has left the person in place.
    EXPECT_EQ(stored(u"Id"_s, u"NEW"_s), u"NEW"_s);
}

TEST_F(PersonnelTest, WhoIsPlannedStaysOrTakesThePlanAlong) {
    addPerson(u"NEW"_s, u"Secret1"_s);
    ASSERT_TRUE(save()) << lastTold().toStdString();
    // MachDate is the machine followed by the time, here IM01 in 2098, so both entries lie ahead.
    // NEW holds the first and is merely named among the operators of the second.
    database().run(
        u"DELETE FROM z9tspf;INSERT INTO z9tspf (Id,MachDate,Id_Pers,`InOut`,OperNames) VALUES "
        "('1','IM0120980101080000','NEW',1,'NEW'),('2','IM0120980101090000','ADMIN',1,'ADMIN,NEW')"_s);
    choosePerson(u"NEW"_s);
    press(window, u"cmdDelete"_s);
    const QString refusal = lastTold();
    EXPECT_TRUE(refusal.contains(u"IM01"_s)) << refusal.toStdString();
    set(u"txtId"_s, u"NEWER"_s);
    press(window, u"cmdModify"_s);
    ASSERT_TRUE(save()) << lastTold().toStdString();
    // Another identifier is allowed where deletion was not, and it is carried into both columns.
    // Within the list "ADMIN,NEW" only the one name is exchanged.
    EXPECT_EQ(rows(u"SELECT GROUP_CONCAT(Id_Pers,' ',OperNames ORDER BY Id SEPARATOR ' ') FROM z9tspf"_s),
              u"NEWER NEWER ADMIN ADMIN,NEWER"_s);
    // Moved to 2020 the entries are past and no longer keep the person from being deleted.
    database().run(u"UPDATE z9tspf SET MachDate=REPLACE(MachDate,'2098','2020')"_s);
    choosePerson(u"NEWER"_s);
    press(window, u"cmdDelete"_s);
    EXPECT_TRUE(save()) << lastTold().toStdString();
}

TEST_F(PersonnelTest, APasswordThatWasNotTakenOverIsNotTheSessions) {
    program().person.SessionPassword = u"present"_s;
    choosePerson(u"ADMIN"_s);
    set(u"txtPassword"_s, u"Secret1"_s);
    set(u"txtLines"_s, u"NONE"_s);
    // Refused because NONE is no area. The password typed with it belongs to ADMIN, who is logged
    // on.
    press(window, u"cmdModify"_s); // refused
    choosePerson(u"JKELLER"_s);
    set(u"txtName"_s, u"Joe"_s);
    press(window, u"cmdModify"_s);
    ASSERT_TRUE(save()) << lastTold().toStdString();
    // The save that succeeded was for JKELLER. A password remembered from the refused change would
    // have replaced the session's here.
    EXPECT_EQ(program().person.SessionPassword, u"present"_s);
}

TEST_F(PersonnelTest, RefusesWhatWouldConfusePersons) {
    database().run(u"UPDATE z9pers SET Code='77' WHERE Id='JKELLER'"_s);
    window.ShowIt();
    // Each entry is a box and the one wrong text for it. The rest is valid in each round, so
    // exactly one message is due. Some are wrong only because of others: jkeller exists in
    // capitals, and code 77 was just given to JKELLER.
    for (const char *wrong :
         {"txtId=", "txtId=A-1", "txtId=ext_1", "txtId=jkeller", "txtName=A|1", "txtLastName=O#Neil",
          "txtCode=77", "txtPassword=a|b", "txtY0=x", "txtLines=NONE", "txtProcesses=NONE",
          "txtMaxTime=", "txtDecimalSymbol=", "txtDecimalSymbol=#", "txtEmail02=a~b@x.y",
          "txtExpireDate=33/33/2027", "txtEmail01=x|Roles=4096"}) {
        const QStringList parts = QString::fromLatin1(wrong).split(u'=');
        // Going by way of row 0 makes TWEBER a new choice in each round, so the boxes are filled
        // again and the last wrong text is gone.
        chooseRow(window, u"grdPersonnel"_s, 0);
        choosePerson(u"TWEBER"_s);
        set(u"txtId"_s, u"NEW"_s);
        set(u"txtCode"_s, u"78"_s);
        set(u"txtPassword"_s, u"Secret1"_s);
        set(parts[0], parts.sliced(1).join(u'='));
        told.clear();
        press(window, u"cmdInsert"_s);
        EXPECT_EQ(told.size(), 1) << wrong << told.join(u'\n').toStdString();
        // The box at fault has to be in view when the message is told.
        EXPECT_TRUE(hand::control<>(window, parts[0]).visible()) << wrong;
    }
    // None of the refused entries may have left anything to save.
    EXPECT_FALSE(hand::control<>(window, u"cmdAccept"_s).enabled());
}

TEST_F(PersonnelTest, NobodyBecomesSuperAdministratorByHimself) {
    database().run(u"UPDATE z9pers SET Roles=Roles|(1<<32) WHERE Id='MRUIZ'"_s);
    logOnAsPlainAdministrator();
    window.ShowIt();
    // A refusal needs both: the message, and no change waiting to be saved.
    const auto isRefused = [this](const char *what) {
        EXPECT_EQ(lastTold(), VarnekLan::TranslateText(u"OnlySuperAdmin"_s)) << what;
        EXPECT_FALSE(hand::control<>(window, u"cmdAccept"_s).enabled()) << what;
    };
    choosePerson(u"ADMIN"_s);
    toggle(Pers::SuperAdministrator);
    isRefused("grants it");

    choosePerson(u"MRUIZ"_s);
    // Index 0 copies the roles, index 1 pastes them further down. MRUIZ also stays chosen, so the
    // insertion below starts from a super administrator's roles.
    press(window, u"cmdCopyPasteRoles"_s, 0);
    set(u"txtId"_s, u"TWIN"_s);
    set(u"txtPassword"_s, u"Secret1"_s);
    set(u"txtCode"_s, {});
    press(window, u"cmdInsert"_s);
    isRefused("takes it over for a new person");

    choosePerson(u"MRUIZ"_s);
    set(u"txtPassword"_s, u"Secret1"_s);
    press(window, u"cmdModify"_s);
    isRefused("gives the other one a new password");

    choosePerson(u"ADMIN"_s);
    // Pasting is not refused but leaves out bit 32: the save succeeds, ADMIN does not gain it and
    // is still an administrator.
    press(window, u"cmdCopyPasteRoles"_s, 1);
    press(window, u"cmdModify"_s);
    EXPECT_TRUE(save());
    EXPECT_EQ(rows(u"SELECT (Roles>>32)&1 FROM z9pers WHERE Id='ADMIN'"_s), u"0"_s);
    EXPECT_TRUE(CurrentPerson().IsAdmin());
}

TEST_F(PersonnelTest, AnAdministratorRemains) {
    // 4096 is bit 12, the administrator. Afterwards ADMIN is the last one to have it.
    database().run(u"UPDATE z9pers SET Roles=Roles&~4096 WHERE Id<>'ADMIN'"_s);
    window.ShowIt();
    toggle(Pers::Administrator); // a new one needs a password
    EXPECT_EQ(lastTold(), VarnekLan::TranslateText(u"RoleAdminNeedsNewPassword"_s));

    choosePerson(u"ADMIN"_s);
    press(window, u"cmdDelete"_s);
    EXPECT_EQ(lastTold(), VarnekLan::TranslateText(u"PersonLoggedOn"_s));

    toggle(Pers::Administrator); // after a question
    press(window, u"cmdModify"_s);
    // The loss is found at the save, not at cmdModify, because another waiting change could still
    // supply an administrator. It stays waiting, as the enabled button shows.
    EXPECT_FALSE(save());
    EXPECT_TRUE(lastTold().contains(VarnekLan::TranslateText(u"LastAdministrator"_s)));
    EXPECT_TRUE(hand::control<>(window, u"cmdAccept"_s).enabled());
    EXPECT_EQ(rows(u"SELECT (Roles>>12)&1 FROM z9pers WHERE Id='ADMIN'"_s), u"1"_s);

    set(u"txtPassword"_s, u"Secret1"_s);
    // The click before took the role out of the list, so this one selects it again, now with a
    // password typed, for the new person BOSS.
    toggle(Pers::Administrator);
    set(u"txtId"_s, u"BOSS"_s);
    set(u"txtCode"_s, {});
    press(window, u"cmdInsert"_s);
    // Both changes are saved together. ADMIN's loss was prepared first, so the check must look at
    // the outcome of both, in which BOSS is administrator.
    EXPECT_TRUE(save()) << lastTold().toStdString();
    // The running session loses the role as well, without a new logon.
    EXPECT_FALSE(CurrentPerson().IsAdmin());
}

TEST_F(PersonnelTest, AnotherIdentifierTakesBelongingsAlong) {
    set(u"txtCode"_s, u"5555"_s);
    addPerson(u"OLD"_s, u"Secret1"_s);
    ASSERT_TRUE(save()) << lastTold().toStdString();
    // Rows that try the renaming: OLDER-E1 merely begins with the same letters, and task T already
    // belongs to NEW, so moving OLD's row would give the same pair twice.
    database().run(
        u"UPDATE z9peli SET Roles=5 WHERE Id_Pers='OLD' AND Id_Line='MOULD';"
        "INSERT INTO z9reta (Id,Id_Pers) VALUES (9001,'OLD');"
        "INSERT INTO z9cope (Id,Target1) VALUES ('OLD-E1',7),('OLDER-E1',8);"
        "INSERT INTO z9caup (Id_Task,Id_Pers) VALUES ('T','OLD'),('T','NEW');"
        "INSERT INTO z9tspe (Id,MachDate,Id_Pers,`InOut`) VALUES ('T1','IM0120200101060000','OLD',0)"_s);
    choosePerson(u"OLD"_s);
    set(u"txtId"_s, u"NEW"_s);
    set(u"txtName"_s, u"Ann"_s);
    press(window, u"cmdModify"_s);
    database().run(u"UPDATE z9pers SET Pass='own' WHERE Id='OLD'"_s); // meanwhile, by the person
    ASSERT_TRUE(save()) << lastTold().toStdString();
    // The new name and the password set meanwhile both arrive, so renaming does not carry over the
    // old password.
    EXPECT_EQ(stored(u"Name,Pass"_s, u"NEW"_s), u"Ann|own"_s);
    EXPECT_EQ(rows(u"SELECT Roles FROM z9peli WHERE Id_Pers='NEW' AND Id_Line='MOULD'"_s), u"5"_s);
    EXPECT_EQ(rows(u"SELECT Id_Pers FROM z9reta WHERE Id=9001"_s), u"NEW"_s);
    // OLD-E1 follows the person; OLDER-E1 belongs to somebody else and must not be touched.
    EXPECT_EQ(rows(u"SELECT GROUP_CONCAT(Id ORDER BY Id) FROM z9cope WHERE Target1 IN (7,8)"_s),
              u"NEW-E1,OLDER-E1"_s);
    EXPECT_EQ(rows(u"SELECT Id_Pers FROM z9tspe WHERE Id='T1'"_s), u"OLD"_s); // as it happened
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9pers WHERE Id='OLD'"_s), u"0"_s);

    // Who is needed stays.
    database().run(u"INSERT INTO z9tepe (Id_Team,Id_Pers) SELECT Id,'NEW' FROM z9team LIMIT 1"_s);
    choosePerson(u"NEW"_s);
    press(window, u"cmdDelete"_s);
    EXPECT_TRUE(lastTold().contains(VarnekLan::TranslateText(u"TheTeam"_s)));
    database().run(u"DELETE FROM z9tepe WHERE Id_Pers='NEW'"_s);
    // The same person is still chosen; with the team entry gone the deletion is accepted.
    press(window, u"cmdDelete"_s);
    ASSERT_TRUE(save()) << lastTold().toStdString();
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9pema p LEFT JOIN z9caup c ON c.Id_Pers=p.Id_Pers "
                   "WHERE p.Id_Pers='NEW' OR c.Id_Pers='NEW'"_s),
              u"0"_s);
}

TEST_F(PersonnelTest, CentralAccountsFollow) {
    // The account as the directory holds it, address and password hash, or an empty string when
    // there is none.
    const auto account = [](const QString &id) {
        return rows(u"SELECT CONCAT(Id_User,'|',Pass) FROM %1.user WHERE Id='%2'"_s.arg(
            database().directorySchema(), id));
    };
    choosePerson(u"JKELLER"_s);
    toggle(Pers::HasCentralAccount);
    press(window, u"cmdModify"_s);
    // The role alone is refused with one message, as the account needs an address.
    EXPECT_EQ(told.size(), 1); // which account?
    set(u"txtEmail"_s, u"j@plant.com"_s);
    press(window, u"cmdModify"_s);
    ASSERT_TRUE(save()) << lastTold().toStdString();
    EXPECT_EQ(account(u"JKELLER"_s), u"j@plant.com|"_s + stored(u"Pass"_s, u"JKELLER"_s));

    choosePerson(u"JKELLER"_s);
    EXPECT_EQ(hand::control<ui::TextBox>(window, u"txtEmail"_s).text(), u"j@plant.com"_s);
    database().run(u"UPDATE z9pers SET Pass='own' WHERE Id='JKELLER'"_s); // meanwhile, by the person
    set(u"txtEmail"_s, u"k@plant.com"_s);
    press(window, u"cmdModify"_s);
    ASSERT_TRUE(save()) << lastTold().toStdString();
    // A change of address passes on the password as it is stored now, not the one read when the
    // person was chosen.
    EXPECT_EQ(account(u"JKELLER"_s), u"k@plant.com|own"_s);

    choosePerson(u"JKELLER"_s);
    toggle(Pers::HasCentralAccount);
    press(window, u"cmdModify"_s);
    ASSERT_TRUE(save()) << lastTold().toStdString();
    // Taking the role away removes the account from the directory.
    EXPECT_EQ(account(u"JKELLER"_s), QString());
}

TEST_F(PersonnelTest, WithoutTheDirectoryNothingIsStored) {
    const QString users = database().directorySchema() + u".user"_s;
    addPerson(u"NEW"_s, u"Secret1"_s);
    // Hides the directory's table, so that the save fails on its way. It is renamed back before
    // the second attempt.
    database().run(u"RENAME TABLE %1 TO %1_away"_s.arg(users));
    EXPECT_FALSE(save());
    // The person must not be stored without the account: both are written or neither.
    EXPECT_EQ(stored(u"Id"_s, u"NEW"_s), QString());
    database().run(u"RENAME TABLE %1_away TO %1"_s.arg(users));
    // The waiting insertion has outlived the failure and is saved without being entered again.
    EXPECT_TRUE(save()) << lastTold().toStdString();
    EXPECT_EQ(stored(u"Id"_s, u"NEW"_s), u"NEW"_s);
}

TEST_F(PersonnelTest, WhatAnotherAdministratorHasSetMeanwhileStaysWithTheNextChange) {
    database().run(u"UPDATE z9pers SET DecimalSymbol='',Expire='' WHERE Id='JKELLER'"_s);
    window.ShowIt();
    choosePerson(u"JKELLER"_s);
    set(u"txtName"_s, u"Joe"_s);
    press(window, u"cmdModify"_s);
    database().run(u"UPDATE z9pers SET Expire='20991231180000',MaxUnits=0.5 WHERE Id='JKELLER'"_s);
    told.clear();
    press(window, u"cmdConsTarget"_s); // saves, and the list stays as it is
    ASSERT_EQ(told.size(), 1) << told.join(u'\n').toStdString();
    // The list was not read again, so it may still show the empty Expire from before.
    choosePerson(u"JKELLER"_s);
    set(u"txtLastName"_s, u"K"_s);
    press(window, u"cmdModify"_s);
    ASSERT_TRUE(save()) << lastTold().toStdString();
    // Outdated values in the list are not written back: Expire and MaxUnits stay as set meanwhile,
    // and the empty DecimalSymbol stays empty.
    EXPECT_EQ(stored(u"Name,LastName,Expire,MaxUnits,DecimalSymbol"_s, u"JKELLER"_s),
              u"Joe|K|20991231180000|0.5|"_s);
    choosePerson(u"JKELLER"_s);
    set(u"txtExpireDate"_s, u"30/12/2099"_s);
    press(window, u"cmdModify"_s);
    ASSERT_TRUE(save()) << lastTold().toStdString();
    // Only the date was typed. The time, 18:00:00, comes from the row as read after the last save.
    EXPECT_EQ(stored(u"Expire"_s, u"JKELLER"_s), u"20991230180000"_s);
}
