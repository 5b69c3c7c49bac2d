#include "app/frmConfWhoAmI1.h"
#include "app/areaTree.h"
#include "app/frmEnterNumber.h"
#include "app/frmMain.h"
#include "core/common/modCommon.h"
#include "core/db/requireAnswer.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/ServerOptions.h"
#include "core/system/ProgramState.h"
#include "core/system/RunTimeError.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/lists.h"
#include "data/area/DeLi.h"
#include "data/machine/Devi.h"
#include "data/people/Pers.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int pageRows = 12;
constexpr double twoLines = 36;

} // namespace

frmConfWhoAmI1::frmConfWhoAmI1() : LoginWindow(u"frmConfWhoAmI1"_s) {
    using namespace layout;
    const auto notification = [this](int kind) {
        return button(lblNoti, kind, "lblNoti", modGUI_Uti::notificationIcons[kind], 56).height(44).key({});
    };
    build(column({
        row({layers({row({array(0, modGUI_Uti::notificationKinds - 1, notification), space()}),
                     label(lblWelcome, "lblWelcome").key({}).hidden()})
                 .height(44),
             button(cmdURL, "cmdURL", IC_Link, 120).hidden(),
             button(graSandClock, "graSandClock", IC_SandClock).hidden(),
             button(graDatabase, "graDatabase", IC_Database),
             button(graTransmitt, "graTransmitt", IC_Connected),
             button(graHelp, "graHelp", IC_Help).key(u"login.html"_s)}),
        row({column({label(lblResult, "lblResult").key({}).height(twoLines),
                     list(lstPersonnel, "lstPersonnel"),
                     row({button(cmdMove, 0, "cmdMove", IC_Up, stretch).key({}),
                          button(cmdMove, 1, "cmdMove", IC_Down, stretch).key({}),
                          layers({button(cmdSel, "cmdSel", IC_Search), text(txtKey, "txtKey").hidden()})
                              .width(stretch)})
                         .height(44)}),
             column({field(label(lblCompany, "lblCompany"), text(txtCompany, "txtCompany")),
                     field(label(lblPassword, "lblPassword"), text(txtPassword, "txtPassword")), numberPad()})
                 .width(400)})
            .spacing(24),
    }));
    txtPassword->setPasswordChar(u"*"_s);
    lstPersonnel->setFontSize(15);
    lblWelcome->setFontSize(15);
    cmdLogin->setEnabled(false);
    tmrNotiButtons = new ui::Timer(this, u"tmrNotiButtons"_s, 10'000, false);
    tmrFlash = new ui::Timer(this, u"tmrFlash"_s, 500, false);
    connectControls();

    for (TarskButton *key : cmdNumber)
        connect(key, &TarskButton::pressBegan, this, [this, key] { typeDigit(key->index()); });
    for (TarskButton *arrow : cmdMove)
        connect(arrow, &TarskButton::clicked, this, [this, arrow] { turnPage(arrow->index() == 1); });
    connect(cmdSel, &TarskButton::clicked, this, [this] {
        txtKey->setText({});
        the<frmEnterNumber>().ShowItForKey(txtKey);
    });
    connect(txtKey, &ui::TextBox::changed, this, &frmConfWhoAmI1::JumpToInitial);
    connect(cmdLogin, &TarskButton::clicked, this, &frmConfWhoAmI1::pressedEnter);
    connect(cmdCancel, &TarskButton::clicked, this, &frmConfWhoAmI1::cancel);
    connect(lstPersonnel, &ui::ListBox::changed, this,
            [this] { cmdLogin->setEnabled(!chosenPerson().isEmpty()); });
    connect(lstPersonnel, &ui::ListBox::picked, this, &frmConfWhoAmI1::pickedRow, Qt::QueuedConnection);
    connect(txtCompany, &ui::Widget::lostFocus, this, &frmConfWhoAmI1::leftCompany, Qt::QueuedConnection);
    const auto enteredWithKeypad = [this] {
        if (!txtCompany->hasFocus())
            leftCompany();
    };
    connect(txtCompany, &ui::TextBox::changed, this, enteredWithKeypad, Qt::QueuedConnection);
    connect(tmrFlash, &ui::Timer::ticked, this, &frmConfWhoAmI1::flash);
    connect(tmrNotiButtons, &ui::Timer::ticked, this, [this] {
        m_notifications.readAgain();
        followPersonnel();
    });
}

// Seven to nine at the top, as on a telephone turned round: like every keypad of the program.
layout::Item frmConfWhoAmI1::numberPad() {
    using namespace layout;
    const auto digit = [this](int number) {
        return button(cmdNumber, number, "cmdNumber", IC_None, stretch)
            .key({})
            .height(stretch)
            .with([number](ui::Widget &key) {
                static_cast<TarskButton &>(key).setCaption(QString::number(number));
                key.setFontSize(18);
            });
    };
    const auto digits = [&](int first) { return row({array(first, first + 2, digit)}).height(stretch); };
    return column({digits(7), digits(4), digits(1),
                   row({button(cmdCancel, "cmdCancel", IC_Close, stretch).height(stretch), digit(0),
                        button(cmdLogin, "cmdLogin", IC_Login, stretch).height(stretch)})
                       .height(stretch)});
}

void frmConfWhoAmI1::focusFirstEntry() {
    if (chosenPerson().isEmpty())
        lstPersonnel->setFocus();
    else
        focusPassword();
}

// --- Before it is shown

void frmConfWhoAmI1::prepare() {
    lstPersonnel->setListIndex(-1);
    loadOwnPersonnel();
    ShowNotifications(true);
}

void frmConfWhoAmI1::prepareApproval() {
    ShowNotifications(false);
    loadOwnPersonnel();
    VarnekUti::SelectListItem(program().person.Id, lstPersonnel, true);
}

void frmConfWhoAmI1::enableTimers(bool on) {
    LoginWindow::enableTimers(on);
    tmrFlash->setEnabled(on);
    tmrNotiButtons->setEnabled(on);
}

void frmConfWhoAmI1::connectionChanged() {
    m_reader.cancel();
    m_badges.clear(); // persons of the former server
    m_badgeCompany.clear();
    FillPersonnelLists();
    leftCompany();
}

// --- The persons

void frmConfWhoAmI1::loadOwnPersonnel() {
    if (!program().company.CurrentCompanyId.isEmpty())
        LoadPersonnel(program().company.CurrentCompanyId);
}

QList<LoginWindow::Badge> frmConfWhoAmI1::readPersonnel(const QString &device) {
    const Answers answers;
    const QStringList lines = DeLi::LoadLines(device);
    QList<Badge> badges;
    for (const Pers::Candidate &candidate : Pers::LoadByLines(lines, true))
        badges.append({candidate.id, candidate.code});
    answers.require();
    return badges;
}

bool frmConfWhoAmI1::LoadPersonnel(const QString &company) {
    if (!locateCompany(company))
        return false;
    m_reader.cancel();
    QList<Badge> badges;
    try {
        badges = readPersonnel(program().device.CurrentDeviceId);
    } catch (const RunTimeError &failure) {
        ShowStatus(QString::fromUtf8(failure.what()));
        return false;
    }
    m_badgeCompany = txtCompany->text();
    m_badges = badges;
    FillPersonnelLists();
    tellWhenNobodyIsThere();
    return !m_badges.isEmpty();
}

void frmConfWhoAmI1::tellWhenNobodyIsThere() {
    ShowStatus(m_badges.isEmpty()
                   ? VarnekLan::GetMessageText(u"NoAreasProcsPersonnel"_s, program().device.CurrentDeviceId)
                   : QString());
}

// The window may stand here for days, and new persons and badges come.
void frmConfWhoAmI1::followPersonnel() {
    if (program().company.CurrentCompanyId.isEmpty() || !m_tables.haveChanged())
        return;
    m_reader.ask([device = program().device.CurrentDeviceId] { return readPersonnel(device); },
                 [this](const QList<Badge> &badges) {
                     if (badges == m_badges)
                         return;
                     const bool wasEmpty = m_badges.isEmpty();
                     m_badges = badges;
                     FillPersonnelLists();
                     if (wasEmpty != m_badges.isEmpty())
                         tellWhenNobodyIsThere();
                 });
}

// Who was chosen stays so.
void frmConfWhoAmI1::FillPersonnelLists() {
    const QString former = lstPersonnel->text();
    const int top = lstPersonnel->topIndex();
    lstPersonnel->clear();
    QStringList persons;
    for (const Badge &badge : m_badges)
        persons << badge.person;
    lstPersonnel->addItems(isUpdateRow() ? QStringList(VarnekLan::TranslateText(u"<UPDATE>"_s)) : persons);
    lstPersonnel->setListIndex(persons.size() == 1 ? 0 : int(persons.indexOf(former)));
    lstPersonnel->setTopIndex(top);
    cmdLogin->setEnabled(!chosenPerson().isEmpty());
}

QString frmConfWhoAmI1::chosenPerson() const {
    return isUpdateRow() ? QString() : lstPersonnel->text();
}

void frmConfWhoAmI1::pickedRow() {
    if (isUpdateRow()) {
        const ui::WaitCursor wait(this);
        the<frmMain>().link().PortCommClose();
        the<frmMain>().link().PortCommOpen();
        LoadPersonnel(txtCompany->text()); // perhaps no company is open
    }
    focusFirstEntry();
}

void frmConfWhoAmI1::leftCompany() {
    txtCompany->setText(txtCompany->text().trimmed());
    // A message about the company takes the focus from it.
    if (!visible() || m_isLoading || txtCompany->text() == m_badgeCompany)
        return;
    const ScopedValue loading(m_isLoading, true);
    const ui::WaitCursor wait(this);
    if (LoadPersonnel(txtCompany->text()))
        ShowStatus(modGUI_Uti::ConnectionCaption());
}

// --- Keys and buttons

void frmConfWhoAmI1::pressedEnter() {
    if (activeControl() == txtCompany) {
        leftCompany();
        return;
    }
    m_clearOnNextDigit = true;
    LoginPerson({});
    if (visible())
        focusPassword();
}

void frmConfWhoAmI1::pressedKey(int code) {
    const int step = code == ui::KeyUp ? -1 : code == ui::KeyDown ? 1 : 0;
    const int row = lstPersonnel->listIndex() + step;
    // The list moves by itself while it has the focus.
    if (step != 0 && activeControl() != lstPersonnel && row >= 0)
        lstPersonnel->setListIndex(row);
}

void frmConfWhoAmI1::typeDigit(int digit) {
    if (std::exchange(m_clearOnNextDigit, false)) {
        txtPassword->setText({});
        ShowStatus({});
    }
    txtPassword->setText(txtPassword->text() + QString::number(digit));
}

void frmConfWhoAmI1::turnPage(bool down) {
    lstPersonnel->setTopIndex(lstPersonnel->topIndex() + (down ? pageRows : -pageRows));
}

// To the first name with the chosen letter, or one behind it.
void frmConfWhoAmI1::JumpToInitial() {
    const QString letter = txtKey->text();
    if (letter.isEmpty() || isUpdateRow())
        return;
    for (int row = 0; row < lstPersonnel->listCount(); ++row) {
        if (lstPersonnel->list(row).left(1).toUpper() < letter)
            continue;
        lstPersonnel->setListIndex(row);
        lstPersonnel->setTopIndex(row);
        return;
    }
}

void frmConfWhoAmI1::cancel() {
    if (!txtPassword->text().isEmpty()) {
        txtPassword->setText({});
        ShowStatus({});
        focusFirstEntry();
    } else if (lstPersonnel->listIndex() >= 0) {
        lstPersonnel->setListIndex(-1);
    } else if (isApproval() || (CurrentDevice().AdminExits == 0 &&
                                VarnekLan::ShowMessage(u"67"_s, u"tarsk Z9"_s) != VarnekLan::No)) {
        CloseOrQuit(true);
    }
}

// --- Notifications

void frmConfWhoAmI1::ShowNotifications(bool on) {
    for (TarskButton *label : lblNoti)
        label->setVisible(on);
    tmrNotiButtons->setEnabled(on);
    tmrFlash->setEnabled(on);
    if (!on)
        return;
    m_notifications.readAgain();
    flash();
}

void frmConfWhoAmI1::flash() {
    m_isLit = !m_isLit;
    const int quiet = modCommon::PresentColor(modCommon::BUTTON);
    for (TarskButton *label : lblNoti) {
        const int colour = m_notifications.colours()[size_t(label->index())];
        const int wanted = m_isLit && colour != 0 ? colour : quiet;
        if (label->backColor() != wanted)
            label->setBackColor(wanted); // the sign follows in contrast
    }
}
