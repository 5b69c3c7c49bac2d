// Both lists. Rows know their records; cells only show them.
#include "app/gridColors.h"
#include "consumption/frmTimeCons.h"
#include "core/common/modCommon.h"
#include "core/common/unjustified.h"
#include "core/lang/VarnekLan.h"
#include "core/ui/RecordColumns.h"
#include "core/ui/gridBars.h"
#include "data/consumption/ConsIssueCode.h"
#include "data/recordTexts.h"

using namespace Qt::StringLiterals;
using modCommon::PresentColor;
using modCons::JudgedConsumption;

namespace {

template <typename Record>
QString linkOf(const Record &record) {
    return modMain::LikePattern(record.Link);
}
template <typename Record>
QString createdText(const Record &record) {
    return modMain::DateWithMidnight(record.Created);
}
template <typename Record>
QString modifiedText(const Record &record) {
    return modMain::DateWithMidnight(record.Modified);
}

QString rateText(const JudgedConsumption &entry) {
    constexpr int digits = 3; // of what is very little
    const float rate = entry.ConsRate;
    // An unknown rate leaves the cell empty, so that it is not taken for zero.
    if (!entry.isRateKnown)
        return {};
    // A rate below 0.001 either way is first rounded to three significant digits by way of text:
    // 0.000123456 becomes 0.000123. Larger ones go to the formatting as they are.
    return modCommon::FormatNumberText(std::abs(rate) < 0.001F ? QString::number(rate, 'g', digits).toFloat()
                                                               : rate);
}

// The whole window shows one type.
constexpr int linkColumn = 0;
// Positions in the list of entryColumns, counted from 0: the quantity is 5, Min 6, the rate 7, Max
// 8 and the targets 9 and 10. Whoever adds or moves a column there must change these too, or
// titles and colours land in the wrong place.
enum EntryColumn {
    DateColumn = 3,
    QuantityColumn = 5,
    MinColumn,
    RateColumn,
    MaxColumn,
    FirstTargetColumn,
    SecondTargetColumn
};
const RecordColumns<JudgedConsumption> &entryColumns() {
    // Makes the reader for one of the limits. The inner function holds the member pointer by
    // value, since it lives on in the static columns after this call has ended. A previous entry
    // shows no limits.
    const auto limit = [](float ConsLimits::*member) {
        return [member](const JudgedConsumption &entry) {
            return entry.IsPrevious ? QString() : VarnekUtiCommon::FieldToText(entry.limits.*member);
        };
    };
    static const RecordColumns<JudgedConsumption> columns{
        "grtCons2",
        {{"1AL", &linkOf<JudgedConsumption>},
         {"0AL", &JudgedConsumption::Id},
         {"0AL", &JudgedConsumption::MachDate},
         {"5AL", [](const JudgedConsumption &entry) { return modMain::DateWithMidnight(entry.GetDate()); }},
         {"0AL", &JudgedConsumption::Id_CoTy},
         {"5AR", [](const JudgedConsumption &entry) { return modCommon::FormatNumberText(entry.Cons); }},
         {"5AR", limit(&ConsLimits::Min)},
         {"5AR", &rateText},
         {"5AR", limit(&ConsLimits::Max)},
         {"5AR", limit(&ConsLimits::Targ1)},
         {"5AR", limit(&ConsLimits::Targ2)},
         {"5AL", &JudgedConsumption::Id_Pers},
         {"5AL", &JudgedConsumption::Id_Author},
         {"5AL", &createdText<JudgedConsumption>},
         {"3AL", &JudgedConsumption::Id_Mod},
         {"8AL", &modifiedText<JudgedConsumption>},
         {"0AL", [](const JudgedConsumption &) { return QString(); }}}};
    return columns;
}

// Positions in issueColumns, to be kept in step with it like those of the entries.
enum IssueColumn { CodeColumn = 4, DescriptionColumn = 5 };
QString descriptionOf(const tstc &issue) {
    // This code has no description in the list of codes, so a translated text stands in for it.
    return issue.Id_ComI == unjustified ? VarnekLan::TranslateText(u"PENDING"_s)
                                        : ModConsData::GetConsIssueCode(issue.Id_ComI).Desc;
}
const RecordColumns<tstc> &issueColumns() {
    static const RecordColumns<tstc> columns{
        "grtCIssues",
        {{"1AL", &linkOf<tstc>},
         {"0AL", &tstc::Id},
         {"0AL", &tstc::MachDate},
         {"0AL", &tstc::Id_CoTy},
         {"7AL", &tstc::Id_ComI},
         {"4AL", &descriptionOf},
         {"4AL",
          [](const tstc &issue) {
              return VarnekUtiCommon::StampToTimeText(VarnekUtiCommon::StampOf(issue.MachDate));
          }},
         {"4AL",
          [](const tstc &issue) {
              return issue.EndTime.isEmpty() ? QString() : VarnekUtiCommon::StampToTimeText(issue.EndTime);
          }},
         {"4AR",
          [](const tstc &issue) {
              const bool goesOn = issue.EndTime.isEmpty();
              // For an issue that goes on, the seconds up to now are counted when the cell is
              // filled: from 06:00:00 to 06:05:30 gives 330. The cell does not count on by itself;
              // the next reload brings it up to date. An ended issue shows its stored Secs.
              return QString::number(
                  goesOn ? VarnekUtiCommon::SecondsBetween(VarnekUtiCommon::StampOf(issue.MachDate),
                                                           VarnekUtiCommon::GetNowStamp())
                         : issue.Secs);
          }},
         {"5AL", &tstc::Id_Author},
         {"8AL", &createdText<tstc>},
         {"5AL", &tstc::Id_Mod},
         {"8AL", &modifiedText<tstc>},
         {"0AL", &tstc::Notified},
         {"0AL", [](const tstc &) { return QString(); }}}};
    return columns;
}

template <typename Record>
int rowOf(const QList<Record> &records, const QString &id) {
    // Row 0 holds the titles, so the record at index 2 stands in row 3, and 0 means that there is
    // none. An empty id gives 0 even if a record without an id is in the list.
    const auto found = std::ranges::find(records, id, &Record::Id);
    return found == records.end() || id.isEmpty() ? 0 : int(found - records.begin()) + 1;
}

// They may have told of changes.
void resetTitles(ui::FlexGrid *grid) {
    for (int column = 0; column < grid->cols(); ++column)
        grid->setCellColors(0, column, -1, -1);
}

void select(ui::FlexGrid *grid, int row) {
    grid->setRow(row);
    // Row 0 means that nothing is chosen, and then the list is not scrolled.
    if (row > 0)
        grid->ensureRowVisible(row);
}

} // namespace

