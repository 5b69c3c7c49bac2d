#include "console/document/ServerTasks.h"

#include "console/document/SettingsPages.h"
#include "console/document/frmDocument.h"
#include "console/server/VarnecStaWin.h"
#include "console/server/taskLaunch.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/system/RunTimeError.h"
#include "platform/clock.h"
#include "platform/ui/ComboBox.h"
#include "platform/ui/Dialogs.h"

using namespace Qt::StringLiterals;

namespace console {

void ServerTasks::connectControls() {
    m_document.addCommand("cmdAutoCalendarNow", [this] { updateCalendar(); });
    m_document.addCommand("cmdOptimizeNow", [this] { optimize(); });
    m_document.addCommand("cmdTaskSchedule(0)", [this] { scheduleReportsCache(); });
    m_document.addCommand("cmdUpdateNow", [this] { updateServer(); });
}

bool ServerTasks::mayStart(const QString &task, const QString &whileRunning) {
    if (!VarnecStaWin::StatusTaskNotRunning(task)) {
        ui::messageBox(whileRunning, ui::ExclamationIcon);
        return false;
    }
    return m_document.settingsPages().SaveSettings();
}

QString ServerTasks::flagOf(const char *box) const {
    return settings::isTicked(m_document, box) ? u"1"_s : u"0"_s;
}

bool ServerTasks::tellRefusal(const ServerAnswer &answer) {
    if (!answer.isDone())
        m_document.SetStatusText(u"Error from API: "_s + answer.reason());
    return !answer.isDone();
}

void ServerTasks::updateCalendar() {
    try {
        const QString task = u"AUTOCALENDAR"_s;
        if (!mayStart(task,
                      u"Another Auto Calendar is in process. Please wait for it to finish before starting "
                      "another one."_s))
            return;
        const QString typed =
            ui::inputBox(u"Date and time to update calendar:"_s, u"Date and time to update calendar"_s,
                         settings::withSeconds(clockwork::localNow()));
        if (typed.isEmpty())
            return;
        const QString stamp = VarnekUtiCommon::DateToStamp(VarnekUtiCommon::ParseDateText(typed, true));
        QStringList values{settings::textIn(m_document, "txtRealTimeDays")};
        for (const char *box : {"chkBehav(1)", "chkBehav(3)", "chkBehav(0)"})
            values << flagOf(box);
        values << stamp;
        ServerSession &session = m_document.session();
        const QString &host = session.account.host, port = settings::textIn(m_document, "txtDBPort");
        const int detail = settings::at<ui::ComboBox>(m_document, "cmbLogDetail").listIndex();
        if (!session.usesApi()) {
            constexpr int most = 2; // the program counts from there
            modLaunch::StartTask(
                task, QStringList{host, port, session.companyId(), QString::number(most - detail)} + values);
        } else if (tellRefusal(modLaunch::RequestTask(session, task, host, port,
                                                      QStringList{QString::number(detail)} + values))) {
            return;
        }
        ui::messageBox(u"Auto Calendar launched correctly."_s, ui::InformationIcon);
    } catch (const RunTimeError &error) {
        ui::messageBox(QString::fromUtf8(error.what()), ui::StopIcon);
    }
}

void ServerTasks::optimize() {
    const QString task = u"OPTIMIZER"_s;
    if (!mayStart(
            task,
            u"Another update is in process. Please wait for it to finish before starting another one."_s))
        return;
    if (ui::messageBox(u"Optimization process will start now. Proceed?"_s,
                       ui::YesNoButtons + ui::QuestionIcon, u"Optimization"_s) != ui::AnswerYes)
        return m_document.SetStatusText(u"Optimization cancelled"_s);
    m_document.SetStatusText(u"Optimization initiated"_s);
    ServerSession &session = m_document.session();
    const QString &host = session.account.host, port = QString::number(session.account.port);
    if (session.usesApi())
        tellRefusal(modLaunch::RequestTask(session, task, host, port));
    else
        modLaunch::StartTask(task, {host, port, session.companyId(), u"1"_s});
}

void ServerTasks::scheduleReportsCache() {
    if (!m_document.settingsPages().SaveSettings())
        return;
    QString message;
    const bool isDone = modReportsCacheCommon::ReportsCacheSchedule(
        m_document.session(), settings::textIn(m_document, "txtServer(2)"),
        settings::wholeNumber(settings::textIn(m_document, "txtPort(0)")), message);
    if (isDone)
        ui::messageBox(u"Task tarskZ9_Reports_Cache was scheduled correctly."_s, ui::InformationIcon);
    else
        ui::messageBox(u"Task tarskZ9_Reports_Cache could not be scheduled. Message: "_s + message,
                       ui::StopIcon);
}

} // namespace console
