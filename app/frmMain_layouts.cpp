// Normal, or with a slim column of buttons and more room for the plant and the machine. Both begin with the
// places of the design.
#include "app/frmMain.h"

using namespace Qt::StringLiterals;

// Switches the window between the places of the design and a slim layout. The geometry of the
// window's direct children is recorded first, with linMain taken from its end points, and both
// layouts are worked out from that record, so repeated switching adds up no shifts.
// ToggleChoicesExpanded takes one of the two sets, applies it and then renews what depends on the
// size. The recording must therefore run while the controls still stand as designed; a later run
// would make the slim places the normal ones.
void frmMain::rememberPlaces() {
    const auto all = controls();
    for (ui::Control *control : all) {
        if (auto *widget = dynamic_cast<ui::Widget *>(control); widget && widget->parentWidget() == this)
            m_normalPlaces.insert(widget, widget->geometry());
    }
    m_normalPlaces.insert(
        linMain, QRectF(QPointF(linMain->x1(), linMain->y1()), QPointF(linMain->x2(), linMain->y2())));
}

// The call flips the layout and renews the plant itself; only a shown machine still needs its view
// read for the new size.
void frmMain::toggleSize() {
    ToggleChoicesExpanded(true);
    if (m_showsMachine)
        RefreshView(true, true, {});
}

// With change false the present mode is applied once more, without flipping it or storing the
// choice.
void frmMain::ToggleChoicesExpanded(bool change) {
    if (change) {
        m_isEnlarged = !m_isEnlarged;
        keepOwnChoice(u"ChoicesExpanded"_s, m_isEnlarged ? u"1"_s : u"0"_s);
    }
    for (TarskButton *button : columnButtons())
        button->setSquared(m_isEnlarged);
    QList<modGUI_Uti::DesignedPlace> places;
    if (m_isEnlarged) {
        places = enlargedPlaces();
    } else {
        // Going back restores each recorded place, so enlargedPlaces may move any recorded control
        // without a counterpart here.
        for (const auto &[control, place] : m_normalPlaces.asKeyValueRange())
            places.append({control, place});
    }
    modGUI_Uti::ChangeDesignedPlaces(this, places);
    cmdGraphExpand->setIcon(m_isEnlarged ? IC_Minimize : IC_Maximize);
    // Cleared before fitDrawing, so that what is placed from here on finds the list folded.
    m_isMeasureListOpen = false;
    fitDrawing();
    ShowBreadcrumbs();
    ShowProcessLabels(m_showsMachine && !m_isEnlarged);
    if (m_showsMachine)
        showPicture();
    else if (PictureHasObjects())
        RefreshView(true, false, {});
}

QList<TarskButton *> frmMain::columnButtons() const {
    return {cmdViewSchedule, cmdProducts, cmdTimeSheets, cmdConsumptions, cmdAutocontrol,
            cmdSPCCapture,   cmdRegistry, cmdReports,    cmdConfigure};
}

// Everything that changes; the rest stays in its place.
QList<modGUI_Uti::DesignedPlace> frmMain::enlargedPlaces() const {
    constexpr double gap = 8;
    // The record is keyed by non-const pointers, hence the cast. A control that was not recorded
    // yields an empty rectangle.
    const auto normal = [this](const ui::Widget *control) {
        return m_normalPlaces.value(const_cast<ui::Widget *>(control));
    };
    QList<modGUI_Uti::DesignedPlace> places;
    // A button 150 wide and 40 high gives a column of 40 and a gain of 110 for everything to its
    // right.
    const double column = normal(cmdViewSchedule).height(); // its new width
    const double gain = normal(cmdViewSchedule).width() - column;
    for (TarskButton *button : columnButtons()) {
        QRectF place = normal(button);
        place.setWidth(place.height());
        // Lower buttons are centred in the column: one 30 high becomes 30 wide and moves right by
        // (40 - 30) / 2 = 5.
        place.translate((column - place.height()) / 2, 0);
        places.append({button, place});
    }
    QRectF line = normal(linMain);
    line.setRight(line.left() + column);
    places.append({linMain, line});

    const auto move = [&](ui::Widget *control) {
        places.append({control, normal(control).translated(-gain, 0)});
    };
    for (ui::Widget *control :
         std::initializer_list<ui::Widget *>{imgProcess, cmdURL, cmbGrdType, cmbConsType, lstMeasure,
                                             cmdDataToGraph, cmdMeasureMore, cmbPeriod, cmbType})
        move(control);

    // Only the left edge moves, by the gain; the right edge stays, so the control grows instead of
    // shifting.
    const auto widen = [&](ui::Widget *control, double top, double bottom) {
        QRectF place = normal(control);
        place.setLeft(place.left() - gain);
        place.setTop(top);
        place.setBottom(bottom);
        places.append({control, place});
    };
    const auto widenOnly = [&](ui::Widget *control) {
        widen(control, normal(control).top(), normal(control).bottom());
    };
    for (ui::Widget *control :
         std::initializer_list<ui::Widget *>{cmbMachId, treMain, lblNothingHere, picVideo, lblInfo})
        widenOnly(control);
    for (ui::PictureBox *picture : picMain)
        widenOnly(picture);
    // Without its labels the band is as high as the machine's name, and the chart begins below it.
    const double bandEnd = normal(cmbMachId).bottom() + gap;
    widen(shaRemark, normal(shaRemark).top(), bandEnd);
    for (ui::Widget *control :
         std::initializer_list<ui::Widget *>{picPath, grdData, AFWidget, wbrMain, ctlDashboard})
        widen(control, bandEnd + gap, normal(control).bottom());

    // Tiles and their signs stretch over the wider place.
    const QRectF plant = normal(treMain);
    // A plant 800 wide that gains 200 stretches by 1.25. A tile 400 from its left edge and 100
    // wide then stands 500 from the new left edge and is 125 wide; heights are kept.
    const double stretch = (plant.width() + gain) / plant.width();
    const auto stretched = [&](ui::Widget *control) {
        const QRectF place = normal(control);
        places.append({control, QRectF(plant.left() - gain + (place.left() - plant.left()) * stretch,
                                       place.top(), place.width() * stretch, place.height())});
    };
    for (MachineTile *tile : cmdSelect) {
        stretched(tile);
        for (const auto &signs : m_signs)
            stretched(signs(tile->index()));
    }
    return places;
}
