#include "station/CentralStation.h"

#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/db/EDB.h"
#include "core/db/VarnekLogWin.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/RunTimeError.h"
#include "data/machine/Devi.h"
#include "platform/clock.h"
#include "platform/codepage.h"
#include "station/Settings.h"
#include "station/TableFeed.h"
#include "station/formerMachines.h"
#include "station/presentRow.h"

#include <QCryptographicHash>

using namespace Qt::StringLiterals;

namespace {

constexpr int requestWholeMs = 50; // of silence: the name of the terminal has no end mark
constexpr int longestRequest = 52; // "#P", company and name, of which each character may take five bytes
constexpr int requestConnectionMs = 60'000;
constexpr int secondsToRemember = 3600;
constexpr auto central = "CENTRAL"_L1;

bool isForEverybody(const QString &destinations) {
    const QString first = destinations.section(u',', 0, 0);
    return first == u"1" || first == u"0";
}

bool names(const QString &destinations, const QString &name) {
    return destinations.split(u',').contains(name);
}

// Who was away when it changed how a terminal works has to learn it as well: one that went on with its copies
// would never be told of anything again.
bool isAboutTerminals(const TerminalMessage &message) {
    return isForEverybody(message.destinations) &&
           (message.change.startsWith("Devi\t"_L1) || message.content.startsWith("[UD]"_L1));
}

// Begins with the terminal's part, so that its messages can be found.
QString digestOf(const QString &text, qsizetype length) {
    return QString::fromLatin1(
        QCryptographicHash::hash(text.toUtf8(), QCryptographicHash::Sha1).toHex().first(length));
}
QString terminalDigest(const QString &terminal) {
    constexpr qsizetype length = 10;
    return digestOf(terminal, length);
}
QString messageDigest(const TerminalMessage &message) {
    constexpr qsizetype length = 30;
    return digestOf(QStringList{message.destinations, message.id, message.content, message.change}.join(u'~'),
                    length);
}

// False when the terminal has sent it before.
bool isFirstTime(const TerminalMessage &message) {
    const QString id = terminalDigest(message.sender) + messageDigest(message);
    const QString now = VarnekUtiCommon::GetNowStamp();
    if (database::execute(u"INSERT IGNORE INTO z9syin (Id,Taken) VALUES (?,?)"_s, {id, now}) == 1)
        return true;
    database::execute(u"UPDATE z9syin SET Taken=? WHERE Id=?"_s, {now, id});
    return false;
}

void log(int level, const QString &text) {
    VarnekLogWin::WriteLogRecord(level, u"Central"_s, text);
}

// All of it or nothing. What can never be done must not come again and again, and everything behind it wait:
// it counts as done.
void doIfPossible(const QString &what, const std::function<void()> &work) {
    database::execute(u"SAVEPOINT message"_s);
    try {
        work();
        database::execute(u"RELEASE SAVEPOINT message"_s); // refused when something had no answer
    } catch (const RunTimeError &failure) {
        if (!database::isHopeless(failure))
            throw;
        edb().RollbackTo(u"message"_s);
        log(VarnekLogWin::Error, what + u": "_s + failure.description());
    }
}

} // namespace

CentralStation::CentralStation(QObject *parent) : QObject(parent) {
    database::copyHolders() = {.keep = [this](const QString &change) { keepForCopies(change); },
                               .tell = [this](const QString &change) { tellCopies(change); }};
}

// Each session tells that it ends, and somebody must still be there to hear it.
CentralStation::~CentralStation() {
    for (const auto &[terminal, session] : m_sessions)
        delete session;
    database::copyHolders() = {};
}

// --- Ports

bool CentralStation::listen(const QHostAddress &address, int port) {
    connect(&m_requests, &QTcpServer::newConnection, this, [this] {
        while (QTcpSocket *socket = m_requests.nextPendingConnection()) {
            if (!m_isOn) {
                socket->abort();
                socket->deleteLater();
                continue;
            }
            m_openRequests.add(socket);
            auto *silence = new QTimer(socket);
            silence->setSingleShot(true);
            connect(socket, &QTcpSocket::disconnected, socket, &QObject::deleteLater);
            connect(socket, &QTcpSocket::readyRead, silence, [socket, silence] {
                socket->bytesAvailable() > longestRequest ? socket->abort() : silence->start(requestWholeMs);
            });
            connect(silence, &QTimer::timeout, this, [this, socket] {
                QByteArray request = socket->readAll();
                answerRequest(socket, codepage::fromWire(request));
            });
            // It stays open: closing it would take the port back that the terminal is changing to.
            QTimer::singleShot(requestConnectionMs, socket, [socket] { socket->abort(); });
        }
    });
    readTerminals();
    m_lastOptions = settings().deviceOptions();
    return m_requests.listen(address, port);
}

