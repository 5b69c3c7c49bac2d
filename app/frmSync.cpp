/*
 * Serves two purposes with one window: asking for data to be sent between devices and the central
 * side, and showing a transfer that is under way. ShowIt opens it for a request, which request()
 * checks, packs into one text and sends. plugIn hands callbacks to the communication code; through
 * them ShowForm fills the same fields as a locked display, counters move the bar, and HideSyncForm
 * returns to the window that was in front. Both ways begin with clearForRequest, so that leftovers
 * of the last use don't show.
 */
#include "app/frmSync.h"
#include "app/frmCalendar.h"
#include "comm/handOver.h"
#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "core/lang/VarnekLan.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "core/ui/VarnekLan_forms.h"
#include "core/ui/formSize.h"
#include "core/ui/lists.h"
#include "platform/regional.h"

#include <QApplication>

using namespace Qt::StringLiterals;
using VarnekLan::TranslateText;

namespace {

const QString central = u"CENTRAL"_s;

// What can be sent, in the order that both sides know.
QStringList choices() {
    constexpr int firstConfiguration = 3;
    constexpr int firstData = 21;
    // The position in this list is the number sent by request() and received as transfer.group, so
    // inserting or reordering keys changes what the other side understands. Positions 3 to 20 are
    // configuration and 21 to 26 data; cmdAutocontrol stands in both ranges, at 17 and 25, and the
    // prefix tells the two apart.
    static const QStringList keys =
        u"All2 AllConfiguration ALLData TheBussiness MachTrace2 Processes Areas Personnel Teams Shifts "
        "cmdProducts TIUS MP MEP Units Calcs Intervals cmdAutocontrol Events SPC lblComb "
        "ImputTIUS ImputProduct cmdRegistry Schedule cmdAutocontrol SPCDatas"_s.split(u' ');
    QStringList texts;
    for (const QString &key : keys) {
        const QString text = key == "SPC"_L1 ? key : TranslateText(key);
        // Nothing has been added for this key yet, so the size of texts is its position.
        const bool isConfiguration = texts.size() >= firstConfiguration && texts.size() < firstData;
        texts += isConfiguration ? TranslateText(u"ConfigurationOf"_s) + u' ' + text : text;
    }
    return texts;
}

QString shortDate(const QString &stamp) {
    return stamp.isEmpty() ? QString() : localform::shortDate(VarnekUtiCommon::StampToDate(stamp));
}

// Of a typed date; nothing for a text that is none.
std::optional<QString> dayStamp(const QString &date, const QString &whenEmpty, int daysLater = 0) {
    // An empty text is allowed and gives the caller's limit as it is, without daysLater.
    if (date.isEmpty())
        return whenEmpty;
    if (!VarnekUtiCommon::IsValidValue(date, VarnekUtiCommon::DateValue))
        return {};
    // The check above has to come first, because the result of toDate is used without asking
    // whether it holds a date.
    return VarnekUtiCommon::DateToDayStamp(localform::toDate(date)->addDays(daysLater));
}

// A transfer ends before its second stamp: people name the day before.
QString lastDay(const QString &to) {
    // Undoes the extra day that request() adds: a stamp for the start of 6 March is shown as 5
    // March.
    return to.isEmpty() ? QString() : localform::shortDate(VarnekUtiCommon::StampToDate(to).addSecs(-1));
}

frmSync *inFront() {
    return qobject_cast<frmSync *>(QApplication::activeWindow());
}

} // namespace

frmSync::frmSync() : Window(u"frmSync"_s) {
    using namespace layout;
    constexpr double dateWidth = 160;
    build(
        column({
                   row({label(lblThisDevice, "lblThisDevice").key({}), headerIcons()}),
                   field(label(lblText, "lblText"), combo(cmbWhatSync, "cmbWhatSync")),
                   row({
                       field(label(lblOriginA, "lblOriginA"),
                             layers({combo(cmbOrigin, "cmbOrigin"), text(txtOrigin, "txtOrigin").hidden()})),
                       field(label(lblDestinationB, "lblDestinationB"),
                             layers({combo(cmbDestination, "cmbDestination"),
                                     text(txtDestination, "txtDestination").hidden()})),
                   }),
                   label(lblPeriod, "lblPeriod"),
                   row({
                       field(label(lblFrom, "lblFrom"), text(txtDate, "txtDate")).width(dateWidth),
                       field(label(lblT, "lblT"), text(txtDateEnd, "txtDateEnd")).width(dateWidth),
                       space(),
                   }),
                   check(chkPrevDel, "chkPrevDel"),
                   space(),
                   label(lblStatus, "lblStatus").key({}),
                   layers({shape(lblSyncProgressFrame, "lblSyncProgressFrame"),
                           shape(lblSyncProgress, "lblSyncProgress")})
                       .height(24),
                   row({space(), button(cmdSync, "cmdSync", IC_Refresh, 200),
                        button(cmdClose, "cmdClose", IC_Close)}),
               })
            .spacing(16));

    lblThisDevice->setFontSize(12);
    lblStatus->setFontSize(12);
    txtOrigin->setLocked(true);
    txtDestination->setLocked(true);

    connect(this, &ui::Form::loaded, this, &frmSync::clearForRequest);
    connect(this, &ui::Form::activated, this, [this] {
        lblThisDevice->setCaption(TranslateText(u"ThisDeviceIs"_s) + program().device.CurrentDeviceId);
    });
    for (ui::TextBox *box : {txtDate, txtDateEnd}) {
        connect(box, &ui::Widget::gotFocus, this, [box] { VarnekUti::SelectAllText(box); });
        connect(box, &ui::Widget::clicked, this, [box] { modGUI_Uti::PickDateForControl(box); });
    }
    connect(this, &ui::Form::resized, this, &frmSync::ShowProgress);
    connect(cmdSync, &TarskButton::clicked, this, &frmSync::request);
    connect(cmdClose, &TarskButton::clicked, this, &frmSync::HideSyncForm);
}

