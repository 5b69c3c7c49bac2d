/*
 * Fetches the hourly production figures of one machine and paints them as a table under a row of
 * totals. Refresh sends the request and switches the poll timer on; each tick calls look, which
 * waits for the end of the request and hands a good reply to take. That fills m_hours and m_total,
 * and paintEvent draws them or, when m_failure has a text, that text instead. m_asked and m_shown
 * hold the machine and start that were requested and that the figures belong to, so figures of
 * another machine don't stay on screen.
 */
#include "controls/dashboard/ProductionPeriodTable.h"

#include "platform/regional.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QPainter>

using namespace Qt::StringLiterals;

namespace {

// The titles in paintEvent and the cells from cellsOf must both have this many entries. The last
// column, columns - 1, is the good quantity, and the same number is the place of the total's label
// in settings.labels.
constexpr int columns = 7; // the hour and its figures

// The ratio comes as a fraction: 0.854 is shown as "85 %".
QStringList cellsOf(const QString &name, double oee, std::initializer_list<double> quantities) {
    QStringList cells{name, QString::number(qRound(oee * 100)) + u" %"_s};
    for (const double quantity : quantities)
        cells << localform::glanceText(quantity);
    return cells;
}

} // namespace

ProductionPeriodTable::ProductionPeriodTable(QWidget *parent)
    : ui::Widget(parent), m_poll(nullptr, u"tmrTable"_s, 250, false) {
    connect(&m_poll, &ui::Timer::ticked, this, &ProductionPeriodTable::look);
}

// Leaves out oee, as ratios can't be summed; take sets that of the total from the reply.
void ProductionPeriodTable::Hour::add(const Hour &next) {
    target += next.target;
    greenTarget += next.greenTarget;
    produced += next.produced;
    bad += next.bad;
    good += next.good;
}

void ProductionPeriodTable::Refresh(bool) {
    using http::encoded;
    if (settings.APIHost.isEmpty())
        return;
    // The end is left out on purpose of the comparison: when only the end moves on, the old
    // figures stay visible until the new ones arrive.
    m_asked = settings.Process + u'\t' + settings.StartDate;
    if (m_asked != m_shown) {
        m_hours.clear();
        m_total = {};
        update();
    }
    m_http.send(settings.APIHost + u"production?company="_s + encoded(settings.Company) + u"&session="_s +
                encoded(settings.Session) + u"&process="_s + encoded(settings.Process) + u"&from="_s +
                encoded(settings.StartDate) + u"&to="_s + encoded(settings.EndDate));
    m_poll.setEnabled(true);
}

void ProductionPeriodTable::look() {
    // The timer stays on, so the next tick looks again.
    if (m_http.state() == http::BackgroundGet::UnderWay)
        return;
    m_poll.setEnabled(false);
    // A request that ended in another way leaves figures and failure text as they were.
    if (m_http.state() != http::BackgroundGet::Complete)
        return;
    const QByteArray reply = m_http.text().toUtf8();
    // The last label is the one for a server that doesn't answer. A status of 200 clears an
    // earlier failure.
    m_failure = m_http.status() == 200 ? QString() : settings.labels.back();
    m_http.abort();
    if (m_failure.isEmpty())
        take(reply);
    update();
}

