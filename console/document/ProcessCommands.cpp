#include "console/document/ProcessCommands.h"

#include "console/confValues.h"
#include "console/document/ActivityPage.h"
#include "console/document/frmDocument.h"
#include "console/document/settings.h"
#include "console/frmTooltip.h"
#include "console/messageRows.h"
#include "console/server/VarnecDbWin.h"
#include "console/server/VarnecStaWin.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/db/requireAnswer.h"
#include "platform/clock.h"
#include "platform/regional.h"
#include "platform/ui/Dialogs.h"

using namespace Qt::StringLiterals;

namespace console {

// The menu

namespace {

enum Wants {
    Terminal,   // has a port of its own
    NoTerminal, // a service or task
    Connection  // whoever answers
};

struct Entry {
    const char *name;
    const char *caption;
    Wants wants;
    void (*run)(frmDocument &document);
};

template <void (ProcessCommands::*command)()>
void run(frmDocument &document) {
    (document.part<ProcessCommands>().*command)();
}

constexpr Entry entries[] = {
    {"mnuProcViewLog", "View log", Terminal, [](frmDocument &document) { document.ViewLog(); }},
    {"mnuProcUpdStat", "Request update status", Connection, run<&ProcessCommands::UpdStatus>},
    {"mnuProcViewLocalDb", "View status", Terminal, run<&ProcessCommands::ViewLocalDB>},
    {"mnuProcUpdCache", "Request cache update", Terminal, run<&ProcessCommands::UpdCache>},
    {"mnuProcSyncReset", "Remove pending Sync", Terminal, run<&ProcessCommands::SyncReset>},
    {"mnuProcReqUpdVersion", "Request update version", Terminal, run<&ProcessCommands::UpdVersion>},
    {"mnuProcReqEnd", "Request termination", NoTerminal, run<&ProcessCommands::ReqEnd>},
    {"mnuProcAppExit", "Request app. Exit", Terminal, run<&ProcessCommands::AppExit>}};

QString setting(const QString &name, const QString &standard) {
    return VarnecConfWin::ReadConfValue(u"CENTRAL"_s, name, standard);
}

} // namespace

ProcessCommands::ProcessCommands(frmDocument &document)
    : DocumentPart(document), mnuProcess(&document, u"mnuProcess"_s, u"Process"_s) {
    for (const Entry &entry : entries)
        connect(mnuProcess.addEntry(QString::fromLatin1(entry.name), QString::fromLatin1(entry.caption)),
                &ui::MenuEntry::clicked, this, [this, run = entry.run] {
                    if (!m_document.isBusy())
                        m_document.perform([&] { run(m_document); });
                });
}

void ProcessCommands::connectControls() {
    const auto &list = settings::at<ui::ListView>(m_document, "lstProcs");
    connect(&list, &ui::Widget::mousePressed, this, [this, &list](int button) {
        if (button == ui::RightButton && list.recordAt(list.mouseRow()) >= 0 && !m_document.isBusy())
            openMenu();
    });
}

void ProcessCommands::openMenu() {
    int firstPort = 0;
    m_document.perform([&] { firstPort = setting(u"PortBase"_s, u"1001"_s).toInt(); });
    const auto process = m_document.part<ActivityPage>().selectedProcess();
    if (!process)
        return;
    const bool isTerminal = process->port > firstPort && process->port != 0;
    const QList<ui::MenuEntry *> shown = mnuProcess.entries();
    for (size_t i = 0; i < std::size(entries); ++i)
        shown[qsizetype(i)]->setEnabled(entries[i].wants == Connection
                                            ? process->connection != "0"_L1 && !process->device.isEmpty()
                                            : (entries[i].wants == Terminal) == isTerminal);
    m_document.popupMenu(&mnuProcess);
}

// Requests, which the central station hands on

void ProcessCommands::send(const QString &request, const QString &device, const QString &status) {
    QString error;
    const bool isSent = VarnekComWin::InsertMessageRow(
        {.stamp = VarnekUtiCommon::GetNowStamp(), .destination = device, .subject = request}, &error);
    m_document.SetStatusText(isSent ? status : error);
}

// "|since|until" of the data that are meant. The central station has them all, so there it is about the
// latest.
std::optional<QString> ProcessCommands::askPeriod(const QString &device) {
    const int days = settings::wholeNumber(setting(u"UpdMax"_s, u"1"_s));
    QDateTime since = clockwork::localNow().addDays(-days);
    if (device != "CENTRAL"_L1) {
        const QString answer =
            ui::inputBox(u"Since date time: "_s, u"Since date time"_s, localform::dateText(since));
        if (answer.isEmpty())
            return {};
        const auto typed = localform::toDate(answer);
        if (!typed || typed->date() == clockwork::emptyDate().date()) { // a time alone
            ui::messageBox(u"Please enter a valid date & time."_s, ui::StopIcon);
            return {};
        }
        since = *typed;
    }
    return u"|%1|%2"_s.arg(VarnekUtiCommon::DateToStamp(since),
                           VarnekUtiCommon::DateToStamp(since.addDays(days)));
}

void ProcessCommands::UpdStatus() {
    const auto process = m_document.part<ActivityPage>().selectedProcess();
    if (!process)
        return;
    if (const auto period = askPeriod(process->device))
        send(u"[GS]"_s + *period, process->device,
             u"Update status requests for %1 sent"_s.arg(process->device));
}

void ProcessCommands::UpdCache() {
    const auto process = m_document.part<ActivityPage>().selectedProcess();
    if (!process)
        return;
    if (const auto period = askPeriod(process->device))
        send(u"[RU]"_s + *period + u'|' + settings::textIn(m_document, "txtDivMin"), process->device,
             u"Update status requests for %1 sent"_s.arg(process->device));
}

static bool mayGoOn(const QString &consequence) {
    return ui::messageBox(consequence + u" Are you sure?"_s,
                          ui::YesNoButtons + ui::QuestionIcon + ui::SecondIsDefault) == ui::AnswerYes;
}

void ProcessCommands::AppExit() {
    const auto process = m_document.part<ActivityPage>().selectedProcess();
    if (process &&
        mayGoOn(u"The program of %1 will end, also while somebody works with it."_s.arg(process->device)))
        send(u"[EA]"_s, process->device,
             u"Application termination request to %1 sent"_s.arg(process->device));
}

void ProcessCommands::UpdVersion() {
    const auto process = m_document.part<ActivityPage>().selectedProcess();
    if (process && !process->device.isEmpty())
        send(u"[UV]"_s, process->device,
             u"Application update version request to %1 sent"_s.arg(process->device));
}

// Changes of the tables

void ProcessCommands::ReqEnd() {
    const auto process = m_document.part<ActivityPage>().selectedProcess();
    if (!process)
        return;
    VarnecStaWin::RequestProcessEnd(process->pid, process->host);
    m_document.SetStatusText(u"Termination requested for pid %1."_s.arg(process->pid));
}

void ProcessCommands::SyncReset() {
    const auto process = m_document.part<ActivityPage>().selectedProcess();
    if (!process ||
        !mayGoOn(u"%1 will never get the changes that wait for it, and needs its copies anew then "
                 "(\"Request cache update\")."_s.arg(process->device)))
        return;
    if (edb().execute(u"DELETE FROM z9sybu WHERE `To`=?"_s, {process->device}) < 0)
        throw RunTimeError(edb().writeError().number, edb().writeError().text);
    m_document.SetStatusText(u"Pending syncronization requests deleted for %1."_s.arg(process->device));
}

// What a device has told of its copies

static QString periodOfCopies(const QString &device) {
    const auto rows = answerTo(u"SELECT StLast,StSince,StTo FROM z9stat WHERE Id_Devi=? "
                               "ORDER BY StLast DESC LIMIT 1"_s,
                               {device});
    static constexpr const char *captions[] = {"Updated: ", "Since: ", "To: "};
    QString text;
    for (int column = 0; rows->rowCount() > 0 && column < 3; ++column) {
        if (column > 0 && rows->isNull(0, column))
            continue;
        const QString stamp = rows->text(0, column);
        text +=
            QLatin1StringView(captions[column]) +
            (stamp.isEmpty() ? u"Not updated."_s : localform::dateText(VarnekUtiCommon::StampToDate(stamp))) +
            u"\r\n"_s;
    }
    return text;
}

// By the number of their row; the last entry is the sum of all kinds of records.
static QStringList countsOfCopies(const QString &device) {
    constexpr int firstKind = 2, total = 25; // row 1 is the version
    const auto rows = answerTo(u"SELECT `Row`,SUM(Val) FROM z9stdb WHERE Id_Devi=? AND `Row`>0 AND `Row`<%1 "
                               "GROUP BY `Row`"_s.arg(total),
                               {device});
    QStringList counts(total + 1);
    qint64 sum = 0;
    for (int row = 0; row < rows->rowCount(); ++row) {
        const int kind = rows->text(row, 0).toInt();
        counts[kind] = rows->text(row, 1);
        sum += kind >= firstKind ? counts[kind].toLongLong() : 0;
    }
    counts[total] = QString::number(sum);
    return counts;
}

void ProcessCommands::ViewLocalDB() {
    const auto process = m_document.part<ActivityPage>().selectedProcess();
    if (!process)
        return;
    const QString text =
        periodOfCopies(process->device) + VarnecDbWin::BuildTableSummary(countsOfCopies(process->device));
    m_document.openBeside(new frmTooltip(process->device, text), ui::MdiFrame::Fixed);
}

} // namespace console
