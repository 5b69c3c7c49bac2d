#include "console/vision/AreaSet.h"
#include "core/common/modCommon.h"
#include "platform/RunTimeError.h"

using namespace Qt::StringLiterals;

namespace console::modGraphWin {
namespace {

int indexOf(const AreaSet &areas, const QString &id) {
    const auto found = std::ranges::find(areas, id, &DetectionArea::Id);
    return found == areas.end() ? -1 : int(found - areas.begin());
}

} // namespace

void ClearAreas(AreaSet &areas) {
    areas.clear();
}

void AddArea(AreaSet &areas, DetectionArea area, std::optional<QSize> picture) {
    std::tie(area.x1, area.x2) = std::minmax({area.x1, area.x2});
    std::tie(area.y1, area.y2) = std::minmax({area.y1, area.y2});
    if (picture) {
        if (picture->width() == 0 || picture->height() == 0)
            throw RunTimeError(RunTimeError::DivisionByZero, u"Division by zero"_s);
        area.x1 /= picture->width();
        area.x2 /= picture->width();
        area.y1 /= picture->height();
        area.y2 /= picture->height();
    }
    area.Selected = false;
    area.DrawColor = DetectionArea().DrawColor;
    areas.append(area);
}

void RemoveArea(AreaSet &areas, const QString &id) {
    if (const int index = indexOf(areas, id); index >= 0)
        areas.removeAt(index);
}

void SelectArea(AreaSet &areas, const QString &id) {
    for (DetectionArea &area : areas)
        area.Selected = area.Id == id;
}

int SelectedAreaIndex(const AreaSet &areas) {
    const auto found = std::ranges::find(areas, true, &DetectionArea::Selected);
    return found == areas.end() ? -1 : int(found - areas.begin());
}

QString AreaAtPoint(const AreaSet &areas, const ui::PictureBox &box, int x, int y) {
    const double width = box.width(), height = box.height();
    for (const DetectionArea &area : areas) {
        if (area.ObjType == 0 && width * area.x1 <= x && x < width * area.x2 && height * area.y1 <= y &&
            y < height * area.y2)
            return area.Id;
    }
    return {};
}

void DrawAreas(const AreaSet &areas, ui::PictureBox &box) {
    box.clear();
    const double width = box.width(), height = box.height();
    for (const DetectionArea &area : areas) {
        if (area.ObjType == 0)
            DrawAreaRectangle(box, width * area.x1, height * area.y1, width * area.x2, height * area.y2,
                              area.Selected ? modCommon::GetThemeColor(0, modCommon::RED) : area.DrawColor);
    }
}

void DrawAreaRectangle(ui::PictureBox &box, double x1, double y1, double x2, double y2, int color) {
    box.drawBox(x1, y1, x2, y2, color);
}

} // namespace console::modGraphWin
