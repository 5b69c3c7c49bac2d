/*
 * Translates between the filter that a person types and a comma list of ids; where a filter means
 * all, the allowed ids are loaded at that moment rather than remembered.
 */
#include "data/area/idFilters.h"

#include "core/common/Pieces.h"
#include "core/lang/VarnekLan.h"
#include "data/area/LineSet.h"
#include "data/machine/Mach.h"
#include "data/people/Pers.h"

using namespace Qt::StringLiterals;

// A kind other than these two leaves the list empty, which stands for nothing allowed; areas
// counts for machines alone.
static QString allowedIds(int kind, const QString &areas) {
    const bool seesAll = CurrentPerson().HasRole(Pers::SuperAdministrator);
    QStringList ids;
    if (kind == modGUI_Uti::FilterLines)
        ids = LineSet::LoadIds(seesAll);
    else if (kind == modGUI_Uti::FilterMachines)
        ids = Mach::LoadIds(seesAll, areas);
    return ids.join(u',');
}

static QString wordForAll() {
    return VarnekLan::TranslateText(u"All"_s);
}

QString modGUI_Uti::ResolveIdFilter(int kind, const QString &areas, const QString &filter) {
    const bool isAll = filter.isEmpty() || filter.compare(wordForAll(), Qt::CaseInsensitive) == 0;
    return isAll ? allowedIds(kind, areas) : filter;
}

QString modGUI_Uti::IdFilterCaption(int kind, const QString &areas, const QString &ids, bool emptyMeansAll) {
    const QString allowed = allowedIds(kind, areas);
    if (!allowed.isEmpty() && ids.isEmpty() && emptyMeansAll)
        return wordForAll();
    return Pieces::JustCompareStrLists(ids.split(u','), allowed.split(u',')) ? ids : wordForAll();
}
