#include "core/ui/formSize.h"
#include "core/lang/MessageWindow.h"
#include "core/system/ProgramState.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/display.h"
#include "core/ui/forms.h"
#include "platform/ui/Shape.h"

#include <QScreen>

using namespace Qt::StringLiterals;

namespace modGUI_Uti {

namespace {

enum SizeSetting { FillScreen = 0, AsDesigned = 1, AsDesignedWithoutBorder = 2, FirstFixedSize = 3 };

constexpr QSize fixedSizes[] = {
    {640, 480},   {800, 600},   {1024, 768},  {1152, 864},  {1280, 600},  {1280, 720},  {1280, 768},
    {1280, 800},  {1280, 960},  {1280, 1024}, {1360, 768},  {1366, 768},  {1400, 1050}, {1440, 900},
    {1600, 900},  {1680, 1050}, {1792, 1344}, {1856, 1392}, {1920, 1080}, {1920, 1200}, {1920, 1440},
    {2048, 1152}, {2048, 1536}, {2560, 1600}, {2560, 1920}, {2560, 2048}, {3840, 2160},
};

int sizeSetting() {
    const int setting = program().device.Resize;
    return setting < FirstFixedSize + int(std::size(fixedSizes)) ? setting : FillScreen;
}

bool keepsDesignedSize() {
    return sizeSetting() == AsDesigned || sizeSetting() == AsDesignedWithoutBorder;
}

constexpr double smallestFont = 8.25; // points; below that nobody can read it

QRect screenOf(const ui::Form *form) {
    return form->screen()->geometry();
}

// A form's size and its controls as they were designed: every scaling begins there.
class Design : public QObject {
public:
    static Design &of(ui::Form *form) {
        for (QObject *child : form->children()) {
            if (auto *design = dynamic_cast<Design *>(child))
                return *design;
        }
        return *new Design(form);
    }

    struct Place {
        QRectF rect; // of a line: its two ends
        QString fontName;
        double fontSize = 0;
    };

    // A control that was made after the last scaling already has the size of the screen.
    const Place &placeOf(ui::Widget *control) {
        const auto known = m_places.constFind(control);
        if (known != m_places.cend())
            return *known;
        Place place{QRectF(control->left() / horizontal, control->top() / vertical,
                           control->width() / horizontal, control->height() / vertical),
                    control->fontName(), control->fontSize() / std::min(horizontal, vertical)};
        if (auto *line = qobject_cast<ui::Line *>(control))
            place.rect = QRectF(QPointF(line->x1() / horizontal, line->y1() / vertical),
                                QPointF(line->x2() / horizontal, line->y2() / vertical));
        connect(control, &QObject::destroyed, this, [this, control] { m_places.remove(control); });
        return *m_places.insert(control, place);
    }

    QSizeF size;
    double horizontal = 1;
    double vertical = 1;

private:
    explicit Design(ui::Form *form) : QObject(form), size(form->innerWidth(), form->innerHeight()) {}

    QHash<QObject *, Place> m_places;
};

class Scaler {
public:
    Scaler(ui::Form *form, Design &design) : m_form(form), m_design(design) {}

    // Before the window moves its controls, a grid for its scroll bar for example.
    void rememberPlaces() {
        const auto controls = m_form->controls();
        for (ui::Control *control : controls) {
            if (auto *widget = dynamic_cast<ui::Widget *>(control); widget && !isSkipped(control))
                m_design.placeOf(widget);
        }
    }

