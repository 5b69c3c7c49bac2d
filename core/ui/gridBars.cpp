/*
 * Keeps separate scroll bars in step with grids, and handles focus, rows and list selections.
 * ConnectGridBars wires the signals: a moved bar scrolls the grid, a scrolled grid moves bars and
 * titles, and a change of extent queues one run of syncBars. That run decides which bars are
 * needed, and ShowHorizontalBar and ShowVerticalBar take their room from the grid or give it back.
 * The bar's tag records that the room is taken, so repeated runs don't shrink the grid again.
 * SyncGridScrollBars and SyncFlexGridScrollBars run the same steps at once.
 */
#include "core/ui/gridBars.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/ui/lists.h"
#include "platform/ui/Form.h"
#include "platform/ui/Label.h"

#include <QApplication>

using namespace Qt::StringLiterals;

namespace modGUI_Uti {

namespace {

// The tag of a bar tells that the grid has given it room; the bar itself may be hidden with its form.
const QString inUse = u"1"_s;

bool isInUse(const ui::ScrollBar *bar) {
    return bar && bar->tag() == inUse;
}

// True when the state has changed.
bool setInUse(ui::ScrollBar *bar, bool on) {
    if (isInUse(bar) == on)
        return false;
    bar->setTag(on ? inUse : QString());
    bar->setVisible(on);
    return true;
}

constexpr auto barsProperty = "connectedBars";

void setRange(ui::ScrollBar *bar, int first, int last, int page, int value) {
    bar->setMin(first);
    bar->setMax(std::max(first, last));
    bar->setLargeChange(std::max(1, page));
    bar->setValue(value);
}

// The grid may have grown since the bar got its range: a bar that can't follow would pull it back.
void showPlace(ui::ScrollBar *bar, int last, int value) {
    // Raised but not lowered here: a maximum of 40 becomes 55 for last = 55 and stays 40 for last
    // = 30, until syncBars sets the exact range.
    bar->setMax(std::max(bar->max(), last));
    bar->setValue(value);
}

ui::Control *activeControl() {
    const auto *form = qobject_cast<ui::Form *>(QApplication::activeWindow());
    return form ? form->activeControl() : nullptr;
}

// A vertical bar takes width, which may call for a horizontal one, and the other way round.
void syncBars(ui::GridBase *grid, ui::TitleGrid *titles, ui::ScrollBar *horizontal, ui::ScrollBar *vertical,
              const ui::Widget *corner) {
    const int firstRow = qobject_cast<ui::FlexGrid *>(grid) ? 1 : 0;
    const ui::RedrawOff quiet(*grid);
    // Noted before a bar takes room, because lastTopRow changes with the grid's height. If it goes
    // from 10 to 11, a grid that stood at 10 is moved to 11 and still shows its end. A grid at its
    // first row is left out, or it would jump down when a bar appears.
    const bool showsEnd = grid->topRow() > firstRow && grid->topRow() == grid->lastTopRow();
    if (horizontal)
        ShowHorizontalBar(grid, horizontal, vertical, grid->lastLeftCol() > 0);
    if (vertical) {
        ShowVerticalBar(grid, titles, vertical, horizontal, corner || grid->lastTopRow() > firstRow);
        if (horizontal)
            ShowHorizontalBar(grid, horizontal, vertical, grid->lastLeftCol() > 0);
        if (showsEnd) // a bar has taken the room of the last rows
            grid->setTopRow(grid->lastTopRow());
        setRange(vertical, firstRow, grid->lastTopRow(), grid->visibleRows(), grid->topRow());
    }
    // Done after the Show functions, which stretch the bar down to the grid's lower edge; here it
    // ends one pixel above the corner.
    if (corner && vertical)
        vertical->setHeight(corner->top() - 1 - vertical->top());
    // The page is the number of columns from the last possible left one to the end: of 12 columns
    // with lastLeftCol 8, it is 4.
    if (horizontal)
        setRange(horizontal, 0, grid->lastLeftCol(), grid->cols() - grid->lastLeftCol(), grid->leftCol());
}

void syncFromTheLeft(ui::GridBase *grid, ui::TitleGrid *titles, ui::ScrollBar *horizontal,
                     ui::ScrollBar *vertical, const ui::Widget *corner) {
    // The column is reset before measuring; a grid without a horizontal bar keeps its column.
    if (horizontal)
        grid->setLeftCol(0);
    syncBars(grid, titles, horizontal, vertical, corner);
}

} // namespace

bool SafeSetFocus(ui::Widget *control) {
    if (control->name().startsWith("grd"_L1) || !control->visible() || !control->enabled())
        return false;
    // Comes before the check of the active control, so a box that already has the focus is
    // prepared too.
    if (auto *box = dynamic_cast<ui::TextBox *>(control))
        box->selectAtNextPress();
    // A window that has just opened is not active yet; it would give the keys to its first control.
    const ui::Control *active = activeControl();
    if (active && active->name() == control->name())
        return false;
    control->setFocus();
    return true;
}

// The handlers keep plain pointers to titles, bars and corner, so these must live as long as the
// grid sends signals. Each of the four may be null.
void ConnectGridBars(ui::GridBase *grid, ui::TitleGrid *titles, ui::ScrollBar *horizontal,
                     ui::ScrollBar *vertical, ui::Widget *corner) {
    const auto follow = [grid](ui::ScrollBar *bar, void (ui::GridBase::*scroll)(int)) {
        const auto moveGrid = [=] { (grid->*scroll)(bar->value()); };
        QObject::connect(bar, &ui::ScrollBar::changed, grid, moveGrid);
        QObject::connect(bar, &ui::ScrollBar::scrolled, grid, moveGrid);
    };
    if (vertical) {
        follow(vertical, &ui::GridBase::setTopRow);
        QObject::connect(grid, &ui::GridBase::scrolled, vertical,
                         [=] { showPlace(vertical, grid->lastTopRow(), grid->topRow()); });
    }
    if (horizontal) {
        follow(horizontal, &ui::GridBase::setLeftCol);
        QObject::connect(grid, &ui::GridBase::scrolled, horizontal,
                         [=] { showPlace(horizontal, grid->lastLeftCol(), grid->leftCol()); });
    }
    if (titles)
        QObject::connect(grid, &ui::GridBase::scrolled, titles, [=] { titles->setLeftCol(grid->leftCol()); });

    grid->setProperty(barsProperty, QVariant::fromValue(QObjectList{horizontal, vertical}));
    // Once after many changes, and before the next picture.
    const auto sync = [=] {
        if (grid->visible())
            syncBars(grid, titles, horizontal, vertical, corner);
        // A hidden grid takes its bars along but leaves their tags, so the room still counts as
        // taken.
        for (ui::ScrollBar *bar : {horizontal, vertical}) {
            if (bar)
                bar->setVisible(grid->visible() && isInUse(bar));
        }
    };
    const auto isAsked = std::make_shared<bool>(false);
    QObject::connect(grid, &ui::GridBase::extentChanged, grid, [=] {
        if (std::exchange(*isAsked, true))
            return;
        QMetaObject::invokeMethod(
            grid,
            [=] {
                *isAsked = false;
                // The flag is down before sync runs, so a change of extent that sync itself causes
                // can ask for another run.
                sync();
            },
            Qt::QueuedConnection);
    });
}

// Clears the tags and hides the bars without giving the grid its room back. Use it where the grid
// gets its size anew: the next run takes room from whatever size it finds.
void ReleaseBars(ui::GridBase *grid) {
    const auto bars = grid->property(barsProperty).value<QObjectList>();
    for (QObject *object : bars) {
        if (auto *bar = qobject_cast<ui::ScrollBar *>(object))
            setInUse(bar, false);
    }
}

void ShowHorizontalBar(ui::GridBase *grid, ui::ScrollBar *horizontal, ui::ScrollBar *vertical, bool show) {
    if (setInUse(horizontal, show)) {
        // A grid 300 high with a bar of 17 shrinks to 283 and returns to 300 when the bar goes.
        grid->setHeight(grid->height() + (show ? -horizontal->height() : horizontal->height()));
        if (vertical)
            vertical->setHeight(grid->top() + grid->height() - vertical->top());
    }
    horizontal->moveTo(grid->left(), grid->top() + grid->height(), grid->width(), horizontal->height());
}

void ShowVerticalBar(ui::GridBase *grid, ui::TitleGrid *titles, ui::ScrollBar *vertical,
                     ui::ScrollBar *horizontal, bool show) {
    const bool hasChanged = setInUse(vertical, show);
    if (show) {
        const int top = titles ? titles->top() : grid->top();
        vertical->setTop(top);
        // Titles at 100 and a grid at 120, 200 high, give 120 + 200 - 100 = 220. This is set even
        // without a change of state, as the horizontal bar may have altered the grid's height.
        vertical->setHeight(grid->top() + grid->height() - top);
    }
    if (!hasChanged)
        return;
    grid->setWidth(grid->width() + (show ? -vertical->width() : vertical->width()));
    if (titles)
        titles->setWidth(grid->width());
    if (horizontal)
        horizontal->setWidth(grid->width());
    vertical->setLeft(grid->left() + grid->width());
}

void SyncGridScrollBars(ui::ListGrid *grid, ui::TitleGrid *titles, ui::ScrollBar *horizontal,
                        ui::ScrollBar *vertical, ui::Widget *corner) {
    syncFromTheLeft(grid, titles, horizontal, vertical, corner);
}

void SyncFlexGridScrollBars(ui::FlexGrid *grid, ui::ScrollBar *horizontal, ui::ScrollBar *vertical) {
    syncFromTheLeft(grid, nullptr, horizontal, vertical, nullptr);
}

void SelectGridRow(ui::FlexGrid *grid, int row) {
    if (row >= grid->rows())
        return;
    grid->setTopRow(row);
    grid->setRow(row);
    grid->setCol(0);
    grid->setRowSel(row);
    grid->setColSel(grid->cols() - 1);
}

QList<QStringList> GridToArray(const ui::GridBase *grid) {
    QList<QStringList> cells;
    for (int row = 0; row < grid->rows(); ++row)
        cells.append(grid->rowText(row).split(u'\t'));
    return cells;
}

void SymbolFontFirstColumn(ui::FlexGrid *grid) {
    const ui::RedrawOff quiet(*grid);
    for (int row = 1; row < grid->rows(); ++row) {
        if (!grid->cellText(row, 0).isEmpty())
            grid->setCellFont(row, 0, u"Wingdings"_s, 8);
    }
}

void SetHeightByRows(ui::Widget *control, int height, int rows) {
    constexpr int step = 8;
    // The present height picks the direction: exactly `height` opens, another one closes. With
    // height 20 and rows 3 it shows 20, 28, 36, 44, 52 and then 60; the last step stands outside
    // the loop because the distance needn't be a multiple of 8.
    const bool opens = control->height() == height;
    const int open = height * rows;
    auto *label = qobject_cast<ui::Label *>(control);
    if (opens)
        control->bringToFront();
    if (label)
        label->setCovering(true);
    const auto show = [control](int pixels) {
        control->setHeight(pixels);
        control->repaintNow();
    };
    for (int way = 0; way < open - height; way += step)
        show(opens ? height + way : open - way);
    show(opens ? open : height);
    if (label)
        label->setCovering(opens);
}

QStringList SelectedListTexts(const ui::ListBox *list, int maximum) {
    QStringList texts;
    for (int index = 0; index < list->listCount(); ++index) {
        if (!list->isSelected(index))
            continue;
        texts.append(list->list(index));
        if (texts.size() >= maximum)
            break;
    }
    return texts;
}

// The caller keeps `stamps` between calls, one text per list entry; an empty one marks an entry
// whose selection has not been timed yet.
void LimitListSelection(ui::ListBox *list, int maximum, QStringList &stamps) {
    QList<int> selected;
    QSet<int> touchedNow; // perhaps in the same second as others
    stamps.resize(list->listCount());
    for (int index = 0; index < list->listCount(); ++index) {
        if (!list->isSelected(index)) {
            stamps[index].clear();
            continue;
        }
        selected.append(index);
        if (stamps[index].isEmpty()) {
            stamps[index] = VarnekUtiCommon::GetNowStamp();
            touchedNow.insert(index);
        }
    }
    if (selected.isEmpty() && list->listIndex() != -1 && list->listCount() > 0)
        list->setSelected(0, true);
    // The oldest go first; of equal ones the later in the list.
    const auto age = [&](int index) { return std::tuple(touchedNow.contains(index), stamps[index], -index); };
    std::sort(selected.begin(), selected.end(), [&](int a, int b) { return age(a) < age(b); });
    for (qsizetype i = 0; i < selected.size() - std::max(0, maximum); ++i) {
        list->setSelected(selected[i], false);
        stamps[selected[i]].clear();
    }
}

void PlaceFoldingList(ui::ListBox *list, TarskButton *more, const ui::Widget *beside, int edge, bool isOpen) {
    constexpr int frame = 4;
    const int resting = beside->height(), row = resting - frame;
    const int top = beside->top();
    // An edge above the top makes the list grow upwards. Take top 100, resting height 24 and 5
    // entries, so open it wants 5 * 20 + 4 = 104. Edge 300 leaves 200: it gets 104, from 100 down.
    // Edge 40 leaves 100 + 24 - 40 = 84: it gets 84 and starts at 40.
    const bool reachesUp = edge < top;
    const int room = reachesUp ? top + resting - edge : edge - top;
    const int height = std::min(row * (isOpen ? std::max(1, list->listCount()) : 1) + frame, room);
    list->setRowHeight(row);
    list->moveTo(list->left(), reachesUp ? top + resting - height : top, list->width(), height);
    list->bringToFront();
    more->setCaption(isOpen ? u"-"_s : u"+"_s);
    int first = 0;
    while (first < list->listCount() && !list->isSelected(first))
        ++first;
    // A closed list has room for one row, so it is scrolled to the first selected entry.
    if (!isOpen && first < list->listCount())
        list->setTopIndex(first);
}

bool SelectListItemByText(const QString &text, ui::ListBox *list, bool exact) {
    const int index = VarnekUti::FindListItem(text, list, exact);
    if (index >= 0)
        list->setSelected(index, true);
    return index >= 0;
}

} // namespace modGUI_Uti