void CentralStation::setOn(bool on) {
    if (std::exchange(m_isOn, on) == on)
        return;
    if (on)
        takePort();
    log(VarnekLogWin::Normal, on ? u"The service was started"_s : u"The service is stopped"_s);
    for (const auto &[terminal, session] : m_sessions)
        session->setOpen(on);
}

// The console may have stored another one just now. Sessions go on where they are.
void CentralStation::takePort() {
    settings().read();
    const int former = port(), wanted = settings().number(u"PortBase"_s);
    if (!m_requests.isListening() || wanted == 0 || wanted == former)
        return;
    const QHostAddress address = m_requests.serverAddress();
    m_requests.close();
    if (m_requests.listen(address, quint16(wanted)))
        return;
    log(VarnekLogWin::Error, u"Port %1 is in use, terminals still come to %2"_s.arg(wanted).arg(former));
    m_requests.listen(address, quint16(former));
    // Terminals look there for it, and the next start would fail.
    edb().execute(u"UPDATE z9conf SET Val=? WHERE Id_Devi='CENTRAL' AND Var='PortBase'"_s, {former});
}

void CentralStation::answerRequest(QTcpSocket *socket, const QString &request) {
    const QString head = u"#P"_s + CommPort::StrCompanyIdentifier();
    const QString terminal = request.mid(head.size());
    readTerminals();
    if (!request.startsWith(head))
        return;
    if (!isKnown(terminal)) {
        if (const QString now = Devi::NewName(terminal); !now.isEmpty())
            socket->write(codepage::toWire(u"#N"_s + now));
        return;
    }
    const TerminalSession *session = sessionFor(terminal);
    socket->write(session ? "#F" + QByteArray::number(session->port()) : QByteArray("#L"));
}

// The same terminal gets the same port again. Nobody when there are too many.
TerminalSession *CentralStation::sessionFor(const QString &terminal) {
    if (const auto known = m_sessions.find(terminal); known != m_sessions.end())
        return known->second;
    const int mostPorts = settings().number(u"MaxPorts"_s);
    if (int(m_sessions.size()) >= mostPorts && !freePort())
        return nullptr;
    auto *session = new TerminalSession(
        terminal,
        [this](const QList<TerminalMessage> &messages, TerminalSession::Delivery delivery) {
            return take(messages, delivery);
        },
        this);
    const bool takesFreePorts = settings().number(u"PortBase"_s) == 0;
    const int first = takesFreePorts ? 0 : port() + 1;
    // Other programs may have some of the ports.
    for (int offset = 0; offset < mostPorts; ++offset) {
        if (session->listen(m_requests.serverAddress(), takesFreePorts ? 0 : first + offset)) {
            m_sessions[terminal] = session;
            connect(session, &TerminalSession::connectionChanged, this, [this, session] {
                emit connectionChanged(session->terminal(), session->port(), session->isConnected());
                if (session->isConnected() && hasCopies(session->terminal()))
                    m_uninformed << session->terminal();
            });
            return session;
        }
    }
    delete session;
    return nullptr;
}

// Takes its port from a terminal that is not there.
bool CentralStation::freePort() {
    const auto unused = std::find_if(m_sessions.begin(), m_sessions.end(),
                                     [](const auto &session) { return !session.second->isConnected(); });
    if (unused == m_sessions.end())
        return false;
    delete unused->second;
    m_sessions.erase(unused);
    return true;
}

void CentralStation::readTerminals() {
    const auto rows = edb().query(u"SELECT Id,KI FROM z9devi"_s);
    if (!rows)
        return;
    const QList<Terminal> former = std::exchange(m_terminals, {});
    for (int row = 0; row < rows->rowCount(); ++row)
        m_terminals.append({rows->text(row, 0), rows->text(row, 1) != u"0"_s});
    // Who works under a name that is gone goes on until he hears of it, and what he records counts.
    for (const Terminal &terminal : former) {
        const auto session = m_sessions.find(terminal.id);
        if (!isKnown(terminal.id) && session != m_sessions.end() && session->second->isConnected())
            m_terminals << terminal;
    }
}

