// Many new orders at once: lines of the clipboard, or rows of a file. They wait like any others.
#include "app/frmEnterNumber.h"
#include "comm/CommPort.h"
#include "core/common/Regional.h"
#include "core/common/capitals.h"
#include "core/db/requireAnswer.h"
#include "core/lang/VarnekLan.h"
#include "core/lang/confirmDeletion.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "core/system/RunTimeError.h"
#include "core/ui/gridBars.h"
#include "data/area/LiMa.h"
#include "data/machine/Mach.h"
#include "data/machine/productStandards.h"
#include "data/order/Scst.h"
#include "data/order/productTypes.h"
#include "data/people/Pers.h"
#include "data/people/rights.h"
#include "data/recordsById.h"
#include "platform/regional.h"
#include "platform/ui/clipboard.h"
#include "scheduling/OnlyUsable.h"
#include "scheduling/frmSchedule.h"
#include "scheduling/orderChanges.h"
#include "scheduling/scheduleCsv.h"
#include "scheduling/scheduleFields.h"

#include <QCoreApplication>

using namespace Qt::StringLiterals;

namespace {

void tellFaults(const QStringList &faults) {
    if (!faults.isEmpty())
        VarnekLan::ShowMessage(u"IncorrectImportData"_s, faults.join(u"\r\n"_s));
}

// What was done until the server was lost stays.
void noteFailure(QStringList &faults, const std::function<void()> &work) {
    try {
        work();
    } catch (const RunTimeError &failure) {
        faults << QString::fromUtf8(failure.what());
    }
}

// Whoever leaves a question or stops may not know what is missing.
void tellRest(qsizetype done, qsizetype all) {
    if (done < all)
        VarnekLan::ShowMessage(u"ImportEndedEarly"_s, QString::number(all - done), QString::number(all));
}

QString ask(const QString &title, int type, const QString &proposal, const QStringList &choices = {}) {
    constexpr int longest = 14;
    const QString text = VarnekLan::TranslateText(title);
    const EntryAnswer answer = the<frmEnterNumber>().InputForm({.prompt = text,
                                                                .title = text,
                                                                .type = type,
                                                                .maxLength = longest,
                                                                .proposal = proposal,
                                                                .values = choices});
    if (answer.cancelled)
        return {};
    return answer.text.isEmpty() ? answer.values.value(0) : answer.text;
}

// What the lines of the clipboard don't say, the same for all of them.
struct CommonValues {
    QString due; // stamp
    Prod product;
    QString priority;
};

// Without questions the first product of the area, due tomorrow. Nothing: there is no product, or the person
// has left a question.
std::optional<CommonValues> commonValues(const QString &line, const Pers &person, const QDateTime &now,
                                         bool asks) {
    CommonValues common{.due = VarnekUtiCommon::DateToStamp(now.addDays(1)), .priority = u"0"_s};
    if (asks) {
        const QString typed =
            ask(u"ColGanttDueDate"_s, VarnekUtiCommon::DateValue, localform::shortDate(now.addDays(1)));
        if (typed.isEmpty())
            return {};
        common.due = VarnekUtiCommon::DateToStamp(localform::toDate(typed).value_or(now));
    }
    const QList<MachineProduct> products = Prod::LoadForSelectionFiltered(
        {.line = line, .person = person.Id}, {.type = modMain::GoodProduct, .language = person.Lang});
    if (products.isEmpty()) {
        VarnekLan::ShowMessage(u"NoProductInArea"_s, line);
        return {};
    }
    QString productId = products.first().Id;
    if (asks) {
        QStringList choices;
        for (const MachineProduct &product : products)
            choices << product.Id + u'-' + product.Desc;
        productId = ask(u"ProductCode"_s, VarnekUtiCommon::ChoiceValue, {}, choices).section(u'-', 0, 0);
        if (!productId.isEmpty())
            common.priority = ask(u"ColGanttWBS"_s, VarnekUtiCommon::TextValue, {});
    }
    if (productId.isEmpty() || common.priority.isEmpty() || !common.product.GetRecord(productId))
        return {};
    return common;
}

// How long the machine takes for a piece, and the state in which it makes them.
void setMachineValues(sche &order, const QString &machine, const Pers &person) {
    const modMain::Cycle cycle = modMain::CycleOf(machine, order.Id_Prod, {});
    order.CycleT = cycle.time;
    order.CycleQ = cycle.quantity;
    order.Id_TU = person.Id_TU_Default_Based_On_Pers_Id_Proc(machine, person.Id_Proc);
}

} // namespace

