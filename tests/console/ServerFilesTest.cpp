// Files of an installation that the console reads and changes.
#include "console/server/serverFiles.h"
#include "console/server/versions.h"
#include "platform/paths.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using console::PhpSettings;

namespace {

// Checks the reading and writing of php.ini and the search for newer versions, both against real
// files in temporary folders. The first test writes a whole file, reads the settings from it,
// writes others and compares the result byte by byte; contentOf gives the raw bytes for that, or
// an empty array when the file can't be opened. The second test lets one folder of versions grow
// step by step, so each search depends on the folders made before it.
QByteArray contentOf(const QString &path) {
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

} // namespace

TEST(ServerFiles, PhpSettingsAreThoseThatPhpReads) {
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"php.INI"_s);
    struct Case {
        const char *before;
        const char *zone; // as read
        const char *after;
    };
    // The zone goes to the active line if there is one, else to a commented-out one, else to a
    // comment that mentions it, else to a new first line. "before" as the zone read means that the
    // file named none and the caller's value stayed. Line ends and the byte \xE9 have to survive.
    const Case cases[] = {
        {"; date.timezone = UTC\r\nsession.gc_maxlifetime = 900\r\ndate.timezone = \"Asia/Tokyo\"\r\n",
         "Asia/Tokyo",
         "; date.timezone = UTC\r\nsession.gc_maxlifetime = 60\r\ndate.timezone = \"Europe/Madridx=1\"\r\n"},
        {"; see date.timezone\n;date.timezone =\nsession.gc_maxlifetime = 900\n; caf\xE9", "",
         "; see date.timezone\ndate.timezone = \"Europe/Madridx=1\"\nsession.gc_maxlifetime = 60\n; caf\xE9"},
        {"; see date.timezone\nsession.gc_maxlifetime = 900", "before",
         "date.timezone = \"Europe/Madridx=1\"\nsession.gc_maxlifetime = 60"},
        {"[PHP]\r\nsession.gc_maxlifetime = 900", "before",
         "date.timezone = \"Europe/Madridx=1\"\r\n[PHP]\r\nsession.gc_maxlifetime = 60"}};
    for (const Case &one : cases) {
        ASSERT_TRUE(paths::write(path, one.before));
        PhpSettings settings{u"before"_s, 1};
        EXPECT_TRUE(modCentralWin::ReadPhpIni(path, settings).isDone) << one.before;
        EXPECT_EQ(settings.timeZone, QString::fromLatin1(one.zone)) << one.before;
        EXPECT_EQ(settings.sessionLifetime, 900);
        // The quote and the line break would end the string and make x=1 a setting of its own;
        // they are dropped, which leaves Europe/Madridx=1.
        EXPECT_TRUE(modCentralWin::WritePhpIni(path, {u"Europe/Madrid\"\r\nx=1"_s, 60}).isDone);
        EXPECT_EQ(contentOf(path), one.after);
    }
    PhpSettings settings;
    ASSERT_TRUE(paths::write(path, "date.timezone=\nsession.gc_maxlifetime=soon"));
    EXPECT_EQ(modCentralWin::ReadPhpIni(path, settings).message,
              u"* Could not read (13-Type mismatch) from php.ini at "_s + path);
    QFile::remove(path);
    EXPECT_EQ(modCentralWin::WritePhpIni(path, settings).message,
              u"* Could not write ('File not found') to php.ini at "_s + path);
}

TEST(ServerFiles, NewVersionsAreFoldersNamedByThem) {
    const QTemporaryDir folder;
    const QString place = folder.filePath(u"new/versions"_s);
    QStringList newer;
    EXPECT_FALSE(modCentralWin::SearchAllNewerVersions(place, u"202407"_s, newer));
    EXPECT_TRUE(QFile::exists(place)) << "it is made for the versions to come";
    for (const char *name : {"v", "vabc", "V202501", "v202501_old", "readme"})
        QDir(place).mkdir(QString::fromLatin1(name));
    EXPECT_FALSE(modCentralWin::SearchAllNewerVersions(place, u"202407"_s, newer));
    // An older version turns the answer to true but isn't listed: the result tells that there are
    // versions at all, the list which of them to offer.
    QDir(place).mkdir(u"v202406"_s);
    EXPECT_TRUE(modCentralWin::SearchAllNewerVersions(place, u"202407"_s, newer));
    EXPECT_EQ(newer, QStringList());
    for (const char *name : {"v202407", "v202501b"})
        QDir(place).mkdir(QString::fromLatin1(name));
    EXPECT_TRUE(modCentralWin::SearchAllNewerVersions(place, u"202407"_s, newer));
    // The version asked about is in the list itself here; below, 201851 is not, and 201852 comes
    // first.
    EXPECT_EQ(newer, (QStringList{u"202407"_s, u"202501b"_s}));
    newer.clear();
    for (const char *name : {"v201851", "v201852"})
        QDir(place).mkdir(QString::fromLatin1(name));
    EXPECT_TRUE(modCentralWin::SearchAllNewerVersions(place, u"201851"_s, newer));
    EXPECT_EQ(newer.first(), u"201852"_s);
}
