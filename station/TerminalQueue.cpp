/*
 * Keeps the messages of each terminal in a database table and hands them out frame by frame. add()
 * stores one row for each pair of terminal and message; read() fills a frame from the oldest rows
 * but deletes nothing, and removeSent() then takes away what the last read() had put in. A row
 * whose content begins with tableMark stands for a whole table and is unfolded in portions through
 * m_table, while the row itself stays until the last portion is gone. What was delivered is
 * remembered for an hour in a list that all queues of the process share, so that later questions
 * about a terminal's knowledge can be answered.
 */
#include "station/TerminalQueue.h"

#include "core/common/Change.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "station/database.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int frameHead = 40; // kind, count and destination of a data frame
// Limits the query of read() even when the caller would take more, so a long queue is never loaded
// whole.
constexpr int rowsAtOnce = 100;

struct Delivered {
    QString stamp;
    QString change;
};

// The bar belongs to the mark: the rows of a table are sent with a bare "[SM]" as content, and a
// stored message of that kind must not be taken for a whole table.
constexpr auto tableMark = "[SM]|"_L1;
// From "[SM]|a|b|250" this takes a and b as the limits of the rows. The 250 is only read by the
// SQL of messageCount().
TableRows rowsOf(const QString &content, const QString &change) {
    return {Change(change).table, content.section(u'|', 1, 1), content.section(u'|', 2, 2)};
}

// By terminal, in the order of delivery.
QHash<QString, QList<Delivered>> &delivered() {
    // Lives as long as the process: after a restart nothing counts as delivered, and only what
    // still waits is known.
    static QHash<QString, QList<Delivered>> changes;
    return changes;
}

QStringList overtaken;

} // namespace

void TerminalQueue::add(const QStringList &terminals, const QList<VarnekCom::Message> &messages) {
    // With four values to a row, a statement carries at most 800 parameters.
    constexpr qsizetype atOnce = 200;
    if (terminals.isEmpty())
        return;
    QStringList rows;
    QVariantList values;
    const auto store = [&] {
        // The last call may find nothing left, as after exactly 200 rows, and an INSERT without
        // values would be an SQL error. The exchange empties the values together with the rows,
        // since the two must stay in step.
        if (!rows.isEmpty())
            database::execute(u"INSERT INTO z9sybu (`To`,Id_Msg,Content,DbOper) VALUES "_s + rows.join(u','),
                              std::exchange(values, {}));
        rows.clear();
    };
    for (const VarnekCom::Message &message : messages) {
        if (TableRows::isTooLong(message.content + message.change))
            continue;
        for (const QString &terminal : terminals) {
            rows << u"(?,?,?,?)"_s;
            // The sender gets its own change back marked as own, which keeps it out of
            // changesSince() and out of what read() notes as delivered. Content that begins with a
            // bracket stays as it is, even for the sender.
            const bool isOwn = terminal == message.sender && !message.content.startsWith(u'[');
            values << terminal << message.id << (isOwn ? QString(own) : message.content) << message.change;
            if (rows.size() == atOnce)
                store();
        }
    }
    store();
}

QString TerminalQueue::wholeTable(const QString &from, const QString &to, int changes) {
    return tableMark + from + u'|' + to + u'|' + QString::number(changes);
}

QStringList TerminalQueue::idsToCome(const QString &terminal, const QString &table) {
    // The tab ends the table name, so a table "Ab" doesn't also catch the changes of "Abc". LEFT()
    // compares literally, where LIKE would take an underscore in a name for any letter.
    const QString begin = table + u'\t';
    const auto waiting = database::query(
        u"SELECT Content,DbOper FROM z9sybu WHERE `To`=? AND LEFT(Content,?)=? AND LEFT(DbOper,?)=?"_s,
        {terminal, tableMark.size(), QString(tableMark), begin.size(), begin});
    QStringList ids;
    for (int row = 0; row < waiting->rowCount(); ++row)
        ids << rowsOf(waiting->text(row, 0), waiting->text(row, 1)).ids();
    return ids;
}

QSet<QString> TerminalQueue::terminalsWithMessages() {
    const auto rows = edb().query(u"SELECT DISTINCT `To` FROM z9sybu"_s);
    const QStringList terminals = rows ? rows->texts(0) : QStringList();
    return {terminals.begin(), terminals.end()};
}

QStringList TerminalQueue::takeOvertaken() {
    return std::exchange(overtaken, {});
}

