// In whose place the rows of a file come, and what they leave as it was.
#include "scheduling/frmSchedule_fileImport.h"
#include "core/common/Regional.h"
#include "core/common/capitals.h"
#include "core/db/requireAnswer.h"
#include "core/lang/VarnekLan.h"
#include "core/lang/confirmDeletion.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "core/ui/typedValues.h"
#include "data/area/LiMa.h"
#include "data/machine/productStandards.h"
#include "data/order/Scst.h"
#include "data/people/Pers.h"
#include "data/people/rights.h"
#include "data/recordsById.h"
#include "scheduling/orderChanges.h"
#include "scheduling/scheduleFields.h"
#include "scheduling/scheduleTimes.h"

using namespace Qt::StringLiterals;

// Takes the rows of an order file into the schedule, as new orders or in place of orders that
// exist. findDeleted and findRenumbered have to ask the planner first, because take reads the
// answers from m_deleted and m_renumbered. For each row, take collects the orders of its number in
// a Former, turns the row away if they are locked or were changed by others, and lets import
// replace or insert. removeMissing and link come after the last row, since they work on what is
// left in m_formers and on the ids in m_newIds.
void describePlace(PlannedOrder &planned) {
    const auto descriptionOf = [](const QString &table, const QString &id) {
        return id.isEmpty() ? QString() : VarnecPDB::LookupFieldValue(table, u"Id="_s + id, u"Desc"_s);
    };
    planned.texts.lineDescription = descriptionOf(u"Line"_s, planned.order.Id_Line);
    planned.texts.machineDescription = descriptionOf(u"Mach"_s, planned.order.Id_Mach());
}

// The order of the members matters: originals and links are loaded with the keys in m_named, and
// the reader's callback goes through originalOf, which needs both. The callback holds this, so the
// object must not be copied or moved.
frmSchedule::FileImport::FileImport(frmSchedule &form, const QStringList &rows, bool replaces)
    : f(form), m_replaces(replaces), m_named(OrderImport::keys(rows)),
      m_originals(record::loadByIds<sche>(m_named.uniqueKeys())),
      m_links(Scsc::PredecessorsOf(m_named.uniqueKeys())),
      m_reader([this](const QString &key) { return originalOf(key); }),
      m_earlier(VarnecPDB::PdbFolder() + u"/ImportedOrders.ini"_s, QSettings::IniFormat) {
    // A failed query looks like orders that are gone, and isThere would then take stored orders
    // for deleted ones.
    requireAnswer();
    m_reader.learnNumbers(rows);
    // In capitals, because findReplaced looks numbers up here by exact match before it walks
    // through the list.
    for (const sche::Row &row : f.m_orders.rows())
        m_shown << inCapitals(row.order.OrderId);
}

// Puts the row in place of the order on trial and compares the columns, so what inPlaceOf keeps
// from the order doesn't count as a change.
static bool changes(const ImportedOrder &row, const sche &order) {
    return !orderChanges::columns(order, orderChanges::inPlaceOf(order, row.planned.order), false).isEmpty();
}

// Somebody has made or changed the order after that moment.
static bool isLaterWork(const sche &order, const QString &moment) {
    // An order that was never modified is judged by when it was made. The stamps are compared as
    // text, and work of the very same moment doesn't count as later.
    const QString &last = order.Modified.isEmpty() ? order.Created : order.Modified;
    return moment < last;
}

static bool isWorkOfOthers(const sche &order) {
    return (order.Modified.isEmpty() ? order.Id_Author : order.Id_Mod) != program().person.Id;
}

// Expects an order that findReplaced has locked: it has begun or gone further, or else the planner
// lacks the right to it.
static QString whyLocked(const sche &order, const QString &orderId) {
    return order.Status >= Scst::Working
               ? VarnekLan::GetMessageText(u"ImportLeavesOrder"_s, orderId, Scst::StatusText(order.Status))
               : VarnekLan::GetMessageText(u"NotOwner"_s) + u' ' + orderId;
}

