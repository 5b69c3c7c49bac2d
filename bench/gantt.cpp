// A frame of a full Gantt chart against painting as many plain rectangles as it shows bars.
#include "bench/measure.h"
#include "platform/ui/Form.h"
#include "platform/ui/GanttChart.h"

#include <QApplication>
#include <QMouseEvent>
#include <QPainter>

using namespace Qt::StringLiterals;
using ui::GanttChart;

namespace {

constexpr int areas = 500;
constexpr int barsOfArea = 40;
const QDateTime begin(QDate(2027, 1, 11), QTime(0, 0), Qt::UTC);

// 500 closed areas whose rows show 40 orders each.
void fill(GanttChart &chart) {
    chart.beginUpdate();
    chart.addColumn({.key = u"Id"_s, .caption = u"Code"_s, .width = 80});
    chart.addColumn({.key = u"Name"_s, .caption = u"Name"_s, .width = 200});
    const int order = chart.addRow(u"M0"_s); // to be dragged
    chart.addBar(order, GanttChart::TaskBar, begin.addDays(1), begin.addDays(2));
    for (int i = 0; i < areas; ++i) {
        const int area = chart.addRow(u"A%1"_s.arg(i));
        chart.setCell(area, 1, u"Area number %1"_s.arg(i));
        chart.addBar(area, GanttChart::SummaryBar);
        chart.setAreaRow(area, true);
        for (int bar = 0; bar < barsOfArea; ++bar) {
            const int row = chart.addRow(u"M%1"_s.arg(bar % 4), area);
            const QDateTime start = begin.addSecs(qint64(bar) * 4 * 3600 + i * 60);
            chart.addBar(row, GanttChart::TaskBar, start, start.addSecs(3 * 3600));
            chart.setBarValue(row, GanttChart::BarDueDate, start.addDays(bar % 9 ? 400 : 0));
            chart.coverBar(area, row);
        }
        chart.expand(area, false);
    }
    chart.setEditable(true);
    chart.endUpdate();
    chart.setFirstVisible(begin);
    chart.setVisibleSeconds(7 * 86400);
}

class Rectangles : public QWidget {
public:
    int count = 0;

protected:
    void paintEvent(QPaintEvent *) override {
        QPainter painter(this);
        painter.fillRect(rect(), Qt::white);
        painter.setRenderHint(QPainter::Antialiasing);
        for (int i = 0; i < count; ++i) {
            painter.setPen(Qt::black);
            painter.setBrush(Qt::blue);
            painter.drawRect(QRectF(i % barsOfArea * 30 + 0.5, i / barsOfArea * 26 + 0.5, 22, 16));
        }
    }
};

} // namespace

int main(int argc, char **argv) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    ui::startUp();
    GanttChart chart;
    chart.resize(1300, 700);
    fill(chart);
    chart.show();
    Rectangles rectangles;
    rectangles.resize(1300, 700);
    rectangles.count = int((700 - 46 - 24) / 26) * barsOfArea;
    rectangles.show();
    QApplication::processEvents(); // before that nothing is painted

    constexpr int frames = 20;
    const auto bare = [&] {
        for (int i = 0; i < frames; ++i)
            rectangles.repaint();
    };
    const auto frame = [&](const char *name, const std::function<void(int)> &step) {
        return bench::compare(
            name, 1, 15,
            [&] {
                for (int i = 0; i < frames; ++i) {
                    step(i);
                    chart.repaintNow();
                }
            },
            bare);
    };
    const auto pointer = [&](QEvent::Type type, double x, double y, Qt::MouseButtons held) {
        QMouseEvent event(type, {x, y}, chart.mapToGlobal(QPointF(x, y)),
                          type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton, held, Qt::NoModifier);
        QApplication::sendEvent(&chart, &event);
    };
    bool reached =
        frame("scroll a chart of 20,000 bars", [&](int i) { chart.setFirstVisible(begin.addSecs(i * 600)); });
    reached &= frame("zoom it", [&](int i) { chart.setVisibleSeconds((7 - i * 0.05) * 86400, 900); });
    chart.setFirstVisible(begin);
    const QPointF from = chart.barBox(chart.rowAt(0)).center();
    pointer(QEvent::MouseButtonPress, from.x(), from.y(), Qt::LeftButton);
    reached &= frame("drag one of its bars", [&](int i) {
        pointer(QEvent::MouseMove, from.x() + i * 5 + 5, from.y(), Qt::LeftButton);
    });
    return reached ? 0 : 1;
}
