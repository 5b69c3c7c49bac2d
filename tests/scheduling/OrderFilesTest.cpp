// A plan that goes out as a file comes back the same, however often.
#include "platform/clock.h"
#include "platform/regional.h"
#include "scheduling/OrderImport.h"
#include "scheduling/frmSchedule.h"
#include "scheduling/scheduleCsv.h"
#include "tests/scheduling/PlannerTest.h"
#include "tests/support/ui/Hand.h"

#include <QRegularExpression>
#include <QSettings>
#include <QTemporaryDir>

using namespace Qt::StringLiterals;

namespace {

// Sends a plan of four orders out as a file and takes it in again, while the tests change the
// file, the database or both in between. exportPlan() writes what the list shows, changeFile()
// edits that text, and importPlan() reads the list anew, imports and applies; importRows() does so
// with rows made by hand. Answers are laid out in messages.answers before an import, in the order
// of the questions. messages.texts gathers what was shown until a test clears it, so counts there
// include earlier imports.
class OrderFilesTest : public PlannerTest {
protected:
    OrderFilesTest() {
        // The texts hold what is hard on such a file: quotes, the semicolon that separates cells,
        // letters beyond ASCII, and =1+1, which a spreadsheet would calculate. Orders a and b are
        // parts with one number, b and c wait for others, and d has no machine. MachDate is the
        // machine followed by the start, so M1 and 20300105080000 give M120300105080000.
        database().run(
            u"INSERT INTO z9prod (Id,Desc_en,Recurring) VALUES ('RØR/高','5\" pipe',1);"
            "INSERT INTO z9line (Id,`Desc`) VALUES ('Hall #2','West; \"new\"');"
            "INSERT INTO z9peli (Id_Pers,Id_Line) VALUES ('ANA','Hall #2');"
            "INSERT INTO z9tius (Id,Desc_en,TUType) VALUES ('PRO','Production',1);"
            "INSERT INTO z9sche (Id,MachDate,OrderId,Id_Prod,Target,CycleT,CycleQ,SetupTime,DueDate,Status,"
            "Comment,Ref,URL,Id_TU,WBS,Id_Line,Recurring,DueDateCalc,EstiMethod,Id_Author,Created) VALUES "
            "('a','M120300105080000','WO-7-10','P1',60,0.0004,1,90,'20300106000000',0,'Ø; \"x\"','R "
            "1','','PRO'"
            ",'1','L1',0,0,0,'ANA','20300101080000'),"
            "('b','M1020300105090000','WO-7-10','P1',40.5,7.25,3,0,'20300106073015',1,'part','','','','','L1'"
            ",0,1"
            ",1,'ANA','20300101080000'),"
            "('c','M120300106080000','WO-7-20','PCT',0.125,10,0.004,0,'20300106075959',0,'','',"
            "'https://x/?b%611=Manual','-','','Hall #2',0,0,1,'ANA','20300101080000'),"
            "('d','20300107000000','GROß高-10','RØR/"
            "高',1000000,1,1,100000,'20300109000000',0,'=1+1','','','',"
            "'','L1',1,0,0,'ANA','20300101080000');"
            "INSERT INTO z9scsc (Id_Sche,Id_Pred,Type) VALUES ('b','a',3),('c','a',1),('c','b',0);"
            "INSERT INTO z9prof (Id,Id2,`Order`,Var,FType,MaxLength,Inherits) VALUES "
            "('F1','P1',1,'LOT',4,50,1);"
            "INSERT INTO z9prfi (Id,Id2,Id_Field,Val) VALUES ('V1','a','F1','L1'),('V2','b','F1','L2');"
            "INSERT INTO z9tsio (Id,Id2,MachDate,IO,Id_Prod,Target) VALUES "
            "('T1','a','M120300105080000',1,'P2',120),('T2','b','M1020300105090000',1,'P2',40.5)"_s);
        // Order c lies in Hall #2, and exportPlan() expects all four orders, so both areas are set
        // before the screen is loaded.
        Pers ana = CurrentPerson();
        ana.LineSet = {u"L1"_s, u"Hall #2"_s};
        SetCurrentPerson(ana);
        form.load();
        form.ShowIt({});
    }
    // The decimal symbol outlives the test that sets it, so it is taken back for the next one.
    ~OrderFilesTest() override { localform::setDecimalSymbol({}); }
    void press(const QString &name) { emit hand::control<TarskButton>(form, name).clicked(); }
    // Searches first, so that the list has what the tables hold now. The rows are counted because
    // an order that the list lacks would silently stay out of the file.
    void exportPlan(int orders = 4) {
        press(u"cmdSearch"_s);
        QStringList rows;
        for (const sche::Row &row : form.findChild<OrderList *>()->rows())
            rows << row.text(sche::All);
        EXPECT_EQ(rows.size(), orders);
        EXPECT_TRUE(modGUI_Uti::WriteLinesToFile(path, modGUI_Uti::ScheduleRowsToCsv(rows)));
    }
    // Reads the whole file before opening it to write, since that empties it. A failed ASSERT
    // leaves only this function, not the test that calls it.
    void changeFile(const std::function<void(QString &)> &change) {
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::ReadOnly));
        QString text = QString::fromUtf8(file.readAll());
        file.close();
        change(text);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(text.toUtf8());
    }
    // An import shows one message even when it refuses nothing, and No answers it; tests that
    // expect a single text mean this one. The search comes first so that the file is compared with
    // the plan as it is now.
    void importPlan() {
        press(u"cmdSearch"_s);
        messages.answers = {VarnekLan::No};
        form.ImportCsvFile(path);
        press(u"cmdApply"_s);
    }
    // With codes, products, quantities and dates alone.
    static QStringList ownRow(const QString &number) {
        QStringList cells(OrderImport::columns);
        cells[0] = u"L1"_s;
        cells[4] = number;
        cells[6] = u"30"_s;
        cells[7] = u"05/01/2030 08:00"_s;
        cells[8] = u"06/01/2030 00:00"_s;
        cells[15] = u"P2"_s;
        return cells;
    }
    void importRows(const QList<QStringList> &rows) {
        QStringList lines{QStringList(OrderImport::columns, u"title"_s).join(u';')};
        for (const QStringList &cells : rows)
            lines << cells.join(u';');
        ASSERT_TRUE(modGUI_Uti::WriteLinesToFile(path, lines));
        importPlan();
    }
    // Puts what a round trip must keep into one text, to be compared before and after. The queries
    // are sorted, as SQL promises no order of rows otherwise. Links are read by number, but the
    // last queries go by id, so an order that was deleted and made anew would be noticed, too.
    static QString plan() {
        return database().run(
                   u"SELECT "
                   u"OrderId,MachDate,Id_Prod,Target,CycleT,CycleQ,SetupTime,DueDate,Comment,Ref,URL,Id_TU,"
                   "WBS,Id_Line,Recurring,EstiMethod FROM z9sche ORDER BY OrderId,Target;"_s) +
               database().run(u"SELECT s.Comment,s.OrderId,p.OrderId,p.Target,l.Type FROM z9scsc l JOIN "
                              u"z9sche s ON s.Id=l.Id_Sche JOIN "
                              "z9sche p ON p.Id=l.Id_Pred ORDER BY 2,1,4"_s) +
               database().run(u"SELECT Id,Status,DueDateCalc FROM z9sche ORDER BY Id;SELECT Id2,Val FROM "
                              u"z9prfi ORDER BY "
                              "Id2;SELECT Id2,MachDate,Target FROM z9tsio ORDER BY Id2"_s);
    }

    ShownMessages messages;
    const QTemporaryDir folder;
    // Made from the folder, so it has to be declared after it.
    const QString path = folder.filePath(u"plan.csv"_s);
    frmSchedule form;
};

