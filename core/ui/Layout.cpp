/*
 * Turns a tree of items into controls with places. Both build and arrange walk the tree twice:
 * Builder::make creates the controls in order, runs their settings and notes their layers, then
 * Builder::arrange divides the room and hands each control with its rectangle to a Placing. For
 * build that is moveControl, which moves the control at once; arrange collects the places and
 * passes them on together. The making has to come first, since it sets the m_control that the
 * second walk uses.
 */
#include "core/ui/Layout.h"
#include "core/ui/formSize.h"
#include "core/ui/gridBars.h"
#include "platform/ui/Form.h"
#include "platform/ui/Label.h"
#include "platform/ui/Shape.h"

using namespace Qt::StringLiterals;

namespace layout {

namespace {

// Both names are dynamic properties of the made controls, because the items are gone once a window
// is built. mayOverlap reads this one, nameOf the next.
constexpr auto layerProperty = "layoutLayer";
constexpr auto labelProperty = "layoutLabel";
constexpr double touchHeight = 44;
constexpr double gridRow = 23;

// Width and height are pixels, or a share of the free room when negative. A fontSize of 0 leaves
// the control the font size it has.
struct KindSize {
    QLatin1StringView prefix;
    double width;
    double height;
    double fontSize; // points
};

// Captions are 13 pixels high, buttons 15, entries 16.
constexpr KindSize kinds[] = {
    {"lbl"_L1, stretch, 20, 9.75},           {"txt"_L1, stretch, touchHeight, 12},
    {"cmb"_L1, stretch, touchHeight, 12},    {"chk"_L1, stretch, touchHeight, 11.25},
    {"rbu"_L1, stretch, touchHeight, 11.25}, {"cmd"_L1, 152, touchHeight, 11.25},
    {"gra"_L1, touchHeight, touchHeight, 0}, {"grt"_L1, stretch, gridRow, 0},
    {"grd"_L1, stretch, stretch, 0},         {"msh"_L1, stretch, stretch, 0},
    {"scr"_L1, stretch, stretch, 0},         {"dtp"_L1, stretch, touchHeight, 12},
    {"lst"_L1, stretch, stretch, 12},        {"tre"_L1, stretch, stretch, 12},
};

// The first three letters of the name decide, not the class. A control with another prefix
// stretches in both directions and keeps its font size.
const KindSize &kindOf(const QString &name) {
    static constexpr KindSize other{""_L1, stretch, stretch, 0};
    const auto found = std::find_if(std::begin(kinds), std::end(kinds),
                                    [&](const KindSize &kind) { return name.startsWith(kind.prefix); });
    return found == std::end(kinds) ? other : *found;
}

bool hasCaption(const QString &name) {
    static const QStringList prefixes{u"lbl"_s, u"cmd"_s, u"chk"_s, u"rbu"_s};
    return prefixes.contains(name.left(3));
}

Qt::Orientation other(Qt::Orientation direction) {
    return direction == Qt::Horizontal ? Qt::Vertical : Qt::Horizontal;
}

double along(Qt::Orientation direction, const QSizeF &size) {
    return direction == Qt::Horizontal ? size.width() : size.height();
}

} // namespace

// A group dissolves into the line around it: array(0, 2, ...) in a row gives the row three more
// children, with the row's spacing between them. One level is enough, as a group inside a group
// was dissolved when the outer one was constructed. Sizes and margins given to the group itself
// are lost.
Item::Item(Kind kind, std::vector<Item> children) : m_kind(kind) {
    for (Item &child : children) {
        if (child.m_kind == Kind::Group)
            std::move(child.m_children.begin(), child.m_children.end(), std::back_inserter(m_children));
        else
            m_children.push_back(std::move(child));
    }
}

Item::Item(const char *name, double size, std::function<ui::Widget *(QWidget *)> make)
    : m_kind(Kind::Control), m_name(QString::fromLatin1(name)), m_make(std::move(make)), m_size(size) {
    // This is the first setting, so a later call of key() replaces it.
    if (hasCaption(m_name))
        key(m_name);
}

// There is no m_make here, and the control must exist already because its name is read at once. It
// gets no key either, so its caption stays.
Item::Item(ui::Widget *control, double size)
    : m_kind(Kind::Control), m_name(control->name()), m_size(size), m_control(control) {}

Item &Item::width(double pixels) {
    m_width = pixels;
    return *this;
}

Item &Item::height(double pixels) {
    m_height = pixels;
    return *this;
}

Item &Item::spacing(double pixels) {
    m_spacing = pixels;
    return *this;
}

Item &Item::margins(double horizontal, double vertical) {
    m_margins = {horizontal, vertical};
    return *this;
}

Item &Item::letters(double points, int weight) {
    return with([=](ui::Widget &control) {
        control.setFontSize(points);
        control.setFontWeight(weight);
    });
}

Item &Item::key(const QString &key) {
    return with([key](ui::Widget &control) { control.setTag(key); });
}

Item &Item::tip(const QString &key) {
    return with([key](ui::Widget &control) { control.setToolTipText(key); });
}

Item &Item::hidden() {
    return with([](ui::Widget &control) { control.setVisible(false); });
}

Item &Item::disabled() {
    return with([](ui::Widget &control) { control.setEnabled(false); });
}

// Settings run when the control is made, in the order in which they were added; of two that set
// the same thing the later one wins.
Item &Item::with(std::function<void(ui::Widget &)> setting) {
    m_settings.push_back(std::move(setting));
    return *this;
}

// Rows and columns keep the setting too, but it has no effect there: Builder::make runs settings
// for controls only.
Item &Item::withEach(const std::function<void(ui::Widget &)> &setting) {
    for (Item &child : m_children)
        child.withEach(setting);
    return with(setting);
}

Item row(std::vector<Item> children) {
    return Item(Item::Kind::Row, std::move(children));
}
Item column(std::vector<Item> children) {
    return Item(Item::Kind::Column, std::move(children));
}
Item layers(std::vector<Item> children) {
    return Item(Item::Kind::Layers, std::move(children));
}

Item space(double size) {
    Item item(Item::Kind::Space);
    item.m_size = size;
    return item;
}

Item at(double left, double top, double width, double height, Item item) {
    Item fixed(Item::Kind::Fixed, {std::move(item)});
    fixed.m_place = {left, top, width, height};
    return fixed;
}

Item inside(Item container, Item content) {
    // The container must come first, since Builder::make uses it as the parent of the content.
    return Item(Item::Kind::Inside, {std::move(container), std::move(content)});
}

Item array(int first, int last, const std::function<Item(int)> &item) {
    std::vector<Item> elements;
    // Both ends are included; a last below first gives no items.
    for (int index = first; index <= last; ++index)
        elements.push_back(item(index));
    return Item(Item::Kind::Group, std::move(elements));
}

Item field(Item label, Item entry) {
    // Neither control exists yet, so both settings share a pointer that is filled later. The
    // column makes the label first, and so the pointer is set by the time the entry's controls
    // store it.
    const auto name = std::make_shared<QObject *>();
    label.with([name](ui::Widget &made) { *name = &made; });
    entry.withEach([name](ui::Widget &made) { made.setProperty(labelProperty, QVariant::fromValue(*name)); });
    return column({std::move(label), std::move(entry)}).spacing(4);
}

QString nameOf(const ui::Widget &entry) {
    // The caption is read at each call and so follows a change of the label's text. The colon at
    // its end is dropped: "User:" gives "User".
    const auto *label = qobject_cast<ui::Label *>(entry.property(labelProperty).value<QObject *>());
    QString name = label ? label->caption() : QString();
    if (name.endsWith(u':'))
        name.chop(1);
    return name;
}

// Told of each control and its place in its container.
using Placing = std::function<void(ui::Widget &control, const QRectF &place)>;

// Makes the controls of an item, then finds their places. A length is in pixels, or in shares of the free
// room when it is negative.
class Builder {
public:
    // layer names the places in layered items that the item stands in, each as "number:layer/".
    static void make(Item &item, QWidget *parent, const QString &layer = {}) {
        if (item.m_kind == Item::Kind::Control) {
            makeControl(item, parent);
            item.m_control->setProperty(layerProperty, layer);
            return;
        }
        // The count runs on through all windows, so no two layered items share a number.
        static int layeredItems = 0;
        const int number = item.m_kind == Item::Kind::Layers ? ++layeredItems : 0;
        for (size_t i = 0; i < item.m_children.size(); ++i) {
            // A control in the second layer of item 3 gets "3:1/"; with another layered item
            // inside that layer the path grows to "3:1/4:0/". Other kinds pass the path on
            // unchanged.
            make(item.m_children[i], parent, number ? layer + u"%1:%2/"_s.arg(number).arg(i) : layer);
            // From here on the content is made as a child of the container, which therefore has to
            // be a control itself.
            if (item.m_kind == Item::Kind::Inside)
                parent = item.m_children.front().m_control;
        }
    }

