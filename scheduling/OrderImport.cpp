/*
 * Turns tab-separated rows into orders that can be planned. read() splits a row into cells, puts
 * back what a spreadsheet has merely rewritten, sends the row through the checks and returns the
 * order with its predecessors, or a fault. The checks share one Row and rewrite its cells in
 * place, so each step relies on the form that earlier ones have left. Records that were looked up
 * and what is known about thousands separators stay in the object from row to row. learnNumbers()
 * therefore helps if it sees the rows before read() does.
 */
#include "scheduling/OrderImport.h"

#include "comm/CommPort.h"
#include "core/common/Regional.h"
#include "core/common/capitals.h"
#include "core/common/modCommon.h"
#include "core/db/requireAnswer.h"
#include "core/lang/VarnekLan.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "core/ui/typedValues.h"
#include "data/machine/Mtp2.h"
#include "data/machine/Tius.h"
#include "data/order/Scsc.h"
#include "data/people/Pers.h"
#include "platform/regional.h"
#include "scheduling/orderChanges.h"
#include "scheduling/scheduleTimes.h"

#include <QLocale>
#include <QRegularExpression>

using namespace Qt::StringLiterals;
using namespace VarnekUtiCommon;

namespace {

// The values are positions in the split row, so their order is that of the file; the gaps are
// columns that no code here addresses by name. The last three are the positions in a row without a
// record of its own. In an exported row that record stands at 31, so predecessors and link types
// move to 32 and 33, the last of the 34 columns.
enum FileColumn {
    LineId,
    LineDescription,
    MachineId,
    MachineDescription,
    OrderAndOperation,
    Quantity,
    Target,
    Start,
    DueDate,
    SetupTime,
    CycleTime,
    CycleQuantity,
    TeardownTime,
    EstimatedSeconds,
    EstimatedEnd,
    ProductId,
    Comment = 17,
    Reference = 20,
    TimeUsage,
    Url,
    Priority,
    Created = 25, // only lists that were exported tell it
    Changed = 27,
    DueDateIsCalculated = 28,
    IsRecurring,
    Key, // and the estimation method
    Predecessors,
    LinkTypes,
};

// Remembers misses as well as hits, so that many rows with the same wrong id cost one query. The
// returned reference points into the hash and may dangle after the next insert; callers copy it at
// once.
template <typename Record>
const std::optional<Record> &known(QHash<QString, std::optional<Record>> &records, const QString &id) {
    auto found = records.find(id);
    if (found == records.end()) {
        Record record;
        const bool isThere = record.GetRecord(id);
        if (!isThere)
            requireAnswer(); // else the file would be to blame
        found = records.insert(id, isThere ? std::optional(record) : std::nullopt);
    }
    return *found;
}

QString forbidden() {
    return VarnekLan::TranslateText(u"IncorrectCharacter"_s) + CommPort::ForbiddenChars_String();
}

// What a list may leave out, and the order has it all the same.
const QHash<FileColumn, QByteArrayList> mayBeEmpty{
    {MachineId, {"Id_Mach"}},
    {SetupTime, {"SetupTime"}},
    {CycleTime, {"CycleT", "CycleQ"}},
    {TeardownTime, {"TeardownTime"}},
    {Comment, {"Comment"}},
    {Reference, {"Ref"}},
    {TimeUsage, {"Id_TU"}},
    {Url, {"URL"}},
    {Priority, {"WBS"}},
};

// The comma is also the answer when there is no separator at all, so callers ask this after
// asThousands() has recognised the number.
QChar separatorOf(const QString &number) {
    return number.contains(u'.') ? u'.' : u',';
}

// 1.100 may be 1.1 or 1100.
QStringList numbersIn(const QString &text) {
    // Each reading is rewritten by numberText(), so that cells in different notation can be
    // compared as text. What can't be read as a number adds nothing, and an empty list matches
    // nothing.
    QStringList all;
    for (const QString &number : {text, modMain::asThousands(text)}) {
        if (const auto value = localform::toNumber(number))
            all << localform::numberText(*value);
    }
    return all;
}

// Recognises a number that was taken for a date: for 1.2 the cell 01. Feb fits, as 01 and 1 are
// the same day and the second month begins with F. Just the first letter of the month is compared,
// since the rest depends on the spreadsheet.
bool isDayFor(const QString &cell, const QString &numbers) {
    static const QRegularExpression two(uR"(^(\d{1,2})[-./](\d{1,2})$)"_s),
        dayOfMonth(uR"(^(\d{1,2})\W+(\p{L})\p{L}+\W*$)"_s); // spreadsheets shorten months in their own way
    const auto day = dayOfMonth.match(cell), exported = two.match(numbers);
    return day.hasMatch() && day.captured(1).toInt() == exported.captured(1).toInt() &&
           QLocale::system()
               .standaloneMonthName(exported.captured(2).toInt(), QLocale::ShortFormat)
               .startsWith(day.captured(2), Qt::CaseInsensitive);
}

// As the file's heading calls it.
QString titleOf(FileColumn field) {
    // The translated list has one entry before the first column of the file, hence the plus one:
    // LineId, which is 0, takes the second entry.
    return VarnekLan::TranslateText(u"pgrtSchedule"_s).section(u',', field + 1, field + 1);
}

} // namespace

