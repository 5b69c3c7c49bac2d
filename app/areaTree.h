// Trees of areas and machines: filling them, their icons with the signs of what waits, and ticks.
#pragma once
#include "controls/button/Icons.h"
#include "data/machine/notifications.h"
#include "platform/ui/ImageList.h"
#include "platform/ui/Tree.h"

#include <QStringList>

namespace modGUI_Uti {

struct AreaTree;
struct TreeFilling {
    int period = 1;
    int type = 0;
    bool showMachines = true;
    bool hideNoArea = false;
    bool onlyLinesOrEmptyAreas = false; // areas of areas, and those without members
    QString excluded;                   // comma list of areas
    QStringList expanded;               // keys, upper case, in ascending order
};
// Asks the server for the plant and adds it to the tree. The user is told of a failure.
void FillAreaTree(ui::Tree *tree, ui::ImageList *images, const TreeFilling &filling);
// The same with a plant that was read already. Nodes that exist get their present text and icon.
void FillAreaTree(ui::Tree *tree, ui::ImageList *images, const TreeFilling &filling, const AreaTree &plant);

// The tag of a node is the id of its area or machine.
inline bool IsMachineNode(const ui::TreeNode *node) {
    return node->image().startsWith(QLatin1Char('P'));
}

// Keys are the way down: "|A1|A7". In the order of the keys below its parent, at the end of the top level
// without one; nullptr when the key exists already.
ui::TreeNode *AddTreeNode(ui::Tree *tree, const QString &parentKey, const QString &segment,
                          const QString &text, const QString &image);
inline ui::TreeNode *FindTreeNode(const ui::Tree *tree, const QString &key) {
    return key.isEmpty() ? nullptr : tree->item(key);
}

// The sign of each kind of notification.
inline constexpr int notificationIcons[notificationKinds] = {IC_Schedule,    IC_Results,     IC_Status,
                                                             IC_Consumption, IC_Autocontrol, IC_Quality};

// --- Icons: "A" or "P" and the colour's letter, then a sign for each notification. The pictures of combined
// keys are made when they are first needed.
void addTreeImages(ui::ImageList *images);
QString AddNotificationBadges(ui::ImageList *images, const QString &image, const SignalRoles &state);
QString OverlayBadgeImage(ui::ImageList *images, const QString &badge, const QString &image);

// --- Ticks and open nodes. Texts are compared up to their first "-".
void UncheckOtherNodes(ui::Tree *tree, const ui::TreeNode *node);
void CheckNodesByText(ui::Tree *tree, const QString &text);
QStringList CollectCheckedNodeTexts(const ui::Tree *tree);
void ExpandAllNodes(ui::Tree *tree);
void ExpandNodesByText(ui::Tree *tree, const QStringList &texts); // whole texts; the others close

} // namespace modGUI_Uti
