/*
 * Gives tests of the time sheet a frozen noon and a machine, IM03, whose states are just those
 * that a test puts in. The constructor sets the clock before it writes the states and loads the
 * sheet, so that all of it works with one moment. Tests then act through the named controls and
 * read the result from the database with periods(), which writes a state the way add() takes it.
 */
#pragma once
#include "core/system/OptionState.h"
#include "production/frmTimeSheet.h"
#include "tests/production/ProductionTest.h"

using namespace Qt::StringLiterals;

// A machine on 6 May 2024, a Monday, at noon; its shift began at six.
class TimeSheetTest : public ProductionTest {
protected:
    TimeSheetTest() {
        passTo(QTime(12, 0));
        program().link.lastOpened = Regional::SafeNow();
        // Earlier states of the machine go first, since periods() reads whatever IM03 has and
        // would list them too.
        database().run(u"DELETE FROM z9tstu WHERE MachDate LIKE 'IM03%'"_s);
        add({u"0530 PRO 0700"_s, u"0700 FAI 0720"_s, u"0720 PRO -"_s});
        sheet.load();
    }
    static void passTo(const QTime &time) {
        const QDateTime now(QDate(2024, 5, 6), time, Qt::UTC);
        clockwork::freezeAt(now);
        Regional::SetNow(now); // the program may have corrected its clock by a second
    }
    static QString stamp(const QString &time) { return u"20240506"_s + time + u"00"_s; }
    void add(const QStringList &periods) {
        for (const QString &period : periods) {
            const QStringList f = period.split(u' ');
            // A dash leaves the end empty and the seconds at 0, which makes an open state; 0530 to
            // 0700 gives 5400 seconds.
            const QString end = f[2] == u"-" ? QString() : stamp(f[2]);
            database().run(u"INSERT INTO z9tstu (Id,MachDate,Id_TU,EndTime,Secs,Id_Author) VALUES "
                           "('P%1','IM03%2','%3','%4',%5,'CENTRAL')"_s.arg(++m_periods)
                               .arg(stamp(f[0]), f[1], end)
                               .arg(end.isEmpty() ? 0 : VarnekUtiCommon::SecondsBetween(stamp(f[0]), end)));
        }
    }
    // "0530 PRO 0700, ...": in the order of their starts.
    static QString periods() {
        return rows(u"SELECT CONCAT_WS(' ',SUBSTR(RIGHT(MachDate,6),1,4),Id_TU,IF(EndTime='','-',"
                    "SUBSTR(RIGHT(EndTime,6),1,4))) FROM z9tstu WHERE MachDate LIKE 'IM03%' "
                    "ORDER BY MachDate,Id"_s)
            .replace(u'\n', u", "_s);
    }
    template <typename T = TarskButton>
    T &control(const QString &name) const {
        return hand::control<T>(sheet, name);
    }
    void press(const QString &name) const { emit control(name).clicked(); }
    QString text(const QString &name) const { return control<ui::TextBox>(name).text(); }
    void enter(const QString &name, const QString &text) const {
        control<ui::TextBox>(name).setText(text);
        emit control<ui::TextBox>(name).lostFocus();
    }
    ui::FlexGrid &grid() const { return control<ui::FlexGrid>(u"mshTimeUsages"_s); }

    // Two touches: the group, and the state in it.
    static void chooseState(const QString &group, const QString &state) {
        // choose() is given the text in Desc_sk and not the code, and the group has to come before
        // its state.
        for (const QString &id : {group, state})
            choose(rows(u"SELECT Desc_sk FROM z9tius WHERE Id='%1'"_s.arg(id)));
    }
    static QString texts(const QString &key) { return VarnekLan::GetMessageText(key); }

    frmTimeSheet sheet;

private:
    int m_periods = 0;
};
