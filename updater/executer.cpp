#include "updater/executer.h"

#include "core/system/RunTimeError.h"
#include "core/system/VarnekProcWin.h"
#include "platform/paths.h"
#include "platform/process.h"
#include "updater/ActionsFile.h"
#include "updater/FolderLock.h"
#include "updater/releases.h"

#include <QCoreApplication>
#include <QThread>

using namespace Qt::StringLiterals;

namespace updater {

void endUpdater(qint64 processId) {
    if (VarnekProcWin::IsProcessRunning(processId, u"Z9UPDATER.EXE"_s))
        VarnekProcWin::KillProcess(processId);
}

bool startApplication(const QString &folder, const QStringList &words) {
    return process::startForPerson(folder + u'/' + words.value(1), QStringList{u"U"_s} + words.mid(3, 1),
                                   folder);
}

static void installUpdater(const QString &folder, const QString &application) {
    const FolderLock turn(folder);
    while (!turn.tryLock()) { // the old updater, or one that was quicker
        QCoreApplication::processEvents();
        QThread::msleep(100);
    }
    const QString updater = folder + u"/Z9Updater"_s;
    try {
        if (QFile::exists(updater + u"_dwn"_s))
            putInPlace(updater + u"_dwn"_s, updater);
    } catch (const RunTimeError &error) {
        qWarning("%s", error.what());
    }
    // Also after a failure: the old updater would bring the same release again and again.
    const QString records = markFolder(folder);
    for (const QString &name : QDir(records).entryList(QDir::Files)) {
        if (isReleaseUnderWay(name, application))
            recordRelease(records, application, name.chopped(underWay.size()));
    }
}

void replaceUpdater(const QString &folder, const QStringList &words) {
    installUpdater(folder, words.value(1));
    const QStringList own = words.first(words.size() - 1);
    if (!process::start(folder + u"/Z9Updater"_s, own, folder))
        startApplication(folder, own);
}

} // namespace updater
