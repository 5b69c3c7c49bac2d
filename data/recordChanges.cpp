#include "data/recordChanges.h"

#include "core/db/runInTransaction.h"
#include "core/lang/VarnekLan.h"

using namespace Qt::StringLiterals;

void record::tellRefused(const QString &what) {
    if (!edb().inTransaction())
        VarnekLan::ShowMessage(u"3"_s, VarnekLan::TranslateText(u"Update"_s), what);
}

bool record::sendCreation(const QString &subject, const ChangeRecord &insertion, const EdbQuery &existing,
                          const QString &name, QString *error) {
    return runInTransaction(
        [&] {
            // The server itself tells it while the row is written; nobody can come in between.
            const bool isOffline = edb().BolOnlyOffline();
            const bool isThere = isOffline && EdbRows(existing);
            const bool isSent = !isThere && VarnekCom::SendChange(subject, insertion, error);
            if (!isThere && !(isSent && !isOffline && edb().writeError().duplicateKey()))
                return isSent;
            if (error)
                *error = VarnekLan::GetMessageText(u"REPE"_s, name);
            return false;
        },
        error);
}
