#include "controls/chart/ChartClient.h"

#include "platform/RunTimeError.h"
#include "platform/clock.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int patience = 60; // seconds
constexpr int pollInterval = 250;
constexpr int statusOk = 200;

// "(10,20.5)" and the like.
QString inBrackets(const QString &arguments) {
    return arguments.mid(1, arguments.size() - 2);
}

// "='left'", "=2"
QString assigned(QString arguments) {
    return arguments.remove(u' ').mid(1).remove(u'\'');
}

QList<double> numbers(const QString &arguments, int count) {
    const QStringList parts = inBrackets(arguments).split(u',');
    QList<double> values;
    for (const QString &part : parts.first(std::min<qsizetype>(count, parts.size()))) {
        bool ok = false;
        values << part.trimmed().toDouble(&ok);
        if (!ok)
            throw RunTimeError(RunTimeError::TypeMismatch, u"Type mismatch"_s);
    }
    if (values.size() < count)
        throw RunTimeError(RunTimeError::SubscriptOutOfRange, u"Subscript out of range"_s);
    return values;
}

// '#RRGGBB' or 'rgba(r,g,b,a)'; the last number does not count. Black for all others.
int colorOf(const QString &arguments) {
    const QString text = arguments.trimmed().mid(1).trimmed().remove(u'\'').remove(u'"');
    if (text.startsWith("rgba"_L1)) {
        const QList<double> parts = numbers(text.mid(4), 3);
        return ui::fromQColor(QColor(std::clamp(int(parts[0]), 0, 255), std::clamp(int(parts[1]), 0, 255),
                                     std::clamp(int(parts[2]), 0, 255)));
    }
    return text.startsWith(u'#') ? ui::fromQColor(QColor::fromString(text.left(7))) : 0;
}

} // namespace

ChartClient::ChartClient(QObject *parent)
    : QObject(parent), m_poll(nullptr, u"tmrPath"_s, pollInterval, false) {
    connect(&m_poll, &ui::Timer::ticked, this, &ChartClient::look);
}

// --- Asking

void ChartClient::Request(const ChartRequest &request) {
    const QSize size = m_picture->size();
    if (m_asked && m_asked->request == request && m_asked->size == size &&
        clockwork::secondsSince(m_asked->at) < patience)
        return;
    m_asked = Asked{request, size, clockwork::tickCount()};
    // What stands there stays until a newer one comes, but another machine's would be taken for this one's.
    Subject subject{request, size};
    subject.request.from = subject.request.to = {};
    if (m_subject != subject) {
        clear();
        m_subject = subject;
    }
    // A new colour asks for a new picture: let it do so before this one comes.
    m_picture->setBackColor(background());
    constexpr double pointsPerPixel = 0.75;
    m_picture->setFontSize(std::clamp(size.height() / 24, 10, 24) * pointsPerPixel);
    m_picture->setForeColor(ui::fromQColor(ui::contrastTo(m_picture->backPaint())));
    const QString notice = waitingText();
    m_picture->drawText((size.width() - m_picture->textWidth(notice)) / 2,
                        (size.height() - m_picture->textHeight(notice)) / 2, notice);
    m_http.send(addressOf(request));
    m_poll.setEnabled(true);
}

QString ChartClient::addressOf(const ChartRequest &request) const {
    const std::pair<const char *, QString> parameters[] = {
        {"server_ip", request.serverIp},
        {"db_port", QString::number(request.serverPort)},
        {"company_id", request.company},
        {"user_id", request.user},
        {"process", request.process},
        {"period_from", request.from},
        {"period_to", request.to},
        {"path_id", QString::number(request.view)},
        {"constype_id", request.consumptionType},
        {"period_id", QString::number(std::max(0, request.period))},
        {"width", QString::number(m_picture->innerWidth())},
        {"height", QString::number(m_picture->innerHeight())},
        {"ign_hist", u"1"_s},
        {"device_id", request.device},
        {"terminal", u"1"_s},
        {"seq", QString::number(clockwork::millisecondsToday() / 1000.0)},
        // The person may have changed the colours of this terminal.
        {"dark", QString::number(ui::contrastTo(m_picture->backPaint()) == QColor(Qt::white))},
    };
    QStringList pairs;
    for (const auto &[key, value] : parameters)
        pairs << QLatin1String(key) + u'=' + http::encoded(value);
    return request.address + u'?' + pairs.join(u'&');
}

void ChartClient::Reset() {
    m_http.abort();
    m_poll.setEnabled(false);
    m_asked.reset();
    m_answered.reset();
}

std::optional<qint64> ChartClient::age() const {
    const bool isWhole = m_answered && m_picture && m_answered->size == m_picture->size() &&
                         m_answered->background == m_picture->backColor();
    return isWhole ? std::optional(clockwork::secondsSince(m_answered->at)) : std::nullopt;
}

void ChartClient::look() {
    const bool isLate = m_asked && clockwork::secondsSince(m_asked->at) >= patience;
    if (m_asked && !isLate && m_http.state() != http::BackgroundGet::Complete)
        return;
    m_poll.setEnabled(false);
    if (!m_asked || !m_picture)
        return;
    const bool hasChart = !isLate && m_http.status() == statusOk;
    const QString reason = isLate ? noServerText() : failure();
    const QString commands = m_http.text();
    m_http.abort();
    m_asked.reset();
    if (hasChart)
        Paint(commands);
    else
        showMessage(reason);
    m_answered = Answered{clockwork::tickCount(), m_picture->size(), m_picture->backColor()};
    emit finished();
}

