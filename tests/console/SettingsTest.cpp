// What follows from the description of the options.
#include "console/document/settings.h"
#include "console/document/SettingsPages.h"
#include "console/document/frmDocument.h"
#include "console/document/settingsRules.h"
#include "core/common/modCommon.h"
#include "platform/clock.h"
#include "platform/paths.h"
#include "platform/registry.h"
#include "platform/ui/CheckBox.h"
#include "platform/ui/Label.h"
#include "tests/console/ConsoleTest.h"
#include "tests/support/StationProgram.h"
#include "tests/support/ui/Hand.h"

#include <QTemporaryDir>

using namespace Qt::StringLiterals;
using namespace console;
using settings::at;

// Needs no database: the document is filled from an empty set of values, read back, and compared
// with the standards in the description of the options.
TEST(Settings, AnEmptyTableShowsTheStandardsAndGivesThemBack) {
    frmDocument document;
    document.load();
    QSet<QString> names;
    for (const ui::Control *control : document.controls()) {
        // Tests and rules reach a control by its name and index, as in "txtServer(4)", so a pair
        // that occurs twice would make it unclear which control is meant.
        const QString name = u"%1(%2)"_s.arg(control->name()).arg(control->index());
        EXPECT_FALSE(names.contains(name)) << name.toStdString() << " stands there twice";
        names.insert(name);
    }
    // Collects the standard of each option by its key, through all pages, columns, groups and
    // rows, to have something to hold the entered values against.
    QHash<QString, QString> standards;
    for (const settings::Page &page : settings::pages()) {
        for (const auto &groups : page.columns) {
            for (const settings::Group &group : groups) {
                for (const settings::Row &row : group.rows) {
                    for (const settings::Option &option : row)
                        standards.insert(QString::fromLatin1(option.key), QString::fromUtf8(option.standard));
                }
            }
        }
    }
    settings::showValues(&document, {});
    const settings::Values values = settings::enteredValues(&document);
    // The number of values that the pages give back. It has to be adapted when such an option is
    // added or removed; otherwise an option that got lost on the way would go unnoticed.
    EXPECT_EQ(values.size(), 224);
    // A scrambled name, and days of a week of which none is ticked: bit 0 is no day.
    const QSet<QString> expected{u"AutoUpdateDBUser"_s, u"EnviRetrainWeekDays"_s, u"NotifyAlertsWeekDays"_s};
    // Keys are collected instead of failing one by one, so that a single comparison shows both a
    // new difference and an expected one that has gone.
    QSet<QString> different;
    for (const auto &[key, value] : values) {
        if (standards[key] != value)
            different.insert(key);
    }
    EXPECT_EQ(different, expected);
}

// A document of a company whose mandatory settings are there.
class SettingsPagesTest : public ConsoleTest {
protected:
    // Without these three a save would stop at a mandatory field. The members are declared further
    // down but are ready before this body runs, so store() can already use the company.
    SettingsPagesTest() {
        store({{"ClientInfo_Name", "ACME"}, {"MoniRemotePass", "x"}, {"BigDataReadySince", "01/02/2024"}});
    }
    // REPLACE lets a test overwrite a row that is there, also one from the constructor. The values
    // are put between single quotes as they are, so they must not contain one.
    void store(const std::vector<std::pair<const char *, const char *>> &rows) {
        for (const auto &[key, value] : rows)
            company.run(u"REPLACE INTO z9conf (Id_Devi,Var,Val) VALUES ('CENTRAL','%1','%2')"_s.arg(
                QLatin1StringView(key), QLatin1StringView(value)));
    }
    // Takes a list of quoted names and returns "Name=Value" pairs in one line, sorted by name so
    // that the order of writing doesn't matter. A name without a row is simply absent from the
    // result.
    QString stored(const QString &condition) {
        return company
            .run(
                u"SELECT GROUP_CONCAT(Var,'=',Val ORDER BY Var SEPARATOR ' ') FROM z9conf WHERE Var IN (%1)"_s
                    .arg(condition))
            .trimmed();
    }
    QString status(const frmDocument &document) { return at<ui::Label>(document, "staBar").caption(); }
    // Moving the focus has its effects only in the active window, and activation comes through the
    // event loop, so tests that depend on it must wait here first.
    void takeKeys(frmDocument &document) {
        document.activateWindow();
        EXPECT_TRUE(hand::waitUntil([&] { return document.isActiveWindow(); }));
    }
    // The question comes up inside SaveSettings(), so its answer has to be arranged before the
    // call. A test that expects no question calls SaveSettings() directly.
    bool save(frmDocument &document) {
        willPress(u"Yes"_s);
        return document.settingsPages().SaveSettings();
    }