// A row that is turned away leaves a line in faults and still returns true, so the import goes on
// with the next one. False comes from import alone, when a new order isn't inserted.
bool frmSchedule::FileImport::take(const QString &text, const QString &place, QStringList &faults) {
    const Answers answers;
    QString fault;
    auto row = m_reader.read(text, fault);
    if (!row) {
        faults << place + fault;
        // One unreadable row is enough to keep removeMissing from deleting anything.
        m_isReadable = false;
        return true;
    }
    if (m_deleted.contains(row->key))
        return true;
    // The area has to fit the machine before the row is compared with orders, else a machine that
    // has moved to another area would look like a change by the planner.
    followMachine(*row);
    takeStandard(*row);
    const QString orderId = row->planned.order.OrderId;
    // A renumbered order is sought under its former number, where its own place is. The pointer
    // goes into m_formers, so formerOf must not add another number before its last use below.
    Former *const former = m_replaces ? &formerOf(m_renumbered.value(row->key, orderId)) : nullptr;
    if (const sche *locked = former ? lockedFor(*former, *row) : nullptr) {
        if (changes(*row, row->original)) // lists that were exported have rows of orders that run, too
            faults << place + whyLocked(*locked, orderId);
        return true;
    }
    // From here on the order is no longer in former.left. Even if the row is refused below,
    // neither standForAll nor removeMissing will delete that order.
    const auto replaced = former ? takePlace(*former, *row) : std::nullopt;
    const bool isChanged = row->wasExported && (!replaced || changes(*row, *replaced));
    if (replaced && isChanged) {
        // The list doesn't hear when orders are changed, not even by its own planner.
        const sche stored = m_originals.value(replaced->Id.toUpper(), *replaced);
        // Later work of others refuses the row. Later work of the planner's own, or a change not
        // saved yet, gives way to the file and is mentioned in the notes, unless the order is
        // still just as an earlier import has left it.
        const bool isLater = isLaterWork(stored, row->changed);
        if (isLater && isWorkOfOthers(stored)) {
            faults << place + VarnekLan::GetMessageText(u"ChangedElsewhere"_s) + u' ' + orderId;
            return true;
        }
        if ((isLater || f.m_pending.order(replaced->Id)) && !isAsImported(*replaced))
            m_undone << orderId;
    }
    answers.require(); // else an order might lose its cycle
    if (!import(*row, replaced))
        return false;
    const sche &imported = row->planned.order;
    const QString id = imported.Id;
    // The second of two rows of one's own with the same number finds the order that the first one
    // made. The message names the place of the first, as that is the row that lost.
    if (replaced && replaced->Id == former->latest &&
        !orderChanges::columns(*replaced, imported, false).isEmpty())
        faults << former->place + VarnekLan::GetMessageText(u"LaterRowCounts"_s, orderId);
    // Kept for the next import: if the order still has this plan then, isAsImported knows that
    // nobody's work is undone.
    if (isChanged)
        m_given.insert(u"Plan/"_s + id, {orderChanges::planOf(imported)});
    // A new order is compared with an empty one, so its machine and product count as changed and
    // are checked.
    checkStandard(imported, replaced.value_or(sche()));
    // The row was read all the same, so this goes to the notes and not to the faults.
    if (!fault.isEmpty())
        m_unread << place + fault;
    if (former && !row->wasExported)
        standForAll(*former, id, place);
    // Of several exported rows with one key the first gives the id that others wait for. Of rows
    // of one's own it is the last, as insert overwrites.
    if (!row->key.isEmpty() && !(row->wasExported && m_newIds.contains(row->key))) // the others are copies
        m_newIds.insert(row->key, id);
    // When a later row has taken the same order, its predecessors count and those of the earlier
    // row must not be linked, too.
    m_linked.removeIf([&](const ImportedOrder &other) { return other.planned.order.Id == id; });
    // An exported row is kept even without predecessors, because that is how the file says that
    // links are to go. A row of one's own without any leaves the links alone.
    if (row->wasExported || !row->predecessors.isEmpty())
        m_linked << *row;
    return true;
}

// Orders that have rows of their own stay: those say what becomes of them.
void frmSchedule::FileImport::standForAll(Former &former, const QString &id, const QString &place) {
    former.latest = id;
    former.place = place;
    // The exchange empties former.left before the loop, so orders with rows of their own can be
    // put back while it runs.
    for (const sche &other : std::exchange(former.left, {})) {
        if (m_named.contains(other.Id))
            former.left << other;
        else
            f.removeOrder(other.Id);
    }
}