TEST_F(OrderFilesTest, APlanComesBackAsItWentOut) {
    const QString before = plan();
    for (const QString &symbol : {u"."_s, u","_s}) {
        localform::setDecimalSymbol(symbol);
        exportPlan();
        messages.answers = {VarnekLan::No, VarnekLan::No};
        form.ImportCsvFile(path);
        form.ImportCsvFile(path);            // nobody has written the first one yet
        EXPECT_EQ(messages.texts.size(), 2); // no row was refused
        press(u"cmdApply"_s);
        messages.texts.clear();
        EXPECT_EQ(plan(), before) << messages.texts.join(u'|').toStdString();
    }
}

// Nobody may change it here, and nobody has.
TEST_F(OrderFilesTest, ARunningOrderIsNamedOnlyWhenItsRowHasChanged) {
    database().run(u"UPDATE z9sche SET Status=2,Started='20240101080000',QT=7,EstiDateTime='20240102080000' "
                   "WHERE Id='c'"_s);
    exportPlan();
    messages.answers = {VarnekLan::No, VarnekLan::No};
    form.ImportCsvFile(path);
    // An unchanged row of a running order is passed over without a word; the one text is that of
    // the import.
    EXPECT_EQ(messages.texts.size(), 1) << messages.texts.join(u'|').toStdString();
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    // The quantity 0.125 of PCT goes out as 12.5%, so this changes the row of the running order.
    const QByteArray text = file.readAll().replace(";12.5%;", ";12.6%;");
    file.close();
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(text);
    file.close();
    form.ImportCsvFile(path);
    ASSERT_EQ(messages.texts.size(), 3);
    EXPECT_TRUE(messages.texts[2].contains(u"WO-7-20"_s)) << messages.texts[2].toStdString();
}

// What the file doesn't tell stays, also of an order that the list doesn't show.
TEST_F(OrderFilesTest, AChangedFileChangesTheOrders) {
    exportPlan();
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    QByteArray text = file.readAll();
    file.close();
    // Order a gets half its quantity and starts an hour earlier; order c waits for a alone and no
    // longer for b.
    text.replace(";60;", ";30;")
        .replace("05/01/2030 08:00:00", "05/01/2030 07:00:00")
        .replace("\"a,b\";\"1,0\"", "\"a\";1");
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(text);
    file.close();
    // From here the list shows order d alone, so the import has to find the others in the
    // database.
    hand::control<ui::TextBox>(form, u"txtLocate"_s).setText(u"GROß"_s);
    press(u"cmdSearch"_s);
    messages.answers = {VarnekLan::No};
    form.ImportCsvFile(path);
    press(u"cmdApply"_s);
    // The entries in z9tsio follow their order: the start moves to 07:00, and 120 becomes 60, just
    // as 60 became 30. The lots L1 and L2 stay as they were.
    EXPECT_EQ(database().run(u"SELECT s.Id,s.MachDate,s.Target,t.MachDate,t.Target,f.Val FROM z9sche s JOIN "
                             "z9tsio t ON t.Id2=s.Id JOIN z9prfi f ON f.Id2=s.Id ORDER BY s.Id"_s),
              u"a\tM120300105070000\t30\tM120300105070000\t60\tL1\n"
              "b\tM1020300105090000\t40.5\tM1020300105090000\t40.5\tL2\n"_s)
        << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(database().run(u"SELECT * FROM z9scsc ORDER BY 1,2"_s), u"b\ta\t3\nc\ta\t1\n"_s);
}