    void scale(const QSize &inner) {
        const auto controls = m_form->controls();
        m_design.horizontal = factor(inner.width(), m_design.size.width());
        m_design.vertical = factor(inner.height(), m_design.size.height());
        for (ui::Control *control : controls) {
            if (auto *widget = dynamic_cast<ui::Widget *>(control); widget && !isSkipped(control))
                scaleControl(widget);
        }
    }

private:
    static double factor(double target, double designed) { return designed > 0 ? target / designed : 1; }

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
            return;
        }
        const QString prefix = control->name().left(3);
        const double height = place.rect.height() * v;
        const double width = prefix == "gra"_L1 ? height : place.rect.width() * h;
        // A square icon at the right edge of the window stays there.
        const bool isOnTheRight = place.rect.center().x() > m_design.size.width() / 2;
        const double left = isOnTheRight ? place.rect.right() * h - width : place.rect.left() * h;
        control->moveTo(left, place.rect.top() * v, width, height);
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
        static const QStringList withFont{u"rbu"_s, u"cmd"_s, u"chk"_s, u"cmb"_s, u"txt"_s, u"lst"_s,
                                          u"lbl"_s, u"lsv"_s, u"tre"_s, u"pic"_s, u"dtp"_s, u"cal"_s};
        static const QStringList grids{u"grt"_s, u"grd"_s, u"msh"_s};
        if (grids.contains(prefix)) {
            scaleGrid(control, prefix);
        } else if (prefix == "g2a"_L1) { // rows and bars of the chart are as high as its font asks for
            constexpr double smallest = 0.8;
            control->setFontSize(place.fontSize * std::max(smallest, growth()));
        } else if (withFont.contains(prefix)) {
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
    double gridGrowth() const { return std::max(1.0, growth()); }

    void scaleGrid(ui::Widget *grid, const QString &prefix) {
        const double rowHeight = std::nearbyint(VarnekUti::GetDefaultRowHeight() * gridGrowth());
        grid->setFontTo(VarnekUti::GetScreenFontName(), VarnekUti::GetScreenFontSize() * gridGrowth());
        ui::setByName(*grid, prefix == "msh"_L1 ? u"RowHeightMin"_s : u"DefaultRowHeight"_s, rowHeight);
        const QString ending = grid->name().mid(3);
        if (prefix == "grt"_L1) {
            grid->setHeight(rowHeight);
            m_titleGrids.insert(ending, grid);
        } else if (prefix == "grd"_L1) {
            // The data begin right under their titles and end where they ended.
            if (const ui::Widget *titles = m_titleGrids.take(ending)) {
                const int bottom = grid->top() + grid->height();
                const int top = titles->top() + int(rowHeight);
                grid->moveTo(grid->left(), top, grid->width(), bottom - top);
            }
        }
    }

    ui::Form *m_form;
    Design &m_design;
    QHash<QString, ui::Widget *> m_titleGrids;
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
        const int position = slot.toInt();
        if (position < 0)
            button->setLeft(5 + (-position - 1) * button->height());
        else if (position > 0)
            button->setLeft(form->innerWidth() - button->width() - (position - 1) * button->height() - 1);
    }
}

void setBorderAndCaption(ui::Form *form) {
    if (sizeSetting() == AsDesignedWithoutBorder || form->tag().isEmpty()) {
        form->setBorderStyle(ui::BorderNone);
        form->setCaption({});
    } else if (form->caption().isEmpty()) {
        form->setCaption(WindowCaption({}));
    }
}

bool keepsItsOwnSize(const ui::Form *form) {
    static const QStringList names{u"frmCalendar"_s, u"frmConfWhoAmI0"_s, u"frmIcon"_s,
                                   u"frmMessage"_s,  u"frmPopUp"_s,       u"frmSplash"_s};
    return names.contains(form->name());
}

void scaleToTarget(ui::Form *form) {
    Design &design = Design::of(form);
    Scaler scaler(form, design);
    scaler.rememberPlaces();
    const bool isScaled = design.horizontal != 1 || design.vertical != 1;
    if (keepsDesignedSize() && !isScaled) {
        dockButtons(form);
        return;
    }
    const QSize frame(form->width() - form->innerWidth(), form->height() - form->innerHeight());
    const QSize inner = keepsDesignedSize() ? design.size.toSize() : GetTargetSize(form) - frame;
    form->setUpdatesEnabled(false);
    form->setInnerSize(inner.width(), inner.height());
    scaler.scale(inner);
    dockButtons(form);
    form->setUpdatesEnabled(true);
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
    return sizeSetting() == FillScreen ? screen
                                       : fixedSizes[sizeSetting() - FirstFixedSize].boundedTo(screen);
}

void ScaleFormControls(ui::Form *form) {
    static bool busy = false;
    if (busy)
        return;
    const ScopedValue guard(busy, true);
    setBorderAndCaption(form);
    if (!keepsItsOwnSize(form))
        scaleToTarget(form);
    UpdateStatusIcons(form);
}

void CenterFormOnScreen(ui::Form *form) {
    if (form->windowStateCode() == ui::WindowNormal)
        centre(form, screenOf(form));
}

void CenterOnForm(ui::Form *form, const QString &ownerName) {
    const ui::Form *owner = ownerName.isEmpty() ? nullptr : GetLoadedForm(ownerName);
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
    if (owner && form->left() < 0 && form->top() < 0)
        form->move(0, 0);
}

void PlaceForm(ui::Form *form) {
    static const QStringList alwaysOnScreen{u"frmMain"_s, u"frmConfWhoAmI1"_s};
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
    QList<QPointer<ui::Form>> visible;
    for (ui::Form *form : forms) {
        if (form->visible() && form->name() != "frmMessage"_L1) {
            visible.append(form);
            form->hide();
        }
    }
    for (qsizetype i = 0; i < forms.size(); ++i) {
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
