// Many new orders at once: lines of the clipboard, or rows of a file. They wait like any others.
#include "app/frmEnterNumber.h"
#include "comm/CommPort.h"
#include "core/common/Regional.h"
#include "core/common/capitals.h"
#include "core/db/requireAnswer.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "core/system/RunTimeError.h"
#include "core/ui/gridBars.h"
#include "data/machine/Mach.h"
#include "data/machine/productStandards.h"
#include "data/order/Scst.h"
#include "data/order/productTypes.h"
#include "data/people/Pers.h"
#include "data/people/rights.h"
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
                planned.fields = askFields(order);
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
        OrderImport import;
        QHash<QString, QString> ids; // by the keys of the file
        QSet<QString> shown;         // numbers
        for (const sche::Row &row : m_orders.rows())
            shown << inCapitals(row.order.OrderId);
        QHash<QString, Former> formers; // by number
        const QSet<QString> named = OrderImport::keys(rows);
        QList<ImportedOrder> linked;
        bool isWhole = false;
        noteFailure(faults, [&] {
            bool isReadable = true;
            for (; i < rows.size() && goesOn(i, rows.size(), progress); ++i) {
                const QString place = QString::number(i + 2) + u": "_s; // the titles are the first row
                QString fault;
                auto imported = import.read(rows[i], fault);
                if (!imported) {
                    faults << place + fault;
                    isReadable = false;
                    continue;
                }
                const QString orderId = imported->planned.order.OrderId;
                // A row that was copied for another order has the same key: the order itself keeps it.
                const auto keepKey = [&] { ids.insert(imported->key, imported->key); };
                if (answer != VarnekLan::Yes && !formers.contains(orderId)) {
                    Former former{.named = named};
                    if (!replacedOrders(orderId, shown.contains(orderId), former.left)) {
                        if (!isAsExported(*imported))
                            faults << place + VarnekLan::GetMessageText(u"NotOwner"_s) + u' ' + orderId;
                        keepKey();
                        continue;
                    }
                    formers.insert(orderId, former);
                }
                Former *const former = answer == VarnekLan::Yes ? nullptr : &formers[orderId];
                if (former && staysWithOthers(*imported, *former)) {
                    faults << place + VarnekLan::GetMessageText(u"ChangedElsewhere"_s) + u' ' + orderId;
                    keepKey();
                    continue;
                }
                if (!importOrder(*imported, former))
                    break;
                const QString id = imported->planned.order.Id;
                if (!imported->key.isEmpty() && ids.value(imported->key) != imported->key)
                    ids.insert(imported->key, id);
                linked.removeIf([&](const ImportedOrder &row) { return row.planned.order.Id == id; });
                if (imported->wasExported || !imported->predecessors.isEmpty())
                    linked << *imported;
            }
            isWhole = isReadable && i == rows.size();
        });
        // Parts of an order that the file has no more; a row that is missing may stand for one.
        for (const Former &former : std::as_const(formers)) {
            for (const sche &order : former.left) {
                if (isWhole)
                    removeOrder(order.Id);
            }
        }
        noteFailure(faults, [&] {
            QStringList successors;
            for (const ImportedOrder &order : std::as_const(linked))
                successors << order.planned.order.Id;
            const auto stored = Scsc::PredecessorsOf(successors);
            requireAnswer();
            for (ImportedOrder &order : linked) {
                for (QString &key : order.predecessors)
                    key = ids.value(key, key);
                dropOtherLinks(order, stored.value(order.planned.order.Id.toUpper()));
            }
            for (const ImportedOrder &order : std::as_const(linked))
                AddImportedLinks(order, faults);
        });
    }
    tellRest(i, rows.size());
    tellFaults(faults);
}

// Those of the same number. False: one of them has begun, or is somebody else's.
bool frmSchedule::replacedOrders(const QString &orderId, bool isShown, QList<sche> &orders) {
    const auto mayReplace = [](const sche &order) {
        return modMain::UserHasLineRole(Pers::SchedulesAreas, order.Id_Line)
                   ? order.Status < Scst::Working
                   : order.Status == Scst::Draft && order.Id_Author == program().person.Id;
    };
    for (int row = 0; isShown && row < int(m_orders.rows().size()); ++row) {
        const sche &shown = m_orders.order(row);
        if (shown.OrderId.compare(orderId, Qt::CaseInsensitive) != 0)
            continue;
        if (!mayReplace(shown))
            return false;
        orders << shown;
    }
    const QList<sche> sameNumber = sche::GetScheIdAndStatusByOrderId(orderId);
    requireAnswer(); // else there would be two of them
    for (const sche &found : sameNumber) {
        if (std::ranges::find(orders, found.Id, &sche::Id) != orders.end() || m_pending.isDeleted(found.Id))
            continue;
        sche stored;
        if (!stored.GetRecordById(found.Id) || !mayReplace(stored))
            return false;
        orders << stored;
    }
    return true;
}