// Parts of an order have one number: nobody takes the place of another one.
TEST_F(OrderFilesTest, APartThatWasDeletedComesAsANewOrder) {
    exportPlan();
    // Part b still has the number of the deleted part, so the row of a could be mistaken for it
    // and overwrite its start and quantity.
    database().run(
        u"DELETE FROM z9sche WHERE Id='a';DELETE FROM z9scsc WHERE Id_Pred='a';DELETE FROM z9prof"_s);
    press(u"cmdSearch"_s);
    messages.answers = {VarnekLan::No};
    form.ImportCsvFile(path);
    press(u"cmdApply"_s);
    EXPECT_EQ(database().run(u"SELECT MachDate,Target FROM z9sche WHERE Id='b'"_s),
              u"M1020300105090000\t40.5\n"_s)
        << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(database().run(u"SELECT COUNT(*) FROM z9sche WHERE OrderId='WO-7-10'"_s), u"2\n"_s);
}

// The same file may be changed and imported again: only what others have done since stands against it. Who
// has changed the plan himself reads that the file undoes it.
TEST_F(OrderFilesTest, WhatOthersHaveChangedSinceStaysAndIsNamed) {
    exportPlan();
    changeFile([](QString &text) { text.replace(u";60;"_s, u";30;"_s).replace(u";1000000;"_s, u";5;"_s); });
    // BEN is somebody else, so his 7 stays against the file's 5. ANA is the planner who imports:
    // her 8 gives way to 30, and she is told.
    database().run(u"UPDATE z9sche SET Target=7,Id_Mod='BEN',Modified='20300102000000' WHERE Id='d';"
                   "UPDATE z9sche SET Target=8,Id_Mod='ANA',Modified='20300102000000' WHERE Id='a'"_s);
    importPlan();
    EXPECT_EQ(database().run(u"SELECT Target FROM z9sche WHERE Id IN ('a','d') ORDER BY Id"_s), u"30\n7\n"_s);
    EXPECT_EQ(messages.texts.filter(u"GROß高-10"_s).size(), 1) << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(messages.texts.filter(VarnekLan::GetMessageText(u"FileUndoesChanges"_s, u"WO-7-10"_s)).size(),
              1);
}

TEST_F(OrderFilesTest, LaterChangesAreNamedAlsoWhereTheListWasReadBefore) {
    exportPlan();
    changeFile([](QString &text) { text.replace(u";60;"_s, u";30;"_s).replace(u";1000000;"_s, u";5;"_s); });
    database().run(u"UPDATE z9sche SET Id_Mod='BEN',Modified='20300102000000' WHERE Id='d';"
                   "UPDATE z9sche SET Id_Mod='ANA',Modified='20300102000000' WHERE Id='a'"_s);
    // importPlan() would search first. Here the list is older than the changes, and the import
    // must find them for itself.
    messages.answers = {VarnekLan::No};
    form.ImportCsvFile(path);
    const QString told = messages.texts.join(u'|');
    EXPECT_TRUE(told.contains(VarnekLan::GetMessageText(u"ChangedElsewhere"_s) + u" GROß高-10"_s))
        << told.toStdString();
    EXPECT_TRUE(told.contains(VarnekLan::GetMessageText(u"FileUndoesChanges"_s, u"WO-7-10"_s)))
        << told.toStdString();
}

// Who changes the same file each morning has not undone anything.
TEST_F(OrderFilesTest, OnlyChangesThatNoFileHasMadeAreNamedAsUndone) {
    database().run(u"UPDATE z9sche SET Created='20200101080000'"_s);
    exportPlan();
    const auto undone = [&] { return messages.texts.filter(u"since the file was exported"_s).size(); };
    const auto setTarget = [&](const QString &from, const QString &to) {
        changeFile([&](QString &text) { text.replace(u';' + from + u';', u';' + to + u';'); });
        importPlan();
    };
    // Each call goes on from the file of the last one, and the plan holds what that file gave, so
    // nothing is undone on the way from 60 to 30 and 31.
    setTarget(u"60"_s, u"30"_s);
    setTarget(u"30"_s, u"31"_s);
    EXPECT_EQ(undone(), 0) << messages.texts.join(u'|').toStdString();
    // This 8 comes from no file, so importing 31 once more does undo something.
    database().run(u"UPDATE z9sche SET Target=8 WHERE Id='a'"_s);
    importPlan();
    EXPECT_EQ(undone(), 1) << messages.texts.join(u'|').toStdString();
}