    explicit Builder(Placing place) : m_place(std::move(place)) {}

    void arrange(const Item &item, const QRectF &room) const {
        switch (item.m_kind) {
        case Item::Kind::Control:
            m_place(*item.m_control, room);
            break;
        case Item::Kind::Space:
            break;
        case Item::Kind::Row:
            arrangeInLine(item, Qt::Horizontal, room);
            break;
        case Item::Kind::Inside:
            arrange(item.m_children.front(), room);
            // Children of the container count from its own corner, so the room starts at 0, 0
            // again.
            arrange(item.m_children.back(), {QPointF(0, 0), room.size()});
            break;
        case Item::Kind::Fixed:
            // With the room's corner at 24, 24, a place at 10, 20 becomes 34, 44.
            arrange(item.m_children.front(), item.m_place.translated(room.topLeft()));
            break;
        case Item::Kind::Layers:
            // Every layer starts in the same corner and fills the room unless it has a width or
            // height of its own.
            for (const Item &child : item.m_children) {
                const double width = child.m_width > 0 ? child.m_width : room.width();
                const double height = child.m_height > 0 ? child.m_height : room.height();
                arrange(child, {room.x(), room.y(), width, height});
            }
            break;
        default:
            arrangeInLine(item, Qt::Vertical, room);
        }
    }

private:
    static void makeControl(Item &item, QWidget *parent) {
        // A control that already exists keeps its name and font size; only the settings apply to
        // it.
        if (!item.m_control) {
            item.m_control = item.m_make(parent);
            item.m_control->setName(item.m_name);
            if (const double size = kindOf(item.m_name).fontSize; size > 0)
                item.m_control->setFontSize(size);
        }
        // These run after the usual font size was set, so that letters() can replace it.
        for (const auto &setting : item.m_settings)
            setting(*item.m_control);
    }

