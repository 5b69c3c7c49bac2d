/*
 * Keeps a small text file whose time of change is the heartbeat and whose first line may carry one
 * command for the running program. The program calls poll() again and again, which reads a command
 * and then overwrites it with a neutral mark and the colours of the alerts. Others use order(),
 * age() and alertColours(); the file alone connects the two sides.
 */
#include "core/system/AliveMarker.h"

#include "platform/elevation.h"
#include "platform/paths.h"

#include <QDateTime>
#include <QFile>
#include <QFileInfo>

#include <sys/stat.h>
#include <utility>

using namespace Qt::StringLiterals;

static constexpr int kindsOfAlerts = 6;

// A digit that the enumeration does not name, such as 7, is passed on as a Command too; a lone 0
// equals NoCommand.
static AliveMarker::Command commandIn(QByteArray line) {
    while (line.endsWith('\n') || line.endsWith('\r'))
        line.chop(1);
    return line.size() == 1 && line[0] >= '0' && line[0] <= '9' ? AliveMarker::Command(line[0] - '0')
                                                                : AliveMarker::NoCommand;
}

QString terminalLock() {
    return paths::clientFolder() + u"/tarskZ9.lock"_s;
}

QString AliveMarker::path() const {
    return (m_folder.isEmpty() ? paths::clientFolder() : m_folder) + u"/Z9Restart.txt"_s;
}

// The readers expect this very form: a command is one digit alone, and a blank on both sides of it is none.
bool AliveMarker::renew(const QList<int> &alertColours) const {
    QByteArrayList colours;
    // Missing colours become 0 and surplus ones are dropped: {255} gives "255;0;0;0;0;0".
    for (int kind = 0; kind < kindsOfAlerts; ++kind)
        colours << QByteArray::number(alertColours.value(kind));
    return replace(" 0 \r\n" + colours.join(';') + "\r\n");
}

// In place and in one go: readers never find half a file, and nobody waits for the disk every few seconds.
bool AliveMarker::replace(const QByteArray &text) const {
    const elevation::PersonsRights rights;
    QFile marker(path());
    // The new text overwrites the old from the start, and resize cuts off what a longer one left
    // behind it.
    return marker.open(QIODevice::ReadWrite | QIODevice::Unbuffered) && marker.write(text) == text.size() &&
           marker.resize(text.size());
}

AliveMarker::Command AliveMarker::poll(bool isDue, const QList<int> &alertColours) {
    const bool hasAlerts = !alertColours.isEmpty();
    // True for the one poll after the alerts have ended, which then writes zeros over the old
    // colours even if nothing is due.
    const bool clearAlerts = std::exchange(m_hadAlerts, hasAlerts);
    QFile marker(path());
    if (!marker.exists()) {
        renew(alertColours);
        return NoCommand;
    }
    if (!marker.open(QIODevice::ReadOnly))
        return NoCommand;
    const Command command = commandIn(marker.readLine());
    marker.close();
    if (command == NoCommand && !isDue && !hasAlerts && !clearAlerts)
        return NoCommand;
    return renew(alertColours) ? command : NoCommand;
}

bool AliveMarker::order(Command command) const {
    return replace(command == NoCommand ? QByteArray() : QByteArray::number(int(command)) + "\r\n");
}

void AliveMarker::refresh() const {
    const elevation::PersonsRights rights;
    QFile marker(path());
    if (!marker.open(QIODevice::ReadWrite | QIODevice::ExistingOnly))
        return;
    // An order stays and only gets the new time; anything else, colours included, is emptied.
    if (commandIn(marker.readLine()) == NoCommand)
        marker.resize(0);
    ::futimens(marker.handle(), nullptr);
}

std::optional<qint64> AliveMarker::age() const {
    const QFileInfo marker(path());
    return marker.exists() ? std::optional(marker.lastModified().secsTo(QDateTime::currentDateTime()))
                           : std::nullopt;
}

QList<int> AliveMarker::alertColours() const {
    QFile marker(path());
    const QByteArrayList lines =
        marker.open(QIODevice::ReadOnly) ? marker.readAll().split('\n') : QByteArrayList();
    const QByteArrayList colours = lines.value(1).trimmed().split(';');
    QList<int> numbers(kindsOfAlerts, 0);
    // A mark that holds an order or was emptied has no six fields here, so all stay 0.
    if (colours.size() == kindsOfAlerts)
        std::transform(colours.begin(), colours.end(), numbers.begin(),
                       [](const QByteArray &colour) { return colour.trimmed().toInt(); });
    return numbers;
}
