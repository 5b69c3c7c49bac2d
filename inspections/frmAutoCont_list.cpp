// What the window lists: its opening, the filters, the rows and which of them are marked.
#include "app/choices.h"
#include "app/gridColors.h"
#include "app/periodEntries.h"
#include "app/recordLinks.h"
#include "core/common/Regional.h"
#include "core/common/modCommon.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/RecordColumns.h"
#include "core/ui/checkedRows.h"
#include "core/ui/colors.h"
#include "core/ui/formSize.h"
#include "core/ui/gridBars.h"
#include "core/ui/lists.h"
#include "core/ui/typedValues.h"
#include "data/machine/Devi.h"
#include "data/machine/Mach.h"
#include "data/people/Pers.h"
#include "data/people/Team.h"
#include "data/people/rights.h"
#include "data/quality/Cauf.h"
#include "data/recordChanges.h"
#include "inspections/frmAutoCont.h"
#include "platform/regional.h"
#include "platform/ui/secondPress.h"

using namespace Qt::StringLiterals;

namespace {

QString stateText(int state) {
    return VarnekLan::TranslateText(u"AutoContSt_"_s + QString::number(state));
}

QString shortText(const QString &stamp) {
    return stamp.isEmpty() ? QString() : modCommon::DateToShortText(VarnekUtiCommon::StampToDate(stamp));
}

// Most tasks are answered on the day on which they are due.
QString timeOfWork(const ListedTask &row, const QString &stamp) {
    return !stamp.isEmpty() && stamp.left(8) == row.due().left(8)
               ? localform::shortTime(VarnekUtiCommon::StampToDate(stamp))
               : shortText(stamp);
}

// The last three tell the colours.
const RecordColumns<ListedTask> &columns() {
    static const RecordColumns<ListedTask> columns{
        "grtAuto",
        {{"1AC", [](const ListedTask &row) { return row.control.Link.isEmpty() ? QString() : u"*"_s; }},
         {"3AL", [](const ListedTask &row) { return row.task->typeText(); }},
         {"1AC", [](const ListedTask &row) { return row.task->Prior == 1 ? u"X"_s : QString(); }},
         {"12AL", [](const ListedTask &row) { return shortText(row.due()); }},
         {"3AL", [](const ListedTask &row) { return row.task->Id_Team; }},
         {"12AL", [](const ListedTask &row) { return row.task->Id; }},
         {"25AL", [](const ListedTask &row) { return row.task->DescByLang(program().person.Lang); }},
         {"12AL", [](const ListedTask &row) { return timeOfWork(row, row.control.Started); }},
         {"12AL", [](const ListedTask &row) { return timeOfWork(row, row.control.Ended); }},
         {"8AL", [](const ListedTask &row) { return row.control.Id_Perf; }},
         {"24AL", [](const ListedTask &row) { return row.control.Approvs; }},
         {"8AL", [](const ListedTask &row) { return stateText(row.control.Status); }},
         {"12AL", [](const ListedTask &row) { return row.control.Id_Author; }},
         {"8AL", [](const ListedTask &row) { return shortText(row.control.Created); }},
         {"12AL", [](const ListedTask &row) { return row.control.Id_Mod; }},
         {"12AL", [](const ListedTask &row) { return shortText(row.control.Modified); }},
         {"8AL", [](const ListedTask &row) { return row.control.PN; }},
         {"0AL", [](const ListedTask &row) { return QString::number(row.control.Status); }},
         {"0AL",
          [](const ListedTask &row) { return QString::number(modCommon::PresentColor(row.colorRole)); }},
         {"0AL", [](const ListedTask &) { return u"0"_s; }}}};
    return columns;
}

void fill(ui::ComboBox *list, const QStringList &texts) {
    list->clear();
    list->addItem(VarnekLan::TranslateText(u"All"_s));
    list->addItems(texts);
    list->setListIndex(0);
}

// The entry for all has no code.
QString chosenCode(const ui::ComboBox *list) {
    return list->listIndex() > 0 ? list->text().section(u'-', 0, 0) : QString();
}

} // namespace

// --- Opening

bool frmAutoCont::ShowIt(const Screens::InspectionsRequest &request, QualityTasks quality) {
    const ui::WaitCursor wait(this);
    if (!open(request, quality, {}))
        return false;
    openFrom(request.returnTo);
    search();
    return true;
}

