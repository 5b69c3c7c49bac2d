/*
 * Lets people look through the messages of the register, one grid row for each message. What is
 * chosen in the lists, boxes and period becomes a Regi::Filter; RefreshGrid() reads the matching
 * messages into m_messages, fills the grid from them and chooses a row, and showChosen() then
 * brings the panel below in step. Row n of the grid stands for m_messages[n - 1], so both have to
 * change together. Callers come in through the hooks set in plugIn(), which lead to ShowIt() for a
 * period or ShowIn() for one message. Both call prepare() before they touch a filter, because it
 * may refill the lists and reset the choices.
 */
#include "messages/frmLog.h"
#include "app/periodEntries.h"
#include "app/recordLinks.h"
#include "app/screens.h"
#include "controls/button/Balloon.h"
#include "core/common/capitals.h"
#include "core/common/modCommon.h"
#include "core/db/requireAnswer.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "core/ui/Visited.h"
#include "core/ui/formSize.h"
#include "core/ui/forms.h"
#include "core/ui/modTooltips.h"
#include "data/machine/Mach.h"
#include "data/people/Pers.h"
#include "data/realTime.h"
#include "data/record/Even.h"
#include "data/recordTexts.h"
#include "messages/messageGrids.h"
#include "platform/regional.h"

using namespace Qt::StringLiterals;
using modCommon::PresentColor;
using VarnekUtiCommon::StampToDate;

namespace {

// Positions in the list that columns() returns, counted from 0. Whoever inserts or moves a column
// there must adapt these, or the marks and the fitting land on the wrong one.
enum Column { LinkColumn = 0, EventColumn = 3, SubjectColumn = 8 };

QString dateText(const QString &stamp) {
    return stamp.isEmpty() ? QString() : localform::dateText(StampToDate(stamp));
}

// The end of a period until now is as old as what the calling window shows.
bool wasPresent(const QString &end) {
    constexpr int age = 120; // seconds
    // Stamps are compared as text. If it is 12:00:00 now, an end of 11:58:00 still counts,
    // 11:57:59 doesn't, nor does one in the future. An empty end is below the limit and gives
    // false.
    const QString now = VarnekUtiCommon::GetNowStamp();
    return end <= now && end >= VarnekUtiCommon::StampAfter(now, -age);
}

} // namespace

frmLog::frmLog() : Window(u"frmLog"_s) {
    // The controls must exist before anything can be connected to them.
    describe();
    connectControls();
}

// Other parts reach the window through these hooks alone. The window is fetched inside each hook,
// when it is called, not here at the start of the program.
void frmLog::plugIn() {
    screens().showRegister = [](const ShowRequest &request) { return the<frmLog>().ShowIt(request); };
    screens().openRecord[u"REGI"_s] = {Pers::ReadsRegister,
                                       [](const QString &id, ui::Form *owner, int) -> ui::Form * {
                                           auto &window = the<frmLog>();
                                           // ShowIn() has already told the person why it failed,
                                           // so the caller just gets no form.
                                           return window.ShowIn(id, {}, owner) ? &window : nullptr;
                                       }};
    Regi::windows.openViewer = [](const QString &id) { return the<frmLog>().ShowIn(id, {}, activeScreen()); };
    // Also while it is answered, or what it is about is open.
    Regi::windows.isBeingRead = [](const QString &id) {
        // The window is looked up by name and may not be there yet; then no message is being read.
        const auto *window = qobject_cast<frmLog *>(ui::findForm(u"frmLog"_s));
        const Regi *message = window ? window->current() : nullptr;
        return message && message->Id == id && (window->visible() || visited().leadsTo(window));
    };
}

