/*
 * Passes changes of records to VarnekCom and words what the user reads when one is refused. A
 * creation, and an update too long for one message, go through runInTransaction, so that their
 * steps count as one success or failure. These functions show nothing themselves: they return
 * false and hand the reason back through the error parameter.
 */
#include "data/recordChanges.h"

#include "comm/longestText.h"
#include "core/lang/VarnekLan.h"

using namespace Qt::StringLiterals;

// The code is looked up in upper case, so "prod" and "PROD" both give the translation of
// cmdProducts.
QString record::inWords(const QString &table) {
    static const QHash<QString, QString> keys{
        {u"CTRL"_s, u"Control"_s},      {u"MACH"_s, u"Processes"_s},        {u"MTP1"_s, u"TimeUsage"_s},
        {u"MTP2"_s, u"MEPRelations"_s}, {u"PROD"_s, u"cmdProducts"_s},      {u"PROF"_s, u"Fields"_s},
        {u"PRPR"_s, u"TheRelations"_s}, {u"REGI"_s, u"cmdRegistry"_s},      {u"ROST"_s, u"TheRoutes"_s},
        {u"ROUS"_s, u"TheRoutes"_s},    {u"SCST"_s, u"ScheduleStatuses"_s}, {u"SPCA"_s, u"SPCDatas"_s},
        {u"SPCD"_s, u"SPCDatas"_s},     {u"TIUS"_s, u"TimeUsage"_s},        {u"TSIO"_s, u"TheIO"_s}};
    const QString words = VarnekLan::TranslateText(keys.value(table.toUpper()));
    return words.isEmpty() ? table : words;
}

void record::tellRefused(const QString &what, const QString &reason) {
    if (edb().inTransaction())
        return;
    const QString name = inWords(what);
    if (reason.isEmpty())
        VarnekLan::ShowMessage(u"3"_s, VarnekLan::TranslateText(u"Update"_s), name);
    else
        VarnekLan::ShowMessage(u"3"_s, name.left(1).toUpper() + name.mid(1), reason);
}

bool record::sendCreation(const QString &subject, const ChangeRecord &insertion, const EdbQuery &existing,
                          const QString &name, QString *error) {
    return runInTransaction(
        [&] {
            // The server itself tells it while the row is written; nobody can come in between.
            const bool isOffline = edb().BolOnlyOffline();
            // The local rows are asked only offline, where no server can report a duplicate.
            const bool isThere = isOffline && EdbRows(existing);
            const bool isSent = !isThere && VarnekCom::SendChange(subject, insertion, error);
            // Online, a true isSent isn't proof of a new row, as a repeated insertion counts as
            // done; only writeError tells that the key was taken.
            if (!isThere && !(isSent && !isOffline && edb().writeError().duplicateKey()))
                return isSent;
            if (error)
                *error = VarnekLan::GetMessageText(u"REPE"_s, name);
            return false;
        },
        error);
}

bool record::isTooLong(const ChangeRecord &change) {
    return change.text().size() > longestText;
}

bool record::sendUpdate(const QString &table, const QString &id, ChangeRecord assignments, QString *error) {
    // The condition comes before the measuring, because its length counts too.
    assignments.where(u"Id"_s, id);
    const auto send = [&](const ChangeRecord &change) {
        return VarnekCom::SendChange(subject("Upd", table, id), change, error);
    };
    if (!isTooLong(assignments))
        return send(assignments);
    const QList<ChangeRecord> parts = assignments.parts(longestText);
    // The first part that fails ends the sending, and the whole update counts as failed.
    return runInTransaction([&] { return std::all_of(parts.begin(), parts.end(), send); }, error);
}
