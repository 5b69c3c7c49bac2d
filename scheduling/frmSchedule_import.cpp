// Many new orders at once: lines of the clipboard, or rows of a file. They wait like any others.
#include "app/frmEnterNumber.h"
#include "comm/CommPort.h"
#include "core/common/Regional.h"
#include "core/db/requireAnswer.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "core/system/RunTimeError.h"
#include "core/ui/gridBars.h"
#include "data/area/LiMa.h"
#include "data/machine/Mach.h"
#include "data/machine/productStandards.h"
#include "data/order/productTypes.h"
#include "data/people/Pers.h"
#include "platform/regional.h"
#include "platform/ui/clipboard.h"
#include "scheduling/OnlyUsable.h"
#include "scheduling/frmSchedule_fileImport.h"
#include "scheduling/scheduleCsv.h"

#include <QCoreApplication>

using namespace Qt::StringLiterals;

namespace {

// All of it at once. Whoever leaves a question or stops may not know what is missing.
void tellOutcome(qsizetype done, qsizetype all, const QStringList &faults, QStringList notes = {}) {
    // Lines that were skipped as faulty count as done. After a stop at 7 of 10 the message gets 3
    // and 10.
    if (done < all)
        notes.prepend(VarnekLan::GetMessageText(u"ImportEndedEarly"_s, QString::number(all - done),
                                                QString::number(all)));
    if (!faults.isEmpty())
        notes << VarnekLan::GetMessageText(u"IncorrectImportData"_s, faults.join(u'\n'));
    if (!notes.isEmpty())
        VarnekLan::ShowMessage(u"ImportNotes"_s, notes.join(u"\n\n"_s));
}

// What was done until the server was lost stays.
void noteFailure(QStringList &faults, const std::function<void()> &work) {
    // Catches RunTimeError alone and turns it into one more fault, so the caller goes on to its
    // closing steps and the person reads everything in one message.
    try {
        work();
    } catch (const RunTimeError &failure) {
        faults << QString::fromUtf8(failure.what());
    }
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
    // An empty result stands for a cancelled question as well as for one left without text or
    // choice. The callers treat both as the end of the import.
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
        // A date that can't be read becomes the present moment.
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
        // The choices are id and description in one text, and the part before the first hyphen is
        // the id: P7-Bolt gives P7.
        productId = ask(u"ProductCode"_s, VarnekUtiCommon::ChoiceValue, {}, choices).section(u'-', 0, 0);
        if (!productId.isEmpty())
            common.priority = ask(u"ColGanttWBS"_s, VarnekUtiCommon::TextValue, {});
    }
    // GetRecord also fills common.product, whose id and description the orders take over. It runs
    // only when the id and the priority are there.
    if (productId.isEmpty() || common.priority.isEmpty() || !common.product.GetRecord(productId))
        return {};
    return common;
}

// How long the machine takes for a piece, and the state in which it makes them.
void setMachineValues(sche &order, const QString &machine, const Pers &person) {
    const Answers answers;
    const modMain::Cycle cycle = modMain::CycleOf(machine, order.Id_Prod, {});
    order.CycleT = cycle.time;
    order.CycleQ = cycle.quantity;
    order.Id_TU = person.Id_TU_Default_Based_On_Pers_Id_Proc(machine, person.Id_Proc);
    answers.require();
}

} // namespace

