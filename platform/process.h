// Other programs: the list of those that run, starting, ending, and opening documents.
#pragma once
#include <QList>
#include <QStringList>
#include <functional>
#include <optional>

class QProcess;

namespace process {

struct Entry {
    qint64 id = 0;
    QString name;   // of the executable file
    QString folder; // in which that stands; empty when the system hides it
};

// All processes by id. Empty when the system does not tell.
QList<Entry> list();
// Letter case does not count, and every name ends with ".exe": "TARSKZ9.EXE" means tarskZ9 alone, "TARSKZ9"
// also tarskZ9_Console.
bool nameBegins(const QString &name, const QString &beginning);
// A program of this installation; 0 when none runs.
qint64 findOther(qint64 excludedId, const QString &nameBeginning);
bool isRunning(qint64 id, const QString &nameBeginning = {});
// As the system counts. With it an id means one process for ever; 0: there is none.
qint64 startTime(qint64 id);

// Starts a program that outlives this one. False: it cannot be started.
bool start(const QString &program, const QStringList &arguments = {}, const QString &folder = {});
// The same without the administrator's rights that this program may have got: what people work with is
// theirs.
bool startForPerson(const QString &program, const QStringList &arguments = {}, const QString &folder = {});
// The same with an administrator's rights, which the system asks for; as the own user when it refuses them,
// or when nobody answers for so many seconds.
bool startElevated(const QString &program, const QStringList &arguments, const QString &folder,
                   int patience = 60);
// Before it is started: that program ends with this one, however this one ends.
void endWithUs(QProcess &other);
// Blocks without a time limit. No value: it could not be started.
std::optional<int> runAndWait(const QString &program, const QStringList &arguments);

bool end(qint64 id);
// Its children first, then itself.
bool endWithChildren(qint64 id);

// Opens an address or a document with the program that the desktop has for it.
bool openDocument(const QString &addressOrFile);
// Tests plug in who opens documents; nothing puts the desktop back.
void setDocumentOpener(std::function<bool(const QString &)> opener);
// The same for programs that start() is to start; empty: the system again. Gives the former one.
using Starter = std::function<bool(const QString &program, const QStringList &arguments)>;
Starter setStarter(Starter starter);

} // namespace process