bool CentralStation::isKnown(const QString &terminal) const {
    return std::any_of(m_terminals.begin(), m_terminals.end(),
                       [&](const Terminal &known) { return known.id == terminal; });
}

bool CentralStation::haveCopies() const {
    return std::any_of(m_terminals.begin(), m_terminals.end(),
                       [](const Terminal &terminal) { return terminal.hasCopies; });
}

bool CentralStation::hasCopies(const QString &terminal) const {
    return std::any_of(m_terminals.begin(), m_terminals.end(),
                       [&](const Terminal &one) { return one.hasCopies && one.id == terminal; });
}

// --- Taking messages

bool CentralStation::take(const QList<TerminalMessage> &messages, TerminalSession::Delivery delivery) {
    constexpr int tries = 3; // terminals write the same tables: the server may end a transaction
    for (int left = tries; left > 0; --left) {
        try {
            DbTransaction transaction;
            QList<TerminalMessage> fresh = withoutRepeated(messages, delivery);
            Aftermath aftermath;
            const FormerMachines formerMachines;
            for (TerminalMessage &message : fresh) {
                message.isCorrected = formerMachines.follow(message);
                store(message, aftermath);
            }
            QStringList overruled;
            const QString &sender = messages.first().sender;
            doIfPossible(sender, [&] { aftermath.timeLines.mend(haveCopies()); });
            doIfPossible(sender, [&] { overruled += aftermath.orders.settle(); });
            doIfPossible(sender, [&] { overruled += aftermath.entries.settle(); });
            doIfPossible(sender, [&] { aftermath.sums.recount(); });
            overruled.removeDuplicates();
            transaction.commit();
            for (const TerminalMessage &message : fresh)
                passOn(message);
            for (const QString &person : overruled)
                tellTerminals(u"[AL]|"_s + person);
            if (taken)
                taken();
            return true;
        } catch (const RunTimeError &failure) {
            database::warn(u"Not taken: "_s + failure.description());
            constexpr int lockWaitExpired = 1205; // another terminal has stopped in the middle of a change
            if (failure.number() == lockWaitExpired)
                return false;
        }
    }
    return false;
}

// What the terminal has got no answer for comes again in an exchange, in its order: behind a new one all are
// new, also those that look alike.
QList<TerminalMessage> CentralStation::withoutRepeated(const QList<TerminalMessage> &messages,
                                                       TerminalSession::Delivery delivery) {
    QList<TerminalMessage> fresh;
    for (const TerminalMessage &message : messages) {
        if (isFirstTime(message) || !fresh.isEmpty() || delivery == TerminalSession::AtOnce)
            fresh << message;
        else if (hasCopies(message.sender))
            tellPresent(message);
    }
    if (delivery == TerminalSession::InExchange)
        forgetTaken(messages.first().sender);
    return fresh;
}

// The terminal may have made the change in its copies once more, over what others have made of it since.
void CentralStation::tellPresent(const TerminalMessage &message) {
    if (!isForEverybody(message.destinations))
        return;
    QStringList present = presentRow::leftBy(message.change);
    present.prepend(presentRow::instead(message.change).value_or(QString()));
    present.removeAll(QString());
    for (const QString &change : std::as_const(present))
        TerminalQueue::add({message.sender}, {{VarnekUtiCommon::GetNowStamp(), message.sender, {}, change}});
}

// What comes again comes before anything new in an exchange, however long the terminal was away: only now the
// older ones can be forgotten.
void CentralStation::forgetTaken(const QString &terminal) {
    constexpr int everyMs = 60'000;
    if (!m_cleaning[terminal].hasPassed(everyMs))
        return;
    const QDateTime oldest = Regional::SafeNow().addSecs(-secondsToRemember);
    database::execute(u"DELETE FROM z9syin WHERE Id LIKE ? AND Taken<?"_s,
                      {terminalDigest(terminal) + u'%', VarnekUtiCommon::DateToStamp(oldest)});
}

