/*
 * Keeps a tree of nodes and shows the open part of it as rows. The tree owns its nodes in m_nodes,
 * while m_top and each node's children hold plain pointers in the order of display. shown()
 * flattens them into rows when asked and keeps the list until structureChanged or reveal marks it
 * as stale. Painting, mouse and keys all work with indexes into that list.
 */
#include "platform/ui/Tree.h"
#include "platform/ui/ImageList.h"
#include "platform/ui/fonts.h"

#include <QKeyEvent>
#include <QPainter>

namespace ui {

// Nodes

void TreeNode::setText(const QString &text) {
    m_text = text;
    m_tree->update();
}

void TreeNode::setImage(const QString &key) {
    m_image = key;
    m_tree->update();
}

TreeNode *TreeNode::neighbour(int step) const {
    const auto &brothers = m_tree->brothersOf(m_parent);
    // A step of -1 is the one before, 1 the one after; beyond either end there is none.
    const auto at = std::find(brothers.begin(), brothers.end(), this) - brothers.begin() + step;
    return at < 0 || at >= qsizetype(brothers.size()) ? nullptr : brothers[size_t(at)];
}

bool TreeNode::selected() const {
    return m_tree->m_selected == this;
}

void TreeNode::setSelected(bool on) {
    // Switching off a node that is not selected must not take the selection from another.
    if (on || selected())
        m_tree->setSelectedItem(on ? this : nullptr);
}

void TreeNode::setExpanded(bool on) {
    m_expanded = on;
    m_tree->structureChanged();
}

void TreeNode::setChecked(bool on) {
    m_checked = on;
    m_tree->update();
}

void TreeNode::ensureVisible() {
    m_tree->reveal(this);
}

// Contents

Tree::Tree(QWidget *parent) : RowBox(parent) {
    setFontSize(11.25);
}

TreeNode *Tree::add(const QString &relativeKey, Place place, const QString &key, const QString &text,
                    const QString &image) {
    // An unknown key gives no relative, and the node then goes to the top level.
    return add(item(relativeKey), place, key, text, image);
}

TreeNode *Tree::add(TreeNode *relative, Place place, const QString &key, const QString &text,
                    const QString &image) {
    // Keys are unique, and a second use adds nothing; empty keys may repeat, as they are never
    // entered in m_byKey.
    if (!key.isEmpty() && m_byKey.contains(key))
        return nullptr;
    auto node = std::make_unique<TreeNode>();
    node->m_tree = this;
    node->m_key = key;
    node->m_text = text;
    node->m_image = image;
    // Only Child goes below the relative; the other places put the node among the relative's
    // brothers.
    node->m_parent = !relative ? nullptr : place == Child ? relative : relative->m_parent;

    auto &brothers = brothersOf(node->m_parent);
    auto at = place == First ? brothers.begin() : brothers.end();
    // Next to A in A, B inserts between the two, Previous before A. Without a relative both append
    // at the end.
    if (relative && (place == Next || place == Previous)) {
        at = std::find(brothers.begin(), brothers.end(), relative);
        if (place == Next)
            ++at;
    }
    brothers.insert(at, node.get());
    if (!key.isEmpty())
        m_byKey.emplace(key, node.get());
    // Nodes lie here in the order they were added, which is what item(number) counts by, not the
    // order on the screen.
    m_nodes.push_back(std::move(node));
    structureChanged();
    return m_nodes.back().get();
}

void Tree::remove(TreeNode *node) {
    if (!node)
        return;
    // Each call takes its node out of m_children, which ends the loop; children must go before the
    // parent they refer to.
    while (!node->m_children.empty())
        remove(node->m_children.back());
    std::erase(brothersOf(node->m_parent), node);
    m_byKey.erase(node->m_key);
    if (m_selected == node)
        m_selected = nullptr;
    // Destroys the node, so pointers to it held elsewhere are invalid from here on.
    std::erase_if(m_nodes, [node](const auto &owned) { return owned.get() == node; });
    structureChanged();
}

void Tree::clear() {
    m_selected = nullptr;
    m_top.clear();
    m_byKey.clear();
    m_nodes.clear();
    structureChanged();
}

TreeNode *Tree::item(int number) const {
    // Numbers start at 1; when a node is removed, those after it move up by one.
    return number < 1 || number > count() ? nullptr : m_nodes[size_t(number - 1)].get();
}

TreeNode *Tree::item(const QString &key) const {
    const auto found = m_byKey.find(key);
    return found == m_byKey.end() ? nullptr : found->second;
}

void Tree::setImageList(ImageList *images) {
    m_images = images;
    update();
}

// What is on the screen

const std::vector<Tree::Shown> &Tree::shown() const {
    // Marks the list as current and returns it if it was so already. The reference stays, but its
    // rows change with the next rebuild.
    if (std::exchange(m_shownIsCurrent, true))
        return m_shown;
    m_shown.clear();
    // A std::function, because the lambda has to call itself by name.
    const std::function<void(const std::vector<TreeNode *> &, int)> list = [&](const auto &nodes, int level) {
        for (TreeNode *node : nodes) {
            m_shown.push_back({node, level});
            // Children of a closed node are skipped with all that is below them.
            if (node->m_expanded)
                list(node->m_children, level + 1);
        }
    };
    list(m_top, 0);
    return m_shown;
}

void Tree::structureChanged() {
    // Filling a tree adds thousands of nodes; the rows are counted once, when they are painted or asked for.
    if (!std::exchange(m_shownIsCurrent, false))
        return;
    // Reached only by the first change since the rows were last listed. Queued, it runs after the
    // whole batch has been added.
    QMetaObject::invokeMethod(this, &Tree::updateBar, Qt::QueuedConnection);
    update();
}

int Tree::rowHeight() const {
    // 7 / 4 of the letters' height: 20 gives 35, and 16 or less gives the minimum of 28.
    return std::max(28, QFontMetrics(font()).height() * 7 / 4);
}

void Tree::reveal(TreeNode *node) {
    // Opens the nodes above without raising expanded; the node itself stays as it is.
    for (TreeNode *above = node->m_parent; above; above = above->m_parent)
        above->m_expanded = true;
    m_shownIsCurrent = false;
    // Called at once rather than queued, so that the bar knows the new rows before scrolling to
    // one.
    updateBar();
    const auto &rows = shown();
    RowBox::ensureVisible(
        int(std::find_if(rows.begin(), rows.end(), [node](const Shown &row) { return row.node == node; }) -
            rows.begin()));
}

TreeNode *Tree::nodeAt(double, double y) const {
    const int row = rowAt(y);
    return row < 0 ? nullptr : shown()[size_t(row)].node;
}

QString Tree::nameOf(int entry) const {
    const TreeNode *node = shown()[size_t(entry)].node;
    return node->key().isEmpty() ? node->text() : node->key();
}

// Input

void Tree::press() {
    if (wasPulled())
        return;
    // Slots of the signals below may delete the tree.
    const QPointer<Tree> alive(this);
    if (const int at = pressedEntry(); at >= 0) {
        // A copy, since toggling makes the list stale and a slot may have it rebuilt.
        const auto [node, level] = shown()[size_t(at)];
        const double x = pressedAt().x();
        // From the left: arrow, check box one row height wide, and the rest, which selects.
        // Without children the arrow's room belongs to what follows it. A slot of nodeClicked may
        // move the selection, and then nodeOpened is not raised.
        if (x < boxLeft(level) && node->children())
            toggle(node);
        else if (m_checkBoxes && x < boxLeft(level) + rowHeight())
            check(node);
        else if (choose(node); alive && m_selected == node)
            emit nodeOpened(node);
    }
    if (alive)
        emit clicked();
}

void Tree::toggle(TreeNode *node) {
    node->setExpanded(!node->m_expanded);
    node->m_expanded ? emit expanded(node) : emit collapsed(node);
}

void Tree::check(TreeNode *node) {
    // setChecked raises nothing itself, so only input by the user is reported.
    node->setChecked(!node->m_checked);
    emit nodeChecked(node);
}

void Tree::choose(TreeNode *node) {
    setSelectedItem(node);
    emit nodeClicked(node);
}

void Tree::keyPressEvent(QKeyEvent *event) {
    const auto &rows = shown();
    if (rows.empty())
        return;
    const auto found =
        std::find_if(rows.begin(), rows.end(), [this](const Shown &row) { return row.node == m_selected; });
    // -1 if nothing is selected or the selected node is hidden in a closed branch.
    const int at = found == rows.end() ? -1 : int(found - rows.begin());
    if (const auto row = rowForKey(*event, at, visibleRows(), 0, int(rows.size()) - 1)) {
        // Taken before reveal, which rebuilds the list that rows refers to.
        TreeNode *node = rows[size_t(*row)].node;
        reveal(node);
        choose(node);
        return;
    }
    const int key = event->key();
    if (!m_selected)
        return;
    // Left closes only an open node and Right opens only a closed one: the comparison holds when
    // both sides are true or both false.
    if (key == Qt::Key_Return || key == Qt::Key_Enter)
        emit nodeOpened(m_selected);
    else if (key == Qt::Key_Space && m_checkBoxes)
        check(m_selected);
    else if ((key == Qt::Key_Left || key == Qt::Key_Right) && m_selected->children() &&
             m_selected->m_expanded == (key == Qt::Key_Left))
        toggle(m_selected);
}

// Painting

void Tree::paintRow(QPainter &painter, const Shown &row, int top) const {
    const int high = rowHeight();
    const bool marked = row.node == m_selected;
    const QColor face = marked ? look().accent : backPaint();
    const QColor ink = inkFor(marked ? contrastTo(face) : forePaint(), face);
    if (marked)
        painter.fillRect(2, top, width() - 4, high, face);
    const auto glyph = [&](int left, double part, QChar sign, const QColor &color) {
        const double size = high * part;
        fonts::drawGlyph(painter, QRectF(left + (high - size) / 2, top + (high - size) / 2, size, size), sign,
                         color);
    };
    if (row.node->children())
        glyph(arrowLeft(row.level), 0.75, row.node->expanded() ? fonts::ArrowDown : fonts::ArrowRight,
              mix(ink, face, 0.7));
    // Runs along the row: check box and picture each move it on by one row height. A node without
    // a picture leaves no gap.
    int left = boxLeft(row.level);
    if (m_checkBoxes) {
        glyph(left, 0.7, row.node->checked() ? fonts::TickedBox : fonts::EmptyBox, ink);
        left += high;
    }
    if (const QPixmap picture = m_images ? m_images->picture(row.node->image()) : QPixmap();
        !picture.isNull()) {
        // Two pixels free on each side: 24 in a row of 28.
        const int size = high - 4;
        painter.drawPixmap(QRect(left + (high - size) / 2, top + (high - size) / 2, size, size), picture);
        left += high;
    }
    const QRect box(left + 4, top, rowsRight() - left - 8, high);
    painter.setFont(font());
    painter.setPen(ink);
    const QString text = row.node->text().simplified(); // names of areas come in two lines
    painter.drawText(box, Qt::AlignVCenter | Qt::AlignLeft,
                     painter.fontMetrics().elidedText(text, Qt::ElideRight, box.width()));
}

void Tree::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    paintEntryFrame(painter, hasFocus());
    painter.setRenderHint(QPainter::Antialiasing, false);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    // Keeps a row that is cut off at the bottom from running over the frame.
    painter.setClipRect(rect().adjusted(2, 2, -2, -2));
    const auto &rows = shown();
    // Starts at the first row scrolled into view, so the work depends on the height and not on the
    // number of nodes.
    for (int row = topRow(), y = 2; row < int(rows.size()) && y < height(); ++row, y += rowHeight())
        paintRow(painter, rows[size_t(row)], y);
}

} // namespace ui
