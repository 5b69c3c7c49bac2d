// Somebody answers the inspections of a machine at random, and somebody else at another terminal, while the
// central station begins new ones, their definitions change and connections break.
#include "data/fields/FieldSet.h"
#include "inspections/frmAutoCont.h"
#include "platform/clock.h"
#include "platform/regional.h"
#include "station/DueInspections.h"
#include "tests/production/ProductionTest.h"
#include "tests/support/seed.h"

#include <random>

using namespace Qt::StringLiterals;

namespace {

// Two rules are checked after the random steps: work in the window may alter only the inspection
// chosen beforehand, and a stored value must belong to the inspection it was typed for.
class RandomInspectionsTest : public ProductionTest {
protected:
    // The triggers come last, once the definitions are stored and the window is loaded. The
    // counter starts at 0, so the first change takes it to -1 and nothing breaks until a step sets
    // it above zero.
    RandomInspectionsTest() {
        rows(u"DELETE FROM z9ctrl;DELETE FROM z9ctfi;DELETE FROM z9caut;DELETE FROM z9cauf"_s);
        clockwork::freezeAt(clockwork::localNow());
        rows(u"INSERT INTO z9caut (Id,Active,EvM,AToler,LastUpdate) VALUES ('IM03-SIZE',1,30,100,'%1'),"
             "('IM03-LOOK',1,20,100,'%1'),('IM03-TWO',1,45,100,'%1');"
             "INSERT INTO z9cauf (Id,Id2,`Order`,Var,`Desc`,Mandat,IO,MaxLength) VALUES "
             "('S1','IM03-SIZE',1,'S1','S1',2,4,4),('T1','IM03-TWO',1,'T1','T1',0,4,4),"
             "('T2','IM03-TWO',2,'T2','T2',0,4,4)"_s.arg(VarnekUtiCommon::GetNowStamp()));
        window.load();
        // Counts changes down, and breaks the connection at the last one.
        rows(u"CREATE TABLE fault (n INT) ENGINE=MyISAM;INSERT INTO fault VALUES (0)"_s);
        // With n=2 the first changed row leaves 1 and the second reaches 0 and kills its own
        // connection. MyISAM keeps the count when the broken change is rolled back; otherwise n
        // would return to 1 and every retry would be killed too.
        for (const QString &change : changes)
            rows(u"CREATE TRIGGER `%1` BEFORE %1 FOR EACH ROW BEGIN UPDATE fault SET n=n-1;"
                 "IF (SELECT n FROM fault)=0 THEN KILL CONNECTION_ID(); END IF; END"_s.arg(change));
    }
    ~RandomInspectionsTest() override {
        for (const QString &change : changes)
            rows(u"DROP TRIGGER `%1`"_s.arg(change));
        rows(u"DROP TABLE fault"_s);
    }
    // Gives 0 to limit-1; limit must be above zero, since it is the divisor.
    int below(int limit) { return int(random() % unsigned(limit)); }
    template <typename T = TarskButton>
    T &control(const char *name, int index = -1) const {
        return hand::control<T>(window, QString::fromLatin1(name), index);
    }
    // The chosen inspection; its order number is its id.
    QString chosen() const {
        const auto &grid = control<ui::FlexGrid>("mshAuto");
        return grid.row() > 0 && grid.row() < grid.rows() ? grid.cellText(grid.row(), 16) : QString();
    }
    // The first column becomes the key and the rest of the line the value. A repeated key would
    // overwrite the earlier row, so queries must return each key once.
    static QMap<QString, QString> read(const QString &query) {
        QMap<QString, QString> found;
        for (const QString &row : rows(query).split(u'\n', Qt::SkipEmptyParts))
            found.insert(row.section(u'\t', 0, 0), row.section(u'\t', 1));
        return found;
    }
    static QMap<QString, QString> answers() {
        return read(u"SELECT Id,CONCAT_WS(' ',Status,Id_Perf,Approvs,MachDate) FROM z9ctrl"_s);
    }

    // --- What happens

