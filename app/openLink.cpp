/*
 * Opens a link with the shell program in the program folder if that file exists, else through the
 * system, and hands back an error text or an empty one.
 */
#include "app/openLink.h"

#include "core/lang/VarnekLan.h"
#include "core/system/VarnekProcWin.h"
#include "platform/paths.h"
#include "platform/process.h"

#include <QFileInfo>

using namespace Qt::StringLiterals;

static bool isWebAddress(const QString &link) {
    return link.startsWith("https://"_L1, Qt::CaseInsensitive) ||
           link.startsWith("http://"_L1, Qt::CaseInsensitive);
}

QString modGUI_Uti::OpenLink(const QString &link) {
    const QString shell = paths::programFolder() + u"/tarsk_Shell.exe"_s;
    if (!QFileInfo(shell).isFile())
        return VarnekProcWin::OpenAddress(link);
    // A web address is no file, so only other links must exist on disk before the shell gets them.
    if (!isWebAddress(link) && !QFileInfo::exists(link))
        return VarnekLan::TranslateText(u"FileNotFound"_s) + link;
    // One argument, whatever blanks and quotes it holds.
    if (process::start(shell, {link}, paths::programFolder()))
        return {};
    return VarnekLan::GetMessageText(u"CannotOpenAddress"_s, link);
}
