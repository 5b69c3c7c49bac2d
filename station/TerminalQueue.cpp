#include "station/TerminalQueue.h"

#include "core/common/VarnekUtiCommon.h"
#include "station/database.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int frameHead = 40; // kind, count and destination of a data frame
constexpr int rowsAtOnce = 100;
// A terminal takes no longer frame, and everything behind such a message would wait for ever.
constexpr qsizetype longestMessage = 8000;

struct Delivered {
    QString stamp;
    QString change;
};
// By terminal, in the order of delivery.
QHash<QString, QList<Delivered>> &delivered() {
    static QHash<QString, QList<Delivered>> changes;
    return changes;
}

} // namespace

void TerminalQueue::add(const QStringList &terminals, const QList<VarnekCom::Message> &messages) {
    constexpr qsizetype atOnce = 200;
    if (terminals.isEmpty())
        return;
    QStringList rows;
    QVariantList values;
    const auto store = [&] {
        if (!rows.isEmpty())
            database::execute(u"INSERT INTO z9sybu (`To`,Id_Msg,Content,DbOper) VALUES "_s + rows.join(u','),
                              std::exchange(values, {}));
        rows.clear();
    };
    for (const VarnekCom::Message &message : messages) {
        if (message.content.size() + message.change.size() > longestMessage) {
            qWarning().noquote() << "Too long for a terminal:" << message.change.section(u'\t', 0, 1);
            continue;
        }
        for (const QString &terminal : terminals) {
            rows << u"(?,?,?,?)"_s;
            values << terminal << message.id << message.content << message.change;
            if (rows.size() == atOnce)
                store();
        }
    }
    store();
}

QSet<QString> TerminalQueue::terminalsWithMessages() {
    const auto rows = edb().query(u"SELECT DISTINCT `To` FROM z9sybu"_s);
    const QStringList terminals = rows ? rows->texts(0) : QStringList();
    return {terminals.begin(), terminals.end()};
}

bool TerminalQueue::hasMessages(const QString &terminal) {
    const auto any = edb().query(u"SELECT 1 FROM z9sybu WHERE `To`=? LIMIT 1"_s, {terminal});
    return any && any->rowCount() > 0;
}

QStringList TerminalQueue::changesSince(const QString &terminal, const QString &table, const QString &stamp) {
    const QString begin = table + u'\t';
    QStringList changes;
    for (const Delivered &one : delivered().value(terminal)) {
        if (one.stamp >= stamp && one.change.startsWith(begin))
            changes << one.change;
    }
    return changes +
           database::query(u"SELECT DbOper FROM z9sybu WHERE `To`=? AND LEFT(DbOper,?)=? ORDER BY Id"_s,
                           {terminal, begin.size(), begin})
               ->texts(0);
}

// Copies of tables that miss a change stay wrong.
bool TerminalQueue::mustArrive(const QString &terminal) {
    const auto row = edb().query(u"SELECT 1 FROM z9devi WHERE Id=? AND KI<>0"_s, {terminal});
    return !row || row->rowCount() > 0;
}

int TerminalQueue::messageCount(const QString &) {
    const auto count = edb().query(u"SELECT COUNT(*) FROM z9sybu WHERE `To`=?"_s, {m_terminal});
    return count ? count->text(0, 0).toInt() : -1;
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
    for (int row = 0; row < rows->rowCount(); ++row) {
        const QString message =
            rows->text(row, 1) + u'~' + rows->text(row, 2) + u'~' + rows->text(row, 3) + u'~';
        if (part.count > 0 && frameHead + part.messages.size() + message.size() > frameSize)
            break;
        part.messages += message;
        ++part.count;
        m_lastRead << rows->text(row, 0);
        m_lastChanges << rows->text(row, 3);
    }
    return part;
}

int TerminalQueue::removeSent(const QString &packet, int) {
    if (edb().execute(u"DELETE FROM z9sybu WHERE Id IN ("_s + sqlTextList(m_lastRead) + u')') < 0)
        return -1;
    const QString now = VarnekUtiCommon::GetNowStamp(), oldest = VarnekUtiCommon::StampAfter(now, -3600);
    QList<Delivered> &known = delivered()[m_terminal];
    known.erase(known.begin(),
                std::ranges::find_if(known, [&](const Delivered &one) { return one.stamp >= oldest; }));
    for (const QString &change : std::as_const(m_lastChanges))
        known.append({now, change});
    const auto left = edb().query(u"SELECT 1 FROM z9sybu WHERE `To`=? LIMIT 1"_s, {packet});
    return left ? left->rowCount() : -1;
}
