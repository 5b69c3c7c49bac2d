/*
 * Holds messages back until the database transaction they belong to is about to commit, then
 * writes them into packet files, one for each list of destinations. The constructor hooks into
 * edb(): beforeCommit stores m_waiting, and committed, rolledBack or undecided ends the work. What
 * a transaction stores carries a note in its packet, so that settle(), run before a transaction
 * begins, can ask the server what became of it and remove it if the commit failed. m_stored lists
 * the last store for taking it back, m_open the files kept open between stores.
 */
#include "comm/Outbox.h"

#include "comm/VarnekCom.h"
#include "core/common/Change.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "core/db/EDB.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"

using namespace Qt::StringLiterals;

namespace {

constexpr size_t filesAtOnce = 11; // as many as one change can span
constexpr qsizetype openPackets = 16;

// A packet's record "R" tells which transaction its last messages belong to, and how many they are; or that
// the last one tells of an insertion on its own.
constexpr int notePlace = 3;
// A message takes three records, D, S and Q, behind the header's C, T, R, Fr and To. Record counts
// are turned into message counts with these numbers, so they must change together with prepare().
constexpr int messageRecords = 3;
constexpr int headerRecords = 5;

QStringList noteRecord(const QString &note) {
    return {u"R"_s, note};
}

constexpr auto insertionNote = "I"_L1;
const TransactionMark insertionMark{.number = -1};

// An empty text means that nothing has to be asked later. Otherwise the four parts are joined with
// tabs, so number 42 with 3 messages ends in 42, tab, 3; settlePacket() expects exactly four.
QString noteText(const TransactionMark &mark, int messages) {
    if (mark.number == 0)
        return {};
    if (mark.number == insertionMark.number)
        return insertionNote;
    return QStringList{mark.device, mark.writer, QString::number(mark.number), QString::number(messages)}
        .join(u'\t');
}

bool removeNewest(RecordFile &file, int messages) {
    // Messages and note change in one commit. With messages = 2 the last 6 records go, and the
    // emptied note keeps a later settle() from taking off 2 more.
    const bool done = file.begin() && file.removeLast(messages * messageRecords) &&
                      file.replace(notePlace, noteRecord({})) && file.commit();
    if (!done) {
        qWarning().noquote() << file.path() << file.error();
        file.rollBack();
    }
    return done;
}

// Has the row been inserted of which the last message tells? Nothing: the server can't be asked now.
std::optional<bool> isLastRowThere(const QString &packet) {
    if (edb().BolOnlyOffline()) // nobody can tell any more, as for transactions
        return true;
    constexpr int all = std::numeric_limits<int>::max();
    const auto part = VarnekCom::ReadPacketMessages(packet, all, all);
    // No value isn't the same as false: on false settlePacket() takes the message back, so
    // whatever keeps the question from being asked has to end without a value.
    if (!part || !edb().canWrite())
        return {};
    // Fields are separated by "~", three to a message, and the change is the third: with 2
    // messages the last change is at index 5.
    const Change change(part->messages.split(u'~').value(3 * part->count - 1));
    const QString table = sqlTable(change.table);
    odbc::Connection &connection = *edb().ConWrite();
    if (connection.columns(table).empty())
        return {};
    const QString key = modCommon::KeyCondition(connection, table, change.values);
    return edb().hasCommitted({.addedRow = table + u" WHERE "_s + key});
}

// False when it can't be told now, or not be put right.
bool settlePacket(const QString &packet, const QString &note) {
    const QStringList parts = note.split(u'\t');
    const bool isInsertion = note == insertionNote;
    // A note of any other form, the empty one included, is left as it is and doesn't hold up
    // settle().
    if (parts.size() != 4 && !isInsertion)
        return true;
    const std::optional<bool> committed =
        isInsertion ? isLastRowThere(packet)
                    : edb().hasCommitted({parts[0], parts[1], parts[2].toLongLong()});
    // Without an answer the result is false. A confirmed commit gives true and leaves messages and
    // note in place.
    if (!committed || *committed)
        return committed.has_value();
    const int messages = isInsertion ? 1 : parts[3].toInt();
    qWarning().noquote() << packet << "takes back" << messages << "messages of a transaction that failed";
    RecordFile file;
    return VarnecPDB::OpenPdbTable(file, packet, false, RecordFile::ReadWrite) &&
           removeNewest(file, messages);
}

// Folder and company that packets belong to.
QString currentOwner() {
    return VarnecPDB::PdbFolder() + u'|' + program().company.CurrentCompanyId;
}

void carryOut(const std::vector<std::function<void()>> &actions) {
    for (const auto &action : actions) {
        try {
            action();
        } catch (const std::exception &failure) {
            // What is committed counts as sent, and the other actions have their turn.
            qWarning().noquote() << "After a commit:" << failure.what();
        }
    }
}

} // namespace