    // The item's own width or height goes first, then the size, which counts only along the
    // parent's line, then the kind or the children. A label of size 160 in a row is 160 wide and
    // keeps its usual height of 20; in a column the 160 would be its height.
    static double length(const Item &item, Qt::Orientation direction, Qt::Orientation parentLine) {
        if (const double given = direction == Qt::Horizontal ? item.m_width : item.m_height; given != usual)
            return given;
        if (direction == parentLine && item.m_size != usual)
            return item.m_size;
        switch (item.m_kind) {
        case Item::Kind::Control: {
            const KindSize &kind = kindOf(item.m_name);
            return along(direction, {kind.width, kind.height});
        }
        case Item::Kind::Space:
            // Only across its line does a space get here without a size; it then adds nothing to
            // the thickness of the line.
            return 0;
        case Item::Kind::Fixed:
            // The offset counts too: a place at 10, 20 of 100 by 50 needs 110 by 70.
            return direction == Qt::Horizontal ? item.m_place.right() : item.m_place.bottom();
        case Item::Kind::Inside:
            return length(item.m_children.front(), direction, parentLine);
        case Item::Kind::Row:
            return lengthOfLine(item, direction, Qt::Horizontal);
        default:
            return lengthOfLine(item, direction, Qt::Vertical);
        }
    }