bool frmAutoCont::ShowIn(const QString &id, ui::Form *returnTo) {
    const ui::WaitCursor wait(this);
    const QString machDate = Ctrl::LoadMachDate(id);
    if (!machDate.isEmpty()) {
        if (!open({.machine = VarnekUtiCommon::WithoutStamp(machDate)}, AllTasks,
                  VarnekUtiCommon::StampOf(machDate)))
            return false;
        search();
        if (const int row = rowOf(id); row > 0) {
            SelectTaskRow(row);
            openFrom(returnTo);
            return true;
        }
    }
    modMain::TellLinkNotFound();
    return false;
}

// Of a linked task the days around it are listed, in whatever state.
bool frmAutoCont::open(const Screens::InspectionsRequest &request, QualityTasks quality,
                       const QString &linked) {
    if (!CurrentPerson().HasRole(Pers::Inspects)) {
        VarnekLan::ShowMessage(u"NeedRole"_s);
        return false;
    }
    if (visible())
        keepTypedValue();
    setCaption(modGUI_Uti::WindowCaption(VarnekLan::TranslateText(u"cmdAutocontrol"_s)));
    m_quality = quality;
    m_userTeams = modMain::GetTeamIdsOf(program().person.Id);
    m_pictures.clear();
    m_fields.BindFieldsPanel();
    columns().setUp(mshAuto);
    VarnekUti::SetupGridHeaderRow(mshChkAuto, u"0AL,4AC,4AC,4AC"_s,
                                  VarnekLan::TranslateText(u"grtChkAuto"_s));
    fillFilters(request);
    fillDays(linked);
    cmbStatus->setListIndex(linked.isEmpty() ? 1 : 0);
    emptyList();

    const int stored = int(QStringList{u"0"_s, u"1"_s}.indexOf(
        VarnecPDB::PdbGetValue(u"Opti"_s, u"AutocontrolInForm"_s, u"0"_s)));
    changeView(stored < 0 ? SingleView : View(stored));
    return true;
}

void frmAutoCont::fillFilters(const Screens::InspectionsRequest &request) {
    fill(cmbMach, Mach::LoadFiltered({}, {.addDescription = true, .ignoreLineAndLoadAll = true}));
    if (!request.machine.isEmpty())
        VarnekUti::SelectListItem(request.machine + u'-', cmbMach, false);

    QStringList teams;
    for (const Team &team : record::load<Team>({.table = u"Team"_s}))
        teams << team.Id + u'-' + team.Desc;
    fill(cmbId_Team, teams);
    const bool isInOneTeam = !m_userTeams.isEmpty() && !m_userTeams.contains(u',');
    if (request.ofOwnTeam && isInOneTeam && CurrentDevice().PreselectTeam != 0)
        VarnekUti::SelectListItem(m_userTeams + u'-', cmbId_Team, false);

    fill(cmbStatus, VarnekUti::textsOfCodes(&stateText));
    constexpr bool onlyActive = true;
    fill(cmbResp, CurrentPerson().LoadId_NameAndLastName(onlyActive));
    fill(cmbFields, Cauf::GetFields());
    modGUI_Uti::FillAutoCtrlPeriodList(cmbPeriod, true);
    cmbPeriod->setListIndex(0);
    modGUI_Uti::FillTaskTypeList(cmbTType, m_quality != WithoutQuality);
    cmbTType->addItem(VarnekLan::TranslateText(u"All"_s), 0);
    cmbTType->setListIndex(m_quality == OnlyQuality ? Caut::Quality + 1 : 0);
    cmbTType->setEnabled(m_quality != OnlyQuality);
    chkNotApproved->setValue(ui::CheckClear);
    txtSearch->setText({});
}

void frmAutoCont::fillDays(const QString &linkedStamp) {
    constexpr int daysAhead = 30;
    const bool isLinked = !linkedStamp.isEmpty();
    const QDateTime middle = isLinked ? VarnekUtiCommon::StampToDate(linkedStamp) : Regional::SafeNow();
    const QDateTime first = middle.addDays(isLinked ? -1 : -program().options->RealTimeDays);
    const QDateTime earliest(QDate(2000, 1, 1), QTime(0, 0), Qt::UTC);
    txtStart->setText(localform::shortDate(std::max(first, earliest)));
    txtEnd->setText(localform::shortDate(middle.addDays(isLinked ? 1 : daysAhead)));
}

