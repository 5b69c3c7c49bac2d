#include "console/server/versions.h"

#include "console/server/folders.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/db/VarnekLogWin.h"
#include "platform/paths.h"

#include <QDir>

using namespace Qt::StringLiterals;

static constexpr auto firstVersion = "201851"_L1; // who has it needs none of that name

bool modCentralWin::SearchAllNewerVersions(const QString &folder, const QString &version,
                                           QStringList &newer) {
    QString error;
    if (!DirectoryExist(folder, true, error))
        VarnekLogWin::WriteLogRecord(
            VarnekLogWin::Error, u"SearchAllNewerVersions"_s,
            u"Directory %1 does not exist and could not be created. Error: %2"_s.arg(folder, error));
    const QDir place(paths::toOpen(folder));
    bool isFound = false;
    for (const QString &name : place.entryList(QDir::AllEntries | QDir::NoDotAndDotDot)) {
        const QString own = GetVersionFromName(name);
        if (!name.startsWith(u'v') || name.contains(u'_') ||
            !VarnekUtiCommon::IsValidValue(own, VarnekUtiCommon::DigitsValue))
            continue;
        isFound = true;
        if (own > version || (own == version && version != firstVersion))
            newer << name.sliced(1);
    }
    return isFound;
}
