#include "comm/VarnekCom.h"

#include "comm/CommPort.h"
#include "comm/Outbox.h"
#include "comm/VarnekBuff.h"
#include "comm/changeWriter.h"
#include "comm/longestText.h"
#include "comm/waitingChanges.h"
#include "core/common/Change.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/db/runInTransaction.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/localstore/copyTransaction.h"
#include "core/localstore/incomingCopies.h"
#include "core/system/ProgramState.h"
#include "core/system/RunTimeError.h"
#include "core/system/sides.h"

#include <QThread>

using namespace Qt::StringLiterals;

namespace VarnekCom {

Link link;

namespace {

constexpr int tries = 3;       // to reach the server, or to be the one whom it serves
constexpr int frameHead = 100; // of a direct frame
constexpr auto central = "CENTRAL"_L1;

// Where a message goes.
struct Route {
    QString destinations; // of the packet; empty: none
    bool here = false;    // this terminal carries it out too
};

Route routeOf(const QString &destinations) {
    const DeviceState &device = program().device;
    // The central station has to write what changes only copies here, also when the terminal works on-line
    // again before the message leaves.
    if (destinations == u'1' && device.KI)
        return {u"1,"_s + central, true};
    if (destinations.startsWith(u'0') || destinations == u'1')
        return {destinations, true};
    if (destinations.contains(u',')) {
        QStringList others;
        const bool named = SplitDestinations(destinations, others);
        return {others.join(u','), named || (destinations.startsWith(u'1') && device.KI)};
    }
    if (destinations == device.CurrentDeviceId)
        return {{}, true};
    return {destinations, false};
}

QString tooLong(int most) {
    return VarnekLan::GetMessageText(u"FieldTooLong"_s, QString::number(most));
}

// Why a message can't travel; empty when it can. "~" and "#" part the frames that carry it.
QString refusal(const QString &content, const QString &change, bool travels, int longest = longestText) {
    for (const QString &text : {content, change}) {
        if (text.size() > longest)
            return tooLong(longest);
        if (travels && (text.contains(u'~') || text.contains(u'#')))
            return VarnekLan::TranslateText(u"IncorrectCharacter"_s) + u"~ #"_s;
    }
    return {};
}

// A change of this terminal's own goes into the shared database, in one transaction with its packet.
bool writesDatabase(const Route &route, const QString &change) {
    return route.here && !change.isEmpty() && !program().device.KI;
}

// Does it now, or after the commit of the transaction that is open; then it counts as done.
bool afterTransaction(const std::function<bool()> &action) {
    if (!edb().inTransaction())
        return action();
    Outbox::instance().afterCommit([action] { action(); });
    return true;
}

// Is there nothing to do but one statement? Then one question to the server is enough, where a transaction
// takes four.
bool isOneStatement(const Message &message) {
    return !message.content.startsWith(u'[') && Change(message.change).operation != u'X' &&
           edb().canWrite() && Outbox::instance().settle();
}

// Does the change insert one row with a key of its own? Then it can be made again after a lost answer, and
// the row tells later whether it was made.
bool provesItself(const Message &message) {
    const Change change(message.change);
    if (change.operation != u'I' || change.values.startsWith(u'|'))
        return false;
    const auto &columns = edb().ConWrite()->columns(sqlTable(change.table));
    return std::any_of(columns.begin(), columns.end(), [](const auto &column) { return column.key; });
}

// Has the server refused the statement only because of others? Nothing of it was done, and a transaction is
// made again by itself.
bool wasEnded(VarnecPDB::ApplyResult result) {
    return result == VarnecPDB::Failed && edb().writeError().deadlock();
}

// Nothing from one of these two: it is not done, and takes a transaction.
std::optional<bool> sendAndInsert(const Route &route, const Message &message, QString &error) {
    Outbox &outbox = Outbox::instance();
    if (!outbox.addBeforeInsertion({route.destinations, message.id, message.content, message.change}, error))
        return false;
    VarnecPDB::ApplyResult result = VarnecPDB::ApplyChange(message.change, true, &error);
    for (int left = tries; result == VarnecPDB::NoDatabase && left > 1; --left) {
        QThread::sleep(1);
        result = VarnecPDB::ApplyChange(message.change, true, &error);
    }
    if (result == VarnecPDB::NoDatabase) {
        outbox.keepUndecided();
        error = VarnekLan::TranslateText(u"SavedOrNotUnknown"_s);
    } else if (result != VarnecPDB::Applied) {
        outbox.takeBackLast();
        if (wasEnded(result))
            return {};
    }
    return result == VarnecPDB::Applied;
}

std::optional<bool> sendMarked(const Route &route, const Message &message, QString &error) {
    Outbox &outbox = Outbox::instance();
    const auto mark = edb().nextMark();
    if (!mark)
        return {};
    if (!outbox.addBefore(*mark, {route.destinations, message.id, message.content, message.change}, error))
        return false;
    const VarnecPDB::ApplyResult result = VarnecPDB::ApplyChange(message.change, true, &error, &*mark);
    if (result == VarnecPDB::Applied)
        return true;
    const bool isLost = result == VarnecPDB::NoDatabase;
    const std::optional<bool> isMade = isLost ? edb().hasCommitted(*mark, tries) : false;
    if (!isMade) {
        outbox.keepUndecided();
        error = VarnekLan::TranslateText(u"SavedOrNotUnknown"_s);
        return false;
    }
    if (*isMade)
        return true;
    outbox.takeBackLast();
    const odbc::Error &reason = edb().writeError();
    if (isLost || wasEnded(result) ||
        (result == VarnecPDB::Failed && (reason.duplicateKey() || reason.signalled())))
        return {};
    return false;
}

// Both or neither, also where they are part of a transaction.
bool sendAndCarryOut(const Route &route, const Message &message, QString &error) {
    Outbox &outbox = Outbox::instance();
    const bool travels = !route.destinations.isEmpty();
    std::optional<waitingChanges::Unfinished> unfinished;
    if (travels && route.here && !message.change.isEmpty() && !edb().inTransaction())
        unfinished.emplace();
    if (travels && !outbox.add({route.destinations, message.id, message.content, message.change}, error))
        return false;
    if (!route.here || DispatchMessage(message, Origin::ThisProgram, &error))
        return true;
    if (travels)
        outbox.takeBackLast();
    return false;
}

bool send(const Route &route, const Message &message, QString &error) {
    Outbox::instance(); // looks at what is left of the last run before a transaction begins
    const auto steps = [&] { return sendAndCarryOut(route, message, error); };
    if (!writesDatabase(route, message.change) || edb().inTransaction())
        return steps();
    if (!route.destinations.isEmpty() && isOneStatement(message)) {
        const auto sent =
            provesItself(message) ? sendAndInsert(route, message, error) : sendMarked(route, message, error);
        if (sent)
            return *sent;
    }
    error.clear();
    return runInTransaction(steps, &error);
}

} // namespace

bool SendMessage(const QString &id, const QString &destinations, const QString &content,
                 const QString &change, QString *error) {
    if (sides::isReader()) { // its traces
        sides::tellWindows([=] { SendMessage(id, destinations, content, change); });
        return true;
    }
    QString reason;
    bool sent = false;
    try {
        const Route route = routeOf(destinations);
        reason = refusal(content, change, !route.destinations.isEmpty());
        if (reason.isEmpty() && !route.here && route.destinations.isEmpty())
            reason = u"The message has no destination"_s;
        if (reason.isEmpty() && !change.isEmpty() && !VarnecPDB::IsChangeRecord(change)) {
            reason = VarnekLan::GetMessageText(u"66"_s);
            if (!edb().inTransaction())
                VarnekLan::ShowMessage(u"66"_s);
        }
        if (reason.isEmpty() && !change.isEmpty()) {
            if (const int length = VarnecPDB::ExceededLength(change))
                reason = tooLong(length);
        }
        if (reason.isEmpty())
            sent = send(route, {id, program().device.CurrentDeviceId, content, change}, reason);
    } catch (const RunTimeError &failure) {
        reason = u"Error (in SendMessage) "_s + QString::fromUtf8(failure.what());
    }
    if (!sent)
        qWarning().noquote() << "Not sent:" << content.left(4) << reason;
    if (error)
        *error = sent ? QString() : reason;
    return sent;
}

void AfterTransaction(const std::function<void()> &action) {
    afterTransaction([action] {
        action();
        return true;
    });
}

bool SendTogether(const QString &destinations, const QList<Message> &messages, QString *error) {
    const Route route = routeOf(destinations);
    if (route.here || route.destinations.isEmpty()) {
        return std::all_of(messages.begin(), messages.end(), [&](const Message &message) {
            return SendMessage(message.id, destinations, message.content, message.change, error);
        });
    }
    std::vector<OutgoingMessage> outgoing;
    QString reason;
    for (const Message &message : messages) {
        if (reason.isEmpty())
            reason = refusal(message.content, message.change, true);
        outgoing.push_back({route.destinations, message.id, message.content, message.change});
    }
    const bool sent = reason.isEmpty() && Outbox::instance().add(outgoing, reason);
    if (error)
        *error = reason;
    return sent;
}

std::function<bool(const ChangeRecord &change, QString *error)> changeWriter;

bool SendChange(const QString &subject, const ChangeRecord &change, QString *error) {
    if (changeWriter)
        return changeWriter(change, error);
    if (!change.isValid()) {
        if (error)
            *error = change.error();
        return false;
    }
    return SendMessage(VarnekUtiCommon::GetNowStamp(), u"1"_s, subject, change.text(), error);
}

static bool sendDirect(const Message &message, const QString &destinations,
                       const std::function<void()> &whenLost = {}) {
    // What is stored when the line is dead must fit into a packet, too.
    const int longest = whenLost ? longestText : CommPort::LongestFrame / 2 - frameHead;
    if (!program().link.connected || !link.sendDirect ||
        !refusal(message.content, message.change, true, longest).isEmpty())
        return false;
    const QString payload = QStringList{message.id, program().device.CurrentDeviceId, destinations,
                                        message.content, message.change}
                                .join(u'~');
    return afterTransaction([payload, whenLost] { return link.sendDirect(payload, whenLost); });
}

bool SendDirectMessage(const QString &id, const QString &destinations, const QString &content,
                       const QString &change) {
    return sendDirect({id, {}, content, change}, destinations);
}

// What belongs to a transaction must arrive even when the link breaks before the commit: it is stored. So is
// what went out over a connection that turns out to be dead.
static bool sendAtOnce(const QString &id, const QString &content, const QString &change) {
    return !edb().inTransaction() &&
           sendDirect({id, {}, content, change}, central, [=] { SendMessage(id, central, content, change); });
}

bool SendToCentral(const QString &id, const QString &content, const QString &change) {
    if (sendAtOnce(id, content, change))
        return true;
    return SendMessage(VarnekUtiCommon::GetNowStamp(), central, content, change);
}

bool SendToCentralOrWarn(const QString &id, const QString &content, const QString &change, bool &warned) {
    if (sendAtOnce(id, content, change))
        return true;
    if (SendMessage(id, central, content, change))
        return true;
    if (!warned && !edb().inTransaction()) {
        warned = true;
        VarnekLan::ShowMessage(u"79"_s, VarnekLan::TranslateText(u"NotSendMessage"_s));
    }
    return false;
}

bool SplitDestinations(const QString &list, QStringList &others) {
    const QString &own = program().device.CurrentDeviceId;
    bool named = false;
    for (const QString &name : list.split(u',', Qt::SkipEmptyParts)) {
        if (name == own)
            named = true;
        else if (!others.contains(name))
            others << name;
    }
    return named;
}

// --- Receiving

namespace {

// The tables that a terminal with copies gets between "[SE]" and "[SN]" count together, from the end on.
void followHandover(const Message &message) {
    const QString code = message.content.left(4);
    if (code == "[SE]"_L1)
        incomingCopies::begin(message.id);
    if (!message.change.isEmpty())
        waitingChanges::overtaken();
    if (code != "[UD]"_L1 && code != "[SN]"_L1)
        return;
    waitingChanges::overtaken();
    incomingCopies::finish(message.id);
    waitingChanges::repeat();
}

// Records that are handed over count from the end on; other changes count now, and then as well.
VarnecPDB::ApplyResult applyReceived(const Message &message, QString *error) {
    const Change change(message.change);
    const bool isHandedOver = message.content == "[SM]"_L1;
    if (program().device.KI && (isHandedOver || incomingCopies::has(change.table))) {
        const incomingCopies::Target target(change.table, change.operation == u'X');
        const VarnecPDB::ApplyResult result = VarnecPDB::ApplyChange(message.change, false, error);
        if (isHandedOver)
            return result;
    }
    return VarnecPDB::ApplyChange(message.change, false, error);
}

} // namespace

bool ReceiveMessage(const Message &message) {
    // Whatever else the message does may take long, and must find the changes of those before it.
    if (message.content.startsWith(u'[') && message.content != u"[SM]")
        copyTransaction::stopGathering();
    if (program().device.KI)
        followHandover(message);
    return DispatchMessage(message, Origin::Received);
}

bool DispatchMessage(const Message &message, Origin origin, QString *error) {
    // These take long or must come in their turn, even when this terminal sends them to itself.
    static const QStringList inTurn{u"[SW]"_s, u"[SN]"_s, u"[RU]"_s, u"[UD]"_s, u"[EA]"_s};
    if (inTurn.contains(message.content.left(4)))
        return afterTransaction([message] { return VarnekBuff::BufferMessage(message); });
    return ApplyMessage(message, origin, error);
}

bool ApplyMessage(const Message &message, Origin origin, QString *error) {
    const VarnecPDB::ApplyResult result = origin == Origin::ThisProgram
                                              ? VarnecPDB::ApplyChange(message.change, true, error)
                                              : applyReceived(message, error);
    if (result != VarnecPDB::Applied) {
        const bool later = result != VarnecPDB::Malformed && origin == Origin::Received;
        return later && VarnekBuff::BufferMessage(message);
    }
    if (!message.content.startsWith(u'['))
        return true;
    // Handlers show windows, and none may open inside a transaction.
    return afterTransaction([message] { return !link.handleReceived || link.handleReceived(message); });
}

} // namespace VarnekCom
