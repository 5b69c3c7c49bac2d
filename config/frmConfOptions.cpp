/*
 * Edits the options of this terminal, saves them in the local store and tests how quickly the
 * central station answers. Opening may first ask for a password, then fills the lists and shows
 * the stored options, which stay in m_stored for comparison. Each edit goes through showNextStep,
 * which turns the buttons on or off. Saving stores the options, lets the link take them up and
 * shows them anew from the store. The test runs on a timer that sends requests while the link
 * records a trace, and it ends by itself or when the window is hidden.
 */
#include "config/frmConfOptions.h"
#include "app/frmMain.h"
#include "app/frmMessage.h"
#include "app/loginWays.h"
#include "app/questions.h"
#include "app/screens.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/localstore/modDatabases.h"
#include "core/system/CSHA256.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/formSize.h"
#include "core/ui/forms.h"
#include "core/ui/gridBars.h"
#include "data/VarnekDev_messages.h"
#include "data/machine/Devi.h"
#include "data/people/Pers.h"

using namespace Qt::StringLiterals;

namespace {

// Requests sent in one test, and what the share of answers is measured against.
constexpr int testLength = 5;

// Only the password's digest is stored; while there is one the box holds this.
const QString unchanged = u"********"_s;

// The last number is included when the steps meet it: from 500 to 10000 by 500 gives twenty texts.
// The step must be above zero or the loop would not end.
QStringList numbers(int first, int last, int step) {
    QStringList texts;
    for (int number = first; number <= last; number += step)
        texts << QString::number(number);
    return texts;
}

// Gathers the options from the local store and from the state of the running program. A CommType
// other than 1 is shown as 2. The filter counts as on unless a 0 is stored, so a missing value
// means on. The password's digest does not reach the form: the box gets the mask or nothing.
TerminalOptions storedOptions() {
    const auto value = [](const char *name) {
        return VarnecPDB::PdbGetValue(u"Opti"_s, QString::fromLatin1(name));
    };
    const OptionState &options = *program().options;
    return {.DeviceName = program().device.CurrentDeviceId,
            .CommType = options.CommType == 1 ? u"1"_s : u"2"_s,
            .ConnectionTimeOut = value("ConnectionTimeOut"),
            .CheckMessagesEvery = value("CheckMessagesEvery"),
            .PortCheckTimeOut = QString::number(options.PortCheckTimeOut),
            .MaxWait = QString::number(options.MaxWait),
            .FreqConn = QString::number(options.FreqConn),
            .PTPFilter = value("PTPFilter") != u"0",
            .LocalPassword = value("LocalPassword").isEmpty() ? QString() : unchanged};
}

} // namespace

frmConfOptions::frmConfOptions() : Window(u"frmConfOptions"_s) {
    describe();
    connectControls();
}

void frmConfOptions::plugIn() {
    // The window is looked up when somebody opens it, not when this is registered.
    screens().showTerminalOptions = [](ui::Form *returnTo) { the<frmConfOptions>().ShowIt(returnTo); };
}

