/*
 * Turns a plant that was read from the server into nodes of a tree, and draws the icons for them.
 * Filler goes through the children in their order, composes an image key from kind, colour and
 * notifications, and adds a node or refreshes the one with the same key. Base pictures and badges
 * must be in the image list before keys are combined, so FillAreaTree calls addTreeImages first.
 * The remaining functions tick and open nodes by key or text.
 */
#include "app/areaTree.h"
#include "app/frmMessage.h"
#include "core/common/Pieces.h"
#include "core/common/modCommon.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "data/area/plantTree.h"
#include "data/people/session.h"
#include "platform/ui/fonts.h"

using namespace Qt::StringLiterals;

namespace modGUI_Uti {
namespace {

constexpr int pictureSize = 48;

// Keeps references to the filling and the plant, so it must not outlive them; FillAreaTree uses it
// as a temporary.
class Filler {
public:
    Filler(ui::Tree *tree, ui::ImageList *images, const TreeFilling &filling, const AreaTree &plant)
        : m_tree(tree), m_images(images), m_filling(filling), m_plant(plant),
          m_excluded(filling.excluded.split(u',', Qt::SkipEmptyParts)) {}

    void run() {
        // Parents must come before their children. A node whose parent is not yet in the tree
        // would land at the top level.
        for (const AreaTree::Child &child : m_plant.children) {
            if (!child.isMachine())
                addArea(child);
            else if (m_filling.showMachines)
                addMachine(child);
        }
    }

private:
    void addMachine(const AreaTree::Child &child) {
        const Mach machine = m_plant.machines.value(child.id);
        // The leading "P" must stay in front: IsMachineNode tells machines from areas by it.
        const QString image =
            AddNotificationBadges(m_images, u'P' + ColourLetter(machine.VisColor), machine.State);
        const QString segment = machine.WBS.isEmpty() ? child.id : machine.WBS;
        // Two machines may have the same code.
        const ui::TreeNode *known = FindTreeNode(m_tree, child.parentPath + u'|' + segment);
        // With M1 and M2 both coded "10" below "|A1", the first gets "|A1|10" and the second
        // "|A1|M2". The tag shows whose node it is, so filling again finds the same keys.
        const bool isTaken = known && known->tag() != child.id;
        show(child, isTaken ? child.id : segment, machine.VisLabelSimple(), image);
    }

    void addArea(const AreaTree::Child &child) {
        const bool isNoArea = child.id == QLatin1String(NoArea);
        if (!mayShow(child.id) || (isNoArea && m_filling.hideNoArea))
            return;
        Line area = m_plant.areas.value(child.id);
        // This area gets a fixed grey and its id as label, whatever the plant holds for it.
        if (isNoArea) {
            area.VisColor = modCommon::PresentColor(modCommon::GREY_MID);
            area.VisLabel = child.id;
        }
        const QString image = AddNotificationBadges(m_images, u'A' + ColourLetter(area.VisColor), area.State);
        ui::TreeNode *node = show(child, child.id, QString(area.VisLabel).replace(u"\r\n"_s, u" "_s), image);
        int place = 0;
        // The search needs `expanded` in ascending order. Only new nodes are opened: show()
        // returns nullptr for a known one, which therefore stays open or closed as the user left
        // it.
        if (node && Pieces::BSearch(m_filling.expanded, node->key(), place))
            node->setExpanded(true);
    }

    ui::TreeNode *show(const AreaTree::Child &child, const QString &segment, const QString &text,
                       const QString &image) {
        if (ui::TreeNode *known = FindTreeNode(m_tree, child.parentPath + u'|' + segment)) {
            known->setText(text);
            known->setImage(image);
            return nullptr;
        }
        ui::TreeNode *node = AddTreeNode(m_tree, child.parentPath, segment, text, image);
        if (node)
            node->setTag(child.id);
        return node;
    }

    // Exclusion comes first. With onlyLinesOrEmptyAreas, an area that the plant does not describe
    // is hidden too, as is one of machines that has members.
    bool mayShow(const QString &area) const {
        if (Pieces::FindInStrList(area, m_excluded) >= 0)
            return false;
        if (!m_filling.onlyLinesOrEmptyAreas)
            return true;
        const auto known = m_plant.areas.constFind(area);
        return known != m_plant.areas.cend() && (known->eType == Line::OfAreas || known->Elements.isEmpty());
    }

    ui::Tree *m_tree;
    ui::ImageList *m_images;
    const TreeFilling &m_filling;
    const AreaTree &m_plant;
    QStringList m_excluded;
};

QPixmap emptyPicture() {
    QPixmap picture(pictureSize, pictureSize);
    // A new pixmap has undefined content. The transparent ground also lets the icon show through
    // around a badge.
    picture.fill(Qt::transparent);
    return picture;
}

QPixmap iconPicture(int icon, const QColor &colour) {
    QPixmap picture = emptyPicture();
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(ui::outlineOf(colour), 1));
    painter.setBrush(colour);
    // The half pixels put the outline, one pixel wide, exactly on a row of pixels, so it stays
    // sharp with antialiasing.
    painter.drawRoundedRect(QRectF(3.5, 3.5, 41, 41), 8, 8);
    fonts::drawIcon(painter, QRectF(9, 9, 30, 30), icon, ui::contrastTo(colour));
    return picture;
}

// Each kind has its place, so that signs stand beside each other.
QPixmap badgePicture(int kind, const QColor &colour) {
    constexpr double size = 14;
    constexpr int columns = 3;
    QPixmap picture = emptyPicture();
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(colour.darker(160), 1));
    painter.setBrush(colour);
    // Three columns in two rows at the lower edge: kind 0 is at (1, 18), kind 4 at (17, 33), kind
    // 5 at (33, 33). From kind 6 on, a sign would lie below the picture.
    painter.drawEllipse(
        QRectF(1 + kind % columns * (size + 2), pictureSize - (2 - kind / columns) * (size + 1), size, size));
    return picture;
}

