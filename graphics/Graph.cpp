/*
 * Turns a line's stored layout into elements, draws them over a plan or photo and finds them again
 * by point, id or selection. GraphLoadCollection() fills m_objects; drawing an image sets m_area,
 * the rectangle it takes up on the canvas, and GraphDrawCollection() hands this to each element.
 * Coordinates are fractions of that rectangle, so a layout fits any size of canvas. The canvas
 * must be cleared first, then the image drawn, then the elements, because without an image since
 * the last clearing they spread over the whole canvas. An element whose coordinates or drawing
 * throw is left out and logged once, and the others still appear.
 */
#include "graphics/Graph.h"

#include "core/common/Pieces.h"
#include "core/common/modCommon.h"
#include "core/common/unjustified.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "core/system/upload.h"
#include "data/machine/Mach.h"
#include "data/people/Pers.h"
#include "platform/RunTimeError.h"

using namespace Qt::StringLiterals;

namespace {

QString descriptionOf(const QString &table, const QString &id) {
    return VarnecPDB::LookupFieldValue(table, u"id="_s + id, u"Desc"_s);
}

// As in lists: who supervises sees the machines of other terminals, too.
QStringList visibleMachines() {
    const PersonState &person = program().person;
    const QString &ofDevice = program().device.Processes;
    // A terminal without processes of its own sets no limit. Otherwise only common ones remain:
    // 1,2,3 for the person and 2,3,4 for the terminal leave 2 and 3.
    const bool everywhere = ofDevice.isEmpty() || VarnekUtiCommon::IsBitSet(person.Roles, Pers::Supervisor);
    return (everywhere ? person.Processes : Pieces::IntersectLists(person.Processes, ofDevice)).split(u',');
}

// One group a sign, in the order of the tile's cells.
QString alertsOf(const SignalRoles &state) {
    // Each sign has three cells. One with a single colour repeats it, and the last sign has two,
    // the second of which fills two cells. Colours are joined by bars and signs by tabs, so both
    // the count and the order must stay as the tile expects them.
    const std::array<int, 3> cells[] = {
        {state.Sch_Col, state.Sch_Col, state.Sch_Col}, {state.Pro_Col, state.Pro_Col, state.Pro_Col},
        {state.Ti0_Col, state.Ti1_Col, state.Ti2_Col}, {state.Co0_Col, state.Co1_Col, state.Co2_Col},
        {state.Aut_Col, state.Aut_Col, state.Aut_Col}, {state.SPC0_Col, state.SPC1_Col, state.SPC1_Col}};
    QStringList groups;
    for (const auto &roles : cells) {
        QStringList colors;
        for (const int role : roles)
            colors << QString::number(modCommon::GetThemeColor(program().device.Theme, role, true));
        groups << colors.join(u'|');
    }
    return groups.join(u'\t');
}

} // namespace

// --- Elements

GraphObject &Graph::GraphObj(int index) {
    // A negative index must be caught before the cast to size_t, which would turn it into a huge
    // number. The reference returned holds only until elements are added or removed.
    if (index < 0 || index >= int(m_objects.size()))
        throw RunTimeError(RunTimeError::SubscriptOutOfRange, u"Subscript out of range"_s);
    return m_objects[size_t(index)];
}

void Graph::GraphLoadCollection(Line &line, bool forConfiguration, int alertLevel,
                                const QList<Mach> &machines) {
    const QStringList visible = visibleMachines();
    // Selection and all pointers to former elements end here.
    m_objects.clear();
    for (GrLi &record : line.Graphic.GrLi) {
        const QStringList id = record.Id.split(u'-');
        // These ids need a part after the hyphen, which is read as id[1] below: M-12 stands for
        // machine 12. Shorter ones are skipped, since that index would lie outside the list.
        const bool namesOther = record.ObjType <= GraphObject::ProductionLine;
        if (namesOther && id.size() < 2)
            continue;
        GraphObject object;
        const Mach *machine = nullptr;
        if (record.ObjType == GraphObject::Machine) {
            if (!visible.contains(id[1], Qt::CaseInsensitive))
                continue;
            // Written into the line's own record, too, which is why the line isn't const.
            record.GraType = GraphObject::Tile;
            const auto found = std::find_if(machines.begin(), machines.end(), [&](const Mach &one) {
                return one.Id.compare(id[1], Qt::CaseInsensitive) == 0;
            });
            // A machine missing from the list is dropped from the live picture, but stays in the
            // layout editor, without a text, so that its place in the layout can still be edited.
            if (found != machines.end()) {
                machine = &*found;
                object.TextTop = forConfiguration ? machine->Id + u'-' + machine->Desc : machine->VisLabel;
                object.Colour = machine->VisColor;
                object.isUnexplained = !forConfiguration && machine->State.Id_TU == unjustified;
            } else if (!forConfiguration) {
                continue; // it has left the area
            }
        } else if (record.ObjType == GraphObject::ProductionLine) {
            // An id of L-3 gives the text 3, the line's description, then L.
            object.TextTop = id[1] + u'-' + descriptionOf(u"Line"_s, id[1]) + u'-' + id[0];
        } else if (record.ObjType == GraphObject::FreeText) {
            object.TextTop = record.Text;
        }
        object.Id = record.Id;
        object.ObjType = record.ObjType;
        object.GraType = record.GraType;
        object.TextMiddleShow = record.TextMiddleShow;
        // Faulty coordinates cost only this element; the loop goes on with the next.
        try {
            object.setCoords(record.Coords);
        } catch (const RunTimeError &error) {
            tellOnce(record.Id, error);
            continue;
        }
        // Tiles without a machine get the signs of a default state, so that they have all their
        // cells, too.
        if (!forConfiguration && object.GraType == GraphObject::Tile)
            object.AddAlerts(alertLevel, alertsOf(machine ? SignalRoles(machine->State) : SignalRoles()));
        GraphAddObject(std::move(object));
    }
}

