// Describes the controls of a window once, one line each, in nested rows and columns:
//
//     build(this, column({
//         row({label(lblUser, "lblUser", 160), text(txtUser, "txtUser")}),
//         grid(mshList, "mshList"),
//         row({space(), button(cmdLogin, "cmdLogin", IC_Connect)}),
//     }));
//
// This makes the controls, in this order, and puts them in their places at the designed size of the window.
// A size is counted along the row or column that the control stands in; without one a control has the usual
// size of its kind. Captions never decide a size, and hidden controls keep their room.
#pragma once
#include "controls/button/TarskButton.h"

#include <vector>

namespace layout {

// Takes a share of the free room; 2 * stretch takes two.
inline constexpr double stretch = -1;
// The usual size of the kind of control.
inline constexpr double usual = 0;

inline constexpr double gap = 8;     // between neighbours
inline constexpr double border = 24; // around the content of a window
inline constexpr double barSize = 24;

class Item {
public:
    enum class Kind { Control, Space, Row, Column, Layers, Fixed, Inside, Group };

    explicit Item(Kind kind, std::vector<Item> children = {});
    // A control of this name, made when the window is built.
    Item(const char *name, double size, std::function<ui::Widget *(QWidget *parent)> make);
    // A control that exists, for a second arrangement.
    explicit Item(ui::Widget *control, double size = usual);

    Item &width(double pixels);
    Item &height(double pixels);
    // Room between the children, and around them.
    Item &spacing(double pixels);
    Item &margins(double horizontal, double vertical);
    Item &margins(double all) { return margins(all, all); }

    // Size in points and strength of its letters.
    Item &letters(double points, int weight = QFont::Normal);
    // The text that becomes the caption; without this call it is the one with the control's name.
    Item &key(const QString &key);
    // The text that becomes the tool tip.
    Item &tip(const QString &key);
    Item &hidden();
    Item &disabled();
    // Anything else that the control has to be from the start.
    Item &with(std::function<void(ui::Widget &)> setting);
    // The same for each control in a row or column.
    Item &withEach(const std::function<void(ui::Widget &)> &setting);

private:
    friend class Builder;

    Kind m_kind;
    std::vector<Item> m_children;
    QString m_name;
    std::function<ui::Widget *(QWidget *)> m_make;
    std::vector<std::function<void(ui::Widget &)>> m_settings;
    double m_size = usual;
    double m_width = usual;
    double m_height = usual;
    double m_spacing = gap;
    QSizeF m_margins{0, 0};
    QRectF m_place; // of a fixed item
    ui::Widget *m_control = nullptr;

