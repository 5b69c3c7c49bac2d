// Two people measure at one machine at random, correct and delete what is stored, while its product and what
// is measured change, the central station asks for samples, and connections break.
#include "data/quality/MeasSet.h"
#include "data/quality/MeasureSeries.h"
#include "platform/regional.h"
#include "quality/frmLocateSPC.h"
#include "quality/frmSPCData.h"
#include "station/dueMeasures.h"
#include "tests/app/ProgramTest.h"
#include "tests/support/seed.h"

#include <random>

using namespace Qt::StringLiterals;

namespace {

// Lets two people work at random on the same machine and checks the database after each step.
// step() picks a person and an action, from typing and correcting to changing the product or
// breaking the connection, and moves the frozen clock on. The test then compares the number of
// rows in z9spcd with the running count in stored, looks for values stored twice, and compares the
// charts with figures worked out in SQL. Typed values do not repeat, so a value found twice was
// saved twice. The triggers made in the constructor last until the destructor drops them.
struct Inspector {
    template <typename T = ui::TextBox>
    T &control(const char *name) {
        return hand::control<T>(window, QString::fromLatin1(name));
    }
    // Emits the signal directly, which a disabled button does not prevent, so callers ask
    // enabled() first where it matters.
    void press(const char *button) { emit control<TarskButton>(button).clicked(); }
    // The places on the sheet, which is the most that one Accept may store.
    int cells() {
        const auto &sheet = control<ui::DrawGrid>("grdCaptureMeasure");
        return sheet.rows() * sheet.cols();
    }

    Pers person;
    frmSPCData window;
    ui::Form caller{u"frmCaller"_s};
};

class RandomSamplesTest : public ProgramTest {
protected:
    RandomSamplesTest() {
        database().fillWithExamplePlant();
        database().run(u"DELETE FROM z9spcd;DELETE FROM z9spca;DELETE FROM z9meas;DELETE FROM z9prpg"_s);
        for (const QString &product : products) {
            database().run(
                u"INSERT INTO z9prpg (Id,PrPgType,Status) VALUES ('%1-ÑNE',1,1),('%1-TWO',2,1)"_s.arg(
                    product));
            // The stamp is put in where the quote and comma stand: ÑNE-D_1',3,9 ends as
            // ...ÑNE-D_1-20240101000000'),3,9. The codes are awkward on purpose: _ is a wildcard
            // in LIKE, and Ñ takes two bytes in UTF-8. With its limit of 0.02, D/.1 is exceeded
            // from the 51st typed value on, 51 * 0.0004 = 0.0204.
            for (const QString &measure :
                 {u"ÑNE-D_1',3,9"_s, u"ÑNE-D/.1',1,0.02"_s, u"TWO-A',2,9"_s, u"TWO-B',2,9"_s})
                database().run(u"INSERT INTO z9meas (Id,SizeSb,UCL,`Desc`,Res,Id_Mach,Every) VALUES "
                               "(CONCAT('%1-%2,'Ø \"x\"',0.0001,'IM03',30)"_s.arg(
                                   product, QString(measure).replace(u"',"_s, u"-20240101000000'),"_s)));
        }
        EXPECT_TRUE(openCompany());
        localform::setDecimalSymbol(u","_s);
        clockwork::freezeAt(clockwork::localNow().addSecs(2)); // the plant's last record is of this second
        Spcd::askWhy = {};
        for (const auto &[inspector, id] : {std::pair(&people[0], u"SHORVAT"_s), {&people[1], u"TWEBER"_s}}) {
            inspector->person.LoadById(id);
            inspector->person.Roles |= qint64(1) << Pers::SpcResponsible | qint64(1) << Pers::SeesMeasures;
            inspector->window.load();
        }
        search.load();
        // Counts changes down, and breaks the connection at the last one.
        database().run(u"CREATE TABLE fault (n INT) ENGINE=MyISAM;INSERT INTO fault VALUES (0)"_s);
        // The table is MyISAM so that the count is kept when the broken transaction is rolled
        // back; otherwise the repeated save would fail at the same place again. With n=2 the first
        // change leaves 1, the second reaches 0 and loses its connection, and the third leaves -1
        // and passes. Starting from 0 nothing breaks.
        for (const QString &change : changes)
            database().run(u"CREATE TRIGGER `%1` BEFORE %1 FOR EACH ROW BEGIN UPDATE fault SET n=n-1;"
                           "IF (SELECT n FROM fault)=0 THEN KILL CONNECTION_ID(); END IF; END"_s.arg(change));
    }
    ~RandomSamplesTest() override {
        localform::setDecimalSymbol({});
        // The triggers go before the table they write to.
        for (const QString &change : changes)
            database().run(u"DROP TRIGGER `%1`"_s.arg(change));
        database().run(u"DROP TABLE fault"_s);
    }
    static QString rows(const QString &query) { return database().run(query).trimmed(); }
    static int count(const QString &condition = u"1=1"_s) {
        return rows(u"SELECT COUNT(*) FROM z9spcd WHERE "_s + condition).toInt();
    }
    // Gives 0 to limit - 1; limit must be above 0, as it is divided by.
    int below(int limit) { return int(random() % unsigned(limit)); }
    QString nextValue() { return localform::fixedText(++typed * 0.0004, 4); } // each one is another