// --- The list

bool frmAutoCont::tellWrongFilters() {
    const auto dayOf = [](const ui::TextBox *entry) {
        return VarnekUtiCommon::ParseDateText(entry->text(), true);
    };
    for (ui::TextBox *entry : {txtStart, txtEnd}) {
        if (entry->text().isEmpty())
            continue;
        if (!VarnekUtiCommon::IsValidValue(entry->text(), VarnekUtiCommon::DateValue)) {
            modGUI_Uti::SafeSetFocus(entry);
            modMain::GetValueTypeText(VarnekUtiCommon::DateValue);
            return true;
        }
        entry->setText(localform::shortDate(dayOf(entry)));
    }
    if (!txtStart->text().isEmpty() && !txtEnd->text().isEmpty() && dayOf(txtStart) > dayOf(txtEnd)) {
        modGUI_Uti::SafeSetFocus(txtStart);
        VarnekLan::ShowMessage(u"DatesGreater"_s);
        return true;
    }
    txtSearch->setText(txtSearch->text().toUpper());
    return false;
}

void frmAutoCont::search() {
    if (tellWrongFilters() || !takeTypedValue())
        return;
    emptyList();
    m_pictures.retryMissing();
    loadTasks();
    const auto first =
        std::ranges::find_if(m_tasks, [](const ListedTask &task) { return !task.isOld && !task.isClosed(); });
    if (m_tasks.isEmpty())
        ClearAllCards(); // which say now that there are none
    else
        SelectTaskRow(first == m_tasks.end() ? 1 : int(first - m_tasks.begin()) + 1);
    fitRows(); // signs stand before the names now
}

void frmAutoCont::showAgain(QString control) {
    const int field = m_fields.shownField();
    m_fields.ClearFieldsModified();
    m_hasTyped = false;
    search();
    if (const int row = rowOf(control); row > 0) {
        SelectTaskRow(row);
        if (m_view != ListView && m_fields.IsFieldsPanelVisible() && !listed(row).control.IsAnswered())
            m_fields.EnterField(field);
    }
    ui::tellContentReplaced();
}

// The rest stays as it was read, also the marks: somebody may be asked about them now.
void frmAutoCont::readLinks() {
    QStringList linked;
    for (const ListedTask &task : std::as_const(m_tasks)) {
        if (!task.control.Link.isEmpty())
            linked << task.control.Id;
    }
    if (linked.isEmpty())
        return;
    for (const QString &table : {u"Ctrl"_s, u"Ctrl_h"_s}) {
        for (const Ctrl &now : record::load<Ctrl>(
                 {.table = table, .fields = u"Id,Link"_s, .where = u"Id IN (%1)"_s.arg(sqlTextList(linked))}))
            showLink(now.Id, now.Link);
    }
    PaintGrids();
}

void frmAutoCont::showLink(const QString &control, const QString &link) {
    if (const int row = rowOf(control); row > 0) {
        listed(row).control.Link = link;
        showRow(row);
    }
}

// Time has gone on since the list was read.
void frmAutoCont::updateUrgency(int row) {
    ListedTask &task = listed(row);
    const int role = TaskUrgency(m_userTeams).roleOf(task.control, *task.task);
    if (std::exchange(task.colorRole, role) != role)
        showRow(row);
}

// The values and the answer.
bool frmAutoCont::mayEnter(const ListedTask &task) {
    return !task.isOld && (CurrentPerson().HasRole(Pers::ApprovesInspections) || !task.isClosed());
}

void frmAutoCont::emptyList() {
    m_tasks.clear();
    m_justAnswered.clear();
    m_waiting.clear();
    // Else a tick would also answer the task that the list chooses by itself.
    chkMultiselect->setValue(ui::CheckClear);
    mshAuto->clear();
    mshAuto->setEmptyText(VarnekLan::TranslateText(u"PressSearch"_s));
    mshChkAuto->clear();
    showNoTask();
}

