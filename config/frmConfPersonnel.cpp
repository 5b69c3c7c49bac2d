#include "config/frmConfPersonnel.h"
#include "app/frmCalendar.h"
#include "app/frmEnterNumber.h"
#include "comm/user.h"
#include "consumption/frmConfCons.h"
#include "consumption/frmConfConsAssign.h"
#include "core/common/Regional.h"
#include "core/localstore/ServerOptions.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/colors.h"
#include "data/area/PeMa.h"
#include "data/area/peli.h"
#include "data/machine/Devi.h"
#include "data/machine/Mach.h"
#include "data/people/PersonnelFields.h"

using namespace Qt::StringLiterals;

namespace {

QList<VarnekLan::LanguageFile> &languages() {
    static QList<VarnekLan::LanguageFile> files = VarnekLan::ListLanguages();
    return files;
}

QString startText(int choice) {
    return VarnekLan::TranslateText(u"ScheduleAtStart%1"_s.arg(choice, 3, 10, QChar(u'0')));
}

QString nothing(const Pers &) {
    return {};
}

QString unitsPercent(const Pers &person) {
    constexpr double inHundredths = 10000;
    return VarnekUtiCommon::FieldToText(std::round(double(person.MaxUnits) * inHundredths) / 100);
}

constexpr int dayLength = 8; // of a stamp

} // namespace

frmConfPersonnel::frmConfPersonnel()
    : ConfigurationOf(
          u"frmConfPersonnel"_s,
          {.record = "APeople",
           .columns = {"grtPersonnel",
                       {{"9AL", &Pers::Id},
                        {"25AL", &Pers::Name},
                        {"25AL", &Pers::LastName},
                        {"2AL", &Pers::Lang},
                        {"50AL", &Pers::Email01},
                        {"50AL", &Pers::Email02},
                        {"0AL", &Pers::Code},
                        {"1AL", &Pers::Tooltips, &asTick},
                        {"5NL", &Pers::Y0},
                        {"5NL", &Pers::G0},
                        {"25AL", &Pers::Lines},
                        {"25AL", &Pers::Processes},
                        {"4AL", &Pers::Id_Proc},
                        {"0AL", &Pers::Roles},
                        {"0AL", &nothing}, // passwords stay out of sight, their digests too
                        {"0AL", &Pers::Fields_Production},
                        {"0AL", &Pers::Fields_Autocontrol},
                        {"0AL", &Person::account},
                        {"0AL", &Pers::Expire},
                        {"0AL", [](const Person &person) { return startText(person.ScheduleAtStart); }},
                        {"0AL", &Pers::AlertsWeekDays},
                        {"0AL", &Pers::AlertsType},
                        {"0AL", &Pers::AlertsAt},
                        {"0AL", &Pers::AlertsSent},
                        {"0AL", &nothing},
                        {"0NL", &unitsPercent},
                        {"0AL", &Pers::DecimalSymbol},
                        {"0AL", &Pers::ScheduleFields},
                        {"0AL", &Pers::OrderScheFields, &asTick},
                        {"0AL", &Pers::Notify, &asTick},
                        {"0AL", &nothing},
                        {"0AL", &Pers::MaxTime},
                        {"0AL", &nothing}}},
           .isBefore = [](const Person &a, const Person &b) { return a.Id < b.Id; }}) {
    describe();
    bindEntries();
    connectEntries();
    connectLists();
    ShowPage(1);
}

