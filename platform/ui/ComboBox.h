// A box that drops down a list of texts. Choosing by code raises `clicked` as a user's choice does.
#pragma once
#include "platform/ui/Widget.h"

class QLineEdit;

namespace ui {

class ListBox;

class ComboBox : public Widget {
    Q_OBJECT
    Q_PROPERTY(int listIndex READ listIndex WRITE setListIndex)
    Q_PROPERTY(int listCount READ listCount)
    Q_PROPERTY(QString text READ text WRITE setText)
    Q_PROPERTY(QString value READ text WRITE setText)
    Q_PROPERTY(bool locked READ locked WRITE setLocked)

public:
    explicit ComboBox(QWidget *parent = nullptr);

    // Without an index at the end. The first item selects nothing.
    void addItem(const QString &text, int index = -1);
    void addItems(const QStringList &texts) { m_items += texts; }
    // The index becomes -1; raises nothing.
    void clear();
    int listCount() const { return int(m_items.size()); }
    QString list(int index) const { return m_items.value(index); }
    void setList(int index, const QString &text);

    // -1 for none; a value outside the list is ignored.
    int listIndex() const { return m_current; }
    void setListIndex(int index);
    QString text() const;
    // Selects the item of this text; with free typing any text is taken.
    void setText(const QString &text);
    QString value() const { return text(); }
    void setValue(const QString &text) { setText(text); }

    // The list does not open.
    bool locked() const { return m_locked; }
    void setLocked(bool on) { assign(m_locked, on); }
    void setEditable(bool on);

    void showList();
    void hideList();
    // The open list; nullptr while it is closed.
    ListBox *openList() const;

signals:
    void changed();

protected:
    void press() override;
    void refreshLook() override;
    void resizeEvent(QResizeEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;

private:
    void choose(int index);
    QRect arrowBox() const;
    QRect placeOfList(int rowHeight) const;

    QStringList m_items;
    int m_current = -1;
    bool m_locked = false;
    QLineEdit *m_typed = nullptr;
    QPointer<QWidget> m_popup;
    TypedSearch m_search;
};

} // namespace ui