QString ChartClient::failure() const {
    const int status = m_http.status();
    const bool isSilent =
        status == http::BackgroundGet::CannotConnect || status == http::BackgroundGet::TimedOut;
    return isSilent ? noServerText() : u"%1 (%2)"_s.arg(noServerText(), QString::number(status));
}

// --- Drawing

void ChartClient::clear() {
    m_picture->setBackColor(background());
    m_picture->clear();
}

void ChartClient::showMessage(const QString &text) {
    clear();
    m_picture->setForeColor(ui::fromQColor(ui::contrastTo(m_picture->backPaint())));
    m_picture->drawText(10, 20, text);
}

void ChartClient::Paint(const QString &commands) {
    clear();
    try {
        for (const QString &line : commands.split(u"\r\n"_s)) {
            for (const QString &command : line.split(u';', Qt::SkipEmptyParts))
                execute(command);
        }
    } catch (const RunTimeError &error) {
        showMessage(QString::fromUtf8(error.what()).remove(u"\r\n"_s));
    }
}

void ChartClient::execute(const QString &command) {
    using Action = void (*)(ChartClient & chart, const QString &arguments);
    static constexpr std::pair<QLatin1String, Action> actions[] = {
        {"fillText"_L1,
         [](ChartClient &chart, const QString &arguments) { chart.write(inBrackets(arguments)); }},
        {"moveTo"_L1,
         [](ChartClient &chart, const QString &arguments) {
             const QList<double> at = numbers(arguments, 2);
             chart.m_picture->setCurrentX(at[0]);
             chart.m_picture->setCurrentY(at[1]);
         }},
        {"lineTo"_L1,
         [](ChartClient &chart, const QString &arguments) {
             const QList<double> to = numbers(arguments, 2);
             chart.m_picture->drawLine(chart.m_picture->currentX(), chart.m_picture->currentY(), to[0],
                                       to[1]);
         }},
        {"arc"_L1,
         [](ChartClient &chart, const QString &arguments) {
             const QList<double> circle = numbers(arguments, 3);
             chart.m_picture->drawCircle(circle[0], circle[1], circle[2]);
         }},
        {"strokeStyle"_L1,
         [](ChartClient &chart, const QString &arguments) {
             chart.m_picture->setForeColor(colorOf(arguments));
         }},
        {"fillStyle"_L1, [](ChartClient &chart,
                            const QString &arguments) { chart.m_picture->setForeColor(colorOf(arguments)); }},
        {"lineWidth"_L1,
         [](ChartClient &chart, const QString &arguments) {
             chart.m_picture->setDrawWidth(std::max(1, ui::rounded(assigned(arguments).toDouble())));
         }},
        {"fillRect"_L1,
         [](ChartClient &chart, const QString &arguments) {
             const QList<double> box = numbers(arguments, 4);
             chart.m_picture->drawBox(box[0], box[1], box[0] + box[2], box[1] + box[3], -1, true);
         }},
        {"save"_L1,
         [](ChartClient &chart, const QString &) {
             chart.m_isTurned = true;
             chart.m_origin = {};
         }},
        {"translate"_L1,
         [](ChartClient &chart, const QString &arguments) {
             const QList<double> to = numbers(arguments, 2);
             chart.m_origin = {to[0], to[1]};
         }},
        {"restore"_L1, [](ChartClient &chart, const QString &) { chart.m_isTurned = false; }},
        {"textAlign"_L1,
         [](ChartClient &chart, const QString &arguments) { chart.m_align = assigned(arguments); }},
        {"textBaseline"_L1,
         [](ChartClient &chart, const QString &arguments) { chart.m_baseline = assigned(arguments); }},
    };
    const QString text = command.mid(4); // behind "ctx."
    for (const auto &[name, action] : actions) {
        if (text.startsWith(name)) {
            action(*this, text.mid(name.size()));
            return;
        }
    }
}

// 'text',x,y
void ChartClient::write(const QString &arguments) {
    const qsizetype begin = arguments.indexOf(u'\'');
    if (begin < 0) {
        m_picture->drawText(m_picture->currentX(), m_picture->currentY(), arguments);
        return;
    }
    const qsizetype end = arguments.indexOf(u'\'', begin + 1);
    if (end < 0)
        return;
    const QString text = arguments.mid(begin + 1, end - begin - 1);
    if (m_isTurned) {
        constexpr double downwards = -90;
        m_picture->drawRotatedText(ui::rounded(m_origin.x()), ui::rounded(m_origin.y()), downwards, text);
        return;
    }
    const QList<double> at = numbers(u'(' + arguments.mid(end + 2) + u')', 2);
    writeText(text.trimmed(), at[0], at[1]);
}

void ChartClient::writeText(const QString &text, double x, double y) {
    const double width = m_picture->textWidth(text);
    const double height = m_picture->textHeight(text);
    const double left = m_align == "left"_L1 ? x : m_align == "right"_L1 ? x - width : x - width / 2;
    const double top = m_baseline == "top"_L1 ? y : m_baseline == "bottom"_L1 ? y - height : y - height / 2;
    m_picture->drawText(left, top, text);
}