    // Lies on the server that the test may stop and start.
    ScratchDatabase company{ownServer()};
    QTemporaryDir server;
};

// Two saves of one document: the first, with nothing changed, must leave the table alone; the
// second writes the changes and also the standards of options that had no row.
TEST_F(SettingsPagesTest, WritesWhatWasChangedAndWhatHadNoRow) {
    // Chosen for what loading and saving make of them: bits, a date, a reference with a
    // description, and values that must come through unchanged.
    store({{"EnviRetrainWeekDays", "130"},
           {"LogDetail", "0"},
           {"AllowRatiosHigherThan100", "1"},
           {"SenderType", "2"},
           {"ERPMessages", "9"},
           {"ERPBlockDateTime", "20240131000000"},
           {"PortCheckTimeOut", "90"},
           {"Cons_Id_StCI", "A-1"}});
    // One start before and one after 1 February 2024, the BigDataReadySince of the constructor.
    // Only the earlier one may be marked by the save.
    company.run(u"INSERT INTO z9chan (DateTimeStart) VALUES ('20240131000000'),('20240301000000')"_s);
    company.run(u"INSERT INTO z9comi (Id,`Desc`) VALUES ('A-1','Peak')"_s);
    // There is no row for this password in z9conf, so the field has to show what the registry of
    // the installation holds.
    registry::writePath(u"HKLM\\SOFTWARE\\tarsk\\tarskZ9\\Console\\ReportsCachePassword"_s,
                        u"of the installation"_s);
    frmDocument document(sessionOf(company, ownServer()));
    document.showModeless();
    EXPECT_FALSE(document.isChanged());
    EXPECT_TRUE(document.settingsPages().SaveSettings());
    const QString all = u"SELECT COUNT(*) FROM z9conf WHERE Id_Devi='CENTRAL'"_s;
    // Three rows from the constructor and eight from above make 11. A standard written too early
    // would raise the count.
    EXPECT_EQ(company.run(all).trimmed(), u"11"_s) << "an untouched document writes nothing";

    EXPECT_TRUE(at<ui::CheckBox>(document, "chkDbOptimize(28)").isTicked());
    EXPECT_EQ(at<ui::ComboBox>(document, "cmbLogDetail").text(), u"Very high detail"_s);
    EXPECT_EQ(at<ui::ComboBox>(document, "cmbId_StCI").text(), u"A-1-Peak"_s);
    EXPECT_EQ(at<ui::TextBox>(document, "txtERPInterface(7)").text(), u"31/01/2024 00:00:00"_s);
    // 9 is 8 + 1, so the bits 3 and 0 are set: box 3 is ticked and box 1, which stands for 2, is
    // not.
    EXPECT_TRUE(at<ui::CheckBox>(document, "chkERPMessages(3)").isTicked());
    EXPECT_FALSE(at<ui::CheckBox>(document, "chkERPMessages(1)").isTicked());
    at<ui::CheckBox>(document, "chkDbOptimize(34)").setValue(ui::CheckClear);
    EXPECT_EQ(at<ui::TextBox>(document, "txtServer(4)").text(), u"of the installation"_s);
    at<ui::TextBox>(document, "txtUpdateUserInfo(1)").setText(u"secret"_s);
    EXPECT_TRUE(document.isChanged());
    auto &apply = at<TarskButton>(document, "cmdApply");
    // The button has the focus when the save disables it, and a disabled control can't keep it.
    // The document must pass the focus on, or its keys would reach nobody.
    apply.setFocus();
    EXPECT_TRUE(save(document));
    EXPECT_FALSE(apply.enabled());
    EXPECT_TRUE(document.focusWidget()) << "F5 needs the keys";
    EXPECT_TRUE(status(document).startsWith("Values saved. Restart services for changes to take effect."_L1))
        << status(document).toStdString();
    EXPECT_FALSE(document.isChanged());
    // 130 is 128 + 2, of which only the 2 is kept. NotEmailSMTPPort had no row and gets its
    // standard, 25. The order is that of the database, which ignores case here:
    // EnviRetrainWeekDays stands before ERPBlockDateTime.
    EXPECT_EQ(
        stored(u"'EnviRetrainWeekDays','LogDetail','AllowRatiosHigherThan100','NotEmailSMTPPort',"
               "'SenderType','ERPMessages','ERPBlockDateTime','PortCheckTimeOut','Cons_Id_StCI'"_s),
        u"AllowRatiosHigherThan100=4 Cons_Id_StCI=A-1 EnviRetrainWeekDays=2 ERPBlockDateTime=20240131000000 "
        "ERPMessages=9 LogDetail=0 NotEmailSMTPPort=25 PortCheckTimeOut=90 SenderType=2"_s);
    EXPECT_EQ(company.run(u"SELECT DateTimeStart FROM z9chan WHERE BIGDATA=1"_s).trimmed(),
              u"20240131000000"_s)
        << "prepared since 1 February";
    // The password is stored encrypted. section() from field 1 on returns everything behind the
    // first '=', so a further one within the encrypted text would not cut it short.
    const QString password = stored(u"'AutoUpdateDBUserPassword'"_s).section(u'=', 1);
    EXPECT_EQ(modCommon::DecryptText(password, {}), u"secret"_s);
    EXPECT_EQ(company.run(u"SELECT Type,Text FROM z9logs"_s).trimmed(),
              u"2\tConfiguration was changed by user "_s + document.session().account.user);
}

