#include "console/document/ActivityPage.h"

#include "console/document/ServiceCards.h"
#include "console/document/frmDocument.h"
#include "console/document/settings.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "core/db/requireAnswer.h"
#include "platform/regional.h"

using namespace Qt::StringLiterals;

namespace console {

layout::Item ActivityPage::content() {
    using namespace layout;
    using namespace settings;
    const Item load = layers({shape(shaMonitorCentralFrame, "shaMonitorCentralFrame").height(14),
                              shape(shaMonitorCentral, "shaMonitorCentral").height(14).width(64)});
    const Item queue = row(
        {rowsOf({flag("chkGeneric(13)", "Auto refresh", "", "1")}).width(110),
         rowsOf({note("lblGeneric(28)", "Monitor to Central workload:")}).width(182),
         Item(load).width(96).height(14),
         rowsOf({{note("lblMonitorToCentralWorkLoad", "1").wide(28), note("lblGeneric(30)", "")}}),
         rowsOf(
             {settings::button("cmdRecovery(2)", "Delete queue").tip("Delete queue from Monitor to Central")})
             .width(120)});
    return column({m_document.part<ServiceCards>().content(),
                   framed(widget(Frame6, "Frame6"), "Ports, Devices and Tasks",
                          column({withBars(listView(lstProcs, "lstProcs"), scrVert, scrHoriz, 0),
                                  Item(queue).height(24)})
                              .spacing(6))
                       .height(stretch)});
}

void ActivityPage::connectControls() {
    setColumns();
    connect(&m_document, &ui::Form::activated, this, [this] {
        if (!m_document.isBusy() && m_document.page() == settings::activity)
            m_document.perform([this] { LoadProcessTable(); });
    });
}

// The processes

void ActivityPage::setColumns() {
    using Column = ui::ListView::Column;
    const auto process = [this](int record) -> const RunningProcess & { return m_processes[size_t(record)]; };
    const auto text = [=](const char *caption, int width, auto member) {
        return Column{QLatin1StringView(caption), width, [=](int record) { return process(record).*member; }};
    };
    // In the order of its values, not of the texts.
    const auto value = [=](const char *caption, int width, auto member, const auto &shown) {
        return Column{.caption = QLatin1StringView(caption),
                      .width = width,
                      .text = [=](int record) { return shown(process(record).*member); },
                      .isBefore = [=](int a, int b) { return process(a).*member < process(b).*member; },
                      .isNumber = !std::is_same_v<decltype(member), QString RunningProcess::*>};
    };
    const auto number = [](qint64 number) { return QString::number(number); };
    const auto minute = [](const QString &stamp) {
        const QDateTime date = VarnekUtiCommon::StampToDate(stamp);
        return stamp.isEmpty() ? QString() : localform::shortDate(date) + u' ' + localform::shortTime(date);
    };
    lstProcs->setColumns(
        {text("Type", 38, &RunningProcess::type), text("Name", 106, &RunningProcess::name),
         text("Params.", 56, &RunningProcess::parameters), text("Host", 46, &RunningProcess::host),
         value("PID", 54, &RunningProcess::pid, number), text("Device", 64, &RunningProcess::device),
         value("Port", 48, &RunningProcess::port, number), text("C", 18, &RunningProcess::connection),
         text("Pers", 60, &RunningProcess::person),
         value("%", 44, &RunningProcess::percent,
               [](double percent) { return localform::fixedText(percent, 2); }),
         text("Status", 76, &RunningProcess::status), value("Alive", 112, &RunningProcess::alive, minute)});
}

void ActivityPage::LoadProcessTable() {
    const auto rows = answerTo(u"SELECT Type,Name,ParamsUni,Host,PID,Id_Devi,Port,Conn,Id_Pers,Pct,Status,"
                               "Alive FROM z9stat"_s);
    std::vector<RunningProcess> processes;
    for (int row = 0; row < rows->rowCount(); ++row) {
        const auto text = [&](int column) { return rows->text(row, column); };
        processes.push_back({text(0), text(1), text(2), text(3), text(4).toLongLong(), text(5),
                             text(6).toInt(), text(7), text(8), text(9).toDouble(), text(10), text(11)});
    }
    showProcesses(std::move(processes));
}

// Who looks at some rows goes on looking at them.
void ActivityPage::showProcesses(std::vector<RunningProcess> processes) {
    const auto selected = selectedProcess();
    const int top = lstProcs->topRow();
    m_processes = std::move(processes);
    lstProcs->showRecords(int(m_processes.size()));
    const auto found = std::ranges::find_if(m_processes, [&](const RunningProcess &process) {
        return selected && process.key() == selected->key();
    });
    if (found != m_processes.end())
        lstProcs->selectRecord(int(found - m_processes.begin()));
    lstProcs->setTopRow(top);
}

std::optional<RunningProcess> ActivityPage::selectedProcess() const {
    const int record = lstProcs->record();
    return record < 0 ? std::nullopt : std::optional(m_processes[size_t(record)]);
}

bool ActivityPage::refreshesItself() const {
    return settings::isTicked(m_document, "chkGeneric(13)");
}

void ActivityPage::pageShown(int page) {
    if (page == settings::activity && !refreshesItself())
        LoadProcessTable();
}

// What the central station has to do

void ActivityPage::refreshActivity() {
    if (refreshesItself())
        LoadProcessTable();
    RefreshQueueWorkload();
}

// Keeps what it shows when nobody answers.
void ActivityPage::RefreshQueueWorkload() {
    if (const auto rows = edb().query(u"SELECT COUNT(*),MIN(DateTime) FROM z9msgs WHERE Processed=''"_s))
        showWorkload(rows->text(0, 0).toInt(), rows->text(0, 1));
}

// As the clock shows them: from 10:00:59 to 10:01:00 it is one.
static int minutesSince(const QString &stamp) {
    const auto minute = [](const QString &moment) { return moment.left(12) + u"00"_s; };
    return VarnekUtiCommon::SecondsBetween(minute(stamp), minute(VarnekUtiCommon::GetNowStamp())) / 60;
}

void ActivityPage::showWorkload(int messages, const QString &oldest) {
    m_mostMessages = std::max(m_mostMessages, messages);
    settings::at<ui::Label>(m_document, "lblMonitorToCentralWorkLoad")
        .setCaption(QString::number(m_mostMessages));
    shaMonitorCentral->setWidth(double(messages) / m_mostMessages * shaMonitorCentralFrame->width());
    const bool isWaiting = messages > 0;
    settings::at<ui::Label>(m_document, "lblGeneric(30)")
        .setCaption(isWaiting ? localform::dateText(VarnekUtiCommon::StampToDate(oldest)) : QString());
    const auto color = [](int role) { return modCommon::GetThemeColor(0, role); };
    const int minutes = isWaiting ? minutesSince(oldest) : 0;
    const bool wasRed = shaMonitorCentral->backColor() == color(modCommon::RED);
    shaMonitorCentral->setBackColor(color(minutes < 5              ? modCommon::GREEN
                                          : minutes < 10 || wasRed ? modCommon::YELLOW // blinks
                                                                   : modCommon::RED));
}

} // namespace console