// It makes what that one makes, and nobody waits for it. With the same number it is a part of that one.
TEST_F(OrderFilesTest, ARowThatIsCopiedBecomesAnOrderOfItsOwn) {
    database().run(u"INSERT INTO z9prof (Id,Id2,`Order`,Var,FType,MaxLength,Mandat) VALUES "
                   "('F2','P1',2,'DRIED',4,50,2);"
                   "INSERT INTO z9prfi (Id,Id2,Id_Field,Val) VALUES ('V3','a','F2','today')"_s);
    exportPlan();
    const QString links = database().run(u"SELECT * FROM z9scsc ORDER BY 1,2"_s);
    // The row of order a is added twice, once under a new number and once as it is. split() has
    // made a list of its own, so the text may grow during the loop.
    changeFile([](QString &text) {
        for (const QString &row : text.split(u"\r\n"_s)) {
            if (row.contains(u";60;"_s))
                text += QString(row).replace(u"WO-7-10"_s, u"NEW-10"_s) + u"\r\n"_s + row + u"\r\n"_s;
        }
    });
    importPlan();
    // Both copies get the lot L1, but only the part under the old number gets the entry "today" as
    // well. Orders a and b are left out here, and c and d have no entries.
    EXPECT_EQ(database().run(u"SELECT OrderId,GROUP_CONCAT(Val ORDER BY Id_Field) FROM z9prfi JOIN z9sche s "
                             "ON s.Id=Id2 WHERE s.Id NOT IN ('a','b') GROUP BY s.Id ORDER BY 1"_s),
              u"NEW-10\tL1,\nWO-7-10\tL1,today\n"_s)
        << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(database().run(u"SELECT * FROM z9scsc ORDER BY 1,2"_s), links);
}

TEST_F(OrderFilesTest, CommentsMayHaveApostrophes) {
    exportPlan();
    changeFile([](QString &text) { text.replace(u"part"_s, u"It's a part"_s); });
    importPlan();
    // The straight apostrophe from the file is stored as a typographic one.
    EXPECT_EQ(database().run(u"SELECT Comment FROM z9sche WHERE Id='b'"_s), u"It’s a part\n"_s)
        << messages.texts.join(u'|').toStdString();
}

// Their orders stay, too, when nobody has exported them.
TEST_F(OrderFilesTest, PartsThatTheFileLacksGoOnlyWhenThePlannerWantsIt) {
    exportPlan();
    // Takes out the row of order b, whose comment is "part".
    changeFile([](QString &text) { text.remove(QRegularExpression(u"[^\n]*part[^\n]*\n"_s)); });
    const auto parts = [] {
        return database().run(u"SELECT Id FROM z9sche WHERE OrderId='WO-7-10' ORDER BY 1"_s);
    };
    // While the list shows only order d, the import doesn't ask about the part, and both stay.
    hand::control<ui::TextBox>(form, u"txtLocate"_s).setText(u"GROß"_s);
    importPlan();
    EXPECT_EQ(parts(), u"a\nb\n"_s);
    EXPECT_EQ(messages.texts.size(), 1) << messages.texts.join(u'|').toStdString();
    hand::control<ui::TextBox>(form, u"txtLocate"_s).setText({});
    for (const int answer : {VarnekLan::No, VarnekLan::Yes}) {
        press(u"cmdSearch"_s);
        // The first answer is for the import's usual message, the second for the question whether
        // the part may go.
        messages.answers = {VarnekLan::No, answer};
        form.ImportCsvFile(path);
        EXPECT_TRUE(messages.texts.last().contains(u"WO-7-10, M10, P1"_s))
            << messages.texts.last().toStdString();
        press(u"cmdApply"_s);
        EXPECT_EQ(parts(), answer == VarnekLan::Yes ? u"a\n"_s : u"a\nb\n"_s);
    }
}

TEST_F(OrderFilesTest, OrdersStayInTheNewAreaOfTheirMachine) {
    exportPlan();
    // The file still has L1 for order b, but its machine now belongs to Hall #2. Nobody has
    // changed that row, so the import must not bring the old area back.
    database().run(u"UPDATE z9lima SET Id_Line='Hall #2' WHERE Id_Mach='M10';"
                   "UPDATE z9sche SET Id_Line='Hall #2' WHERE Id='b'"_s);
    const QString before = plan();
    importPlan();
    EXPECT_EQ(plan(), before) << messages.texts.join(u'|').toStdString();
}

// Somebody has deleted the order and made another one with its number.
TEST_F(OrderFilesTest, ARowDoesNotTakeThePlaceOfWhatOthersHaveMadeSince) {
    exportPlan();
    // The number is the same but the order is another one, so the file's row must not overwrite
    // its 9, and the planner is told once.
    database().run(
        u"UPDATE z9sche SET Id='new',Target=9,Id_Author='BEN',Created='20300102000000' WHERE Id='d'"_s);
    importPlan();
    EXPECT_EQ(database().run(u"SELECT Id,Target FROM z9sche WHERE OrderId LIKE 'GRO%'"_s), u"new\t9\n"_s);
    EXPECT_EQ(messages.texts.filter(u"GROß高-10"_s).size(), 1) << messages.texts.join(u'|').toStdString();
}

