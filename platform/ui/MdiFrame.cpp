/*
 * Wraps each form in a subwindow of a QMdiArea and keeps no list of its own: forms are found
 * through the subwindows that hold them. After add() the two are tied by the unloading signal of
 * the form, which closes the window. Closing all goes in two rounds, first asking every form and
 * then unloading, so that a refusal leaves them all open.
 */
#include "platform/ui/MdiFrame.h"

#include <QPainter>

namespace ui {

MdiFrame::MdiFrame(const QString &emptyText, QWidget *parent) : QMdiArea(parent), m_emptyText(emptyText) {
    setBackground(QColor(220, 220, 220));
    setHorizontalScrollBarPolicy(Qt::ScrollBarAsNeeded);
    setVerticalScrollBarPolicy(Qt::ScrollBarAsNeeded);
}

void MdiFrame::add(Form *form, Kind kind) {
    // Inner size and minimum are read before the minimum is cleared and the window lays out the
    // form anew.
    const QSize size(form->innerWidth(), form->innerHeight());
    // Counted before the form is added: the first stands at 0, the third at 60.
    const int step = 30 * int(subWindowList().size()); // shows the titles of those below
    const QSize least = form->minimumSize();
    form->setMinimumSize(0, 0); // or it would not fit into its window before that has its size
    QMdiSubWindow *window = addSubWindow(form);
    form->showModeless();
    // What title and borders take. A form of 400 x 300 in a window of 408 x 330 gives 8 x 30,
    // which is added to the wanted size so that the inside keeps it.
    const QSize edges = window->size() - form->size();
    window->resize(size + edges);
    if (kind == Fixed)
        window->setFixedSize(window->size());
    else
        window->setMinimumSize(least + edges);
    const QSize room = viewport()->size() - window->size();
    // A step of 90 with only 50 to spare becomes 50. A window larger than the frame makes the room
    // negative; it counts as 0, since std::clamp needs an upper bound not below the lower one.
    window->move(std::clamp(step, 0, std::max(0, room.width())),
                 std::clamp(step, 0, std::max(0, room.height())));
    // Whoever unloads the form closes its window too, and closing deletes both.
    connect(
        form, &Form::unloading, window, [window] { window->close(); }, Qt::QueuedConnection);
}

QMdiSubWindow *MdiFrame::windowOf(const Form *form) const {
    const auto windows = subWindowList();
    const auto found =
        std::ranges::find_if(windows, [form](QMdiSubWindow *window) { return window->widget() == form; });
    return found == windows.end() ? nullptr : *found;
}

QList<Form *> MdiFrame::forms() const {
    QList<Form *> forms;
    for (const QMdiSubWindow *window : subWindowList(CreationOrder)) {
        if (auto *form = qobject_cast<Form *>(window->widget()))
            forms << form;
    }
    return forms;
}

Form *MdiFrame::activeForm() const {
    // Unlike the active subwindow, the current one is also known while another window of the
    // desktop has the focus.
    const QMdiSubWindow *window = currentSubWindow();
    return window ? qobject_cast<Form *>(window->widget()) : nullptr;
}

void MdiFrame::activate(Form *form) {
    // For a form outside this frame windowOf() gives nullptr, and then no subwindow stays active.
    setActiveSubWindow(windowOf(form));
}

bool MdiFrame::closeAll() {
    const QList<Form *> all = forms();
    const QList<QPointer<Form>> open(all.begin(), all.end()); // questions take their time
    const auto mayClose = [](const QPointer<Form> &form) {
        // A form that vanished during the questions has nothing to refuse.
        return !form || form->mayUnload(ClosedByProgramEnd);
    };
    if (!std::ranges::all_of(open, mayClose))
        return false;
    for (const QPointer<Form> &form : open) {
        // Asked again for each, because unloading one form may delete another.
        if (form)
            form->unloadUnasked();
    }
    return true;
}

void MdiFrame::arrange(Arrangement arrangement) {
    if (arrangement == Cascade)
        return cascadeSubWindows();
    QList<QMdiSubWindow *> windows;
    for (QMdiSubWindow *window : subWindowList()) {
        // Icons are arranged among the minimized windows only, tiles among the others; hidden ones
        // take no share.
        if (window->isMinimized() == (arrangement == ArrangeIcons) && window->isVisible())
            windows << window;
    }
    // Those of a fixed size keep it, and stand at the beginning of their share.
    const bool isRow = arrangement != TileHorizontally;
    const QSize room = viewport()->size();
    for (qsizetype i = 0; i < windows.size(); ++i) {
        // Multiplied before it is divided, so that rounding does not add up: three windows in 1000
        // begin at 0, 333 and 666.
        const int from = int((isRow ? room.width() : room.height()) * i / windows.size());
        if (arrangement == ArrangeIcons) {
            windows[i]->move(int(i) * windows[i]->width(), room.height() - windows[i]->height());
            continue;
        }
        // A maximized window has to become normal first, or place and size would not show.
        windows[i]->showNormal();
        windows[i]->move(isRow ? QPoint(from, 0) : QPoint(0, from));
        windows[i]->resize(isRow ? QSize(room.width() / int(windows.size()), room.height())
                                 : QSize(room.width(), room.height() / int(windows.size())));
    }
}

MdiFrame *MdiFrame::around(const Form *form) {
    // Begins at the parent and climbs, as the subwindow and the viewport stand between form and
    // frame.
    for (QWidget *widget = form->parentWidget(); widget; widget = widget->parentWidget()) {
        if (auto *frame = qobject_cast<MdiFrame *>(widget))
            return frame;
    }
    return nullptr;
}

void MdiFrame::paintEvent(QPaintEvent *event) {
    QMdiArea::paintEvent(event);
    if (!subWindowList().isEmpty())
        return;
    // A scroll area paints on its viewport, so the painter must be opened there and not on the
    // frame.
    QPainter painter(viewport());
    painter.setPen(QColor(90, 90, 90));
    painter.drawText(viewport()->rect(), Qt::AlignCenter, m_emptyText);
}

} // namespace ui
