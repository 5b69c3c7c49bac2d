/*
 * Gives a button the icon that belongs to the level of a linked record, or hides it when the
 * record or an icon is missing.
 */
#include "app/modGUI_Uti_records.h"
#include "data/record/Regi.h"

namespace modGUI_Uti {

void ShowLevelBadge(TarskButton *badge, const QString &link) {
    static const QHash<int, IC_Icon> icons{
        {20, IC_Recommendation}, {21, IC_Congratulation}, {22, IC_Improve}};
    Regi entry;
    const bool hasBadge = entry.GetRecordByLink(link) && icons.contains(entry.Level);
    if (hasBadge)
        badge->setIcon(icons.value(entry.Level));
    badge->setVisible(hasBadge);
}

} // namespace modGUI_Uti
