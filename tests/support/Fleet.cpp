/*
 * Runs several terminals against one station and then compares three accounts of their changes:
 * what each terminal counts as taken, what the database stores and what the station queued for
 * COPY. The constructor registers the devices, start() creates one program for each name in the
 * same order, and waitUntilAllIsSent() runs the event loop for them. faults() pairs names and
 * programs by index, so it needs start() first.
 */
#include "tests/support/Fleet.h"

#include <QCoreApplication>
#include <QTimer>

using namespace Qt::StringLiterals;

// COPY never connects: everything that the station passes on to it stays in its queue, in order.
Fleet::Fleet(const ScratchDatabase &database, int terminals) : m_database(database) {
    m_database.run(u"INSERT INTO z9devi (Id,KI) VALUES ('COPY',1)"_s);
    for (int number = 0; number < terminals; ++number) {
        m_names << u"T%1"_s.arg(number, 2, 10, QLatin1Char('0'));
        m_database.run(u"INSERT INTO z9devi (Id) VALUES ('%1')"_s.arg(m_names.last()));
    }
}

void Fleet::start(int stationPort, const TerminalProgram::Work &work) {
    for (const QString &name : m_names)
        m_terminals.push_back(std::make_unique<TerminalProgram>(name, stationPort, work));
}

bool Fleet::waitUntilAllIsSent(int seconds) const {
    QTimer patience;
    patience.setSingleShot(true);
    patience.start(seconds * 1000);
    const auto isDone = [](const auto &terminal) { return terminal->isDone(); };
    // Each pass sleeps until an event comes. The timer is one itself, so the loop also ends when
    // the terminals stay silent.
    while (!std::all_of(m_terminals.begin(), m_terminals.end(), isDone) && patience.isActive())
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    return patience.isActive();
}

QStringList Fleet::faults() const {
    QStringList all;
    for (qsizetype i = 0; i < m_names.size(); ++i)
        all << faultOf(m_names[i], *m_terminals[size_t(i)]);
    all.removeAll(QString());
    return all;
}

QString Fleet::faultOf(const QString &name, const TerminalProgram &terminal) const {
    const auto rows = [this](const QString &question) {
        return m_database.run(question).split(u'\n', Qt::SkipEmptyParts);
    };
    const QStringList stored = rows(u"SELECT Id FROM z9unit WHERE Id LIKE '%1-%' ORDER BY Id"_s.arg(name));
    // "New Unit " has nine characters, so the id begins at the tenth.
    const QStringList passedOn =
        rows(u"SELECT SUBSTR(Content,10) FROM z9sybu WHERE `To`='COPY' AND Content LIKE "
             "'New Unit %1-%' ORDER BY Id"_s.arg(name));
    // Ids must rise strictly: an equal neighbour came twice, a smaller one was overtaken. Zeros in
    // front make the order of the texts that of the numbers.
    const auto wrong = std::adjacent_find(passedOn.begin(), passedOn.end(), std::greater_equal<>());
    if (wrong != passedOn.end())
        return *wrong + u" came too late or twice"_s;
    for (const int number : terminal.taken()) {
        // Number 42 of T03 becomes "T03-000042".
        const QString id = name + u'-' + QString::number(number).rightJustified(6, u'0');
        if (!std::binary_search(stored.begin(), stored.end(), id))
            return u"The database lacks "_s + id;
    }
    if (passedOn != stored)
        return u"The station passed %1 of %2 changes of %3 on"_s.arg(passedOn.size())
            .arg(stored.size())
            .arg(name);
    return {};
}