// --- Reading

void frmTimeCons::setUpLists() {
    entryColumns().setUp(mshCons);
    issueColumns().setUp(mshCIssues);
}

void frmTimeCons::emptyList() {
    RecordingWindow::emptyList();
    // The records go together with the rows, because a press on a row looks its record up by
    // position in these lists. What was chosen goes too.
    m_entries.clear();
    m_issues.clear();
    m_entry.clear();
    m_issue.clear();
}

// What is chosen stays so, as long as it is there.
void frmTimeCons::reload() {
    const ui::WaitCursor wait(this);
    if (m_type.Id.isEmpty()) // the server may have been away
        fillTypes(m_chosenType);
    try {
        // Both queries run before either list is touched. If one fails, the two lists on the
        // screen still belong to the same reading, and BolRefreshPending stays as it was.
        const modCons::ConsAndLimits found = modCons::LoadConsAndLimits({.machine = StrId_Process,
                                                                         .type = m_type.Id,
                                                                         .from = StrDateTime,
                                                                         .to = StrDateTimeLimit,
                                                                         .person = chosenPerson(),
                                                                         .withHistory = true});
        const QList<tstc> issues = tstc::LoadByPeriod(StrId_Process, StrDateTime, StrDateTimeLimit,
                                                      u" AND Id_CoTy="_s + sqlText(m_type.Id));
        BolRefreshPending = false;
        showEntries(found);
        showIssues(issues);
    } catch (const RunTimeError &) {
        mayShow({}); // tells it, and marks the lists as old
        return;
    }
    // Only now, with the new records in place, can the choice be looked up again. Showing the
    // lists has set both grids to row 0; a record that is gone stays unmarked, since rowOf gives 0
    // for it.
    m_entry.follow(m_entries);
    m_issue.follow(m_issues);
    select(mshCons, rowOf(m_entries, m_entry.id()));
    select(mshCIssues, rowOf(m_issues, m_issue.id()));
}

