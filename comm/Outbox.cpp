#include "comm/Outbox.h"

#include "comm/VarnekCom.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/db/EDB.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"

using namespace Qt::StringLiterals;

namespace {

constexpr size_t filesAtOnce = 11; // as many as one change can span
constexpr qsizetype openPackets = 16;

} // namespace

Outbox &Outbox::instance() {
    static Outbox outbox;
    return outbox;
}

Outbox::Outbox() {
    edb().setTransactionFollower({
        .beforeCommit =
            [this](QString &error) {
                m_committing = true;
                if (!m_waiting.empty())
                    m_unfinished.emplace();
                return store(m_waiting, error);
            },
        .committed = [this] { finish(true); },
        .rolledBack = [this] { finish(false); },
    });
}

bool Outbox::add(const std::vector<OutgoingMessage> &messages, QString &error) {
    if (!edb().inTransaction())
        return store(messages, error);
    m_addedLast = messages.size();
    m_waiting.insert(m_waiting.end(), messages.begin(), messages.end());
    return true;
}

void Outbox::takeBackLast() {
    if (edb().inTransaction())
        m_waiting.resize(m_waiting.size() - m_addedLast);
    else
        takeBackStored();
}

void Outbox::finish(bool committed) {
    if (m_committing && !committed)
        takeBackStored();
    m_committing = false;
    m_unfinished.reset();
    m_waiting.clear();
    const auto actions = std::exchange(m_afterCommit, {});
    for (const auto &action : actions) {
        try {
            if (committed)
                action();
        } catch (const std::exception &failure) {
            // What is committed counts as sent, and the other actions have their turn.
            qWarning().noquote() << "After a commit:" << failure.what();
        }
    }
}

bool Outbox::store(const std::vector<OutgoingMessage> &messages, QString &error) {
    m_stored.clear();
    if (messages.empty())
        return true;
    if (!prepare(messages, error) || !write(error)) {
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
            m_stored.push_back({packet.packet, {packet.file->path(), {}}, packet.file, isNew});
            if (isNew) {
                m_stored.back().content.records = {{u"C"_s, program().company.CurrentCompanyId},
                                                   {u"T"_s, u"F"_s},
                                                   {u"R"_s, QString()},
                                                   {u"Fr"_s, program().device.CurrentDeviceId},
                                                   {u"To"_s, message.destinations}};
            }
            place = places.insert(message.destinations, m_stored.size() - 1);
        }
        auto &records = m_stored[*place].content.records;
        records.push_back({u"D"_s, message.id});
        records.push_back({u"S"_s, message.content});
        records.push_back({u"Q"_s, message.change});
    }
    return true;
}

bool Outbox::write(QString &error) {
    if (m_stored.size() == 1) {
        RecordFile &file = *m_stored.front().file;
        bool good = file.begin();
        for (const QStringList &record : m_stored.front().content.records)
            good = good && file.append(record);
        good = good && file.commit();
        if (!good) {
            error = file.error();
            file.rollBack();
        }
        m_stored.front().isWritten = good;
        return good;
    }
    for (const Addition &addition : m_stored)
        addition.file->close();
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
            letGo(addition.packet);
            VarnecPDB::DeletePdbFile(addition.packet);
        } else if (addition.isWritten) {
            RecordFile &file = *addition.file;
            if ((!file.isOpen() && !file.open(addition.content.path, RecordFile::ReadWrite)) ||
                !file.removeLast(int(addition.content.records.size())))
                qWarning().noquote() << addition.content.path << file.error();
        }
    }
}

// A packet that others had to open, if it still takes messages.
bool Outbox::reopen(const Open &packet) {
    const auto header = VarnekCom::ReadPacketHeader(packet.packet);
    return header && header->state != u'E' &&
           VarnecPDB::OpenPdbTable(*packet.file, packet.packet, false, RecordFile::ReadWrite) &&
           packet.file->claim();
}

Outbox::Open Outbox::findPacket(const QString &destinations) {
    const QString owner = VarnecPDB::PdbFolder() + u'|' + program().company.CurrentCompanyId;
    if (m_owner != owner || m_open.size() > openPackets) {
        for (const Open &open : std::as_const(m_open))
            open.file->close();
        m_open.clear();
        m_owner = owner;
    }
    const Open known = m_open.value(destinations);
    if (known.file && (known.file->isStillThere() || reopen(known)))
        return known;
    // Packets leave in the order of their names: only the last one may grow, or a message would overtake
    // those of a packet behind.
    QString packet;
    bool isBeingSent = false;
    for (const QString &candidate : VarnekCom::ListPackets()) {
        const auto header = VarnekCom::ReadPacketHeader(candidate);
        if (!header || header->destinations != destinations)
            continue;
        packet = candidate;
        isBeingSent = header->state == u'E';
    }
    auto file = std::make_shared<RecordFile>();
    if (!packet.isEmpty() && !isBeingSent &&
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
    if (last >= stamp)
        stamp = VarnekUtiCommon::DateToStamp(VarnekUtiCommon::StampToDate(last).addSecs(1));
    const QString packet = u'A' + stamp + VarnekUtiCommon::NextLetterCode();
    auto file = std::make_shared<RecordFile>();
    if (VarnecPDB::CreatePdbTable(*file, packet, u"Id String, Content String"_s) && file->claim())
        m_open.insert(first.destinations, {packet, file});
    return {packet, file};
}

void Outbox::letGo(const QString &packet) {
    for (const Open &open : std::as_const(m_open)) {
        if (open.packet == packet)
            open.file->close();
    }
}