// The button of the import stops it meanwhile.
class frmSchedule::Importing {
public:
    explicit Importing(frmSchedule &form)
        : f(form), m_only(std::in_place, &form, form.cmdImport), m_quiet(*form.m_orders.grid()) {
        f.m_isImporting = true;
        f.m_stops = false;
        f.cmdImport->setCaption(VarnekLan::TranslateText(u"Stop"_s));
        f.cmdImport->setIcon(IC_Close);
        f.g2aGantt1->beginUpdate();
    }
    ~Importing() {
        f.g2aGantt1->endUpdate();
        m_only.reset();
        f.cmdImport->setCaption(VarnekLan::TranslateText(u"cmdImport"_s));
        f.cmdImport->setIcon(IC_Sche_Import);
        f.m_isImporting = false;
        int first = f.m_orders.grid()->rows();
        while (first > 0 && !f.m_orders.at(first - 1).texts.mark.isEmpty())
            --first;
        f.m_orders.sortIn(first);
        f.m_orders.fitColumns();
        f.showPending();
        f.focusPlan(); // the button that stops it had the focus alone
    }
    Importing(const Importing &) = delete;
    Importing &operator=(const Importing &) = delete;

private:
    frmSchedule &f;
    std::optional<OnlyUsable> m_only;
    ui::RedrawOff m_quiet; // it takes longer than a row needs
};

void frmSchedule::importOrders() {
    if (m_isImporting) {
        m_stops = true;
        return;
    }
    if (clipboard::holdsText() && VarnekLan::ShowMessage(u"ClipboardImportConfirm"_s) == VarnekLan::Yes) {
        ImportFromClipboard(true);
        return;
    }
    cdi1->setFilter(u"CSV UTF-8 (Comma delimited)(*.csv)|*.csv"_s);
    cdi1->setFileName({});
    cdi1->showOpen();
    const QString path = cdi1->fileName();
    if (!path.endsWith(u".csv"_s, Qt::CaseInsensitive))
        return;
    cdi1->setInitDir(QFileInfo(path).path());
    ImportCsvFile(path);
}

// Lets the window hear of a press on Stop.
bool frmSchedule::goesOn(qsizetype done, qsizetype all, Progress &progress) {
    progress.show(double(done + 1) / double(all));
    QCoreApplication::processEvents();
    return !m_stops;
}

// --- Clipboard: each line is what an order is called

bool frmSchedule::ImportFromClipboard(bool asks) {
    const QStringList lines = clipboard::text().split(u"\r\n"_s, Qt::SkipEmptyParts);
    if (lines.isEmpty())
        return false;
    if (m_line.isEmpty()) {
        modGUI_Uti::SafeSetFocus(cmbLine);
        VarnekLan::ShowMessage(u"SelectArea"_s);
        return false;
    }
    const Pers &person = CurrentPerson();
    const QDateTime now = Regional::SafeNow();
    const auto common = commonValues(m_line, person, now, asks);
    if (!common)
        return false;

    PlannedOrder planned;
    sche &order = planned.order;
    order.Id_Prod = common->product.Id;
    if (!m_machine.isEmpty())
        setMachineValues(order, m_machine, person);
    order.MachDate = m_machine + VarnekUtiCommon::DateToStamp(now);
    order.Target = 1;
    order.DueDate = order.EstiDateTime = common->due;
    order.WBS = common->priority;
    order.EstiMethod = 1;
    order.Id_Line = m_line;
    order.Id_Author = person.Id;
    order.Created = VarnekUtiCommon::DateToStamp(now);
    planned.texts = {.lineDescription = cmbLine->text().mid(m_line.size() + 1),
                     .machineDescription =
                         m_machine.isEmpty() ? QString() : cmbMachine->text().mid(m_machine.size() + 1),
                     .productDescription = common->product.DescByLang(person.Lang),
                     .inPercent = common->product.InPct != 0};

    QStringList faults;
    qsizetype i = 0;
    {
        const Importing importing(*this);
        Progress progress(VarnekLan::GetMessageText(u"Importing"_s, lines.first()));
        for (; i < lines.size() && goesOn(i, lines.size(), progress); ++i) {
            constexpr qsizetype longest = 341; // of the column
            if (CommPort::ForbiddenChars(lines[i], true)) {
                faults << VarnekLan::TranslateText(u"IncorrectCharacter"_s) +
                              CommPort::ForbiddenChars_String() + u' ' + lines[i];
                continue;
            }
            order.Id = modCommon::MakeUniqueName(program().device.CurrentDeviceId);
            order.OrderId = VarnekUtiCommon::GetNowStamp() + VarnekUtiCommon::NextLetterCode();
            order.Comment = QString(lines[i]).remove(u'\t').left(longest);
            if (!planned.fields) // the answers count for all
                planned.fields = askFields(planned);
            if (!planned.fields || !InsertNew(planned))
                break;
        }
    }
    tellRest(i, lines.size());
    tellFaults(faults);
    return !m_pending.isEmpty();
}

