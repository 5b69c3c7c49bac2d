// A Gantt chart: a tree of rows with cells, a bar on each row, links between the bars, and their load below.
// Rows are known by handles; 0 is no row, as a parent the top level.
#pragma once
#include "platform/ui/Widget.h"

#include <QBasicTimer>
#include <QDateTime>
#include <QPainterPath>
#include <QSet>

class QLineEdit;
class QTouchEvent;

namespace ui {

// The numbers are those that settings and screens know.
enum TimeUnit {
    YearUnit = 0,
    MonthUnit = 16,
    WeekUnit = 256,
    DayUnit = 4096,
    HourUnit = 65536,
    MinuteUnit = 1048576,
    SecondUnit = 16777216
};

class GanttChart : public Widget {
    Q_OBJECT
    Q_PROPERTY(int backColorFixed READ backColorFixed WRITE setBackColorFixed)
    Q_PROPERTY(int backColorBkg READ backColorBkg WRITE setBackColorBkg)
    Q_PROPERTY(int alertColor READ alertColor WRITE setAlertColor)

public:
    explicit GanttChart(QWidget *parent = nullptr);
    ~GanttChart() override;

    // --- Columns of the list part. The first one shows the tree.

    enum CellKind { TextCell, NumberCell, DaysCell, MomentCell };
    enum CellEditor { NoEditor = 0, TextEditor = 1, DateEditor = 7 };
    // What a bar knows; a column can show it and change it.
    enum BarValue {
        NoValue = 0,
        BarStart = 1,
        BarEnd = 2,
        BarMovable = 10,
        BarResizable = 11,
        BarProgress = 12, // 0 to 1
        BarDueDate = 14,
        BarIsPaused = 16,
        BarLoad = 21,
        BarIsOver = 32, // ended or cancelled: can no longer be late
        BarColor = 33,
        BarResources = 49,
        BarDuration = 513, // in days
        BarPredecessors = 541
    };
    struct Column {
        QString key;
        QString caption;
        int width = 0; // at the designed size; 0: the usual one of its kind
        CellKind kind = TextCell;
        BarValue shows = NoValue;
        CellEditor editor = NoEditor;
        bool namesRow = false; // in the lists of predecessors
    };
    void addColumn(const Column &column);
    // Rows, bars and links go too, and raise nothing.
    void removeAllColumns();
    int columnCount() const { return int(m_columns.size()); }
    int columnByKey(const QString &key) const; // -1 without one

    // --- Rows

    int addRow(const QString &caption, int parent = 0);
    // Its children go first; each raises `rowRemoved`.
    void removeRow(int row);
    int rowCount() const;
    // From 0, in the order of the tree, hidden rows too.
    int rowAt(int position) const;
    QString rowData(int row) const;
    void setRowData(int row, const QString &data);
    int findRow(const QString &data) const;
    // A date with time is a QDateTime, a duration a number of days.
    QVariant cell(int row, int col) const;
    QString cellText(int row, int col) const;
    // Writing a cell that shows a value of the bar changes the bar. A start moves it, its duration stays.
    void setCell(int row, int col, const QVariant &value);
    int cellBackColor(int row, int col) const;
    // The colour of the first cell is the row's stripe; the cells get a tint of theirs.
    void setCellBackColor(int row, int col, int color);

    int parentRow(int row) const;
    void setParentRow(int row, int parent);
    int firstChild(int row) const;
    int nextSibling(int row) const;
    int previousSibling(int row) const;
    // The row shown above, 0 for the first.
    int rowAbove(int row) const;
    int rowPosition(int row) const; // among its siblings, from 0
    void setRowPosition(int row, int position);
    bool isExpanded(int row) const;
    void expand(int row, bool on = true);
    // Did somebody open the row of this data? Known beyond the next filling.
    bool wasOpened(const QString &data) const { return m_opened.contains(data); }
    // Its summary bracket stands out, and while it is closed it shows the bars below it.
    void setAreaRow(int row, bool on);
    void ensureRowVisible(int row);