void frmSync::plugIn() {
    VarnekDev::Windows &windows = VarnekDev::windows;
    windows.showTransfer = [](const VarnekDev::Transfer &transfer) { the<frmSync>().ShowForm(transfer); };
    windows.recordReceived = [] {
        auto &window = the<frmSync>();
        ++window.LngActualRecord;
        if (window.visible())
            window.ShowProgress();
    };
    windows.transferReceived = [](int total) {
        frmSync *window = inFront();
        // A matching total shows that the window belongs to this transfer. The caller learns from
        // the result whether it was closed.
        const bool isOver = window && window->LngTotalRecords == total;
        if (isOver)
            window->HideSyncForm();
        return isOver;
    };
    windows.transferSent = [] {
        if (frmSync *window = inFront()) {
            window->lblStatus->setCaption(TranslateText(u"SyncGenerated"_s));
            window->HideSyncForm();
        }
    };
    modMain::synchronisationProgress = [](int sent, int total) {
        if (frmSync *window = inFront())
            window->showSending(sent, total);
    };
}

// --- For a request

void frmSync::ShowIt(ui::Form *returnTo) {
    clearForRequest();
    open(returnTo);
}

void frmSync::open(ui::Form *returnTo) {
    // ShowForm passes the active window, which may be this one. Keeping the earlier target stops
    // the window from returning to itself.
    if (returnTo != this)
        m_returnTo = returnTo;
    showModeless();
}

void frmSync::clearForRequest() {
    VarnekLan::TranslateForm(this);
    setCaption(modGUI_Uti::WindowCaption(TranslateText(u"cmdSync"_s)));
    cmbWhatSync->clear();
    cmbWhatSync->addItems(choices());
    cmbWhatSync->setListIndex(0);
    const QStringList &devices = program().device.DeviceIdList;
    cmbOrigin->clear();
    cmbOrigin->addItems(QStringList(central) + devices);
    cmbOrigin->setListIndex(0);
    cmbDestination->clear();
    // All has to stay at position 0: destinations() recognises it by that and not by its
    // translated text.
    cmbDestination->addItems(QStringList{TranslateText(u"All"_s), central} + devices);

    const QDateTime today = Regional::SafeNow();
    txtDate->setText(localform::shortDate(today.addDays(-program().options->UpdMax)));
    txtDateEnd->setText(localform::shortDate(today));
    chkPrevDel->setValue(ui::CheckClear);
    lblStatus->setCaption({});
    lblSyncProgressFrame->setBackColor(modCommon::PresentColor(modCommon::PAPER));
    lblSyncProgress->setBackColor(modCommon::PresentColor(modCommon::GREEN));
    lblSyncProgressFrame->hide();
    lblSyncProgress->hide();
    enableEntries(true);
}

void frmSync::enableEntries(bool on) {
    for (ui::Widget *entry :
         std::initializer_list<ui::Widget *>{cmbWhatSync, txtDate, txtDateEnd, chkPrevDel, cmdSync})
        entry->setEnabled(on);
    cmbOrigin->setVisible(on);
    cmbDestination->setVisible(on);
    txtOrigin->setVisible(!on);
    txtDestination->setVisible(!on);
}