void frmLog::describe() {
    using namespace layout;
    constexpr double third = 184;
    // The pointers come in by reference, because building the layout fills in the members that the
    // rest of the class uses.
    const auto moment = [](ui::TextBox *&date, const char *dateName, ui::TextBox *&time,
                           const char *timeName) {
        return row({text(date, dateName).letters(11), text(time, timeName, 80).letters(11)}).spacing(2);
    };
    // Puts a space above a control without a label, where its neighbours have theirs.
    const auto beside = [](Item control) { return column({space(), std::move(control)}); };
    const Item who = row({
        field(label(lblPersonnel, "lblPersonnel").key(u"Addressee"_s), combo(cmbPersonnel, "cmbPersonnel")),
        field(label(lblId_Mach, "lblId_Mach").key(u"Machine"_s), combo(cmbId_Mach, "cmbId_Mach")),
        field(label(lblLevel, "lblLevel").key(u"lblEvent0"_s), combo(cmbLevel, "cmbLevel")),
        column({space(24), headerIcons(u"registrywin.html"_s)}).spacing(0).width(252),
    });
    const Item when = row({
        field(label(lblSince, "lblSince"), moment(txtStart, "txtStart", txtStartTime, "txtStartTime"))
            .width(third),
        field(label(lblTo, "lblTo"), moment(txtEnd, "txtEnd", txtEndTime, "txtEndTime")).width(third),
        field(label(lblLocate, "lblLocate"), text(txtSearch, "txtSearch")).width(152),
        column({check(chkUnattended, "chkUnattended").height(stretch),
                check(chkLasts, "chkLasts").height(stretch)})
            .spacing(0),
        beside(button(cmdSearch, "cmdSearch", IC_Search).height(44)).width(136),
    });

    const Item message = column({
        row({
                label(lblMessage, "lblMessage").key({}).letters(11.25, QFont::DemiBold),
                button(cmdIcon, "cmdIcon", IC_None, 44).key({}).hidden(),
            })
            .height(44),
        text(txtMessage, "txtMessage").height(stretch),
    });
    const Item commands = column({
        button(cmdChecked, "cmdChecked", IC_Accept, stretch).letters(18),
        row({
                button(cmdRespond, "cmdRespond", IC_Reply, stretch).height(stretch),
                button(cmdNavigateToLink, "cmdNavigateToLink", IC_Link, stretch).height(stretch),
            })
            .height(stretch),
    });
    const auto tool = [](TarskButton *&variable, const char *name, int icon, double width = 100) {
        return button(variable, name, icon, width).height(stretch);
    };
    build(
        column(
            {
                Item(who).height(68),
                Item(when).height(68),
                withBars(grid(mshLog, "mshLog"), scrVert, scrHoriz),
                row({Item(message).width(656), commands}).spacing(16).height(144),
                row({
                        tool(cmdClose, "cmdClose", IC_Close, 112), space(8),
                        tool(cmdPrevious, "cmdPrevious", IC_Up, 112).key(u"chkUnattended"_s),
                        tool(cmdNext, "cmdNext", IC_Down, 112).key(u"chkUnattended"_s), space(8),
                        tool(cmdN, "cmdN", IC_Message), tool(cmdShare, "cmdShare", IC_Forward, 112),
                        tool(cmdDelete, "cmdDelete", IC_Delete), space(),
                        label(lblStatus, "lblStatus", 144).key({}).height(20), // the keypad's OK stands there
                    })
                    .height(68),
            })
            .spacing(12));
    // From here on the controls are used, so this has to follow build().
    ui::addBalloon(this);
    lblStatus->setAlignment(ui::TextRight);
    txtMessage->setMultiLine(true);
    txtMessage->setWordWrap(true);
    txtMessage->setScrollBars(ui::VerticalBar);
    txtMessage->setLocked(true);
    txtMessage->setFontSize(13.5);
    cmdSearch->setDefault(true);
}