// Changes as it is checked; the first fault ends it.
struct OrderImport::Row {
    // The cells are read by index without a test, so a row needs at least 34 of them before a
    // function that takes a column may be called.
    QStringList fields;
    QString reason;
    QList<FileColumn> unread = {}; // times that nobody understands
    Prod product;
    std::optional<Mach> machine;
    sche order;
    sche original = {};        // for which the row was exported
    QStringList exported = {}; // its cells

    QString &operator[](FileColumn field) { return fields[field]; }
    bool isOn(FileColumn field) const { return Regional::CSafeDbl(fields[field]) == 1; }
    bool isGood() const { return reason.isEmpty(); }
    // Such a row also names its own record, which is the key, before the predecessors. What others have made
    // of an exported list may tell when it was created, too, but has nothing behind the types of the links.
    bool isExported() const {
        // Reads cells 31 to 33: the own record has to be there, and predecessors and link types
        // have to be both filled or both empty.
        return !fields[Created].trimmed().isEmpty() && !fields[Key + 1].trimmed().isEmpty() &&
               fields[Predecessors + 1].isEmpty() == fields[LinkTypes + 1].isEmpty();
    }
    QString key() const { return fields[Key + (isExported() ? 1 : 0)].trimmed(); }
    // Rows of one's own may also follow the headings of an exported list: no record, but predecessors.
    int shift() const {
        // Matches an empty text or a list of single digits such as 1,,3, which is how link types
        // look. If cell 31 is empty and cell 32 holds 12, that is no type, so it must be a
        // predecessor and the row is shifted by one. With both cells empty there is no shift.
        static const QRegularExpression types(uR"(^\d?(,\s*\d?)*$)"_s);
        const bool isBelowHeadings =
            fields[Predecessors].isEmpty() && !types.match(fields[Predecessors + 1].trimmed()).hasMatch();
        return isExported() || isBelowHeadings ? 1 : 0;
    }
    // Names the fields of the order whose cells are blank in a list of one's own. For an exported
    // row the list is empty, because a blank cell there is a value like any other.
    QByteArrayList untold() const {
        QByteArrayList all;
        for (const auto &[field, values] : mayBeEmpty.asKeyValueRange()) {
            if (!isExported() && fields[field].trimmed().isEmpty())
                all += values;
        }
        return all;
    }
    // The first reason stays, so checks can follow one another without a test after each. An empty
    // reason means that the row is good.
    void refuseIf(bool isWrong, const QString &why) {
        if (isWrong && reason.isEmpty())
            reason = why;
    }
    // Quotes the cell as it stands at the moment of the call, so a check has to come before the
    // line that overwrites the cell.
    void refuseIf(bool isWrong, FileColumn field, const QString &why = {}) {
        if (!isWrong || !reason.isEmpty())
            return;
        const QString value = fields[field].isEmpty() ? QString() : u" \"%1\""_s.arg(fields[field]);
        reason = VarnekLan::GetMessageText(u"22"_s, titleOf(field) + value, why);
    }
    QString stamp(FileColumn field) const {
        return DateToStamp(localform::toDate(fields[field].trimmed()).value_or(QDateTime()));
    }
};

QMultiHash<QString, QString> OrderImport::keys(const QStringList &rows) {
    QMultiHash<QString, QString> keys;
    for (const QString &text : rows) {
        // The size is tested first because isExported() reads up to cell 33.
        if (const Row row{.fields = text.split(u'\t')}; row.fields.size() >= columns && row.isExported())
            keys.insert(row.key(), inCapitals(row.fields[OrderAndOperation].trimmed()));
    }
    return keys;
}

