/*
 * Answers questions about issue codes from two tables that are kept in memory after the first
 * reading. The codes of a machine are found through the second table, whose rows pair a code with
 * a list of machines, and then picked out of the full outline. Type, text and colour role follow
 * from the code's record.
 */
#include "data/consumption/ConsIssueCode.h"

#include "core/common/modCommon.h"
#include "core/common/unjustified.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"

using namespace Qt::StringLiterals;

namespace {

// As long as the tables stay as they are; an empty answer is asked for again.
template <typename Record>
QList<Record> kept() {
    // Being static in a template, this is a separate store for each record type.
    static VarnecPDB::Kept<QList<Record>> known(QStringList{QLatin1StringView(Record::table)});
    const auto records = known.now();
    // Written through the pointer into the store, so the next call finds the records there.
    if (records->isEmpty())
        *records = record::load<Record>({.table = QLatin1StringView(Record::table)});
    return *records;
}

} // namespace

namespace ModConsData {

QList<ConsIssueCodeRow> ConsIssueCodes() {
    return kept<ConsIssueCodeRow>();
}

QList<ConsIssueCodeRow> ConsIssueCodesOf(const QString &machine) {
    QSet<QString> ids; // in capitals
    for (const IssueProcessRow &code : kept<IssueProcessRow>()) {
        if (code.Id_Process.split(u',').contains(machine, Qt::CaseInsensitive))
            ids.insert(code.Id.toUpper());
    }
    QList<ConsIssueCodeRow> codes = ConsIssueCodes();
    // Filtering the whole outline, instead of collecting by id, keeps its order.
    codes.removeIf([&](const ConsIssueCodeRow &code) { return !ids.contains(code.Id.toUpper()); });
    return codes;
}

ConsIssueCodeRow GetConsIssueCode(const QString &id) {
    for (const ConsIssueCodeRow &code : ConsIssueCodes()) {
        if (code.Id.compare(id, Qt::CaseInsensitive) == 0)
            return code;
    }
    return {};
}

quint8 GetConsIssueType(const QString &id) {
    if (id == u"0")
        return ConsIssueCodeRow::Normal;
    // A missing code must be told by its empty Id, because the iType of an empty record is Normal.
    const ConsIssueCodeRow code = id == unjustified ? ConsIssueCodeRow() : GetConsIssueCode(id);
    return code.Id.isEmpty() ? quint8(ConsIssueCodeRow::NoType) : code.iType;
}

QString GetConsIssueTypeText(int type) {
    // Indexed by the type, so the order has to match Normal, Issue, Title; NoType, 255, falls
    // outside and gives an empty text.
    constexpr std::array keys{u"CoMiiTYPE_NORMAL", u"CoMiiTYPE_ISSUE", u"CoMiiTYPE_TITL"};
    return type >= 0 && type < int(keys.size())
               ? VarnekLan::TranslateText(QString::fromUtf16(keys[size_t(type)]))
               : QString();
}

int ConsIssueColorRole(quint8 type) {
    return type == ConsIssueCodeRow::Normal  ? modCommon::GREEN
           : type == ConsIssueCodeRow::Issue ? modCommon::RED
                                             : modCommon::BUTTON;
}

} // namespace ModConsData
