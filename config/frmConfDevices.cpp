#include "config/frmConfDevices.h"
#include "app/choices.h"
#include "app/linkMenus.h"
#include "app/recordLinks.h"
#include "comm/CommPort.h"
#include "comm/typedNames.h"
#include "core/localstore/VarnecPDB.h"
#include "core/ui/forms.h"
#include "core/ui/gridBars.h"
#include "data/VarnekDev_messages.h"
#include "data/area/DeLi.h"
#include "data/area/DeMa.h"
#include "data/area/links.h"
#include "data/belongings.h"
#include "data/machine/TaDe.h"
#include "data/record/Peri.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int longestId = 8; // that a message can name

QStringList texts(const QString &key, int width = 1) {
    return VarnekUti::textsOfCodes([&](int code) {
        return VarnekLan::TranslateText(key + QString::number(code).rightJustified(width, u'0'));
    });
}

// The list reads as the entries do.
QStringList itemsOf(const ui::ComboBox *list) {
    QStringList items;
    for (int i = 0; i < list->listCount(); ++i)
        items << list->list(i);
    return items;
}

// Fixed resolutions begin with 3, behind the full screen.
int placeOfSize(int size) {
    return size == 0 ? 0 : size - 2;
}
int sizeAt(int place) {
    return place <= 0 ? 0 : place + 2;
}
QStringList sizesOf(const ui::ComboBox *list) {
    QStringList sizes = itemsOf(list);
    for (int size = 1; size < sizeAt(1); ++size)
        sizes.insert(size, QString());
    return sizes;
}

} // namespace

frmConfDevices::frmConfDevices()
    : ConfigurationOf(
          u"frmConfDevices"_s,
          {.record = "EDevice",
           .columns = {"grtDevices",
                       {{"9AL", &Devi::Id},
                        {"1AL", &Devi::KI, &asTick},
                        {"1AL", &Devi::Superv, &asTick},
                        {"1AL", &Devi::HideHelp, &asTick},
                        {"1AL", &Devi::AdminExits, &asTick},
                        {"1AL", &Devi::Demo, &asTick},
                        {"1AL", &Devi::NoKeyb, [this] { return itemsOf(cmbKeyboard); }},
                        {"10AL", &Devi::Lines},
                        {"10AL", &Devi::Processes},
                        {"4NR", &Devi::AutoLogOut},
                        {"1AL", &Devi::LogDetail, [this] { return itemsOf(cmbLogDetail); }},
                        {"1AL", &Devi::DefRatio, [this] { return itemsOf(cmbDefRatio); }},
                        {"2AL", &Devi::FDOW, [this] { return itemsOf(cmbFDOW); }},
                        {"1AL", &Devi::DataType, [this] { return itemsOf(cmbDataType); }},
                        {"20AL", &Devi::DataCust},
                        {"1AL", &Devi::AllowMin, &asTick},
                        {"1AL", &Devi::Resize, [this] { return sizesOf(cmbResize); }},
                        {"1AL", &Devi::Login, [this] { return itemsOf(cmbLogin); }},
                        {"17AL", &Devi::Mac},
                        {"25AL", &Devi::Url},
                        {"2AL", &Devi::VisType, [this] { return itemsOf(cmbVisType); }},
                        {"2NR", &Devi::ScrWait},
                        {"2NR", &Devi::ScrPresent},
                        {"2AL", &Devi::PreselectTeam, &asTick},
                        {"2AL", &Devi::Theme, [this] { return itemsOf(cmbTheme); }},
                        {"2AL", &Devi::PeriodToShow, [this] { return itemsOf(cmbPeriodToShow); }}}},
           .isBefore = [](const Devi &a, const Devi &b) { return a.Id < b.Id; }}) {
    describe();
    bindEntries();
    connectEntries();
}

