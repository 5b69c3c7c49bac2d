#include "comm/warnings.h"

#include "comm/trace.h"
#include "core/common/ChangeRecord.h"
#include "core/db/VarnekLogWin.h"
#include "core/system/ProgramState.h"
#include "core/system/ScopeGuard.h"

#include <QThread>

using namespace Qt::StringLiterals;

namespace {

QtMessageHandler printed = nullptr;

void log(const QString &text) {
    if (program().device.KI) // it reaches the log through the central station alone
        VarnekCom::SendTrace(u"Warning"_s, ChangeRecord::withBlanks(text));
    else
        VarnekLogWin::WriteLogRecord(VarnekLogWin::Warning, u"Warning"_s, text);
}

void take(QtMsgType type, const QMessageLogContext &context, const QString &text) {
    static bool isLogging = false; // to log may fail as well
    if (printed)
        printed(type, context, text);
    const bool isOurs = qstrcmp(context.category, "default") == 0;
    const bool isWarning = type == QtWarningMsg || type == QtCriticalMsg;
    if (isLogging || !isOurs || !isWarning || !qApp || QThread::currentThread() != qApp->thread())
        return;
    const ScopedValue logging(isLogging, true);
    log(text);
}

} // namespace

void VarnekCom::logWarnings() {
    if (!printed)
        printed = qInstallMessageHandler(&take);
}