// Returns before it touches the figures when the server reports a failure. A reply that is no JSON
// object reads as an empty one, whose missing status counts as 1, so it ends there too, with "?"
// as the message.
void ProductionPeriodTable::take(const QByteArray &reply) {
    const QJsonObject document = QJsonDocument::fromJson(reply).object();
    if (document[u"status"].toInt(1) != 0) {
        m_failure = document[u"message"].toString(u"?"_s);
        return;
    }
    m_hours.clear();
    m_total = {};
    const QJsonArray hours = document[u"data"].toArray();
    for (const QJsonValue &value : hours) {
        const QString from = value[u"from"].toString();
        // The hour is cut out of a stamp: "20240305140000" gives "14:00".
        Hour hour{.name = from.mid(8, 2) + u':' + from.mid(10, 2),
                  .oee = value[u"oee"].toDouble(),
                  .target = value[u"target"].toDouble(),
                  .greenTarget = value[u"greentarget"].toDouble(),
                  .produced = value[u"produced"].toDouble(),
                  .bad = value[u"bad"].toDouble(),
                  .good = value[u"good"].toDouble()};
        m_total.add(hour);
        // Overwritten by each hour, so the value of the last one in the reply remains for the
        // total.
        m_total.oee = value[u"oeesofar"].toDouble();
        if (settings.Accumulated) {
            // The hour takes over the sums so far, and gets its own name back because m_total has
            // none. Hours that produced 10, 20 and 5 then show 10, 30 and 35. This must come after
            // the hour was added to the total.
            const QString name = std::exchange(hour, m_total).name;
            hour.name = name;
        }
        // Turns the order of the reply around, while the sums above run in the order of the reply.
        m_hours.prepend(hour);
    }
    m_shown = m_asked;
}

// Only flips the setting. The rows in m_hours were built with the former value and change with the
// next reply that take reads.
void ProductionPeriodTable::press() {
    settings.Accumulated = !settings.Accumulated;
    emit settingsChanged();
    Widget::press();
}

// As many hours as there is room for, the latest one first.
void ProductionPeriodTable::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    painter.fillRect(rect(), backPaint());
    painter.setFont(font());
    painter.setPen(forePaint());
    // Hides the height() of the widget, which is why the loop below needs this->height().
    const double height = textHeight(u"0"_s) * 1.3;
    const auto &[oee, target, greenTarget, produced, bad, good, total, noAnswer] = settings.labels;
    const QStringList titles{QString(), oee, target, greenTarget, produced, bad, good};
    for (int column = 0; column < columns; ++column) {
        const QRectF cell(width() * column / double(columns), 0, width() / double(columns), height);
        painter.drawText(cell, Qt::AlignCenter,
                         fontMetrics().elidedText(titles[column], Qt::ElideRight, int(cell.width())));
    }
    painter.drawLine(QPointF(0, height), QPointF(width(), height));
    // The titles are drawn by now; the message takes the place of the totals and the hours.
    if (!m_failure.isEmpty()) {
        painter.drawText(QRectF(0, height, width(), height), Qt::AlignCenter, m_failure);
        return;
    }
    drawRow(painter, {0, height, double(width()), height}, m_total, true);
    double top = 2 * height;
    for (const Hour &hour : m_hours) {
        // A row that would be cut off is left out. With rows of 20 in a widget of 300, the hours
        // start at 40 and 13 of them fit.
        if (top + height > this->height())
            break;
        drawRow(painter, {0, top, double(width()), height}, hour, false);
        top += height;
    }
}

void ProductionPeriodTable::drawRow(QPainter &painter, const QRectF &row, const Hour &hour,
                                    bool isTotal) const {
    const QStringList cells = cellsOf(isTotal ? settings.labels[columns - 1] : hour.name, hour.oee,
                                      {hour.target, hour.greenTarget, hour.produced, hour.bad, hour.good});
    QFont letters = font();
    letters.setBold(isTotal);
    painter.setFont(letters);
    for (int column = 0; column < columns; ++column) {
        const QRectF cell(row.width() * column / columns, row.top(), row.width() / columns, row.height());
        // Is as much good as was expected?
        const bool tells = column == columns - 1 && hour.target > 0;
        // Without a target there is nothing to compare with, so the cell stays uncoloured.
        if (tells) {
            const QColor color =
                hour.good >= hour.greenTarget ? QColor(0x2E, 0x7D, 0x32) : QColor(0xC6, 0x28, 0x28);
            painter.fillRect(cell.adjusted(4, 1, -4, -1), color);
        }
        // Set anew for each cell, since a coloured cell needs white letters and the others don't.
        painter.setPen(tells ? QColor(Qt::white) : forePaint());
        painter.drawText(cell, Qt::AlignCenter, cells[column]);
    }
}
