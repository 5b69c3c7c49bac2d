#include "config/targetBoxes.h"
#include "core/common/Regional.h"
#include "core/common/modCommon.h"
#include "core/ui/colors.h"

void targetBoxes::show(const Targets &targets, const Boxes &yellow, const Boxes &green) {
    const auto fill = [](const Boxes &boxes, int color, const Targets::Together &made, float oce) {
        const double figures[] = {made.OEE, made.operativeOEE, oce};
        for (ui::TextBox *box : boxes) {
            box->setText(Regional::SafeFormatNumber(figures[box->index()], 2));
            box->setBackColor(modCommon::PresentColor(color));
            modGUI_Uti::SetContrastForeColor(box);
        }
    };
    fill(yellow, modCommon::YELLOW, targets.yellow(), targets.Y7);
    fill(green, modCommon::GREEN, targets.green(), targets.G7);
}

void targetBoxes::connectTo(ui::Form *window, const Targets &targets, const Boxes &yellow, const Boxes &green,
                            const frmConfOEEObjs::Taker &take) {
    const auto open = [window, &targets, take](int button) {
        if (button == ui::LeftButton)
            the<frmConfOEEObjs>().ShowIt(window, targets, take);
    };
    for (const Boxes *boxes : {&yellow, &green}) {
        for (ui::TextBox *box : *boxes) {
            box->setLocked(true);
            QObject::connect(box, &ui::Widget::mouseReleased, window, open);
        }
    }
}
