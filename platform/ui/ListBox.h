// A list of texts to choose from; also what a combo box drops down.
#pragma once
#include "platform/ui/RowBox.h"

namespace ui {

class ListBox : public RowBox {
    Q_OBJECT
    Q_PROPERTY(int listIndex READ listIndex WRITE setListIndex)
    Q_PROPERTY(int listCount READ listCount)
    Q_PROPERTY(QString text READ text WRITE setText)
    Q_PROPERTY(QString value READ text WRITE setText)
    Q_PROPERTY(int topIndex READ topIndex WRITE setTopIndex)

public:
    explicit ListBox(QWidget *parent = nullptr);

    // Without an index at the end. Nothing becomes selected.
    void addItem(const QString &text, int index = -1);
    void addItems(const QStringList &texts);
    void removeItem(int index);
    // Raises nothing.
    void clear();
    int listCount() const { return int(m_items.size()); }
    QString list(int index) const { return m_items.value(index).text; }

    // The current entry, -1 for none; a value outside the list is ignored.
    int listIndex() const { return m_current; }
    void setListIndex(int index);
    QString text() const { return list(m_current); }
    // Selects the entry of this text.
    void setText(const QString &text);
    QString value() const { return text(); }
    void setValue(const QString &text) { setText(text); }
    int indexOf(const QString &text) const;

    // Selected entries are apart from the current one.
    bool multiSelect() const { return m_multiSelect; }
    void setMultiSelect(bool on) { m_multiSelect = on; }
    bool isSelected(int index) const;
    void setSelected(int index, bool on);

    int topIndex() const { return topRow(); }
    void setTopIndex(int index) { setTopRow(index); }
    int rowHeight() const override;
    // 0: by the font.
    void setRowHeight(int pixels);

signals:
    void changed();
    // The user pressed an entry, be it the current one.
    void picked();

protected:
    int rowCount() const override { return listCount(); }
    QString nameOf(int entry) const override { return list(entry); }
    void press() override;
    void paintEvent(QPaintEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    struct Item {
        QString text;
        bool selected = false;
    };

    void choose(int index);
    void paintText(QPainter &painter, const QRect &box, const QString &text) const;

    QList<Item> m_items;
    int m_current = -1;
    int m_rowHeight = 0;
    bool m_multiSelect = false;
    TypedSearch m_search;
};

} // namespace ui
