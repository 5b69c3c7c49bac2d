/*
 * Sends the deletion of records as changes, one for each id in a comma-separated list. For the
 * table CAut an update with author and device goes ahead of each deletion.
 */
#include "comm/VarnecPDB_sending.h"

#include "comm/VarnekCom.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/db/EDB.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"

using namespace Qt::StringLiterals;

namespace VarnecPDB {
namespace {

// The audit table copies each written row: it learns who deletes from this last update.
ChangeRecord signature(const QString &table, const QString &key, const QString &id) {
    return ChangeRecord::update(table)
        .setKey(u"Id_Author"_s, program().person.Id)
        .setKey(u"Id_Device"_s, program().device.CurrentDeviceId)
        .set(u"LastUpdate"_s, VarnekUtiCommon::GetNowStamp())
        .set(u"Operation"_s, u"D"_s)
        .where(key, id);
}

} // namespace

bool QueueRecordChanges(const QString &ids, const QString &table, const QString &name,
                        const QString &keyField) {
    const QString key = keyField.isEmpty() ? u"Id"_s : keyField;
    bool all = true;
    for (const QString &id : ids.split(u',', Qt::SkipEmptyParts)) {
        const bool audited = table == u"CAut";
        // The order and the && matter: if the update can't be sent, the deletion isn't tried, so
        // the audit doesn't miss who deleted.
        const bool sent =
            (!audited || VarnekCom::SendChange(u"Upd "_s + name + u' ' + id, signature(table, key, id))) &&
            VarnekCom::SendChange(u"Del "_s + name + u' ' + id, ChangeRecord::remove(table).where(key, id));
        if (!sent && !edb().inTransaction())
            VarnekLan::ShowMessage(u"3"_s, VarnekLan::TranslateText(u"Update"_s), name);
        // A failure doesn't end the loop: with "4,,7" both 4 and 7 are tried, and the result is
        // false if either failed.
        all &= sent;
    }
    return all;
}

} // namespace VarnecPDB