void frmTimeCons::showEntries(const modCons::ConsAndLimits &found) {
    const ui::RedrawOff quiet(*mshCons);
    m_entries = found.records;
    VarnekUti::LeaveLast(m_entries, mshCons);
    // Sets the titles anew at each reading. The loop below adds perUnit() to what stands in them,
    // so without this the addition would pile up with each reload.
    entryColumns().setUp(mshCons);
    resetTitles(mshCons);
    // Without a unit both titles stay as set up. With "kg" the quantity is headed "kg", and the
    // rate "kg" followed by perUnit().
    if (!found.unit.isEmpty()) {
        mshCons->setCellText(0, QuantityColumn, found.unit);
        mshCons->setCellText(0, RateColumn, found.unit + found.perUnit());
    }
    for (const int column : {MinColumn, MaxColumn, FirstTargetColumn, SecondTargetColumn})
        mshCons->setCellText(0, column, mshCons->cellText(0, column) + found.perUnit());
    entryColumns().show(m_entries, mshCons);
    // One colour for each record, in the order of the rows.
    QList<int> colors;
    for (const JudgedConsumption &entry : std::as_const(m_entries))
        colors << PresentColor(modCons::ConsColorRole(entry));
    modMain::ColourJudgedRows(mshCons, DateColumn, linkColumn, colors);
    VarnekUti::AutoFitGridColumns(mshCons, {linkColumn}, 0);
    // Nothing is marked yet; reload marks the chosen row afterwards.
    mshCons->setRow(0);
    // With one row there are only the titles, and nothing to scroll to.
    if (mshCons->rows() > 1)
        mshCons->setTopRow(mshCons->rows() - 1); // the newest
}

void frmTimeCons::showIssues(const QList<tstc> &issues) {
    const ui::RedrawOff quiet(*mshCIssues);
    m_issues = issues;
    VarnekUti::LeaveLast(m_issues, mshCIssues);
    resetTitles(mshCIssues);
    issueColumns().show(m_issues, mshCIssues);
    QList<int> colors;
    bool isAnyOpen = false;
    for (const tstc &issue : issues) {
        const bool isOpen = issue.Id_ComI == unjustified;
        isAnyOpen |= issue.isPending();
        colors << PresentColor(
            isOpen ? int(modCommon::RED)
                   : ModConsData::ConsIssueColorRole(ModConsData::GetConsIssueType(issue.Id_ComI)));
    }
    modMain::ColourJudgedRows(mshCIssues, DescriptionColumn, linkColumn, colors);
    // Begins at 1 because of the titles: row 3 shows m_issues[2]. Issues without a cause get red
    // in the code and the description as well.
    for (int row = 1; row <= m_issues.size(); ++row) {
        for (const int column : {CodeColumn, DescriptionColumn}) {
            if (m_issues[row - 1].Id_ComI == unjustified)
                mshCIssues->setCellColors(row, column, -1, PresentColor(modCommon::RED));
        }
    }
    VarnekUti::AutoFitGridColumns(mshCIssues, {linkColumn}, 0);
    mshCIssues->setRow(0);
    if (mshCIssues->rows() > 1)
        mshCIssues->setTopRow(mshCIssues->rows() - 1);
    // The button calls for attention as long as isPending() holds for some issue that was read,
    // even if nothing is chosen.
    cmdJustIssue->setBackColor(PresentColor(isAnyOpen ? modCommon::RED : modCommon::BUTTON));
}

// --- Choosing

bool frmTimeCons::selectRecord(const QString &id) {
    // Looks among the entries only; an id that is not there leaves the choice as it is.
    const int row = rowOf(m_entries, id);
    if (row == 0)
        return false;
    select(mshCons, row);
    // Setting the row marks it in the grid; this call is what puts the record into m_entry.
    rowPressed(row, 0, 0);
    return true;
}

void frmTimeCons::selectFirstOpenIssue() {
    const auto open = std::ranges::find_if(m_issues, &tstc::isPending);
    if (open == m_issues.end())
        return;
    // Turns the index into a row, past the titles. reasonPressed then takes the record as if the
    // person had pressed that row.
    select(mshCIssues, int(open - m_issues.begin()) + 1);
    reasonPressed(mshCIssues->row());
    m_issue.release();
}

void frmTimeCons::rowPressed(int row, int, int) {
    VarnekUti::KeepGridRowInView(mshCons);
    // The row must be 1 or more, as row - 1 is the index; selectRecord makes sure of that before
    // it calls. Rows below the last record are ignored.
    if (row <= m_entries.size())
        m_entry.choose(m_entries[row - 1]);
}

void frmTimeCons::reasonPressed(int row) {
    VarnekUti::KeepGridRowInView(mshCIssues);
    // The same holds here: a row from 1 up, and none beyond the records is taken.
    if (row <= m_issues.size())
        m_issue.choose(m_issues[row - 1]);
}
