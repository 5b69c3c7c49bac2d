#include "controls/dashboard/Dashboard.h"

#include "platform/RunTimeError.h"

#include <variant>

using namespace Qt::StringLiterals;

namespace {

using Settings = DashboardSettings;
using Member = std::variant<QString Settings::*, int Settings::*, quint8 Settings::*, bool Settings::*>;
constexpr std::pair<const char *, Member> members[] = {{"APIHost", &Settings::APIHost},
                                                       {"URL", &Settings::URL},
                                                       {"IP", &Settings::IP},
                                                       {"Port", &Settings::Port},
                                                       {"Company", &Settings::Company},
                                                       {"Session", &Settings::Session},
                                                       {"Area", &Settings::Area},
                                                       {"Process", &Settings::Process},
                                                       {"StartDate", &Settings::StartDate},
                                                       {"EndDate", &Settings::EndDate},
                                                       {"User", &Settings::User},
                                                       {"Device", &Settings::Device},
                                                       {"Planned", &Settings::Planned},
                                                       {"RatiosType", &Settings::RatiosType},
                                                       {"RatiosTypeTarget", &Settings::RatiosTypeTarget},
                                                       {"Produced", &Settings::Produced},
                                                       {"Bad", &Settings::Bad},
                                                       {"Good", &Settings::Good},
                                                       {"Difference", &Settings::Difference},
                                                       {"Accumulated", &Settings::Accumulated},
                                                       {"HoursExtraAdd", &Settings::HoursExtraAdd}};

// A label and the key of its text.
constexpr std::pair<const char *, const char *> labels[] = {{"LabelOEE", "PathControlOEE"},
                                                            {"LabelTarget", "PathControlMaximum"},
                                                            {"LabelGreenTarget", "PathControlTarget"},
                                                            {"LabelProduced", "PathControlProduced"},
                                                            {"LabelBad", "PathControlBad"},
                                                            {"LabelGood", "PathControlGood"},
                                                            {"LabelTotal", "PathControlTotal"},
                                                            {"LabelNoAnswer", "WebServerAway"}};

constexpr const char *fontSettings[] = {"FontName", "FontSize", "FontBold", "FontItalic", "FontColor"};

template <typename Table>
auto entryOf(const Table &table, const QString &name) {
    return std::find_if(std::begin(table), std::end(table),
                        [&](const auto &entry) { return name == QLatin1String(entry.first); });
}

[[noreturn]] void unknown(const QString &name) {
    throw RunTimeError(438, u"Object doesn't support this property: "_s + name);
}

} // namespace

Dashboard::Dashboard(QWidget *parent)
    : DashboardControl(parent), ProductionPeriodTable1(new ProductionPeriodTable(this)),
      PathControl1(new ui::PictureBox(this)) {
    setForeColor(0xFFFFFF);
    m_chart.Initialize(PathControl1);
    connect(ProductionPeriodTable1, &ProductionPeriodTable::settingsChanged, this, &Dashboard::takeFromTable);
    connect(PathControl1, &ui::PictureBox::painted, this, &Dashboard::askForChart);
}

// --- Settings

QVariant Dashboard::setting(const QString &name) const {
    if (const auto member = entryOf(members, name); member != std::end(members))
        return std::visit([this](auto place) { return QVariant::fromValue(m_settings.*place); },
                          member->second);
    if (const auto label = entryOf(labels, name); label != std::end(labels))
        return QString::fromLatin1(label->second);
    const QHash<QString, QVariant> letters{{u"FontName"_s, fontName()},
                                           {u"FontSize"_s, int(fontSize())},
                                           {u"FontBold"_s, fontWeight() > QFont::Medium},
                                           {u"FontItalic"_s, font().italic()},
                                           {u"FontColor"_s, foreColor()}};
    return letters.contains(name) ? letters.value(name) : (unknown(name), QVariant());
}

void Dashboard::let(const QString &name, const QVariant &value) {
    if (const auto label = entryOf(labels, name); label != std::end(labels)) {
        m_settings.labels[size_t(label - std::begin(labels))] = value.toString();
    } else if (const auto member = entryOf(members, name); member != std::end(members)) {
        const bool isNew = std::visit(
            [&](auto place) {
                auto &present = m_settings.*place;
                const auto wanted = value.value<std::decay_t<decltype(present)>>();
                return std::exchange(present, wanted) != wanted;
            },
            member->second);
        if (!isNew)
            return;
        if (name == "StartDate"_L1 || name == "EndDate"_L1)
            m_settings.ClampPeriod();
    } else if (!letFont(name, value)) {
        unknown(name);
    }
    emit settingChanged(name);
}

