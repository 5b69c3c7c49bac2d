// Which lots an order goes on with after a pause: other orders may have emptied a container and opened the
// next one.
#pragma once
#include "data/record/modIO.h"

#include <QHash>

namespace modIO {

// An order goes on with the lots of its last pieces and of what they were made of. Whoever starts it again is
// asked for those that nobody has planned, and for a new one that the machine has used since, unless each
// order has the lot that was planned for it. By field, what is proposed. inputs: of the next pieces. Throws a
// RunTimeError when that can't be asked.
QHash<QString, QString> OpenLots(const QString &order, const QString &pieces,
                                 const QList<IORecordWithFieldValues> &inputs);

// Pieces that have the lot of their material go on with that of the next container, once it was opened for
// the last of them. By field, too.
QHash<QString, QString> LotsOfNextContainers(const QList<IORecordWithFieldValues> &inputs);

} // namespace modIO