// --- Files

// False after telling why not.
static bool readOrders(const QString &path, QStringList &rows) {
    QString error;
    if (!modGUI_Uti::ReadCsvFile(path, rows, &error) && !error.isEmpty()) {
        VarnekLan::ShowMessage(u"79"_s, path + u": "_s + error);
        return false;
    }
    if (!rows.isEmpty() && rows.takeFirst().count(u'\t') + 1 == OrderImport::columns)
        return true;
    VarnekLan::ShowMessage(u"CSVIncorrectColumns"_s, QString::number(OrderImport::columns));
    return false;
}

// Each row becomes a new order, or takes the place of one that has its number.
class frmSchedule::FileImport {
public:
    FileImport(frmSchedule &form, const QStringList &rows, bool replaces)
        : f(form), m_replaces(replaces), m_named(OrderImport::keys(rows)),
          m_originals(record::loadByIds<sche>(m_named.values())) {
        requireAnswer();
        for (const sche::Row &row : f.m_orders.rows())
            m_shown << inCapitals(row.order.OrderId);
    }
    bool take(const QString &text, const QString &place, QStringList &faults); // false: the planner stops
    void removeMissing();
    void link(QStringList &faults);

private:
    // The orders of one number.
    struct Former {
        QList<sche> left = {}; // in whose place no row has come yet
        QString latest = {};   // that of the last row
    };
    Former *formerOf(const QString &orderId);
    bool findReplaced(const QString &orderId, QList<sche> &orders) const;
    sche originalOf(const ImportedOrder &row) const;
    void followMachine(ImportedOrder &row) const;
    std::optional<sche> takePlace(Former &former, const ImportedOrder &row) const;
    bool import(ImportedOrder &row, const std::optional<sche> &replaced);
    void dropOtherLinks(const ImportedOrder &row, const QList<Scsc> &stored);
    void addLinks(const ImportedOrder &row, QStringList &faults);

    frmSchedule &f;
    const bool m_replaces;
    const QSet<QString> m_named;            // orders that have a row of their own
    const QHash<QString, sche> m_originals; // the same, as they are stored
    OrderImport m_reader;
    QSet<QString> m_shown;                           // numbers
    QHash<QString, std::optional<Former>> m_formers; // by number; nothing: they stay as they are
    QHash<QString, QString> m_newIds;                // by the keys of the file
    QList<ImportedOrder> m_linked;
    bool m_isReadable = true;
};

void frmSchedule::ImportCsvFile(const QString &path) {
    QStringList rows;
    if (!readOrders(path, rows))
        return;
    const int answer = VarnekLan::ShowMessage(u"ScheAllowsDuplication"_s);
    if (answer == VarnekLan::Cancel || rows.isEmpty())
        return;
    QStringList faults;
    qsizetype i = 0;
    {
        const Importing importing(*this);
        Progress progress(VarnekLan::GetMessageText(u"Importing"_s, QFileInfo(path).fileName()));
        std::optional<FileImport> file;
        noteFailure(faults, [&] {
            file.emplace(*this, rows, answer != VarnekLan::Yes);
            // The titles are the first row.
            while (i < rows.size() && goesOn(i, rows.size(), progress) &&
                   file->take(rows[i], QString::number(i + 2) + u": "_s, faults))
                ++i;
            if (i == rows.size())
                file->removeMissing();
        });
        if (file)
            noteFailure(faults, [&] { file->link(faults); });
    }
    tellRest(i, rows.size());
    tellFaults(faults);
}

static bool changes(const ImportedOrder &row, const sche &order) {
    return !orderChanges::columns(order, orderChanges::inPlaceOf(order, row.planned.order), false).isEmpty();
}

// Somebody else has made or changed the order after that moment.
static bool isLaterWorkOfOthers(const sche &order, const QString &moment) {
    const bool isChanged = !order.Modified.isEmpty();
    const QString &last = isChanged ? order.Modified : order.Created;
    return (isChanged ? order.Id_Mod : order.Id_Author) != program().person.Id &&
           orderChanges::withSeconds(moment, last) < last;
}