// What looks like a value becomes one: 0045 comes back as 45, 1.100 as 1100, 12,50 as 12,5, 1.2 as 01. Feb
// and -3 mm as #NAME?. Dates lose their seconds, and letters of another code page are lost.
bool OrderImport::isSame(const QString &cell, const QString &exported, bool isNumber) {
    // A replacement character in the file's cell stands for whichever letter was lost, but both
    // texts must have the same length.
    const auto isRead = [](QChar read, QChar written) {
        return read == written || read == QChar::ReplacementCharacter;
    };
    if (std::ranges::equal(cell, exported, isRead) || isDayFor(cell, exported))
        return true;
    // Two dates are decided here for good, without a look at the numbers in them. The seconds that
    // the file has lost are taken from the exported moment before the comparison.
    if (const auto read = localform::toDate(cell), moment = localform::toDate(exported); read && moment) {
        const QString stamp = DateToStamp(*moment);
        return orderChanges::withSeconds(DateToStamp(*read), stamp) == stamp;
    }
    static const QRegularExpression formula(u"^[-+=@]"_s), typedZeros(uR"(^0\d|[.,]\d*0$)"_s);
    if (cell.startsWith(u'#') && exported.contains(formula))
        return true;
    // In a column of text, a cell that still has leading or trailing zeros was not turned into a
    // number, so a difference is somebody's own. The other way round, 45 for an exported 0045
    // passes on to the comparison below.
    if (!isNumber && cell.contains(typedZeros)) // 1.10 isn't 1.1
        return false;
    const QStringList meant = numbersIn(exported);
    // One common reading is enough: 1100 in the file matches an exported 1.100, which may mean 1.1
    // or 1100.
    return std::ranges::any_of(numbersIn(cell),
                               [&](const QString &number) { return meant.contains(number); });
}

// What a spreadsheet has only written in another way is unchanged.
void OrderImport::restore(Row &row) {
    if (!row.isExported())
        return;
    // An empty Id says that the order no longer exists. The cells then stay as the file has them,
    // and row.exported stays empty.
    const sche::Row original = m_originalOf(row.key());
    row.original = original.order;
    if (original.order.Id.isEmpty())
        return;
    // The grid has one column before those of the file. It is dropped from the formats here and
    // from the texts below, so that i means the same column in all three lists.
    static const QStringList formats = sche::GridColumns(true).split(u',').mid(1);
    row.exported = original.text(sche::All).split(u'\t').mid(1);
    for (qsizetype i = 0; i < columns; ++i) {
        QString &cell = row.fields[i];
        const bool isNumber = formats[i].endsWith("NR"_L1);
        if (cell == row.exported[i] || !isSame(cell, row.exported[i], isNumber))
            continue;
        // Has to happen before the cell is overwritten. If the file has 1.600 where 1600 was
        // exported, the point parts thousands; if 1.6 was exported, it is a decimal point. A later
        // row replaces what an earlier one has told.
        if (const QString thousands = modMain::asThousands(cell); isNumber && !thousands.isEmpty())
            m_partsThousands.insert(separatorOf(cell), thousands == row.exported[i]);
        cell = row.exported[i];
    }
}

// The rows are throwaway copies; what remains is m_partsThousands. This needs a pass of its own,
// because ungroup() asks at the first doubtful number, which may stand above the row that would
// have answered.
void OrderImport::learnNumbers(const QStringList &rows) {
    for (const QString &text : rows) {
        if (Row row{.fields = text.split(u'\t')}; row.fields.size() >= columns)
            restore(row);
    }
}

