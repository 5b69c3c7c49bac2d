/*
 * Turns lists of links into menus and opens what is chosen. A stored list is split into options;
 * the chosen one goes to OpenURL, which puts ids in the marked places and then starts a program or
 * hands the link to OpenLink. How an id is written depends on the target: plain for a program,
 * percent-encoded for an address, without folder separators for a document. The help menu mixes
 * such links with switches for tips and colours, and shows itself again after a switch.
 */
#include "app/linkMenus.h"
#include "app/choices.h"
#include "app/frmCommunicate.h"
#include "app/frmMain.h"
#include "app/frmMessage.h"
#include "app/openLink.h"
#include "core/common/ChangeRecord.h"
#include "core/common/Regional.h"
#include "core/common/modCommon.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "core/ui/colors.h"
#include "core/ui/modTooltips.h"
#include "data/machine/Devi.h"
#include "platform/process.h"
#include "platform/regional.h"

#include <QProcess>
#include <QRegularExpression>
#include <QUrl>

using namespace Qt::StringLiterals;

namespace modMain {
namespace {

using Options = QList<frmMessage::Option>;

// None while nobody is logged on: they may start programs.
Options linkOptions(const QString &links, int icon) {
    Options options;
    if (program().person.Id.isEmpty())
        return options;
    // The list is split at commas before anything is decoded, so a comma inside a link or caption
    // has to be stored as %2C. Items that do not split into a key and a value are left out.
    for (const QString &item : links.split(u',', Qt::SkipEmptyParts)) {
        if (const auto link = modCommon::SplitKeyValue(item))
            options.append({ChangeRecord::percentDecoded(link->first),
                            ChangeRecord::percentDecoded(link->second), icon});
    }
    return options;
}

// One pass, so that an id which looks like a place stays an id.
QString filled(const QString &text, const LinkIds &ids,
               const std::function<QString(const QString &)> &written) {
    static const QRegularExpression places(u"\\((Id|MachId|ProdId)\\)"_s);
    QString result;
    // `end` is where the last place stopped. With record 7 and product 9, "a(Id)b(ProdId)c" gives
    // "a7", then "b9", and the rest "c" is added after the loop: "a7b9c".
    qsizetype end = 0;
    for (const QRegularExpressionMatch &place : places.globalMatch(text)) {
        const QString name = place.captured(1);
        const QString &id = name == u"Id" ? ids.record : name == u"MachId" ? ids.machine : ids.product;
        result += text.mid(end, place.capturedStart() - end) + written(id);
        end = place.capturedEnd();
    }
    return result + text.mid(end);
}

QString asIs(const QString &id) {
    return id;
}
QString encoded(const QString &id) {
    // Separators are encoded too: "A&B/1" becomes "A%26B%2F1" and stays one value within the
    // address.
    return QString::fromLatin1(QUrl::toPercentEncoding(id));
}
// An id names a file, not a way to another folder.
QString asFileName(const QString &id) {
    // Each slash, backslash and pair of dots becomes one underscore, while a single dot stays:
    // "12/3.pdf" gives "12_3.pdf".
    return QString(id).replace(QRegularExpression(u"[/\\\\]|\\.\\."_s), u"_"_s);
}

// The program gets each argument whole, whatever an id holds.
bool startCommand(const QString &command, const LinkIds &ids) {
    // The command is split before the ids go in; the other way round, an id with a space would
    // become two arguments. Places are filled in the arguments only, not in the program's name.
    QStringList arguments = QProcess::splitCommand(command);
    const QString program = arguments.isEmpty() ? QString() : arguments.takeFirst();
    for (QString &argument : arguments)
        argument = filled(argument, ids, &asIs);
    const bool isStarted = process::start(program, arguments);
    if (!isStarted)
        VarnekLan::ShowMessage(u"CannotOpenAddress"_s, program);
    return isStarted;
}

bool isNight() {
    return modCommon::IsDarkScheme(program().device.Theme);
}

void changeColors() {
    const int other = modCommon::SchemeWith(program().device.Theme, !isNight());
    VarnecPDB::PdbSetValue(u"Opti"_s, u"Theme"_s, QString::number(other));
    Devi device = CurrentDevice();
    device.Theme = quint8(other);
    SetCurrentDevice(device);
    modGUI_Uti::ChangeTheme(other);
}

void changeTips() {
    modTooltips::TooltipsOff() ? modTooltips::EnableTooltips() : modTooltips::DisableTooltips(false);
}

Options helpOptions(const QString &page, bool onMainWindow) {
    const auto text = [](const char *key) { return VarnekLan::TranslateText(QString::fromLatin1(key)); };
    // Entries with an empty action are switches, and showHelpMenu knows them by their icon alone.
    // A new switch needs its own icon and a case there, or it would be opened as an empty link.
    Options options{
        {VarnekLan::helpAddress(page), text("cmdHelp"), IC_Help},
        {u"https://"_s + program().account.host + u"/support"_s, text("Support"), IC_Help_Online},
        modTooltips::TooltipsOff() ? frmMessage::Option{{}, text("chkTooltips"), IC_Tooltips}
                                   : frmMessage::Option{{}, text("chkTooltipsNo"), IC_Tooltips_Disable},
        isNight() ? frmMessage::Option{{}, text("ModeDay"), IC_Day}
                  : frmMessage::Option{{}, text("ModeNight"), IC_Night},
    };
    if (onMainWindow)
        options.append({{}, text("Subscription"), IC_Subscription});
    return options + linkOptions(VarnecPDB::PdbGetValue(u"Opti"_s, u"ExternalHelpURL"_s), IC_External_Help);
}

// The pointer turns null if the window is destroyed while the menu is open. The menu is then shown
// again without a button to stand under and without the subscription.
void showHelpMenu(const QString &page, const QPointer<ui::Form> &screen) {
    auto *button = screen ? screen->find<ui::Widget>(u"graHelp"_s) : nullptr;
    const bool onMainWindow = screen && screen == frmMain::ifLoaded();
    the<frmMessage>().ShowOptions(helpOptions(page, onMainWindow), button,
                                  [=](const frmMessage::Option &option) {
                                      switch (option.icon) {
                                      case IC_Tooltips:
                                      case IC_Tooltips_Disable:
                                          changeTips();
                                          break;
                                      case IC_Night:
                                      case IC_Day:
                                          changeColors();
                                          break;
                                      case IC_Subscription:
                                          the<frmMessage>().MessageClose(); // the keypad needs the place
                                          modGUI_Uti::AddSubscription();
                                          return false;
                                      default:
                                          return OpenURL(option.action, {});
                                      }
                                      showHelpMenu(page, screen); // the switch shows its other side
                                      // The menu has just been shown anew, so the switch does not
                                      // report a finished choice.
                                      return false;
                                  });
}

} // namespace

bool OpenURL(const QString &link, const LinkIds &ids) {
    if (link.startsWith(u'!'))
        return startCommand(link.mid(1), ids);
    // "http" covers "https" as well. Only the ids are rewritten, never the link around them: with
    // the id "A/1", "docs/(Id).pdf" becomes "docs/A_1.pdf", and an address ending in "/(Id)" ends
    // in "/A%2F1".
    const bool isAddress = link.startsWith("http"_L1, Qt::CaseInsensitive) || link.startsWith("mailto:"_L1);
    const QString error = modGUI_Uti::OpenLink(filled(link, ids, isAddress ? &encoded : &asFileName));
    if (!error.isEmpty())
        VarnekLan::ShowMessage(u"79"_s, error);
    // Also after the message: false is kept for a program that did not start.
    return true;
}

void ShowURLs(const QString &links, const LinkIds &ids, ui::Widget *anchor) {
    if (ui::Form *screen = activeScreen(); screen && !anchor)
        anchor = screen->find<ui::Widget>(u"cmdURL"_s);
    // The callback holds its own copy of the ids, so it does not depend on how long the caller's
    // live.
    the<frmMessage>().ShowOptions(
        linkOptions(links, IC_None), anchor,
        [ids](const frmMessage::Option &option) { return OpenURL(option.action, ids); });
}

void ShowHelp(const QString &page) {
    showHelpMenu(page, activeScreen());
}

void ShowSharingOptions(const QString &message, const QDateTime &written, const QString &author,
                        const QString &subject, const std::function<void(const QString &link)> &stored) {
    const QString origin = localform::dateText(written) + u' ' + author;
    the<frmCommunicate>().ShowNew({.table = u"Regi"_s,
                                   .record = message,
                                   .text = VarnekLan::GetMessageText(u"ForwardMsg"_s, origin, subject),
                                   .stored = stored});
}

} // namespace modMain
