// The company's add-on library, and what the central directory says about its server.
#include "core/common/modCommon.h"
#include "core/db/VarnekLogWin.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "platform/addons.h"

using namespace Qt::StringLiterals;

namespace modCommon {
namespace {

// What an add-on library exports as "Main".
using AddOnMain = bool (*)(const QString &component, const QString &argument, QString &message);

void logFailure(const QString &text) {
    VarnekLogWin::WriteLogRecord(VarnekLogWin::Error, u"InvokeAddOn"_s, text);
}

} // namespace

QString ServerAvailabilityText(int status) {
    return status == 1   ? VarnekLan::TranslateText(u"ServerUpdating"_s)
           : status == 2 ? VarnekLan::TranslateText(u"ServerInMaintenance"_s)
                         : QString();
}

bool CheckServerAvailable(int status, QString &message) {
    message = status == 0
                  ? QString()
                  : VarnekLan::GetMessageText(u"ServerNotAvailable"_s, ServerAvailabilityText(status));
    return status == 0;
}

bool InvokeAddOn(const QString &component, const QString &action, const QString &arguments,
                 QString &message) {
    const QString library = addons::find(u"tarskZ9AddOns_"_s + program().company.CurrentCompanyId);
    if (library.isEmpty())
        return false;
    QString error;
    const auto run = reinterpret_cast<AddOnMain>(addons::resolve(library, "Main", error));
    if (!run) {
        logFailure(error);
        return false;
    }
    try {
        if (run(component, action + u' ' + arguments, message))
            return true;
        logFailure(u"Error executing "_s + action + u", reason: "_s + message);
    } catch (const std::exception &failure) {
        logFailure(QString::fromUtf8(failure.what()));
    }
    return false;
}

} // namespace modCommon