void frmConfDevices::describe() {
    using namespace layout;
    const auto timed = [](Item name, Item box, Item unit) {
        return field(std::move(name), row({std::move(box), unit.width(96)}));
    };
    const auto pages = [](Items first, Items second) {
        return layers({row(std::move(first)), row(std::move(second))});
    };
    buildFrame({
        .title = u"MachTrace2"_s,
        .helpPage = u"confdevices.html"_s,
        .records = records("mshDevices"),
        .entries =
            {row({field(label(lblCod, "lblCod"), text(txtId, "txtId")).width(104),
                  unlabelled(check(chkKI, "chkKI")).width(172),
                  unlabelled(check(chkDemo, "chkDemo")).width(92),
                  pages({unlabelled(check(chkSuperv, "chkSuperv")),
                         unlabelled(check(chkHideHelp, "chkHideHelp"))},
                        {unlabelled(check(chkAllowMin, "chkAllowMin")),
                         unlabelled(check(chkPreselectTeam, "chkPreselectTeam"))})}),
             pages({field(label(lblLine, "lblLine").key(u"Areas"_s), text(txtLines, "txtLines")),
                    field(label(lblMachs, "lblMachs"), text(txtProcesses, "txtProcesses")),
                    field(label(lblKeyboard, "lblKeyboard"), combo(cmbKeyboard, "cmbKeyboard")).width(176),
                    field(label(lblLogin, "lblLogin"), combo(cmbLogin, "cmbLogin")).width(176),
                    unlabelled(check(chkAdminExits, "chkAdminExits")).width(256)},
                   {field(label(lblURL, "lblURL"), text(txtURL, "txtURL")),
                    unlabelled(button(cmdURL, "cmdURL", IC_Link)).width(136),
                    unlabelled(button(cmdSel, "cmdSel", IC_Search)).width(168),
                    field(label(lblMAC, "lblMAC"), text(txtMAC, "txtMAC")).width(200)}),
             pages(
                 {timed(label(lblAutoLogOut, "lblAutoLogOut"), text(txtAutoLogOut, "txtAutoLogOut"),
                        label(lblAutoLogOutMin, "lblAutoLogOutMin")),
                  field(label(lblDefaultRatio, "lblDefaultRatio"), combo(cmbDefRatio, "cmbDefRatio")),
                  field(label(lblFirstDayOfWeek, "lblFirstDayOfWeek"), combo(cmbFDOW, "cmbFDOW"))},
                 {field(label(lblVisType, "lblVisType"), combo(cmbVisType, "cmbVisType")),
                  field(label(lblPeriodToShow, "lblPeriodToShow"), combo(cmbPeriodToShow, "cmbPeriodToShow")),
                  field(label(lblTheme, "lblTheme"), combo(cmbTheme, "cmbTheme"))}),
             pages({field(label(lblLogDetail, "lblLogDetail"), combo(cmbLogDetail, "cmbLogDetail")),
                    field(label(lblDataType, "lblDataType"), combo(cmbDataType, "cmbDataType")),
                    unlabelled(text(txtDataCust, "txtDataCust"))},
                   {timed(label(lblScrWait, "lblScrWait"), text(txtScrWait, "txtScrWait"),
                          label(lblSecsLong, 0, "lblSecsLong"))
                        .width(212),
                    timed(label(lblScrPresent, "lblScrPresent"), text(txtScrPresent, "txtScrPresent"),
                          label(lblSecsLong, 1, "lblSecsLong"))
                        .width(276),
                    field(label(lblResize, "lblResize"), combo(cmbResize, "cmbResize"))})},
        .pageButton = {button(cmdMoreTU, "cmdMoreTU", IC_Move_Last).width(104)},
    });
    m_pages[FirstPage] = {chkSuperv,   chkHideHelp,       chkAdminExits, lblLine,          txtLines,
                          lblMachs,    txtProcesses,      lblKeyboard,   cmbKeyboard,      lblLogin,
                          cmbLogin,    lblAutoLogOut,     txtAutoLogOut, lblAutoLogOutMin, lblDefaultRatio,
                          cmbDefRatio, lblFirstDayOfWeek, cmbFDOW,       lblLogDetail,     cmbLogDetail,
                          lblDataType, cmbDataType,       txtDataCust};
    m_pages[SecondPage] = {chkAllowMin,     chkPreselectTeam, lblURL,     txtURL,         cmdURL,
                           cmdSel,          lblMAC,           txtMAC,     lblVisType,     cmbVisType,
                           lblPeriodToShow, cmbPeriodToShow,  lblTheme,   cmbTheme,       lblResize,
                           cmbResize,       lblScrWait,       txtScrWait, lblSecsLong(0), lblScrPresent,
                           txtScrPresent,   lblSecsLong(1)};
    cdi1 = new ui::FileDialog(this);
    cdi1->setName(u"cdi1"_s);
}