// Parts of an order that the file has no more. A row that can't be read may stand for one, and what the list
// doesn't show may not have been exported.
void frmSchedule::FileImport::removeMissing() {
    if (!m_isReadable)
        return;
    QStringList missing, names;
    for (const Former &former : std::as_const(m_formers)) {
        // If one order of the number is locked, the others stay as well. Numbers that no row has
        // asked for have no Former and are not touched.
        for (const sche &order : former.locked.isEmpty() ? former.left : QList<sche>()) {
            if (f.m_orders.rowOf(order.Id) < 0 || m_renumbered.contains(order.Id))
                continue;
            missing << order.Id;
            names << QStringList{order.OrderId, order.Id_Mach(), order.Id_Prod}.join(u", "_s);
        }
    }
    if (missing.isEmpty() ||
        VarnekLan::ShowMessage(u"DeleteMissingParts"_s, VarnekLan::FirstNames(names)) != VarnekLan::Yes)
        return;
    for (const QString &order : std::as_const(missing))
        f.removeOrder(order);
}

// Whoever waits for an order that is still there waits for that one, not for a copy of its row.
void frmSchedule::FileImport::link(QStringList &faults) {
    // Links wait until the last row is in, because a row may name a predecessor that comes further
    // down in the file.
    QStringList successors;
    for (const ImportedOrder &order : std::as_const(m_linked))
        successors << order.planned.order.Id;
    const auto stored = Scsc::PredecessorsOf(successors);
    requireAnswer();
    for (ImportedOrder &order : m_linked) {
        // A key of the file becomes the id of an order. With replacing, an order that is still
        // there keeps its key; otherwise the new id of its row is taken, and a key without one
        // stays as it is.
        for (QString &key : order.predecessors)
            key = m_replaces && isThere(key) ? key : m_newIds.value(key, key);
        dropOtherLinks(order, stored.value(order.planned.order.Id.toUpper()));
    }
    // Old links of all orders go before the first new one comes. If A waited for B and the file
    // now says that B waits for A, adding first would find a ring and refuse the link.
    for (const ImportedOrder &order : std::as_const(m_linked))
        addLinks(order, faults);
}

// --- In whose place a row comes

// Somebody has deleted them since the list was exported, or a plan is to be brought back.
void frmSchedule::FileImport::findDeleted() {
    // Leaves in m_deleted the orders whose rows take is to skip without a message: those found in
    // the history, and those the planner doesn't want back.
    const auto isNamed = [&](const sche &order) { return m_named.contains(order.Id); };
    QStringList missing, names;
    for (const QString &id : m_named.uniqueKeys()) {
        if (!isThere(id))
            missing << id;
    }
    if (missing.isEmpty())
        return;
    // What has ended long ago is history, and stays there.
    for (const sche &order :
         record::load<sche>({.table = u"Sche_h"_s, .where = u"Id IN (%1)"_s.arg(sqlTextList(missing))}))
        m_deleted << order.Id;
    requireAnswer();
    QSet<QString> deleted;
    for (const auto &[id, number] : m_named.asKeyValueRange()) {
        // An order of the number without a row of its own may be the successor of the missing one.
        // The planner isn't asked then, and take lets the row have that place. formerOf may move
        // its entries, so the reference holds just for this round.
        const Former &present = formerOf(number);
        if (isThere(id) || m_deleted.contains(id) ||
            !std::ranges::all_of(present.left + present.locked, isNamed))
            continue; // there may be another one in its place
        names << number;
        deleted << id;
    }
    names.sort();
    if (!names.isEmpty() &&
        VarnekLan::ShowMessage(u"RestoreOrders"_s, VarnekLan::FirstNames(names)) != VarnekLan::Yes)
        m_deleted += deleted;
}

