// One element on the picture of an area: the tile of a machine, the box of a production line, a line, a
// rectangle or a text. It draws itself, and knows what lies under a point.
#pragma once
#include "graphics/GraphPoint.h"
#include "platform/ui/PictureBox.h"

// Where on the canvas the picture is: coordinates of the elements are fractions of it.
struct GraphArea {
    float ScaleWidth = 0;
    float ScaleHeight = 0;
    float OffSetWidth = 0;
    float OffSetHeight = 0;
};

// A small field of a machine's tile: something waits there.
class GraphAlert {
public:
    void Colors(const std::array<int, 3> &colors) { m_colors = colors; } // for three levels of responsibility
    int Color(int level) const;                                          // throws for another level
    int Alert = 0;                                                       // the level that is shown
    bool isEmpty() const { return Color(Alert) <= 0; }

    void BoundingBox(double x1, double y1, double x2, double y2);
    bool SelectByPoint(double x, double y) const;

private:
    std::array<int, 3> m_colors{};
    std::optional<std::array<double, 4>> m_box; // as drawn last
};

class GraphObject {
public:
    enum Kind { Machine, ProductionLine, FreeText, DrawnLine };
    enum Form { TextsOnly = 0, Straight = 1, Rectangle = 2, Tile = 4 };
    enum TextPlace { Top, Middle, Bottom, BottomUp };
    static constexpr int alertCells = 6;

    QString Id;
    quint8 ObjType = 0;
    quint8 GraType = 0;
    QString TextTop;
    QString TextMiddle;
    QString TextBottom;
    QString TextBottomUp;
    quint8 TextMiddleShow = 0;
    int BandLines = 1; // of a tile: so many have room, also without text
    bool Selected = false;
    bool Outline = false; // with a shadow
    bool Filled = false;
    bool isUnexplained = false; // it stands, and nobody has said why: its box has a thick frame
    int Colour = 0;
    int Ink = 0; // in place of no colour
    double FontSize = 14;
    GraphArea Area;
    ui::PictureBox *Canvas = nullptr;

    bool hasPlace() const { return !m_points.isEmpty(); }
    // What it covers of the canvas, as drawn last: its texts and signs may need more room than its box has.
    QRectF covered() const;
    QString Coords() const;
    // "x,y;x,y"; an empty text changes nothing.
    void setCoords(const QString &text);
    const GraphPoint *Coord(int index) const; // nullptr behind the last one
    void setCoord(int index, const GraphPoint &point);
    void ScalePoints(double xScale, double yScale);
    void OffSetPoints(double width, double height);

    // Up to six groups, with tabs between them, of three colours: "255|255|0".
    void AddAlerts(int level, const QString &alerts);
    const GraphAlert &Alert(int index) const { return m_alerts.at(size_t(index)).value(); }
    // The cell that shows something there; -1: none.
    int alertAt(double x, double y) const;

    bool SelectByPoint(double x, double y) const;
    bool SelectByRect(double x1, double y1, double x2, double y2) const; // lies wholly inside

    // As its form says.
    void draw();
    void DrawText(TextPlace place, bool outline, bool inverted);
    void DrawLine(); // these three throw without two points
    void DrawRectangle();
    void DrawTile();

private:
    QRectF bounds() const;  // on the canvas
    QLineF corners() const; // of its first two points, on the canvas
    const QString &text(TextPlace place) const;
    int ownColor() const { return Colour == 0 ? Ink : Colour; }
    int drawingColor() const;
    int textColor(bool outline, bool inverted, QPointF at) const;
    void drawTexts(bool outline);
    void drawFrame(const QLineF &tile, double cellHeight);
    void drawAlerts(const QLineF &tile, double cellHeight);

    QList<GraphPoint> m_points;
    std::array<std::optional<GraphAlert>, alertCells> m_alerts;
    bool m_hasAlerts = false;
    double m_drawnEnd = 0;   // of its texts and signs, as drawn last
    double m_drawnRight = 0; // of texts without a box
};
