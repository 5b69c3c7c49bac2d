/*
 * Places elements, whose points are fractions of a picture, on a canvas, draws them and tells what
 * lies under a point. Drawing and hit testing are tied together: drawing a tile or a free text
 * records how far its texts and signs reached, and a drawn alert keeps its box, so those answers
 * are as old as the last drawing. Points stay fractions and are scaled and shifted by Area at each
 * use, which lets the same element follow a resized picture.
 */
#include "graphics/GraphObject.h"

#include "core/common/modCommon.h"
#include "platform/RunTimeError.h"
#include "platform/ui/fonts.h"

using namespace Qt::StringLiterals;

namespace {

const QString lineEnd = u"\r\n"_s;

// Of the beginning of a text that is narrower than the room.
qsizetype fittingLength(const ui::PictureBox &canvas, const QString &text, double room) {
    const auto fits = [&](qsizetype length) { return canvas.textWidth(text.first(length)) < room; };
    if (fits(text.size()))
        return text.size();
    qsizetype fitting = 0;
    // Halves the range between a length known to fit and one known not to. With 10 characters of
    // which 6 fit, the pair goes 0/10, 5/10, 5/7, 6/7 and gives 6. No room at all gives 0.
    for (qsizetype tooLong = text.size(); tooLong - fitting > 1;) {
        const qsizetype middle = (fitting + tooLong) / 2;
        (fits(middle) ? fitting : tooLong) = middle;
    }
    return fitting;
}

// What can be read on this colour.
int inkOn(int color) {
    return ui::fromQColor(ui::contrastTo(ui::toQColor(color)));
}

[[noreturn]] void noSuchElement() {
    throw RunTimeError(RunTimeError::SubscriptOutOfRange, u"Subscript out of range"_s);
}

} // namespace

// --- Alerts

int GraphAlert::Color(int level) const {
    // Valid levels are 0 to 2. Since isEmpty() asks for the colour of Alert, a wrong level given
    // to AddAlerts shows up here only when the alert is drawn or looked for.
    if (level < 0 || level >= int(m_colors.size()))
        noSuchElement();
    return m_colors[size_t(level)];
}

void GraphAlert::BoundingBox(double x1, double y1, double x2, double y2) {
    m_box = {x1, y1, x2, y2};
}

bool GraphAlert::SelectByPoint(double x, double y) const {
    // Until drawAlerts has given it a box, an alert can't be hit.
    if (!m_box)
        return false;
    const auto &[x1, y1, x2, y2] = *m_box;
    // Edges belong to the box, so a point on the border of two neighbours hits both; alertAt then
    // takes the lower index.
    return x1 <= x && x <= x2 && y1 <= y && y <= y2;
}

void GraphObject::AddAlerts(int level, const QString &alerts) {
    // Old alerts go together with their boxes, so none can be hit before the next drawing. The
    // flag is set even for an empty text: the tile then still keeps the rows for signs free.
    m_alerts = {};
    m_hasAlerts = true;
    // Empty groups are skipped and the later ones move up: of "1|2|3", two tabs and "4|5|6", the
    // second group gets cell 1, not 2.
    const QStringList groups = alerts.split(u'\t', Qt::SkipEmptyParts);
    for (qsizetype cell = 0; cell < groups.size(); ++cell) {
        if (cell >= alertCells)
            noSuchElement();
        const QStringList parts = groups[cell].split(u'|');
        std::array<int, 3> colors{};
        for (size_t i = 0; i < colors.size(); ++i) {
            bool ok = false;
            // A missing part reads as an empty text, which is no number and throws like any other;
            // parts after the third are ignored. With "255|255|0" at level 2 the colour is 0, so
            // the alert counts as empty.
            colors[i] = parts.value(qsizetype(i)).trimmed().toInt(&ok);
            if (!ok)
                throw RunTimeError(RunTimeError::TypeMismatch, u"Type mismatch"_s);
        }
        GraphAlert &alert = m_alerts[size_t(cell)].emplace();
        alert.Colors(colors);
        alert.Alert = level;
    }
}

int GraphObject::alertAt(double x, double y) const {
    const auto isThere = [&](const std::optional<GraphAlert> &alert) {
        return alert && !alert->isEmpty() && alert->SelectByPoint(x, y);
    };
    const auto found = std::find_if(m_alerts.begin(), m_alerts.end(), isThere);
    return found == m_alerts.end() ? -1 : int(found - m_alerts.begin());
}

