// Filters of areas or machines as people type them: a comma list, or the word for all.
#pragma once
#include <QString>

namespace modGUI_Uti {

enum FilterKind { FilterLines = 0, FilterMachines = 1 };
// The ids that a filter stands for; empty: none is allowed. Typed ids need not be visible to the person:
// whoever opens data with them checks the right itself. areas: comma list that narrows machines.
QString ResolveIdFilter(int kind, const QString &areas, const QString &filter);
// What the box shows for a list of ids.
QString IdFilterCaption(int kind, const QString &areas, const QString &ids, bool emptyMeansAll);

} // namespace modGUI_Uti