void frmLog::connectControls() {
    // The entries are tied to the fields of Entries here; showPeriod() hands over its texts in the
    // order in which that struct declares them.
    const EntryRule date{.type = VarnekUtiCommon::DateValue};
    const EntryRule time{.type = VarnekUtiCommon::TimeWithSecondsValue};
    m_entries.text(txtStart, &Entries::fromDate, "lblSince", date)
        .text(txtStartTime, &Entries::fromTime, "FromHour", time)
        .text(txtEnd, &Entries::toDate, "lblTo", date)
        .text(txtEndTime, &Entries::toTime, "ToHour", time)
        .text(txtSearch, &Entries::text, "cmdSearch");
    connect(this, &ui::Form::activated, this, &frmLog::showTips);
    mshLog->letTakeRows();
    // Each change of the selection, by mouse, keyboard or code, brings the text and the buttons
    // below up to date.
    connect(mshLog, &ui::FlexGrid::selChanged, this, &frmLog::showChosen);
    // The bars take room from the list only afterwards.
    connect(
        mshLog, &ui::FlexGrid::extentChanged, this,
        [this] {
            if (current())
                mshLog->ensureRowVisible(mshLog->row());
        },
        Qt::QueuedConnection);
    connect(mshLog, &ui::Widget::doubleClicked, this, [this] {
        // Row 0 holds the headings; a double click there must not open the chosen message.
        if (mshLog->mouseRow() > 0 && current())
            openLink();
    });
    const auto command = [this](TarskButton *button, const std::function<void()> &action) {
        connect(button, &TarskButton::clicked, this, action);
    };
    command(cmdSearch, [this] { search(); });
    command(cmdClose, [this] { closeBoxPressed(); });
    command(cmdChecked, [this] { markViewed(); });
    command(cmdPrevious, [this] { goTo(-1); });
    command(cmdNext, [this] { goTo(1); });
    command(cmdRespond, [this] { answer(); });
    command(cmdN, [this] { write(); });
    command(cmdShare, [this] { forward(); });
    command(cmdNavigateToLink, [this] { openLink(); });
    command(cmdIcon, [this] { openLink(); });
    command(cmdDelete, [this] { remove(); });
    setKeyPreview(true);
    // Enter searches from wherever the focus is, except on a button, which keeps the key for
    // itself.
    connect(this, &ui::Widget::keyPressed, this, [this](int &code) {
        if (code == ui::KeyEscape)
            closeBoxPressed();
        else if (code == ui::KeyEnter && !dynamic_cast<TarskButton *>(activeControl()))
            search();
    });
}

void frmLog::showTips() {
    // Set at every activation, since another person may have taken over meanwhile, and before the
    // return below, so that it doesn't depend on tooltips being switched on.
    cmdDelete->setEnabled(CurrentPerson().HasRole(Pers::Supervisor));
    if (modTooltips::TooltipsOff())
        return;
    modTooltips::BindTooltipControls(this);
    for (const char *key : {"tINIcmdChecked", "tINIcmdRespond", "tINIcmdNavigateToLink"})
        modTooltips::FindFormTooltip(this, QString::fromLatin1(key), u"registrywin.html"_s);
    modTooltips::ResumeTooltips(this);
}

// --- Opening and leaving

bool frmLog::mayRead() {
    // Refusal is told here, so callers only have to return false.
    const bool may = CurrentPerson().HasRole(Pers::ReadsRegister);
    if (!may)
        VarnekLan::ShowMessage(u"NeedRole"_s);
    return may;
}

bool frmLog::ShowIt(const ShowRequest &request) {
    if (!mayRead())
        return false;
    const ui::WaitCursor wait(this);
    // Must come before the filters are set: for another person, company or language it resets them
    // all.
    prepare();
    if (request.from.isEmpty())
        showUsualPeriod();
    else if (wasPresent(request.to))
        showUntilNow(request.from);
    else
        showPeriod(request.from, request.to);
    // Item 0 stands for all machines and item n for m_machines[n - 1]. An empty or unknown machine
    // gives -1 + 1 = 0, so all are shown.
    cmbId_Mach->setListIndex(int(m_machines.indexOf(request.machine)) + 1);
    emptyList();
    // The filters are then set for later, but nothing is read and the window stays as it was.
    if (!request.show)
        return true;
    openFrom(request.returnTo, request.ignoreHistory);
    RefreshGrid();
    return true;
}

bool frmLog::ShowIn(const QString &id, const QString &waitingFor, ui::Form *returnTo) {
    if (!mayRead())
        return false;
    const ui::WaitCursor wait(this);
    prepare();
    if (id.isEmpty()) {
        resetFilters();
        const QString now = VarnekUtiCommon::GetNowStamp();
        // Keeps the eight digits of the day and sets the time to midnight, so the period begins
        // with a whole day.
        showUntilNow(realTime::before(now).left(8) + u"000000"_s);
        // Set here because resetFilters() leaves this box alone.
        chkUnattended->setValue(ui::CheckTicked);
        // An empty or unknown person gives item 0, which means anyone.
        cmbPersonnel->setListIndex(int(m_persons.indexOf(waitingFor)) + 1);
        RefreshGrid();
    } else if (!choose(id)) {
        // Reached only if the list as it stands lacks the message. Its own record supplies the
        // time, machine and addressee that widenTo() needs to bring it into the list.
        Regi message;
        const bool isThere = message.GetRecord(id);
        if (isThere) {
            widenTo(message);
            RefreshGrid();
        }
        // The person may not see its machine, or there are too many later ones.
        if (!isThere || !choose(id)) {
            modMain::TellLinkNotFound();
            return false;
        }
    }
    openFrom(returnTo);
    return true;
}

