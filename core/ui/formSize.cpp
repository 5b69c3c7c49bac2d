/*
 * Fits windows and their controls to the size chosen in the device's Resize setting, and puts them
 * in their place on the screen. A Design object attached to the form holds the designed places and
 * the factors of the last scaling; a Scaler computes the new places from these and not from the
 * present ones, so rounding errors do not add up. ScaleFormControls gives a form its target size,
 * while FollowWindowSize adapts the controls to a size the window already has. Both share the flag
 * isScaling, which keeps the resizing done by one from starting the other.
 */
#include "core/ui/formSize.h"
#include "core/lang/MessageWindow.h"
#include "core/system/ProgramState.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/display.h"
#include "core/ui/forms.h"
#include "core/ui/gridBars.h"
#include "platform/ui/GridBase.h"
#include "platform/ui/Shape.h"

#include <QScreen>

using namespace Qt::StringLiterals;

namespace modGUI_Uti {

namespace {

// Values of the Resize setting. From FirstFixedSize on it is a place in fixedSizes: 3 means 640 x
// 480, 5 means 1024 x 768.
enum SizeSetting { FillScreen = 0, AsDesigned = 1, AsDesignedWithoutBorder = 2, FirstFixedSize = 3 };

// The setting counts these by position, so inserting or reordering sizes would change what a given
// setting means; further ones belong at the end.
constexpr QSize fixedSizes[] = {
    {640, 480},   {800, 600},   {1024, 768},  {1152, 864},  {1280, 600},  {1280, 720},  {1280, 768},
    {1280, 800},  {1280, 960},  {1280, 1024}, {1360, 768},  {1366, 768},  {1400, 1050}, {1440, 900},
    {1600, 900},  {1680, 1050}, {1792, 1344}, {1856, 1392}, {1920, 1080}, {1920, 1200}, {1920, 1440},
    {2048, 1152}, {2048, 1536}, {2560, 1600}, {2560, 1920}, {2560, 2048}, {3840, 2160},
};

int sizeSetting() {
    const int setting = program().device.Resize;
    // With 27 sizes the last valid setting is 29; from 30 on the window fills the screen.
    return setting < FirstFixedSize + int(std::size(fixedSizes)) ? setting : FillScreen;
}

bool keepsDesignedSize() {
    return sizeSetting() == AsDesigned || sizeSetting() == AsDesignedWithoutBorder;
}

// Name of the dynamic property that UseRoomAsRows sets on a form: a larger window then shows more
// rows instead of larger ones.
constexpr char roomAsRows[] = "roomAsRows";
constexpr double smallestFont = 8.25; // points; below that nobody can read it

// Without panels of the desktop.
QRect screenOf(const ui::Form *form) {
    return form->screen()->availableGeometry();
}

const char *rowHeightOf(const ui::Widget *grid) {
    return grid->name().startsWith("msh"_L1) ? "RowHeightMin" : "DefaultRowHeight";
}

bool isGrid(const ui::Widget *control) {
    static const QStringList grids{u"grt"_s, u"grd"_s, u"msh"_s};
    return grids.contains(control->name().left(3));
}

// A form's size and its controls as they were designed: every scaling begins there.
class Design : public QObject {
public:
    // nullptr before the first scaling.
    static Design *find(const ui::Form *form) {
        // The Design is a child of the form and is deleted with it. It has no Q_OBJECT macro,
        // hence dynamic_cast instead of qobject_cast.
        for (QObject *child : form->children()) {
            if (auto *design = dynamic_cast<Design *>(child))
                return design;
        }
        return nullptr;
    }
    // The first call takes the form's present inner size as the designed one, so it must come
    // before the form is resized.
    static Design &of(ui::Form *form) {
        Design *known = find(form);
        return known ? *known : *new Design(form);
    }

    struct Place {
        QRectF rect; // of a line: its two ends
        QString fontName;
        double fontSize = 0;
        double rowHeight = 0;       // of grids
        bool isRowDesigned = false; // else rows are as high as in all grids
    };

