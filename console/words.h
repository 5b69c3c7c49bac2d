// Words for the console's windows: controls with English texts, at the size for mouse and keys.
#pragma once
#include "console/ConsoleWindow.h"
#include "console/Option.h"
#include "platform/ui/Label.h"
#include "platform/ui/ListView.h"

namespace console {

constexpr double letters = 9.75;

inline layout::Item worded(layout::Item item, const QString &text) {
    return item.key({}).letters(letters).with(
        [text](ui::Widget &made) { ui::setByName(made, QStringLiteral("Caption"), text); });
}

inline layout::Item command(layout::Item button, const QString &text, double width, double height = 28) {
    return worded(std::move(button), text).width(width).height(height).with([](ui::Widget &made) {
        made.setEnabled(true);
    });
}

// Beside the sign on the picture of the first windows.
inline layout::Item programTitle(ui::Label *&name, ui::Label *&program) {
    return layout::column(
               {worded(layout::label(name, "lblName", 48), QStringLiteral("tarsk Z9"))
                    .letters(27, QFont::Medium),
                worded(layout::label(program, "Label1", 32), QStringLiteral("Console")).letters(15)})
        .spacing(0);
}

inline layout::Item listView(ui::ListView *&list, const char *name) {
    return layout::grid(list, name).with([](ui::Widget &made) {
        made.setFontTo(QStringLiteral("AFPalmHR"), 18); // 13 pixels
        static_cast<ui::ListView &>(made).setRowHeightMin(22);
    });
}

} // namespace console