Outbox &Outbox::instance() {
    static Outbox outbox;
    return outbox;
}

Outbox::Outbox() {
    // The callbacks hold this, which stays valid because instance() keeps the object in a static
    // variable.
    edb().setTransactionFollower({
        .connected =
            [this] {
                if (!m_isSettled && VarnekCom::link.packetsChanged)
                    VarnekCom::link.packetsChanged();
            },
        .beforeBegin = [this] { settle(); },
        .beforeCommit =
            [this](const TransactionMark &mark, QString &error) {
                // Set before store(), so that finish() knows that m_stored now belongs to this
                // transaction. The mark is kept because settle() needs it if the outcome stays
                // unknown.
                m_committing = true;
                m_mark = mark;
                if (!m_waiting.empty())
                    m_unfinished.emplace();
                return store(m_waiting, mark, error);
            },
        .committed = [this] { finish(true); },
        .rolledBack = [this] { finish(false); },
        .undecided = [this] { keepUndecided(); },
    });
}

bool Outbox::add(const std::vector<OutgoingMessage> &messages, QString &error) {
    if (!edb().inTransaction())
        return store(messages, {}, error);
    // takeBackLast() cuts this many from the end: with 5 waiting and 2 added, it goes from 7 back
    // to 5. That holds as long as it directly follows the add, in the same transaction.
    m_addedLast = messages.size();
    m_waiting.insert(m_waiting.end(), messages.begin(), messages.end());
    return true;
}

bool Outbox::addBefore(const TransactionMark &mark, const OutgoingMessage &message, QString &error) {
    return store({message}, mark, error);
}

bool Outbox::addBeforeInsertion(const OutgoingMessage &message, QString &error) {
    // The note for an insertion carries no count. settlePacket() assumes one message, which is
    // what addBefore() stores.
    return addBefore(insertionMark, message, error);
}

void Outbox::takeBackLast() {
    if (edb().inTransaction())
        m_waiting.resize(m_waiting.size() - m_addedLast);
    else
        takeBackStored();
}

void Outbox::finish(bool committed) {
    // A rollback before the commit began must leave m_stored alone: it may still list messages
    // that an earlier store() wrote outside of this transaction.
    if (m_committing && !committed)
        takeBackStored();
    m_committing = false;
    m_unfinished.reset();
    m_waiting.clear();
    // The list is emptied before the actions run, so one that calls afterCommit() adds to a new
    // list instead of changing the one being walked through. After a rollback the actions are
    // dropped here.
    const Actions actions = std::exchange(m_afterCommit, {});
    if (committed)
        carryOut(actions);
}

void Outbox::keepUndecided() {
    m_isSettled = false;
    // The order matters: finish(false) would drop the actions and take back what m_stored lists,
    // although the transaction may have been committed. Both are moved out of its reach first, and
    // the notes in the packets remain for settle().
    m_undecidedActions = std::exchange(m_afterCommit, {});
    m_stored.clear();
    closePackets();
    finish(false);
}