TEST_F(OrderFilesTest, OnlyWhatPeopleHaveChangedIsAnotherText) {
    // The first text is what was exported, the second what came back. What a spreadsheet loses
    // makes no difference: 0045300 may return as 45300, but zeros that appear were typed. 1.2 may
    // return as the first of February, day before month, and twenty digits as fifteen with an
    // exponent.
    const struct {
        const char *exported, *cell;
        bool isSame;
    } cases[] = {
        {"0045300", "45300", true},
        {"45300", "0045300", false},
        {"0045300", "45301", false},
        {"1.100", "1100", true},
        {"1.1", "1.10", false},
        {"1.1", "1100", false},
        {"12,50", "12,5", true},
        {"1,0", "1", true},
        {"0,1", "1", false},
        {"12345678901234567890", "1,23456789012346E+019", true},
        {"4006381333931", "4006381333932", false},
        {"05/01/2030 08:00:15", "05.01.2030 08:00", true},
        {"05/01/2030 08:00:15", "05.01.2030 08:01", false},
        {"1.2", "01. Feb", true},
        {"1.2", "02. Feb", false},
        {"1.2", "01. Mar", false},
        {"12/3", "12 Pcs", false},
        {"- mould", "#NAME?", true},
        {"mould", "#2", false},
        {"Gehäuse", "Geh\xEF\xBF\xBDuse", true}, // read in another code page
        {"WO-7", "", false},
    };
    for (const auto &[exported, cell, isSame] : cases)
        EXPECT_EQ(OrderImport::isSame(QString::fromUtf8(cell), QString::fromUtf8(exported)), isSame)
            << exported << " as " << cell;
    EXPECT_TRUE(OrderImport::isSame(u"1.234.500,0"_s, u"1234500"_s, true));
    EXPECT_TRUE(OrderImport::isSame(u"0:30"_s, u"0:30:00"_s, true));
}

// As a German spreadsheet writes what it has opened.
TEST_F(OrderFilesTest, APlanThatASpreadsheetHasSavedChangesNothing) {
    database().run(u"INSERT INTO z9prod (Id,Desc_en,Recurring) VALUES ('0815','高',1);"
                   "UPDATE z9sche SET OrderId='0045300',Ref='0004711',Id_Prod='0815',Comment='12,50',"
                   "WBS='1.100' WHERE Id='d'"_s);
    const auto save = [](QString &text) {
        static const QList<std::pair<QString, QString>> changes{
            {u"\"0045300\""_s, u"45300"_s}, {u"\"0004711\""_s, u"4711"_s}, {u"0815"_s, u"815"_s},
            {u"\"12,50\""_s, u"12,5"_s},    {u"\"1.100\""_s, u"1100"_s},   {u"\"1,0\""_s, u"1"_s}};
        for (const auto &[exported, cell] : changes) {
            // If the export wrote one of these differently, replace() would find nothing, and the
            // test would pass without trying that change.
            EXPECT_TRUE(text.contains(exported)) << exported.toStdString();
            text.replace(exported, cell);
        }
        // Dates get points and lose their seconds: the due time 07:30:15 of order b comes back as
        // 07:30, yet plan() must still find the 15 seconds.
        text.replace(QRegularExpression(uR"((\d\d)/(\d\d)/(\d{4} \d\d:\d\d):\d\d)"_s), u"\\1.\\2.\\3"_s);
    };
    exportPlan();
    const QString before = plan();
    changeFile(save);
    importPlan();
    EXPECT_EQ(plan(), before);
    EXPECT_EQ(messages.texts.size(), 1) << messages.texts.join(u'|').toStdString();
}

// 1.250 may be kilograms: other numbers tell, or the planner does.
TEST_F(OrderFilesTest, ASpreadsheetMayPutPointsBetweenTheThousands) {
    // Order b comes back as 1.250, and the cell of order a may tell how to read that. 1.600 for a
    // stored 1600 shows points between thousands, so b gets 1250; 1.600 for 1.6 shows decimals, so
    // b gets 1.25; 1.234.567 can't be a decimal number. A plain 60 tells nothing, so the planner
    // is asked. An answer of 0 marks the cases in which no such question may come.
    const struct {
        double target; // of an order that nobody has changed
        QString cell;
        int answer;
        const char *targets;
    } cases[] = {{60, u"60"_s, VarnekLan::No, "60\n1.25\n"},
                 {60, u"60"_s, VarnekLan::Yes, "60\n1250\n"},
                 {1600, u"1.600"_s, 0, "1600\n1250\n"},
                 {1.6, u"1.600"_s, 0, "1.6\n1.25\n"},
                 {1234567, u"1.234.567"_s, 0, "1234567\n1250\n"}};
    for (const auto &[target, cell, answer, targets] : cases) {
        // Puts both orders back for the next case. Nine digits keep 1234567 from being written
        // with an exponent.
        database().run(
            u"UPDATE z9sche SET Target=IF(Id='a',%1,40.5) WHERE Id IN ('a','b')"_s.arg(target, 0, 'g', 9));
        exportPlan();
        changeFile([&](QString &text) {
            text.replace(u";%1;"_s.arg(target, 0, 'g', 9), u';' + cell + u';')
                .replace(u";40.5;"_s, u";1.250;"_s);
        });
        messages.texts.clear();
        messages.answers = {VarnekLan::No, answer};
        form.ImportCsvFile(path);
        EXPECT_EQ(messages.texts.filter(u"1250"_s).size(), answer == 0 ? 0 : 1)
            << messages.texts.join(u'|').toStdString();
        press(u"cmdApply"_s);
        EXPECT_EQ(
            database().run(u"SELECT Target FROM z9sche WHERE Id IN ('a','b') ORDER BY Id"_s).toStdString(),
            targets);
    }
}