// What is done and what waits for others, or nothing of both.
void CentralStation::store(TerminalMessage &message, Aftermath &aftermath) {
    // Without the arguments: some hold passwords.
    doIfPossible(message.sender + u' ' + message.id + u' ' + message.content.left(4), [&] {
        const bool isOurs = writes(message);
        const Change change(message.change);
        aftermath.timeLines.note(change, isOurs, message.sender);
        // Tables that are handed over bring the quantities of their orders along.
        const bool isEntered = isOurs && message.content != u"[SM]";
        if (isOurs)
            aftermath.entries.note(change, message);
        if (isEntered)
            aftermath.sums.note(change);
        if (!isOurs || !aftermath.handedOver.settles(message)) {
            carryOut(message, isOurs);
            message.isCorrected |= isOurs && aftermath.missed.repeat(message);
        }
        for (const Change &row : isOurs ? QList<Change>() : aftermath.missed.repeatLate(message))
            aftermath.sums.note(row);
        keepForTerminals(message);
        // Whoever starts an order, some of its pieces may have been recorded before.
        if (isEntered || (change.table == u"Scst" && change.isInsertion()))
            aftermath.sums.note(change);
        isOurs ? aftermath.orders.note(change, message.sender) : aftermath.orders.noteLate(change);
    });
}

// Terminals write the shared database themselves, except for those that work on copies.
bool CentralStation::writes(const TerminalMessage &message) const {
    return names(message.destinations, central) ||
           (isForEverybody(message.destinations) && hasCopies(message.sender));
}

void CentralStation::carryOut(const TerminalMessage &message, bool writes) {
    QString error;
    const VarnecPDB::ApplyResult result = VarnecPDB::ApplyChange(message.change, writes, &error);
    if (result == VarnecPDB::Malformed)
        throw RunTimeError(RunTimeError::InvalidArgument, error);
    if (result != VarnecPDB::Applied)
        throw RunTimeError(edb().writeError().number, error);
    if (names(message.destinations, central) && handle)
        handle(message);
}

// A terminal confirms messages before it has carried them out.
bool CentralStation::mayStillReadOthers(const QString &terminal) {
    constexpr int longestMs = 60'000;
    const qint64 now = clockwork::tickCount();
    if (TerminalQueue::hasMessages(terminal))
        m_hadMessages[terminal] = now;
    const auto found = m_hadMessages.constFind(terminal);
    return found != m_hadMessages.cend() && now - *found < longestMs;
}

// Who works on copies must get every change, and whoever is named must get the message: it waits for them.
void CentralStation::keepForTerminals(TerminalMessage message) {
    bool forCopies = haveCopies() && isForEverybody(message.destinations);
    QStringList rowsLeft;
    if (forCopies && (!hasCopies(message.sender) || message.isCorrected)) {
        // A terminal that was killed may have stored a message whose row was never committed.
        const std::optional<QString> present = presentRow::instead(message.change);
        forCopies = present.has_value();
        message.change = present.value_or(message.change);
        rowsLeft = presentRow::leftBy(message.change);
    }
    QStringList receivers;
    for (const Terminal &terminal : m_terminals) {
        const bool isNamed = names(message.destinations, terminal.id);
        const bool needsIt = (forCopies && terminal.hasCopies) || isAboutTerminals(message);
        // Changes that still wait for the sender were made before its own: only behind them does its copy end
        // as the database.
        if (terminal.id != message.sender
                ? isNamed || needsIt
                : needsIt && (message.isCorrected || mayStillReadOthers(terminal.id)))
            receivers << terminal.id;
    }
    TerminalQueue::add(receivers, {message});
    for (const QString &row : std::as_const(rowsLeft))
        keepForCopies(row);
}

// The others only drop what they remember: a terminal that is not there has nothing to drop.
void CentralStation::passOn(const TerminalMessage &message) {
    if (!isForEverybody(message.destinations) || isAboutTerminals(message))
        return;
    for (const auto &[terminal, session] : m_sessions) {
        const bool waitsForIt = hasCopies(terminal) || names(message.destinations, terminal);
        if (terminal != message.sender && !waitsForIt)
            session->sendDirect(message, message.destinations);
    }
}

void CentralStation::tellTerminals(const QString &content, const QString &except) {
    for (const auto &[terminal, session] : m_sessions) {
        // Who works on copies also has to see what the station has made of its message.
        if (terminal != except || hasCopies(terminal))
            sendToTerminal(*session, content);
    }
}

void CentralStation::tellTerminals(const QStringList &terminals, const QString &content) {
    for (const QString &terminal : terminals) {
        if (const auto found = m_sessions.find(terminal); found != m_sessions.end())
            sendToTerminal(*found->second, content);
    }
}

