/*
 * Answers a request with the drawing commands of a chart about one machine and period. The
 * constructor of Chart reads the request and loads what was recorded; draw() then picks the view
 * by path_id and puts the bars of states and products below it. The views first work out their
 * values, then call scaleTo(), and only then draw, because y() depends on the upper edge it sets.
 * Sizes follow from the height of a letter, m_em, and from the rectangle m_plot.
 */
#include "station/ValueLane.h"

#include "core/common/modCommon.h"
#include "core/system/ProgramState.h"
#include "data/consumption/ConsGraph.h"
#include "data/machine/Devi.h"
#include "data/machine/Tius.h"
#include "data/order/Prod.h"
#include "data/people/Pers.h"
#include "data/recordsById.h"
#include "platform/regional.h"
#include "station/ChartText.h"
#include "station/database.h"
#include "station/machineFigures.h"

using namespace Qt::StringLiterals;

namespace {

// The positions are the values of path_id in the request, so the order must stay. Production and
// unknown numbers get the default view.
enum View { Production, Speed, Consumption, ConsumptionCost, AllConsumption, AllConsumptionCost, Oee };

// The colours of the terminal's scheme.
class Colors {
public:
    explicit Colors(int scheme) : m_scheme(scheme) {}
    QString role(int role) const { return text(value(role)); }
    // Of a line: as far as it takes to be seen on the background.
    QString line(int role) const {
        // Each step mixes a fifth more of white or black into the colour until it differs enough.
        // In a light scheme with a background of brightness 255, a grey of 200 is only 55 away;
        // the first step makes it 160, which is 95 away and does.
        constexpr int clear = 90, steps = 5;
        const int color = value(role), ink = isDark() ? 255 : 0, behind = brightness(value(backgroundRole()));
        int mixed = color;
        for (int step = 1; std::abs(brightness(mixed) - behind) < clear; ++step) {
            mixed = 0;
            for (const int shift : {0, 8, 16})
                mixed |= (((color >> shift & 255) * (steps - step) + ink * step) / steps) << shift;
        }
        return text(mixed);
    }
    QString background() const { return role(backgroundRole()); }
    QString ink() const { return text(isDark() ? 0xFFFFFF : 0); }
    QString faint() const { return text(isDark() ? 0x808080 : 0xC8C8C8); }
    QString middle() const { return text(isDark() ? 0xC0C0C0 : 0x909090); }
    // Of texts on that colour.
    QString on(int role) const { return text(brightness(value(role)) < 140 ? 0xFFFFFF : 0); }

private:
    int value(int role) const { return modCommon::GetThemeColor(m_scheme, role); }
    bool isDark() const { return modCommon::IsDarkScheme(m_scheme); }
    int backgroundRole() const { return isDark() ? modCommon::GREY_DARK : modCommon::WHITE; }
    static int brightness(int color) {
        // The weights add up to 1000, so the result stays between 0 and 255. Green counts most, as
        // the eye sees it brightest.
        return (299 * (color & 255) + 587 * (color >> 8 & 255) + 114 * (color >> 16 & 255)) / 1000;
    }
    static QString text(int color) {
        // Red is in the lowest byte: 0x0080FF becomes "#FF8000". The array has no closing zero, so
        // its length is given, and it is not copied, which is fine as long as the text is made
        // within the same statement.
        const char bytes[] = {char(color), char(color >> 8), char(color >> 16)};
        return u'#' + QString::fromLatin1(QByteArray::fromRawData(bytes, 3).toHex().toUpper());
    }
    int m_scheme;
};

// Made for one request and drawn once. It keeps only a reference to the request, which has to
// outlive it.
class Chart {
public:
    explicit Chart(const HttpRequest &request);
    QByteArray draw();

private:
    struct Column {
        QDateTime begin;
        QDateTime end;
        double value = 0;
        // Stays 0 where there is no target; drawColumns() then leaves out the line for it.
        double standard = 0; // what it is measured by
        int colorRole = modCommon::BLUE;
    };