void frmConfDevices::bindEntries() {
    constexpr int longestText = 1024;
    txtDataCust->setMaxLength(longestText);
    txtURL->setMaxLength(longestText);
    const EntryRule seconds{.mandatory = true, .min = 0, .max = std::numeric_limits<qint32>::max()};
    m_entries.text(txtId, &Devi::Id, "lblName", {.mandatory = true, .isId = true, .dotForbidden = true})
        .check(chkKI, &Devi::KI)
        .check(chkDemo, &Devi::Demo)
        .check(chkSuperv, &Devi::Superv)
        .check(chkHideHelp, &Devi::HideHelp)
        .check(chkAdminExits, &Devi::AdminExits)
        .choice(cmbKeyboard, &Devi::NoKeyb)
        .choice(cmbLogin, &Devi::Login)
        .number(txtAutoLogOut, &Devi::AutoLogOut, "lblAutoLogOut",
                {.mandatory = true, .min = 0, .max = std::numeric_limits<qint16>::max()})
        .choice(cmbDefRatio, &Devi::DefRatio)
        .choice(cmbFDOW, &Devi::FDOW)
        .choice(cmbLogDetail, &Devi::LogDetail)
        .choice(cmbDataType, &Devi::DataType)
        .text(txtDataCust, &Devi::DataCust, "txtDataCust")
        .check(chkAllowMin, &Devi::AllowMin)
        .check(chkPreselectTeam, &Devi::PreselectTeam)
        .text(txtMAC, &Devi::Mac, "lblMAC", {.type = VarnekUtiCommon::MacAddressValue})
        .choice(cmbVisType, &Devi::VisType)
        .choice(cmbPeriodToShow, &Devi::PeriodToShow)
        .choice(cmbTheme, &Devi::Theme)
        .choice(cmbResize, &Devi::Resize, &placeOfSize, &sizeAt)
        .text(txtURL, &Devi::Url, "lblURL", {.type = VarnekUtiCommon::PairListValue})
        .number(txtScrWait, &Devi::ScrWait, "lblScrWait", seconds)
        .number(txtScrPresent, &Devi::ScrPresent, "lblScrPresent", seconds);
    m_entries.reveal = [this](ui::Widget *entry) { showPageOf(entry); };
    m_lines.connectTo(txtLines, modGUI_Uti::FilterLines, u"Areas"_s);
    m_machines.connectTo(txtProcesses, modGUI_Uti::FilterMachines, u"Processes"_s,
                         [this] { return m_lines.idsWithWays(); });
}

void frmConfDevices::connectEntries() {
    connect(cmdMoreTU, &TarskButton::clicked, this,
            [this] { showPage(cmdMoreTU->icon() == IC_Move_Last ? SecondPage : FirstPage); });
    connect(cmbDataType, &ui::Widget::clicked, this, &frmConfDevices::applyDataType);
    connect(txtURL, &ui::TextBox::changed, this,
            [this] { cmdURL->setEnabled(txtURL->text().contains(u'=')); });
    connect(cmdURL, &TarskButton::clicked, this, [this] { modMain::ShowURLs(txtURL->text(), {}, cmdURL); });
    connect(cmdSel, &TarskButton::clicked, this, [this] { modMain::SelectDocumentURL(txtURL, cdi1); });
}

void frmConfDevices::showPage(Page page) const {
    for (const Page each : {FirstPage, SecondPage}) {
        for (ui::Widget *entry : m_pages[each])
            entry->setVisible(each == page);
    }
    cmdMoreTU->setIcon(page == FirstPage ? IC_Move_Last : IC_Move_First);
    applyDataType();
}