// --- Points

QString GraphObject::Coords() const {
    QStringList texts;
    for (const GraphPoint &point : m_points)
        texts << point.ToString();
    return texts.join(u';');
}

void GraphObject::setCoords(const QString &text) {
    if (text.isEmpty())
        return;
    // The old points are gone before the new ones are read. When a part throws, those read before
    // it stay. A semicolon at the end makes an empty last part, which throws too.
    m_points.clear();
    for (const QString &part : text.split(u';')) {
        GraphPoint point;
        point.FromString(part);
        m_points << point;
    }
}

const GraphPoint *GraphObject::Coord(int index) const {
    if (index < 0)
        noSuchElement();
    // Points into the list, so it holds only until points are added, removed or replaced by
    // setCoords.
    return index < m_points.size() ? &m_points[index] : nullptr;
}

void GraphObject::setCoord(int index, const GraphPoint &point) {
    // Grows the list if needed and never shrinks it; points skipped on the way are 0,0.
    m_points.resize(std::max<qsizetype>(index + 1, m_points.size()));
    m_points[index] = point;
}

void GraphObject::ScalePoints(double xScale, double yScale) {
    for (GraphPoint &point : m_points)
        point.ScalePoint(xScale, yScale);
}

void GraphObject::OffSetPoints(double width, double height) {
    for (GraphPoint &point : m_points)
        point.OffSetPoint(width, height);
}

// Takes all points in whatever order they were set, unlike corners(). There must be at least one,
// which the Select methods check before they come here. With ScaleWidth 800 and OffSetWidth 10, X
// 0.25 lies at 210.
QRectF GraphObject::bounds() const {
    const auto [left, right] = std::minmax_element(
        m_points.begin(), m_points.end(), [](const auto &one, const auto &other) { return one.X < other.X; });
    const auto [top, bottom] = std::minmax_element(
        m_points.begin(), m_points.end(), [](const auto &one, const auto &other) { return one.Y < other.Y; });
    const auto onCanvas = [this](double x, double y) {
        return QPointF(Area.ScaleWidth * x + Area.OffSetWidth, Area.ScaleHeight * y + Area.OffSetHeight);
    };
    return {onCanvas(left->X, top->Y), onCanvas(right->X, bottom->Y)};
}

QRectF GraphObject::covered() const {
    QRectF box = bounds();
    // Only downwards and to the right can texts and signs leave the box, so the other two edges
    // stay.
    box.setBottom(std::max(box.bottom(), m_drawnEnd));
    box.setRight(std::max(box.right(), m_drawnRight));
    return box;
}

QLineF GraphObject::corners() const {
    if (m_points.size() < 2)
        noSuchElement();
    // The order of the points is kept: a line may run upwards or to the left, which a normalised
    // rectangle would lose.
    const auto onCanvas = [this](const GraphPoint &point) {
        return QPointF(Area.ScaleWidth * point.X + Area.OffSetWidth,
                       Area.ScaleHeight * point.Y + Area.OffSetHeight);
    };
    return {onCanvas(m_points[0]), onCanvas(m_points[1])};
}

// Fractions don't tell whole pixels exactly: what is drawn at 120 may lie at 119.9999.
bool GraphObject::SelectByPoint(double x, double y) const {
    constexpr double inexactness = 0.001;
    if (m_points.isEmpty())
        return false;
    const QRectF box = covered().adjusted(-inexactness, -inexactness, inexactness, inexactness);
    return box.left() <= x && x <= box.right() && box.top() <= y && y <= box.bottom();
}

bool GraphObject::SelectByRect(double x1, double y1, double x2, double y2) const {
    constexpr double inexactness = 0.001;
    if (m_points.isEmpty())
        return false;
    // Here the box shrinks, so that a selection drawn exactly along the element still encloses it.
    // Texts that reach beyond the box don't count, as bounds() is asked and not covered().
    const QRectF box = bounds().adjusted(inexactness, inexactness, -inexactness, -inexactness);
    return x1 <= box.left() && box.right() <= x2 && y1 <= box.top() && box.bottom() <= y2;
}

// --- Drawing