    // A control that was made after the last scaling already has the size of the screen.
    Place &placeOf(ui::Widget *control) {
        const auto known = m_places.find(control);
        if (known != m_places.end())
            return *known;
        // Dividing by the last factors leads back to designed units: with a horizontal factor of
        // 1.5, a left edge at 300 is kept as 200. The font is divided by the smaller factor, since
        // growth() multiplies by that one. Before the first scaling both factors are 1.
        Place place{QRectF(control->left() / horizontal, control->top() / vertical,
                           control->width() / horizontal, control->height() / vertical),
                    control->fontName(), control->fontSize() / std::min(horizontal, vertical)};
        // The rectangle is not normalised, so a line that runs upwards or to the left keeps its
        // direction.
        if (auto *line = qobject_cast<ui::Line *>(control))
            place.rect = QRectF(QPointF(line->x1() / horizontal, line->y1() / vertical),
                                QPointF(line->x2() / horizontal, line->y2() / vertical));
        if (isGrid(control)) {
            place.rowHeight = ui::getByName(*control, QLatin1StringView(rowHeightOf(control))).toDouble();
            const auto *grid = qobject_cast<const ui::GridBase *>(control);
            place.isRowDesigned = grid && grid->hasOwnRowHeight();
        }
        // Without this, a new control at the same address would inherit the place of the destroyed
        // one.
        connect(control, &QObject::destroyed, this, [this, control] { m_places.remove(control); });
        return *m_places.insert(control, place);
    }

    const int borderStyle;
    QSizeF size;
    // The factors of the last scaling; FollowWindowSize tells from them whether the controls still
    // fit the window.
    double horizontal = 1;
    double vertical = 1;

private:
    explicit Design(ui::Form *form)
        : QObject(form), borderStyle(form->borderStyle()), size(form->innerWidth(), form->innerHeight()) {}

    QHash<QObject *, Place> m_places;
};

// Carries out one scaling of a form. The factors are stored in the Design first, then the rows of
// icons are found, then the controls are moved one by one. It keeps references, so form and design
// must outlive it.
class Scaler {
public:
    Scaler(ui::Form *form, Design &design) : m_form(form), m_design(design) {}

    // Before the window moves its controls, a grid for its scroll bar for example.
    void rememberPlaces() {
        for (ui::Widget *control : controls())
            m_design.placeOf(control);
    }

    // The places must be known by now: a control first met after the factors have changed would be
    // divided by factors it was not scaled with.
    void scale(const QSize &inner) {
        m_design.horizontal = factor(inner.width(), m_design.size.width());
        m_design.vertical = factor(inner.height(), m_design.size.height());
        m_form->setGrowth(growth());
        scale(controls());
    }

    void scale(const QList<ui::Widget *> &controls) {
        // Looks at all icons even when only some controls are scaled, because the place of an icon
        // depends on its whole row.
        findIconRows();
        for (ui::Widget *control : controls)
            scaleControl(control);
    }

    QList<ui::Widget *> controls() const {
        QList<ui::Widget *> found;
        const auto all = m_form->controls();
        for (ui::Control *control : all) {
            if (auto *widget = dynamic_cast<ui::Widget *>(control); widget && !isSkipped(control))
                found.append(widget);
        }
        return found;
    }

private:
    // A form without a designed width or height keeps the factor 1 instead of dividing by zero.
    static double factor(double target, double designed) { return designed > 0 ? target / designed : 1; }

    static bool isIcon(const ui::Widget *control) { return control->name().startsWith("gra"_L1); }