// With the list emptied, choose() in the next ShowIn() finds nothing and so has to read anew.
// There is no current message either, so isBeingRead no longer reports one.
void frmLog::closeBoxPressed() {
    emptyList(); // the next opening reads what it has become
    modTooltips::HideTooltip();
    goBack();
}

// --- What to look for

void frmLog::prepare() {
    const QString person = program().person.Id;
    const QString preparedFor =
        QStringList{program().company.CurrentCompanyId, person, program().language.CurrentLanguage}.join(
            u'\t');
    // Compares and stores in one step, and before fillLists(): that one clears m_preparedFor when
    // an answer is missing, and storing afterwards would undo this.
    const bool isAnother = std::exchange(m_preparedFor, preparedFor) != preparedFor;
    if (m_tables.haveChanged() || isAnother)
        fillLists();
    // For the same person the filters, the period and the list stay as they were left.
    if (!isAnother)
        return;
    // Both belong to the person: rowsToMark() uses them to offer marking everything, once, after
    // several messages have been marked.
    m_viewedCount = 0;
    m_hasOfferedAll = false;
    setCaption(modGUI_Uti::WindowCaption(VarnekLan::TranslateText(u"frmLog"_s)));
    resetFilters();
    // Needs m_persons as fillLists() has just left it. Each person starts with the messages
    // addressed to them.
    cmbPersonnel->setListIndex(int(m_persons.indexOf(person)) + 1);
    showUsualPeriod();
    columns().setUp(mshLog);
    emptyList();
}

// What was chosen stays so.
void frmLog::fillLists() {
    const auto fill = [](ui::ComboBox *combo, const char *all, const QStringList &items, auto &ids,
                         const auto &newIds) {
        // The choice is carried over by its id, not its position. If B was item 2 of A, B and the
        // new ids are A, C, B, it becomes item 3. An id that is gone falls back to item 0, which
        // means all. This must be read before ids and combo are replaced.
        const int former = combo->listIndex();
        const qsizetype chosen = former > 0 ? newIds.indexOf(ids.value(former - 1)) : -1;
        ids = newIds;
        combo->clear();
        combo->addItems(QStringList(VarnekLan::TranslateText(QString::fromLatin1(all))) + items);
        combo->setListIndex(int(chosen) + 1);
    };

    // Created before the first load, so that areAll() below speaks for the levels, the persons and
    // the machines together.
    const Answers answers;
    QStringList items;
    QList<quint8> levels;
    m_events.clear();
    // Each entry has its parts separated by tabs, the level first and its text second: 3, tab,
    // Failure is listed as 3-Failure.
    for (const QString &event : Even::Load(true, false)) {
        levels << quint8(event.section(u'\t', 0, 0).toInt());
        m_events.insert(levels.last(), event.section(u'\t', 1, 1));
        items << event.section(u'\t', 0, 1).replace(u'\t', u'-');
    }
    fill(cmbLevel, "All", items, m_levels, levels);

    const QStringList persons = CurrentPerson().LoadId();
    // The names are added to a copy of the ids. The order has to stay that of persons, because an
    // item is traced back to its id by position alone.
    items = persons;
    CurrentPerson().AddNameAndLastNameToList(items);
    fill(cmbPersonnel, "ANYPERSON", items, m_persons, persons);

    items.clear();
    QStringList machines;
    m_machineNames.clear();
    for (const QString &machine : Mach::LoadIdDesc(true)) {
        machines << machine.section(u'\t', 0, 0);
        items << machine.section(u'\t', 0, 1).replace(u'\t', u'-');
        m_machineNames.insert(machines.last(), machine.section(u'\t', 1, 1));
    }
    if (!answers.areAll())
        m_preparedFor.clear(); // the next opening asks again
    fill(cmbId_Mach, "All", items, m_machines, machines);
}

