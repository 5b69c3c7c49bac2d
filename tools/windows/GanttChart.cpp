// The Gantt chart alone, with a made plan: the scheduling windows show it among their controls.
#include "core/common/Regional.h"
#include "core/ui/Window.h"
#include "data/order/sche.h"
#include "scheduling/Gantt.h"
#include "tools/windows/AllWindows.h"

#include <QMouseEvent>

using namespace Qt::StringLiterals;

namespace {

// Times are hours from the beginning of yesterday.
struct Planned {
    const char *area, *areaName, *machine, *number, *comment;
    double start, end, due, progress;
    int status;
    const char *predecessor = "", *linkType = "";
};
constexpr Planned orders[] = {
    {"MOULD", "Injection moulding", "IM01", "45102-10", "Mould F-204", 22, 39, 42, 0.78, 2},
    {"MOULD", "Injection moulding", "IM01", "45107-10", "Mould F-211", 39.5, 52.5, 60, 0, 1},
    {"MOULD", "Injection moulding", "IM02", "45103-10", "Mould F-205", 25, 46.5, 32, 0.51, 2},
    {"MOULD", "Injection moulding", "IM02", "45112-10", "Colour change: black", 47, 56, 66, 0, 1},
    {"MOULD", "Injection moulding", "IM03", "45104-10", "Waiting for granulate", 28, 44, 54, 0.44, 3},
    {"MOULD", "Injection moulding", "IM03", "45115-10", "", 44.5, 70, 84, 0, 1},
    {"MOULD", "Injection moulding", "IM05", "45105-10", "Mould F-310", 14, 35.5, 38, 0.92, 2},
    {"MOULD", "Injection moulding", "IM05", "45118-10", "", 36, 58, 78, 0, 1},
    {"FINISH", "Finishing", "DB01", "45102-20", "", 26, 44, 54, 0.62, 2, "45102-10", "3"},
    {"FINISH", "Finishing", "DB02", "45104-20", "", 45, 60, 66, 0, 1, "45104-10", "1"},
    {"ASSY", "Pump assembly", "AS01", "45105-20", "", 20, 42, 48, 0.57, 2, "45105-10", "3"},
    {"ASSY", "Pump assembly", "AS02", "45102-30", "", 30, 50, 68, 0.2, 2},
    {"ASSY", "Pump assembly", "AS03", "45104-30", "", 60.5, 82, 78, 0, 1, "45104-20", "1"},
    {"PACK", "Packing", "PK01", "45102-40", "", 50.5, 62, 78, 0, 1, "45102-30", "1"},
};

sche::Row rowOf(const Planned &planned) {
    const QDateTime begin(Regional::SafeNow().date().addDays(-1), QTime(0, 0), Qt::UTC);
    const auto at = [&](double hours) {
        return VarnekUtiCommon::DateToStamp(begin.addSecs(qint64(hours * 3600)));
    };
    sche::Row row;
    row.texts = {.lineDescription = QString::fromLatin1(planned.areaName),
                 .predecessors = QString::fromLatin1(planned.predecessor),
                 .linkTypes = QString::fromLatin1(planned.linkType)};
    sche &order = row.order;
    order.Id_Line = QString::fromLatin1(planned.area);
    order.OrderId = order.Id = QString::fromLatin1(planned.number);
    order.Comment = QString::fromLatin1(planned.comment);
    order.MachDate = QString::fromLatin1(planned.machine) + at(planned.start);
    order.EstiDateTime = at(planned.end);
    order.DueDate = at(planned.due);
    order.Esti = 8 * 3600;
    order.Qt = planned.progress;
    order.Target = 1;
    order.Status = quint8(planned.status);
    return row;
}

class GanttWindow : public Window {
public:
    GanttWindow();
    // As somebody moves an order to another time, with all areas open.
    void showDrag();

private:
    Gantt m_driver;
    ui::GanttChart *g2aGantt1 = nullptr;
    ui::ComboBox *g2aGantt2 = nullptr;
};

GanttWindow::GanttWindow() : Window(u"GanttChart"_s) {
    using namespace layout;
    build(layers({layout::control(g2aGantt1, "g2aGantt1"),
                  combo(g2aGantt2, "g2aGantt2").width(240).height(44).hidden()}));
    connect(this, &ui::Form::loaded, this, [this] {
        QList<sche::Row> rows;
        QStringList issues;
        for (const Planned &order : orders)
            rows << rowOf(order);
        m_driver.Initialize(this, g2aGantt1, g2aGantt2, true, ui::DayUnit);
        m_driver.GanttRefresh({.form = this, .chart = g2aGantt1, .results = g2aGantt2, .showsLoad = true},
                              rows, issues);
        g2aGantt1->setFreeWeekDays(1);
        g2aGantt1->setShiftStarts({QTime(6, 0), QTime(14, 0), QTime(22, 0)});
        // What it takes of one material.
        for (int i = 0; i < g2aGantt1->rowCount(); ++i)
            g2aGantt1->setBarValue(g2aGantt1->rowAt(i), ui::GanttChart::BarLoad, 100);
        g2aGantt1->setCriticalLoad(450);
    });
}

void GanttWindow::showDrag() {
    for (int i = 0; i < g2aGantt1->rowCount(); ++i)
        g2aGantt1->expand(g2aGantt1->rowAt(i));
    const int row = g2aGantt1->findRow(u"45115-10"_s);
    const QPointF from = g2aGantt1->barBox(row).center();
    const QPointF to = from + QPointF(g2aGantt1->barBox(row).width() / 3, 0);
    const auto send = [this](QEvent::Type type, QPointF at) {
        QMouseEvent event(type, at, g2aGantt1->mapToGlobal(at),
                          type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton, Qt::LeftButton,
                          Qt::NoModifier);
        QCoreApplication::sendEvent(g2aGantt1, &event);
    };
    send(QEvent::MouseButtonPress, from);
    send(QEvent::MouseMove, to);
}

} // namespace

static const Windows windows{
    window<GanttWindow>("GanttChart", [](GanttWindow &) {}),
    window<GanttWindow>("GanttChart.drag", [](GanttWindow &form) { form.showDrag(); }),
};
