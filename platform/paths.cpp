#include "platform/paths.h"
#include "platform/elevation.h"

#include <QSaveFile>
#include <QStandardPaths>
#include <sys/stat.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace paths {
namespace {

constexpr auto ownerOnly = QFileDevice::ReadOwner | QFileDevice::WriteOwner | QFileDevice::ExeOwner;

QString chosenClientFolder;
QString chosenProgramFolder;

// The entry of a folder that has this name in any letter case; the name itself when there is none.
QString existingName(const QString &folder, const QString &name) {
    const QStringList entries =
        QDir(folder).entryList(QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot);
    for (const QString &entry : entries) {
        if (entry.compare(name, Qt::CaseInsensitive) == 0)
            return entry;
    }
    return name;
}

// Asked again and again for the folder of the record files: several times faster than QFileInfo.
bool isFolder(const QString &path) {
    struct stat info {};
    return ::stat(QFile::encodeName(path).constData(), &info) == 0 && S_ISDIR(info.st_mode);
}

// Qt finds out where the program is when it is first asked, and two threads that ask first at the same moment
// get a broken text. Nobody else is there yet when the program starts.
void findProgram() {
    QCoreApplication::applicationDirPath();
}
Q_COREAPP_STARTUP_FUNCTION(findProgram)

} // namespace

QString clientPlace() {
    return chosenClientFolder.isEmpty()
               ? QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) +
                     u"/tarsk/tarskZ9/Client"_s
               : chosenClientFolder;
}

QString clientFolder() {
    const QString folder = clientPlace();
    if (!isFolder(folder)) {
        const elevation::PersonsRights rights;
        makePrivateFolder(folder);
    }
    return folder;
}

QString programFolder() {
    return chosenProgramFolder.isEmpty() ? QCoreApplication::applicationDirPath() : chosenProgramFolder;
}

QString recordFolder() {
    const QString folder = programFolder();
    return elevation::mayWrite(folder) ? folder : clientFolder();
}

void setClientFolder(const QString &folder) {
    chosenClientFolder = folder;
}

void setProgramFolder(const QString &folder) {
    chosenProgramFolder = folder;
}

QString toOpen(const QString &path) {
    if (path.contains(QChar(0))) // the system would read only what stands before it
        return {};
    const QString clean = QDir::cleanPath(QString(path).replace(u'\\', u'/'));
    if (clean.isEmpty() || QFileInfo::exists(clean))
        return clean;
    const qsizetype slash = clean.lastIndexOf(u'/');
    if (slash < 0)
        return existingName(u"."_s, clean);
    const QString folder = slash == 0 ? u"/"_s : toOpen(clean.left(slash));
    return QDir(folder).filePath(existingName(folder, clean.mid(slash + 1)));
}

bool isSafeName(const QString &name) {
    if (name.trimmed().isEmpty() || name == u"."_s || name.contains(u".."_s))
        return false;
    return std::none_of(name.begin(), name.end(), [](QChar c) {
        return c == u'/' || c == u'\\' || c == u':' || c.category() == QChar::Other_Control;
    });
}

bool makePrivateFolder(const QString &path) {
    if (isFolder(path))
        return true;
    const QString parent = QFileInfo(path).path();
    if (!isFolder(parent) && !makePrivateFolder(parent))
        return false;
    return QDir().mkdir(path, ownerOnly) || isFolder(path);
}

bool write(const QString &path, const QByteArray &content) {
    QSaveFile file(toOpen(path));
    // Without flush() it would not notice that the disk is full, and an empty file would take the former
    // one's place.
    return file.open(QIODevice::WriteOnly) && file.write(content) == content.size() && file.flush() &&
           file.commit();
}

} // namespace paths
