/*
 * Provides the message form with progress, as plain text and with options to choose from. Texts
 * are passed to ShowMessage as keys, whereas the option texts are translated here.
 */
#include "app/frmMessage.h"
#include "core/lang/VarnekLan.h"
#include "tools/windows/AllWindows.h"

using namespace Qt::StringLiterals;

// The number is padded to three digits, so a count of 6 gives the keys LogType001 to LogType006. A
// count of zero gives an empty list.
static QList<frmMessage::Option> options(int count) {
    QList<frmMessage::Option> list;
    for (int i = 1; i <= count; ++i)
        list.append({{}, VarnekLan::TranslateText(u"LogType%1"_s.arg(i, 3, 10, QChar(u'0'))), IC_Link});
    return list;
}

static const Windows windows{
    window<frmMessage>("frmMessage",
                       [](frmMessage &form) {
                           // The message asks for a progress bar first, and the next call then
                           // sets it to 40 percent.
                           form.ShowMessage(u"SavingChanges"_s, {}, {.showProgress = true});
                           form.ShowProgress(0.4);
                       }),
    window<frmMessage>("frmMessage.text",
                       [](frmMessage &form) { form.ShowMessage(u"DateTimeIncorrectAsNotConnected"_s); }),
    window<frmMessage>("frmMessage.progress",
                       [](frmMessage &form) {
                           // Here the progress is prepared without a message.
                           form.ShowProgress_Prepare();
                           form.ShowProgress(0.6);
                       }),
    window<frmMessage>("frmMessage.options",
                       [](frmMessage &form) { form.ShowOptions(options(6), nullptr, {}); }),
};