void frmLog::showUsualPeriod() {
    showUntilNow(realTime::before(VarnekUtiCommon::GetNowStamp()));
}

void frmLog::showUntilNow(const QString &from) {
    // The very stamp that is shown as the end is remembered; followTime() recognises by it that
    // nobody has changed the end.
    m_present = VarnekUtiCommon::GetNowStamp();
    showPeriod(from, m_present);
}

// Who leaves the end as it was also wants what has been written since.
void frmLog::followTime() {
    const Regi::Filter shown = filter();
    if (shown.end == m_present)
        showUntilNow(shown.start);
}

void frmLog::showPeriod(const QString &from, const QString &to) {
    const auto date = [](const QString &stamp) {
        return stamp.isEmpty() ? QString() : localform::shortDate(StampToDate(stamp));
    };
    const auto time = [](const QString &stamp) {
        return stamp.isEmpty() ? QString() : localform::longTime(StampToDate(stamp));
    };
    // Kept in full beside the texts, because filter() falls back on it when the boxes can't be
    // read.
    m_period = {from, to};
    // All entries are set at once, so the search text has to be passed back in or it would be
    // lost.
    m_entries.show({date(from), time(from), date(to), time(to), txtSearch->text()});
}

// The period and chkUnattended are left alone; callers that need them otherwise set them
// themselves.
void frmLog::resetFilters() {
    chkLasts->setValue(ui::CheckClear);
    for (ui::ComboBox *combo : {cmbLevel, cmbId_Mach, cmbPersonnel})
        combo->setListIndex(0);
    txtSearch->setText({});
}

// As little as needed, so that the message is in the list.
void frmLog::widenTo(const Regi &message) {
    const Regi::Filter former = filter();
    resetFilters();
    m_present = VarnekUtiCommon::GetNowStamp();
    // The period only grows. With 08:00 to 10:00 shown, a message of 07:30 and 12:00 now, it
    // becomes 07:30 to 12:00. Unless something is later still, the end equals m_present and goes
    // on with time. An empty start stays empty.
    showPeriod(former.start.isEmpty() ? former.start : std::min(former.start, message.DateTime),
               std::max({former.end, message.DateTime, m_present}));
    // Narrowing to its machine keeps the list short, which helps when many later messages would
    // crowd it out.
    cmbId_Mach->setListIndex(int(m_machines.indexOf(message.Id_Mach)) + 1);
    // A message that has been viewed would be hidden by the tick. One that waits for a certain
    // person is narrowed to that person instead, and the tick stays.
    if (!message.Viewed.isEmpty())
        chkUnattended->setValue(ui::CheckClear);
    else if (chkUnattended->isTicked() && message.DestinationType == Regi::Person)
        cmbPersonnel->setListIndex(int(m_persons.indexOf(message.Destination)) + 1);
}

void frmLog::search() {
    if (!m_entries.check())
        return;
    const Regi::Filter typed = filter();
    // Only the days are compared, the first eight digits. A start at 09:00 and an end at 08:00 on
    // the same day pass this check.
    if (!typed.start.isEmpty() && !typed.end.isEmpty() && typed.start.left(8) > typed.end.left(8)) {
        txtStart->setFocus();
        VarnekLan::ShowMessage(u"DatesGreater"_s);
        return;
    }
    // Written back into the box, because filter() takes the text from there.
    txtSearch->setText(inCapitals(ChangeRecord::withApostrophes(txtSearch->text())));
    // Shows the period as it was understood and makes it the one that filter() falls back on.
    showPeriod(typed.start, typed.end);
    RefreshGrid();
}