// The same picture is drawn all day.
void Graph::tellOnce(const QString &id, const RunTimeError &error) {
    // The first call for an id inserts false and leaves true behind, so later ones return here.
    // Loading again doesn't clear m_faulty, which keeps the log short over many drawings.
    if (std::exchange(m_faulty[id], true))
        return;
    qWarning().noquote() << "Element" << id << "of an area's picture is left out:" << error.what();
}

int Graph::GraphAddObject(GraphObject object, Points points) {
    object.Canvas = Canvas;
    if (points == Pixels) {
        // Pixels can only be converted once an image or a drawing has given m_area a size; until
        // then this throws rather than divide by zero.
        if (m_area.ScaleWidth == 0 || m_area.ScaleHeight == 0)
            throw RunTimeError(RunTimeError::DivisionByZero, u"Division by zero"_s);
        object.OffSetPoints(m_area.OffSetWidth, m_area.OffSetHeight);
        object.ScalePoints(1.0 / m_area.ScaleWidth, 1.0 / m_area.ScaleHeight);
    }
    m_objects.push_back(std::move(object));
    // The number is a position, so it no longer fits after GraphDelObject() has removed an earlier
    // element.
    return int(m_objects.size()) - 1;
}

void Graph::GraphDelObject(const QString &id) {
    const auto found = std::find_if(m_objects.begin(), m_objects.end(),
                                    [&](const GraphObject &object) { return object.Id == id; });
    if (found != m_objects.end())
        m_objects.erase(found);
}

// --- Choosing

QString Graph::GraphGetObjectId(double x, double y) const {
    for (const GraphObject &object : m_objects) {
        if (object.ObjType <= GraphObject::ProductionLine && object.SelectByPoint(x, y))
            return object.Id;
    }
    return {};
}

GraphObject *Graph::GraphSelObject(const QString &id) {
    GraphObject *selected = nullptr;
    for (GraphObject &object : m_objects) {
        // Every element is written, which takes the selection from all the others. If two share
        // the id, both are selected, the last is returned, and GraphSelGetIndex() answers -1.
        object.Selected = object.Id == id;
        if (object.Selected)
            selected = &object;
    }
    return selected;
}

int Graph::GraphSelGetIndex() const {
    const auto isSelected = [](const GraphObject &object) { return object.Selected; };
    const auto first = std::find_if(m_objects.begin(), m_objects.end(), isSelected);
    // The test for the end comes first, because first + 1 would otherwise step beyond it.
    if (first == m_objects.end() || std::any_of(first + 1, m_objects.end(), isSelected))
        return -1;
    return int(first - m_objects.begin());
}

// --- Drawing

bool Graph::DownloadFile(const QString &storedName) {
    const QString file = modMain::DownloadImage(storedName);
    if (file.isEmpty())
        return false;
    GraphImage = file;
    return true;
}

void Graph::GraphClear() {
    Canvas->clear();
    // m_area keeps its old values. With m_hasImage false, GraphDrawCollection() replaces them by
    // the whole canvas unless an image is drawn before.
    m_hasImage = false;
    m_isSeen = false;
}

void Graph::startDrawing() {
    constexpr double pointsPerPixel = 0.75, lettersPerLine = 8;
    SngFontSize = Canvas->em() * pointsPerPixel;
    Canvas->setDrawWidth(std::max(1, int(Canvas->em() / lettersPerLine)));
    GraphClear();
}