void frmAutoCont::showNoTask() {
    for (TarskButton *button : {cmdStart, cmdDelete, cmdRep})
        button->setEnabled(false);
    m_fieldsOf.clear();
    m_hasTyped = false;
    m_fields.ResetFieldSet();
    m_fields.ClearFieldsPanel();
    m_fields.ShowFieldsPanel(false);
    ShowTaskDetails(false);
    ClearAllCards();
}

void frmAutoCont::loadTasks() {
    TasksRequest request{.machine = chosenMachine(),
                         .userTeams = m_userTeams,
                         .team = chosenCode(cmbId_Team),
                         .search = txtSearch->text(),
                         .field = cmbFields->listIndex() > 0 ? cmbFields->text() : QString(),
                         .status = cmbStatus->listIndex() - 1,
                         .type = cmbTType->listIndex() - 1,
                         .period = cmbPeriod->listIndex(),
                         .responsible = chosenCode(cmbResp),
                         .notApproved = chkNotApproved->isTicked(),
                         .language = program().person.Lang,
                         .withQuality = m_quality != WithoutQuality};
    modMain::SetPeriodDayBounds(false, {txtStart, txtEnd}, request.from, request.to);
    try {
        m_tasks = LoadTasks(request);
        mshAuto->setEmptyText(VarnekLan::TranslateText(u"NoInspections"_s));
    } catch (const RunTimeError &) {
        VarnekUti::TellUnanswered({});
    }
    m_scheme = CurrentDevice().Theme;
    columns().show(m_tasks, mshAuto);
    m_tasks.resize(std::max(0, mshAuto->rows() - 1)); // those that the grid takes
    mshChkAuto->setRows(mshAuto->rows());
}

void frmAutoCont::paintStatusFilter() {
    const int state = cmbStatus->listIndex() - 1;
    cmbStatus->setBackColor(state < 1 ? cmbId_Team->backColor()
                                      : modMain::AutocontrolStateColours(state, 0).back);
    modGUI_Uti::SetContrastForeColor(cmbStatus);
}

QString frmAutoCont::chosenMachine() const {
    return chosenCode(cmbMach);
}

int frmAutoCont::rowOf(const QString &control) const {
    for (qsizetype i = 0; i < m_tasks.size(); ++i) {
        if (m_tasks[i].control.Id == control)
            return int(i) + 1;
    }
    return 0;
}

void frmAutoCont::showRow(int row) {
    const QStringList cells = columns().row(listed(row)).split(u'\t');
    for (int column = 0; column < MarkColumn; ++column)
        mshAuto->setCellText(row, column, cells[column]);
}

// The ticked box has the colour of the answer. Columns 1 to 3 stand for the states 3 to 1.
void frmAutoCont::PaintGrids() {
    constexpr int tickedBox = 82, emptyBox = 163; // characters of the symbol font
    modMain::ColourAutocontrolGrid(
        mshAuto,
        {.name = NameColumn, .state = StateColumn, .colour = ColorColumn, .selected = MarkColumn, .link = 0});
    const ui::RedrawOff quiet(*mshChkAuto);
    for (int row = 1; row < mshChkAuto->rows(); ++row) {
        const bool isMarked = mshAuto->cellText(row, MarkColumn) == u"1";
        for (int column = 1; column <= 3; ++column) {
            const int state = 4 - column;
            const bool isAnswer = listed(row).control.Status == state;
            const modMain::CellColors colors =
                isAnswer ? modMain::AutocontrolStateColours(state, 0) : modMain::rowColors(isMarked);
            mshChkAuto->setCellText(row, column, QChar(isAnswer ? tickedBox : emptyBox));
            mshChkAuto->setCellFont(row, column, u"Wingdings 2"_s, 18);
            mshChkAuto->setCellColors(row, column, colors.back, colors.fore);
        }
    }
}

// --- Marked rows

QList<int> frmAutoCont::markedRows() const {
    QList<int> rows;
    for (int row = 1; row < mshAuto->rows(); ++row) {
        if (mshAuto->cellText(row, MarkColumn) == u"1")
            rows << row;
    }
    return rows;
}

void frmAutoCont::ResetListMarks() {
    modGUI_Uti::UncheckAllRows(mshAuto, MarkColumn);
    chkPrior->setValue(ui::CheckClear);
    chkProc0->setValue(ui::CheckClear);
    PaintGrids();
}