void frmConfPersonnel::describe() {
    using namespace layout;
    const auto pages = [](Item first, Item second, Item third) {
        return layers({std::move(first), std::move(second), std::move(third)});
    };
    const auto icon = [](Item button, const char *tip) {
        return button.key({}).tip(QString::fromLatin1(tip)).width(44);
    };
    // First page: who it is.
    const Item name = row({
        field(label(lblIdentif, "lblIdentif"), text(txtId, "txtId")).width(144),
        field(label(lblName, "lblName").key(u"lblFirstName"_s), text(txtName, "txtName")),
        field(label(lblLastName, "lblLastName"), text(txtLastName, "txtLastName")),
    });
    const Item login =
        row({field(label(lblPassword, "lblPassword").key(u"lblLoginPass"_s), text(txtPassword, "txtPassword"))
                 .width(200),
             field(label(lblLanguage, "lblLanguage"), combo(cmbLanguages, "cmbLanguages")).width(200),
             unlabelled(button(cmdCopyLink, "cmdCopyLink", IC_Reports).disabled()).width(stretch)});
    const Item mail = row({field(label(lblEmail01, "lblEmail01"), text(txtEmail01, "txtEmail01")),
                           field(label(lblEmail02, "lblEmail02"), text(txtEmail02, "txtEmail02"))});
    // Second page: where and how the person works.
    const Item places = row({
        field(label(lblLine, "lblLine").key(u"lblLines"_s), text(txtLines, "txtLines")).width(136),
        field(label(lblMachs, "lblMachs"), text(txtProcesses, "txtProcesses")).width(136),
        field(label(lblId_Proc, "lblId_Proc"), combo(cmbId_Proc, "cmbId_Proc")),
    });
    const Item expiry =
        row({text(txtExpireDate, "txtExpireDate", 84), text(txtExpireTime, "txtExpireTime")}).spacing(4);
    const Item objectives = row({text(txtY0, "txtY0"), text(txtG0, "txtG0")}).spacing(4);
    const Item units =
        row({text(txtMaxUnits, "txtMaxUnits"), label(lblPctSign, "lblPctSign").key(u"lblPct"_s).width(20)})
            .spacing(4);
    const Item limits = row({
        field(label(lblCode, "lblCode"), text(txtCode, "txtCode")).width(116),
        field(label(lblExpire, "lblExpire"), expiry).width(164),
        field(label(lblActPct, "lblActPct"), objectives).width(84),
        field(label(lblMaxUnits, "lblMaxUnits"), units).width(128),
        field(label(lblDecimalSymbol, "lblDecimalSymbol"), text(txtDecimalSymbol, "txtDecimalSymbol")),
    });
    const Item marks = row({unlabelled(check(chkTooltips, "chkTooltips")).width(176),
                            unlabelled(check(chkNotify, "chkNotify")),
                            unlabelled(check(chkOrderScheFields, "chkOrderScheFields")).width(264)});
    // Third page: what happens by itself.
    const Item start = row({
        field(label(lblScheduleAtStart, "lblScheduleAtStart"),
              combo(cmbScheduleAtStart, "cmbScheduleAtStart")),
        field(label(lblMaxTime, "lblMaxTime"), text(txtMaxTime, "txtMaxTime")).width(168),
    });

    const Item roles =
        row({label(lblFunctions, "lblFunctions").height(44),
             icon(button(cmdCopyPasteRoles, 0, "cmdCopyPasteRoles", IC_Copy), "cmdCopy"),
             icon(button(cmdCopyPasteRoles, 1, "cmdCopyPasteRoles", IC_Paste), "cmdPaste").disabled()});
    const Item titles = layers({roles, label(lblFieldsSche, "lblFieldsSche").height(44).hidden(),
                                label(lblFieldsProd, "lblFieldsProd").height(44).hidden()});
    const Item lists =
        layers({layout::list(lstRole, "lstRole"), layout::list(lstFieldsSche, "lstFieldsSche").hidden(),
                layout::list(lstFieldsProd, "lstFieldsProd").hidden()});
    const Item dashboard =
        row({icon(button(cmdDashBoardCopy, "cmdDashBoardCopy", IC_Copy), "cmdDashBoardCopy"),
             icon(button(cmdDashBoardPaste, "cmdDashBoardPaste", IC_Paste), "cmdDashBoardPaste").disabled()});
    buildFrame({
        .title = u"Personnel"_s,
        .helpPage = u"confpersonnel.html"_s,
        .records = records("grtPersonnel", "grdPersonnel"),
        .entries = {pages(name, places, start), pages(login, limits, space()), pages(mail, marks, space())},
        .pageButton = {button(cmdMore1, "cmdMore1", IC_Move_Last).key({}).width(104)},
        .beside = {column({row({titles, icon(button(cmdCheck, "cmdCheck", IC_Users), "cmdCheck"),
                                icon(button(cmdMoreLists, "cmdMoreLists", IC_Move_Next), "cmdMoreTU")}),
                           lists}),
                   field(label(lblEmail, "lblEmail").key(u"ROLE30"_s), text(txtEmail, "txtEmail"))},
        .others = {more(cmdConsTarget, "cmdConsTarget", IC_Objectives, 176),
                   more(cmdConsTheoric, "cmdConsTheoric", IC_Consumption, 192),
                   field(label(lblDashboard, "lblDashboard").key(u"VisType13"_s), dashboard).width(96)},
    });
    m_pages[0] = {lblIdentif,  txtId,       lblName,     txtName,     lblLastName,
                  txtLastName, lblPassword, txtPassword, lblLanguage, lblEmail01,
                  txtEmail01,  lblEmail02,  txtEmail02,  cmdCopyLink, cmbLanguages};
    m_pages[1] = {lblLine,     txtLines,         lblMachs,    txtProcesses,      lblId_Proc, cmbId_Proc,
                  lblCode,     txtCode,          lblExpire,   txtExpireDate,     lblActPct,  txtY0,
                  txtG0,       txtExpireTime,    lblMaxUnits, txtMaxUnits,       lblPctSign, lblDecimalSymbol,
                  chkTooltips, txtDecimalSymbol, chkNotify,   chkOrderScheFields};
    m_pages[2] = {lblScheduleAtStart, cmbScheduleAtStart, lblMaxTime, txtMaxTime};
    m_lists[0] = {lstRole, lblFunctions, cmdCopyPasteRoles(0), cmdCopyPasteRoles(1)};
    m_lists[1] = {lstFieldsSche, lblFieldsSche};
    m_lists[2] = {lstFieldsProd, lblFieldsProd};
}