void Graph::GraphDrawImage(int width, int height) {
    if (GraphImage.isEmpty() || !Canvas)
        return;
    const QPixmap image = ui::loadPixmap(GraphImage);
    // Without a readable file drawImage() isn't called, so m_area and m_hasImage stay as they
    // were.
    if (image.isNull())
        VarnekLan::ShowMessage(u"NoPicture"_s);
    else
        drawImage(image, width, height);
}

void Graph::GraphDrawImageFromPictureBox(const ui::PictureBox &source, int width, int height) {
    if (Canvas)
        drawImage(source.picture(), width, height);
}

void Graph::drawImage(const QPixmap &image, int width, int height) {
    // Set even when the image is null: its stored size still fixes m_area, and the elements keep
    // their places as if it were there. Only m_isSeen tells that the background is bare, which
    // matters for the ink.
    m_hasImage = true;
    m_isSeen = !image.isNull();
    CalcScaleAndOffSet(width, height, Canvas->innerWidth(), Canvas->innerHeight(), m_area);
    Canvas->drawPicture(image, {},
                        {m_area.OffSetWidth, m_area.OffSetHeight, m_area.ScaleWidth, m_area.ScaleHeight});
}

void Graph::GraphDrawCollection(bool outline) {
    if (!m_hasImage && Canvas)
        m_area = {float(Canvas->innerWidth()), float(Canvas->innerHeight()), 0, 0};
    // Black can't be seen on an empty canvas at night.
    const bool isDark = !m_isSeen && Canvas && ui::contrastTo(Canvas->backPaint()) == QColor(Qt::white);
    // placeNewOnes() divides by both sides of the area, so it mustn't run while one of them is 0.
    const bool hasRoom = m_area.ScaleWidth > 0 && m_area.ScaleHeight > 0;
    for (GraphObject &object : m_objects) {
        // Canvas, area and letter size may have changed since the last drawing, so every element
        // gets them anew before it draws.
        object.Canvas = Canvas;
        object.Ink = modCommon::PresentColor(isDark ? modCommon::WHITE : modCommon::BLACK);
        object.FontSize = SngFontSize;
        object.Area = m_area;
        object.Outline = outline;
        try {
            // One call gives a place to all that lack one, so those that follow in the loop
            // already have theirs.
            if (hasRoom && !object.hasPlace() && object.ObjType <= GraphObject::ProductionLine)
                placeNewOnes(); // the others have been drawn
            object.draw();
        } catch (const RunTimeError &error) {
            tellOnce(object.Id, error);
        }
    }
}

// As low as there is room, and there as far to the left; without room where least is hidden.
static QRectF lowestPlace(const QRectF &all, const QSizeF &size, const QList<QRectF> &taken, double &hidden) {
    // Only corners that touch an edge or a taken box are tried. In an area 400 wide and 300 high,
    // with a box of 100 by 100 at the lower left, a second one of that size is first tried at left
    // 0, where it hides 10000 square pixels, then at 100, where it hides none and stays.
    QList<double> lefts{all.left()}, bottoms{all.bottom()};
    for (const QRectF &box : taken) {
        lefts << box.right();
        bottoms << box.top();
    }
    std::ranges::sort(lefts);
    std::ranges::sort(bottoms, std::greater());
    QRectF place(all.bottomLeft() - QPointF(0, size.height()), size);
    // Infinity lets the first box that lies inside the area win. If none does, the lower left
    // corner is returned and hidden stays infinite, which the caller counts as hiding something.
    hidden = std::numeric_limits<double>::infinity();
    for (const double bottom : std::as_const(bottoms)) {
        for (const double left : std::as_const(lefts)) {
            constexpr double pixel = 1;
            const QRectF box({left, bottom - size.height()}, size);
            double common = 0;
            for (const QRectF &other : taken)
                common += (other & box).width() * (other & box).height();
            // A later place must hide at least one square pixel less than the best so far. Nearly
            // equal ones thus don't replace the lower, more leftward place found earlier.
            if (!all.contains(box) || common > hidden - pixel)
                continue;
            place = box;
            hidden = common;
            if (hidden < pixel)
                return place;
        }
    }
    return place;
}

