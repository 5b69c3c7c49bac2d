// Nodes with keys, pictures and, if wanted, boxes to tick. Events come from the user only.
#pragma once
#include "platform/ui/RowBox.h"

#include <unordered_map>

namespace ui {

class ImageList;
class Tree;

class TreeNode {
public:
    const QString &key() const { return m_key; }
    const QString &text() const { return m_text; }
    void setText(const QString &text);
    // Key in the tree's image list.
    const QString &image() const { return m_image; }
    void setImage(const QString &key);
    const QString &tag() const { return m_tag; }
    void setTag(const QString &tag) { m_tag = tag; }

    TreeNode *parent() const { return m_parent; }
    TreeNode *child() const { return m_children.empty() ? nullptr : m_children.front(); }
    int children() const { return int(m_children.size()); }
    const std::vector<TreeNode *> &childNodes() const { return m_children; }
    TreeNode *next() const { return neighbour(1); }
    TreeNode *previous() const { return neighbour(-1); }

    bool selected() const;
    void setSelected(bool on);
    bool expanded() const { return m_expanded; }
    void setExpanded(bool on);
    bool checked() const { return m_checked; }
    void setChecked(bool on);
    // Opens all nodes above and scrolls.
    void ensureVisible();

private:
    friend class Tree;
    TreeNode *neighbour(int step) const;

    Tree *m_tree = nullptr;
    TreeNode *m_parent = nullptr;
    std::vector<TreeNode *> m_children;
    QString m_key, m_text, m_image, m_tag;
    bool m_expanded = false;
    bool m_checked = false;
};

class Tree : public RowBox {
    Q_OBJECT
    Q_PROPERTY(bool checkBoxes READ checkBoxes WRITE setCheckBoxes)

public:
    enum Place { First = 0, Last = 1, Next = 2, Previous = 3, Child = 4 };

    explicit Tree(QWidget *parent = nullptr);

    // Relative to another node, or at the top level when that is nullptr. First and Last are places among the
    // relative's brothers. nullptr when the key is there already; an empty key is no key.
    TreeNode *add(TreeNode *relative, Place place, const QString &key, const QString &text,
                  const QString &image = {});
    TreeNode *add(const QString &relativeKey, Place place, const QString &key, const QString &text,
                  const QString &image = {});
    // With everything below it.
    void remove(TreeNode *node);
    void clear();
    int count() const { return int(m_nodes.size()); }
    // From 1 in the order of adding; nullptr outside.
    TreeNode *item(int number) const;
    TreeNode *item(const QString &key) const;
    TreeNode *selectedItem() const { return m_selected; }
    void setSelectedItem(TreeNode *node) { assign(m_selected, node); }

    bool checkBoxes() const { return m_checkBoxes; }
    void setCheckBoxes(bool on) { assign(m_checkBoxes, on); }
    void setImageList(ImageList *images);
    // The node at a point of the tree; nullptr beside them.
    TreeNode *nodeAt(double x, double y) const;
    int rowHeight() const override;

signals:
    void nodeClicked(ui::TreeNode *node); // also when the arrow keys reach it
    void nodeOpened(ui::TreeNode *node);  // pressed, or chosen with Enter
    void nodeChecked(ui::TreeNode *node);
    void expanded(ui::TreeNode *node);
    void collapsed(ui::TreeNode *node);

protected:
    int rowCount() const override { return int(shown().size()); }
    QString nameOf(int entry) const override;
    void press() override;
    void paintEvent(QPaintEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    friend class TreeNode;
    struct Shown {
        TreeNode *node;
        int level;
    };

    std::vector<TreeNode *> &brothersOf(TreeNode *parent) { return parent ? parent->m_children : m_top; }
    const std::vector<Shown> &shown() const;
    void structureChanged();
    void reveal(TreeNode *node);
    void toggle(TreeNode *node);
    void choose(TreeNode *node);
    void check(TreeNode *node);
    // Left edges of a row's parts.
    int arrowLeft(int level) const { return 4 + level * rowHeight() * 3 / 4; }
    int boxLeft(int level) const { return arrowLeft(level) + rowHeight(); }
    void paintRow(QPainter &painter, const Shown &row, int top) const;

    std::vector<std::unique_ptr<TreeNode>> m_nodes; // in the order of adding
    std::vector<TreeNode *> m_top;
    std::unordered_map<QString, TreeNode *> m_byKey;
    mutable std::vector<Shown> m_shown;
    mutable bool m_shownIsCurrent = false;
    TreeNode *m_selected = nullptr;
    QPointer<ImageList> m_images;
    bool m_checkBoxes = false;
};

} // namespace ui