void frmConfPersonnel::bindEntries() {
    QStringList codes;
    for (const VarnekLan::LanguageFile &language : languages()) {
        codes << language.file.right(2);
        cmbLanguages->addItem(language.languageName);
    }
    for (const auto &[box, longest] : std::initializer_list<std::pair<ui::TextBox *, int>>{
             {txtId, 32},
             {txtName, 255},
             {txtLastName, 255},
             {txtEmail01, 255},
             {txtEmail02, 255},
             {txtCode, 50},
             {txtDecimalSymbol, 10},
             {txtEmail, 255},
         })
        box->setMaxLength(longest);
    const EntryRule limit{.mandatory = true, .min = 0, .max = 1'000'000};
    EntryRule percent = limit;
    percent.type = VarnekUtiCommon::NumberValue;
    m_entries.text(txtId, &Pers::Id, "lblIdentificator", {.mandatory = true, .isId = true})
        .text(txtName, &Pers::Name, "lblName", freeText)
        .text(txtLastName, &Pers::LastName, "lblLastName", freeText)
        .choice(cmbLanguages, &Pers::Lang, codes)
        .text(txtEmail01, &Pers::Email01, "lblEmail01")
        .text(txtEmail02, &Pers::Email02, "lblEmail02")
        .number(txtY0, &Pers::Y0, "ActPctY0", limit)
        .number(txtG0, &Pers::G0, "ActPctG0", limit)
        .text(txtCode, &Pers::Code, "lblCode")
        .text(txtEmail, &Person::account, "ROLE30")
        .code(cmbId_Proc, &Pers::Id_Proc)
        .text(
            txtExpireDate, "lblExpire", {.type = VarnekUtiCommon::DateValue},
            [](const Person &person) { return Regional::ToDateStd(person.Expire, true); },
            [](Person &person, const QString &day) {
                person.Expire = day.isEmpty() ? QString()
                                              : Regional::StdDateToYYYYMMDDhhmmss(day).left(dayLength) +
                                                    person.Expire.mid(dayLength).leftJustified(6, u'0');
            })
        .text(
            txtExpireTime, "lblExpire", {.type = VarnekUtiCommon::TimeWithSecondsValue},
            [](const Person &person) {
                return person.Expire.isEmpty() ? QString() : VarnekUtiCommon::StampToTimeText(person.Expire);
            },
            [](Person &person, const QString &time) {
                if (!person.Expire.isEmpty()) // else there is no day
                    person.Expire = person.Expire.left(dayLength) +
                                    VarnekUtiCommon::TimeTextToDate(time).toString(u"HHmmss"_s);
            })
        .text(txtMaxUnits, "lblMaxUnits", percent, &unitsPercent,
              [](Person &person, const QString &units) {
                  person.MaxUnits = float(Regional::CSafeDbl(units) / 100);
              })
        .text(
            txtDecimalSymbol, "lblDecimalSymbol", {.mandatory = true},
            [](const Person &person) { // without one the system's counts
                return person.DecimalSymbol.isEmpty() ? Regional::LocalDecimalSymbol() : person.DecimalSymbol;
            },
            [](Person &person, const QString &symbol) { person.DecimalSymbol = symbol; })
        .check(chkTooltips, &Pers::Tooltips)
        .check(chkNotify, &Pers::Notify)
        .check(chkOrderScheFields, &Pers::OrderScheFields)
        .choice(cmbScheduleAtStart, &Pers::ScheduleAtStart)
        .number(txtMaxTime, &Pers::MaxTime, "lblMaxTime", limit);
    m_entries.reveal = [this](ui::Widget *entry) { showPageOf(entry); };
}

