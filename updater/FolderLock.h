// One update of a program folder at a time, whoever has started it: a second one would write into the first
// one's half downloads. Ends with the process at the latest, and leaves nothing behind.
#pragma once
#include <QString>

namespace updater {

class FolderLock {
public:
    explicit FolderLock(const QString &folder);
    ~FolderLock();
    FolderLock(const FolderLock &) = delete;
    FolderLock &operator=(const FolderLock &) = delete;

    // Doesn't wait. False: another update is at work. Where folders can't be locked, as on some file servers,
    // it goes on without.
    bool tryLock() const;

private:
    int m_folder;
};

} // namespace updater
