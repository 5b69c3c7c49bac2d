#include "console/document/ProcessTools.h"

#include "comm/comp.h"
#include "console/company/processChanges.h"
#include "console/document/frmDocument.h"
#include "console/document/settings.h"
#include "core/common/modCommon.h"
#include "core/db/VarnekLogWin.h"
#include "core/db/keyRange.h"
#include "core/db/statements.h"
#include "core/system/upload.h"
#include "platform/ui/Dialogs.h"
#include "platform/ui/TextBox.h"

#include <QApplication>

using namespace Qt::StringLiterals;

namespace console {
namespace {

const char current[] = "txtServer(9)", next[] = "txtServer(10)", area[] = "txtServer(23)";

bool mayLoseData(const QString &warning) {
    return ui::messageBox(warning, ui::YesNoButtons + ui::ExclamationIcon + ui::SecondIsDefault) ==
           ui::AnswerYes;
}

// Both leave what has the new id already.
bool mayTakeId(const QString &former, const QString &now, const QString &what) {
    const QString warning =
        u"WARNING: Process id %1 will be %2 %3. Please be sure that process id %3 has not been used "
        "yet.\n\nPlease perform a full backup of the database before proceeding. Proceed?"_s.arg(former, what,
                                                                                                 now);
    return ui::messageBox(warning, ui::YesNoButtons + ui::ExclamationIcon) == ui::AnswerYes;
}

} // namespace

void ProcessTools::connectControls() {
    m_document.addCommand("cmdRenameProcessId", [this] { renameProcess(); });
    m_document.addCommand("cmdProcessCopyAndPaste", [this] { copyProcess(); });
    m_document.addCommand("cmdProcessDelete", [this] { deleteProcess(); });
    m_document.addCommand("cmdRecovery(2)", [this] { PurgeMonitorQueue(); });
}

QString ProcessTools::entry(const char *box) const {
    return settings::textIn(m_document, box);
}

bool ProcessTools::mayUseIds() const {
    const bool areThere = !entry(current).isEmpty() && !entry(next).isEmpty();
    if (!areThere)
        ui::messageBox(u"Current and new process id must not be empty."_s, ui::ExclamationIcon);
    return areThere;
}

// With years of history the server is silent for a long time.
bool ProcessTools::run(const QString &failure, const std::function<bool(QString &error)> &work) const {
    constexpr int patience = 12 * 3600;
    ServerSession session(patience);
    session.account = m_document.session().account;
    session.company = m_document.session().company;
    QString error;
    const odbc::Error refusal = session.open();
    if (refusal) {
        error = QString::fromUtf8(RunTimeError(refusal.number, refusal.text).what());
    } else {
        const Session::Turn turn(session);
        if (work(error))
            return true;
    }
    ui::messageBox(failure + error, ui::StopIcon);
    return false;
}

void ProcessTools::renameProcess() {
    const QString former = entry(current), now = entry(next).toUpper();
    if (!mayUseIds() || !mayTakeId(former, now, u"changed to"_s))
        return;
    const QString stored = modCommon::storedId(u"Mach"_s, former);
    const auto show = [this](int step, int of) {
        m_document.SetStatusProgress(u"Updating process id"_s, step, of);
    };
    if (!run(u"Operation was aborted. Error: "_s,
             [&](QString &error) { return modCommon::RenameProcess(former, now, show, error); }))
        return;
    tellDone(u"Process %1 has the id %2 now."_s.arg(stored, now) + copyPictures(stored, now));
}

void ProcessTools::copyProcess() {
    const QString source = entry(current), copy = entry(next).toUpper();
    if (!mayUseIds() || !mayTakeId(source, copy, u"copied into"_s))
        return;
    const QString stored = modCommon::storedId(u"Mach"_s, source);
    if (run(u"Copy and paste of process was aborted. Error: "_s,
            [&](QString &error) { return modCommon::CopyProcess(source, copy, entry(area), error); }))
        tellDone(u"Process %1 was copied to %2."_s.arg(stored, copy) + copyPictures(stored, copy));
}

void ProcessTools::deleteProcess() {
    const QString process = entry(current);
    const QString warning =
        u"WARNING: Process id %1 configuration and all its data will be permanently deleted.\n\nPlease "
        "stop all services and perform a full backup of the database before proceeding. Proceed?"_s.arg(
            process);
    if (process.isEmpty())
        ui::messageBox(u"Actual process id must not be empty."_s, ui::ExclamationIcon);
    else if (mayLoseData(warning) && run(u"Deletion of process was aborted. Error: "_s, [&](QString &error) {
                 return modCentralWin::DeleteRows(process, error);
             }))
        tellDone(u"Process %1 was deleted."_s.arg(process));
}

void ProcessTools::tellDone(const QString &text) const {
    m_document.SetStatusText(text);
    QApplication::beep();
}

// The web server keeps those of machines and of their tasks under their ids. The first one that it doesn't
// give ends it: without an answer, each would take as long. Answers what there is to tell about it.
QString ProcessTools::copyPictures(const QString &former, const QString &now) const {
    const QString missing = u" Its pictures could not be copied."_s;
    const auto pictures = edb().query(u"SELECT 'Mach',Id,Img FROM z9mach WHERE Id=%1 AND Img<>'' UNION "
                                      u"ALL SELECT 'CAut',Id,Img FROM z9caut "
                                      "WHERE %2 AND Img<>''"_s.arg(sqlText(now), keyBegins(now + u'-')));
    if (!pictures)
        return missing;
    if (pictures->rowCount() == 0)
        return {};
    program().company.WebServerUrl = m_document.session().webServer();
    QString reply;
    for (int row = 0; row < pictures->rowCount(); ++row) {
        const QString table = pictures->text(row, 0), id = pictures->text(row, 1),
                      type = pictures->text(row, 2);
        const QString picture =
            modMain::DownloadImage(modCommon::JoinKeyParts(table, former + id.sliced(now.size()), type));
        if (picture.isEmpty() ||
            !modMain::UploadFile(picture, modCommon::JoinKeyParts(table, id, type), reply) ||
            !reply.startsWith("[0]"_L1)) // names with a slash are refused, for instance
            return missing;
    }
    return {};
}

// Messages from the monitors to the central service that it has not taken yet.
void ProcessTools::PurgeMonitorQueue() {
    const QString oldest = settings::at<ui::Label>(m_document, "lblGeneric(30)").caption();
    const QString since = oldest.isEmpty() ? QString() : u" since "_s + oldest;
    const auto mayDelete = [&](int warning) {
        return mayLoseData(
            u"WARNING (%1/2): All messages from Monitor to Central will be deleted permanently. This "
            "will cause that all monitorization data%2 will be lost permanently. Are you sure?"_s.arg(warning)
                .arg(since));
    };
    if (!mayDelete(1) || !mayDelete(2)) {
        ui::messageBox(u"Operation was cancelled"_s, ui::InformationIcon);
        return;
    }
    try {
        database::execute(u"TRUNCATE z9msgs"_s);
    } catch (const RunTimeError &error) {
        ui::messageBox(u"Error: "_s + QString::fromUtf8(error.what()));
        return;
    }
    const QString done = u"All messages from Monitor to Central%1 have been deleted"_s.arg(since);
    VarnekLogWin::WriteLogRecord(VarnekLogWin::Warning, u"DeleteQueueFromMonitorToCentral"_s,
                                 u"%1 by user %2."_s.arg(done, program().account.user));
    ui::messageBox(done + u'.', ui::InformationIcon);
}

} // namespace console
