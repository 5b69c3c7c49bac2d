/*
 * Keeps a test_terminal process running and starts it again whenever it ends, until the
 * destructor. The child reports on standard output, and readReports() turns its lines into the
 * lists and the flag that isDone() uses. Restarts and reports hang on signals of m_process, so the
 * test has to let an event loop run.
 */
#include "tests/support/TerminalProgram.h"

#include "core/common/VarnekUtiCommon.h"
#include "tests/support/OtherProgram.h"

#include <QCoreApplication>

using namespace Qt::StringLiterals;

TerminalProgram::TerminalProgram(QString name, int stationPort, Work work)
    : m_name(std::move(name)), m_port(stationPort), m_work(work) {
    shareCompany(m_process, m_folder.path());
    QObject::connect(&m_process, &QProcess::readyRead, &m_process, [this] { readReports(); });
    QObject::connect(&m_process, &QProcess::finished, &m_process, [this] { start(); });
    start();
}

TerminalProgram::~TerminalProgram() {
    // Otherwise the finished signal would start the program once more.
    m_process.disconnect();
    m_process.kill();
    m_process.waitForFinished();
}

void TerminalProgram::start() {
    // Reads what the ended process left behind, because last() decides where the next one goes on.
    // With 4 as the last number taken, 5 is uncertain and the new start begins at 6. If that one
    // ends without a report, the next begins at 7.
    readReports();
    if (m_starts > 0)
        m_first = std::max(last() + 2, m_first + 1);
    // Set back each time: nothing may depend on a clock that is right.
    const QDateTime now(QDate(2024, 1, 1).addDays(-++m_starts), QTime(0, 0), Qt::UTC);
    QStringList arguments{u"--name="_s + m_name,
                          u"--station=%1"_s.arg(m_port),
                          u"--first=%1"_s.arg(m_first),
                          u"--changes=%1"_s.arg(std::max(0, m_work.changes - m_first)),
                          u"--every=%1"_s.arg(m_work.everyMs),
                          u"--speed=%1"_s.arg(m_work.speed),
                          u"--setback=%1"_s.arg(m_work.setbackSeconds),
                          u"--now="_s + VarnekUtiCommon::DateToStamp(now)};
    if (m_work.onCopies)
        arguments << u"--copies"_s;
    m_process.start(QCoreApplication::applicationDirPath() + u"/test_terminal"_s, arguments);
}

void TerminalProgram::readReports() {
    // An incomplete line stays in the buffer until its end arrives.
    while (m_process.canReadLine()) {
        const QString line = QString::fromUtf8(m_process.readLine()).trimmed();
        if (line.startsWith("taken"_L1))
            m_taken.append(line.section(u' ', 1).toInt());
        if (line.startsWith("received"_L1))
            m_received << line.section(u' ', 1);
        m_isSent = line == "sent"_L1;
    }
}
