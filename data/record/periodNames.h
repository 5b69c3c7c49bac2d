// What people know a machine's periods by.
#pragma once
#include "data/record/Tstu.h"

namespace modMain {

// Time usage and start, and what people wrote about it.
QString periodName(const Tstu::Place &period, const QString &comment = {});
QString periodNameWithAuthor(const Tstu::Place &period);
// What people wrote about periods, by their ids: one question for all.
QHash<QString, QString> commentsOn(const QList<Tstu> &periods);

} // namespace modMain