Regi::Filter frmLog::filter() const {
    // Item 0 of a list gives position -1, for which value() returns 0 or an empty string: no
    // restriction. A list without a choice gives the same.
    Regi::Filter filter{.level = m_levels.value(cmbLevel->listIndex() - 1),
                        .machine = m_machines.value(cmbId_Mach->listIndex() - 1),
                        .destination = m_persons.value(cmbPersonnel->listIndex() - 1),
                        .onlyUnattended = chkUnattended->isTicked(),
                        .text = txtSearch->text().trimmed(),
                        .onlyLastOfEachLevel = chkLasts->isTicked()};
    // What can't be read leaves the last period that could: who writes a message doesn't need it.
    if (!txtStart->text().isEmpty())
        filter.start = m_period.first;
    // An emptied box doesn't fall back on the last period; its bound goes in empty.
    if (!txtEnd->text().isEmpty())
        filter.end = m_period.second;
    modMain::SetPeriodDayBounds(true, {txtStart, txtEnd, txtStartTime, txtEndTime}, filter.start, filter.end);
    return filter;
}

// --- The list

RecordColumns<Regi> frmLog::columns() const {
    const auto date = [](QString Regi::*stamp) {
        return [stamp](const Regi &message) { return dateText(message.*stamp); };
    };
    // Built anew at each call, so the names come from the tables as they are now. simplified()
    // turns tabs and line breaks in the subjects into spaces; a tab left there would shift all
    // later cells in showRow(), which splits the row at tabs.
    return {"grtLog",
            {{"1AL", [](const Regi &message) { return message.Link.isEmpty() ? QString() : u"*"_s; }},
             {"20AL", date(&Regi::DateTime)},
             {"0NL", &Regi::Level},
             {"8AL", [this](const Regi &message) { return m_events.value(message.Level); }},
             {"0NL", &Regi::DestinationType},
             {"25AL", &Regi::Destination},
             {"5AL", &Regi::Id_Mach},
             {"0AL", [this](const Regi &message) { return m_machineNames.value(message.Id_Mach); }},
             {"12AL", [](const Regi &message) { return message.Subject.simplified(); }},
             {"0AL", [](const Regi &message) { return message.SubjectExternal.simplified(); }},
             {"0NL", &Regi::PopUp},
             {"3NL", [](const Regi &message) { return modMain::DateWithMidnight(message.Viewed); }},
             {"8AL", &Regi::Id_Pers_Viewed},
             {"8AL", &Regi::Id_Author},
             {"12AL", date(&Regi::Created)},
             {"8AL", &Regi::Id_Devi},
             {"0AL", &Regi::Id}}};
}

void frmLog::emptyList() {
    // Goes first: if clearing the grid already reports a new selection, current() finds no message
    // and nothing stale is shown.
    m_messages.clear();
    mshLog->clear();
    showCount();
    showChosen();
}

void frmLog::showCount() {
    lblStatus->setCaption(VarnekLan::TranslateText(u"Records"_s) + u": "_s +
                          QString::number(m_messages.size()));
}

// The message that was chosen stays chosen; else the first one that waits for the person, else the latest.
void frmLog::RefreshGrid() {
    const ui::WaitCursor wait(this);
    // The id is copied, since current() points into m_messages, which is replaced below.
    const QString former = current() ? current()->Id : QString();
    // Must run before filter() is read, or the end would still be the time of the last refresh.
    followTime();
    m_messages = Regi::GetRecords(filter());
    // An empty list may mean that nothing matches or that the database didn't answer; only the
    // latter is told.
    if (m_messages.isEmpty() && !wasAnswered())
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
    {
        const ui::RedrawOff quiet(*mshLog);
        columns().show(m_messages, mshLog);
        mshLog->setEmptyText(VarnekLan::TranslateText(u"NoMessages"_s));
        for (int row = 1; row <= m_messages.size(); ++row)
            colourRow(row);
        fitColumns(); // squares need room, too
    }
    showCount();
    if (choose(former))
        return;
    const auto waiting =
        std::find_if(m_messages.cbegin(), m_messages.cend(), std::mem_fn(&Regi::WaitsForPerson));
    // Normally the latest message is in the last row; with chkLasts ticked row 1 is taken. With 40
    // messages that is 40 or 1, and with none 0, which chooses nothing.
    const int latest = chkLasts->isTicked() ? std::min(1, int(m_messages.size())) : int(m_messages.size());
    // A position counted from 0 becomes a row counted from 1: the fifth message has the distance 4
    // and stands in row 5.
    choose(waiting == m_messages.cend() ? latest : int(waiting - m_messages.cbegin()) + 1);
}