    static double spacingOf(const Item &item) {
        // Without this test the unsigned size() - 1 would wrap round to a huge number for an empty
        // item.
        return item.m_children.empty() ? 0 : item.m_spacing * double(item.m_children.size() - 1);
    }

    static double lengthOfLine(const Item &item, Qt::Orientation direction, Qt::Orientation line) {
        // Along the line the children add up, across it the largest decides; layers lie on each
        // other, so for them the largest decides in both directions. A label of 20 over an entry
        // of 44 with a spacing of 4 is 68 high.
        const bool adds = direction == line && item.m_kind != Item::Kind::Layers;
        double total = adds ? spacingOf(item) : 0;
        for (const Item &child : item.m_children) {
            const double one = length(child, direction, line);
            // A single stretching child makes the whole line stretch, and it takes one share
            // however many the children ask for.
            if (one < 0)
                return stretch;
            total = adds ? total + one : std::max(total, one);
        }
        return total + 2 * along(direction, item.m_margins);
    }

    // Rows and columns have no name, so the first named control inside tells the reader of the
    // warning where to look.
    static QString firstName(const Item &item) {
        for (const Item &child : item.m_children) {
            if (const QString name = firstName(child); !name.isEmpty())
                return name;
        }
        return item.m_name;
    }

    void arrangeInLine(const Item &item, Qt::Orientation line, const QRectF &room) const {
        const QRectF inner = room.adjusted(item.m_margins.width(), item.m_margins.height(),
                                           -item.m_margins.width(), -item.m_margins.height());
        // What is left after spacing and fixed sizes goes to the stretching children. In a row 976
        // wide, a label of 160, a button of 152 and two gaps of 8 leave 648 for the text box
        // between them.
        double free = along(line, inner.size()) - spacingOf(item);
        double shares = 0;
        for (const Item &child : item.m_children) {
            const double size = length(child, line, line);
            if (size < 0)
                shares += -size;
            else
                free -= size;
        }
        // Half a pixel is allowed for rounding. After the warning the layout goes on: stretching
        // children get no length, and the fixed ones run over the end.
        if (free < -0.5)
            qWarning("The controls of a window need %.0f pixels more than they have, from %s on", -free,
                     qPrintable(firstName(item)));
        double position = 0;
        for (const Item &child : item.m_children) {
            double size = length(child, line, line);
            if (size < 0)
                size = std::max(0.0, free) * -size / shares;
            arrange(child, placeAcross(child, line, inner, position, size));
            position += size + item.m_spacing;
        }
    }

    // In a row, controls of a fixed height stand in the middle; in a column all are as wide as the column
    // unless they have a width of their own.
    static QRectF placeAcross(const Item &child, Qt::Orientation line, const QRectF &inner, double position,
                              double size) {
        if (line == Qt::Vertical) {
            const double width = child.m_width > 0 ? child.m_width : inner.width();
            return {inner.x(), inner.y() + position, width, size};
        }
        const double fixed = length(child, other(line), line);
        // A label of 20 in a row 44 high starts 12 pixels down. What is higher than the row is cut
        // to its height, and what stretches or has no height fills it.
        const double height = fixed > 0 ? std::min(fixed, inner.height()) : inner.height();
        return {inner.x() + position, inner.y() + (inner.height() - height) / 2, size, height};
    }