    // --- Bars, one a row

    enum BarType { NoBar, TaskBar, SummaryBar };
    void addBar(int row, BarType type, const QDateTime &start = {}, const QDateTime &end = {},
                const QString &caption = {});
    BarType barType(int row) const;
    QVariant barValue(int row, BarValue value) const;
    void setBarValue(int row, BarValue value, const QVariant &to);
    // Before the user's last change.
    QDateTime startBefore(int row) const;
    QDateTime endBefore(int row) const;
    // The parent's summary bar spans the child's from now on, and no other one does.
    void coverBar(int parent, int child);

    // --- Links

    enum BarEdge { StartEdge = 0, EndEdge = 2 };
    void addLink(const QString &key, int from, int to);
    void setLinkEnds(const QString &key, int leaves, int enters);
    int linkFrom(const QString &key) const; // 0 without this link
    int linkTo(const QString &key) const;
    QString selectedLink() const { return m_selectedLink; }
    void removeLink(int from, int to);
    // The selected link.
    void removeSelected();

    // --- View

    // One redraw at the end; may nest.
    void beginUpdate();
    void endUpdate();
    bool isUpdating() const { return m_updating > 0; }
    // Without it nothing can be moved, linked or typed.
    bool editable() const { return m_editable; }
    void setEditable(bool on) { assign(m_editable, on); }
    int timeUnit() const { return m_unit; }
    void setTimeUnit(int unit);
    // How long the visible time is. The point stays where it is.
    double visibleSeconds() const;
    void setVisibleSeconds(double seconds, double fixedX = -1);
    QDateTime firstVisible() const;
    void setFirstVisible(const QDateTime &when);
    // Into the middle, if it can't be seen.
    void scrollToDate(const QDateTime &when);
    struct Texts {
        QString days;      // behind numbers of days
        QString today;     // chooses the date
        QString barTip;    // %1 first cell, %2 whole days, %3 per cent done
        QStringList units; // captions of the buttons for year, month, day and hour
        bool operator==(const Texts &) const = default;
    };
    void setTexts(const Texts &texts) { assign(m_texts, texts); }
    // Share of the width.
    void setListPart(double share);
    // What the line of now shows.
    void setClock(const std::function<QDateTime()> &clock);

    // Week days from bit 0 (Sunday) to 6, and single dates on which nobody works.
    void setFreeWeekDays(int days) { assign(m_freeWeekDays, days); }
    void setFreeDates(const QSet<QDate> &dates) { assign(m_freeDates, dates); }
    const QSet<QDate> &freeDates() const { return m_freeDates; }
    // The beginnings of the shifts; they replace the hours of the scale where these stand close.
    void setShiftStarts(QList<QTime> starts);

    void showLoad(bool on);
    // 0: a quarter of the chart.
    void setLoadHeight(double pixels);
    double loadHeight() const;
    void setCriticalLoad(double load);
    double criticalLoad() const { return m_criticalLoad; }

    // Rows or links under a point of the control; 0 and empty elsewhere.
    int rowAtPoint(double x, double y) const;
    QString linkAtPoint(double x, double y) const;
    using Widget::pressedAt;
    QRectF barBox(int row) const;
    QRectF cellBox(int row, int col) const;
    double xOf(const QDateTime &when) const;

    int backColorFixed() const { return m_headColor; }
    void setBackColorFixed(int color) { assign(m_headColor, color); }
    int backColorBkg() const { return m_troughColor; }
    void setBackColorBkg(int color) { assign(m_troughColor, color); }
    // Of what is late or too much.
    int alertColor() const { return m_alertColor; }
    void setAlertColor(int color) { assign(m_alertColor, color); }

    // --- Selection, in the order of selecting

