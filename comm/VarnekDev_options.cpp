/*
 * Splits the payload at "~" and stores the fields only when their number equals sentOptions.
 */
#include "comm/VarnekDev.h"

#include "core/localstore/modDatabases.h"
#include "core/system/options.h"

void VarnekDev::StoreDeviceOptions(const QString &payload) {
    const QStringList fields = payload.split(u'~');
    if (fields.size() == sentOptions)
        modDatabases::StoreSentOptions(fields);
}