// Rewrites one row after its message has changed in m_messages, without reading or refilling the
// list. The row must already exist in the grid.
void frmLog::showRow(int row) {
    const QStringList cells = columns().row(m_messages[row - 1]).split(u'\t');
    for (int column = 0; column < cells.size(); ++column)
        mshLog->setCellText(row, column, cells[column]);
    colourRow(row);
}

void frmLog::colourRow(int row) {
    const Regi &message = m_messages[row - 1];
    if (!message.Link.isEmpty())
        mshLog->setCellFont(row, LinkColumn, u"Wingdings"_s, 8);
    const bool waits = message.Viewed.isEmpty();
    // Also called for rows that were marked before, so a viewed message has to pass -1 here to
    // replace the yellow.
    mshLog->setCellMark(row, EventColumn, waits ? PresentColor(modCommon::YELLOW) : -1);
    // Derived from the colours of the grid itself, so viewed rows recede whatever colours are in
    // use. Rows that wait skip the loop and keep the normal text colour.
    const int pale = ui::fromQColor(ui::paleOn(mshLog->forePaint(), mshLog->backPaint()));
    for (int column = 0; !waits && column < mshLog->cols(); ++column)
        mshLog->setCellColors(row, column, -1, pale);
}

void frmLog::fitColumns() {
    messageGrids::fitColumns(mshLog, scrVert, SubjectColumn, SubjectColumn);
}

void frmLog::choose(int row) {
    mshLog->setRow(row);
    if (row > 0)
        mshLog->ensureRowVisible(row);
    // Called even if the row number hasn't changed, because after a refresh another message may
    // stand in the same row.
    showChosen();
}

bool frmLog::choose(const QString &id) {
    // An empty id matches nothing. If the id isn't found, the selection stays as it was, and
    // callers can try something else.
    for (int row = 1; !id.isEmpty() && row <= m_messages.size(); ++row) {
        if (m_messages[row - 1].Id != id)
            continue;
        choose(row);
        return true;
    }
    return false;
}

const Regi *frmLog::current() const {
    const int row = mshLog->row();
    // Points into m_messages and is valid only until that list changes; whoever refreshes first
    // must copy what is needed. The upper bound matters while the grid has more rows than there
    // are messages.
    return row > 0 && row <= m_messages.size() ? &m_messages[row - 1] : nullptr;
}

// From the first to the last, whichever way they were chosen.
QList<int> frmLog::chosenRows() const {
    QList<int> rows;
    if (current()) {
        const auto [first, last] = std::minmax(mshLog->row(), mshLog->rowSel());
        for (int row = first; row <= last; ++row)
            rows << row;
    }
    return rows;
}

// For example A → B, M1-Press. The arrow is left out without an addressee, the last part without a
// machine, and the name if the machine isn't among those loaded.
QString frmLog::headLine(const Regi &message) const {
    QString line = message.Id_Author;
    if (!message.Destination.isEmpty())
        line += u" → "_s + message.Destination;
    if (message.Id_Mach.isEmpty())
        return line;
    const QString name = m_machineNames.value(message.Id_Mach);
    return line + u", "_s + message.Id_Mach + (name.isEmpty() ? QString() : u'-' + name);
}

void frmLog::showChosen() {
    const Regi *message = current();
    const int icon = message ? modGUI_Uti::LevelIconNumber(message->Level) : int(IC_None);
    lblMessage->setCaption(message ? headLine(*message) : QString());
    txtMessage->setText(message ? message->Subject : QString());
    cmdIcon->setIcon(icon);
    cmdIcon->setVisible(icon != IC_None);
    const QList<int> rows = chosenRows();
    // One message that still waits and isn't meant for somebody else is enough. rowsToMark() sorts
    // out the others by the same conditions, so the two should stay alike.
    const bool mayMark = std::any_of(rows.begin(), rows.end(), [this](int row) {
        return m_messages[row - 1].Viewed.isEmpty() && !m_messages[row - 1].IsForSomebodyElse();
    });
    cmdChecked->setEnabled(mayMark);
    // Without anything to mark, the button takes the colour of its neighbour, so no normal colour
    // has to be remembered.
    cmdChecked->setBackColor(mayMark ? PresentColor(modCommon::GREEN) : cmdRespond->backColor());
}
