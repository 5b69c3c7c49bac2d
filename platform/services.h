// Programs that the system keeps running without anybody logged in, and programs that it starts every minute.
// All answers are the codes of the system that the services were made for: 0 is done, 1060 no such service.
#pragma once
#include <QStringList>
#include <memory>

namespace services {

enum class State { Unknown, Stopped, Starting, Stopping, Running, Continuing, Pausing, Paused };
enum class StartType { Automatic = 2, OnDemand = 3 };

struct Service {
    QString name;
    QString displayName;
    QString program; // with its folder
    QStringList arguments;
    QString account;
    StartType startType = StartType::Automatic;
};

// Nothing here waits until a service has reached a state: who needs it looks again.
class Manager {
public:
    virtual ~Manager() = default;
    virtual int read(const QString &name, Service &service) = 0;
    virtual State state(const QString &name) = 0;
    virtual int install(const Service &service, const QString &password) = 0;
    virtual int uninstall(const QString &name) = 0; // a running one goes when it has stopped
    virtual int start(const QString &name) = 0;
    virtual int stop(const QString &name) = 0;
    virtual int setStartType(const QString &name, StartType startType) = 0;

    // Started every minute by the system, as the own user. A new one replaces one of its name; a missing one
    // is no error when it is removed.
    virtual int schedule(const QString &task, const QString &program, const QStringList &arguments) = 0;
    virtual int unschedule(const QString &task) = 0;
    virtual QStringList scheduled() = 0;
};

// Of this computer: systemd, or where there is none files of the same content and processes of our own.
Manager &manager();
// Tests, and programs that must leave the computer alone, plug in another one; empty: the computer's again.
void use(std::shared_ptr<Manager> manager);
std::shared_ptr<Manager> inMemory();

} // namespace services