// The file goes on being used: its cycle stays that of the former machine, until somebody types another one.
TEST_F(OrderFilesTest, AnOrderGetsTheCycleOfItsNewMachine) {
    exportPlan();
    changeFile([](QString &text) { text.replace(u"\"M1\""_s, u"\"M10\""_s); });
    const auto cycle = [] { return database().run(u"SELECT MachDate,CycleT FROM z9sche WHERE Id='a'"_s); };
    // The file still says 0.0004, the cycle on M1, but order a must get the 5 of M10, also when
    // the same file comes again. The texts aren't cleared, so a count of 1 in the second round
    // means that the hint isn't repeated.
    for (int i = 0; i < 2; ++i) {
        importPlan();
        EXPECT_EQ(cycle(), u"M1020300105080000\t5\n"_s) << messages.texts.join(u'|').toStdString();
        EXPECT_EQ(messages.texts.filter(u"M10 has no standard"_s).size(), 1);
    }
    // A cycle that was set here is kept, as the file's cell hasn't changed since the last import.
    // Only when the cell itself becomes 7 does the file win.
    database().run(u"UPDATE z9sche SET CycleT=6 WHERE Id='a'"_s);
    importPlan();
    EXPECT_EQ(cycle(), u"M1020300105080000\t6\n"_s);
    changeFile([](QString &text) { text.replace(u";0.0004;"_s, u";7;"_s); });
    importPlan();
    EXPECT_EQ(cycle(), u"M1020300105080000\t7\n"_s);
}

// The product tells what it needs, and proposes what nobody has entered.
TEST_F(OrderFilesTest, AnOrderThatGetsAnotherProductStaysTheSame) {
    // Both products have a field WEIGHT, with 0.42 proposed for P1 and 0.61 for P2. Order a holds
    // just the proposal and gets the new one; b holds 0.5, which differs from it, and keeps that.
    // The lots move from F1 to F4, the field of P2 with the same name.
    database().run(
        u"INSERT INTO z9prof (Id,Id2,`Order`,Var,`Values`,MaxLength) VALUES "
        "('F2','P1',2,'WEIGHT','0.42',9),('F3','P2',1,'WEIGHT','0.61',9),('F4','P2',2,'LOT','',9);"
        "INSERT INTO z9prfi (Id,Id2,Id_Field,Val) VALUES ('V3','a','F2','0.42'),('V4','b','F2','0.5')"_s);
    exportPlan();
    changeFile([](QString &text) {
        text.replace(u";P1;"_s, u";P2;"_s);
        text.remove(QRegularExpression(u"[^\n]*WO-7-20[^\n]*\n"_s)); // it waits for both
    });
    for (int i = 0; i < 2; ++i) {
        importPlan();
        EXPECT_EQ(database().run(u"SELECT Id,MachDate,CycleT FROM z9sche WHERE Id_Prod='P2' ORDER BY 1"_s),
                  u"a\tM120300105080000\t10\nb\tM1020300105090000\t5\n"_s)
            << messages.texts.join(u'|').toStdString();
    }
    EXPECT_EQ(messages.texts.filter(u"has no standard"_s).size(), 1) << "for both machines";
    EXPECT_EQ(database().run(u"SELECT Id_Sche,Id_Pred FROM z9scsc ORDER BY 1,2"_s), u"b\ta\nc\ta\nc\tb\n"_s);
    EXPECT_EQ(database().run(u"SELECT Id2,Id_Field,Val FROM z9prfi ORDER BY 1,2"_s),
              u"a\tF3\t0.61\na\tF4\tL1\nb\tF3\t0.5\nb\tF4\tL2\n"_s);
    // The entries in z9tsio belonged to the orders with their former product and go with it.
    EXPECT_EQ(database().run(u"SELECT Id2,Id_Prod FROM z9tsio"_s), QString());
}

TEST_F(OrderFilesTest, AnOrderWithAnotherCodeIsTheSameOrANewOne) {
    exportPlan();
    changeFile([](QString &text) { text.replace(u"WO-7-20"_s, u"WO-9-20"_s); });
    // Tells by the id whether the order with the new code is c itself or one made anew.
    const auto codes = [] { return database().run(u"SELECT Id='c' FROM z9sche WHERE OrderId='WO-9-20'"_s); };
    press(u"cmdSearch"_s);
    messages.answers = {VarnekLan::No, VarnekLan::No};
    form.ImportCsvFile(path);
    EXPECT_EQ(messages.texts.filter(u"WO-7-20 → WO-9-20"_s).size(), 1)
        << messages.texts.join(u'|').toStdString();
    messages.answers = {VarnekLan::Yes}; // discards it
    press(u"cmdCancel"_s);
    EXPECT_EQ(codes(), QString());
    form.ShowIt({});
    importPlan();
    EXPECT_EQ(codes(), u"1\n"_s) << messages.texts.join(u'|').toStdString();
    exportPlan();
    // Orders c and d swap their codes in one file, so neither may be refused because the other one
    // still holds its code.
    changeFile([](QString &text) {
        text.replace(u"WO-9-20"_s, u"?"_s)
            .replace(u"GROß高-10"_s, u"WO-9-20"_s)
            .replace(u'?', u"GROß高-10"_s);
    });
    importPlan();
    EXPECT_EQ(database().run(u"SELECT Id,OrderId FROM z9sche WHERE Id IN ('c','d') ORDER BY 1"_s),
              u"c\tGROß高-10\nd\tWO-9-20\n"_s)
        << messages.texts.join(u'|').toStdString();
}

TEST_F(OrderFilesTest, WhatOthersHaveDeletedComesBackOnlyWhenThePlannerWantsIt) {
    exportPlan();
    database().run(u"DELETE FROM z9sche WHERE Id='d'"_s);
    for (const int answer : {VarnekLan::No, VarnekLan::Yes}) {
        press(u"cmdSearch"_s);
        // The second answer says whether the deleted order is made again.
        messages.answers = {VarnekLan::No, answer};
        form.ImportCsvFile(path);
        EXPECT_TRUE(messages.texts.last().contains(u"GROß高-10"_s)) << messages.texts.last().toStdString();
        press(u"cmdApply"_s);
        EXPECT_EQ(database().run(u"SELECT COUNT(*) FROM z9sche WHERE OrderId LIKE 'GRO%'"_s),
                  answer == VarnekLan::Yes ? u"1\n"_s : u"0\n"_s);
    }
}