void GraphObject::draw() {
    switch (GraType) {
    case TextsOnly:
        DrawText(Top, false, false);
        if (TextMiddleShow)
            DrawText(Middle, false, false);
        DrawText(Bottom, false, false);
        break;
    case Straight:
        DrawLine();
        break;
    case Rectangle:
        DrawRectangle();
        break;
    case Tile:
        DrawTile();
        break;
    // A form with another number draws nothing.
    default:
        break;
    }
}

int GraphObject::drawingColor() const {
    return Selected ? modCommon::PresentColor(modCommon::BLUE) : ownColor();
}

void GraphObject::DrawLine() {
    const QLineF line = corners();
    Canvas->drawLine(line.x1(), line.y1(), line.x2(), line.y2(), drawingColor());
    DrawText(Top, false, false);
}

void GraphObject::DrawRectangle() {
    const QLineF box = corners();
    // The shadow comes first, one pixel to the right and down, so that the box lies over it. The
    // texts come last because their colour may depend on the pixel behind them.
    if (Outline)
        Canvas->drawBox(box.x1() + 1, box.y1() + 1, box.x2() + 1, box.y2() + 1,
                        modCommon::PresentColor(modCommon::GREY_DARK));
    Canvas->drawBox(box.x1(), box.y1(), box.x2(), box.y2(), drawingColor(), Filled);
    if (isUnexplained)
        drawFrame(box, 0);
    if (Outline)
        drawTexts(true);
    drawTexts(false);
}

void GraphObject::drawTexts(bool outline) {
    // The top text is written in the ink for the box's own colour; the others choose theirs by the
    // place they stand on.
    DrawText(Top, outline, true);
    if (TextMiddleShow || GraType == Tile)
        DrawText(Middle, outline, false);
    DrawText(Bottom, outline, false);
    DrawText(BottomUp, outline, false);
}

void GraphObject::DrawTile() {
    const QLineF tile = corners();
    Canvas->setFontSize(FontSize);
    const double cellHeight = Canvas->textHeight(TextTop.isEmpty() ? u"0"_s : TextTop.left(1));
    // The carriage returns are taken out before measuring, as lines end with both characters. With
    // a cellHeight of 16, BandLines 2 and three lines of text the band is 48 high, not 32.
    const double bandHeight =
        TextTop.isEmpty()
            ? 0
            : std::max(BandLines * cellHeight, double(Canvas->textHeight(QString(TextTop).remove(u'\r'))));
    const double signHeight = m_hasAlerts ? cellHeight : 0; // above and below
    // Must be known before the frame and the alerts are drawn, as both start from it. A tile from
    // 100 to 150 with alerts, lines of 16 and a band of 48 gives max(134, 164) = 164: the coloured
    // part grows beyond the tile so that its text has room.
    m_drawnEnd = std::max(tile.y2() - signHeight, tile.y1() + cellHeight + bandHeight);
    Canvas->drawBox(tile.x1(), tile.y1() + signHeight, tile.x2(), m_drawnEnd, drawingColor(), true);
    if (isUnexplained)
        drawFrame(tile, cellHeight);
    drawTexts(false);
    if (m_hasAlerts)
        drawAlerts(tile, cellHeight);
    else
        Canvas->drawBox(tile.x1(), tile.y1(), tile.x2(), tile.y2(), drawingColor());
}

// White alone would hardly be seen on a plan.
void GraphObject::drawFrame(const QLineF &tile, double cellHeight) {
    const int usual = Canvas->drawWidth();
    const int thick = 3 * usual;
    const double inside = usual / 2.0; // its texts begin there
    Canvas->setDrawWidth(thick);
    Canvas->drawBox(tile.x1() + inside, tile.y1() + cellHeight + inside, tile.x2() - inside,
                    std::max(tile.y2() - cellHeight, m_drawnEnd) - inside,
                    modCommon::PresentColor(modCommon::RED));
    // The canvas keeps its width between calls, so later boxes would be thick too without this.
    Canvas->setDrawWidth(usual);
}