    friend Item space(double size);
    friend Item at(double left, double top, double width, double height, Item item);
};

// Makes the controls of a form or picture box and lays them out. The container takes the given inner size.
void build(ui::Widget *container, Item content, QSizeF size = {1024, 768}, double margin = border);

// Gives controls of a form that exist other places, counted at its designed size; scaling keeps them. What
// the description leaves out stays where it is; the bars of a grid follow it.
//
//     arrange(this, column({placed(txtFilter), row({placed(cmdSearch, 120), placed(cmbMachine)})}));
void arrange(ui::Form *form, Item content, double margin = border);
inline Item placed(ui::Widget *control, double size = usual) {
    return Item(control, size);
}

// Do they stand in different layers of one place?
bool mayOverlap(const ui::Widget &a, const ui::Widget &b);

Item row(std::vector<Item> children);
Item column(std::vector<Item> children);
// Controls that share a place, the first one at the bottom.
Item layers(std::vector<Item> children);
Item space(double size = stretch);
// A fixed place, counted from the corner of the surrounding room.
Item at(double left, double top, double width, double height, Item item);
// The content stands on the container, moves and hides with it.
Item inside(Item container, Item content);
// One item for each index, in the row or column around it.
Item array(int first, int last, const std::function<Item(int index)> &item);
// An entry under its label, by which messages call it.
Item field(Item label, Item entry);
// Empty for what stands under none.
QString nameOf(const ui::Widget &entry);

// Makes a control of the variable's class. All the words below do the same; a line says what it makes. Inside
// windows `control` means one that exists: `widget` is the word for those without one of their own.
struct ControlMaker {
    template <typename T>
    Item operator()(T *&variable, const char *name, double size = usual) const {
        return Item(name, size, [&variable](QWidget *parent) { return variable = new T(parent); });
    }
    // An element of a control array.
    template <typename T>
    Item operator()(ui::ControlArray<T> &elements, int index, const char *name, double size = usual) const {
        return Item(name, size, [&elements, index](QWidget *parent) {
            auto *element = new T(parent);
            elements.insert(index, element);
            return element;
        });
    }
};
inline constexpr ControlMaker control, widget, label, text, check, option, combo, list, grid, tree, picture,
    shape, line;

// The bars of a grid: withBars() below. Alone they stay hidden until ConnectGridBars() moves them
// (gridBars.h).
template <typename Bar>
Item bar(Bar *&variable, const char *name, Qt::Orientation direction) {
    return Item(name, usual,
                [=, &variable](QWidget *parent) { return variable = new Bar(direction, parent); })
        .hidden();
}
template <typename Bar>
Item bar(ui::ControlArray<Bar> &elements, int index, const char *name, Qt::Orientation direction) {
    return Item(name, usual,
                [=, &elements](QWidget *parent) {
                    auto *element = new Bar(direction, parent);
                    elements.insert(index, element);
                    return element;
                })
        .hidden();
}
template <typename Bar>
Item verticalBar(Bar *&variable, const char *name) {
    return bar(variable, name, Qt::Vertical).width(barSize);
}
template <typename Bar>
Item horizontalBar(Bar *&variable, const char *name) {
    return bar(variable, name, Qt::Horizontal).height(barSize);
}
template <typename Bar>
Item verticalBar(ui::ControlArray<Bar> &elements, int index, const char *name) {
    return bar(elements, index, name, Qt::Vertical).width(barSize);
}
template <typename Bar>
Item horizontalBar(ui::ControlArray<Bar> &elements, int index, const char *name) {
    return bar(elements, index, name, Qt::Horizontal).height(barSize);
}

// To be called when the last of a grid, its vertical and its horizontal bar has been made.
void connectBars(ui::Widget &horizontal);

// A grid under its titles.
template <typename Titles, typename Grid>
Item titledGrid(Titles *&titles, const char *titlesName, Grid *&data, const char *name) {
    return column({grid(titles, titlesName), grid(data, name)}).spacing(0);
}
// A grid, with titles or without, and the bars `scrVert` and `scrHoriz` as one item. The bars take room from
// the grid when it needs them, and all follow each other:
//     withBars(titledGrid(grtUnits, "grtUnits", grdUnits, "grdUnits"), scrVert, scrHoriz)
template <typename Bar>
Item withBars(Item grid, Bar *&vertical, Bar *&horizontal) {
    return layers({std::move(grid), verticalBar(vertical, "scrVert"),
                   horizontalBar(horizontal, "scrHoriz").with(&connectBars)});
}
// The same in a window with several grids, whose bars are arrays.
template <typename Bar>
Item withBars(Item grid, ui::ControlArray<Bar> &vertical, ui::ControlArray<Bar> &horizontal, int index) {
    return layers({std::move(grid), verticalBar(vertical, index, "scrVert"),
                   horizontalBar(horizontal, index, "scrHoriz").with(&connectBars)});
}

// A push button with an icon above or beside its caption.
inline Item withIcon(Item button, int icon) {
    return button.with([icon](ui::Widget &made) { static_cast<TarskButton &>(made).setIcon(icon); });
}
inline Item button(TarskButton *&variable, const char *name, int icon = IC_None, double size = usual) {
    return withIcon(control(variable, name, size), icon);
}
inline Item button(ui::ControlArray<TarskButton> &elements, int index, const char *name, int icon = IC_None,
                   double size = usual) {
    return withIcon(control(elements, index, name, size), icon);
}

} // namespace layout
