// Fills and searches combo and list boxes, and other small helpers for entries.
#pragma once
#include "core/common/modCommon.h"
#include "core/system/ProgramState.h"
#include "platform/ui/ListBox.h"
#include "platform/ui/TextBox.h"

namespace VarnekUti {

// Each row (cells separated by tabs) becomes its first cell, "-" and its second cell.
template <typename Box>
void FillListFromRows(const QStringList &rows, Box *box) {
    QStringList items;
    for (const QString &row : rows)
        items.append(row.split(u'\t').first(std::min<qsizetype>(2, row.count(u'\t') + 1)).join(u'-'));
    box->addItems(items);
}

template <typename Box, typename Condition>
int findItem(const Box *box, Condition isWanted) {
    for (int index = 0; index < box->listCount(); ++index) {
        if (isWanted(box->list(index)))
            return index;
    }
    return -1;
}

// The first item that is the text (exact) or begins with it; -1 when there is none.
template <typename Box>
int FindListItem(const QString &text, const Box *box, bool exact) {
    return findItem(box, [&](const QString &item) { return exact ? item == text : item.startsWith(text); });
}

// The first item that is the code (exact) or begins with the code and "-"; -1 when there is none.
template <typename Box>
int FindCodeItem(const QString &code, const Box *box, bool exact) {
    return exact ? FindListItem(code, box, true) : FindListItem(code + u'-', box, false);
}

// False, and the selection stays, when there is no such item.
template <typename Box>
bool SelectListItem(const QString &text, Box *box, bool exact) {
    const int index = FindListItem(text, box, exact);
    if (index >= 0)
        box->setListIndex(index);
    return index >= 0;
}

// False, and nothing is selected, when there is no such item.
template <typename Box>
bool SelectCodeItem(const QString &code, Box *box, bool exact) {
    const int index = FindCodeItem(code, box, exact);
    box->setListIndex(index);
    return index >= 0;
}

// Back to the first item, which asks for a choice.
template <typename Box>
void ResetListSelection(Box *box) {
    constexpr int needsChoice = 7;
    box->setListIndex(0);
    box->setForeColor(modCommon::PresentColor(needsChoice));
}

// Selections of lists that allow several: comma lists of the items' texts.
QString GetListSelection(const ui::ListBox *list);
void ClearListSelection(ui::ListBox *list);
void SelectListItems(ui::ListBox *list, const QString &items);

inline void SelectAllText(ui::TextBox *box) {
    box->setSelStart(0);
    box->setSelLength(int(box->text().size()));
}

// From 0 to the first code without a text.
QStringList textsOfCodes(const std::function<QString(int)> &textOf);

// What a key does on the screens that are worked by keys.
enum Command {
    NoCommand = 0,
    CommandF5 = 1,
    CommandLeft = 2,
    CommandRight = 3,
    CommandF3 = 4,
    CommandEnter = 7,
    CommandUp = 8,
    CommandDown = 9,
    CommandPageUp = 10,
    CommandPageDown = 11, // F4 too
    CommandF2 = 12,
    CommandF1 = 14,
    CommandEscape = 15
};
Command KeyCodeToCommand(int keyCode);

} // namespace VarnekUti