// High detail ends by itself after some days, and a new schedule begins anew.
TEST_F(SettingsPagesTest, NotesWhenDetailAndScheduleWereChanged) {
    // With the clock standing still the stored time can be compared exactly: 09:30 on 1 March
    // becomes 20240301093000.
    clockwork::freezeAt(QDateTime(QDate(2024, 3, 1), QTime(9, 30), Qt::UTC));
    store({{"NotifyAlertsLast", "20240229090000"}});
    frmDocument document(sessionOf(company, ownServer()));
    document.showModeless();
    const QString notes = u"'LogDetail','LogDetailHighSetLastDate','NotifyAlertsLast'"_s;
    at<ui::ComboBox>(document, "cmbLogDetail").setText(u"High detail"_s);
    EXPECT_TRUE(save(document));
    EXPECT_EQ(stored(notes),
              u"LogDetail=1 LogDetailHighSetLastDate=20240301093000 NotifyAlertsLast=20240229090000"_s);
    // A minute later the detail is still high but was not changed again, so the second save must
    // keep 09:30 as its date. Only the ticked day empties NotifyAlertsLast.
    clockwork::step(60'000);
    at<ui::CheckBox>(document, "chkNotifyWeekDay(1)").setValue(ui::CheckTicked);
    EXPECT_TRUE(save(document));
    EXPECT_EQ(stored(notes), u"LogDetail=1 LogDetailHighSetLastDate=20240301093000 NotifyAlertsLast="_s);
}

// Goes through the ways in which a row can differ from what the document read: the server refuses
// it, somebody changed it, or somebody else stored it first.
TEST_F(SettingsPagesTest, TellsWhatCouldNotBeWritten) {
    store({{"MaxWait", "2"}, {"MaxPorts", "9"}, {"UpdMax", "1"}});
    frmDocument document(sessionOf(company, ownServer()));
    document.showModeless();
    // A key that the server refuses.
    company.run(u"CREATE TRIGGER refuse BEFORE INSERT ON z9conf FOR EACH ROW "
                "SET NEW.Val=IF(NEW.Var='MaxWait',(SELECT 1 UNION SELECT 2),NEW.Val)"_s);
    at<ui::TextBox>(document, "txtMaxWait").setText(u"3"_s);
    at<ui::TextBox>(document, "txtMaxPorts").setText(u"10"_s);
    // Each key succeeds or fails by itself. The subquery with two rows is an error only for
    // MaxWait, so MaxPorts is stored as 10 while MaxWait stays 2 and the document stays changed.
    EXPECT_FALSE(save(document));
    EXPECT_EQ(status(document), u"Not saved: MaxWait"_s);
    EXPECT_TRUE(document.isChanged());
    EXPECT_EQ(stored(u"'MaxWait','MaxPorts'"_s), u"MaxPorts=10 MaxWait=2"_s);
    company.run(u"DROP TRIGGER refuse"_s);
    // A value that somebody else has changed meanwhile: the second "Apply" knows.
    store({{"MaxWait", "7"}, {"UpdMax", "5"}});
    // The document read 2, the table now says 7, and 3 is entered. The first save reports this and
    // leaves the 7; it also takes note of it, so that the next one may overwrite it.
    EXPECT_FALSE(save(document));
    EXPECT_TRUE(status(document).contains("somebody else has changed MaxWait meanwhile"_L1))
        << status(document).toStdString();
    EXPECT_EQ(stored(u"'MaxWait'"_s), u"MaxWait=7"_s);
    EXPECT_TRUE(save(document));
    // UpdMax was changed by somebody else too, but not touched in this document, which still shows
    // 1. Writing it back would undo the other's 5.
    EXPECT_EQ(stored(u"'MaxWait','UpdMax'"_s), u"MaxWait=3 UpdMax=5"_s);
    // The first who saves stores the standards as well: that is no change.
    company.run(u"DELETE FROM z9conf WHERE Var IN ('MaxWait','MaxPorts')"_s);
    // Both documents must have read the table without the two rows, so this one reads again before
    // the other is opened.
    document.settingsPages().LoadCentralSettings();
    frmDocument other(sessionOf(company, ownServer()));
    other.showModeless();
    // The other document saves first and stores MaxPorts=5 together with the standard of MaxWait.
    // When this one then saves MaxWait=6, the row that has appeared holds just the standard it was
    // showing, so no conflict is reported, and the 5 is left alone.
    for (auto [one, days] : {std::pair(&other, u"5"_s), std::pair(&document, u"6"_s)}) {
        at<ui::TextBox>(*one, one == &other ? "txtMaxPorts" : "txtMaxWait").setText(days);
        EXPECT_TRUE(save(*one)) << status(*one).toStdString();
    }
    EXPECT_EQ(stored(u"'MaxWait','MaxPorts'"_s), u"MaxPorts=5 MaxWait=6"_s);
}

// The rules for a company name apply to a new entry. A name already stored with '&', '-' and small
// letters must survive the saving of another field, neither refused nor put into capitals.
TEST_F(SettingsPagesTest, ACompanyKeepsTheNameThatItWasMadeWith) {
    store({{"ClientInfo_Name", "Oven & Crust-Bakery"}});
    frmDocument document(sessionOf(company, ownServer()));
    document.showModeless();
    at<ui::TextBox>(document, "txtDBPort").setText(u"3307"_s);
    EXPECT_TRUE(save(document)) << status(document).toStdString();
    EXPECT_EQ(stored(u"'ClientInfo_Name'"_s), u"ClientInfo_Name=Oven & Crust-Bakery"_s);

    auto &name = at<ui::TextBox>(document, "txtClientInfo(0)");
    name.setText(u"Smith-Brot"_s);
    willPress(u"Yes"_s, {u"OK"_s});
    // Once the name is edited the rules do apply: the hyphen stops the save, while the same name
    // with a space is accepted and stored in capitals.
    EXPECT_FALSE(document.settingsPages().SaveSettings());
    name.setText(u"Smith Brot"_s);
    EXPECT_TRUE(save(document));
    EXPECT_EQ(stored(u"'ClientInfo_Name'"_s), u"ClientInfo_Name=SMITH BROT"_s);
}

TEST_F(SettingsPagesTest, UnusableValuesAreCorrectedWithTheNextSave) {
    store({{"LogDetail", "3"}, {"ERPMessages", "all"}, {"ERPBlockDateTime", "soon"}, {"UpdMax", "8"}});
    frmDocument document(sessionOf(company, ownServer()));
    document.showModeless();
    // Only the three values that can't be read are named. UpdMax is usable and keeps its 8, so one
    // bad row doesn't close or reset the others.
    EXPECT_EQ(status(document),
              u"Unusable values of LogDetail, ERPBlockDateTime, ERPMessages are shown as their "
              "standard, which \"Apply\" stores."_s);
    EXPECT_EQ(at<ui::TextBox>(document, "txtUpdMax").text(), u"8"_s);
    EXPECT_TRUE(at<ui::TextBox>(document, "txtUpdMax").enabled());
    EXPECT_TRUE(save(document)) << status(document).toStdString();
    // The standards replace the unusable values in the table: LogDetail 3 becomes 2, "all" becomes
    // 0, and "soon" becomes empty.
    EXPECT_EQ(stored(u"'LogDetail','ERPMessages','ERPBlockDateTime','UpdMax'"_s),
              u"ERPBlockDateTime= ERPMessages=0 LogDetail=2 UpdMax=8"_s);
}

TEST_F(SettingsPagesTest, ALoadThatStoppedSavesNothing) {
    store({{"UpdMax", "8"}});
    // Makes the load fail while the server still answers. The fields then show nothing that was
    // read, so saving them would put standards over the real settings.
    company.run(u"RENAME TABLE z9conf TO away"_s);
    frmDocument document(sessionOf(company, ownServer()));
    document.showModeless();
    EXPECT_FALSE(at<ui::TextBox>(document, "txtUpdMax").enabled());
    // Without the mark there would be nothing to save, and the refusal below would prove nothing.
    document.MarkChanged();
    EXPECT_FALSE(document.settingsPages().SaveSettings());
    company.run(u"RENAME TABLE away TO z9conf"_s);
    EXPECT_EQ(stored(u"'UpdMax'"_s), u"UpdMax=8"_s);
    // Drops the mark without a question and reads afresh. After a load that succeeds the fields
    // are open again and the document counts as unchanged.
    document.settingsPages().reload(); // asks nothing
    EXPECT_EQ(at<ui::TextBox>(document, "txtUpdMax").text(), u"8"_s);
    EXPECT_TRUE(at<ui::TextBox>(document, "txtUpdMax").enabled());
    EXPECT_FALSE(document.isChanged());
}

TEST_F(SettingsPagesTest, WritesSettingsOutsideTheDatabase) {
    // The folder below ReportsServerRoot, set further down, in which the settings of PHP are
    // looked for.
    const QString ini = server.path() + u"/websrv/php/php.ini"_s;
    ASSERT_TRUE(paths::makePrivateFolder(server.path() + u"/websrv/php"_s));
    // The first line only mentions the option, the second has it commented out and ends in CR LF,
    // and the last has no line end. An edit must hit the second and leave the rest byte for byte.
    ASSERT_TRUE(
        paths::write(ini, "; see date.timezone\n;date.timezone =\r\nsession.gc_maxlifetime = 1440\nx=1"));
    store({{"ReportsServerRoot", server.path().toUtf8()}});
    const auto session = sessionOf(company, ownServer());
    // Reads the registry anew with each call. The key is copied into the lambda, which therefore
    // doesn't depend on the session.
    const auto supervisor = [key = session->supervisorKey()](const QString &name) {
        return registry::read(registry::Root::Machine, key, name);
    };
    registry::write(registry::Root::Machine, session->supervisorKey(), u"NotifyErrors"_s, u"2"_s);
    // Nothing is expected to answer at this port, so openApi() finds no server and the registry
    // and files of this computer are used.
    company.run(u"UPDATE %1.comp SET APIHost='http://127.0.0.1:1'"_s.arg(company.directorySchema()));
    EXPECT_TRUE(session->openApi().isMissing()) << "so the settings of this computer are meant";
    frmDocument document(session);
    document.showModeless();
    // The 2 in the registry is the third state of the box. It is shown grey, and the save below
    // must leave it a 2 and not turn it into ticked or clear.
    EXPECT_EQ(at<ui::CheckBox>(document, "chkNotOp(2)").value(), ui::CheckGrey);
    EXPECT_EQ(at<ui::TextBox>(document, "txtServer(6)").text(), u"25"_s);
    EXPECT_EQ(at<ui::TextBox>(document, "txtServer(8)").text(), u"1440"_s);
    at<ui::ComboBox>(document, "cmbGeneric(0)").setText(u"Europe/Madrid"_s);
    at<ui::TextBox>(document, "txtServer(16)").setText(u"Maria"_s);
    EXPECT_TRUE(save(document)) << status(document).toStdString();
    EXPECT_EQ(supervisor(u"ToName"_s), u"Maria"_s);
    EXPECT_EQ(supervisor(u"NotifyErrors"_s), u"2"_s);
    QFile file(ini);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    // The commented line has become the setting, its value in quotes and its CR LF kept. The
    // mention above it and the end without a line break are as before.
    EXPECT_EQ(file.readAll(), "; see date.timezone\ndate.timezone = \"Europe/Madrid\"\r\n"
                              "session.gc_maxlifetime = 1440\nx=1");
    // This change goes to the registry alone and touches no row of z9conf, yet it must add a
    // second entry to the log.
    at<ui::TextBox>(document, "txtServer(16)").setText(u"Jose"_s);
    EXPECT_TRUE(save(document));
    EXPECT_EQ(
        company.run(u"SELECT COUNT(*) FROM z9logs WHERE Text LIKE 'Configuration was changed%'"_s).trimmed(),
        u"2"_s)
        << "whatever was changed, the log tells who";
    // While it can't be read, nobody enters anything there.
    file.remove();
    // The session timeout comes from php.ini, which is gone now. Its field is closed, so that
    // nothing is entered for a file that can't be read.
    document.settingsPages().reload();
    EXPECT_FALSE(at<ui::TextBox>(document, "txtServer(8)").enabled());
}

// With a session of the server API the same settings are the server's.
TEST_F(SettingsPagesTest, ReachesTheServersSettingsThroughItsApi) {
    company.open();
    // Has to run before the address is entered, because the port in it is known only then.
    const StationProgram station({u"--only=http"_s});
    company.run(u"UPDATE %1.comp SET APIHost='http://127.0.0.1:%2'"_s.arg(company.directorySchema())
                    .arg(station.httpPort()));
    edb().TerminateWin();
    // Each call makes a session of its own and opens the API before a document gets it, so the
    // document loads the server's settings from the start.
    const auto logIn = [&] {
        const auto session = sessionOf(company, ownServer());
        const ServerAnswer answer = session->openApi();
        EXPECT_TRUE(session->usesApi()) << answer.reason().toStdString();
        return session;
    };
    {
        frmDocument document(logIn());
        document.showModeless();
        // The '&' has to arrive as part of the name, though it separates parameters in a web
        // request. The text is compared in full further down.
        at<ui::TextBox>(document, "txtServer(16)").setText(u"Maria & Jose"_s);
        at<ui::TextBox>(document, "txtServer(8)").setText(u"900"_s);
        at<ui::ComboBox>(document, "cmbGeneric(0)").setText(u"Europe/Madrid"_s);
        EXPECT_TRUE(save(document)) << status(document).toStdString();
        EXPECT_EQ(status(document), u"Values saved. Restart services for changes to take effect."_s);
    }
    // Kept before publish() overwrites it, to lead the same session back to the server later. The
    // result of run() ends with a line break, which is trimmed before use.
    const QString address = company.run(u"SELECT APIHost FROM %1.comp"_s.arg(company.directorySchema()));
    const auto publish = [&](const QString &host) {
        company.run(u"UPDATE %1.comp SET APIHost='%2'"_s.arg(company.directorySchema(), host));
    };
    publish(u"http://127.0.0.1:1"_s);
    const auto session = sessionOf(company, ownServer());
    EXPECT_TRUE(session->openApi().isMissing());
    frmDocument document(session);
    document.showModeless();
    // Empty, because the name saved above went to the server and not into the registry of this
    // computer.
    EXPECT_EQ(at<ui::TextBox>(document, "txtServer(16)").text(), QString()) << "of this computer";
    const QString directory = company.directorySchema();
    // Now the address can't be asked for at all, which differs from an address where nobody
    // answers: the reload must leave the session as it was.
    company.run(u"RENAME TABLE %1.comp TO %1.away"_s.arg(directory));
    document.settingsPages().reload();
    EXPECT_TRUE(session->hasApi()) << "who can't ask doesn't know of another one";
    company.run(u"RENAME TABLE %1.away TO %1.comp"_s.arg(directory));
    publish(address.trimmed());
    // A reload asks for the address again, so a document that is already open moves over to the
    // server. The three values saved by the first document come back from there.
    document.settingsPages().reload();
    EXPECT_EQ(at<ui::TextBox>(document, "txtServer(16)").text(), u"Maria & Jose"_s);
    EXPECT_EQ(at<ui::TextBox>(document, "txtServer(8)").text(), u"900"_s);
    EXPECT_EQ(at<ui::ComboBox>(document, "cmbGeneric(0)").text(), u"Europe/Madrid"_s);
    EXPECT_FALSE(registry::keyExists(registry::Root::Machine, session->supervisorKey()))
        << "of this computer";
    // No other key of the server can be read.
    EXPECT_EQ(
        session
            ->get(u"console/RegistryHandler"_s, {{u"operation"_s, u"0"_s},
                                                 {u"subKey"_s, u"TimeZone"_s},
                                                 {u"keyPath"_s, u"SOFTWARE\\tarsk\\tarskZ9\\WebServer"_s}})
            .message,
        u"key unknown"_s);
}

// Ticking a box opens, closes or fills the fields that depend on it, at once and without a save.
// The clock is frozen because one of them is filled with the current day.
TEST_F(SettingsPagesTest, OptionsFollowTheirBoxes) {
    clockwork::freezeAt(QDateTime(QDate(2024, 3, 1), QTime(9, 30), Qt::UTC));
    store({{"ERPInterfaceActive", "1"}, {"ERPBlock", "1"}, {"ERPBlockDateTime", "20240131235959"}});
    frmDocument document(sessionOf(company, ownServer()));
    document.showModeless();
    const auto tick = [&](const char *box, bool on = true) { at<ui::CheckBox>(document, box).setValue(on); };
    const auto isEnabled = [&](const char *control) { return at<ui::Widget>(document, control).enabled(); };
    const auto &since = at<ui::TextBox>(document, "txtERPInterface(7)");
    // This box enters "S" in a neighbouring field. The date belongs to box 1 and must keep its
    // stored time, 23:59:59.
    tick("chkERPInterface(2)");
    EXPECT_EQ(at<ui::TextBox>(document, "txtERPInterface(12)").text(), u"S"_s);
    EXPECT_EQ(since.text(), u"31/01/2024 23:59:59"_s) << "another box leaves the date alone";
    tick("chkERPInterface(1)", false);
    EXPECT_FALSE(isEnabled("txtERPInterface(7)"));
    tick("chkERPInterface(1)");
    // Box 1 was cleared and ticked again, which starts a new period: the date becomes the frozen
    // day at midnight, not the stored one and not 09:30.
    EXPECT_EQ(since.text(), u"01/03/2024 00:00:00"_s);
    tick("chkERPInterface(5)");
    tick("chkERPInterface(0)", false);
    EXPECT_FALSE(isEnabled("txtERPInterface(0)"));
    EXPECT_TRUE(isEnabled("chkERPInterface(10)")) << "follows its box alone";
    // The next tick brings up a message, whose button must be arranged beforehand.
    willPress(u"OK"_s);
    tick("chkBehav(13)");
    EXPECT_EQ(messages.last(), u"Please remember to schedule the task in this computer."_s);
    tick("chkBehav(28)");
    EXPECT_TRUE(isEnabled("lblGeneric(27)"));
    EXPECT_FALSE(isEnabled("txtServer(24)"));
}

TEST_F(SettingsPagesTest, AReferenceOfTheErpSystemMustExist) {
    store({{"ERPInterfaceActive", "1"}});
    company.run(u"INSERT INTO z9prod (Id) VALUES ('P1')"_s);
    frmDocument document(sessionOf(company, ownServer()));
    document.showModeless();
    // The lookup happens when the field loses the focus, so its page must be shown and the window
    // active before anything is entered.
    document.showPage(6);
    takeKeys(document);
    auto &reference = at<ui::TextBox>(document, "txtERPInterface(17)");
    // Enters the text and moves on to another field, as a user would. Leaving the field is what
    // starts the lookup.
    const auto enter = [&](const QString &id) {
        reference.setFocus();
        reference.setText(id);
        at<ui::TextBox>(document, "txtERPInterface(2)").setFocus();
    };
    enter(u"P1"_s);
    EXPECT_EQ(reference.text(), u"P1"_s);
    enter(u"P2"_s);
    EXPECT_EQ(status(document), u"Result P2 does not exist."_s);
    EXPECT_EQ(reference.text(), QString());
    // The field has been emptied, which would pass as a valid value. The save is refused all the
    // same, so that a press on the button doesn't store the loss of the reference unseen.
    EXPECT_FALSE(document.settingsPages().SaveSettings()) << "a press on the button has left the entry";
    // The focus comes back through the event loop, hence the wait. It lies in a widget inside the
    // text box, so isAncestorOf() is asked and not equality.
    EXPECT_TRUE(hand::waitUntil([&] { return reference.isAncestorOf(document.focusWidget()); }));
    // A lookup that fails must not be taken for a missing result: P1 stays in the field, and the
    // status tells that it could not be checked.
    ownServer().stop(); // no answer is no "no"
    enter(u"P1"_s);
    EXPECT_EQ(reference.text(), u"P1"_s);
    EXPECT_TRUE(status(document).contains("Result P1 could not be looked up"_L1))
        << status(document).toStdString();
    EXPECT_FALSE(save(document));
    EXPECT_TRUE(status(document).startsWith("Nothing was saved: "_L1)) << status(document).toStdString();
    // A load that fails after an earlier one succeeded leaves the fields open and the entry in
    // place. That is why P1 can still be saved once the server is back.
    document.settingsPages().LoadCentralSettings();
    EXPECT_TRUE(reference.enabled()) << "what was read before still holds";
    ownServer().start();
    EXPECT_TRUE(save(document)) << status(document).toStdString();
    EXPECT_EQ(stored(u"'ERPInterfaceDefResult'"_s), u"ERPInterfaceDefResult=P1"_s);
}

TEST_F(SettingsPagesTest, WarnsEachTimeTheDateOfBigDataGetsTheKeys) {
    frmDocument document(sessionOf(company, ownServer()));
    document.showModeless();
    document.showPage(3);
    // The second round shows that the warning isn't given just once per document.
    for (int time = 1; time <= 2; ++time) {
        takeKeys(document);
        willPress(u"OK"_s);
        at<ui::TextBox>(document, "txtEnviVeriStart(1)").setFocus();
        // Closing the message gives the window and the date field the keys again. Warning at that
        // moment would never end, so the count must still equal the round.
        takeKeys(document); // the message had them, which is no new reason to warn
        EXPECT_EQ(messages.size(), time);
        // Leaves the date field, so that the next round enters it anew.
        at<ui::TextBox>(document, "txtServer(27)").setFocus();
    }
}

// What is entered, and the message; none: it can be saved, perhaps in a corrected form.
TEST(SettingsRules, EachIsKept) {
    struct Case {
        const char *control;
        const char *text;
        // An empty text stands for no fault.
        const char *message;
        // The text that the field must show after the check. Null leaves it uncompared, as for
        // refused entries.
        const char *corrected = nullptr;
    };
    // Some limits depend on other fields: txtRstProc(0) must exceed the MTBF interval of 3600
    // seconds, so 3600 is refused and an empty field becomes 3601. 61 minutes for the OEE are 3660
    // seconds, which its standard no longer exceeds.
    static constexpr Case cases[] = {
        {"txtClientInfo(0)", " ", "Company name field is mandatory."},
        {"txtClientInfo(0)", "acme_2", "", "ACME_2"},
        {"txtClientInfo(0)", "A.B", "Company name can only contain numbers, letters and spaces."},
        {"txtMaxPorts", "0", "Values lower 1 are not allowed."},
        {"txtMaxPorts", "many", "Field must be a number."},
        {"txtPortBase", "99999", "Values higher than 65535 are not allowed."},
        {"txtMaxWait", "-5", "Values lower than 0 are not allowed."},
        {"txtCalcMTBFEvery", "0", "Values lower than 1 are not allowed."},
        {"txtCalcOEEEvery", "5 min", "Field must be a number."},
        {"txtServer(4)", "a#b", "Terminals can not receive the character '#'."},
        {"txtERPInterface(1)", "http://erp/~x", "Terminals can not receive the character '~'."},
        {"txtDivMin", "479", "Values lower than 480 are not allowed."},
        {"txtMonProd(0)", "28801", "Values higher than 28800 are not allowed."},
        {"txtMonProd(1)", "59", "Values lower than 60 are not allowed."},
        {"txtRstProc(0)", "", "", "3601"},
        {"txtRstProc(0)", "12a", "Field must be a number."},
        {"txtRstProc(0)", "3600",
         "Value must be higher than the MTBF update every, which is 3600 (in seconds, "
         "Calculations tab)."},
        {"txtCalcOEEEvery", "61",
         "Value must be higher than the OEE update every, which is 3660 (in seconds, "
         "Calculations tab)."},
        {"txtDBPort", "33060", ""},
        {"txtDBPort", "0", "Values lower than 1 are not allowed."},
        {"txtDBPort", "65536", "Values higher than 65535 are not allowed."},
        {"txtLimitProdBelow", "100,5", "Number must be between 0 and 100."},
        {"txtDbOptimizationAt(0)", "7:05", "", "07:05"},
        {"txtDbOptimizationAt(0)", "23:31", "Time can not be later than 23:30."},
        {"txtDbOptimizationAt(1)", "9:00", "", "9:00"},
        {"txtDbOptimizationAt(1)", "100:30", "Field must be a time in hh:mm format."},
        {"txtERPInterface(7)", "31/01/2024", "Field must be a valid date time in format DD/MM/YYYY hh:mm:ss"},
        {"txtERPInterface(10)", "a", "Both fields must contain only one charater or mut be empty."},
        {"txtERPInterface(14)", "0", "", "1"},
        {"txtServer(8)", "", "Field must be a number."},
        {"txtServer(28)", "A=B=C", "", "A%61B=C"},
        {"txtServer(28)", "Manual=page1,Tips", "Wrong syntax in: Tips"},
        {"txtServer(28)", "Manual=page#2", ""},
        {"txtServer(31)", "0", "Field must be greater than 0."},
        {"txtEnviVeriStart(1)", "soon", "Date and time must be valid."},
    };
    frmDocument document;
    document.load();
    for (const Case &one : cases) {
        // One document serves all cases, so each starts from the standards and the mandatory
        // values. A faulty entry left from the case before could otherwise be reported first.
        settings::showValues(&document, {{u"ClientInfo_Name"_s, u"ACME"_s},
                                         {u"MoniRemotePass"_s, u"x"_s},
                                         {u"BigDataReadySince"_s, u"01/02/2024"_s}});
        // The settings of this store are not covered by the call above and are reset by
        // themselves.
        settings::showValues(&document, {}, settings::Store::Supervisor);
        // The first three give valid values to fields that would otherwise be faults of their own.
        // The case comes last and so wins when it concerns one of them, as with txtDBPort.
        for (const auto &[control, text] : {std::pair{"txtDBPort", "3306"},
                                            {"txtERPInterface(14)", "1"},
                                            {"txtServer(8)", "1440"},
                                            {one.control, one.text}})
            at<ui::TextBox>(document, control).setText(QString::fromLatin1(text));
        // Some fields are closed while the box they follow is clear, such as those of the ERP
        // interface. The rule is to be tried whatever the boxes say.
        at(document, one.control).setEnabled(true);
        // The function answers whether a reference exists. Saying yes to each keeps the database
        // out of this test. The check also puts corrected texts into the fields, which is why they
        // are compared after it.
        const auto fault = settings::firstFault(&document, [](const QString &) { return true; });
        EXPECT_EQ(fault ? fault->message : QString(), QString::fromLatin1(one.message))
            << one.control << ": " << one.text;
        if (one.corrected)
            EXPECT_EQ(at<ui::TextBox>(document, one.control).text(), QString::fromLatin1(one.corrected));
    }
}