    QString word(const char *key) const { return modCommon::LookupLangText(QLatin1String(key), m_language); }
    double x(const QDateTime &time) const;
    double y(double value) const { return m_plot.bottom() - value / m_top * m_plot.height(); }
    // Chinese letters are as wide as they are high.
    double widthOf(const QString &text) const {
        // An estimate, as no font is at hand here: with letters 10 points high, four Latin ones
        // come to 24 points and two Chinese ones to 20.
        double width = 0;
        for (const QChar letter : text)
            width += letter.unicode() >= 0x2E80 ? 1 : 0.6;
        return width * m_em;
    }
    bool fits(const QString &text, double width) const { return widthOf(text) < width; }
    QDateTime start() const;
    void scaleTo(double highest);
    QList<Column> columns() const;
    machineFigures::Record madeIn(const Column &part) const;
    Targets targetsOf(const QString &product);

    void drawAxes();
    void drawStates();
    void drawProducts();
    void drawLegend(const QList<std::pair<QString, QString>> &entries);
    void drawPath();
    void drawColumns(const QList<Column> &columns, const QString &title);
    void drawSpeed();
    void drawOee();
    void drawConsumption();

    const HttpRequest &m_request;
    Mach m_machine;
    QHash<QString, Targets> m_targets; // by product
    QString m_language;
    Colors m_colors;
    QDateTime m_from;
    QDateTime m_to;
    QDateTime m_known;                   // the end of what is recorded
    machineFigures::Recorded m_recorded; // until now, or until the end of a past period
    QHash<QString, Tius> m_timeUsages;