std::optional<ImportedOrder> OrderImport::read(const QString &text, QString &fault) {
    Row row{.fields = text.split(u'\t')};
    row.refuseIf(row.fields.size() < columns,
                 VarnekLan::GetMessageText(u"CSVIncorrectColumns"_s, QString::number(columns)));
    // Taken before check(), which writes 00:00:00 into blank times and would hide that they were
    // left out.
    QByteArrayList untold = row.isGood() ? row.untold() : QByteArrayList();
    if (row.isGood()) {
        // Compares the cells as the file has them, so it must precede the checks, which put ids,
        // capitals and fractions in their place.
        restore(row);
        check(row);
    }
    if (!row.isGood()) {
        fault = row.reason.trimmed() + u' ' + row.fields.join(u';');
        return {};
    }
    QStringList unread;
    // These cells hold 00:00:00 by now, so the message takes the wording from the untouched text.
    // The times count as untold, as if their cells had been blank.
    for (const FileColumn time : std::as_const(row.unread)) {
        untold += mayBeEmpty[time];
        unread << u"%1 \"%2\""_s.arg(titleOf(time), text.section(u'\t', time, time));
    }
    // Not a refusal here: the order is returned all the same, and the text is empty if every time
    // was understood.
    fault = unread.join(u", "_s);
    ImportedOrder imported{.wasExported = row.isExported(), .untold = untold};
    imported.planned = {.order = row.order,
                        .texts = {.lineDescription = row[LineDescription],
                                  .machineDescription = row[MachineDescription],
                                  .productDescription = row.product.DescByLang(CurrentPerson().Lang),
                                  .inPercent = row.product.InPct != 0}};
    const int shift = row.shift();
    imported.original = row.original;
    imported.key = row.key();
    // Compares the stamps as text, which relies on later stamps sorting behind earlier ones.
    if (imported.wasExported)
        imported.changed = std::max(row.stamp(Created), row.stamp(Changed));
    const QStringList types = row.fields[LinkTypes + shift].split(u',');
    // Empty predecessors are skipped while empty types keep their place, so the second predecessor
    // that remains takes the second type. The count of those already stored is the index, so the
    // type is read before the append. With 12,15 and the types ",1" the first link has no number
    // and becomes FinishToStart; so does a link whose type is out of range.
    for (const QString &predecessor : row.fields[Predecessors + shift].split(u',', Qt::SkipEmptyParts)) {
        bool isNumber = false;
        const int type = types.value(imported.predecessors.size()).trimmed().toInt(&isNumber);
        const bool isKnown = isNumber && type >= Scsc::FinishToFinish && type <= Scsc::StartToStart;
        imported.predecessors << predecessor.trimmed();
        imported.linkTypes << (isKnown ? type : int(Scsc::FinishToStart));
    }
    return imported;
}

// The order matters: checkNumbers() needs the machine and product found by the first two steps and
// the times as checkDates() has written them, and estimate() needs the results of all.
void OrderImport::check(Row &row) {
    for (const auto step : {&OrderImport::checkPlace, &OrderImport::checkProduct, &OrderImport::checkDates,
                            &OrderImport::checkNumbers, &OrderImport::checkTexts, &OrderImport::estimate}) {
        (this->*step)(row);
        if (!row.isGood())
            return;
    }
}

void OrderImport::checkPlace(Row &row) {
    // A list of one's own may have 4711-10-3, of which 4711-10 becomes the order's number; from an
    // exported row the whole text is kept.
    const QString number = inCapitals(row[OrderAndOperation].trimmed());
    row.refuseIf(number.isEmpty(), OrderAndOperation);
    row.refuseIf(CommPort::ForbiddenChars(number), OrderAndOperation, forbidden());
    row.refuseIf(row[LineId].isEmpty(), LineId);
    if (!row.isGood())
        return;
    // Behind the operation nothing counts. Numbers of the plan may hold further dashes.
    row.order.OrderId = row.isExported() ? number : number.section(u'-', 0, 1);
    const QString line = row[LineId].trimmed();
    if (!m_lines.contains(line)) {
        Line area;
        const bool isThere = area.LoadRecord(line);
        if (!isThere)
            requireAnswer();
        // An area without a description is stored like one that doesn't exist, and both are
        // refused below by their empty Id.
        m_lines.insert(line, isThere && !area.Desc.isEmpty() ? area : Line());
    }
    row.refuseIf(m_lines.value(line).Id.isEmpty(), LineId);
    // The database finds "m1 " as well; from here on everybody calls it as it is called.
    row[LineId] = m_lines.value(line).Id;
    row[LineDescription] = m_lines.value(line).Desc;
    row[MachineId] = row[MachineId].trimmed();
    if (!row[MachineId].isEmpty()) {
        row.machine = known(m_machines, row[MachineId]);
        // Refused before the cell takes the record's Id, so that the message quotes what the file
        // had. The empty Mach below just keeps the lines after a refusal harmless.
        row.refuseIf(!row.machine, MachineId);
        row[MachineId] = row.machine.value_or(Mach()).Id;
        row[MachineDescription] = row.machine.value_or(Mach()).Desc;
    }
}