    void beginDue() {
        clockwork::step(1000 * below(1800));
        // A running countdown can break the connection in here. The check below still covers
        // whatever rows were stored.
        try {
            due.begin(Mach::LoadWithStates());
        } catch (const RunTimeError &) { // the next minute
        }
        // PN differing from Id marks rows not yet checked. A task begun twice for the same
        // MachDate gives the same text again and fails.
        for (const QString &round : rows(u"SELECT CONCAT(Id_Task,MachDate) FROM z9ctrl WHERE PN<>Id"_s)
                                        .split(u'\n', Qt::SkipEmptyParts)) {
            EXPECT_FALSE(begun.contains(round)) << round.toStdString();
            begun << round;
        }
        // The counter must be cleared first, because marking the rows as checked fires the update
        // trigger and could kill this connection.
        rows(u"UPDATE fault SET n=0;UPDATE z9ctrl SET PN=Id"_s);
    }
    void answerElsewhere() {
        const modFields::KeepFieldSet kept;
        modFields::fieldsState() = {};
        const QList<Ctrl> latest =
            record::load<Ctrl>({.table = u"Ctrl"_s, .orderBy = u"MachDate DESC"_s, .limit = 6});
        if (latest.isEmpty())
            return;
        Ctrl control = latest[below(int(latest.size()))];
        const quint8 status = quint8(below(4));
        // Yes is expected even while a countdown is running.
        EXPECT_EQ(control.Store([&](Ctrl &present) {
            present.Answer(status, VarnekUtiCommon::GetNowStamp(), u"JKELLER"_s);
        }),
                  Ctrl::Stored::Yes);
    }
    // Takes 0 to 13; a hidden window is shown again whatever the kind.
    void work(int kind) {
        if (!window.visible() || kind == 0) {
            VarnecPDB::PdbSetValue(u"Opti"_s, u"AutocontrolInForm"_s, QString::number(below(2)));
            EXPECT_TRUE(window.ShowIt({.machine = u"IM03"_s}));
        } else if (kind < 4) {
            int key = kind == 1 ? ui::KeyUp : ui::KeyDown;
            emit window.keyPressed(key, 0);
        } else if (kind < 7) {
            auto &value = control<ui::TextBox>("txtF");
            if (!value.visible() || value.locked())
                return;
            // Each text is new (0.0004, 0.0008, 0.0012), so a stored value identifies the one
            // entry it came from.
            const QString text = localform::fixedText(++typed * 0.0004, 4);
            // Noted before the text is set, while the choice is still the one being typed for.
            typedFor.insert(text, chosen());
            value.setText(text);
            // Kind 4 leaves the entry without a lost focus, so a later step meets it unfinished.
            if (kind > 4)
                emit value.lostFocus();
        } else if (kind < 10) {
            const char *buttons[] = {"cmdRight", "cmdApprove", "cmdSearch"};
            emit control(buttons[kind - 7]).clicked();
        } else {
            auto &box = control<AnswerBox>("chkStatus", 1 + below(3));
            box.setValue(box.isTicked() ? ui::CheckClear : ui::CheckTicked);
        }
    }

    // Each text serves as both the trigger's name and its event, which lets the destructor drop it
    // by the same text.
    const QStringList changes{u"UPDATE ON z9ctrl"_s, u"INSERT ON z9ctrl"_s, u"INSERT ON z9ctfi"_s};
    std::mt19937 random{seedOr(0)};
    frmAutoCont window;
    DueInspections due;
    QSet<QString> begun;
    QHash<QString, QString> typedFor; // inspections, by value
    int typed = 0;
};

} // namespace

TEST_F(RandomInspectionsTest, AnswersAndResultsStayWithTheirInspection) {
    QString done;
    // Stops at the first failure, so the last number in the trace is the step that failed.
    for (int i = 0; i < 200 && !HasFailure(); ++i) {
        const int kind = below(22);
        done += QString::number(kind) + u' ';
        SCOPED_TRACE(done.toStdString());
        const QMap<QString, QString> before = answers();
        // Read before the step, which may itself move the choice. When empty, no inspection may
        // change.
        const QString present = chosen();
        if (kind < 14) {
            willType(QStringList(3)); // when it was done: now
            work(kind);
            watch.stop();
            const QMap<QString, QString> after = answers();
            EXPECT_EQ(after.keys(), before.keys());
            for (auto row = after.begin(); row != after.end(); ++row)
                EXPECT_TRUE(row.key() == present || *row == before.value(row.key()))
                    << row.key().toStdString();
        } else if (kind < 17) {
            beginDue();
        } else if (kind < 20) {
            answerElsewhere();
        } else if (kind == 20) {
            rows(u"UPDATE fault SET n=%1"_s.arg(1 + below(3)));
        } else {
            rows(u"UPDATE z9caut SET Active=1-Active,LastUpdate='%1' ORDER BY RAND(%2) LIMIT 1"_s
                     .arg(VarnekUtiCommon::GetNowStamp())
                     .arg(below(999)));
        }
        // A value stored under two inspections comes back as two joined ids and matches neither. A
        // typed value that was never stored is not a failure.
        const auto results = read(u"SELECT Val,GROUP_CONCAT(Id2) FROM z9ctfi WHERE Val<>'' GROUP BY Val"_s);
        for (auto result = results.begin(); result != results.end(); ++result)
            EXPECT_EQ(*result, typedFor.value(result.key())) << result.key().toStdString();
    }
    // Guards against a run that passes because hardly any inspections were begun.
    EXPECT_GT(begun.size(), 3);
}