    // Icons that stand beside each other stay together, however wide the screen is.
    void findIconRows() {
        // The widest gap within a row, in designed units: after an icon that ends at 100, one that
        // begins at 110 joins the row and one at 120 starts another.
        constexpr double near = 16;
        QList<ui::Widget *> icons = controls();
        icons.removeIf([](const ui::Widget *control) { return !isIcon(control); });
        // Sorted from left to right, so that comparing with the last icon of a row is enough to
        // see whether the next one belongs to it.
        std::stable_sort(icons.begin(), icons.end(), [this](ui::Widget *a, ui::Widget *b) {
            return m_design.placeOf(a).rect.left() < m_design.placeOf(b).rect.left();
        });
        QList<QList<ui::Widget *>> rows;
        for (ui::Widget *icon : std::as_const(icons)) {
            const QRectF place = m_design.placeOf(icon).rect;
            const auto row = std::find_if(rows.begin(), rows.end(), [&](const QList<ui::Widget *> &row) {
                const QRectF last = m_design.placeOf(row.last()).rect;
                // Icons must also share parent and top edge: coordinates within different
                // containers cannot be compared.
                return row.last()->parent() == icon->parent() && last.top() == place.top() &&
                       last.right() + near >= place.left();
            });
            if (row == rows.end())
                rows.append({icon});
            else
                row->append(icon);
        }
        for (const QList<ui::Widget *> &icons : std::as_const(rows)) {
            IconRow row;
            for (ui::Widget *icon : icons) {
                const QRectF place = m_design.placeOf(icon).rect;
                // The smallest distance between right edges counts. Icons 30 wide at 0, 35 and 75
                // end at 30, 65 and 105, so the step is 35. A single icon keeps the huge initial
                // step, which then limits nothing.
                if (!row.box.isNull())
                    row.step = std::min(row.step, place.right() - row.box.right());
                row.box |= place;
            }
            for (ui::Widget *icon : icons)
                m_iconRows.insert(icon, row);
        }
    }

    // A row in the right half of the window keeps its right edge, others the left one.
    void scaleIcon(ui::Widget *icon, const QRectF &place) const {
        const IconRow row = m_iconRows.value(icon);
        const double h = m_design.horizontal;
        // Icons are square. They grow with the height, but no further than the step allows, so
        // that neighbours do not overlap. The 0.01 keeps a product such as 31.9999 from being cut
        // to 31.
        const int size = int(std::min(place.height() * m_design.vertical, row.step * growth()) + 0.01);
        // Only the outer edge of the row follows the width; distances within it grow with
        // growth(). Example: with factors 2 across and 1 down, a row ending at 1000 ends at 2000,
        // and its icon ending at 960 ends at 1960, not at 1920.
        const bool isOnTheRight = row.box.center().x() > m_design.size.width() / 2;
        const double left =
            isOnTheRight
                ? ui::rounded(row.box.right() * h - (row.box.right() - place.right()) * growth()) - size
                : row.box.left() * h + (place.left() - row.box.left()) * growth();
        icon->moveTo(ui::rounded(left), ui::rounded(place.top() * m_design.vertical), size, size);
    }

    // Controls with these prefixes are neither remembered nor moved.
    static bool isSkipped(const ui::Control *control) {
        static const QStringList prefixes{u"tmr"_s, u"sck"_s, u"mnu"_s, u"cdi"_s,
                                          u"ton"_s, u"iml"_s, u"afd"_s};
        return prefixes.contains(control->name().left(3));
    }

    void scaleControl(ui::Widget *control) {
        const Design::Place &place = m_design.placeOf(control);
        const double h = m_design.horizontal;
        const double v = m_design.vertical;
        if (auto *line = qobject_cast<ui::Line *>(control)) {
            line->setEnds(place.rect.left() * h, place.rect.top() * v, place.rect.right() * h,
                          place.rect.bottom() * v);
            // A line is done once its ends are set; it has no font to scale.
            return;
        }
        const QString prefix = control->name().left(3);
        if (isIcon(control))
            scaleIcon(control, place.rect);
        else
            control->moveTo(place.rect.left() * h, place.rect.top() * v, place.rect.width() * h,
                            place.rect.height() * v);
        // Must follow the move, since scaleGrid corrects the height and top that the grid has just
        // been given.
        scaleFont(control, prefix, place);
        // A scroll bar beside a grid is put into place anew by its window.
        if (prefix == "scr"_L1 && control->tag() == "1"_L1) {
            control->setTag({});
            control->setVisible(false);
        }
    }

    // Texts grow with the smaller factor, so that they fit their widths on a screen of any shape.
    double growth() const { return std::min(m_design.horizontal, m_design.vertical); }