    // --- What people do

    void open(Inspector &one, const frmSPCData::Opening &opening) {
        one.caller.showModeless();
        EXPECT_TRUE(one.window.ShowIt(opening));
    }
    void choose(Inspector &one) {
        // The program comes first, and the list of measures is read as it stands after that
        // choice. Entry 0 is never taken: of three entries, 1 or 2 is chosen.
        for (const char *name : {"cmbProgram", "cmbMeasure"}) {
            auto &list = one.control<ui::ComboBox>(name);
            if (list.enabled() && list.listCount() > 1)
                list.setListIndex(1 + below(list.listCount() - 1));
        }
    }
    // Stops early when the field no longer takes a value, so most may be larger than the sheet.
    void type(Inspector &one, int most) {
        for (int i = 0; i < most && one.control("txtValue").enabled(); ++i) {
            one.control("txtValue").setText(nextValue());
            hand::key(one.control("txtValue"), Qt::Key_Return);
        }
    }
    // A save may be held up by a question for the issue, so it is answered and accepted again
    // until this person's rows increase, at most once for each cell. A connection broken on the
    // way must not lose the values: at least one has to arrive. What was really added goes into
    // stored.
    void accept(Inspector &one) {
        const int cells = one.cells();
        const QString own = u"Id_Author='%1'"_s.arg(one.person.Id);
        const int before = count(own);
        one.press("cmdAccept");
        for (int i = 0; i < cells && count(own) == before && one.control("txtIssueId").visible(); ++i) {
            one.window.entryTaken(SelectSPCIssue, u"wear"_s);
            one.press("cmdAccept");
        }
        const int added = count(own) - before; // some measures take fewer values than others
        EXPECT_TRUE(added > 0 && added <= cells) << added;
        stored += added;
    }
    // One that is pressed in the chart.
    void correct(Inspector &one) {
        // One of the six latest values; when fewer are stored the answer may be empty, which
        // splits into a single part and ends here.
        const QStringList sample =
            rows(u"SELECT Id2,SubGroup FROM z9spcd ORDER BY Id2 DESC LIMIT %1,1"_s.arg(below(6)))
                .split(u'\t');
        if (sample.size() < 2)
            return;
        open(one, {.alerts = u'-' + sample[0], .sample = sample[1], .returnTo = &one.caller});
        if (!one.control<TarskButton>("cmdAccept").enabled()) // a value was deleted: it needs another one
            return one.press("cmdCancel");
        hand::key(one.control<TarskButton>("cmdAccept"), Qt::Key_Down);
        const QString value = nextValue();
        one.control("txtValue").setText(value);
        one.press("cmdAccept");
        if (one.window.visible() && one.control("txtIssueId").visible()) {
            one.window.entryTaken(SelectSPCIssue, u"wear"_s);
            one.press("cmdAccept");
        }
        // The value is unique and so finds exactly the corrected row. It must have kept its sample
        // and now bear the name of whoever corrected it. stored stays as it is, since a correction
        // adds no row.
        EXPECT_EQ(rows(u"SELECT Id2,SubGroup,Id_Author FROM z9spcd WHERE Value="_s +
                       QString(value).replace(u',', u'.')),
                  (sample + QStringList(one.person.Id)).join(u'\t'));
    }
    void look(bool deletes) {
        // Id2 splits into machine, product, program, measure and stamp; an empty table gives one
        // part only.
        const QStringList key =
            rows(u"SELECT Id2 FROM z9spcd ORDER BY Id DESC LIMIT %1,1"_s.arg(below(9))).split(u'-');
        if (key.size() < 4)
            return;
        const QString now = VarnekUtiCommon::GetNowStamp();
        search.ShowIt({.machine = key[0],
                       .product = key[1],
                       .program = key[2],
                       .measure = key[3],
                       .from = VarnekUtiCommon::StampAfter(now, -86400),
                       .to = now,
                       .search = true});
        auto &list = hand::control<ui::FlexGrid>(search, u"mshSPCData"_s);
        QStringList shown;
        // Read from the bottom, because the list ends with the latest sample and figures() begins
        // with it. Rows without an average are not the last of their sample and are passed over.
        for (int row = list.rows() - 1; row > 0; --row) {
            if (!list.cellText(row, 7).isEmpty())
                shown << list.cellText(row, 7) + u' ' + list.cellText(row, 8);
        }
        EXPECT_EQ(shown, figures(key.first(4).join(u'-')).replaceInStrings(u"."_s, u","_s));
        if (deletes && list.rows() > 1) {
            hand::click(list, list.cellRect(1, 6).center());
            emit hand::control<TarskButton>(search, u"cmdDelete"_s).clicked();
            --stored;
        }
        emit hand::control<TarskButton>(search, u"cmdClose"_s).clicked();
    }