    Placing m_place;
};

// A line runs through the middle of its room, along the longer side.
static QRectF endsOfLine(const QRectF &room) {
    // Rounding down keeps the line on whole pixels when its room is an odd number of pixels thick:
    // a room of 100 by 9 at 0, 0 gives a line from 0, 4 to 99, 4. The 1 taken off keeps the end
    // inside the room.
    const QPointF middle(std::floor(room.center().x()), std::floor(room.center().y()));
    return room.width() >= room.height() ? QRectF(room.left(), middle.y(), room.width() - 1, 0)
                                         : QRectF(middle.x(), room.top(), 0, room.height() - 1);
}

static void moveControl(ui::Widget &control, const QRectF &place) {
    if (auto *line = qobject_cast<ui::Line *>(&control)) {
        const QRectF ends = endsOfLine(place);
        line->setEnds(ends.left(), ends.top(), ends.right(), ends.bottom());
    } else {
        control.moveTo(place.x(), place.y(), place.width(), place.height());
    }
}

// The first difference between the two paths decides. "3:0/" and "3:1/" are two layers of one item
// and may overlap; "3:0/4:0/" and "3:0/5:0/" are in separate items within the same layer and
// don't. Equal paths, or one that merely continues the other, give false, and so does a control
// that never got a path.
bool mayOverlap(const ui::Widget &a, const ui::Widget &b) {
    const QStringList layersOfA = a.property(layerProperty).toString().split(u'/', Qt::SkipEmptyParts);
    const QStringList layersOfB = b.property(layerProperty).toString().split(u'/', Qt::SkipEmptyParts);
    for (qsizetype i = 0; i < std::min(layersOfA.size(), layersOfB.size()); ++i) {
        if (layersOfA[i] != layersOfB[i])
            return layersOfA[i].section(u':', 0, 0) == layersOfB[i].section(u':', 0, 0);
    }
    return false;
}

void build(ui::Widget *container, Item content, QSizeF size, double margin) {
    // A form is measured by its inside; any other container keeps its corner and takes the size.
    if (auto *form = qobject_cast<ui::Form *>(container))
        form->setInnerSize(size.width(), size.height());
    else
        container->moveTo(container->left(), container->top(), size.width(), size.height());
    Builder::make(content, container);
    Builder(&moveControl).arrange(content, QRectF({0, 0}, size).adjusted(margin, margin, -margin, -margin));
}

// Finds the grid by the order of making: titles, grid, vertical bar, horizontal bar, all children
// of the same parent. Nothing else may be made between them. It runs as a setting of the
// horizontal bar, which by then is the last child.
void connectBars(ui::Widget &horizontal) {
    const auto made = horizontal.parentWidget()->findChildren<ui::Widget *>(Qt::FindDirectChildrenOnly);
    // value() gives null for an index outside the list, and the casts below pass that on; a grid
    // without titles is connected with a null in their place.
    const auto before = [&](qsizetype steps) { return made.value(made.indexOf(&horizontal) - steps); };
    if (auto *grid = qobject_cast<ui::GridBase *>(before(2)))
        modGUI_Uti::ConnectGridBars(grid, qobject_cast<ui::TitleGrid *>(before(3)),
                                    qobject_cast<ui::ScrollBar *>(&horizontal),
                                    qobject_cast<ui::ScrollBar *>(before(1)));
}

void arrange(ui::Form *form, Item content, double margin) {
    QList<modGUI_Uti::DesignedPlace> places;
    const auto remember = [&](ui::Widget &control, const QRectF &place) {
        // A line is remembered by its two ends, as a rectangle without thickness, just as
        // moveControl would set it.
        places.append({&control, qobject_cast<ui::Line *>(&control) ? endsOfLine(place) : place});
    };
    // Existing controls are not made again, but their settings run and their layers are replaced
    // by those of the new description.
    Builder::make(content, form);
    // The places refer to the designed size, not to the size the window has at the moment.
    const QRectF window({0, 0}, modGUI_Uti::DesignedSize(form));
    Builder(remember).arrange(content, window.adjusted(margin, margin, -margin, -margin));
    modGUI_Uti::ChangeDesignedPlaces(form, places);
}

} // namespace layout