void frmConfOptions::describe() {
    using namespace layout;
    // Three fields and the two gaps between them make up a row: 3 x 309 + 2 x 24 = 975.
    constexpr double third = 309; // of a row
    const auto tall = [](Item button) { return button.height(stretch); };
    const auto line = [](std::vector<Item> items) { return row(std::move(items)).spacing(24).height(68); };
    // Where the company's database is, the log-in finds out: it is only shown.
    const Item ways = row({option(rbuCommunications, 0, "rbuCommunications").key(u"Planning_Type_1"_s),
                           option(rbuCommunications, 1, "rbuCommunications").key(u"Planning_Type_0"_s)});
    build(
        column(
            {
                row({label(lblTitle, "lblTitle")
                         .height(48)
                         .key(u"cmdConfOptions"_s)
                         .letters(18, QFont::DemiBold),
                     headerIcons(u"HowTo_GeneralOptions.html"_s)})
                    .height(48),
                line({field(label(lblMyDevice, "lblMyDevice"), combo(cmbDevices, "cmbDevices")).width(third),
                      field(label(lblDBServer, "lblDBServer").key(u"Server"_s),
                            text(txtDBServer, "txtDBServer").disabled())
                          .width(third),
                      field(label(lblDBPort, "lblDBPort").key(u"Port"_s),
                            text(txtDBPort, "txtDBPort").disabled())
                          .width(third)}),
                line({field(label(lblCommunications, "lblCommunications").key(u"cmdConnection"_s), ways)
                          .width(third),
                      field(label(lblFreqConn, "lblFreqConn"), text(txtFreqConn, "txtFreqConn")).width(third),
                      field(label(lblCheckMessages, "lblCheckMessages"),
                            combo(cmbMilCheckMessages, "cmbMilCheckMessages"))
                          .width(third)}),
                line({field(label(lblConnectionTimeOut, "lblConnectionTimeOut"),
                            combo(cmbConnectionTimeOut, "cmbConnectionTimeOut"))
                          .width(third),
                      field(label(lblPortCheckTimeOut, "lblPortCheckTimeOut"),
                            combo(cmbPortCheckTimeOut, "cmbPortCheckTimeOut"))
                          .width(third),
                      field(label(lblMaxWait, "lblMaxWait").key(u"Reattempts"_s),
                            text(txtMaxWait, "txtMaxWait"))
                          .width(third)}),
                line({field(label(lblLocalPassword, "lblLocalPassword"),
                            text(txtLocalPassword, "txtLocalPassword"))
                          .width(third),
                      column({space(24), check(chkPTPFilter, "chkPTPFilter")}).spacing(0).width(third),
                      space()}),
                space(),
                row({tall(button(cmdCancel, "cmdCancel", IC_Close, 112)), space(8),
                     tall(button(cmdCTTR, "cmdCTTR", IC_Connected, 224)),
                     tall(button(cmdReset, "cmdReset", IC_Delete, 144)), space(),
                     tall(button(cmdApply, "cmdApply", IC_Save, 144)),
                     tall(button(cmdAccept, "cmdAccept", IC_Accept, 272))})
                    .height(68),
            })
            .spacing(20));
    txtLocalPassword->setPasswordChar(u"*"_s);
    // Created idle and without an interval; startTest sets the interval before it turns the timer
    // on.
    tmrTestComm = new ui::Timer(this, u"tmrTestComm"_s, 0, false);

    // The two option buttons for the kind of connection are not bound here. That is why
    // hasChanges, show and save each deal with CommType by themselves.
    m_entries.item(cmbDevices, &TerminalOptions::DeviceName)
        .item(cmbMilCheckMessages, &TerminalOptions::CheckMessagesEvery)
        .item(cmbConnectionTimeOut, &TerminalOptions::ConnectionTimeOut)
        .item(cmbPortCheckTimeOut, &TerminalOptions::PortCheckTimeOut)
        .text(txtMaxWait, &TerminalOptions::MaxWait, "Reattempts",
              {.type = VarnekUtiCommon::DigitsValue, .mandatory = true, .min = 1, .max = 99})
        .text(txtFreqConn, &TerminalOptions::FreqConn, "AutoConnEvery",
              {.type = VarnekUtiCommon::DigitsValue, .mandatory = true, .min = 0, .max = 99'999})
        .check(chkPTPFilter, &TerminalOptions::PTPFilter)
        .text(txtLocalPassword, &TerminalOptions::LocalPassword, "lblLocalPassword");
}

void frmConfOptions::connectControls() {
    // While the window is being filled, changes come from the program and not from the person, so
    // they are passed over. show() brings the buttons up to date once at its end.
    const auto edited = [this] {
        if (!m_isOpening)
            showNextStep();
    };
    for (ui::TextBox *box : {txtMaxWait, txtFreqConn, txtLocalPassword})
        connect(box, &ui::TextBox::changed, this, edited);
    // These controls are of different classes, so the list has to name their common base.
    for (ui::Widget *choice : std::initializer_list<ui::Widget *>{
             cmbDevices, cmbMilCheckMessages, cmbConnectionTimeOut, cmbPortCheckTimeOut, chkPTPFilter,
             rbuCommunications(0), rbuCommunications(1)})
        connect(choice, &ui::Widget::clicked, this, edited);
    connect(cmdApply, &TarskButton::clicked, this, [this] { save(); });
    connect(cmdAccept, &TarskButton::clicked, this, &frmConfOptions::accept);
    connect(cmdCancel, &TarskButton::clicked, this, &frmConfOptions::cancel);
    connect(cmdCTTR, &TarskButton::clicked, this, &frmConfOptions::startTest);
    connect(cmdReset, &TarskButton::clicked, this, &frmConfOptions::reset);
    connect(tmrTestComm, &ui::Timer::ticked, this, &frmConfOptions::testTick);
}

// --- Opening and leaving

bool frmConfOptions::ShowIt(ui::Form *returnTo) {
    // A second call while the first is still opening, for instance while the password is being
    // asked for, is turned away.
    if (m_isOpening)
        return false;
    const ScopedValue opening(m_isOpening, true);
    const QString password = VarnecPDB::PdbGetValue(u"Opti"_s, u"LocalPassword"_s);
    if (!password.isEmpty()) {
        // What is typed is digested and compared with the stored digest. Without a stored password
        // nobody is asked. Only a proof that was given goes on; of the other outcomes, None also
        // brings a message.
        const auto proof = questions::provePassword(
            u"lblLoginPass"_s, [&](const QString &typed) { return CSHA256::SHA256(typed) == password; });
        if (proof == questions::Proof::None)
            VarnekLan::ShowMessage(u"8"_s);
        if (proof != questions::Proof::Given)
            return false;
    }
    setCaption(modGUI_Uti::WindowCaption(VarnekLan::TranslateText(u"cmdConfOptions"_s)));
    // The lists have to be filled before the options are shown, as each stored value is to be
    // chosen from its list.
    fillLists();
    show(storedOptions());
    openFrom(returnTo);
    return true;
}

void frmConfOptions::fillLists() {
    const auto fill = [](ui::ComboBox *list, const QStringList &texts) {
        list->clear();
        list->addItems(texts);
    };
    Devi::DevicesUpdate(); // one that shares its name with another is told of nothing
    fill(cmbDevices, program().device.DeviceIdList);
    // Milliseconds, from half a second to ten seconds.
    fill(cmbMilCheckMessages, numbers(500, 10'000, 500));
    fill(cmbConnectionTimeOut, numbers(1, 30, 1));
    fill(cmbPortCheckTimeOut, numbers(1, 30, 1));
}

void frmConfOptions::show(const TerminalOptions &options) {
    const CompanyState &company = program().company;
    txtDBServer->setText(company.CurrentDBIP);
    txtDBPort->setText(QString::number(company.CurrentDBPort));
    // Hiding the filter from others does not unbind it: its stored value is still shown, compared
    // and saved along with the rest.
    chkPTPFilter->setVisible(CurrentPerson().IsAdmin());
    m_stored = options;
    // m_stored must be set before this, since it is what hasChanges compares the controls with.
    m_entries.show(m_stored);
    rbuCommunications(m_stored.CommType == u"1" ? 0 : 1)->setValue(true);
    showNextStep();
}

// Adds the kind of connection to what the bound entries report. With a stored CommType of 2,
// choosing the automatic button gives true against false, which is a change.
bool frmConfOptions::hasChanges() const {
    const bool isAutomatic = rbuCommunications(0)->value();
    return m_entries.differsFrom(m_stored) || isAutomatic != (m_stored.CommType == u"1");
}

void frmConfOptions::showNextStep() {
    const bool isChanged = hasChanges();
    // How often to connect matters just for the manual kind, so the box is open with that button
    // alone.
    txtFreqConn->setEnabled(rbuCommunications(1)->value());
    cmdApply->setEnabled(isChanged);
    cmdAccept->setEnabled(isChanged);
    cmdAccept->setDefault(isChanged);
    // The tag is also the key of the caption: the button offers to cancel while there are changes
    // and to close when there are none.
    cmdCancel->setTag(isChanged ? u"cmdCancel"_s : u"cmdClose"_s);
    cmdCancel->setCaption(VarnekLan::TranslateText(cmdCancel->tag()));
}

void frmConfOptions::accept() {
    // A save that fails has already shown its message, and the window stays open with what was
    // typed.
    if (VarnekLan::ShowMessage(u"7"_s) == VarnekLan::Yes && save())
        goBack();
}

void frmConfOptions::cancel() {
    // Any answer but No leaves the window and drops the changes.
    if (!hasChanges() || VarnekLan::ShowMessage(u"6"_s) != VarnekLan::No)
        goBack();
}

// --- Saving

bool frmConfOptions::save() {
    // A list without a choice is checked here, ahead of the other entries, and gets the focus so
    // that the person sees what is wanted.
    if (cmbMilCheckMessages->listIndex() < 0) {
        modGUI_Uti::SafeSetFocus(cmbMilCheckMessages);
        VarnekLan::ShowMessage(u"22"_s, VarnekLan::TranslateText(u"milisecs"_s),
                               VarnekLan::TranslateText(u"NOTEMPTY"_s));
        return false;
    }
    // Filled from the stored options first, so the password mask and whatever else was not edited
    // stay equal to m_stored.
    TerminalOptions options = m_stored;
    if (!m_entries.take(options))
        return false;
    options.CommType = rbuCommunications(0)->value() ? u"1"_s : u"2"_s;
    const ui::WaitCursor wait(this);
    if (!store(options)) {
        VarnekLan::ShowMessage(u"12"_s, u"Opti"_s, VarnekLan::TranslateText(u"open"_s));
        return false;
    }
    // The name of the terminal is not among the values that store() writes, so it is set apart,
    // after the others have succeeded.
    if (!options.DeviceName.isEmpty())
        VarnekDev::SetThisDeviceName(options.DeviceName, false);
    // Comes after storing, so that the running link changes over only to options that were kept.
    the<frmMain>().link().useOptions();
    VarnekLan::ShowMessage(u"100"_s);
    const ScopedValue filling(m_isOpening, true);
    cmdCancel->setFocus(); // that of a button that turns grey would go on to the help
    // Read anew rather than taken from what was typed. A new password is thereby replaced by its
    // mask, and the form no longer counts as changed.
    show(storedOptions());
    return true;
}

bool frmConfOptions::store(const TerminalOptions &options) {
    QHash<QString, QString> values{{u"CommType"_s, options.CommType},
                                   {u"ConnectionTimeOut"_s, options.ConnectionTimeOut},
                                   {u"CheckMessagesEvery"_s, options.CheckMessagesEvery},
                                   {u"PortCheckTimeOut"_s, options.PortCheckTimeOut},
                                   {u"MaxWait"_s, options.MaxWait},
                                   {u"FreqConn"_s, options.FreqConn},
                                   {u"PTPFilter"_s, QString::number(options.PTPFilter)},
                                   {u"PeriodShownInMain"_s, QString()}};
    // An untouched mask equals the stored one, and then the password is left out of the values
    // altogether, because the mask must not be digested as if it were a password. An emptied box
    // stores an empty text, after which opening asks for nothing.
    if (const QString &password = options.LocalPassword; password != m_stored.LocalPassword)
        values.insert(u"LocalPassword"_s, password.isEmpty() ? QString() : CSHA256::SHA256(password));
    return modDatabases::StoreOptions(values);
}

void frmConfOptions::reset() {
    if (VarnekLan::ShowMessage(u"37"_s) != VarnekLan::Yes)
        return;
    const ui::WaitCursor wait(this);
    VarnecPDB::DeleteLocalDatabases();
    VarnecPDB::DeleteOptionsFile();
    // The program ends here, since what it holds in memory was read from what has just been
    // deleted.
    modGUI_Uti::LeaveProgram();
}

// --- The communication test: how long do answers take, and do all come?

void frmConfOptions::startTest() {
    // Uses the interval chosen in the list, saved or not. An empty choice reads as 0 and starts
    // nothing, and neither does a click during a running test.
    const int interval = cmbMilCheckMessages->text().toInt();
    if (tmrTestComm->enabled() || interval == 0)
        return;
    m_sent = 0;
    // The trace begins before the first request goes out, so that no answer is missed.
    the<frmMain>().link().StartTrace();
    the<frmMessage>().ShowMessage(u"CommTestRunning"_s);
    tmrTestComm->setInterval(interval);
    tmrTestComm->setEnabled(true);
}

void frmConfOptions::testTick() {
    CentralLink &link = the<frmMain>().link();
    // The count is compared before it grows, so five ticks send and the sixth ends the test. At
    // 500 milliseconds the requests go out after about 0.5 to 2.5 seconds and the result comes at
    // about 3.
    if (m_sent++ < testLength)
        return link.SendWhoToPort(false);
    // Also the last one had time for its answer.
    endTest();
    showTestResult(link.trace());
}

// Shared by the normal end and by hiding the window; timer and trace have to stop together.
void frmConfOptions::endTest() {
    tmrTestComm->setEnabled(false);
    the<frmMain>().link().StopTrace();
}

void frmConfOptions::showTestResult(const QStringList &answers) const {
    QStringList lines;
    for (const QString &answer : answers) {
        const auto times = VarnekUtiCommon::ParseReplyTimeFields(answer);
        // An answer whose times cannot be read gets no line of its own.
        if (!times)
            continue;
        const int from = times->sent.milliseconds;
        const int to = times->received.milliseconds;
        lines << u"%1-%2: %3 mils."_s.arg(QString::number(from), QString::number(to),
                                          QString::number(to - from));
    }
    // Whole numbers: four answers to five requests give 100 * 4 / 5, shown as 80% (4/5). The
    // multiplication comes first, as 4 / 5 alone would be 0.
    lines << QString()
          << u"RESPONSE: %1% (%2/%3)"_s.arg(100 * answers.size() / testLength)
                 .arg(answers.size())
                 .arg(testLength);
    the<frmMessage>().ShowMessageText(lines.join(u"\r\n"_s));
}

void frmConfOptions::hideEvent(QHideEvent *event) {
    // A hidden window must not go on sending requests or bring up a result later.
    if (tmrTestComm->enabled())
        endTest();
    // Its result stands over the next window else.
    if (const ui::Form *message = ui::findForm(u"frmMessage"_s); message && message->frmParent() == this)
        the<frmMessage>().MessageClose();
    Window::hideEvent(event);
}