bool frmSchedule::FileImport::take(const QString &text, const QString &place, QStringList &faults) {
    QString fault;
    auto row = m_reader.read(text, fault);
    if (!row) {
        faults << place + fault;
        m_isReadable = false;
        return true;
    }
    followMachine(*row);
    const QString orderId = row->planned.order.OrderId;
    Former *const former = m_replaces ? formerOf(orderId) : nullptr;
    if (m_replaces && !former) {
        if (changes(*row, originalOf(*row))) // lists that were exported have rows of orders that run, too
            faults << place + VarnekLan::GetMessageText(u"NotOwner"_s) + u' ' + orderId;
        return true;
    }
    const auto replaced = former ? takePlace(*former, *row) : std::nullopt;
    if (replaced && row->wasExported && isLaterWorkOfOthers(*replaced, row->changed) &&
        changes(*row, *replaced)) {
        faults << place + VarnekLan::GetMessageText(u"ChangedElsewhere"_s) + u' ' + orderId;
        return true;
    }
    if (!import(*row, replaced))
        return false;
    const QString id = row->planned.order.Id;
    if (former) {
        former->latest = id;
        for (const sche &other : row->wasExported ? QList<sche>() : std::exchange(former->left, {}))
            f.removeOrder(other.Id);
    }
    if (!row->key.isEmpty() && !(row->wasExported && m_newIds.contains(row->key))) // the others are copies
        m_newIds.insert(row->key, id);
    m_linked.removeIf([&](const ImportedOrder &other) { return other.planned.order.Id == id; });
    if (row->wasExported || !row->predecessors.isEmpty())
        m_linked << *row;
    return true;
}