void frmSync::request() {
    const auto from = dayStamp(txtDate->text(), u"19000101"_s);
    if (!from)
        return txtDate->setFocus();
    // The end is the start of the day after the one typed, so that day is included. From 5 March
    // to 5 March gives 20240305 and 20240306 and passes; an end on 4 March gives 20240305 twice
    // and is refused below. An empty end takes the far limit.
    const auto to = dayStamp(txtDateEnd->text(), u"29990101"_s, 1);
    if (!to) {
        VarnekLan::ShowMessage(u"22"_s, TranslateText(u"ToDate2"_s), TranslateText(u"DateFormatNotValid"_s));
        return;
    }
    // Stamps run from year to day with fixed width, so comparing them as text compares the dates.
    if (*to <= *from) {
        VarnekLan::ShowMessage(u"DatesGreater"_s);
        return txtDate->setFocus();
    }
    if (cmbOrigin->listIndex() < 0 || cmbDestination->listIndex() < 0) {
        VarnekLan::ShowMessage(u"22"_s, u"(A), (B)"_s, TranslateText(u"SelectSourceOrDest"_s));
        return;
    }
    const QString origin = cmbOrigin->text();
    if (origin == cmbDestination->text()) {
        VarnekLan::ShowMessage(u"80"_s);
        return;
    }

    lblStatus->setCaption(TranslateText(u"GenRequest"_s));
    const QStringList receivers = destinations(origin);
    // Sending to everybody counts too: All from a device includes the central side, while All from
    // the central side leaves it out and needs no warning.
    if (receivers.contains(central) && VarnekLan::ShowMessage(u"WarnCentral"_s) == VarnekLan::Cancel)
        return lblStatus->setCaption({});
    // The order of the fields is the message format. The receivers form one field, parted by
    // commas, because the bar parts the fields themselves; the origin is not among them and goes
    // to SendMessage separately.
    const QStringList fields{u"[SW]"_s,
                             receivers.join(u','),
                             QString::number(cmbWhatSync->listIndex()),
                             *from,
                             *to,
                             u"0"_s,
                             u"0"_s,
                             chkPrevDel->isTicked() ? u"1"_s : u"0"_s};
    bool isSent = false;
    {
        const ui::WaitCursor wait(this);
        isSent = VarnekCom::SendMessage(VarnekUtiCommon::GetNowStamp(), origin, fields.join(u'|'), {});
    }
    lblStatus->setCaption(isSent ? TranslateText(u"SyncRequested"_s) : QString());
    if (!isSent)
        VarnekLan::ShowMessage(u"79"_s, TranslateText(u"NotSendMessage"_s));
}

QStringList frmSync::destinations(const QString &origin) const {
    constexpr int everybody = 0;
    if (cmbDestination->listIndex() != everybody)
        return {cmbDestination->text()};
    // All is spelled out as names. With devices D1 and D2 and origin D1 the result is CENTRAL, D2,
    // so the origin is not asked to send to itself.
    QStringList all = QStringList(central) + program().device.DeviceIdList;
    all.removeAll(origin);
    return all;
}

// --- For a transfer

void frmSync::ShowForm(const VarnekDev::Transfer &transfer) {
    // This resets fields, bar and entries, so it has to run before the transfer's values are put
    // in.
    clearForRequest();
    enableEntries(false);
    LngTotalRecords = transfer.total;
    LngActualRecord = transfer.received;
    txtOrigin->setText(transfer.origin);
    const bool isForAll = transfer.destinations == u"0";
    txtDestination->setText(isForAll ? TranslateText(u"Alls"_s).toUpper() : transfer.destinations);
    cmbWhatSync->setListIndex(transfer.group);
    txtDate->setText(shortDate(transfer.from));
    txtDateEnd->setText(lastDay(transfer.to));
    chkPrevDel->setValue(transfer.deleteFirst ? ui::CheckTicked : ui::CheckClear);
    lblStatus->setCaption(TranslateText(transfer.statusKey));
    lblSyncProgressFrame->setVisible(transfer.progressBar);
    lblSyncProgress->setVisible(transfer.progressBar);
    ShowProgress();
    // The active window is read before this one is shown, while the one to return to is still in
    // front.
    open(qobject_cast<ui::Form *>(QApplication::activeWindow()));
}

void frmSync::ShowProgress() {
    const int frame = lblSyncProgressFrame->width();
    // Without a known total the bar stays empty instead of dividing by zero. With 50 of 200
    // records and a frame 400 wide it gets 100; more records than announced can't push it past the
    // frame.
    const double part = LngTotalRecords > 0 ? double(LngActualRecord) / LngTotalRecords : 0;
    lblSyncProgress->setWidth(std::min<double>(frame, std::nearbyint(part * frame)));
}

// Events don't run until everything is sent.
void frmSync::showSending(int sent, int total) {
    LngActualRecord = sent;
    LngTotalRecords = total;
    lblSyncProgressFrame->show();
    lblSyncProgress->show();
    ShowProgress();
    repaint(lblSyncProgressFrame->geometry());
}

void frmSync::HideSyncForm() {
    LngTotalRecords = 0;
    // The other window is shown before this one hides, so the program isn't left without a window
    // in between.
    if (m_returnTo)
        m_returnTo->showModeless();
    m_returnTo = nullptr;
    hide();
}

void frmSync::closeBoxPressed() {
    // A window that is still on the screen is left as it is, unlike in HideSyncForm, which shows
    // it in either case.
    if (m_returnTo && !m_returnTo->visible()) // it gave way to a request
        m_returnTo->showModeless();
    m_returnTo = nullptr;
    hide();
}
