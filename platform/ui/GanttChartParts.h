// What the sources of the Gantt chart share.
#pragma once
#include "platform/ui/GanttChart.h"

namespace ui {

// Seconds of a QDateTime in Qt::UTC.
struct GanttChart::Bar {
    BarType type = TaskBar;
    qint64 start = 0;
    qint64 end = 0;
    qint64 startBefore = 0;
    qint64 endBefore = 0;
    std::optional<qint64> due{};
    QString caption{};
    QString resources{};
    double progress = 0;
    double load = 0;
    int color = 0xD77800;
    bool isMovable = true;
    bool isResizable = true;
    bool isPaused = false;
    bool isOver = false;
    int coveredBy = 0;
    bool covers = false; // then start and end are those of the covered bars
    bool hasTime() const { return end > 0; }
};

// The tasks below a closed row, in lanes so that those of one time lie under each other.
struct GanttChart::Strip {
    quint64 state = 0;             // of the chart when it was made
    std::vector<const Bar *> bars; // by start
    std::vector<int> lanes;
    int laneCount = 1;
    qint64 longest = 0;
};

struct GanttChart::Row {
    int handle = 0;
    int parent = 0;
    int shownAt = -1; // position among the visible rows; -1 while a closed row hides it
    int depth = 0;
    bool isArea = false;
    bool isExpanded = true;
    bool isSelected = false;
    std::vector<int> children;
    std::vector<int> predecessors;
    QString data;
    std::vector<QVariant> cells;
    std::vector<int> colors; // empty while no cell has one
    std::unique_ptr<Bar> bar;
    Strip strip;
};

struct GanttChart::Places {
    struct Cell {
        int col;
        double left;
        double width;
    };
    std::vector<Cell> columns; // the visible ones
    double divider = 0;        // the line between list and time
    QRectF head;               // of the list
    QRectF timeHead;
    QRectF list;
    QRectF time;
    QRectF load; // of the time part
    QRectF loadSide;
    QRectF foot;
    QRectF rowsBar; // troughs of the scroll bars
    QRectF listBar;
    QRectF timeBar;
    std::vector<QRectF> units; // buttons
    double firstSecond = 0;
    double perPixel = 1;
    double firstRowTop = 0;
    double rowHigh = 1;

    double x(qint64 second) const { return time.left() + (double(second) - firstSecond) / perPixel; }
    double secondAt(double x) const { return firstSecond + (x - time.left()) * perPixel; }
    double rowTop(int position) const { return firstRowTop + position * rowHigh; }
    int positionAt(double y) const { return int(std::floor((y - firstRowTop) / rowHigh)); }
    // The handle in a trough.
    static QRectF thumb(const QRectF &trough, double first, double last, double from, double to);
};

struct GanttChart::Hit {
    enum Part {
        Nothing,
        Cell,
        Opener, // of a row
        Bar,
        BarLeft,
        BarRight,
        LinkHandle,
        Link,
        Time,
        TimeHead,
        Head,
        ColumnEdge,
        Divider,
        RowsBar,
        ListBar,
        TimeBar,
        Unit
    };
    Part part = Nothing;
    int row = 0;
    int col = -1; // or number of the unit
    QString link{};
};

struct GanttChart::Drag {
    Hit hit;
    QPointF began;
    QPointF at;
    bool isMoving = false; // the first pixels are none
    bool wasSelected = false;
    double left = 0; // as it was at the beginning
    double top = 0;
    int leftColumn = 1;
    double width = 0;
    std::pair<double, double> range;
    double grabbed = 0; // the second under the pointer
    qint64 start = 0;   // where the bar goes
    qint64 end = 0;
    bool isBar() const {
        return hit.part == Hit::Bar || hit.part == Hit::BarLeft || hit.part == Hit::BarRight;
    }
};

struct GanttChart::Step {
    int row;
    qint64 start;
    qint64 end;
    std::optional<qint64> due = {};
    QString link = {}; // that was drawn, in place of a move
};

// Before 1970 is no time.
qint64 toSecond(const QDateTime &when);
QDateTime toMoment(qint64 second);

} // namespace ui