void Outbox::closePackets() {
    for (const Open &open : std::as_const(m_open))
        open.file->close();
    m_open.clear();
}

bool Outbox::settle() {
    const QString owner = currentOwner();
    if (m_isSettled && m_owner == owner)
        return true;
    // These actions waited for a transaction of the former folder or company, so they aren't run
    // under the new one.
    if (m_owner != owner)
        m_undecidedActions.clear();
    closePackets();
    m_owner = owner;
    m_isSettled = false;
    for (const QString &packet : VarnekCom::ListPackets()) {
        const auto header = VarnekCom::ReadPacketHeader(packet);
        // The first packet without an answer ends the round with m_isSettled still false, so the
        // next call goes through the list again. Packets whose messages were taken back have an
        // empty note by then and are passed over.
        if (header && !header->reserved.isEmpty() && !settlePacket(packet, header->reserved))
            return false;
    }
    if (!m_undecidedActions.empty()) {
        // Messages are settled by their notes, the actions by m_mark. Without an answer they stay
        // for the next call; if the transaction failed they are dropped.
        const std::optional<bool> committed = edb().hasCommitted(m_mark);
        if (!committed)
            return false;
        const Actions actions = std::exchange(m_undecidedActions, {});
        if (*committed)
            carryOut(actions);
    }
    m_isSettled = true;
    return true;
}

bool Outbox::store(const std::vector<OutgoingMessage> &messages, const TransactionMark &mark,
                   QString &error) {
    // The old list goes even when there is nothing to store, so the rollback of a transaction
    // without messages can't take back those of an earlier store.
    m_stored.clear();
    if (messages.empty())
        return true;
    const bool isPrepared = prepare(messages, error);
    // Has to come after prepare(), which yields the number of messages per packet, and before
    // write(), which stores note and messages together.
    note(mark);
    if (!isPrepared || !write(mark, error)) {
        takeBackStored();
        return false;
    }
    const bool anyNew = std::any_of(m_stored.begin(), m_stored.end(),
                                    [](const Addition &addition) { return addition.isNew; });
    if (anyNew && VarnekCom::link.packetsChanged)
        VarnekCom::link.packetsChanged();
    return true;
}

// Finds or makes a packet for each list of destinations and sorts the messages into them.
bool Outbox::prepare(const std::vector<OutgoingMessage> &messages, QString &error) {
    // Holds indices into m_stored rather than pointers, because push_back may move the elements.
    QHash<QString, size_t> places;
    for (const OutgoingMessage &message : messages) {
        auto place = places.constFind(message.destinations);
        if (place == places.cend()) {
            Open packet = findPacket(message.destinations);
            const bool isNew = !packet.file;
            if (isNew)
                packet = createPacket(message);
            if (!packet.file->isOpen()) {
                error = VarnekLan::GetMessageText(u"12"_s, VarnecPDB::PdbPath(packet.packet),
                                                  VarnekLan::TranslateText(u"open"_s)) +
                        u' ' + packet.file->error();
                return false;
            }
            m_stored.push_back({packet.packet, {.path = packet.file->path()}, packet.file, isNew});
            if (isNew) {
                // The order is fixed: the note must be the third record, as notePlace says, and
                // note() fills it in at index 2 of this list.
                m_stored.back().content.records = {{u"C"_s, program().company.CurrentCompanyId},
                                                   {u"T"_s, u"F"_s},
                                                   noteRecord({}),
                                                   {u"Fr"_s, program().device.CurrentDeviceId},
                                                   {u"To"_s, message.destinations}};
            }
            place = places.insert(message.destinations, m_stored.size() - 1);
        }
        auto &records = m_stored[*place].content.records;
        records.push_back({u"D"_s, distinctId(message)});
        records.push_back({u"S"_s, message.content});
        records.push_back({u"Q"_s, message.change});
    }
    return true;
}