// To a terminal with copies behind the changes that it is about.
void CentralStation::sendToTerminal(TerminalSession &session, const QString &content) {
    const VarnekCom::Message message{VarnekUtiCommon::GetNowStamp(), central, content, {}};
    if (!hasCopies(session.terminal()))
        session.sendDirect(message, session.terminal());
    else if (session.isConnected())
        TerminalQueue::add({session.terminal()}, {message});
}

// --- Terminals with copies

void CentralStation::keepForCopies(const QString &change) const {
    QStringList terminals;
    for (const Terminal &terminal : m_terminals) {
        if (terminal.hasCopies)
            terminals << terminal.id;
    }
    TerminalQueue::add(terminals, {{VarnekUtiCommon::GetNowStamp(), central, {}, change}});
}

void CentralStation::tellCopies(const QString &change) {
    for (const auto &[terminal, session] : m_sessions) {
        if (hasCopies(terminal))
            session->sendDirect({VarnekUtiCommon::GetNowStamp(), central, {}, change}, terminal);
    }
}

void CentralStation::sendRows(const QString &terminal, const QStringList &tables) {
    const auto session = m_sessions.find(terminal);
    if (session == m_sessions.end() || !hasCopies(terminal))
        return;
    for (const QString &table : tables) {
        QStringList changes = TableFeed::rows(table);
        if (table == u"MTBF") // causes come and go
            changes.prepend(ChangeRecord::clearCopies(table).text());
        for (const QString &change : std::as_const(changes))
            session->second->sendDirect({VarnekUtiCommon::GetNowStamp(), central, {}, change}, terminal);
    }
}

void CentralStation::doubtPresentStates() {
    m_uninformed.clear();
    for (const auto &[terminal, session] : m_sessions) {
        if (session->isConnected() && hasCopies(terminal))
            m_uninformed << terminal;
    }
}

void CentralStation::sendPresentStates() {
    while (!m_uninformed.isEmpty()) {
        sendRows(m_uninformed.first(), {u"Macs"_s, u"LinS"_s}); // throws without the database
        m_uninformed.removeFirst();
    }
}

// --- Each second

void CentralStation::tick() {
    if (!m_isOn)
        return;
    readTerminals();
    processDatabaseMessages();
    const QSet<QString> waiting = TerminalQueue::terminalsWithMessages();
    for (const QString &terminal : waiting)
        m_hadMessages[terminal] = clockwork::tickCount();
    QSet<QString> connected;
    for (const auto &[terminal, session] : m_sessions) {
        session->supervise(waiting.contains(terminal));
        if (session->isConnected())
            connected << terminal;
    }
    sendChangedOptions();
    m_uninformed << TerminalQueue::takeOvertaken();
    sendPresentStates();
    m_longAway.tick(connected);
}

void CentralStation::endSessions() {
    for (const auto &[terminal, session] : m_sessions)
        session->end();
}

void CentralStation::sendChangedOptions() {
    const QString options = settings().deviceOptions();
    if (std::exchange(m_lastOptions, options) == options)
        return;
    for (const auto &[terminal, session] : m_sessions)
        session->sendOptions();
}

// Other programs write messages for terminals, and for the station, into a table.
void CentralStation::processDatabaseMessages() {
    const auto rows = edb().query(u"SELECT Id,Id_Dest,Subject,DbOper FROM z9msgs WHERE Processed='' AND "
                                  "DateTimeToProcess<=? ORDER BY Prior,Id LIMIT 100"_s,
                                  {VarnekUtiCommon::GetNowStamp()});
    for (int row = 0; rows && row < rows->rowCount(); ++row) {
        const QString now = VarnekUtiCommon::GetNowStamp();
        TerminalMessage message{{now, central, rows->text(row, 2), rows->text(row, 3)}, rows->text(row, 1)};
        try {
            DbTransaction transaction;
            Aftermath aftermath;
            store(message, aftermath);
            doIfPossible(central, [&] { aftermath.timeLines.mend(haveCopies()); });
            doIfPossible(central, [&] { aftermath.sums.recount(); });
            database::execute(u"UPDATE z9msgs SET Processed=? WHERE Id=?"_s, {now, rows->text(row, 0)});
            transaction.commit();
        } catch (const RunTimeError &failure) {
            database::warn(u"Message of the database: "_s + failure.description());
        }
    }
}
