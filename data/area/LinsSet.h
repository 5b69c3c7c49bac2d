// The states of many areas.
#pragma once
#include "data/area/Lins.h"

namespace LinsSet {

inline QList<Lins> LoadByIds(const QStringList &lines) {
    return record::load<Lins>({.table = QStringLiteral("LinS"),
                               .where = QStringLiteral("Id_Line IN (") + sqlTextList(lines) + u')'});
}

} // namespace LinsSet