void frmConfDevices::showPageOf(const ui::Widget *entry) const {
    for (const Page page : {FirstPage, SecondPage}) {
        if (std::ranges::find(m_pages[page], entry) != m_pages[page].end())
            showPage(page);
    }
}

void frmConfDevices::applyDataType() const {
    txtDataCust->setVisible(cmbDataType->visible() && cmbDataType->listIndex() == 1);
}

// --- Opening

QList<Renamable<Devi>> frmConfDevices::readAll() {
    fillChoices();
    showPage(FirstPage);
    QList<Terminal> terminals = ConfigurationOf::readAll();
    // The first question without an answer is the last one: then nothing is shown.
    const auto lines = wasAnswered() ? DeLi::LinesByDevice() : QHash<QString, QStringList>();
    const auto machines = wasAnswered() ? DeMa::MachinesByDevice() : QHash<QString, QStringList>();
    for (Terminal &terminal : terminals) {
        terminal.Lines = lines.value(terminal.Id).join(u',');
        terminal.Processes = machines.value(terminal.Id).join(u',');
    }
    return terminals;
}

void frmConfDevices::fillChoices() {
    const ScopedValue filling(m_isFilling, true);
    const auto fill = [](ui::ComboBox *list, const QStringList &items) {
        const int chosen = list->listIndex();
        list->clear();
        list->addItems(items);
        list->setListIndex(std::clamp(chosen, 0, std::max(0, list->listCount() - 1)));
    };
    fill(cmbDefRatio, modGUI_Uti::gridTypes(true)); // their names tell no cost
    QStringList days;
    for (const char *day :
         {"DaySunday", "DayMonday", "DayTuesday", "DayWednesday", "DayThursday", "DayFriday", "DaySaturday"})
        days << VarnekLan::TranslateText(QLatin1StringView(day));
    fill(cmbFDOW, days);
    fill(cmbPeriodToShow,
         QStringList{VarnekLan::TranslateText(u"Actual"_s), VarnekLan::TranslateText(u"Shift"_s)} +
             Peri::LoadId());
    fill(cmbDataType, texts(u"DataType"_s));
    QStringList views = texts(u"VisType"_s);
    if (!views.isEmpty() && !TaDe::LoadByDeviAndMach(program().device.CurrentDeviceId, {}, {}).isEmpty())
        views << views.last() + u" (Web)"_s;
    fill(cmbVisType, views);
    fill(cmbLogDetail, texts(u"LogDetail"_s));
    fill(cmbResize, modGUI_Uti::FillResizeList());
    fill(cmbLogin, texts(u"Login"_s, 2));
    fill(cmbKeyboard, texts(u"Keyboard"_s, 2));
    fill(cmbTheme, texts(u"Theme_"_s, 3));
}

// --- One terminal

Renamable<Devi> frmConfDevices::newRecord() const {
    Terminal terminal;
    terminal.AllowMin = 1;
    terminal.LogDetail = 2;
    terminal.ScrWait = 30;
    terminal.ScrPresent = 10;
    terminal.Theme = quint8(std::max(0, cmbTheme->listIndex()));
    terminal.PeriodToShow = quint8(std::max(0, cmbPeriodToShow->listIndex()));
    return terminal;
}

void frmConfDevices::entriesShown() {
    m_lines.show(shown().Lines, m_shownRow < 0);
    m_machines.show(shown().Processes, m_shownRow < 0);
    cmdURL->setEnabled(txtURL->text().contains(u'='));
    applyDataType();
}

bool frmConfDevices::isEdited() const {
    return ConfigurationOf::isEdited() || m_lines.isEdited() || m_machines.isEdited();
}

bool frmConfDevices::isSame(const Terminal &one, const Terminal &other) const {
    return record::isSame<Devi>(one, other) && one.Lines == other.Lines && one.Processes == other.Processes;
}