    void scaleFont(ui::Widget *control, const QString &prefix, const Design::Place &place) {
        // Controls with other prefixes keep the font they have.
        static const QStringList withFont{u"rbu"_s, u"cmd"_s, u"chk"_s, u"cmb"_s, u"txt"_s, u"lst"_s,
                                          u"lbl"_s, u"lsv"_s, u"tre"_s, u"pic"_s, u"dtp"_s, u"cal"_s};
        if (isGrid(control)) {
            scaleGrid(control, prefix, place);
        } else if (prefix == "g2a"_L1) { // rows and bars of the chart are as high as its font asks for
            // The font of the chart shrinks to 0.8 of its designed size at most, but grows without
            // a limit.
            constexpr double smallest = 0.8;
            control->setFontSize(place.fontSize * (usesRoomAsRows() ? 1 : std::max(smallest, growth())));
        } else if (withFont.contains(prefix)) {
            // Other fonts follow growth(), but do not shrink below 8.25: a size of 10 at growth
            // 0.5 becomes 8.25, not 5. A font designed smaller, say 7, stays at 7 then. The "AFP"
            // fonts take their size from the screen instead; the designed size merely decides
            // between usual, below 14, and large.
            if (!place.fontName.startsWith("AFP"_L1))
                control->setFontSize(
                    std::max(place.fontSize * growth(), std::min(place.fontSize, smallestFont)));
            else if (place.fontSize < 14)
                control->setFontTo(VarnekUti::GetScreenFontName(),
                                   VarnekUti::GetScreenFontSize() * gridGrowth());
            else
                control->setFontTo(VarnekUti::GetLargeFontName(),
                                   VarnekUti::GetLargeFontSize() * gridGrowth());
        }
    }

    // The sizes of the grid fonts are those of the designed size or less.
    double gridGrowth() const { return usesRoomAsRows() ? 1 : std::max(1.0, growth()); }
    bool usesRoomAsRows() const { return m_form->property(roomAsRows).toBool(); }

    void scaleGrid(ui::Widget *grid, const QString &prefix, const Design::Place &place) {
        // Windows that keep their size keep their rows, too.
        const bool asDesigned = keepsDesignedSize();
        // Rows keep their designed height when the windows do or when the grid had a height of its
        // own; otherwise they get the common one.
        const double designedRow =
            asDesigned || place.isRowDesigned ? place.rowHeight : VarnekUti::GetDefaultRowHeight();
        // Whole pixels; halves go to the even number by default, so 23 at a growth of 1.5 gives
        // 34.5 and becomes 34.
        const double rowHeight = std::nearbyint(designedRow * gridGrowth());
        grid->setFontTo(asDesigned ? place.fontName : VarnekUti::GetScreenFontName(),
                        (asDesigned ? place.fontSize : VarnekUti::GetScreenFontSize()) * gridGrowth());
        ui::setByName(*grid, QLatin1StringView(rowHeightOf(grid)), rowHeight);
        // Without a row height there is nothing to align titles and data by.
        if (rowHeight == 0)
            return;
        // Titles and data belong together when their names differ only in the prefix, "grt" and
        // "grd". The titles must come earlier in the list of controls, or the data grid finds no
        // partner and stays where it was moved.
        const QString ending = grid->name().mid(3);
        if (prefix == "grt"_L1) {
            grid->setHeight(rowHeight);
            m_titleGrids.insert(ending, grid);
        } else if (prefix == "grd"_L1) {
            // The data begin right under their titles and end where they ended.
            if (const ui::Widget *titles = m_titleGrids.take(ending)) {
                // Example: titles at 100 with rows of 30, data from 125 to 525. The data then
                // begin at 130 and still end at 525, so they lose 5 in height.
                const int bottom = grid->top() + grid->height();
                const int top = titles->top() + int(rowHeight);
                grid->moveTo(grid->left(), top, grid->width(), bottom - top);
            }
        }
    }