// An order whose only row has another number now may be the same one, or a new one that was made from it.
void frmSchedule::FileImport::findRenumbered() {
    QStringList names;
    QHash<QString, QString> renumbered;
    for (const QString &id : m_named.uniqueKeys()) {
        // With Yes, an order that went from A-1 to A-2 is sought by take under A-1 and replaced
        // there. Without it, take looks under A-2 and makes a new order if no place is free there.
        const QString former = inCapitals(originalOf(id).order.OrderId), present = m_named.value(id);
        // Two rows with one key are an order and its copy, so a new number on one of them doesn't
        // mean that the order was renumbered.
        if (m_named.count(id) != 1 || !isThere(id) || OrderImport::isSame(present, former) ||
            present.isEmpty())
            continue;
        names << former + u" → "_s + present;
        renumbered.insert(id, former);
    }
    names.sort();
    if (!names.isEmpty() &&
        VarnekLan::ShowMessage(u"OrdersRecoded"_s, VarnekLan::FirstNames(names)) == VarnekLan::Yes)
        m_renumbered = renumbered;
}

// The search is done once for each number and then kept, because takePlace and standForAll use up
// former.left. A new search would offer the same places again.
frmSchedule::FileImport::Former &frmSchedule::FileImport::formerOf(const QString &orderId) {
    if (!m_formers.contains(orderId)) {
        Former former;
        findReplaced(orderId, former);
        m_formers.insert(orderId, former);
    }
    return m_formers[orderId];
}

// Takes what the list shows first, with its unsaved changes, then stored orders that the list
// doesn't show. orderId has to be in capitals, as in m_shown.
void frmSchedule::FileImport::findReplaced(const QString &orderId, Former &former) const {
    const auto add = [&](const sche &order) {
        // Who plans the area may replace what hasn't begun. Others may replace just their own
        // drafts, so a colleague's draft is locked for them.
        const bool mayReplace = modMain::UserHasLineRole(Pers::SchedulesAreas, order.Id_Line)
                                    ? order.Status < Scst::Working
                                    : order.Status == Scst::Draft && order.Id_Author == program().person.Id;
        (mayReplace ? former.left : former.locked) << order;
    };
    for (int row = 0; m_shown.contains(orderId) && row < int(f.m_orders.rows().size()); ++row) {
        const sche &shown = f.m_orders.order(row);
        if (shown.OrderId.compare(orderId, Qt::CaseInsensitive) != 0)
            continue;
        add(shown);
    }
    const QList<sche> sameNumber = sche::GetScheIdAndStatusByOrderId(orderId);
    requireAnswer(); // else there would be two of them
    for (const sche &found : sameNumber) {
        // The list already gave the ones it shows, and an order deleted here but not yet saved
        // must not offer its place.
        if (f.m_orders.rowOf(found.Id) >= 0 || f.m_pending.isDeleted(found.Id))
            continue;
        sche stored;
        // An order may vanish between the two queries and is left out then. requireAnswer tells
        // that from a failed query.
        if (stored.GetRecordById(found.Id))
            add(stored);
        requireAnswer();
    }
}

// A row that was exported stands for its own order, another one for all of its number that have none.
const sche *frmSchedule::FileImport::lockedFor(const Former &former, const ImportedOrder &row) const {
    // While its own order is there, an exported row isn't held up by another locked one of the
    // same number. The pointer returned goes into former.locked.
    const bool hasOwn = row.wasExported && isThere(row.key);
    const auto locked = std::ranges::find_if(former.locked, [&](const sche &order) {
        return hasOwn ? order.Id == row.key : !m_named.contains(order.Id);
    });
    return locked == former.locked.end() ? nullptr : &*locked;
}

// Nobody has changed it since a file was imported.
bool frmSchedule::FileImport::isAsImported(const sche &order) const {
    // Without an entry from an earlier import, value(0) is an empty text.
    return givenEarlier(u"Plan/"_s + order.Id).value(0) == orderChanges::planOf(order);
}

// Nobody imports a file of last year again.
void frmSchedule::FileImport::remember() {
    constexpr int usefulDays = 100;
    const QDateTime now = Regional::SafeNow();
    const auto dayOf = [](const QDateTime &moment) { return VarnekUtiCommon::DateToStamp(moment).left(8); };
    for (const QString &name : m_earlier.allKeys()) {
        // The day comes first in each entry and is compared as text. An entry that is exactly 100
        // days old stays, one of 101 days goes.
        if (m_earlier.value(name).toStringList().value(0) < dayOf(now.addDays(-usefulDays)))
            m_earlier.remove(name);
    }
    for (const auto &[name, values] : m_given.asKeyValueRange())
        m_earlier.setValue(name, QStringList(dayOf(now)) + values);
}