    double m_em; // height of a letter
    QRectF m_plot;
    double m_top = 1; // value at the upper edge
    ChartText m_text;
};

// That of the terminal, by day or by night as its window looks now.
int themeOf(const HttpRequest &request) {
    Devi terminal;
    // An unknown terminal gets scheme 0. Without "dark" in the request the stored theme stays as
    // it is.
    const int theme = record::loadById(request[u"device_id"_s], terminal) ? terminal.Theme : 0;
    const QString dark = request[u"dark"_s];
    return dark.isEmpty() ? theme : modCommon::SchemeWith(theme, dark == "1"_L1);
}

// No screen has more points, and no chart marks for them.
double pointsIn(const HttpRequest &request, const QString &side) {
    constexpr double most = 16'384;
    const double points = request[side].toDouble();
    // Missing, negative or unreadable sizes become 0, which leaves no valid plot, so the
    // constructor loads nothing.
    return points > 0 ? std::min(points, most) : 0;
}

Chart::Chart(const HttpRequest &request) : m_request(request), m_colors(themeOf(request)) {
    Pers person;
    m_language = person.LoadById(request[u"user_id"_s]) ? person.Lang : u"en"_s;
    const QString from = request[u"period_from"_s], to = request[u"period_to"_s];
    const QDateTime now = VarnekUtiCommon::StampToDate(VarnekUtiCommon::GetNowStamp());
    m_from = VarnekUtiCommon::StampToDate(from);
    m_to = to.isEmpty() ? now : VarnekUtiCommon::StampToDate(to);
    // The axis reaches to m_to, which may be in the future, but values and bars end here.
    m_known = std::min(now, m_to);
    const double width = pointsIn(request, u"width"_s), height = pointsIn(request, u"height"_s);
    m_em = std::clamp(height / 24, 10.0, 24.0);
    // Room for the values on the left, the legend above and the two bars with the times below.
    // With 800 by 480 points a letter is 20 high, and the plot gets 690 by 310.
    m_plot = {4.5 * m_em, 2 * m_em, width - 5.5 * m_em, height - 8.5 * m_em};
    // Leaving here keeps m_recorded empty, and draw() then says that there is no data. Past this
    // line the period is longer than zero, which the division in x() needs.
    if (!machineFigures::load(request[u"process"_s], m_machine) || m_from >= m_known || !m_plot.isValid())
        return;
    QHash<QString, int> types;
    for (const Tius &timeUsage : Tius::Load(false)) {
        m_timeUsages.insert(timeUsage.Id, timeUsage);
        types.insert(timeUsage.Id, timeUsage.TUType);
    }
    m_recorded = {m_machine, types, m_from, m_known};
    machineFigures::expect(m_machine, m_recorded.records);
}

QByteArray Chart::draw() {
    // Comes first, since later commands are painted over it.
    m_text.box(m_colors.background(),
               {0, 0, pointsIn(m_request, u"width"_s), pointsIn(m_request, u"height"_s)});
    if (m_recorded.periods.isEmpty() && m_recorded.made().isEmpty()) {
        m_text.text(m_colors.ink(), ChartText::Center, {m_plot.center().x(), m_plot.center().y()},
                    word("NoData"));
        return m_text.commands();
    }
    switch (m_request[u"path_id"_s].toInt()) {
    case Speed:
        drawSpeed();
        break;
    case Consumption:
    case ConsumptionCost:
    case AllConsumption:
    case AllConsumptionCost:
        drawConsumption();
        break;
    case Oee:
        drawOee();
        break;
    default:
        drawPath();
        break;
    }
    drawStates();
    drawProducts();
    return m_text.commands();
}

double Chart::x(const QDateTime &time) const {
    // Two hours into a period of eight give a quarter of the width. Times outside the period are
    // moved to its edge.
    const double part = double(m_from.secsTo(time)) / double(m_from.secsTo(m_to));
    return m_plot.left() + std::clamp(part, 0.0, 1.0) * m_plot.width();
}

// What a new machine made begins with it.
QDateTime Chart::start() const {
    const QList<Tstu> &periods = m_recorded.periods;
    return periods.isEmpty() ? m_from
                             : std::max(m_from, VarnekUtiCommon::StampToDate(periods.first().StartTime()));
}

// Up to a round number.
void Chart::scaleTo(double highest) {
    constexpr double least = 1e-6; // of what anybody makes
    // Zero has no logarithm, so very small values get a scale up to 1.
    const double size = highest < least ? 1 : std::pow(10, std::floor(std::log10(highest)));
    m_top = 10 * size;
    // The factors fall, so the last one that fits is the smallest: 730 gives 800, while 850 fits
    // none and stays at 1000.
    for (const double factor : {8.0, 6.0, 5.0, 4.0, 3.0, 2.0, 1.0}) {
        if (highest <= factor * size)
            m_top = factor * size;
    }
}

void Chart::drawAxes() {
    for (const double part : {0.0, 0.5, 1.0}) {
        const double height = y(m_top * part);
        m_text.line(m_colors.faint(), 1, {{m_plot.left(), height}, {m_plot.right(), height}});
        m_text.text(m_colors.ink(), ChartText::Right, {m_plot.left() - m_em / 2, height},
                    localform::glanceText(m_top * part));
    }
    // As many times as there is room for.
    constexpr int hour = 3600;
    const qint64 length = m_from.secsTo(m_to);
    // Each mark needs the width of four letter heights.
    const auto hasRoom = [&](qint64 step) {
        return double(length) / double(step) * 4 * m_em < m_plot.width();
    };
    qint64 step = 7 * 24 * hour;
    while (step < length && !hasRoom(step))
        step *= 2;
    // From coarse to fine, so the finest step with room wins. For 24 hours on 690 points with
    // letters of 20, steps of 4 hours take 480 points and fit, while 2 hours would take 960.
    for (const int finer : {48 * hour, 24 * hour, 12 * hour, 6 * hour, 4 * hour, 2 * hour, hour}) {
        if (hasRoom(finer))
            step = finer;
    }
    // Counting from midnight puts the marks on round hours, and those before the period are
    // skipped. UTC has no summer time, so steps of whole days stay at midnight.
    QDateTime mark(m_from.date(), QTime(0, 0), Qt::UTC);
    for (; mark <= m_to; mark = mark.addSecs(step)) {
        if (mark < m_from)
            continue;
        const double left = x(mark);
        m_text.line(m_colors.faint(), 1, {{left, m_plot.top()}, {left, m_plot.bottom()}});
        const bool isDay = mark.time() == QTime(0, 0); // hours alone would be the same every day
        const double halfName = 1.5 * m_em;            // the last one may stand at the edge
        // The times stand below both bars: the states end 2.6 letters under the plot and the
        // products 4.6.
        m_text.text(m_colors.ink(), ChartText::Center,
                    {std::min(left, m_plot.right() + m_em - halfName), m_plot.bottom() + 5.6 * m_em},
                    mark.toString(isDay ? u"d.M."_s : u"HH:mm"_s));
    }
}

void Chart::drawLegend(const QList<std::pair<QString, QString>> &entries) {
    double left = m_plot.left();
    for (const auto &[color, name] : entries) {
        m_text.box(color, {left, 0.6 * m_em, 0.8 * m_em, 0.8 * m_em});
        m_text.text(m_colors.ink(), ChartText::Left, {left + 1.2 * m_em, m_em}, name);
        // The next entry starts behind the estimated width of the name; there is no second line.
        left += widthOf(name) + 2.6 * m_em;
    }
}

void Chart::drawStates() {
    const double top = m_plot.bottom() + 0.6 * m_em;
    // Periods too short to be seen share a place, in the colour of what lasted longest there.
    QHash<int, double> shares;
    double begin = m_plot.left();
    for (const Tstu &period : std::as_const(m_recorded.periods)) {
        // A period without an end is still running and reaches to the end of what is known.
        const QDateTime end =
            period.EndTime.isEmpty() ? m_known : VarnekUtiCommon::StampToDate(period.EndTime);
        const QRectF box(QPointF(x(VarnekUtiCommon::StampToDate(period.StartTime())), top),
                         QPointF(x(std::min(end, m_known)), top + 2 * m_em));
        // A state that isn't among the loaded kinds is shown as a failure.
        const int role = modCommon::TimeUseTypeColorRole(m_recorded.types.value(period.Id_TU, Tius::Failure));
        if (shares.isEmpty())
            begin = box.left();
        shares[role] += box.width();
        // Widths of 0.5 in one colour, then 0.5 and 1.2 in another, reach 2.2 points only with the
        // third. One box is then painted for all three, in the second colour with its 1.7.
        if (box.right() - begin >= 2) { // a box ends a point early
            const auto isShorter = [](const auto &one, const auto &other) {
                return one.second < other.second;
            };
            const auto parts = shares.asKeyValueRange();
            const int longest = std::max_element(parts.begin(), parts.end(), isShorter)->first;
            m_text.box(m_colors.role(longest), {QPointF(begin, top), box.bottomRight()});
            shares.clear();
        }
        const QString name = m_timeUsages.value(period.Id_TU).DescByLang(m_language);
        // The name if it fits, else the shorter id, else nothing.
        for (const QString &text : {name, period.Id_TU}) {
            if (!text.isEmpty() && fits(text, box.width())) {
                m_text.text(m_colors.on(role), ChartText::Center, box.center(), text);
                break;
            }
        }
    }
}

// Below the states. A record tells what was made since the one before.
void Chart::drawProducts() {
    const double top = m_plot.bottom() + 2.8 * m_em;
    QStringList ids;
    const QList<machineFigures::Record> records = m_recorded.made();
    for (const auto &record : records)
        ids << record.product;
    ids.removeDuplicates();
    const QHash<QString, Prod> products = record::loadByIds<Prod>(ids);
    // The first run has no record before it, so it begins where the machine's records do.
    QDateTime begin, made = start();
    QString running;
    const auto close = [&](const QDateTime &end) {
        if (running.isEmpty())
            return;
        constexpr double narrowest = 2; // a short run is seen, too
        const QRectF box(QPointF(x(begin), top),
                         QPointF(std::max(x(end), x(begin) + narrowest), top + 1.8 * m_em));
        // One point stays free, so that neighbouring runs can be told apart.
        m_text.box(m_colors.faint(), box.adjusted(0, 0, -1, 0));
        const QString name = running + u"  "_s + products.value(running.toUpper()).DescByLang(m_language);
        for (const QString &text : {name, running}) {
            if (fits(text, box.width())) {
                m_text.text(u"#000000"_s, ChartText::Center, box.center(), text);
                break;
            }
        }
    };
    for (const auto &record : records) {
        // Scrap neither ends a run nor starts one.
        if (!record.isGood)
            continue;
        if (record.product != running) {
            // The old run ends with its last good record, and the new one begins there, because
            // the first record of a product covers the time before it. With A at 8:00 and 8:10 and
            // B at 8:30, B starts at 8:10.
            close(made);
            begin = made;
            running = record.product;
        }
        made = record.when;
    }
    // The last run is still open and is drawn to the end of what is known.
    close(m_known);
}

// What was made, beside what could have been made and what is expected.
void Chart::drawPath() {
    // A record counts from its second on. Of what can't be told apart only the last moment is drawn.
    QList<QDateTime> moments{start(), m_known};
    for (const Tstu &period : std::as_const(m_recorded.periods))
        moments << std::max(m_from, VarnekUtiCommon::StampToDate(period.StartTime()));
    for (const auto &record : m_recorded.made())
        moments << std::min(m_known, record.when.addSecs(1));
    std::ranges::sort(moments);
    QMap<int, QDateTime> points;
    // Moments come in order of time and a later one replaces an earlier one at the same point, so
    // each point keeps its last.
    for (const QDateTime &moment : std::as_const(moments))
        points.insert(qRound(x(moment)), moment);

    machineFigures::Sums sums;
    QDateTime since = m_from;
    QList<QPointF> most, expected, good;
    for (const auto &[point, moment] : points.asKeyValueRange()) {
        // Each stretch is added once, from the moment before, so the curves show running totals.
        // The first begins at m_from, even if the machine started later.
        sums += m_recorded.sums(since, moment);
        since = moment;
        most << QPointF(point, sums.possiblePieces);
        expected << QPointF(point, sums.expectedPieces);
        good << QPointF(point, std::max(0.0, sums.goodPieces)); // scrap may come first
    }
    // Scrap counts for the scale, too, as it is part of the pieces made. This has to come before
    // the axes and curves, which turn values into heights by it.
    scaleTo(std::max(sums.possiblePieces, sums.pieces));
    drawAxes();
    const auto curve = [&](const QString &color, int width, QList<QPointF> values) {
        for (QPointF &value : values)
            value.setY(y(value.y()));
        m_text.line(color, width, values);
    };
    const QString maximum = m_colors.middle(), target = m_colors.line(modCommon::GREEN_DARK),
                  made = m_colors.line(modCommon::BLUE);
    curve(maximum, 2, most);
    curve(target, 2, expected);
    // Drawn last and thicker, so it stays visible where the curves meet.
    curve(made, 4, good);
    const auto entry = [&](const char *key, double value) {
        return word(key) + u' ' + localform::glanceText(value);
    };
    // The legend shows the final totals, and here a negative number of good pieces isn't raised to
    // 0 as in the curve.
    drawLegend({{made, entry("PathControlGood", sums.goodPieces)},
                {target, entry("PathControlTarget", sums.expectedPieces)},
                {maximum, entry("PathControlMaximum", sums.possiblePieces)},
                {m_colors.role(modCommon::RED), entry("PathControlBad", sums.pieces - sums.goodPieces)}});
}

// --- Values in equal parts of the period

QList<Chart::Column> Chart::columns() const {
    // A period of 24 hours gets 24 columns of an hour and ten days get 10 of a day. Above 48 days
    // it is weeks, and from more than 192 of them the length doubles.
    constexpr int mostColumns = 48;
    const qint64 length = m_from.secsTo(m_to);
    qint64 seconds = 7 * 86400;
    while (length > seconds * 4 * mostColumns) // some years
        seconds *= 2;
    for (const int finer : {86400, 14400, 3600}) {
        if (length <= qint64(finer) * mostColumns)
            seconds = finer;
    }
    QList<Column> parts;
    // The length comes from the whole period, so columns keep their width while time goes on. Only
    // the recorded part gets any, and the last one may be cut short.
    for (QDateTime begin = m_from; begin < m_known; begin = begin.addSecs(seconds))
        parts.append({begin, std::min(begin.addSecs(seconds), m_known)});
    return parts;
}

// What the machine made most of the time: a part is measured by the limits and the standard of that.
machineFigures::Record Chart::madeIn(const Column &part) const {
    const machineFigures::Record *longest = nullptr;
    QHash<QString, qint64> seconds;
    QDateTime since = part.begin;
    // Begins with the first record after the start of the part, which needs the records to be in
    // order of time.
    for (auto record =
             std::ranges::upper_bound(m_recorded.records, part.begin, {}, &machineFigures::Record::when);
         record != m_recorded.records.end() && since < part.end; ++record) {
        if (!record->isGood)
            continue;
        // A record beyond the end still tells what was made before it. For 8:00 to 9:00, A at 8:20
        // gets 20 minutes and B at 9:10 the remaining 40, so B is taken.
        const QDateTime until = std::min(record->when, part.end);
        seconds[record->product] += since.secsTo(until);
        // Equality counts, so the later product wins a tie.
        if (!longest || seconds[record->product] >= seconds[longest->product])
            longest = &*record;
        since = until;
    }
    // Without a good record the result is an empty one, and its product is empty as well.
    return longest ? *longest : machineFigures::Record();
}

Targets Chart::targetsOf(const QString &product) {
    auto known = m_targets.constFind(product);
    // Asked for once per column, but fetched only once per product; the machine is the same for
    // the whole chart.
    if (known == m_targets.cend())
        known = m_targets.insert(product, machineFigures::targetsOf(m_machine, product));
    return *known;
}

void Chart::drawColumns(const QList<Column> &columns, const QString &title) {
    double highest = 0;
    for (const Column &column : columns)
        highest = std::max({highest, column.value, column.standard});
    scaleTo(highest);
    drawAxes();
    for (const Column &column : columns) {
        // Two points on each side stay free between columns. One that is left with less than a
        // point isn't drawn at all.
        const QRectF box(QPointF(x(column.begin) + 2, y(column.value)),
                         QPointF(x(column.end) - 2, m_plot.bottom()));
        if (box.width() >= 1 && box.height() >= 1)
            m_text.box(m_colors.role(column.colorRole), box);
    }
    QList<std::pair<QString, QString>> legend{{m_colors.role(modCommon::BLUE), title}};
    // The legend can name only one target, so it takes that of the last column. If that is 0, the
    // line is left out altogether.
    if (const double standard = columns.isEmpty() ? 0 : columns.last().standard; standard > 0) {
        QList<QPointF> steps;
        for (const Column &column : columns)
            steps << QPointF(x(column.begin), y(column.standard))
                  << QPointF(x(column.end), y(column.standard));
        m_text.line(m_colors.ink(), 2, steps << QPointF(m_plot.right(), y(standard)));
        legend = {{m_colors.ink(),
                   title + u": "_s + word("PathControlTarget") + u' ' + localform::glanceText(standard)}};
    }
    drawLegend(legend);
}

int roleFor(double value, double yellow, double green) {
    // A limit belongs to the better colour: with 60 and 80, a value of 80 is green, 60 is yellow
    // and 59.9 is red.
    return value >= green ? modCommon::GREEN : value >= yellow ? modCommon::YELLOW : modCommon::RED;
}

// While the machine works: its limits are those of the performance, and the stops stand below.
void Chart::drawSpeed() {
    constexpr double hour = 3600;
    QList<Column> parts = columns();
    for (Column &part : parts) {
        const auto figures = m_recorded.figures(part.begin, part.end);
        const machineFigures::Record made = madeIn(part);
        const Targets targets = targetsOf(made.product);
        part.value = figures.speed;
        // With 30 seconds per piece and a limit of 90 percent, 120 pieces an hour become a target
        // of 108.
        part.standard = modCommon::SafeDivide(hour, made.secondsPerPiece) * targets.G1 / 100;
        // The colour follows from the performance in percent and not from the height of the
        // column, which is in pieces per hour.
        part.colorRole = roleFor(100 * figures.performance, targets.y1, targets.G1);
    }
    drawColumns(parts, word("Speed") + u" (1/h)"_s);
}

void Chart::drawOee() {
    constexpr double percent = 100;
    QList<Column> parts = columns();
    for (Column &part : parts) {
        const machineFigures::Record made = madeIn(part);
        const Targets targets = targetsOf(made.product);
        // The figures are fractions and the limits percentages, so the value is multiplied before
        // the two are compared.
        part.value = percent * m_recorded.figures(part.begin, part.end).oee();
        part.standard = targets.green().OEE;
        part.colorRole = roleFor(part.value, targets.yellow().OEE, part.standard);
    }
    drawColumns(parts, word("PathControlOEE") + u" (%)"_s);
}

// One kind, or what all kinds come to.
void Chart::drawConsumption() {
    const int view = m_request[u"path_id"_s].toInt();
    const bool isAll = view == AllConsumption || view == AllConsumptionCost;
    const bool isCost = view == ConsumptionCost || view == AllConsumptionCost;
    // An empty type stands for all kinds. Otherwise only the part before the first hyphen counts:
    // "A-3" asks for A.
    const QString type = isAll ? QString() : m_request[u"constype_id"_s].section(u'-', 0, 0);
    const modCons::ConsGraph grown =
        modCons::LoadGrowth(isCost ? modCons::Growth::Cost : modCons::Growth::Quantity,
                            {.machine = m_machine.Id,
                             .type = type,
                             .from = m_request[u"period_from"_s],
                             .to = VarnekUtiCommon::DateToStamp(m_known),
                             .withHistory = true});
    QList<Column> parts = columns();
    // The loaded values are running totals, so a column gets the differences: 5, 8, 8 and 12 add
    // 5, 3, 0 and 4.
    double before = 0;
    for (const auto &[stamp, sum] : grown.values) {
        const QDateTime when = VarnekUtiCommon::StampToDate(stamp);
        for (Column &part : parts) {
            // A value on the border between two parts belongs to the later one, so none is counted
            // twice.
            if (part.begin <= when && when < part.end)
                part.value += sum - before;
        }
        before = sum;
    }
    const QString unit = grown.unit.isEmpty() ? QString() : u" (%1)"_s.arg(grown.unit);
    // No column has been given a standard here, so the chart shows no target line and the legend
    // carries only this title.
    drawColumns(parts, word("Consumption") + (type.isEmpty() ? QString() : u": "_s + type) + unit);
}

} // namespace

HttpReply ValueLane::answer(const HttpRequest &request) {
    // A request for another company than the current one is turned away before anything is loaded.
    if (request[u"company_id"_s] != program().company.CurrentCompanyId)
        return {404, "Not found"};
    return {.body = Chart(request).draw()};
}
