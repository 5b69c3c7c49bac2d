#include "config/frmConfExcep.h"
#include "data/machine/Mach.h"
#include "data/machine/Tius.h"
#include "data/machine/plannedCalendar.h"
#include "data/record/modExceptions.h"
#include "data/recordTexts.h"
#include "platform/regional.h"

using namespace Qt::StringLiterals;

namespace {

constexpr qsizetype dayLength = 8;
constexpr int machineColumn = 4;

struct OwnerTable {
    const char *table;
    const char *owner; // columns
    const char *timeUsage;
    const char *owners; // their table
};
constexpr OwnerTable ownerTables[] = {{"TiEx", "Id_TU", "Id_TU2", "TiUs"},
                                      {"CAuE", "Id_Task", "Id_TU", "CAut"},
                                      {"Shie", "Id_Shift", "Id_TU", "Shif"}};

QString conditionText(const DateException &exception) {
    return modMain::GetOrderActiveText(exception.OrderActive);
}

// Also the order of the list: what holds every year comes first.
QString idOf(const DateException &exception) {
    return QStringList{exception.Year + exception.Month + exception.Day, exception.Id_Mach, exception.Id_TU}
        .join(u'\t');
}

} // namespace

frmConfExcep::frmConfExcep()
    : ConfigurationOf(u"frmConfExcep"_s, {.record = "aException",
                                          .columns = {{"DD", "2AL", &DateException::Day},
                                                      {"MM", "2AL", &DateException::Month},
                                                      {"YYYY", "4AL", &DateException::Year},
                                                      {"lblTimeUsage", "4AL", &Shie::Id_TU},
                                                      {"lblMach", "4AL", &DateException::Id_Mach},
                                                      {"lblOrderActive", "1AL", &conditionText},
                                                      {"chkInclude", "1AL", &Shie::Include, &asTick}},
                                          .isBefore = std::less<DateException>()}) {
    using namespace layout;
    buildFrame({
        .title = u"Exceptions"_s,
        .helpPage = u"confexcep.html"_s,
        .owner = {label(lblOwner, "lblOwner").key({}).height(48).letters(13.5)},
        .records = records("grtExcep", "grdExcep"),
        .entries =
            {row({field(
                      label(lblDateFormat, "lblDateFormat"),
                      row({text(txtDD, "txtDD", 64), text(txtMM, "txtMM", 64), text(txtYYYY, "txtYYYY", 88)}))
                      .width(232),
                  unlabelled(check(chkInclude, "chkInclude")).width(168),
                  field(label(lblOrderActive, "lblOrderActive"), combo(cmbOrderActive, "cmbOrderActive"))}),
             row({field(label(lblTimeUsage, "lblTimeUsage"), combo(cmbId_TU, "cmbId_TU")),
                  field(label(lblMach, "lblMach"), layers({combo(cmbId_Mach, "cmbId_Mach"),
                                                           text(txtId_Mach, "txtId_Mach").hidden()}))})},
    });
    txtDD->setMaxLength(2);
    txtMM->setMaxLength(2);
    txtYYYY->setMaxLength(4);
    txtId_Mach->setEnabled(false);
    constexpr auto digits = VarnekUtiCommon::DigitsValue;
    m_entries.text(txtDD, &DateException::Day, "DD", {.type = digits, .min = 0, .max = 31})
        .text(txtMM, &DateException::Month, "MM", {.type = digits, .min = 0, .max = 12})
        .text(txtYYYY, &DateException::Year, "YYYY", {.type = digits})
        .check(chkInclude, &Shie::Include)
        .choice(cmbOrderActive, &Shie::OrderActive)
        .code(cmbId_TU, &Shie::Id_TU)
        .code(cmbId_Mach, &DateException::Id_Mach);
}

// --- Opening

void frmConfExcep::ShowIt(ui::Form *returnTo, const Opening &opening) {
    m_opening = opening;
    lblOwner->setCaption(opening.name);
    txtId_Mach->setText(opening.machines);
    txtId_Mach->setVisible(isOfTask());
    cmbId_Mach->setVisible(!isOfTask());
    lblMach->setEnabled(!isOfTask());
    {
        const ScopedValue filling(m_isFilling, true);
        fillLists();
    }
    ConfigurationWindow::ShowIt(returnTo);
}

void frmConfExcep::fillLists() {
    const auto fill = [](ui::ComboBox *list, const QStringList &items) {
        list->clear();
        list->addItems(items);
    };
    QStringList states{QString()};
    for (const Tius &state : Tius::Load(true))
        states << state.Id + u'-' + state.DescByLang(program().person.Lang);
    fill(cmbId_TU, states);
    fill(cmbId_Mach, {QString()});
    VarnekUti::FillListFromRows(Mach::LoadIdDesc(true), cmbId_Mach);
    fill(cmbOrderActive, VarnekUti::textsOfCodes(&modMain::GetOrderActiveText));
    cmbOrderActive->setListIndex(0);
}

QString frmConfExcep::tableName() const {
    return QLatin1StringView(ownerTables[m_opening.kind].table);
}