bool Dashboard::letFont(const QString &name, const QVariant &value) {
    if (name == "FontColor"_L1) {
        setForeColor(value.toInt());
    } else if (name == "FontSize"_L1) {
        constexpr double usual = 10;
        setFontSize(value.toDouble() > 0 ? value.toDouble() : usual);
    } else if (name == "FontName"_L1) {
        setFontName(value.toString().isEmpty() ? u"Tahoma"_s : value.toString());
    } else if (name == "FontBold"_L1) {
        setFontWeight(value.toBool() ? QFont::Bold : QFont::Normal);
    } else if (name == "FontItalic"_L1) {
        QFont letters = font();
        letters.setItalic(value.toBool());
        copyFont(letters);
    } else {
        return false;
    }
    return true;
}

QVariantMap Dashboard::WriteProperties() const {
    QVariantMap stored;
    for (const auto &[name, member] : members)
        stored.insert(QLatin1String(name), setting(QLatin1String(name)));
    for (size_t i = 0; i < std::size(labels); ++i)
        stored.insert(QLatin1String(labels[i].first), m_settings.labels[i]);
    for (const char *name : fontSettings)
        stored.insert(QLatin1String(name), setting(QLatin1String(name)));
    stored[u"Session"_s] = QString();
    return stored;
}

// As they were stored: a period is not cut again, and nobody is told.
void Dashboard::ReadProperties(const QVariantMap &stored) {
    for (const auto &[name, member] : members) {
        const QVariant value = stored.value(QLatin1String(name));
        if (value.isValid())
            std::visit(
                [&](auto place) {
                    m_settings.*place = value.value<std::decay_t<decltype(m_settings.*place)>>();
                },
                member);
    }
    for (size_t i = 0; i < std::size(labels); ++i)
        m_settings.labels[i] =
            stored.value(QLatin1String(labels[i].first), QString::fromLatin1(labels[i].second)).toString();
    for (const char *name : fontSettings) {
        if (const QVariant value = stored.value(QLatin1String(name)); value.isValid())
            letFont(QLatin1String(name), value);
    }
}

// --- Its parts

bool Dashboard::Refresh(bool opened) {
    if (std::exchange(m_isRefreshing, true))
        return true;
    m_settings.LoadSettings();
    ProductionPeriodTable1->settings = m_settings;
    ProductionPeriodTable1->Refresh(opened);
    askForChart();
    m_isRefreshing = false;
    emit Finished();
    return true;
}

void Dashboard::askForChart() {
    if (m_settings.URL.isEmpty() || m_settings.Process.isEmpty() || !PathControl1->isVisible())
        return;
    PathControl1->setBackColor(ui::fromQColor(ui::look().window)); // by which the chart is dark or light
    m_chart.Request({.address = m_settings.URL,
                     .serverIp = m_settings.IP,
                     .serverPort = m_settings.Port,
                     .company = m_settings.Company,
                     .user = m_settings.User,
                     .process = m_settings.Process,
                     .from = m_settings.StartDate,
                     .to = m_settings.EndDate,
                     .device = m_settings.Device});
}

// Setting up the table may tell of changes, too.
void Dashboard::takeFromTable() {
    if (m_isRefreshing)
        return;
    const DashboardSettings &chosen = ProductionPeriodTable1->settings;
    for (const auto member : {&Settings::Planned, &Settings::RatiosType, &Settings::RatiosTypeTarget,
                              &Settings::Bad, &Settings::Good, &Settings::Difference})
        m_settings.*member = chosen.*member;
    m_settings.Accumulated = chosen.Accumulated;
    m_settings.HoursExtraAdd = !chosen.Accumulated;
    m_settings.SaveSettings();
    Refresh(false);
    emit PropertyChanged();
}

void Dashboard::Resize() {
    const int tableHeight = height() / 4;
    ProductionPeriodTable1->setGeometry(0, 0, width(), tableHeight);
    PathControl1->setGeometry(0, tableHeight, width(), height() - tableHeight);
}

void Dashboard::resizeEvent(QResizeEvent *event) {
    DashboardControl::resizeEvent(event);
    Resize();
}

// The table's letters are light, so it is dark, and the other way round.
void Dashboard::refreshLook() {
    DashboardControl::refreshLook();
    const QColor behind = ui::mix(ui::contrastTo(forePaint()), forePaint(), 0.75);
    ProductionPeriodTable1->setForeColor(foreColor());
    ProductionPeriodTable1->setBackColor(ui::fromQColor(behind));
    ProductionPeriodTable1->copyFont(font());
    PathControl1->setBackColor(ui::fromQColor(ui::look().window)); // its chart is drawn for it
}