TEST_F(OrderFilesTest, WhatFilesHaveGivenLongAgoIsForgotten) {
    const auto given = [] {
        return QSettings(VarnecPDB::PdbFolder() + u"/ImportedOrders.ini"_s, QSettings::IniFormat).allKeys();
    };
    // Once frozen, the clock moves on only by step(), so what was kept for order a is 101 days old
    // when d is imported. Then only the key of d may be left.
    clockwork::freezeAt(clockwork::localNow());
    for (const QString &order : {u"a"_s, u"d"_s}) {
        exportPlan();
        changeFile(
            [&](QString &text) { text.replace(order == u"a" ? u";60;"_s : u";1000000;"_s, u";7;"_s); });
        importPlan();
        EXPECT_EQ(given(), QStringList(u"Plan/"_s + order)) << messages.texts.join(u'|').toStdString();
        // As an int the product would overflow: it is 8726400000 milliseconds.
        clockwork::step(qint64(101) * 24 * 3600 * 1000);
    }
    clockwork::unfreeze();
}

TEST_F(OrderFilesTest, WhatIsHistoryStaysThere) {
    exportPlan();
    // The order is moved and not just deleted, so the import must neither make it again nor say a
    // word about it.
    database().run(
        u"INSERT INTO z9sche_h SELECT * FROM z9sche WHERE Id='d';DELETE FROM z9sche WHERE Id='d'"_s);
    importPlan();
    EXPECT_EQ(messages.texts.size(), 1) << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(database().run(u"SELECT COUNT(*) FROM z9sche"_s), u"3\n"_s);
}

TEST_F(OrderFilesTest, PartsChangeBesideOneThatRuns) {
    // Order b runs, but its row comes back as it went out, so that must not keep a, the other
    // part, from changing.
    database().run(u"UPDATE z9sche SET OrderId='X-1' WHERE Id IN ('a','b');"
                   "UPDATE z9sche SET Status=2,Started='20240101080000' WHERE Id='b'"_s);
    exportPlan();
    changeFile([](QString &text) { text.replace(u";60;"_s, u";30;"_s); });
    importPlan();
    EXPECT_EQ(database().run(u"SELECT Target FROM z9sche WHERE Id IN ('a','b') ORDER BY Id"_s),
              u"30\n40.5\n"_s)
        << messages.texts.join(u'|').toStdString();
    // They come back, too, and others are added.
    database().run(u"DELETE FROM z9sche WHERE Id='a';DELETE FROM z9prof"_s);
    // replace() works on the new row alone, before it is added, so the 30 of order a stays. The
    // file now lists three parts of X-1: 30, 40.5 and 50.
    changeFile([](QString &text) { text += ownRow(u"X-1"_s).join(u';').replace(u";30;"_s, u";50;"_s); });
    importPlan();
    EXPECT_EQ(database().run(u"SELECT Target FROM z9sche WHERE OrderId='X-1' ORDER BY 1"_s),
              u"30\n40.5\n50\n"_s)
        << messages.texts.join(u'|').toStdString();
}

TEST_F(OrderFilesTest, AListOfOnesOwnChangesOnlyWhatItNames) {
    database().run(u"UPDATE z9sche SET OrderId='X-1',SetupTime=1200 WHERE Id='a'"_s);
    QStringList cells = ownRow(u"X-1"_s);
    cells[15] = u"P1"_s;
    const auto order = [] {
        return database().run(
            u"SELECT MachDate,Target,CycleT,SetupTime,Ref FROM z9sche WHERE OrderId='X-1'"_s);
    };
    // Empty cells leave what the order has: the quantity becomes 30, while the machine, the cycle,
    // the set-up and R 1 stay.
    importRows({cells});
    EXPECT_EQ(order(), u"M120300105080000\t30\t0.0004\t1200\tR 1\n"_s)
        << messages.texts.join(u'|').toStdString();
    cells[2] = u"M10"_s;
    // This is read as hours and minutes, so the set-up becomes 1800 seconds. The cycle of 5 comes
    // with the machine.
    cells[9] = u"0:30"_s;
    importRows({cells});
    EXPECT_EQ(order(), u"M1020300105080000\t30\t5\t1800\tR 1\n"_s);
    // Also where it names another product.
    cells[2] = cells[9] = QString();
    cells[15] = u"P2"_s;
    importRows({cells});
    EXPECT_EQ(order(), u"M1020300105080000\t30\t5\t1800\tR 1\n"_s);
    // A cycle that the row names itself is taken, while the product alone has left the 5 as it
    // was.
    cells[10] = u"8"_s;
    cells[11] = u"1"_s;
    cells[15] = u"RØR/高"_s;
    importRows({cells});
    EXPECT_EQ(order(), u"M1020300105080000\t30\t8\t1800\tR 1\n"_s);
}

TEST_F(OrderFilesTest, OfSeveralRowsOfOnesOwnTheLastOneCountsAndTheOthersAreNamed) {
    QStringList later = ownRow(u"X-1"_s);
    later[6] = u"40"_s;
    importRows({ownRow(u"X-1"_s), later});
    EXPECT_EQ(database().run(u"SELECT Target FROM z9sche WHERE OrderId='X-1'"_s), u"40\n"_s);
    EXPECT_EQ(messages.texts.filter(u"2: Order X-1 is listed again"_s).size(), 1)
        << messages.texts.join(u'|').toStdString();
}