// Those without a place stand at the lower edge, as large as the others. Where they would hide any, they are
// narrower.
void Graph::placeNewOnes() {
    const double gap = Canvas->em() / 4.0;
    const QRectF all = QRectF(m_area.OffSetWidth, m_area.OffSetHeight, m_area.ScaleWidth, m_area.ScaleHeight)
                           .adjusted(gap, gap, -gap, -gap);
    const auto withGap = [gap](const QRectF &box) { return box.adjusted(-gap, -gap, gap, gap); };
    // A quarter of the area each way serves only while no machine or line has a place; otherwise
    // the last one that has gives the size. Free texts take up room but don't set it.
    QSizeF size = all.size() / 4;
    QList<QRectF> placed;
    QList<GraphObject *> newOnes;
    for (GraphObject &object : m_objects) {
        const bool canBePressed = object.ObjType <= GraphObject::ProductionLine;
        if (!object.hasPlace() && canBePressed)
            newOnes << &object;
        else if (object.hasPlace() && object.ObjType <= GraphObject::FreeText)
            placed << withGap(object.covered());
        if (object.hasPlace() && canBePressed)
            size = object.covered().size();
    }
    // The reverse of drawing: with an area 400 wide that begins at 50, pixel 250 becomes (250 -
    // 50) / 400 = 0.5.
    const auto fraction = [this](QPointF point) {
        return GraphPoint{(point.x() - m_area.OffSetWidth) / m_area.ScaleWidth,
                          (point.y() - m_area.OffSetHeight) / m_area.ScaleHeight};
    };
    constexpr int narrowest = 4;
    bool hidesAny = true;
    // At a width of 200 the tries are 200, 100, about 67 and 50. Each starts again from the boxes
    // that had a place before and overwrites the coordinates of the last try; the narrowest stands
    // even if it still hides something.
    for (int part = 1; part <= narrowest && hidesAny; ++part) {
        QList<QRectF> taken = placed;
        hidesAny = false;
        for (GraphObject *object : std::as_const(newOnes)) {
            double hidden = 0;
            const QRectF box = lowestPlace(all, {size.width() / part, size.height()}, taken, hidden);
            hidesAny |= hidden >= 1;
            // Each box joins the taken ones at once, so the next new element keeps clear of it.
            taken << withGap(box);
            object->setCoord(0, fraction(box.topLeft()));
            object->setCoord(1, fraction(box.bottomRight()));
        }
    }
}

// --- Geometry

void Graph::CalcScaleAndOffSet(int width, int height, float placeWidth, float placeHeight, GraphArea &area) {
    if (width == 0 || height == 0)
        return;
    float shownWidth = float(width);
    float shownHeight = float(height);
    const auto resize = [&](float factor) {
        shownWidth *= factor;
        shownHeight *= factor;
    };
    // Enlarged only when it is smaller both ways, and along its longer side. 200 by 100 in a place
    // of 800 by 300 grows fourfold to 800 by 400, the height then cuts it to 600 by 300, and it
    // stands 100 from the left and 0 from the top.
    if (shownWidth < placeWidth && shownHeight < placeHeight)
        resize(width >= height ? placeWidth / shownWidth : placeHeight / shownHeight);
    if (shownWidth > placeWidth)
        resize(placeWidth / shownWidth);
    // Comes after the width and only shrinks, so the width that fits already still does.
    if (shownHeight > placeHeight)
        resize(placeHeight / shownHeight);
    area = {shownWidth, shownHeight, (placeWidth - shownWidth) / 2, (placeHeight - shownHeight) / 2};
}

std::optional<QPointF> Graph::GraphLinesIntersect(const QLineF &one, const QLineF &other) {
    struct Straight {
        explicit Straight(const QLineF &line)
            : isUpright(line.dx() == 0), slope(isUpright ? 0 : line.dy() / line.dx()),
              start(line.y1() - slope * line.x1()) {}
        double at(double x) const { return start + slope * x; }
        // Members are initialised in this order, not in that of the constructor's list: slope
        // needs isUpright, and start needs slope. Moving them would read values that aren't set
        // yet.
        bool isUpright;
        double slope;
        double start; // at x = 0
    };
    const Straight first(one), second(other);
    // Lines that lie on each other have the same slope, too, and so yield nothing. Past this test
    // at most one is upright, and the division below can't meet equal slopes.
    if (first.isUpright == second.isUpright && (first.isUpright || first.slope == second.slope))
        return {};
    if (first.isUpright)
        return QPointF(one.x1(), second.at(one.x1()));
    if (second.isUpright)
        return QPointF(other.x1(), first.at(other.x1()));
    // Where both heights are equal: for y = x and y = 4 - x this is (4 - 0) / (1 + 1) = 2, so they
    // meet at 2, 2.
    const double x = (second.start - first.start) / (first.slope - second.slope);
    return QPointF(x, first.at(x));
}
