/*
 * Builds the lists of inspections with their tasks and colour roles. LoadTasks goes through the
 * tables from the last to the first; tasksIn reads each page by page, joins the tasks and filters
 * in memory what the SQL condition can't decide. The rows kept then get their role and are put in
 * order. FirstDueTasks finds the earliest open due stamp for each machine. Both judge urgency
 * through a TaskUrgency, which keeps one point in time, the rates found so far and the last shift
 * for the whole list.
 */
#include "data/quality/ListedTask.h"

#include "core/common/Pieces.h"
#include "core/common/Regional.h"
#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "data/machine/Mach.h"
#include "data/machine/Macs.h"
#include "data/quality/Caup.h"
#include "data/realTime.h"

using namespace Qt::StringLiterals;

namespace {

using Tasks = QHash<QString, std::shared_ptr<const Caut>>; // by upper-case id
// Serves both as the size of a page and as the limit of a whole list.
constexpr int mostRows = 32768;

// The next ones behind the last: of all machines there may be a million, and a list takes few.
QList<Ctrl> controlsOf(const TasksRequest &request, const QString &table, const Ctrl &last) {
    // The stamp is the tail of MachDate, so without a machine the tail is compared; with one, a
    // range of the key is enough. The start belongs to the range, the end doesn't.
    QString condition = request.machine.isEmpty() ? u"RIGHT(MachDate,%1)>=%2 AND RIGHT(MachDate,%1)<%3"_s.arg(
                                                        QString::number(VarnekUtiCommon::stampLength),
                                                        sqlText(request.from), sqlText(request.to))
                                                  : machineRange(request.machine, request.from, request.to);
    // Overdue inspections are still stored as Pending, so these are read as well, and hasStatus
    // sorts out the ones in time.
    if (request.status == Ctrl::Attention)
        condition += u" AND Status IN (%1,%2)"_s.arg(Ctrl::Attention).arg(Ctrl::Pending);
    else if (request.status >= 0)
        condition += u" AND Status=%1"_s.arg(request.status);
    // Continues behind the last row read and relies on the order by MachDate and Id below. After a
    // row with Id 5, others with the same MachDate follow only if their Id is greater than 5.
    if (!last.Id.isEmpty())
        condition +=
            u" AND MachDate>=%1 AND (MachDate>%1 OR Id>%2)"_s.arg(sqlText(last.MachDate), sqlText(last.Id));
    const QList<Ctrl> controls = record::load<Ctrl>(
        {.table = table, .where = condition, .orderBy = u"MachDate,Id"_s, .limit = mostRows});
    requireAnswer();
    return controls;
}

Tasks tasksOf(const QList<Ctrl> &controls) {
    // Upper case on both sides lets ids match that differ only in case, and the set asks for each
    // task once. A task that isn't found has no entry, so a lookup gives a null pointer.
    QSet<QString> ids;
    for (const Ctrl &control : controls)
        ids << control.Id_Task.toUpper();
    Tasks tasks;
    if (ids.isEmpty())
        return tasks;
    for (Caut &task :
         record::load<Caut>({.table = u"CAut"_s, .where = u"Id IN ("_s + sqlTextList(ids.values()) + u')'}))
        tasks.insert(task.Id.toUpper(), std::make_shared<const Caut>(std::move(task)));
    requireAnswer(); // without its task no inspection would be listed
    return tasks;
}

bool isFor(const Caut &task, const TasksRequest &request, TaskUrgency &urgency) {
    if ((request.type >= 0 && task.TType != request.type) ||
        (task.TType == Caut::Quality && !request.withQuality) ||
        (!request.team.isEmpty() && task.Id_Team != request.team))
        return false;
    // The period is checked only for ids with exactly one hyphen, whose first part is taken as the
    // machine: M1-7 belongs to M1. Other ids pass whatever period is asked for.
    if (request.period <= 0 || task.Id.count(u'-') != 1)
        return true;
    const float rate = task.EvQ == 0 ? 0 : urgency.rateOf(task.Id.section(u'-', 0, 0));
    return modCommon::IntervalClass(rate, {task.EvQ, task.EvM, task.EvProdM},
                                    VarnekUtiCommon::IsBitSet(task.Events, Caut::ProductChange)) ==
           request.period;
}

// Those that wait are overdue when their tolerance is over; they may still be done.
bool hasStatus(const Ctrl &control, const Caut &task, const TasksRequest &request, TaskUrgency &urgency) {
    // For any other status the SQL condition has decided already. Here a pending inspection stays
    // only if its role is ORANGE.
    return request.status != Ctrl::Attention || control.Status == Ctrl::Attention ||
           urgency.roleOf(control, task) == modCommon::ORANGE;
}

// Is somebody responsible still to approve it, or to look after it?
bool isLeftTo(const TasksRequest &request, const Ctrl &control, const QStringList &responsible) {
    const QStringList approved = control.Approvs.split(u',', Qt::SkipEmptyParts);
    // A person asked for must be among the responsible ones and, with notApproved, must not have
    // approved yet.
    if (!request.responsible.isEmpty())
        return responsible.contains(request.responsible) &&
               !(request.notApproved && approved.contains(request.responsible));
    // With a and b responsible, an inspection approved by a stays because b is left; approved by
    // both, it goes. One without any approval stays even if nobody is responsible.
    return !request.notApproved || approved.isEmpty() ||
           std::any_of(responsible.begin(), responsible.end(),
                       [&](const QString &person) { return !approved.contains(person); });
}

void keepResponsible(QList<ListedTask> &rows, const TasksRequest &request) {
    if (request.responsible.isEmpty() && !request.notApproved)
        return;
    // Collects the tasks first, so that one call gets the persons for all rows.
    QSet<QString> tasks;
    for (const ListedTask &row : std::as_const(rows))
        tasks << row.task->Id;
    const taskParts::ByTask persons = Caup::partsOf(tasks.values());
    rows.removeIf(
        [&](const ListedTask &row) { return !isLeftTo(request, row.control, persons.value(row.task->Id)); });
}

// In the texts of a task or in its result fields; with the word NN in the texts, and a field has a value.
void keepFound(QList<ListedTask> &rows, const TasksRequest &request) {
    if (request.search.isEmpty())
        return;
    const QString withValue = u"NN"_s; // some write it in angle brackets
    // The blanks around the replaced word separate it from text that is typed directly against it.
    QStringList words = QString(request.search).replace(u"<NN>"_s, u" NN "_s).split(u' ', Qt::SkipEmptyParts);
    const bool needsValue = words.removeAll(withValue) > 0;
    const QString text = words.join(u' ');
    QSet<QString> found;
    QHash<QString, QStringList> inFields; // by task
    for (const ListedTask &row : std::as_const(rows)) {
        const QStringList texts{row.control.Id_Task,   row.task->DescByLang(request.language),
                                row.control.Id_Author, row.control.Id_Mod,
                                row.task->Comment,     row.control.PN};
        const bool isInTexts = Pieces::StrIncludesWords(texts.join(u'|'), false, {text});
        // Without NN a hit in the texts is enough, and only the misses are looked up in the
        // fields. With NN it is the other way round: only hits go on, to see whether a field has a
        // value, and misses are dropped.
        if (isInTexts && !needsValue)
            found << row.control.Id;
        else if (isInTexts == needsValue)
            inFields[row.task->Id] << row.control.Id;
    }
    // The rows come from a single table, so the first one tells for all whether the values are in
    // history. If there are no rows, the loop isn't entered and first() isn't reached.
    for (auto task = inFields.cbegin(); task != inFields.cend(); ++task)
        found |= Ctrl::TextIsInFields(task.key(), task.value(), needsValue ? withValue : text, request.field,
                                      rows.first().isOld ? u"CtFi_h"_s : u"CtFi"_s);
    rows.removeIf([&](const ListedTask &row) { return !found.contains(row.control.Id); });
}

// What asks for attention comes before what is late, and that before the rest.
int rankOf(int colorRole) {
    static const QList<int> order{modCommon::LIGHT_ORANGE, modCommon::RED, modCommon::GREEN,
                                  modCommon::YELLOW, modCommon::ORANGE};
    // A role that isn't in the list gives -1, which is raised to 0, the rank of LIGHT_ORANGE.
    return std::max(0, int(order.indexOf(colorRole)));
}

// What the ordering compares, worked out once for each row; row is the index in the unsorted list.
struct Place {
    qint64 due;
    int rank;
    bool isPrior;
    qsizetype row;
};

// By time; of two tasks the more urgent one may pass others. That is no order between any two rows, so each
// one goes to its place from below.
QList<ListedTask> inOrder(const QList<ListedTask> &rows) {
    // An insertion sort, because std::sort needs a consistent order. A row moves up until it meets
    // one it can't pass: after 10 and 30, a due stamp of 20 passes 30 and stops behind 10. With
    // equal stamps and no advantage in rank, rows keep the order in which they came.
    std::vector<Place> places;
    places.reserve(rows.size());
    for (qsizetype i = 0; i < rows.size(); ++i) {
        const Place next{rows[i].due().toLongLong(), rankOf(rows[i].colorRole), rows[i].task->Prior == 1, i};
        const auto passes = [&](const Place &other) {
            return next.due < other.due || (next.rank < other.rank && next.isPrior < other.isPrior &&
                                            rows[i].control.Id_Task < rows[other.row].control.Id_Task);
        };
        auto at = places.end();
        while (at != places.begin() && passes(*(at - 1)))
            --at;
        places.insert(at, next);
    }
    QList<ListedTask> sorted;
    sorted.reserve(rows.size());
    for (const Place &place : places)
        sorted << rows[place.row];
    return sorted;
}

QList<ListedTask> tasksIn(const QString &table, const TasksRequest &request, TaskUrgency &urgency,
                          qsizetype most) {
    QList<ListedTask> rows;
    QList<Ctrl> controls;
    do {
        // The next page starts behind the last row read, not behind the last one that passed the
        // filters; otherwise rows would be read again. An empty Ctrl stands for the beginning.
        controls = controlsOf(request, table, controls.isEmpty() ? Ctrl() : controls.last());
        const Tasks tasks = tasksOf(controls);
        QList<ListedTask> found;
        for (const Ctrl &control : std::as_const(controls)) {
            const auto task = tasks.value(control.Id_Task.toUpper());
            if (task && isFor(*task, request, urgency) && hasStatus(control, *task, request, urgency))
                found << ListedTask{.control = control, .task = task, .isOld = table != u"Ctrl"};
        }
        // These two ask the database, so they come after the checks above have thinned out the
        // page.
        keepResponsible(found, request);
        keepFound(found, request);
        rows += found;
    } while (controls.size() == mostRows && rows.size() < most);
    // A page is filtered as a whole and may exceed the room left; the rows at its end are cut off.
    rows.resize(std::min(rows.size(), most));
    return rows;
}

} // namespace

