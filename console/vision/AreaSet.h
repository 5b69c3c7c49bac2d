// The areas of a camera picture that are watched. Their edges are fractions of its width and height.
#pragma once
#include "platform/ui/PictureBox.h"

#include <QList>
#include <optional>

namespace console {

struct DetectionArea {
    QString Id;
    int ObjType = 0; // 0 is a rectangle; no other kind is drawn or found by the mouse
    double x1 = 0;
    double y1 = 0; // from the top
    double x2 = 0;
    double y2 = 0;
    bool Selected = false;
    int DrawColor = 0xFF0000; // blue
    bool LowGreat = false;    // the value has to lie below the threshold, else above
    double Threshold = 0;
    bool AndOr = false; // required; else the area is enough by itself
};

// In the order in which they were made: what they tell together depends on it.
using AreaSet = QList<DetectionArea>;

namespace modGraphWin {

void ClearAreas(AreaSet &areas);
// The corners come in any order; with the size of a picture they are its pixels, else fractions.
void AddArea(AreaSet &areas, DetectionArea area, std::optional<QSize> picture = {});
void RemoveArea(AreaSet &areas, const QString &id);
void SelectArea(AreaSet &areas, const QString &id);
// -1 without one.
int SelectedAreaIndex(const AreaSet &areas);
// Its id; "" beside all areas.
QString AreaAtPoint(const AreaSet &areas, const ui::PictureBox &box, int x, int y);
void DrawAreas(const AreaSet &areas, ui::PictureBox &box);
void DrawAreaRectangle(ui::PictureBox &box, double x1, double y1, double x2, double y2, int color);

} // namespace modGraphWin
} // namespace console