void Outbox::note(const TransactionMark &mark) {
    for (Addition &addition : m_stored) {
        auto &records = addition.content.records;
        // A new packet with two messages has 11 records; less 5 for the header that leaves 6, so 2
        // messages.
        const int added = int(records.size()) - (addition.isNew ? headerRecords : 0);
        const QStringList note = noteRecord(noteText(mark, added / messageRecords));
        if (addition.isNew) {
            records[notePlace - 1] = note;
        } else {
            // The old note is replaced even when the new one is empty: it counts messages from the
            // end, and after this append other messages stand there.
            addition.content.place = notePlace;
            addition.content.values = note;
        }
    }
}

// Adds to one packet. Those that are not kept open are closed again, or nobody else could open them.
bool Outbox::writeAlone(Addition &addition, QString &error) {
    RecordFile &file = *addition.file;
    const RecordFile::Addition &content = addition.content;
    const bool isKeptOpen = file.isOpen();
    bool good = (isKeptOpen || file.open(content.path, RecordFile::ReadWrite)) &&
                (addition.isNew ? file.beginNew() : file.begin());
    // After one failure the remaining steps are skipped and the change is rolled back. Records and
    // note share the commit, so that a note always counts messages that are there.
    for (const QStringList &record : content.records)
        good = good && file.append(record);
    good = good && (content.place == 0 || file.replace(content.place, content.values));
    good = good && file.commit();
    if (!good) {
        error = file.error();
        file.rollBack();
    }
    if (!isKeptOpen)
        file.close();
    addition.isWritten = good;
    return good;
}

// With a mark, what a power cut leaves of a transaction is taken back at the next start: each packet can be
// written on its own, which is much faster.
bool Outbox::write(const TransactionMark &mark, QString &error) {
    if (m_stored.size() == 1 || mark.number != 0) {
        // Stops at the first failure; isWritten then tells takeBackStored() which existing packets
        // did get their messages.
        return std::all_of(m_stored.begin(), m_stored.end(),
                           [&](Addition &addition) { return writeAlone(addition, error); });
    }
    for (const Addition &addition : m_stored)
        addition.file->close();
    // Without a note nothing would tell after a power cut what to take back, so up to 11 packets
    // change together: 25 go as 11, 11 and 3. If a later group fails, the earlier ones are taken
    // back by isWritten.
    for (size_t first = 0; first < m_stored.size(); first += filesAtOnce) {
        const size_t end = std::min(first + filesAtOnce, m_stored.size());
        std::vector<RecordFile::Addition> additions;
        for (size_t index = first; index < end; ++index)
            additions.push_back(m_stored[index].content);
        if (!RecordFile::appendTogether(additions, &error))
            return false;
        for (size_t index = first; index < end; ++index)
            m_stored[index].isWritten = true;
    }
    return true;
}

void Outbox::takeBackStored() {
    for (const Addition &addition : std::exchange(m_stored, {})) {
        if (addition.isNew) {
            // A new packet holds nothing but messages of this store, so it is closed and deleted
            // as a whole.
            letGo(addition.packet);
            VarnecPDB::DeletePdbFile(addition.packet);
        } else if (addition.isWritten) {
            RecordFile &file = *addition.file;
            // The right side of &= is evaluated even when m_isSettled is already false, so the
            // removal is tried in either case; a && would skip it. A failure clears m_isSettled,
            // and settle() goes through the packets again.
            m_isSettled &= (file.isOpen() || file.open(addition.content.path, RecordFile::ReadWrite)) &&
                           removeNewest(file, int(addition.content.records.size()) / messageRecords);
        }
    }
}

// A packet that others had to open, if it still takes messages.
bool Outbox::reopen(const Open &packet) {
    const auto header = VarnekCom::ReadPacketHeader(packet.packet);
    return header && header->state != u'E' && !isUndecided(header->reserved) &&
           VarnecPDB::OpenPdbTable(*packet.file, packet.packet, false, RecordFile::ReadWrite) &&
           packet.file->claim();
}

