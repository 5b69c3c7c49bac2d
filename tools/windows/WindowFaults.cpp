#include "tools/windows/WindowFaults.h"
#include "controls/button/CaptionFit.h"
#include "controls/button/TarskButton.h"
#include "core/lang/VarnekLan.h"
#include "core/ui/Layout.h"
#include "platform/ui/GridBase.h"
#include "platform/ui/Label.h"
#include "platform/ui/fonts.h"

using namespace Qt::StringLiterals;

namespace {

// Visible for the user, so all around it too.
bool isSeen(const ui::Widget *control) {
    for (const QWidget *widget = control; widget && !widget->isWindow(); widget = widget->parentWidget()) {
        const auto *known = dynamic_cast<const ui::Control *>(widget);
        if (known && !known->visible())
            return false;
    }
    return control->width() > 0 && control->height() > 0;
}

QList<const ui::Widget *> seenControls(const ui::Form &form) {
    QList<const ui::Widget *> seen;
    const auto controls = form.controls();
    for (const ui::Control *control : controls) {
        const auto *widget = dynamic_cast<const ui::Widget *>(control);
        if (widget && !control->name().startsWith("ton"_L1) && isSeen(widget))
            seen.append(widget);
    }
    return seen;
}

QString nameOf(const ui::Widget *control) {
    return control->index() < 0 ? control->name() : u"%1(%2)"_s.arg(control->name()).arg(control->index());
}

// A caption may shrink a little, or take narrow letters, before it counts as cut.
bool isCut(const TarskButton *button) {
    constexpr double smallest = 0.75;
    const QRect box = button->captionBox();
    const double size = std::max(captionfit::smallestSize, button->fontSize() * smallest);
    const auto isWhole = [&](const QFont &font) {
        return captionfit::isWhole(button->caption(), font, box.width(), box.height() + 1);
    };
    return !box.isEmpty() && !isWhole(fonts::font(button->fontName(), size, button->fontWeight())) &&
           !isWhole(captionfit::narrowFont(size, button->fontWeight()));
}

// The titles of a list, in a row above it or in its first row.
bool hasCutTitle(const ui::GridBase *grid) {
    if (grid->name().startsWith("grd"_L1) || grid->rows() == 0)
        return false;
    const QFontMetrics letters(grid->font());
    for (int column = 0; column < grid->cols(); ++column) {
        if (grid->colWidth(column) > 0 &&
            letters.horizontalAdvance(grid->cellText(0, column)) > grid->colWidth(column))
            return true;
    }
    return false;
}

// The translation cuts the captions of labels and check boxes that do not fit.
bool isCut(const ui::Widget *control) {
    if (const auto *button = qobject_cast<const TarskButton *>(control))
        return isCut(button);
    if (const auto *grid = qobject_cast<const ui::GridBase *>(control))
        return hasCutTitle(grid);
    static const QStringList prefixes{u"lbl"_s, u"chk"_s};
    QVariant caption;
    if (!prefixes.contains(control->name().left(3)) || !ui::getByName(*control, u"Caption"_s, caption))
        return false;
    const QString whole = VarnekLan::TranslateText(control->tag());
    const QString shown = caption.toString().section(u'.', 0, 0);
    return !whole.isEmpty() && caption != whole && whole.startsWith(shown);
}

} // namespace

QStringList windowFaults(const ui::Form &form) {
    QStringList faults;
    const QList<const ui::Widget *> controls = seenControls(form);
    for (qsizetype i = 0; i < controls.size(); ++i) {
        const ui::Widget *control = controls[i];
        if (!control->parentWidget()->rect().contains(control->geometry()))
            faults.append(nameOf(control) + u" leaves its container"_s);
        if (isCut(control))
            faults.append(nameOf(control) + u" shows only a part of its text"_s);
        for (const ui::Widget *other : controls.mid(i + 1)) {
            const bool isNeighbour = other->parentWidget() == control->parentWidget();
            if (isNeighbour && other->geometry().intersects(control->geometry()) &&
                !layout::mayOverlap(*control, *other))
                faults.append(nameOf(control) + u" overlaps "_s + nameOf(other));
        }
    }
    return faults;
}
