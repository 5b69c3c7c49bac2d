#include "updater/executer.h"

#include "core/system/RunTimeError.h"
#include "core/system/VarnekProcWin.h"
#include "platform/paths.h"
#include "platform/process.h"
#include "updater/ActionsFile.h"
#include "updater/releases.h"

using namespace Qt::StringLiterals;

namespace updater {

void endUpdater(qint64 processId) {
    if (VarnekProcWin::IsProcessRunning(processId, u"Z9UPDATER.EXE"_s))
        VarnekProcWin::KillProcess(processId);
}

void replaceUpdater(const QString &folder, const QStringList &words) {
    const QString updater = folder + u"/Z9Updater"_s;
    try {
        if (QFile::exists(updater + u"_dwn"_s))
            putInPlace(updater + u"_dwn"_s, updater);
    } catch (const RunTimeError &error) {
        qWarning("%s", error.what());
    }
    // Also after a failure: the old updater would bring the same release again and again.
    const QString records = paths::recordFolder();
    for (const QString &name : QDir(records).entryList(QDir::Files)) {
        if (isReleaseUnderWay(name, words.value(1)))
            recordRelease(records, words.value(1), name.chopped(underWay.size()));
    }
    process::start(updater, words.first(words.size() - 1), folder);
}

} // namespace updater