Outbox::Open Outbox::findPacket(const QString &destinations) {
    const QString owner = currentOwner();
    // With 17 packets open all are closed, perhaps also some that prepare() has just put into
    // m_stored; writeAlone() opens those again by their path.
    if (m_owner != owner || m_open.size() > openPackets)
        closePackets();
    if (std::exchange(m_owner, owner) != owner)
        m_isSettled = false;
    const Open known = m_open.value(destinations);
    if (known.file && (known.file->isStillThere() || reopen(known)))
        return known;
    // Packets leave in the order of their names: only the last one may grow, or a message would overtake
    // those of a packet behind.
    QString packet;
    bool isClosed = false;
    for (const QString &candidate : VarnekCom::ListPackets()) {
        const auto header = VarnekCom::ReadPacketHeader(candidate);
        if (!header || header->destinations != destinations)
            continue;
        // There is no break: the last match wins, with its own isClosed. If that one is closed, an
        // earlier open packet isn't used, and prepare() makes a new one.
        packet = candidate;
        isClosed = header->state == u'E' || isUndecided(header->reserved);
    }
    auto file = std::make_shared<RecordFile>();
    if (!packet.isEmpty() && !isClosed &&
        VarnecPDB::OpenPdbTable(*file, packet, false, RecordFile::ReadWrite) && file->claim()) {
        m_open.insert(destinations, {packet, file});
        return {packet, file};
    }
    return {};
}

// Each name sorts behind those of all packets that wait, also after the clock was set back.
Outbox::Open Outbox::createPacket(const OutgoingMessage &first) {
    using VarnekUtiCommon::stampLength;
    const bool isStamp = first.id.size() == stampLength &&
                         std::all_of(first.id.begin(), first.id.end(), [](QChar c) { return c.isDigit(); });
    QString stamp = isStamp ? first.id : VarnekUtiCommon::GetNowStamp();
    const QStringList waiting = VarnekCom::ListPackets();
    const QString last = waiting.isEmpty() ? QString() : waiting.last().mid(1, stampLength);
    // Stamps of one length sort as text like times. If the last packet has 10:00:09 and the
    // message 10:00:05, the new name gets 10:00:10. Equal stamps move on too, or the letters
    // behind them would decide the order.
    if (last >= stamp)
        stamp = VarnekUtiCommon::DateToStamp(VarnekUtiCommon::StampToDate(last).addSecs(1));
    const QString packet = u'A' + stamp + VarnekUtiCommon::NextLetterCode();
    auto file = std::make_shared<RecordFile>();
    if (VarnecPDB::CreatePdbTable(*file, packet, u"Id String, Content String"_s) && file->claim())
        m_open.insert(first.destinations, {packet, file});
    return {packet, file};
}

// The central station takes what looks alike for a repetition. Who sets a value to a, b and a again within
// one second means it, and so does who switches a machine.
QString Outbox::distinctId(const OutgoingMessage &message) {
    constexpr qsizetype mostRemembered = 10'000;
    if (message.change.isEmpty() && !message.content.startsWith("[OS]"_L1))
        return message.id;
    if (m_sent.size() > mostRemembered)
        m_sent.clear();
    // The same message sent three times at 12:00:05 gets 12:00:05, 12:00:06 and 12:00:07. An id
    // that isn't as long as a stamp can't be moved on and is returned as it is, which also ends
    // the loop.
    for (QString id = message.id;;
         id = VarnekUtiCommon::DateToStamp(VarnekUtiCommon::StampToDate(id).addSecs(1))) {
        const size_t mark = qHashMulti(0, id, message.destinations, message.content, message.change);
        if (m_sent.contains(mark) && id.size() == VarnekUtiCommon::stampLength)
            continue;
        m_sent.insert(mark);
        return id;
    }
}

void Outbox::letGo(const QString &packet) {
    // The entry stays in m_open, so findPacket() can reopen the same packet later if it still
    // takes messages.
    for (const Open &open : std::as_const(m_open)) {
        if (open.packet == packet)
            open.file->close();
    }
}