bool frmConfDevices::mayStore(Terminal &typed, const Terminal *former) const {
    takeInCapitals(typed);
    VarnekUtiCommon::IsValidValue(typed.Url, VarnekUtiCommon::PairListValue); // as it is stored
    if (!checkId(typed, former))
        return false;
    for (const auto &[box, name] : {std::pair{txtDataCust, u"txtDataCust"_s}, {txtURL, u"lblURL"_s}}) {
        if (!CommPort::ForbiddenChars(box->text(), true))
            continue;
        showPageOf(box);
        return refuse(box, name,
                      VarnekLan::TranslateText(u"IncorrectCharacter"_s) + CommPort::ForbiddenChars_String());
    }
    return checkLinks(typed);
}

bool frmConfDevices::checkId(Terminal &typed, const Terminal *former) const {
    if (former && former->Id == typed.Id)
        return true;
    if (typed.Id == u"CENTRAL")
        return refuse(txtId, u"CodReserved"_s);
    if (VarnekUti::IsInvalidDeviceName(typed.Id)) // it begins with a digit
        return refuse(txtId, u"Name"_s, VarnekLan::TranslateText(u"IncorrectCharacter"_s) + typed.Id[0]);
    return typed.Id.size() <= longestId ||
           refuse(txtId, u"Name"_s, VarnekLan::GetMessageText(u"FieldTooLong"_s, QString::number(longestId)));
}

bool frmConfDevices::checkLinks(Terminal &typed) const {
    for (const auto &[ids, box] : {std::pair{&m_lines, txtLines}, {&m_machines, txtProcesses}}) {
        if (ids->check())
            continue;
        showPageOf(box);
        modGUI_Uti::SafeSetFocus(box);
        return false;
    }
    return takePlaces(m_lines, m_machines, typed.Lines, typed.Processes);
}

// --- Saving

bool frmConfDevices::storeRecords(QString &reason) {
    const Changes changes = this->changes();
    if (!ConfigurationOf::storeRecords(reason))
        return false;
    const QString own = program().device.CurrentDeviceId;
    const auto renamed = std::ranges::find_if(
        changes.added, [&](const Terminal &added) { return added.isRenamed() && added.storedId == own; });
    if (renamed != changes.added.end())
        VarnekDev::SetThisDeviceName(renamed->Id, false);
    if (renamed != changes.added.end() ||
        std::ranges::any_of(changes.changed, [&](const Change &change) { return change.now.Id == own; }))
        VarnekLan::ShowMessage(u"100"_s);
    return true;
}

// All programs read their terminals again.
bool frmConfDevices::store(const Changes &changes, QString &reason) {
    return ConfigurationOf::store(changes, reason) &&
           VarnekCom::SendMessage(VarnekUtiCommon::GetNowStamp(), u"1"_s, u"[UD]"_s, {}, &reason);
}

bool frmConfDevices::remove(const Terminal &gone, QString *) {
    return Devi::Delete(gone.Id);
}

bool frmConfDevices::insert(const Terminal &added, QString *reason) {
    if (!added.isRenamed())
        return Devi::NoteName(added.Id, {}, reason) && added.Insert(added.Lines, added.Processes, reason);
    return Devi::NoteName(added.Id, added.storedId, reason) && record::sendNew<Devi>(added, reason) &&
           belongings::move(belongings::Of::Terminal, added.storedId, added.Id, reason) &&
           updateLinks({*formerOf(added), added}, reason);
}

bool frmConfDevices::update(const Change &change, QString *reason) {
    return (record::isSame<Devi>(change.former, change.now) || ConfigurationOf::update(change, reason)) &&
           updateLinks(change, reason);
}

bool frmConfDevices::updateLinks(const Change &change, QString *reason) {
    const auto changeLinks = [&](const links::Table &table, const QString &before, const QString &now) {
        return links::change(table, change.now.Id, links::ids(before), links::ids(now), reason);
    };
    return changeLinks(links::tableOf<DeLi>(), change.former.Lines, change.now.Lines) &&
           changeLinks(links::tableOf<DeMa>(), change.former.Processes, change.now.Processes);
}