bool frmSchedule::FileImport::isThere(const QString &id) const {
    // Deleted but not yet saved counts as gone. The originals have their keys in capitals, hence
    // toUpper.
    return f.m_orders.rowOf(id) >= 0 || (m_originals.contains(id.toUpper()) && !f.m_pending.isDeleted(id));
}

// As the planner sees it. An empty one: there is none any more.
sche::Row frmSchedule::FileImport::originalOf(const QString &id) const {
    if (const int shown = f.m_orders.rowOf(id); shown >= 0)
        return f.m_orders.at(shown);
    // An order outside the list is turned into a row by the same method that fills grids, in a
    // table of its own, with the links loaded at the start.
    sche::GridRows stored;
    const sche order = m_originals.value(id.toUpper());
    const QList<Scsc> links = m_links.value(id.toUpper());
    order.InsGrdRec({}, f.m_orders.sortColumn(), stored, &links);
    return stored.rows.value(0);
}

// Somebody may have put the machine into another area since the list was exported, or chosen another machine.
void frmSchedule::FileImport::followMachine(ImportedOrder &row) const {
    sche &order = row.planned.order;
    const sche &original = row.original;
    // If only the area differs, it is the machine that went elsewhere: a list exported with M1 in
    // area A gets area B when the order now has M1 in B. If the row names another machine, the
    // first area of that machine is taken.
    const bool hasMoved = original.Id_Mach() != order.Id_Mach();
    if (order.Id_Mach().isEmpty() || (!hasMoved && original.Id_Line == order.Id_Line) ||
        LiMa::MachineBelongsToLine(true, order.Id_Mach(), order.Id_Line))
        return;
    const QString line = hasMoved ? LiMa::MachineGetLines(order.Id_Mach()).value(0) : original.Id_Line;
    if (line.isEmpty())
        return;
    order.Id_Line = line;
    describePlace(row.planned);
}

static bool isSameProduct(const sche &order, const sche &other) {
    return order.Id_Prod.compare(other.Id_Prod, Qt::CaseInsensitive) == 0;
}

static bool hasOtherStandard(const sche &order, const sche &former) {
    return order.Id_Mach().compare(former.Id_Mach(), Qt::CaseInsensitive) != 0 ||
           !isSameProduct(order, former);
}

static void takeCycle(sche &order) {
    const modMain::Cycle cycle = modMain::CycleOf(order.Id_Mach(), order.Id_Prod, order.PlannedDate());
    order.CycleT = cycle.time;
    order.CycleQ = cycle.quantity;
}

// What a list of one's own leaves empty is that of the order in whose place the row comes.
static void takeUntold(const sche &former, ImportedOrder &row) {
    sche &order = row.planned.order;
    if (row.untold.isEmpty())
        return;
    const Answers answers;
    // The machine has to be filled in first. Left empty, it would differ from the former one in
    // hasOtherStandard, and the cycle would be looked up for no machine. MachDate holds the
    // machine with the planned date behind it.
    if (row.untold.contains("Id_Mach") && !former.Id_Mach().isEmpty()) {
        order.MachDate = former.Id_Mach() + order.PlannedDate();
        order.Id_Line = former.Id_Line;
        describePlace(row.planned);
    }
    orderChanges::copy(row.untold, former, order);
    // The copied cycle belongs to the former machine and product, so it is replaced if the row
    // names others.
    if (row.untold.contains("CycleT") && hasOtherStandard(order, former))
        takeCycle(order);
    order.setPlannedDate(orderChanges::withSeconds(order.PlannedDate(), former.PlannedDate()));
    modGUI_Uti::ComputeScheduleTimes(order);
    answers.require();
}