void OrderImport::checkProduct(Row &row) {
    QString &product = row[ProductId];
    // Products are looked up with slashes: ab-12 becomes AB/12. An empty cell counts as not found
    // without asking the database.
    product = inCapitals(product.trimmed()).replace(u'-', u'/');
    const std::optional<Prod> found = product.isEmpty() ? std::nullopt : known(m_products, product);
    row.refuseIf(!found, ProductId);
    row.refuseIf(ChangeRecord::hasSeparator(product), ProductId, forbidden()); // nobody could record it
    row.product = found.value_or(Prod());
    product = row.product.Id;
    row[TimeUsage] = row[TimeUsage].trimmed();
    const QStringList none{QString(), u"0"_s, u"-"_s}; // the last one is asked for at the start
    // Blank, 0 and - pass as they are. Any other usage must have a record and a description, and
    // the cell takes over the record's Id.
    if (Tius usage; !none.contains(row[TimeUsage])) {
        const bool isKnown = usage.GetRecord(row[TimeUsage]) && !Tius::GetDescription(usage.Id).isEmpty();
        row.refuseIf(!isKnown, TimeUsage);
        row[TimeUsage] = usage.Id;
    }
    row.refuseIf(row.isOn(IsRecurring) && row.product.Recurring == 0,
                 VarnekLan::GetMessageText(u"SelectRecurringResult"_s));
}

void OrderImport::checkDates(Row &row) {
    // Spreadsheets leave the seconds out.
    const auto isMoment = [](const QString &text) {
        return IsValidValue(text, DateTimeWithSecondsValue) || IsValidValue(text, DateTimeValue);
    };
    const QString wanted = modMain::valueTypeName(DateTimeValue);
    row.refuseIf(!isMoment(row[Start].trimmed()), Start, wanted);
    // A due date that will be calculated isn't looked at, whatever its cell holds.
    if (row.isGood() && !row.isOn(DueDateIsCalculated)) {
        row.refuseIf(!isMoment(row[DueDate].trimmed()), DueDate, wanted);
        // A plan has orders that are late.
        row.refuseIf(row.isGood() && !row.isExported() && row.stamp(DueDate) < row.stamp(Start),
                     VarnekLan::GetMessageText(u"DateCompare"_s));
    }
    static const QRegularExpression duration(uR"(^\d[\d.,]*:[0-5]?\d(:[0-5]?\d)?$)"_s), // also of some days
        none(uR"(^[0.,]*$)"_s);
    // 7:30 becomes 7:30:00, and a blank cell or 0,00 becomes 00:00:00. A text such as "soon"
    // becomes 00:00:00 as well, but is noted in unread instead of refusing the row.
    for (const FileColumn time : {SetupTime, TeardownTime}) {
        const auto typed = duration.match(row[time].trimmed());
        if (!typed.hasMatch() && !none.match(row[time].trimmed()).hasMatch())
            row.unread << time;
        if (!typed.hasMatch())
            row[time] = u"00:00:00"_s;
        else if (!typed.hasCaptured(1))
            row[time] = typed.captured() + u":00"_s;
    }
}

// Spreadsheets write 1600 pieces as 1.600, and 1.6 kg as well.
void OrderImport::ungroup(Row &row, int field) {
    QString &number = row.fields[field];
    const QString thousands = modMain::asThousands(number);
    // A number equal to the exported one is in our own notation and leaves no doubt. Without an
    // exported order the value is empty and can't match.
    if (thousands.isEmpty() || number == row.exported.value(field))
        return;
    const QChar separator = separatorOf(number);
    // With two separators it can't be a decimal number, so nobody is asked, and nothing is learned
    // about the separator.
    const bool isClear = !localform::toNumber(number); // 1.600.000
    // One answer holds for this separator in all further rows and columns.
    if (!isClear && !m_partsThousands.contains(separator))
        m_partsThousands[separator] =
            VarnekLan::ShowMessage(u"ThousandsInFile"_s, number.trimmed(), thousands) == VarnekLan::Yes;
    // isClear comes first, as the index operator would otherwise enter false for a separator that
    // nobody has decided on.
    if (isClear || m_partsThousands[separator])
        number = thousands;
}