    int firstSelected() const { return selectedAt(0); }
    int selectedCount() const { return int(m_selected.size()); }
    int selectedAt(int position) const { return m_selected.value(position); }
    bool isSelected(int row) const;
    void setSelected(int row, bool on);
    void unselectAll();
    // Off for screens that select in their own `mousePressed`.
    void setSelectsOnPress(bool on) { m_selectsOnPress = on; }

    // --- Editing

    // False when the cell can't be edited now.
    bool editCell(int row, int col);
    bool isEditing() const { return m_editor != nullptr; }
    // Takes over what was typed; what can't be understood goes.
    void endEdit();
    // Takes back the last step: a move, by mouse or typed, or a drawn link, which the window removes. False
    // when there is none.
    bool undo();
    bool isUndoing() const { return m_isUndoing; } // the bar that moves has its former due date, too
    void forgetSteps();                            // after a change that can't be taken back here

signals:
    void selectionChanged(); // by code too
    void beforeCellEdit(int row, int col, bool &cancel);
    void cellEdited(int row, int col, const QVariant &value);
    void editEnded();
    // Dragged, resized, or changed through a cell, by the user.
    void barMoved(int row);
    void beforeLink(int from, int to, bool &cancel);
    void linkAdded(const QString &key);
    void linkTakenBack();     // it is selected
    void nothingToUndo();     // the user has tried
    void rowRemoved(int row); // its data can still be read
    // Where something may stand beside the load.
    void histogramRect(double left, double top, double width, double height);
    void timeUnitChanged();

protected:
    bool event(QEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;
    void changeEvent(QEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void timerEvent(QTimerEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    // What only the sources know; see GanttChartParts.h.
    struct Bar;
    struct Row;
    struct Strip;
    struct Places;
    struct Hit;
    struct Drag;
    struct Step;
    class Painter;
    struct Link {
        QString key;
        int from = 0;
        int to = 0;
        int leaves = EndEdge;
        int enters = StartEdge;
    };

    // Rows, bars and links (GanttChart.cpp, GanttChart_links.cpp)
    Row *rowOf(int row) const; // nullptr without one
    Bar *barOf(int row) const;
    const Link *linkOf(const QString &key) const;
    void detach(Row &row);
    bool isBelow(int row, int ancestor) const;
    void structureChanged();
    void barsChanged();
    void changed();
    void arrangeRows() const;
    void spanSummaries() const;
    void dropRow(int row);
    void sortBy(int col);
    bool isLate(const Bar &bar) const;
    qint64 now() const;

    // Time, scrolling and places (GanttChart_view.cpp)
    double unit() const { return em() / 16; } // a pixel of the designed size
    int rowHigh() const;
    Places places() const;
    void measureColumns();
    void keepInside();
    void scrollRows(double pixels);
    void scrollTime(double pixels);
    void scrollList(int columns);
    int lastLeftColumn() const;
    std::pair<double, double> timeRange() const; // of all bars and of what is seen
    void zoomTo(double secondsPerPixel, double fixedX, std::optional<int> unit = {});
    void showUnit(int unit);
    void placeFirstTime();
    void tellLoadPlace();

    // What only painting asks for, kept until a bar changes (GanttChart_bars.cpp)
    const Strip &stripOf(int row) const;
    void countLoad() const;
    QRectF taskBox(const Places &places, const Row &row) const;
    // Empty while one of its rows is hidden or both lie outside.
    QPainterPath linkPath(const Places &places, const Link &link) const;

    // Mouse, fingers and keys (GanttChart_mouse.cpp)
    Hit hitAt(QPointF point) const;
    Hit hitInList(const Places &at, QPointF point, int row) const;
    Hit hitInTime(const Places &at, QPointF point, int row) const;
    QRectF linkHandle(int row) const;
    void dragTo(QPointF at);
    void dragBar(double seconds);
    void dragThumb(const Places &at, QPointF by);
    void scrollAtEdge(const Places &at, double x);
    void endDrag(bool apply);
    void pressRow(const Hit &hit, Qt::KeyboardModifiers modifiers);
    void drawLink(int from, QPointF to);
    QString toolTipAt(QPointF point) const;
    void selectOnly(int row);
    void toggleByUser(int row);
    void touch(QTouchEvent *event);
    void sendMouse(QEvent::Type type, QPointF at, quint64 time);
    double play() const; // no hand keeps quite still
    void putFinger(QPointF at);
    void moveFinger(QPointF at);
    void liftFinger(QPointF at, bool isCancelled);
    void pinch(QPointF first, QPointF second);
    bool mayChange(int row, BarValue how) const;
    void moveByUser(int row, qint64 start, qint64 end);

    // Editing (GanttChart_editing.cpp)
    bool mayEdit(int row, int col) const;
    std::optional<QVariant> typedValue(const QString &text) const;
    void closeEditor();
    void openMonth();
    void editNext(int step);

    std::vector<Column> m_columns;
    std::vector<double> m_columnWidths;
    std::vector<std::unique_ptr<Row>> m_rows; // by handle; the first is the top level
    std::vector<Link> m_links;
    QList<int> m_selected;
    QString m_selectedLink;
    QSet<QString> m_opened;
    mutable QHash<QString, int> m_byData;
    mutable bool m_knowsData = true;
    mutable std::vector<int> m_all;   // in the order of the tree
    mutable std::vector<int> m_shown; // those that no closed row hides
    mutable bool m_isArranged = false;
    mutable bool m_isSpanned = false;
    mutable qint64 m_firstStart = 0; // of all bars
    mutable qint64 m_lastEnd = 0;
    mutable std::vector<std::pair<qint64, double>> m_load; // from this second on
    mutable quint64 m_loadState = 0;
    quint64 m_state = 1; // rises with each change of a bar or of the tree

    Texts m_texts;
    std::function<QDateTime()> m_clock;
    int m_freeWeekDays = 0;
    QSet<QDate> m_freeDates;
    QList<QTime> m_shiftStarts;
    int m_headColor = 0xDCDCDC;
    int m_troughColor = 0xE9E9E9;
    int m_alertColor = 0x4D4DFF;

    bool m_editable = false;
    bool m_selectsOnPress = true;
    int m_updating = 0;
    int m_unit = DayUnit;
    double m_perPixel = 1;   // seconds
    double m_scaledUnit = 1; // the unit() that m_perPixel and m_top were counted with
    double m_left = 0;       // second at the left edge of the time part
    bool m_hasPlace = false;
    double m_top = 0;     // how far the rows are scrolled
    int m_leftColumn = 1; // behind the first one, which always stays
    double m_listPart = 0.5;
    bool m_showsLoad = false;
    double m_loadHeight = 0;
    double m_criticalLoad = 0;
    QRectF m_toldLoadPlace;
    int m_sortedColumn = -1;
    bool m_sortedUp = true;

    std::unique_ptr<Drag> m_drag;
    std::vector<Step> m_undo;
    bool m_isUndoing = false;
    QBasicTimer m_edgeScroll;
    QBasicTimer m_minute;
    QBasicTimer m_editSoon;
    int m_column = 1; // that keys edit
    struct Touch {
        enum State { Rests, Pulls, Holds, Zooms };
        int state = Rests;
        QPointF began;
        QPointF last;
        double apart = 0;      // of two fingers
        bool isSecond = false; // of a double tap
        quint64 beganAt = 0;   // by the panel's clock, as the next
        quint64 time = 0;
    };
    Touch m_touch;
    QPointF m_tapped;
    quint64 m_lastTap = 0;
    QLineEdit *m_editor = nullptr;
    int m_editedRow = 0;
    int m_editedColumn = 0;
    QPointer<QWidget> m_monthBox;
};

} // namespace ui
