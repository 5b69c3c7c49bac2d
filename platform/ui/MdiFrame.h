// The inside of a main window that has several documents open, each a form of its own.
#pragma once
#include "platform/ui/Form.h"

#include <QMdiArea>
#include <QMdiSubWindow>

namespace ui {

class MdiFrame : public QMdiArea {
    Q_OBJECT

public:
    // The text stands there while nothing is open.
    explicit MdiFrame(const QString &emptyText, QWidget *parent = nullptr);

    enum Kind { Fixed, Sizable };
    // Shows a loaded form, which keeps its inner size at first. Once it is unloaded, by whomever, it is
    // deleted.
    void add(Form *form, Kind kind);
    QList<Form *> forms() const; // in the order in which they were opened
    Form *activeForm() const;
    void activate(Form *form);
    // Each form may refuse; all stay then.
    bool closeAll();

    enum Arrangement { Cascade = 0, TileHorizontally = 1, TileVertically = 2, ArrangeIcons = 3 };
    void arrange(Arrangement arrangement);

    // The frame that the form stands in; nullptr outside of one.
    static MdiFrame *around(const Form *form);

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    QMdiSubWindow *windowOf(const Form *form) const;

    QString m_emptyText;
};

} // namespace ui