// Parts of an order that the file has no more. A row that can't be read may stand for one, and what the list
// doesn't show may not have been exported.
void frmSchedule::FileImport::removeMissing() {
    if (!m_isReadable)
        return;
    QStringList missing, names;
    for (const auto &former : std::as_const(m_formers)) {
        for (const sche &order : former ? former->left : QList<sche>()) {
            if (f.m_orders.rowOf(order.Id) < 0)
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
    const auto isThere = [&](const QString &id) {
        return f.m_orders.rowOf(id) >= 0 ||
               (m_originals.contains(id.toUpper()) && !f.m_pending.isDeleted(id));
    };
    QStringList successors;
    for (const ImportedOrder &order : std::as_const(m_linked))
        successors << order.planned.order.Id;
    const auto stored = Scsc::PredecessorsOf(successors);
    requireAnswer();
    for (ImportedOrder &order : m_linked) {
        for (QString &key : order.predecessors)
            key = m_replaces && isThere(key) ? key : m_newIds.value(key, key);
        dropOtherLinks(order, stored.value(order.planned.order.Id.toUpper()));
    }
    for (const ImportedOrder &order : std::as_const(m_linked))
        addLinks(order, faults);
}

// --- In whose place a row comes

// Nothing: one of them has begun, or is somebody else's.
frmSchedule::FileImport::Former *frmSchedule::FileImport::formerOf(const QString &orderId) {
    if (!m_formers.contains(orderId)) {
        Former former;
        const bool mayReplace = findReplaced(orderId, former.left);
        m_formers.insert(orderId, mayReplace ? std::optional(former) : std::nullopt);
    }
    auto &former = m_formers[orderId];
    return former ? &*former : nullptr;
}

bool frmSchedule::FileImport::findReplaced(const QString &orderId, QList<sche> &orders) const {
    const auto mayReplace = [](const sche &order) {
        return modMain::UserHasLineRole(Pers::SchedulesAreas, order.Id_Line)
                   ? order.Status < Scst::Working
                   : order.Status == Scst::Draft && order.Id_Author == program().person.Id;
    };
    for (int row = 0; m_shown.contains(orderId) && row < int(f.m_orders.rows().size()); ++row) {
        const sche &shown = f.m_orders.order(row);
        if (shown.OrderId.compare(orderId, Qt::CaseInsensitive) != 0)
            continue;
        if (!mayReplace(shown))
            return false;
        orders << shown;
    }
    const QList<sche> sameNumber = sche::GetScheIdAndStatusByOrderId(orderId);
    requireAnswer(); // else there would be two of them
    for (const sche &found : sameNumber) {
        if (std::ranges::find(orders, found.Id, &sche::Id) != orders.end() || f.m_pending.isDeleted(found.Id))
            continue;
        sche stored;
        if (!stored.GetRecordById(found.Id) || !mayReplace(stored))
            return false;
        orders << stored;
    }
    return true;
}

// The order that the row was exported for, as the planner sees it. An empty one: there is none any more.
sche frmSchedule::FileImport::originalOf(const ImportedOrder &row) const {
    const int shown = row.wasExported ? f.m_orders.rowOf(row.key) : -1;
    return shown >= 0 ? f.m_orders.order(shown) : m_originals.value(row.key.toUpper());
}

// Somebody may have put the machine into another area since the list was exported, and its orders with it.
void frmSchedule::FileImport::followMachine(ImportedOrder &row) const {
    sche &order = row.planned.order;
    const sche original = originalOf(row);
    if (original.Id_Line == order.Id_Line || original.Id_Mach() != order.Id_Mach() ||
        order.Id_Mach().isEmpty() || LiMa::MachineBelongsToLine(true, order.Id_Mach(), order.Id_Line))
        return;
    requireAnswer();
    order.Id_Line = original.Id_Line;
    row.planned.texts.lineDescription =
        VarnecPDB::LookupFieldValue(u"Line"_s, u"Id="_s + order.Id_Line, u"Desc"_s);
}

// Nothing: there is none any more.
std::optional<sche> frmSchedule::FileImport::takePlace(Former &former, const ImportedOrder &row) const {
    if (!row.wasExported && !former.latest.isEmpty()) // of several rows the last one counts
        return f.m_orders.order(f.m_orders.rowOf(former.latest));
    auto place = std::ranges::find(former.left, row.key, &sche::Id);
    if (place == former.left.end())
        place =
            std::ranges::find_if(former.left, [&](const sche &order) { return !m_named.contains(order.Id); });
    return place == former.left.end() ? std::nullopt
                                      : std::optional(former.left.takeAt(place - former.left.begin()));
}

// An order that exists keeps what the file doesn't tell. For another product it would be another one.
bool frmSchedule::FileImport::import(ImportedOrder &row, const std::optional<sche> &replaced) {
    PlannedOrder &planned = row.planned;
    if (replaced && replaced->Id_Prod.compare(planned.order.Id_Prod, Qt::CaseInsensitive) == 0) {
        planned.order = orderChanges::inPlaceOf(*replaced, planned.order);
        planned.belongings = f.m_pending.belongingsOf(replaced->Id);
        if (f.m_orders.rowOf(replaced->Id) < 0)
            f.insertRow({.order = *replaced, .texts = planned.texts});
        f.replaceOrder(planned);
        return true;
    }
    const sche original = originalOf(row);
    const bool isPart = m_replaces && original.OrderId == planned.order.OrderId;
    planned.belongings.fields = modGUI_Uti::FieldsToCopy(
        original, planned.order.Id_Prod, f.m_pending.belongingsOf(row.key).fields,
        isPart ? modGUI_Uti::CopyOf::Part : modGUI_Uti::CopyOf::Order);
    if (!f.InsertNew(planned))
        return false;
    if (replaced)
        f.removeOrder(replaced->Id);
    return true;
}

// --- Links

// Which orders it waits for, the file tells. Of an order that was not shown the list knows no links.
void frmSchedule::FileImport::dropOtherLinks(const ImportedOrder &row, const QList<Scsc> &stored) {
    const QString successor = row.planned.order.Id;
    const sche::Row shown = f.m_orders.at(f.m_orders.rowOf(successor));
    const QStringList types = shown.texts.linkTypes.split(u',');
    QMap<QString, int> links;
    for (const Scsc &link : stored)
        links.insert(link.Id_Pred, link.Type);
    int next = 0;
    for (const QString &predecessor : shown.texts.predecessors.split(u',', Qt::SkipEmptyParts))
        links.insert(predecessor, types.value(next++).toInt());
    for (const auto &[predecessor, type] : links.asKeyValueRange()) {
        const qsizetype wanted = row.predecessors.indexOf(predecessor);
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
        const sche::Row shown = f.m_orders.at(f.m_orders.rowOf(successor));
        if (f.m_orders.rowOf(predecessor) < 0 || shown.texts.predecessors.split(u',').contains(predecessor))
            continue;
        const int type = row.linkTypes[i];
        if (!f.m_pending.addLink({.Id_Sche = successor, .Id_Pred = predecessor, .Type = quint8(type)})) {
            faults << VarnekLan::GetMessageText(u"OrdersWaitForEachOther"_s) + u' ' + shown.order.OrderId;
            continue;
        }
        const QString link = VarnekUtiCommon::NextLetterCode();
        f.g2aGantt1->addLink(link, f.g2aGantt1->findRow(predecessor), f.g2aGantt1->findRow(successor));
        Gantt::ShowLinkType(f.g2aGantt1, link, type);
        f.changeLinks(successor, [&](QStringList &orders, QStringList &kinds) {
            orders << predecessor;
            kinds << QString::number(type);
        });
    }
}