// The button of the import stops it meanwhile.
class frmSchedule::Importing {
public:
    // m_only is optional so that the destructor can end it in the middle of its work, before the
    // focus is set. A plain member would last until the body of the destructor is over.
    explicit Importing(frmSchedule &form)
        : f(form), m_only(std::in_place, &form, form.cmdImport), m_quiet(*form.m_orders.grid()) {
        // While this is set, a press on the button means stop, insertRow leaves out what is only
        // worth doing for a single order, and showPending does nothing.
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
        // Has to come before showPending, which would return at once otherwise.
        f.m_isImporting = false;
        // Walks back over the marked rows at the end of the list. With 8 rows of which the last 3
        // are marked, first becomes 5 and the rows from 5 on are sorted in. Without a marked row
        // at the end, first equals the number of rows.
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
    // Ends after the body of the destructor, so sorting and fitting the columns still happen
    // without redrawing.
    ui::RedrawOff m_quiet; // it takes longer than a row needs
};

void frmSchedule::importOrders() {
    // This second call comes out of processEvents in goesOn, while the import is still running
    // further up the stack. It only leaves a note, which the loop finds before its next order.
    if (m_isImporting) {
        m_stops = true;
        return;
    }
    // Whoever declines the clipboard gets the choice of a file instead.
    if (clipboard::holdsText() && VarnekLan::ShowMessage(u"ClipboardImportConfirm"_s) == VarnekLan::Yes) {
        ImportFromClipboard(true);
        return;
    }
    cdi1->setFilter(u"CSV UTF-8 (Comma delimited)(*.csv)|*.csv"_s);
    // Emptied so that the name of an earlier import can't pass the check below when the dialog is
    // left without a choice.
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
    // done counts from 0, so the first of 4 shows a quarter.
    progress.show(double(done + 1) / double(all));
    QCoreApplication::processEvents();
    return !m_stops;
}

// --- Clipboard: each line is what an order is called

bool frmSchedule::ImportFromClipboard(bool asks) {
    const QStringList lines =
        ChangeRecord::withApostrophes(clipboard::text()).split(u"\r\n"_s, Qt::SkipEmptyParts);
    // Blank lines are dropped already, so from here on there is a first line for the title of the
    // progress window.
    if (lines.isEmpty())
        return false;
    if (m_line.isEmpty()) {
        modGUI_Uti::SafeSetFocus(cmbLine);
        VarnekLan::ShowMessage(u"SelectArea"_s);
        return false;
    }
    const Pers &person = CurrentPerson();
    const QDateTime now = Regional::SafeNow();
    // All questions about product, date and priority come before the first order is made. Leaving
    // one of them changes nothing.
    const auto common = commonValues(m_line, person, now, asks);
    if (!common)
        return false;

    // One pattern serves all lines. Only id, number and comment are set anew in the loop, the rest
    // is the same for every order.
    PlannedOrder planned;
    sche &order = planned.order;
    order.Id_Prod = common->product.Id;
    // Without a machine, cycle and state keep the values of a new order.
    if (!m_machine.isEmpty())
        setMachineValues(order, m_machine, person);
    // Machine and planned start share one text, the machine first.
    order.MachDate = m_machine + VarnekUtiCommon::DateToStamp(now);
    order.Target = 1;
    order.DueDate = order.EstiDateTime = common->due;
    order.WBS = common->priority;
    order.EstiMethod = 1;
    order.Id_Line = LiMa::AreaOfOrders(m_machine, m_line);
    order.Id_Author = person.Id;
    order.Created = VarnekUtiCommon::DateToStamp(now);
    planned.texts = {.productDescription = common->product.DescByLang(person.Lang),
                     .inPercent = common->product.InPct != 0};
    describePlace(planned);

    QStringList faults;
    // Lives outside the block, because the outcome is told after Importing has given the window
    // back.
    qsizetype i = 0;
    {
        const Importing importing(*this);
        Progress progress(VarnekLan::GetMessageText(u"Importing"_s, lines.first()));
        for (; i < lines.size() && goesOn(i, lines.size(), progress); ++i) {
            constexpr qsizetype longest = 341; // of the column
            if (CommPort::ForbiddenChars(lines[i], true)) {
                faults << VarnekLan::TranslateText(u"IncorrectCharacter"_s) +
                              CommPort::ForbiddenChars_String() + u' ' + lines[i];
                // Still advances i, so a line with forbidden characters is reported as a fault and
                // not as missing.
                continue;
            }
            order.Id = modCommon::MakeUniqueName(program().device.CurrentDeviceId);
            order.OrderId = VarnekUtiCommon::GetNowStamp() + VarnekUtiCommon::NextLetterCode();
            // Tabs go first, so that they don't use up any of the 341 characters.
            order.Comment = QString(lines[i]).remove(u'\t').left(longest);
            if (!planned.fields) // the answers count for all
                planned.fields = askFields(planned);
            // Leaves i at the order that failed. If the third of 5 lines is refused, i is 2 and 3
            // of 5 are told as missing. The orders before it stay pending.
            if (!planned.fields || !InsertNew(planned))
                break;
        }
    }
    tellOutcome(i, lines.size(), faults);
    // True also when the only pending changes are older than this import.
    return !m_pending.isEmpty();
}

// --- Files

// False after telling why not.
static bool readOrders(const QString &path, QStringList &rows) {
    QString error;
    // A failure without a text goes on to the check of the columns, which then has the last word.
    if (!modGUI_Uti::ReadCsvFile(path, rows, &error) && !error.isEmpty()) {
        VarnekLan::ShowMessage(u"79"_s, path + u": "_s + error);
        return false;
    }
    // Takes the titles away, so that rows holds nothing but orders afterwards. The count of tabs
    // plus one is the number of columns.
    if (!rows.isEmpty() && rows.takeFirst().count(u'\t') + 1 == OrderImport::columns)
        return true;
    VarnekLan::ShowMessage(u"CSVIncorrectColumns"_s, QString::number(OrderImport::columns));
    return false;
}

void frmSchedule::ImportCsvFile(const QString &path) {
    QStringList rows;
    if (!readOrders(path, rows))
        return;
    // Yes takes every row as it comes. Any other answer but Cancel first looks for deleted and
    // renumbered orders.
    const int answer = VarnekLan::ShowMessage(u"ScheAllowsDuplication"_s);
    if (answer == VarnekLan::Cancel || rows.isEmpty())
        return;
    QStringList faults, notes;
    qsizetype i = 0;
    {
        // Declared first and therefore destroyed last, after the progress window and the
        // FileImport.
        const Importing importing(*this);
        Progress progress(VarnekLan::GetMessageText(u"Importing"_s, QFileInfo(path).fileName()));
        // Outside the guarded work, so that it survives a failure there. It stays empty only if
        // making it failed, and then there is nothing to link.
        std::optional<FileImport> file;
        noteFailure(faults, [&] {
            file.emplace(*this, rows, answer != VarnekLan::Yes);
            if (answer != VarnekLan::Yes) {
                file->findDeleted();
                file->findRenumbered();
            }
            // The titles are the first row.
            while (i < rows.size() && goesOn(i, rows.size(), progress) &&
                   file->take(rows[i], QString::number(i + 2) + u": "_s, faults))
                ++i;
            // Only when each row was taken. After a stop, orders would count as missing just
            // because their rows had not been reached.
            if (i == rows.size())
                file->removeMissing();
        });
        if (file) {
            // Guarded on its own: orders taken before a stop or a failure still get their links,
            // and a failure here adds to the faults already noted.
            noteFailure(faults, [&] {
                file->link(faults);
                notes = file->notes();
            });
        }
    }
    tellOutcome(i, rows.size(), faults, notes);
}
