#include "core/ui/lists.h"
#include "core/ui/gridBars.h"

namespace VarnekUti {

QStringList textsOfCodes(const std::function<QString(int)> &textOf) {
    QStringList texts;
    for (int code = 0; code <= 255; ++code) {
        const QString text = textOf(code);
        if (text.isEmpty())
            break;
        texts << text;
    }
    return texts;
}

QString GetListSelection(const ui::ListBox *list) {
    return modGUI_Uti::SelectedListTexts(list, list->listCount()).join(u',');
}

void ClearListSelection(ui::ListBox *list) {
    for (int index = 0; index < list->listCount(); ++index)
        list->setSelected(index, false);
}

void SelectListItems(ui::ListBox *list, const QString &items) {
    ClearListSelection(list);
    for (const QString &item : items.split(u',', Qt::SkipEmptyParts))
        list->setSelected(list->indexOf(item), true);
}

Command KeyCodeToCommand(int keyCode) {
    static const QHash<int, Command> commands{
        {ui::KeyEnter, CommandEnter},       {ui::KeyEscape, CommandEscape}, {ui::KeyPageUp, CommandPageUp},
        {ui::KeyPageDown, CommandPageDown}, {ui::KeyLeft, CommandLeft},     {ui::KeyUp, CommandUp},
        {ui::KeyRight, CommandRight},       {ui::KeyDown, CommandDown},     {ui::KeyF1, CommandF1},
        {ui::KeyF1 + 1, CommandF2},         {ui::KeyF1 + 2, CommandF3},     {ui::KeyF1 + 3, CommandPageDown},
        {ui::KeyF1 + 4, CommandF5},
    };
    return commands.value(keyCode, NoCommand);
}

} // namespace VarnekUti