void frmConfPersonnel::connectEntries() {
    txtPassword->setPasswordChar(u"*"_s);
    modGUI_Uti::ConnectEntry(txtPassword, u"lblPassword"_s, {.passwordChar = u"*"_s});
    connect(txtPassword, &ui::TextBox::changed, this, &frmConfPersonnel::enableReportLink);
    m_lines.connectTo(txtLines, modGUI_Uti::FilterLines, u"Areas"_s);
    m_processes.connectTo(txtProcesses, modGUI_Uti::FilterMachines, u"Processes"_s,
                          [this] { return m_lines.idsWithWays(); });
    // A touch terminal's keypad has a calendar of its own.
    connect(txtExpireDate, &ui::Widget::mouseReleased, this, [this] {
        if (CurrentDevice().NoKeyb != 1)
            modGUI_Uti::PickDateForControl(txtExpireDate, frmCalendar::NoTime, true);
    });
    // Seconds are stored, but nobody has to type them.
    connect(txtExpireTime, &ui::Widget::lostFocus, this, [this] {
        const QString typed = txtExpireTime->text().trimmed();
        if (typed.size() >= 2)
            txtExpireTime->setText(typed + u"00:00:00"_s.mid(typed.size()));
    });
    connect(cmdMore1, &TarskButton::clicked, this,
            [this] { ShowPage(cmdMore1->caption().left(1).toInt() % 3 + 1); });
    for (TarskButton *consumption : {cmdConsTarget, cmdConsTheoric})
        connect(consumption, &TarskButton::clicked, this, [this, consumption] {
            const Person *person = chosenAndStored();
            if (!person)
                return;
            const ConsumptionOwner owner{ConsumptionOwner::Person, person->Id};
            consumption == cmdConsTarget ? the<frmConfConsAssign>().ShowIt(this, owner)
                                         : the<frmConfCons>().ShowIt(this, owner);
        });
}

void frmConfPersonnel::ShowPage(int page) const {
    for (const int each : {1, 2, 3}) {
        for (ui::Widget *control : m_pages[each - 1])
            control->setVisible(each == page);
    }
    cmdMore1->setIcon(page == 3 ? IC_Move_First : IC_Move_Last);
    cmdMore1->setCaption(QString::number(page) + u"/3"_s);
}

void frmConfPersonnel::showPageOf(ui::Widget *entry) const {
    for (const int page : {1, 2, 3}) {
        if (m_pages[page - 1].contains(entry))
            ShowPage(page);
    }
}

// --- Opening

