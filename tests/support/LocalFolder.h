// A scratch folder for record files, and a program state as before the start, for one test.
#pragma once
#include "core/system/ProgramState.h"
#include "platform/paths.h"

#include <QTemporaryDir>

class LocalFolder {
public:
    LocalFolder() {
        resetProgram();
        paths::setClientFolder(m_folder.path());
    }
    ~LocalFolder() {
        paths::setClientFolder({});
        resetProgram();
    }
    LocalFolder(const LocalFolder &) = delete;
    LocalFolder &operator=(const LocalFolder &) = delete;

    QString path() const { return m_folder.path(); }

private:
    QTemporaryDir m_folder;
};
