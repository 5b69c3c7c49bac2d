/*
 * Shows the yellow and green limits of three figures in pairs of locked boxes. The numbers live in
 * m_targets, and show() writes them into the boxes. connectTo() goes through the boxes, so they
 * must exist by then; a left press opens the window for the limits, whose result comes back
 * through OEEObjsUpdate().
 */
#include "config/TargetBoxes.h"
#include "core/common/Regional.h"
#include "core/common/modCommon.h"
#include "core/ui/colors.h"

layout::Item TargetBoxes::figure(Figure figure) {
    using namespace layout;
    Item name = figure == OEE            ? label(lblOEE, "lblOEE")
                : figure == OperativeOEE ? label(lblOEEOperative, "lblOEEOperative")
                                         : label(lblOCE, "lblOCE");
    return field(std::move(name),
                 row({text(txtY, figure, "txtY").width(stretch), text(txtG, figure, "txtG").width(stretch)})
                     .spacing(4));
}

void TargetBoxes::connectTo(ui::Form *window, std::function<void()> edited) {
    m_edited = std::move(edited);
    const auto open = [this, window](int button) {
        if (button == ui::LeftButton)
            the<frmConfOEEObjs>().ShowIt(window, m_targets,
                                         [this](const Targets &targets) { OEEObjsUpdate(targets); });
    };
    for (const auto *boxes : {&txtY, &txtG}) {
        for (ui::TextBox *box : *boxes) {
            box->setLocked(true);
            QObject::connect(box, &ui::Widget::mouseReleased, window, open);
        }
    }
}

void TargetBoxes::show() {
    const auto fill = [](const auto &boxes, int color, const Targets::Together &made, float oce) {
        // In the order of the enum Figure, because the index of a box picks its number: box 1
        // shows operativeOEE.
        const double figures[] = {made.OEE, made.operativeOEE, oce};
        for (ui::TextBox *box : boxes) {
            box->setText(Regional::SafeFormatNumber(figures[box->index()], 2));
            box->setBackColor(modCommon::PresentColor(color));
            modGUI_Uti::SetContrastForeColor(box);
        }
    };
    fill(txtY, modCommon::YELLOW, m_targets.yellow(), m_targets.Y7);
    fill(txtG, modCommon::GREEN, m_targets.green(), m_targets.G7);
}

void TargetBoxes::OEEObjsUpdate(const Targets &targets) {
    set(targets);
    show();
    // Called without a test, and an empty std::function would throw: connectTo() must have been
    // given a real one.
    m_edited();
}

QList<ui::Widget *> TargetBoxes::boxes() const {
    QList<ui::Widget *> boxes;
    for (const int figure : {OEE, OperativeOEE, OCE})
        boxes << txtY(figure) << txtG(figure);
    return boxes;
}

ui::TextBox *TargetBoxes::greenBelowYellow() const {
    for (const int figure : {OEE, OperativeOEE}) {
        // Compares the texts as shown, with two decimals. Yellow 80 and green 75 give the green
        // box; equal limits pass. OCE isn't compared.
        if (Regional::CSafeSng(txtY(figure)->text()) > Regional::CSafeSng(txtG(figure)->text()))
            return txtG(figure);
    }
    return nullptr;
}
