#include "console/document/SettingsCommands.h"

#include "console/document/frmDocument.h"
#include "console/document/settings.h"
#include "console/server/ServerConnection.h"
#include "console/shellHelpers.h"
#include "core/system/RunTimeError.h"
#include "platform/ui/Dialogs.h"
#include "platform/ui/TextBox.h"

using namespace Qt::StringLiterals;

namespace console {

void SettingsCommands::connectControls() {
    m_document.addCommand("cmdDBUserClientReCreate", [this] { recreateClientUser(); });
    m_document.addCommand(
        "cmdServer(0)", [this] { URLOpenDialogFor(settings::at<ui::TextBox>(m_document, "txtServer(28)")); });
}

void SettingsCommands::recreateClientUser() {
    if (m_document.session().isSlave()) // what terminals record there would be lost
        throw RunTimeError(readOnlyServer, m_document.session().refusal);
    const int answer = ui::messageBox(
        u"Do you also want to reset the client user?\n\nIf you reset the client user, you will "
        "need to click on this button again from all the companies on this server answering No "
        "to this question."_s,
        ui::YesNoCancelButtons + ui::QuestionIcon + ui::SecondIsDefault);
    if (answer == ui::AnswerCancel)
        return;
    const DatabaseAccount &account = m_document.session().account;
    QString message;
    const bool isDone = ReportClientUserResult({account.host, account.port, account.user, account.password},
                                               answer == ui::AnswerYes, message);
    ui::messageBox(message, isDone ? ui::InformationIcon : ui::StopIcon, u"Create client user"_s);
}

void SettingsCommands::URLOpenDialogFor(ui::TextBox &links) {
    const QString text = links.text();
    // The caret at the end asks for one more.
    const bool isMore = text.isEmpty() || links.selStart() == text.size();
    if (!isMore && links.selLength() == 0) {
        links.setSelStart(0);
        links.setSelLength(int(text.size()));
    }
    const QString former = isMore ? QString() : links.selText();
    if (!isMore && (!former.contains(u'=') || former.contains(u','))) {
        ui::messageBox(u"Please select the URL you want to replace, and repeat."_s, ui::ExclamationIcon);
        return;
    }
    ui::FileDialog dialog;
    dialog.setFilter(u"(*.*)|*.*"_s);
    dialog.showOpen();
    const QString file = dialog.fileName();
    if (!file.isEmpty() && isMore)
        links.setText((text.isEmpty() ? QString() : text + u',') + file + u"=Document"_s);
    else if (!file.isEmpty())
        links.setSelText(file + former.sliced(former.lastIndexOf(u'='))); // the label stays
    links.setFocus();
}

} // namespace console