    // Gives back the number of the action for the trace. When the person's window is closed it is
    // opened first, whatever the action; number 0 opens it anew and then goes on to choose.
    int step() {
        Inspector &one = people[below(2)];
        SetCurrentPerson(one.person);
        const int kind = below(18);
        const QString now = VarnekUtiCommon::GetNowStamp();
        if (!one.window.visible() || kind == 0)
            open(one, {.machine = u"IM03"_s, .returnTo = &one.caller});
        if (kind < 4) {
            choose(one);
        } else if (kind < 9) {
            // Actions 4 and 5 type one to four values and may leave a sample unfinished; 6 to 8
            // type up to nine.
            type(one, kind < 6 ? 1 + below(4) : 9);
            if (one.control<TarskButton>("cmdAccept").enabled())
                accept(one);
        } else if (kind == 9) {
            // The first, second or third change from now on breaks the connection, in whichever
            // later step it comes.
            database().run(u"UPDATE fault SET n=%1"_s.arg(1 + below(3)));
        } else if (kind == 10) {
            // The machine gets another product while the windows may be open. The clock can stand
            // still between steps, so the same stamp may come twice, and REPLACE copes with that.
            database().run(
                u"UPDATE z9macs SET Id_Prod='%1',Id_ProdSince='%2' WHERE Id='IM03';"
                "REPLACE INTO z9tspr (Id,MachDate,Id_Prod,QT) VALUES ('R%2','IM03%2','%1',1)"_s.arg(
                    products[below(2)], now));
        } else if (kind == 11) {
            // Copies a measure under a new stamp with samples of one to four values:
            // HOUS150-TWO-A-20240101000000 keeps all but its last 14 characters. CHAR_LENGTH
            // counts characters, not bytes, which matters for Ñ. The seed for RAND comes from the
            // test's own generator.
            database().run(u"CREATE TEMPORARY TABLE next SELECT * FROM z9meas ORDER BY RAND(%1) LIMIT 1;"
                           "UPDATE next SET Id=CONCAT(LEFT(Id,CHAR_LENGTH(Id)-14),'%2'),SizeSb=%3;"
                           "REPLACE INTO z9meas SELECT * FROM next;DROP TABLE next"_s.arg(
                               QString::number(below(1000)), now, QString::number(1 + below(4))));
        } else if (kind < 14) {
            dueMeasures::renew(Mach::LoadWithStates());
        } else if (kind == 14) {
            one.press("cmdCancel");
        } else if (kind == 15) {
            correct(one);
        } else {
            look(kind == 17);
        }
        // Zero in at least a third of the steps, so that several actions fall on the same second;
        // otherwise up to 1000 * 2 * 899.
        clockwork::step(1000 * below(3) * below(900));
        return kind;
    }