bool TerminalQueue::hasMessages(const QString &terminal) {
    const auto any = edb().query(u"SELECT 1 FROM z9sybu WHERE `To`=? LIMIT 1"_s, {terminal});
    return any && any->rowCount() > 0;
}

QStringList TerminalQueue::deliveredSince(const QString &terminal, const QString &table,
                                          const QString &stamp) {
    const QString begin = table + u'\t';
    QStringList changes;
    // Stamps are compared as text, and one equal to the given stamp is included.
    for (const Delivered &one : delivered().value(terminal)) {
        if (one.stamp >= stamp && one.change.startsWith(begin))
            changes << one.change;
    }
    return changes;
}

QStringList TerminalQueue::changesSince(const QString &terminal, const QString &table, const QString &stamp) {
    const QString begin = table + u'\t';
    // Delivered changes come first and the waiting ones follow by Id, so the list keeps the order
    // in which the terminal gets them.
    return deliveredSince(terminal, table, stamp) +
           database::query(
               u"SELECT DbOper FROM z9sybu WHERE `To`=? AND LEFT(DbOper,?)=? AND Content<>? ORDER BY Id"_s,
               {terminal, begin.size(), begin, QString(own)})
               ->texts(0);
}

QStringList TerminalQueue::insertedSince(const QString &terminal, const QString &table,
                                         const QString &stamp) {
    QStringList ids;
    for (const QString &text : changesSince(terminal, table, stamp)) {
        const Change change(text);
        // Rows that came with a whole table don't count here, because removeSent() has noted them
        // as updates. Nor do rows that the terminal made itself.
        if (change.isInsertion() && database::makerOf(change.id()) != terminal)
            ids << change.id();
    }
    return ids;
}

// Copies of tables that miss a change stay wrong.
bool TerminalQueue::mustArrive(const QString &terminal) {
    const auto row = edb().query(u"SELECT 1 FROM z9devi WHERE Id=? AND KI<>0"_s, {terminal});
    // A failed query counts as yes: in doubt the change has to arrive.
    return !row || row->rowCount() > 0;
}

// An ordinary row counts as one and a table row as the number behind its last bar: two messages
// and "[SM]|a|b|250" make 252. COALESCE turns the NULL sum of an empty queue into 0, and -1 tells
// of a failed query.
int TerminalQueue::messageCount(const QString &) {
    constexpr int most = 999'999; // that a frame can announce
    const auto count = edb().query(
        u"SELECT CAST(LEAST(?,COALESCE(SUM(IF(LEFT(Content,?)=?,SUBSTRING_INDEX(Content,'|',-1),1)),0)) AS SIGNED) FROM z9sybu WHERE `To`=?"_s,
        {most, tableMark.size(), QString(tableMark), m_terminal});
    return count ? count->text(0, 0).toInt() : -1;
}

// The first row: does it stand for a table?
void TerminalQueue::follow(const QString &row, const QString &content, const QString &change) {
    if (!content.startsWith(tableMark))
        m_table.reset();
    else if (!m_table || m_table->row != row)
        m_table = {row, rowsOf(content, change), {change}};
}

std::optional<VarnekCom::PacketPart> TerminalQueue::read(const QString &, int atMost, int frameSize) {
    const auto rows =
        edb().query(u"SELECT Id,Id_Msg,Content,DbOper FROM z9sybu WHERE `To`=? ORDER BY Id LIMIT "_s +
                        QString::number(std::min(atMost, rowsAtOnce)),
                    {m_terminal});
    if (!rows)
        return {};
    VarnekCom::PacketPart part{m_terminal, {}, 0};
    m_lastRead.clear();
    m_lastChanges.clear();
    const auto add = [&](const QString &stamp, const QString &content, const QString &change) {
        const QString message = stamp + u'~' + content + u'~' + change + u'~';
        // The first message goes in whatever its size, or one longer than a frame would block the
        // queue for good. With a frame size of 1000 and 900 letters already in, one of 61 letters
        // has to wait: 40 + 900 + 61 = 1001.
        if (part.count == atMost ||
            (part.count > 0 && frameHead + part.messages.size() + message.size() > frameSize))
            return false;
        part.messages += message;
        ++part.count;
        if (content != own)
            m_lastChanges << change;
        return true;
    };
    if (rows->rowCount() == 0)
        m_table.reset();
    else
        follow(rows->text(0, 0), rows->text(0, 2), rows->text(0, 3));
    // The changes stay in m_table here. removeSent() drops as many from the front as m_lastChanges
    // holds, so a frame that got lost is built again from the same place.
    for (qsizetype next = 0; m_table && next < m_table->changes.size(); ++next) {
        if (!add(rows->text(0, 1), u"[SM]"_s, m_table->changes[next]))
            break;
    }
    // Ordinary rows go out up to the next table row, which has to become the first of the queue
    // before its turn comes. That keeps the order of changes.
    for (int row = 0; !m_table && row < rows->rowCount(); ++row) {
        const QString content = rows->text(row, 2);
        if (content.startsWith(tableMark) || !add(rows->text(row, 1), content, rows->text(row, 3)))
            break;
        m_lastRead << rows->text(row, 0);
    }
    return part;
}