// What holds for a task on several machines is listed once.
QList<DateException> frmConfExcep::readAll() {
    const OwnerTable &table = ownerTables[m_opening.kind];
    QList<DateException> exceptions;
    QSet<QString> ids;
    for (DateException one : record::loadFrom<DateException>(u"SELECT * FROM %1 WHERE %2 IN (%3)"_s.arg(
             sqlTable(tableName()), QLatin1StringView(table.owner), sqlTextList(m_opening.owners)))) {
        one.Year = one.DateMach.left(4);
        one.Month = one.DateMach.mid(4, 2);
        one.Day = one.DateMach.mid(6, 2);
        one.Id_Mach = isOfTask() ? QString() : one.DateMach.mid(dayLength);
        const bool isListed = isOfTask() && std::ranges::any_of(exceptions, [&](const DateException &other) {
                                  return idOf(other) == idOf(one) && other.Include == one.Include &&
                                         other.OrderActive == one.OrderActive;
                              });
        if (isListed)
            continue;
        // Made elsewhere, there may be several of a date.
        for (one.Id = idOf(one); ids.contains(one.Id);)
            one.Id += u'+';
        ids.insert(one.Id);
        exceptions << one;
    }
    return exceptions;
}

void frmConfExcep::columnsLaidOut() {
    for (ui::GridBase *grid : std::initializer_list<ui::GridBase *>{m_list, m_titles}) {
        if (isOfTask())
            grid->setColWidth(machineColumn, 0);
    }
}

// --- One date

// Several time usages may have exceptions for one machine: in a shift it stays chosen.
DateException frmConfExcep::newRecord() const {
    DateException exception;
    exception.OrderActive = quint8(std::max(0, cmbOrderActive->listIndex()));
    if (m_opening.kind == Opening::Shift)
        exception.Id_Mach = cmbId_Mach->text().section(u'-', 0, 0);
    return exception;
}

bool frmConfExcep::mayStore(DateException &typed, const DateException *former) const {
    const int day = typed.Day.toInt(), month = typed.Month.toInt(), year = typed.Year.toInt();
    const int fullYear = year == 0 ? 0 : localform::fullYear(year);
    constexpr int leapYear = 2000;
    // 0 is each day, month or year.
    if (!QDate(year == 0 ? leapYear : fullYear, std::max(month, 1), std::max(day, 1)).isValid())
        return refuse(txtDD, u"Date"_s, {});
    const auto filled = [](int number, int digits) {
        return QString::number(number).rightJustified(digits, u'0');
    };
    typed.Day = filled(day, 2);
    typed.Month = filled(month, 2);
    typed.Year = filled(fullYear, 4);
    // Always and everywhere: what it belongs to would never count again.
    if (idOf(typed) == idOf({}) && typed.OrderActive == modExceptions::DateRule::Always)
        return refuseMissing(txtDD);
    if (!former || idOf(*former) != idOf(typed))
        typed.Id = idOf(typed);
    return true;
}

QHash<QString, QStringList> frmConfExcep::needs(const DateException &exception) const {
    QHash<QString, QStringList> others{{u"TiUs"_s, {exception.Id_TU}}, {u"Mach"_s, {exception.Id_Mach}}};
    others[QLatin1StringView(ownerTables[m_opening.kind].owners)] << m_opening.owners;
    return others;
}

// --- Saving

QString frmConfExcep::dateAndMachine(const DateException &exception, const QString &owner) const {
    return exception.Year + exception.Month + exception.Day +
           (isOfTask() ? owner.section(u'-', 0, 0) : exception.Id_Mach);
}

bool frmConfExcep::store(const Changes &changes, QString &reason) {
    if (!ConfigurationOf::store(changes, reason))
        return false;
    if (!isOfTask()) // whose dates decide when machines work
        return plannedCalendar::renew(&reason);
    // The task had other dates on some of its machines.
    return std::ranges::all_of(list(), [&](const DateException &one) { return insert(one, &reason); });
}

bool frmConfExcep::remove(const DateException &gone, QString *reason) {
    const OwnerTable &table = ownerTables[m_opening.kind];
    return std::ranges::all_of(m_opening.owners, [&](const QString &owner) {
        return VarnekCom::SendChange(record::subject("Del", tableName(), owner),
                                     ChangeRecord::remove(tableName())
                                         .where(QLatin1StringView(table.owner), owner)
                                         .where(u"DateMach"_s, dateAndMachine(gone, owner))
                                         .where(u"Include"_s, gone.Include)
                                         .where(QLatin1StringView(table.timeUsage), gone.Id_TU)
                                         .where(u"OrderActive"_s, gone.OrderActive),
                                     reason);
    });
}

bool frmConfExcep::insert(const DateException &added, QString *reason) {
    return std::ranges::all_of(m_opening.owners, [&](const QString &owner) {
        Shie exception = added;
        exception.Id_Shift = owner;
        exception.DateMach = dateAndMachine(added, owner);
        ChangeRecord insertion = ChangeRecord::insert(tableName());
        record::addValues(insertion, exception);
        return VarnekCom::SendChange(record::subject("New", tableName(), owner), insertion, reason);
    });
}

bool frmConfExcep::update(const Change &change, QString *reason) {
    return remove(change.former, reason) && insert(change.now, reason);
}