// Lists that were exported have rows of orders that run, too: there is nothing to change.
bool frmSchedule::isAsExported(const ImportedOrder &row) const {
    sche order = m_orders.order(m_orders.rowOf(row.key));
    const bool isThere = row.wasExported && (!order.Id.isEmpty() || order.GetRecordById(row.key));
    return isThere &&
           orderChanges::columns(order, orderChanges::inPlaceOf(order, row.planned.order), false).isEmpty();
}

// Somebody else has changed the order since the file was written, which would undo that.
bool frmSchedule::staysWithOthers(const ImportedOrder &row, Former &former) {
    const auto order = std::ranges::find(former.left, row.key, &sche::Id);
    if (!row.wasExported || order == former.left.end() || order->Id_Mod == program().person.Id ||
        orderChanges::withSeconds(row.changed, order->Modified) >= order->Modified ||
        orderChanges::columns(*order, orderChanges::inPlaceOf(*order, row.planned.order), false).isEmpty())
        return false;
    former.left.erase(order);
    return true;
}

// Nothing: there is none any more.
std::optional<sche> frmSchedule::takePlace(Former &former, const ImportedOrder &row) const {
    if (!row.wasExported && !former.latest.isEmpty()) // of several rows the last one counts
        return m_orders.order(m_orders.rowOf(former.latest));
    auto place = std::ranges::find(former.left, row.key, &sche::Id);
    if (place == former.left.end())
        place = std::ranges::find_if(former.left,
                                     [&](const sche &order) { return !former.named.contains(order.Id); });
    return place == former.left.end() ? std::nullopt
                                      : std::optional(former.left.takeAt(place - former.left.begin()));
}

// An order that exists keeps what the file doesn't tell. For another product it would be another one.
bool frmSchedule::importOrder(ImportedOrder &row, Former *former) {
    PlannedOrder &planned = row.planned;
    const auto replaced = former ? takePlace(*former, row) : std::nullopt;
    if (replaced && replaced->Id_Prod.compare(planned.order.Id_Prod, Qt::CaseInsensitive) == 0) {
        planned.order = orderChanges::inPlaceOf(*replaced, planned.order);
        planned.belongings = m_pending.belongingsOf(replaced->Id);
        if (m_orders.rowOf(replaced->Id) < 0)
            insertRow({.order = *replaced, .texts = planned.texts});
        replaceOrder(planned);
    } else {
        if (sche copied; row.wasExported && copied.GetRecordById(row.key))
            planned.belongings.fields = modGUI_Uti::FieldsToCopy(copied);
        if (!InsertNew(planned))
            return false;
        if (replaced)
            removeOrder(replaced->Id);
    }
    if (!former)
        return true;
    former->latest = planned.order.Id;
    if (!row.wasExported) {
        for (const sche &other : std::exchange(former->left, {}))
            removeOrder(other.Id);
    }
    return true;
}

// Which orders it waits for, the file tells. Of an order that was not shown the list knows no links.
void frmSchedule::dropOtherLinks(const ImportedOrder &row, const QList<Scsc> &stored) {
    const QString successor = row.planned.order.Id;
    const sche::Row shown = m_orders.at(m_orders.rowOf(successor));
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
        g2aGantt1->removeLink(g2aGantt1->findRow(predecessor), g2aGantt1->findRow(successor));
        m_pending.removeLink(successor, predecessor);
        forgetLink(successor, predecessor);
    }
}

void frmSchedule::AddImportedLinks(const ImportedOrder &row, QStringList &faults) {
    const QString successor = row.planned.order.Id;
    if (m_orders.rowOf(successor) < 0) // a later row has replaced it
        return;
    for (qsizetype i = 0; i < row.predecessors.size(); ++i) {
        const QString &predecessor = row.predecessors[i];
        const sche::Row shown = m_orders.at(m_orders.rowOf(successor));
        if (m_orders.rowOf(predecessor) < 0 || shown.texts.predecessors.split(u',').contains(predecessor))
            continue;
        const int type = row.linkTypes[i];
        if (!m_pending.addLink({.Id_Sche = successor, .Id_Pred = predecessor, .Type = quint8(type)})) {
            faults << VarnekLan::GetMessageText(u"OrdersWaitForEachOther"_s) + u' ' + shown.order.OrderId;
            continue;
        }
        const QString link = VarnekUtiCommon::NextLetterCode();
        g2aGantt1->addLink(link, g2aGantt1->findRow(predecessor), g2aGantt1->findRow(successor));
        Gantt::ShowLinkType(g2aGantt1, link, type);
        changeLinks(successor, [&](QStringList &orders, QStringList &kinds) {
            orders << predecessor;
            kinds << QString::number(type);
        });
    }
}