// Needs m_table. Before the first portion the waiting changes are dealt with; later portions only
// go on. No changes afterwards means that the table is complete.
void TerminalQueue::readPortion() {
    m_table->changes = m_table->rows.next(m_table->rows.hasBegun() ? QStringList() : meetWaiting());
}

// Changes that were made before the table is read, and come behind it. Those of configuration are done with
// it: once more they could hit a row that has got a former id since. Those of records may be about one that
// has left the period and needs its row for them: gives their ids.
QStringList TerminalQueue::meetWaiting() {
    // The first portion is read when the table's own change has just been sent, so m_lastChanges
    // begins with it and names the table.
    const QString table = Change(m_lastChanges.first()).table, begin = table + u'\t';
    const auto waiting = database::query(u"SELECT Id,DbOper FROM z9sybu WHERE `To`=? AND Id>? AND "
                                         "LEFT(DbOper,?)=? AND LEFT(Content,4)<>'[SM]'"_s,
                                         {m_terminal, m_table->row, begin.size(), begin});
    if (waiting->rowCount() > 0 && modCommon::IsLocalCopyTable(table)) {
        // Only the change is emptied. The message stays in the queue and still reaches the
        // terminal.
        database::execute(
            u"UPDATE z9sybu SET DbOper='' WHERE Id IN (%1)"_s.arg(sqlTextList(waiting->texts(0))));
        return {};
    }
    QStringList ids;
    for (const QString &change : waiting->texts(1))
        ids << Change(change).id();
    ids.removeAll(QString());
    return ids;
}

// Must follow the read() whose frame the terminal has taken, since it works on m_lastRead and
// m_lastChanges. Gives 1 while something still waits, 0 when nothing does, and -1 on failure.
int TerminalQueue::removeSent(const QString &packet, int) {
    if (m_table) {
        m_table->changes.remove(0, m_lastChanges.size());
        if (m_table->changes.isEmpty() && !database::guarded([this] { readPortion(); })) {
            m_table.reset(); // it begins anew
            return -1;
        }
        // Still empty after the attempt to read on: the table is done, and only now may its row be
        // deleted. If the handover is lost earlier, the row is still there and the table starts
        // from its beginning.
        if (m_table->changes.isEmpty()) {
            m_lastRead << m_table->row;
            m_table.reset();
            if (m_lastChanges.value(0).startsWith("Macs\t"_L1))
                overtaken << m_terminal;
        }
        // There may be very many: which rows is enough to know. The terminal may have had them before.
        for (QString &text : m_lastChanges) {
            if (const Change row(text); row.isInsertion())
                text = ChangeRecord::update(row.table).where(u"Id"_s, row.id()).text();
        }
    }
    // In the middle of a table there is no row to delete, and an empty IN () would be an SQL
    // error.
    if (!m_lastRead.isEmpty() &&
        edb().execute(u"DELETE FROM z9sybu WHERE Id IN ("_s + sqlTextList(m_lastRead) + u')') < 0)
        return -1;
    const QString now = VarnekUtiCommon::GetNowStamp(), oldest = VarnekUtiCommon::StampAfter(now, -3600);
    QList<Delivered> &known = delivered()[m_terminal];
    // The list is in order of time, so everything before the first entry young enough can go at
    // once.
    known.erase(known.begin(),
                std::ranges::find_if(known, [&](const Delivered &one) { return one.stamp >= oldest; }));
    for (const QString &change : std::as_const(m_lastChanges))
        known.append({now, change});
    const auto left = edb().query(u"SELECT 1 FROM z9sybu WHERE `To`=? LIMIT 1"_s, {packet});
    return left ? left->rowCount() : -1;
}