// The cycle in the list is that of the former machine and product, unless somebody has changed it, too.
void frmSchedule::FileImport::takeStandard(ImportedOrder &row) {
    sche &order = row.planned.order;
    const sche &original = row.original;
    const bool hasCycle =
        qFuzzyCompare(original.CycleT, order.CycleT) && qFuzzyCompare(original.CycleQ, order.CycleQ);
    // Example: an order on M1 with cycle 30 comes back with M2 and still 30. The cycle equals the
    // original's but the machine doesn't, so 30 is M1's and the one of M2 is taken, say 20.
    const bool isFormer = hasCycle && !original.Id.isEmpty() && hasOtherStandard(order, original);
    const QStringList cells{order.Id_Mach(), order.Id_Prod, VarnekUtiCommon::FieldToText(order.CycleT),
                            VarnekUtiCommon::FieldToText(order.CycleQ)};
    // The same file again: the order now has M2 and 20, the row still M2 and 30. That looks like a
    // cycle typed by somebody, but the cells equal those noted the first time, so the order's 20
    // is kept.
    if (order.Id_Mach().isEmpty() || !row.wasExported ||
        (!isFormer && (hasCycle || givenEarlier(u"Cycle/"_s + row.key) != cells)))
        return;
    m_given.insert(u"Cycle/"_s + row.key, cells);
    if (hasOtherStandard(order, original))
        takeCycle(order);
    else
        orderChanges::copy({"CycleT", "CycleQ"}, original, order);
    modGUI_Uti::ComputeScheduleTimes(order);
}

void frmSchedule::FileImport::checkStandard(const sche &order, const sche &former) {
    const QString machine = order.Id_Mach();
    // Each pair of machine and product is asked about once, however many rows have it.
    if (!machine.isEmpty() && hasOtherStandard(order, former) &&
        !m_hasStandard[machine].contains(order.Id_Prod))
        m_hasStandard[machine][order.Id_Prod] = modMain::MayMake(machine, order.Id_Prod, order.PlannedDate());
}

QStringList frmSchedule::FileImport::notes() const {
    QStringList all;
    for (const auto &[machine, products] : m_hasStandard.asKeyValueRange()) {
        // keys(false) gives the products for which MayMake said no.
        if (const QStringList missing = products.keys(false); !missing.isEmpty())
            all << VarnekLan::GetMessageText(u"ProductHasNoStandard"_s,
                                             VarnekLan::FirstNames(missing).replace(u'\n', u", "_s), machine);
    }
    if (!m_undone.isEmpty())
        all << VarnekLan::GetMessageText(u"FileUndoesChanges"_s, VarnekLan::FirstNames(m_undone));
    if (!m_unread.isEmpty())
        all << VarnekLan::GetMessageText(u"22"_s, VarnekLan::FirstNames(m_unread),
                                         modMain::valueTypeName(VarnekUtiCommon::TimeWithSecondsValue));
    return all;
}

// Nothing: there is none any more.
std::optional<sche> frmSchedule::FileImport::takePlace(Former &former, const ImportedOrder &row) const {
    // The last row's order is read from the list again, so the next row is compared with what that
    // row made of it.
    if (!row.wasExported && !former.latest.isEmpty()) // of several rows the last one counts
        return f.m_orders.order(f.m_orders.rowOf(former.latest));
    // Its own order comes first, then the first one without a row of its own. Orders that other
    // rows name are left for those rows. takeAt keeps two rows from getting the same place.
    auto place = std::ranges::find(former.left, row.key, &sche::Id);
    if (place == former.left.end())
        place =
            std::ranges::find_if(former.left, [&](const sche &order) { return !m_named.contains(order.Id); });
    return place == former.left.end() ? std::nullopt
                                      : std::optional(former.left.takeAt(place - former.left.begin()));
}