QString firstPart(const QString &text) {
    return text.section(u'-', 0, 0);
}

template <typename Action>
void forEachNode(const ui::Tree *tree, Action action) {
    // The items of the tree are numbered from 1.
    for (int number = 1; number <= tree->count(); ++number)
        action(tree->item(number));
}

} // namespace

void FillAreaTree(ui::Tree *tree, ui::ImageList *images, const TreeFilling &filling) {
    QString error;
    // The request for the plant needs a session, so one is opened if there is none. When either
    // step fails, the tree stays as it was.
    if (program().person.SessionHash.isEmpty() && !OpenUserApiSession(error)) {
        VarnekLan::ShowMessage(u"79"_s, error);
        return;
    }
    AreaTree plant;
    if (!RequestAreaTree({.period = filling.period, .type = filling.type}, plant, error)) {
        the<frmMessage>().ShowMessage(u"79"_s, {error}, {.seconds = 5, .holdsCaller = false});
        return;
    }
    FillAreaTree(tree, images, filling, plant);
}

void FillAreaTree(ui::Tree *tree, ui::ImageList *images, const TreeFilling &filling, const AreaTree &plant) {
    addTreeImages(images);
    Filler(tree, images, filling, plant).run();
}

ui::TreeNode *AddTreeNode(ui::Tree *tree, const QString &parentKey, const QString &segment,
                          const QString &text, const QString &image) {
    const QString key = parentKey + u'|' + segment;
    ui::TreeNode *parent = FindTreeNode(tree, parentKey);
    if (!parent)
        return tree->add(parent, ui::Tree::Last, key, text, image);
    const auto &brothers = parent->childNodes();
    // Finds the first brother that is not smaller, so the order holds without sorting. Keys
    // compare as text: "|A1|A10" comes before "|A1|A7".
    const auto next = std::find_if(brothers.begin(), brothers.end(),
                                   [&key](const ui::TreeNode *node) { return node->key() >= key; });
    return next != brothers.end() ? tree->add(*next, ui::Tree::Previous, key, text, image)
                                  : tree->add(parent, ui::Tree::Child, key, text, image);
}

// --- Icons

void addTreeImages(ui::ImageList *images) {
    for (const int role : {int(modCommon::GREEN), int(modCommon::RED), int(modCommon::YELLOW),
                           int(modCommon::GREY_MID), int(modCommon::LIGHT_ORANGE)}) {
        const QColor colour = ui::toQColor(modCommon::PresentColor(role));
        const QString letter = ColourIndexLetter(role);
        // The pictures of a colour are added together, so finding the first one means that an
        // earlier call has filled this list.
        if (images->numberOf(u'A' + letter) != 0)
            return;
        images->add(u'A' + letter, iconPicture(IC_Plant, colour));
        images->add(u'P' + letter, iconPicture(IC_Process, colour));
        for (int kind = 0; kind < notificationKinds; ++kind)
            images->add(u'N' + QString(QLatin1Char(notificationLetters[kind])) + letter,
                        badgePicture(kind, colour));
    }
}

QString AddNotificationBadges(ui::ImageList *images, const QString &image, const SignalRoles &state) {
    QString key = image;
    for (const QString &badge : notificationBadges(state))
        key = OverlayBadgeImage(images, badge, key);
    return key;
}

QString OverlayBadgeImage(ui::ImageList *images, const QString &badge, const QString &image) {
    const QString key = image + badge;
    // Number 0 means that the key has no picture yet. An empty badge leaves the key as it is, and
    // nothing is drawn.
    if (!badge.isEmpty() && images->numberOf(key) == 0)
        images->add(key, images->overlay(images->numberOf(image), images->numberOf(badge)), image.left(1));
    return key;
}

// --- Ticks and open nodes

void UncheckOtherNodes(ui::Tree *tree, const ui::TreeNode *node) {
    forEachNode(tree, [&](ui::TreeNode *other) {
        if (other->key() != node->key())
            other->setChecked(false);
    });
}

void CheckNodesByText(ui::Tree *tree, const QString &text) {
    forEachNode(tree, [&](ui::TreeNode *node) {
        // "A7-Hall" is matched by "A7", so `text` must be given without a "-". Ticks on other
        // nodes are not removed.
        if (firstPart(node->text()) == text)
            node->setChecked(true);
    });
}

QStringList CollectCheckedNodeTexts(const ui::Tree *tree) {
    QStringList texts;
    forEachNode(tree, [&](const ui::TreeNode *node) {
        if (node->checked())
            texts << firstPart(node->text());
    });
    return texts;
}

void ExpandAllNodes(ui::Tree *tree) {
    forEachNode(tree, [](ui::TreeNode *node) { node->setExpanded(true); });
}

void ExpandNodesByText(ui::Tree *tree, const QStringList &texts) {
    // Here the whole text counts: "A7" does not open "A7-Hall", and a node that is not listed is
    // closed.
    forEachNode(tree, [&](ui::TreeNode *node) { node->setExpanded(texts.contains(node->text())); });
}

} // namespace modGUI_Uti
