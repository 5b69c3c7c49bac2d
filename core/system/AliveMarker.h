// The file by which a program shows that it is alive. Its age is the heartbeat; whoever wants something of
// the program writes a command into it.
#pragma once
#include <QList>
#include <QString>
#include <optional>

// The main program locks this file as long as it works with this client folder: there is one at a time.
QString terminalLock();

class AliveMarker {
public:
    enum Command { NoCommand = 0, ShowWindow = 1, Quit = 2, UpdateInstalls = 3 };

    // Without a folder it lies with the files of the terminal.
    explicit AliveMarker(const QString &folder = {}) : m_folder(folder) {}

    // For the program itself, every few seconds. Renews the mark when that is due, when there are colours of
    // alerts or were the last time, and after a command, which is the answer; one that could not be cleared
    // counts next time.
    Command poll(bool isDue, const QList<int> &alertColours = {});
    // For the others. False when the mark can't be written.
    bool order(Command command) const;
    // An update keeps it young meanwhile, and an order in it until the program has read that. Where there is
    // no mark, none is made.
    void refresh() const;
    // In seconds; none when it is missing.
    std::optional<qint64> age() const;
    // Of the six kinds of alerts, in their order; 0 where there is none.
    QList<int> alertColours() const;

private:
    QString path() const;
    bool renew(const QList<int> &alertColours) const;
    bool replace(const QByteArray &text) const;

    QString m_folder;
    bool m_hadAlerts = false;
};