// An order that exists keeps what the file doesn't tell.
bool frmSchedule::FileImport::import(ImportedOrder &row, const std::optional<sche> &replaced) {
    PlannedOrder &planned = row.planned;
    if (replaced) {
        // Must come before inPlaceOf, else cells that the list left empty would be taken for
        // values of the row.
        takeUntold(*replaced, row);
        planned.order = orderChanges::inPlaceOf(*replaced, planned.order);
        const bool isShown = f.m_orders.rowOf(replaced->Id) >= 0;
        // An unchanged order that isn't shown goes on nevertheless: it has to be in the list for
        // takePlace and addLinks to find it there.
        if (isShown && orderChanges::columns(*replaced, planned.order, false).isEmpty())
            return true;
        planned.belongings = f.m_pending.belongingsOf(replaced->Id);
        // Another product needs a new name for its materials. If the product is again the one that
        // is stored, the name is empty.
        if (!isSameProduct(planned.order, *replaced)) // which tells what it needs, unless it comes back
            planned.belongings.materials =
                isSameProduct(planned.order, m_originals.value(replaced->Id.toUpper()))
                    ? QString()
                    : modCommon::MakeUniqueName(program().device.CurrentDeviceId);
        if (!isShown)
            f.insertRow({.order = *replaced, .texts = planned.texts});
        f.replaceOrder(planned);
        return true;
    }
    const sche &original = row.original;
    // A row with the number of its original adds a part to that order when the file replaces.
    // Otherwise the fields are chosen as for a copy of a whole order.
    const bool isPart = m_replaces && original.OrderId == planned.order.OrderId;
    planned.belongings.fields =
        modGUI_Uti::FieldsToCopy(original, planned.order.Id_Prod, f.m_pending.belongingsOf(row.key).fields,
                                 isPart ? modGUI_Uti::CopyOf::Part : modGUI_Uti::CopyOf::Order);
    return f.InsertNew(planned);
}

// --- Links

// Which orders it waits for, the file tells. Of an order that was not shown the list knows no links.
void frmSchedule::FileImport::dropOtherLinks(const ImportedOrder &row, const QList<Scsc> &stored) {
    const QString successor = row.planned.order.Id;
    const sche::Row shown = f.m_orders.at(f.m_orders.rowOf(successor));
    const QStringList types = shown.texts.linkTypes.split(u',');
    QMap<QString, int> links;
    // Stored links come first and those of the list after them, so for a predecessor in both the
    // type in the list counts, with unsaved changes.
    for (const Scsc &link : stored)
        links.insert(link.Id_Pred, link.Type);
    int next = 0;
    for (const QString &predecessor : shown.texts.predecessors.split(u',', Qt::SkipEmptyParts))
        links.insert(predecessor, types.value(next++).toInt());
    for (const auto &[predecessor, type] : links.asKeyValueRange()) {
        const qsizetype wanted = row.predecessors.indexOf(predecessor);
        // A link whose type has changed is removed here like one that is gone. addLinks then finds
        // it missing and draws it with the new type.
        if (wanted >= 0 && row.linkTypes[wanted] == type)
            continue;
        f.g2aGantt1->removeLink(f.g2aGantt1->findRow(predecessor), f.g2aGantt1->findRow(successor));
        f.m_pending.removeLink(successor, predecessor);
        f.forgetLink(successor, predecessor);
    }
}

void frmSchedule::FileImport::addLinks(const ImportedOrder &row, QStringList &faults) {
    const QString successor = row.planned.order.Id;
    if (f.m_orders.rowOf(successor) < 0) // a later row has replaced it
        return;
    for (qsizetype i = 0; i < row.predecessors.size(); ++i) {
        const QString &predecessor = row.predecessors[i];
        // Read anew in each round, because changeLinks below replaces the row. That way a
        // predecessor named twice is linked once.
        const sche::Row shown = f.m_orders.at(f.m_orders.rowOf(successor));
        if (f.m_orders.rowOf(predecessor) < 0 || shown.texts.predecessors.split(u',').contains(predecessor))
            continue;
        const int type = row.linkTypes[i];
        // Refused when the orders would wait for each other. The other links of the row are still
        // tried.
        if (!f.m_pending.addLink({.Id_Sche = successor, .Id_Pred = predecessor, .Type = quint8(type)})) {
            faults << VarnekLan::GetMessageText(u"OrdersWaitForEachOther"_s) + u' ' + shown.order.OrderId;
            continue;
        }
        const QString link = VarnekUtiCommon::NextLetterCode();
        f.g2aGantt1->addLink(link, f.g2aGantt1->findRow(predecessor), f.g2aGantt1->findRow(successor));
        Gantt::ShowLinkType(f.g2aGantt1, link, type);
        // The chart and the pending changes have the link already; this brings the texts of the
        // list in line with them.
        f.changeLinks(successor, [&](QStringList &orders, QStringList &kinds) {
            orders << predecessor;
            kinds << QString::number(type);
        });
    }
}