void OrderImport::checkNumbers(Row &row) {
    const bool inPercent = row.product.InPct != 0;
    const int type = inPercent ? PercentValue : NumberValue;
    ungroup(row, CycleTime);
    if (!inPercent) {
        ungroup(row, Target);
        ungroup(row, CycleQuantity);
    }
    row.refuseIf(!IsValidValue(row[Target], type), Target);
    // Percentages are stored as fractions: 50 becomes 0.5. The cells themselves are rewritten, so
    // the tests and conversions below already see the fraction.
    if (inPercent) {
        for (const FileColumn field : {Quantity, Target, CycleQuantity}) {
            row.refuseIf(!IsValidValue(row[field], PercentValue), field,
                         modMain::valueTypeName(PercentValue));
            row[field] = localform::numberText(Regional::CSafeDbl(row[field]) / 100);
        }
    }
    row.refuseIf(!row[CycleTime].isEmpty() && !IsValidValue(row[CycleTime], NumberValue), CycleTime);
    row.refuseIf(!row[CycleQuantity].isEmpty() && !IsValidValue(row[CycleQuantity], NumberValue),
                 CycleQuantity);
    if (!row.isGood())
        return;
    sche &order = row.order;
    order.Target = Regional::CSafeDbl(row[Target]);
    order.CycleT = Regional::CSafeSng(row[CycleTime]);
    order.CycleQ = Regional::CSafeSng(row[CycleQuantity]);
    order.SetupTime = float(modCommon::DurationTextToSeconds(row[SetupTime]));
    order.TeardownTime = float(modCommon::DurationTextToSeconds(row[TeardownTime]));
    // Time and quantity count as a pair: with 30 and 0 both are replaced, first by the standard
    // for this machine and product, else by the machine's own values. Without a machine there is
    // nothing to take them from.
    if (!row.machine || (order.CycleT != 0 && order.CycleQ != 0))
        return;
    Mtp2::Rate standard;
    const bool hasStandard =
        Mtp2::GetNPC(row[MachineId], Tius::GetTUTypeDef(Tius::Production), row[ProductId], {}, standard);
    order.CycleT = hasStandard ? standard.CycleT : row.machine->CycleT;
    order.CycleQ = hasStandard ? standard.CycleQ : row.machine->CycleQ;
}

void OrderImport::checkTexts(Row &row) {
    if (!row[Url].isEmpty()) {
        row.refuseIf(row[Url].contains(u'|') || !IsValidValue(row[Url], PairListValue), Url);
    }
    const auto check = [&](FileColumn field, bool allowSquareBrackets) {
        row.refuseIf(CommPort::ForbiddenChars(row[field], allowSquareBrackets), field, forbidden());
    };
    // Done before the check, so that the text is tested in the form in which the order gets it.
    row[Comment] = ChangeRecord::withApostrophes(row[Comment]);
    check(Comment, true);
    check(Reference, false);
    check(Priority, true);
}

void OrderImport::estimate(Row &row) {
    sche &order = row.order;
    const bool calculatesDueDate = row.isOn(DueDateIsCalculated);
    // checkNumbers() has already tried the standard and the machine, so a zero here means that
    // there is no cycle time to calculate with.
    row.refuseIf(calculatesDueDate && order.CycleT == 0,
                 VarnekLan::GetMessageText(u"VALTYPE"_s, modMain::valueTypeName(NumberValue)));
    if (!row.isGood())
        return;
    const QDateTime start = localform::toDate(row[Start].trimmed()).value_or(QDateTime());
    order.Id = modCommon::MakeUniqueName(program().device.CurrentDeviceId);
    order.MachDate = row[MachineId] + DateToStamp(start);
    order.Id_Prod = row[ProductId];
    order.Comment = row[Comment];
    order.Ref = row[Reference];
    order.Url = row[Url];
    order.WBS = row[Priority];
    order.Id_TU = row[TimeUsage];
    order.Id_Line = row[LineId];
    order.DueDateCalc = calculatesDueDate;
    order.Recurring = row.isOn(IsRecurring);
    // Keys of other rows stand in the same column.
    const QString method = row[Key].trimmed();
    // Anything but exactly 0 or 1, such as the key 17, leaves the method to the option.
    order.EstiMethod = method == u"0" || method == u"1"
                           ? quint8(method.toInt())
                           : quint8(program().options->SchedulingEstimationMethod);
    order.DueDate = row.stamp(DueDate);
    // Gets nothing but the order, so start, cycle, method and due date have to be in it by now.
    modGUI_Uti::ComputeScheduleTimes(order);
    order.Id_Author = program().person.Id;
    order.Created = GetNowStamp();
}
