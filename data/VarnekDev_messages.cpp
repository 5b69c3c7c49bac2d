#include "data/VarnekDev_messages.h"

#include "comm/handOver.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "core/db/EDB.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/PlantChanges.h"
#include "core/system/ProgramState.h"
#include "core/system/RunTimeError.h"
#include "data/machine/Devi.h"

#include <QFile>
#include <QTimer>

using namespace Qt::StringLiterals;

namespace VarnekDev {

Windows windows;

namespace {

template <typename... Parameters, typename... Values>
void tell(const std::function<void(Parameters...)> &window, const Values &...values) {
    if (window)
        window(values...);
}

void showMessage(const QString &key, int seconds, bool progress = false, const QStringList &arguments = {}) {
    tell(windows.showMessage, key, seconds, progress, arguments);
}

class WaitCursor {
public:
    WaitCursor() { tell(windows.waitCursor, true); }
    ~WaitCursor() { tell(windows.waitCursor, false); }
    WaitCursor(const WaitCursor &) = delete;
    WaitCursor &operator=(const WaitCursor &) = delete;
};

// The message and its arguments, which count from 1. Reading one that is missing or no number throws.
struct Received {
    const VarnekCom::Message &message;
    QStringList fields;

    int count() const { return int(fields.size()) - 1; }
    QString text(int place) const {
        if (place > count())
            throw RunTimeError(RunTimeError::SubscriptOutOfRange, u"Subscript out of range"_s);
        return fields[place];
    }
    int number(int place) const {
        bool good = false;
        const int value = text(place).toInt(&good);
        requireNumber(good);
        return value;
    }
    double real(int place) const {
        bool good = false;
        const double value = text(place).toDouble(&good);
        requireNumber(good);
        return value;
    }
    QStringList from(int place) const { return fields.mid(place); }

private:
    static void requireNumber(bool good) {
        if (!good)
            throw RunTimeError(RunTimeError::TypeMismatch, u"Type mismatch"_s);
    }
};

int fitting(qint64 number) {
    if (number != int(number))
        throw RunTimeError(RunTimeError::Overflow, u"Overflow"_s);
    return int(number);
}

bool sendToCentral(const QString &content) {
    return VarnekCom::SendDirectMessage(VarnekUtiCommon::GetNowStamp(), u"CENTRAL"_s, content);
}

// --- Synchronisation

// The central station wants this terminal to ask for its data.
bool requestUpdate(const Received &received) {
    const LinkState &link = program().link;
    if (link.packetsWaiting)
        return false;
    const WaitCursor wait;
    if (!link.UpdateReported && program().device.KI)
        showMessage(u"SyncOffLine"_s, 0);
    return sendToCentral(modMain::UpdateRequest(received.text(1), received.text(2)));
}

bool beginReceiving(const Received &received) {
    if (edb().BolOnline()) {
        showMessage(u"SyncOnLine"_s, 2, true);
        return true;
    }
    const Transfer transfer{.origin = received.message.sender,
                            .destinations = program().device.CurrentDeviceId,
                            .group = received.number(2),
                            .from = received.text(3),
                            .to = received.text(4),
                            .deleteFirst = received.text(5) == u"1",
                            .statusKey = u"ReceivingSync"_s,
                            .total = received.number(1),
                            .received = received.count() < 6 ? 0 : received.number(6),
                            .progressBar = true};
    tell(windows.closeMessage);
    tell(windows.showTransfer, transfer);
    return true;
}

bool countRecord(const Received &) {
    program().link.syncing = true;
    tell(windows.recordReceived);
    return true;
}

bool endReceiving(const Received &received) {
    LinkState &link = program().link;
    link.FullUpdateRequested = false;
    link.syncing = false;
    const int total = received.number(1);
    const bool isAwaited = windows.transferReceived && windows.transferReceived(total);
    if (link.UpdateReported && !isAwaited) {
        tell(windows.closeMessage);
        return true;
    }
    if (!link.UpdateReported && program().device.KI)
        tell(windows.askForIndicators);
    showMessage(u"Updated"_s, 1);
    link.UpdateReported = true;
    return true;
}

bool sendTables(const Received &received) {
    const int group = received.number(2);
    const bool shown = received.number(5) == 0;
    const bool deleteFirst = received.text(7) == u"1";
    const WaitCursor wait;
    if (shown)
        tell(windows.showTransfer, Transfer{.origin = program().device.CurrentDeviceId,
                                            .destinations = received.text(1),
                                            .group = group,
                                            .from = received.text(3),
                                            .to = received.text(4),
                                            .deleteFirst = deleteFirst,
                                            .statusKey = u"GenSync"_s,
                                            .total = 1});
    modMain::SynchronizeTables(received.text(1), group, received.text(3), received.text(4),
                               received.text(5) == u"1", received.text(6) == u"1", deleteFirst);
    if (shown)
        tell(windows.transferSent);
    return true;
}

bool sendChecksums(const Received &received) {
    const WaitCursor wait;
    const QString from = received.text(1);
    const QString to = received.text(2);
    const bool sent =
        sendToCentral(QStringList{u"[ST]"_s, from, to, modMain::GetSyncChecksums(from, to)}.join(u'|'));
    if (!sent)
        qWarning() << "The sums that the central station asked for could not be sent.";
    return sent;
}

// --- What the user sees

bool tellPlantChange(const Received &received) {
    const int kind = received.number(1);
    const bool isOwn = received.from(4).value(0) == program().device.CurrentDeviceId;
    if (kind >= PlantChanges::Production && kind <= PlantChanges::ConsumptionIssues)
        emit plantChanges().changed(isOwn ? PlantChanges::Own : PlantChanges::Kind(kind), received.text(2),
                                    received.text(3));
    return true;
}

bool showProgress(const Received &received) {
    const int done = received.number(1);
    const int total = received.number(2);
    if (total == 0)
        throw RunTimeError(RunTimeError::DivisionByZero, u"Division by zero"_s);
    tell(windows.showProgress, double(done) / total);
    return true;
}

bool activateAlert(const Received &received) {
    if (received.text(1) == program().person.Id)
        tell(windows.activateAlert);
    return true;
}

bool showSentMessage(const Received &received) {
    if (received.count() >= 3 && received.count() <= 5)
        showMessage(received.text(1), received.number(2), received.text(3) == u"1", received.from(4));
    return true;
}

bool showFinishedOrder(const Received &received) {
    const double quantity = received.real(2) + received.real(3) + received.real(4);
    fitting(qint64(quantity)); // else it is no quantity
    showMessage(u"ScheFin"_s, 0, false, {received.text(1), modCommon::FormatNumberText(quantity)});
    return true;
}

bool showCalendarProgress(const Received &received) {
    if (received.count() >= 1)
        tell(windows.showCalendarProgress, received.number(1));
    return true;
}

// A message about a dashboard, with as many arguments as it names.
template <int arguments>
bool showDashboardMessage(const Received &received, const QString &key, int seconds) {
    if (received.count() >= arguments)
        showMessage(key, seconds, false, received.fields.mid(1, arguments));
    return true;
}

// --- The program itself

template <int LinkState::*minutes>
bool setMinutes(const Received &received) {
    program().link.*minutes = received.number(1);
    return true;
}

// Under a name that is gone the central station takes no new connection: this terminal goes on with its new
// one, or the person has to choose another. Whose copies are old hears the new one from the station.
bool reloadTerminals(const Received &received) {
    const DeviceState &device = program().device;
    const auto isListed = [&] { return device.DeviceIdList.contains(device.CurrentDeviceId); };
    const bool wasListed = isListed();
    {
        const WaitCursor wait;
        Devi::DevicesUpdate();
    }
    QString name = received.fields.value(1);
    if (name.isEmpty() && !isListed())
        name = Devi::NewName(device.CurrentDeviceId);
    if (!name.isEmpty())
        SetThisDeviceName(name, false);
    else if (wasListed && !isListed() && !device.DeviceIdList.isEmpty())
        showMessage(u"100"_s, 0);
    return true;
}

bool exitSoon(bool launchUpdater) {
    tell(windows.exitSoon, launchUpdater);
    showMessage(launchUpdater ? u"ExitingAppUpd"_s : u"ExitingApp"_s, 0);
    return true;
}

// Later, because this message is a part of an exchange over the port.
bool reopenPort(const Received &received) {
    QTimer::singleShot(fitting(received.number(1) * 1000LL), [] { tell(windows.reopenPort); });
    return true;
}

using Handler = std::function<bool(const Received &received)>;

const QHash<QString, Handler> &handlers() {
    static const QHash<QString, Handler> table{
        {u"[RU]"_s, requestUpdate},
        {u"[SE]"_s, beginReceiving},
        {u"[SM]"_s, countRecord},
        {u"[SN]"_s, endReceiving},
        {u"[U2]"_s, endReceiving},
        {u"[SW]"_s, sendTables},
        {u"[GS]"_s, sendChecksums},
        {u"[RE]"_s, tellPlantChange},
        {u"[EM]"_s, showProgress},
        {u"[AL]"_s, activateAlert},
        {u"[ME]"_s, showSentMessage},
        {u"[XE]"_s, showFinishedOrder},
        {u"[AU]"_s, showCalendarProgress},
        {u"[D2]"_s, [](const Received &r) { return showDashboardMessage<2>(r, u"DashboardCopied"_s, 5); }},
        {u"[D3]"_s,
         [](const Received &r) { return showDashboardMessage<2>(r, u"DashboardCopied_NotAllCommon"_s, 0); }},
        {u"[D5]"_s, [](const Received &r) { return showDashboardMessage<1>(r, u"DashboardCreated"_s, 5); }},
        {u"[D6]"_s,
         [](const Received &r) { return showDashboardMessage<1>(r, u"DashboardCreatedError"_s, 5); }},
        {u"[OI]"_s, setMinutes<&LinkState::OeeRefreshMinutes>},
        {u"[EI]"_s, setMinutes<&LinkState::EnviRefreshMinutes>},
        {u"[MF]"_s, setMinutes<&LinkState::MtbfRefreshMinutes>},
        {u"[UD]"_s, reloadTerminals},
        {u"[EA]"_s, [](const Received &) { return exitSoon(false); }},
        {u"[UV]"_s, [](const Received &) { return exitSoon(true); }},
        {u"[RR]"_s, reopenPort},
    };
    return table;
}

} // namespace

bool HandleReceivedMessage(const VarnekCom::Message &message) {
    const auto handler = handlers().constFind(message.content.left(4));
    if (handler == handlers().cend())
        return true;
    try {
        return (*handler)({message, message.content.split(u'|')});
    } catch (const RunTimeError &error) {
        qWarning().noquote() << message.content.left(4) << "from" << message.sender << error.what();
        return false;
    }
}

void SetThisDeviceName(const QString &name, bool force) {
    DeviceState &state = program().device;
    if (name == state.CurrentDeviceId && !force)
        return;
    state.CurrentDeviceId = name;
    if (name != VarnecPDB::PdbGetValue(u"Opti"_s, u"DeviceName"_s)) {
        VarnecPDB::PdbSetValue(u"Opti"_s, u"DeviceName"_s, name);
        const bool hasCopies = QFile::exists(VarnecPDB::PdbPath(u"Devi"_s));
        if (hasCopies) // what waits for the former name never comes
            modMain::RequestAllCopies();
    }
    Devi::DevicesUpdate();
    tell(windows.renamePort, name);
}

} // namespace VarnekDev