// Of too many the present ones count.
QList<ListedTask> LoadTasks(const TasksRequest &request) {
    if (request.to.isEmpty())
        return {};
    TaskUrgency urgency(request.userTeams);
    QList<ListedTask> rows;
    const QStringList tables = realTime::tablesSince(u"Ctrl"_s, request.from);
    // Starting from the last table gives its rows the room first. If it yields 30000, the one
    // before may add 2768. Putting each result in front restores the order of the tables.
    for (qsizetype i = tables.size(); i > 0 && rows.size() < mostRows; --i)
        rows = tasksIn(tables[i - 1], request, urgency, mostRows - rows.size()) + rows;
    // Has to come before inOrder, which ranks the rows by their role.
    for (ListedTask &row : rows)
        row.colorRole = urgency.roleOf(row.control, *row.task);
    return inOrder(rows);
}

QHash<QString, QString> FirstDueTasks(const QStringList &machines, const QString &from, const QString &to) {
    QHash<QString, QString> first;
    if (machines.isEmpty())
        return first;
    // Pending inspections that are due within the range, on the machines asked for.
    QList<Ctrl> controls = record::load<Ctrl>(
        {.table = u"Ctrl"_s, .where = machineRanges(machines, from, to) + u" AND Status=0"_s});
    // Some may wait for days: the last one of each task counts whenever it was due.
    controls += record::loadFrom<Ctrl>(
        u"SELECT c.* FROM z9caut t JOIN z9ctrl c ON c.Id=(SELECT l.Id FROM z9ctrl l WHERE l.Id_Task=t.Id AND "
        "l.MachDate<CONCAT(SUBSTRING_INDEX(t.Id,'-',1),%1) ORDER BY l.MachDate DESC LIMIT 1) WHERE "
        "c.Status=0 "
        "AND SUBSTRING_INDEX(t.Id,'-',1) IN (%2)"_s.arg(sqlText(to), sqlTextList(machines)));
    const Tasks tasks = tasksOf(controls);
    TaskUrgency urgency({});
    for (const Ctrl &control : controls) {
        ListedTask row{control, tasks.value(control.Id_Task.toUpper())};
        // This creates an entry for the machine even if no due stamp follows, so the result may
        // hold empty texts.
        QString &due = first[row.machine()];
        // An inspection that isn't earlier than the one known can't change the result, which
        // spares working out its role. That also makes those found by both queries harmless.
        if (!row.task || (!due.isEmpty() && due <= row.due()))
            continue;
        // isClosed reads the role, so it has to be set first; with the default, those past their
        // tolerance would count as open.
        row.colorRole = urgency.roleOf(control, *row.task);
        if (!row.isClosed())
            due = row.due();
    }
    return first;
}