    ui::Form *m_form;
    Design &m_design;
    QHash<QString, ui::Widget *> m_titleGrids;
    struct IconRow {
        QRectF box;
        double step = std::numeric_limits<double>::max(); // from one icon to the next
    };
    QHash<ui::Widget *, IconRow> m_iconRows;
};

// Slots of one button width: -1, -2 ... from the left edge, 1, 2 ... from the right one.
void dockButtons(ui::Form *form) {
    const auto controls = form->controls();
    for (ui::Control *control : controls) {
        auto *button = dynamic_cast<ui::Widget *>(control);
        QVariant slot;
        if (!button || control->className() != "tarskButton"_L1 ||
            !ui::getByName(*control, u"Position"_s, slot))
            continue;
        // With buttons 40 high and wide in a window of 1024, slot -2 begins at 5 + 40 = 45 and
        // slot 2 at 1024 - 40 - 40 - 1 = 943. Slot 0 leaves the button where scaling put it. The
        // heights used are the scaled ones, so this has to run after the scaling.
        const int position = slot.toInt();
        if (position < 0)
            button->setLeft(5 + (-position - 1) * button->height());
        else if (position > 0)
            button->setLeft(form->innerWidth() - button->width() - (position - 1) * button->height() - 1);
    }
}

void setBorderAndCaption(ui::Form *form) {
    // A form without a tag gets neither border nor caption, whatever the setting.
    if (sizeSetting() == AsDesignedWithoutBorder || form->tag().isEmpty()) {
        form->setBorderStyle(ui::BorderNone);
        form->setCaption({});
        return;
    }
    form->setBorderStyle(Design::of(form).borderStyle);
    if (form->caption().isEmpty())
        form->setCaption(WindowCaption({}));
}

bool keepsItsOwnSize(const ui::Form *form) {
    // These forms still get their border, caption and status icons, but neither they nor their
    // controls are scaled.
    static const QStringList names{u"frmCalendar"_s, u"frmConfWhoAmI0"_s, u"frmIcon"_s,
                                   u"frmMessage"_s,  u"frmPopUp"_s,       u"frmSplash"_s};
    return names.contains(form->name());
}

QSize frameOf(const ui::Form *form) {
    // Zero both ways for a form without a border.
    return {form->width() - form->innerWidth(), form->height() - form->innerHeight()};
}

void scaleToTarget(ui::Form *form) {
    Design &design = Design::of(form);
    Scaler scaler(form, design);
    // Has to precede setInnerSize, because handlers of the resizing may already move controls.
    scaler.rememberPlaces();
    // The designed size is an inner one, while GetTargetSize gives the outer one, from which the
    // frame must be taken off.
    const QSize inner = keepsDesignedSize() ? design.size.toSize() : GetTargetSize(form) - frameOf(form);
    form->setUpdatesEnabled(false);
    form->setInnerSize(inner.width(), inner.height());
    scaler.scale(inner);
    dockButtons(form);
    form->setUpdatesEnabled(true);
    // Told once more at the end, when all controls have their new places and handlers can go by
    // them.
    emit form->resized();
}

void centre(ui::Form *form, const QRect &room) {
    form->move(room.left() + (room.width() - form->width()) / 2,
               room.top() + (room.height() - form->height()) / 2);
}

} // namespace

QString WindowCaption(const QString &text) {
    return text + u" - tarsk Z9"_s;
}

QSize GetTargetSize(const ui::Form *form) {
    const QSize screen = screenOf(form).size();
    if (keepsDesignedSize())
        return QSize(form->width(), form->height()).boundedTo(screen);
    // Width and height are limited separately: 1920 x 1080 on a screen with room for 1366 x 728
    // gives 1366 x 728.
    return sizeSetting() == FillScreen ? screen
                                       : fixedSizes[sizeSetting() - FirstFixedSize].boundedTo(screen);
}

// Scaling does not nest.
static bool isScaling = false;

// Takes effect at the next scaling, so it should be called before the form is first scaled.
void UseRoomAsRows(ui::Form *form) {
    form->setProperty(roomAsRows, true);
}

void ScaleFormControls(ui::Form *form) {
    if (isScaling)
        return;
    // Setting the inner size causes a resize event, and Window answers that with FollowWindowSize;
    // the flag makes it return at once.
    const ScopedValue guard(isScaling, true);
    // Comes first, because the frame that the border adds is part of the target size.
    setBorderAndCaption(form);
    if (!keepsItsOwnSize(form))
        scaleToTarget(form);
    UpdateStatusIcons(form);
}

void FollowWindowSize(ui::Form *form) {
    Design *design = Design::find(form);
    // Without a Design the form has not been scaled yet; it is not made here, since the present
    // size need not be the designed one.
    if (!design || isScaling || keepsItsOwnSize(form))
        return;
    const ScopedValue guard(isScaling, true);
    const QSize inner(form->innerWidth(), form->innerHeight());
    // The size that the last factors stand for. With a designed width of 1000 and a factor of 1.2
    // it is 1200; a window that still has it needs no work. A minimised one is left alone as well.
    const QSizeF scaled(design->size.width() * design->horizontal, design->size.height() * design->vertical);
    if (scaled.toSize() == inner || form->windowStateCode() == ui::WindowMinimised)
        return;
    Scaler(form, *design).scale(inner);
    dockButtons(form);
}

void KeepWithinScreen(ui::Form *form) {
    const QSize room = screenOf(form).size() - frameOf(form);
    const QSize inner(form->innerWidth(), form->innerHeight());
    // Forms without a frame are left as they are. The others are cut in width and height
    // separately, and the resize event that follows scales the controls to the new size.
    if (!frameOf(form).isNull() && form->windowStateCode() == ui::WindowNormal &&
        inner.boundedTo(room) != inner)
        form->setInnerSize(std::min(inner.width(), room.width()), std::min(inner.height(), room.height()));
}

QSizeF DesignedSize(ui::Form *form) {
    return Design::of(form).size;
}

void ChangeDesignedPlaces(ui::Form *form, const QList<DesignedPlace> &places) {
    Design &design = Design::of(form);
    QSet<ui::Widget *> changed;
    for (const auto &[control, place] : places) {
        // The place is given in designed units. placeOf first records font and row height of a
        // control it does not know yet, so that replacing the rectangle leaves these intact.
        design.placeOf(control).rect = place;
        if (auto *grid = qobject_cast<ui::GridBase *>(control))
            ReleaseBars(grid);
        changed.insert(control);
    }
    Scaler scaler(form, design);
    QList<ui::Widget *> controls = scaler.controls();
    // Keeps the order of the form, not that of `places`. A data grid should be passed together
    // with its titles, as scaleGrid aligns the two only when both are scaled in the same run.
    controls.removeIf([&](ui::Widget *control) { return !changed.contains(control); });
    scaler.scale(controls);
}

void CenterFormOnScreen(ui::Form *form) {
    if (form->windowStateCode() == ui::WindowNormal)
        centre(form, screenOf(form));
}

void CenterOnForm(ui::Form *form, const QString &ownerName) {
    const ui::Form *owner = ownerName.isEmpty() ? nullptr : GetLoadedForm(ownerName);
    // The named owner comes first, then the main window if it has been shown, else the screen.
    const ui::Form *over = owner                            ? owner
                           : program().link.MainWindowShown ? GetLoadedForm(u"frmMain"_s)
                                                            : nullptr;
    if (!over) {
        CenterFormOnScreen(form);
        return;
    }
    if (form->windowStateCode() != ui::WindowNormal)
        return;
    centre(form, over->frameGeometry());
    // A form larger than its owner can begin outside the screen: 600 x 500 over an owner of 400 x
    // 300 at the top left corner would begin at -100, -100 and is moved to 0, 0.
    if (owner && form->left() < 0 && form->top() < 0)
        form->move(0, 0);
}

void PlaceForm(ui::Form *form) {
    static const QStringList alwaysOnScreen{u"frmMain"_s, u"frmConfWhoAmI1"_s};
    // The corner of the available area, which need not be 0, 0 when the desktop has a panel at the
    // top or left.
    if (sizeSetting() == FillScreen)
        form->move(screenOf(form).topLeft());
    else if (alwaysOnScreen.contains(form->name()))
        CenterFormOnScreen(form);
    else
        CenterOnForm(form);
}

void RescaleAllForms() {
    Progress progress;
    const QList<ui::Form *> forms = ui::forms();
    // Remembers which forms to show again; a form that is destroyed meanwhile turns into null and
    // is passed over.
    QList<QPointer<ui::Form>> visible;
    for (ui::Form *form : forms) {
        if (form->visible() && form->name() != "frmMessage"_L1) {
            visible.append(form);
            form->hide();
        }
    }
    for (qsizetype i = 0; i < forms.size(); ++i) {
        // Forms that were not visible are scaled too, so that they have the right size when they
        // appear next.
        ScaleFormControls(forms[i]);
        if (forms[i]->name() == "frmMain"_L1)
            CenterFormOnScreen(forms[i]);
        else if (forms[i]->name() != "frmIcon"_L1)
            CenterOnForm(forms[i]);
        progress.show(double(i + 1) / double(forms.size()));
    }
    for (const QPointer<ui::Form> &form : visible) {
        if (form)
            form->show();
    }
}

} // namespace modGUI_Uti
