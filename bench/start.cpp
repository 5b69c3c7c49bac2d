// From the start of the program to the log-in window, against a bare Qt program of the same libraries that
// opens one window and one database connection (bare/start.cpp). Both run as programs of their own.
#include "app/programLife.h"
#include "bench/measure.h"
#include "core/db/EDB.h"
#include "core/system/DatabaseSettings.h"
#include "platform/paths.h"
#include "platform/ui/Form.h"
#include "tests/support/ScratchDatabase.h"

#include <QApplication>
#include <QProcess>

using namespace Qt::StringLiterals;

namespace {

constexpr double goal = 1.8; // 30 ms are for the splash, which window managers frame after it is seen

// All files beside the program but the restarter, which would stay when it ends.
QString copyProgram(const QString &folder) {
    const QDir built(QCoreApplication::applicationDirPath());
    for (const QFileInfo &file : built.entryInfoList(QDir::AllEntries | QDir::NoDotAndDotDot)) {
        if (file.fileName() != u"Z9Restart"_s)
            QFile::link(file.filePath(), folder + u'/' + file.fileName());
    }
    const QString program = folder + u"/program"_s; // a link would lead back
    QFile::copy(QCoreApplication::applicationFilePath(), program);
    return program;
}

int runProgram(int argc, char **argv) {
    QApplication application(argc, argv);
    ui::startUp();
    readDatabaseSettings(paths::clientFolder() + u"/database.ini"_s, program().account);
    modMain::connectParts();
    const bool hasStarted = modMain::Main({});
    QApplication::processEvents();
    std::_Exit(hasStarted && !program().company.CurrentCompanyId.isEmpty() ? 0 : 1);
}

void run(const QString &program, const QStringList &arguments = {}) {
    if (QProcess::execute(program, arguments) != 0) {
        std::puts("The program did not start.");
        std::exit(1);
    }
}

} // namespace

int main(int argc, char **argv) {
    if (argc > 1)
        return runProgram(argc, argv);

    QCoreApplication application(argc, argv);
    const QTemporaryDir folder;
    qputenv("XDG_DATA_HOME", folder.path().toUtf8());
    ScratchDatabase database;
    database.fillWithExamplePlant(1);
    database.run(u"UPDATE `%1`.comp SET SrvIP='127.0.0.1',SrvPort=1"_s.arg(database.directorySchema()));
    const TestServer &server = TestServer::shared();
    paths::write(
        paths::clientFolder() + u"/database.ini"_s,
        u"port=%1\nuser=%2\npassword=%3\ndirectorySchema=%4\ncompany=Test plant\n"_s
            .arg(QString::number(server.port()), server.user(), server.password(), database.directorySchema())
            .toUtf8());
    const QTemporaryDir programs;
    const QString copy = copyProgram(programs.path());
    const QString bare = QCoreApplication::applicationDirPath() + u"/bare_start"_s;
    return bench::compare(
               "start to the log-in window", goal, 25, [&] { run(copy, {u"program"_s}); }, [&] { run(bare); })
               ? 0
               : 1;
}