// The time is taken once, so that all rows of a list are judged by the same moment.
TaskUrgency::TaskUrgency(const QString &userTeams) : m_userTeams(userTeams), m_now(Regional::SafeNow()) {}

float TaskUrgency::rateOf(const QString &machine) {
    if (const auto known = m_rates.constFind(machine); known != m_rates.constEnd())
        return *known;
    float cycleT = 0, cycleQ = 0;
    // A rate of 0 means that none is known. It is remembered too, so that such a machine isn't
    // looked up again for each row. In the fallback, a CycleQ of 30 and a CycleT of 60 give 0.5.
    float rate = Mach::GetNPC(machine, cycleT, cycleQ);
    // Many machines only have standards for their products.
    if (Macs present; rate == 0 && present.GetRecordById(machine) && present.CycleT != 0)
        rate = present.CycleQ / present.CycleT;
    return *m_rates.insert(machine, rate);
}

// Lapsed and Attention decide the role by themselves; for the other states it follows from the due
// stamp, the intervals, the tolerance and, for the user's own teams, the shift.
int TaskUrgency::roleOf(const Ctrl &control, const Caut &task) {
    if (control.Status == Ctrl::Lapsed)
        return modCommon::ORANGE;
    if (control.Status == Ctrl::Attention)
        return modCommon::LIGHT_ORANGE;
    const QString machine = VarnekUtiCommon::WithoutStamp(control.MachDate);
    modCommon::DueTask due{
        .due = VarnekUtiCommon::StampToDate(VarnekUtiCommon::StampOf(control.MachDate)),
        .interval = {task.EvQ, task.EvM, task.EvProdM},
        .toleranceAfter = task.AToler,
        .team = task.Id_Team,
        .userTeams = m_userTeams,
    };
    // Only what a team has to do in this shift depends on the shift.
    if (task.isPeriodic() && m_userTeams.split(u',').contains(task.Id_Team) && !task.Id_Team.isEmpty()) {
        // Only the last shift is kept. It serves again as long as the machine is the same and the
        // due time lies within it, which suits rows that come sorted by machine and time.
        if (machine != m_shiftMachine || !m_shift.contains(due.due)) {
            m_shift = Shif::PeriodAt(machine, due.due);
            m_shiftMachine = machine;
        }
        due.shiftStart = m_shift.start;
        due.shiftEnd = m_shift.end;
    }
    const float rate = task.EvQ == 0 ? 0 : rateOf(machine);
    // Without a rate a quantity can't be turned into time, so that interval is taken out.
    if (rate == 0)
        due.interval.quantity = 0; // nobody knows how long it takes: it stays open
    const int role = modCommon::TaskDueState(m_now, rate, due).colorRole;
    // WHITE is turned into ORANGE, so isClosed treats such an inspection as closed and the filter
    // for attention keeps it.
    return role == modCommon::WHITE ? modCommon::ORANGE : role;
}