// Shift marks from the nearest marked row above on.
void frmAutoCont::mark(int row, int shift) {
    int anchor = row;
    for (int above = row - 1; above > 0 && anchor == row; --above) {
        if (mshAuto->cellText(above, MarkColumn) == u"1")
            anchor = above;
    }
    modGUI_Uti::ClickCheckRow(mshAuto, row, anchor, MarkColumn, shift);
}

bool frmAutoCont::SelectTaskRow(int row, int shift) {
    if (!takeTypedValue()) {
        mshAuto->setRow(rowOf(m_fieldsOf));
        return false;
    }
    {
        const ScopedValue showing(m_isShowing, true);
        for (ui::FlexGrid *grid : {mshAuto, mshChkAuto})
            grid->setRow(row);
        if (shift == 0)
            mshAuto->ensureRowVisible(row);
        mark(row, m_view == ListView ? shift : 0);
        mshChkAuto->setTopRow(mshAuto->topRow()); // marking may scroll, and a tick stands beside its task
    }
    updateUrgency(row);
    const bool mayManage = CurrentPerson().HasRole(Pers::Administrator);
    cmdStart->setEnabled(true);
    cmdDelete->setEnabled(mayManage);
    cmdRep->setEnabled(mayManage);
    // Of several the fields of the first one stay.
    if (markedRows().size() < 2) {
        showFields(row);
        ShowTaskDetails(true);
        FillTaskCards();
    }
    if (m_view == ListView)
        PaintGrids();
    return true;
}

void frmAutoCont::stepTo(int row) {
    if (row > 0 && row <= m_tasks.size() && SelectTaskRow(row))
        ui::tellContentReplaced();
}

void frmAutoCont::ShowTaskDetails(bool show) {
    const Caut *task = show ? listed(currentRow()).task.get() : nullptr;
    cmdURL->setVisible(task && !task->Url.isEmpty());
    m_fields.SetFieldsPanelEnabled(!task || mayEnter(listed(currentRow())), true);
    cmdApprove->setEnabled(task && CurrentPerson().HasRole(Pers::ApprovesInspections));
    chkPrior->setValue(task && task->Prior == 1 ? ui::CheckTicked : ui::CheckClear);
    chkProc0->setValue(task && task->hasProc(Caut::WithPiece) ? ui::CheckTicked : ui::CheckClear);
}

// --- The results of one task

void frmAutoCont::showFields(int row) {
    const ListedTask &task = listed(row);
    m_fieldsOf = task.control.Id;
    m_fields.ResetFieldSet();
    modFields::PrepareOwnerFields({.definitions = u"CAuF"_s,
                                   .values = u"CtFi"_s,
                                   .owner = task.task->Id,
                                   .record = task.control.Id,
                                   .kind = modFields::AllKinds,
                                   .machine = task.machine()});
    if (task.isOld)
        modFields::LoadFieldValues(u"CAuF"_s, u"CtFi_h"_s, task.control.Id, {.matching = true, .keep = true});
    m_fields.RefreshFieldsPanel(task.machine(), CurrentPerson().HasRole(Pers::Administrator));
    if (m_view != ListView && isVisible())
        focusFirstEntry();
}

bool frmAutoCont::takeTypedValue() {
    return !m_fields.ValidateFieldValue() && (!m_hasTyped || saveValues());
}

bool frmAutoCont::saveValues() {
    const int row = rowOf(m_fieldsOf);
    m_hasTyped = row > 0 && !modFields::enteredAnswers().isEmpty();
    if (!m_hasTyped)
        return true;
    Ctrl &control = listed(row).control;
    if (control.IsAnswered() && m_fields.BringsBackMandatoryValue({.status = control.Status}))
        return false;
    const Ctrl::Stored stored = control.Store([](Ctrl &) {});
    m_hasTyped = stored == Ctrl::Stored::Refused;
    if (stored == Ctrl::Stored::Yes)
        showRow(row); // approvals may have gone
    if (stored == Ctrl::Stored::Refused)
        record::tellRefused(VarnekLan::TranslateText(u"cmdFields"_s));
    if (stored == Ctrl::Stored::ChangedElsewhere) {
        VarnekLan::ShowMessage(u"ChangedElsewhere"_s);
        showAgain(m_fieldsOf);
    }
    return stored == Ctrl::Stored::Yes;
}