// The order's own row says what becomes of it, wherever it stands.
TEST_F(OrderFilesTest, ATypedRowBelowAnExportedOneIsAnotherPart) {
    for (const bool isFirst : {false, true}) {
        exportPlan();
        changeFile([&](QString &text) {
            const QString row = ownRow(u"GROß高-10"_s).join(u';') + u"\r\n"_s;
            // The typed row stands once right below the headings and once at the end. In both
            // places order d must keep its own row, and the typed one with the same number becomes
            // a new part.
            text.insert(isFirst ? text.indexOf(u'\n') + 1 : text.size(), row);
        });
        importPlan();
        EXPECT_EQ(database().run(u"SELECT Target,Id='d' FROM z9sche WHERE OrderId LIKE 'GRO%' ORDER BY 1"_s),
                  u"30\t0\n1000000\t1\n"_s)
            << messages.texts.join(u'|').toStdString();
        // Takes the new part away again, as exportPlan() expects four orders in the next round.
        database().run(u"DELETE FROM z9sche WHERE OrderId LIKE 'GRO%' AND Id<>'d'"_s);
    }
}

TEST_F(OrderFilesTest, AnOrderFollowsItsNewMachineToItsArea) {
    database().run(u"INSERT INTO z9line (Id,`Desc`) VALUES ('L2','East');"
                   "INSERT INTO z9peli (Id_Pers,Id_Line) VALUES ('ANA','L2');"
                   "UPDATE z9lima SET Id_Line='L2' WHERE Id_Mach='M10';DELETE FROM z9sche WHERE Id='b'"_s);
    exportPlan(3);
    // The file still names the former area, but M10 belongs to L2 now, and the order must go there
    // with its machine.
    changeFile([](QString &text) { text.replace(u"\"M1\""_s, u"\"M10\""_s); });
    importPlan();
    EXPECT_EQ(database().run(u"SELECT MachDate,Id_Line FROM z9sche WHERE Id='a'"_s),
              u"M1020300105080000\tL2\n"_s)
        << messages.texts.join(u'|').toStdString();
}

// Its cycle there might be another one.
TEST_F(OrderFilesTest, NoOrderFollowsItsMachineWhileTheDatabaseIsSilent) {
    exportPlan();
    changeFile([](QString &text) { text.replace(u"\"M1\""_s, u"\"M10\""_s); });
    // While this table is away, the cycle on M10 can't be looked up. It gets its name back before
    // anything is checked.
    database().run(u"RENAME TABLE z9mtp2 TO away"_s);
    importPlan();
    database().run(u"RENAME TABLE away TO z9mtp2"_s);
    // The first three characters tell the machine: M12 is M1 and the 2 of 2030, whereas an order
    // that was moved would give M10.
    EXPECT_EQ(database().run(u"SELECT LEFT(MachDate,3),CycleT FROM z9sche WHERE Id='a'"_s),
              u"M12\t0.0004\n"_s);
    EXPECT_TRUE(messages.texts.last().endsWith(VarnekLan::TranslateText(u"DatabaseAway"_s)));
}

TEST_F(OrderFilesTest, ASetUpTimeThatNobodyUnderstandsIsNamedAndChangesNone) {
    exportPlan();
    // 0:01:30 is the 90 seconds of order a, which must stay when the cell can't be understood.
    changeFile([](QString &text) { text.replace(u";0:01:30;"_s, u";20 min;"_s); });
    importPlan();
    EXPECT_EQ(database().run(u"SELECT SetupTime FROM z9sche WHERE Id='a'"_s), u"90\n"_s);
    EXPECT_EQ(messages.texts.filter(u"Set-up time \"20 min\""_s).size(), 1)
        << messages.texts.join(u'|').toStdString();
}

// Lists of other programs have a 0 there, and often the same row twice.
TEST_F(OrderFilesTest, WhatOtherProgramsWriteIsNoSurprise) {
    database().run(u"UPDATE z9sche SET OrderId='X-1' WHERE Id='a'"_s);
    QStringList cells = ownRow(u"X-1"_s);
    // Here 0 is a value and not an empty cell: the set-up goes from 90 to 0. The second row is the
    // same as the first, so it isn't named as listed again.
    cells[9] = cells[12] = u"0"_s;
    cells[15] = u"P1"_s;
    importRows({cells, cells});
    EXPECT_EQ(database().run(u"SELECT Target,SetupTime FROM z9sche WHERE OrderId='X-1'"_s), u"30\t0\n"_s);
    EXPECT_EQ(messages.texts.size(), 1) << messages.texts.join(u'|').toStdString();
}

TEST_F(OrderFilesTest, ARowOfOnesOwnWaitsForWhatItNamesBelowTheHeadingsOfAnExportedList) {
    QStringList cells = ownRow(u"X-1"_s);
    // The cell takes the id of the order to wait for; with no type beside it the link gets type 1.
    cells[32] = u"a"_s;
    importRows({cells});
    EXPECT_EQ(database().run(u"SELECT Id_Pred,Type FROM z9scsc l JOIN z9sche s ON s.Id=l.Id_Sche "
                             "WHERE OrderId='X-1'"_s),
              u"a\t1\n"_s)
        << messages.texts.join(u'|').toStdString();
}

} // namespace