// Three above the tile and three below it, where its texts end.
void GraphObject::drawAlerts(const QLineF &tile, double cellHeight) {
    constexpr int columns = 3;
    constexpr int firstSign = 33;
    constexpr int lastSign = 111;
    const QString signs = u"tarskZ9Icons"_s;
    const double cellWidth = tile.dx() / columns;
    // Fixed before the loop: the lower signs raise m_drawnEnd themselves, and each would otherwise
    // push the next one further down.
    const double below = std::max(tile.y2() - cellHeight, m_drawnEnd);
    for (int i = 0; i < alertCells; ++i) {
        std::optional<GraphAlert> &alert = m_alerts[size_t(i)];
        if (!alert || alert->isEmpty())
            continue;
        const bool isAbove = i < columns;
        // Cells 0 to 2 are the upper row and 3 to 5 the lower one: cell 4 is below, in the middle
        // column, and has sign 37.
        const double left = tile.x1() + i % columns * cellWidth;
        const double top = isAbove ? tile.y1() : below;
        alert->BoundingBox(left, top, left + cellWidth, top + cellHeight);
        m_drawnEnd = std::max(m_drawnEnd, top + cellHeight);
        const int color = alert->Color(alert->Alert);
        const double line = Canvas->drawWidth();
        // One line's width stays free between sign and coloured box. With lines of 1 and cells of
        // 16, an upper sign is 15 high from the top, a lower one starts 1 further down. The box
        // for hits is the full cell.
        const QRectF cell(left, isAbove ? top : top + line, cellWidth, cellHeight - line);
        Canvas->drawBox(cell.left(), cell.top(), cell.right(), cell.bottom(), color, true);
        Canvas->drawGlyph(cell, fonts::glyph(signs, i == alertCells - 1 ? lastSign : firstSign + i),
                          inkOn(color));
    }
}

// --- Texts

const QString &GraphObject::text(TextPlace place) const {
    // In the order of TextPlace, whose value is the index.
    const QString *texts[] = {&TextTop, &TextMiddle, &TextBottom, &TextBottomUp};
    return *texts[place];
}

int GraphObject::textColor(bool outline, bool inverted, QPointF at) const {
    using namespace modCommon;
    if (outline)
        return PresentColor(GREY_DARK);
    if (inverted)
        return inkOn(drawingColor());
    if (Selected)
        return PresentColor(BLUE);
    // Without a colour of its own it has the one that can be read there.
    const int behind = Canvas->pixel(int(at.x()), int(at.y()));
    // A negative answer for the pixel leaves Colour as it is, even when it is 0.
    return Colour != 0 || behind < 0 ? Colour : inkOn(behind);
}

void GraphObject::DrawText(TextPlace place, bool outline, bool inverted) {
    const QString &whole = text(place);
    if (whole.isEmpty() || m_points.isEmpty())
        return;
    const GraphPoint &first = m_points[0];
    const GraphPoint *second = m_points.size() > 1 ? &m_points[1] : nullptr;
    QStringList lines = whole.split(lineEnd);
    Canvas->setFontSize(FontSize);
    if (second && Area.ScaleWidth != 0) {
        // Lines are cut to nine tenths of the box's width, which leaves a margin at both sides
        // once they are centred.
        const double room = 0.9 * (second->X - first.X) * Area.ScaleWidth;
        for (QString &line : lines)
            line.truncate(fittingLength(*Canvas, line, room));
    }
    const double height = Canvas->textHeight(u"0"_s);
    // By TextPlace: how many line heights below the first point a text starts. With the first
    // point at 80 and lines of 16, Bottom starts at 128. With a single point all places start one
    // line down.
    constexpr int linesDown[] = {1, 1, 3, 2};
    double y = Area.ScaleHeight * first.Y + Area.OffSetHeight + height * (second ? linesDown[place] : 1);
    const double shadow = outline ? 1 : 0;
    for (const QString &line : std::as_const(lines)) {
        double x = Area.ScaleWidth * first.X + Area.OffSetWidth;
        if (second)
            x += ((second->X - first.X) * Area.ScaleWidth - Canvas->textWidth(line)) / 2;
        Canvas->setForeColor(textColor(outline, inverted, {x, y}));
        Canvas->drawText(std::round(x + shadow), std::round(y + shadow), line);
        y += height;
        if (GraType == TextsOnly) {
            // Only texts without a box record their extent here; for a tile DrawTile has set the
            // end already.
            m_drawnRight = x + Canvas->textWidth(line);
            m_drawnEnd = y;
        }
    }
}