QList<ConfiguredPerson> frmConfPersonnel::readAll() {
    fillChoices();
    ShowPage(1);
    showList(0);
    m_ticketing.clear();
    m_ownPassword.clear();
    m_copiedRoles.reset();
    for (TarskButton *paste : {cmdCopyPasteRoles(1), cmdDashBoardPaste})
        paste->setEnabled(false);
    QList<Person> persons = record::load<Person>({.table = u"Pers"_s});
    // The first question without an answer is the last one: then nothing is shown.
    const auto read = [](auto &relations, const auto &question) {
        if (wasAnswered())
            relations = question();
    };
    QHash<QString, QStringList> lines;
    QHash<QString, QStringList> machines;
    QHash<QString, QStringList> production;
    QHash<QString, QStringList> autocontrol;
    read(lines, [] { return peli::LinesByPerson(); });
    read(machines, [] { return PeMa::MachinesByPerson(); });
    read(production, [] { return fieldsByPerson<PersonnelFieldsProducts>(); });
    read(autocontrol, [] { return fieldsByPerson<PersonnelFieldsAutoctrl>(); });
    QHash<QString, QString> accounts;
    if (std::ranges::any_of(persons, [](const Pers &one) { return one.HasRole(Pers::HasCentralAccount); })) {
        const modGUI_Uti::MainServer server = modGUI_Uti::mainServer();
        accounts = user::LoadIds_User(server.host, server.port, program().company.CurrentCompanyId);
    }
    for (Person &person : persons) {
        person.Lines = lines.value(person.Id).join(u',');
        person.Processes = machines.value(person.Id).join(u',');
        person.Fields_Production = production.value(person.Id).join(u'|');
        person.Fields_Autocontrol = autocontrol.value(person.Id).join(u'|');
        if (person.HasRole(Pers::HasCentralAccount))
            person.account = accounts.value(person.Id);
    }
    return persons;
}

void frmConfPersonnel::fillChoices() {
    const ScopedValue filling(m_isFilling, true);
    cmbId_Proc->clear();
    cmbId_Proc->addItem({});
    VarnekUti::FillListFromRows(Mach::LoadIdDesc(true), cmbId_Proc);
    cmbScheduleAtStart->clear();
    for (const int choice : {0, 1, 2})
        cmbScheduleAtStart->addItem(startText(choice));
    fillLists();
    const Pers &user = CurrentPerson();
    for (TarskButton *consumption : {cmdConsTarget, cmdConsTheoric})
        consumption->setEnabled(user.HasRole(Pers::ConfiguresConsumption) || user.IsAdmin());
}

void frmConfPersonnel::columnsLaidOut() {
    constexpr int rowsOfList = 8;
    for (ui::ListBox *box : {lstRole, lstFieldsSche, lstFieldsProd})
        box->setRowHeight(box->height() / rowsOfList);
    for (const auto &[box, color] : {std::pair{txtY0, modCommon::YELLOW}, {txtG0, modCommon::GREEN}}) {
        box->setBackColor(modCommon::PresentColor(color));
        modGUI_Uti::SetContrastForeColor(box);
    }
}

// --- One person

ConfiguredPerson frmConfPersonnel::newRecord() const {
    Person person;
    person.Lang = CurrentPerson().Lang;
    person.Tooltips = person.OrderScheFields = person.Notify = 1;
    person.MaxUnits = 1;
    person.DecimalSymbol = Regional::LocalDecimalSymbol();
    person.ScheduleFields = (qint64(1) << lstFieldsSche->listCount()) - 1;
    return person;
}

// The next new person begins with who it is.
void frmConfPersonnel::choose(int row, Step step) {
    ConfigurationOf::choose(row, step);
    if (step == Inserted)
        ShowPage(1);
}

bool frmConfPersonnel::isSame(const Person &one, const Person &other) const {
    return record::isSame<Pers>(one, other) && one.Lines == other.Lines && one.Processes == other.Processes &&
           one.Fields_Production == other.Fields_Production && one.account == other.account;
}

bool frmConfPersonnel::isOwn(const Person &person) const {
    return person.storedId.compare(program().person.Id, Qt::CaseInsensitive) == 0;
}
