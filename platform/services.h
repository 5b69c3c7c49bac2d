// Programs that the system keeps running without anybody logged in, and programs that it starts every minute.
// All answers are the codes of the system that the services were made for: 0 is done, 1060 no such service.
#pragma once
#include <QMap>
#include <QStringList>
#include <memory>

namespace services {

enum class State { Unknown, Stopped, Starting, Stopping, Running, Continuing, Pausing, Paused };
enum class StartType { Automatic = 2, OnDemand = 3 };

enum Code {
    Done = 0,
    NoProgram = 2,
    AccessDenied = 5,
    InvalidName = 123,
    NoAnswer = 1053,
    AlreadyRunning = 1056,
    Disabled = 1058,
    NoService = 1060,
    NotRunning = 1062,
    LogonFailed = 1069,
    AlreadyInstalled = 1073,
};

struct Service {
    QString name;
    QString displayName;
    QString program; // with its folder
    QStringList arguments;
    QString account; // "LocalSystem", or a domain ("." for this computer), "\" and a user
    StartType startType = StartType::Automatic;
};

// Nothing here waits until a service has reached a state: who needs it looks again.
class Manager {
public:
    virtual ~Manager() = default;
    virtual int read(const QString &name, Service &service) = 0;
    virtual State state(const QString &name) = 0; // Unknown: no such service, or the system doesn't tell
    virtual int install(const Service &service, const QString &password) = 0;
    virtual int uninstall(const QString &name) = 0; // a running one is asked to stop
    virtual int start(const QString &name) = 0;
    virtual int stop(const QString &name) = 0;
    virtual int setStartType(const QString &name, StartType startType) = 0;

    // Started every minute by the system, as the own user. A new one replaces one of its name; a missing one
    // is no error when it is removed.
    virtual int schedule(const QString &task, const QString &program, const QStringList &arguments) = 0;
    virtual int unschedule(const QString &task) = 0;
};

// Of this computer: systemd, or where there is none files of the same content and processes of our own.
Manager &manager();
// Tests, and programs that must leave the computer alone, plug in another one; empty: the computer's again.
void use(std::shared_ptr<Manager> manager);

// Services that are only noted down. Whoever plugs it in may set what it holds.
class Memory : public Manager {
public:
    struct Task {
        QString program;
        QStringList arguments;
    };
    QMap<QString, Service> installed;
    QMap<QString, State> states; // of the installed ones
    QMap<QString, Task> tasks;
    int refusal = Done; // what every command answers meanwhile, without doing anything

    int read(const QString &name, Service &service) override;
    State state(const QString &name) override;
    int install(const Service &service, const QString &password) override;
    int uninstall(const QString &name) override;
    int start(const QString &name) override;
    int stop(const QString &name) override;
    int setStartType(const QString &name, StartType startType) override;
    int schedule(const QString &task, const QString &program, const QStringList &arguments) override;
    int unschedule(const QString &task) override;

private:
    int refusalFor(const QString &name) const;
};
std::shared_ptr<Memory> inMemory();

} // namespace services