    // --- What must hold

    // Average and range of each sample, the latest first, counted from its values.
    static QStringList figures(const QString &key) {
        // The key is Id2 without its last 15 characters, the hyphen and the stamp. A sample of one
        // value has no range of its own, so if the one before it is single too, their distance is
        // taken: 0.0012 after 0.0004 gives 0.00080. LEAD looks at the older sample because the
        // window runs backwards. LIMIT acts after it, so the twentieth can still see the
        // twenty-first.
        return rows(u"SELECT CONCAT(FORMAT(a,5),' ',FORMAT(IF(n=1 AND LEAD(n) OVER w=1,ABS(a-LEAD(a) OVER "
                    u"w),r),5)) "
                    "FROM (SELECT Id2,SubGroup,COUNT(*) n,AVG(Value) a,MAX(Value)-MIN(Value) r FROM z9spcd "
                    "WHERE "
                    "LEFT(Id2,CHAR_LENGTH(Id2)-15)='%1' GROUP BY Id2,SubGroup) s WINDOW w AS (ORDER BY Id2 "
                    "DESC,SubGroup DESC) ORDER BY Id2 DESC,SubGroup DESC LIMIT 20"_s.arg(key))
            .split(u'\n', Qt::SkipEmptyParts);
    }
    static void expectRightCharts() {
        for (const QString &key : rows(u"SELECT DISTINCT LEFT(Id2,CHAR_LENGTH(Id2)-15) FROM z9spcd"_s)
                                      .split(u'\n', Qt::SkipEmptyParts)) {
            const QStringList parts = key.split(u'-');
            MeasureSeries series{
                .machine = parts[0], .product = parts[1], .program = parts[2], .code = parts[3]};
            // Twenty samples, as many as figures() gives, or the two lists could not be equal.
            series.load({}, VarnekUtiCommon::GetNowStamp(), 20);
            QStringList shown;
            for (const Spcd::Sample &sample : series.samples)
                shown << u"%1 %2"_s.arg(sample.average, 0, 'f', 5).arg(sample.range, 0, 'f', 5);
            EXPECT_EQ(shown, figures(key)) << key.toStdString();
        }
    }

    const QStringList products{u"HOUS150"_s, u"HOUS100"_s};
    // Each text is both the event of a trigger and, in backquotes, its name.
    const QStringList changes{u"INSERT ON z9spcd"_s, u"UPDATE ON z9spca"_s};
    // The same seed gives the same draws again, which helps to repeat a failed run.
    std::mt19937 random{seedOr(0)};
    Inspector people[2];
    frmLocateSPC search;
    ShownMessages messages;
    int typed = 0;
    // The rows z9spcd has to hold: accept() adds to it and look() takes one off when it deletes.
    int stored = 0;
};

} // namespace

TEST_F(RandomSamplesTest, EachValueIsStoredOnceAndCountedRight) {
    QString done;
    // Ends at the first failure, as the counts would be wrong in every step after it.
    for (int i = 0; i < 80 && !HasFailure(); ++i) {
        done += QString::number(step()) + u' ';
        // A failure shows the numbers of all actions so far, the last being the one that led to
        // it.
        SCOPED_TRACE(done.toStdString());
        EXPECT_EQ(count(), stored);
        EXPECT_EQ(rows(u"SELECT Value FROM z9spcd GROUP BY Value HAVING COUNT(*)>1"_s), QString());
        expectRightCharts();
        // Each measure is asked for once, and no more when it was taken.
        EXPECT_EQ(
            rows(u"SELECT a.Id FROM z9spca a WHERE Done=0 GROUP BY Id_Prod,Id_Prog,Id_Meas HAVING "
                 "COUNT(*)>1 UNION SELECT a.Id FROM z9spca a JOIN z9spcd v ON Done=0 AND RIGHT(v.Id2,14)>="
                 "a.DateTime AND LEFT(v.Id2,CHAR_LENGTH(v.Id2)-15)=CONCAT_WS('-',Id_Proc,Id_Prod,Id_Prog,"
                 "Id_Meas)"_s),
            QString());
    }
    // Without any stored value the checks above would have passed on empty tables.
    EXPECT_GT(stored, 0);
}
