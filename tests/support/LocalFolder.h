// A scratch folder for record files, on a RAM disk, and a program state as before the start, for one test.
#pragma once
#include "core/db/ScreenReader.h"
#include "core/system/ProgramState.h"
#include "platform/paths.h"

#include <QTemporaryDir>

class LocalFolder {
public:
    LocalFolder() {
        ScreenReader::finish(); // of the test before
        resetProgram();
        paths::setClientFolder(m_folder.path());
    }
    ~LocalFolder() {
        ScreenReader::finish();
        paths::setClientFolder({});
        resetProgram();
    }
    LocalFolder(const LocalFolder &) = delete;
    LocalFolder &operator=(const LocalFolder &) = delete;

    QString path() const { return m_folder.path(); }
    // For a folder of that kind that somebody else keeps.
    static QString place() {
        const QString memory = QStringLiteral("/dev/shm");
        return (QFileInfo(memory).isWritable() ? memory : QDir::tempPath()) + QStringLiteral("/tarsk-XXXXXX");
    }

private:
    QTemporaryDir m_folder{place()};
};
