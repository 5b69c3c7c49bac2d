#include "platform/services.h"
#include "platform/systemServices.h"

namespace services {

static std::shared_ptr<Manager> plugged;

Manager &manager() {
    static const std::unique_ptr<Manager> own = ofThisComputer();
    return plugged ? *plugged : *own;
}

void use(std::shared_ptr<Manager> manager) {
    plugged = std::move(manager);
}

std::shared_ptr<Memory> inMemory() {
    return std::make_shared<Memory>();
}

int Memory::refusalFor(const QString &name) const {
    if (refusal != Done)
        return refusal;
    return installed.contains(name) ? Done : NoService;
}

int Memory::read(const QString &name, Service &service) {
    const int code = refusalFor(name);
    if (code == Done)
        service = installed.value(name);
    return code;
}

State Memory::state(const QString &name) {
    return refusalFor(name) == Done ? states.value(name, State::Stopped) : State::Unknown;
}

int Memory::install(const Service &service, const QString & /*password*/) {
    const int code = refusalFor(service.name);
    if (code != NoService)
        return code == Done ? int(AlreadyInstalled) : code;
    installed.insert(service.name, service);
    states.insert(service.name, State::Stopped);
    return Done;
}

int Memory::uninstall(const QString &name) {
    const int code = refusalFor(name);
    if (code == Done) {
        installed.remove(name);
        states.remove(name);
    }
    return code;
}

int Memory::start(const QString &name) {
    if (const int code = refusalFor(name); code != Done)
        return code;
    if (state(name) != State::Stopped)
        return AlreadyRunning;
    states.insert(name, State::Running);
    return Done;
}

int Memory::stop(const QString &name) {
    if (const int code = refusalFor(name); code != Done)
        return code;
    if (state(name) == State::Stopped)
        return NotRunning;
    states.insert(name, State::Stopped);
    return Done;
}

int Memory::setStartType(const QString &name, StartType startType) {
    const int code = refusalFor(name);
    if (code == Done)
        installed[name].startType = startType;
    return code;
}

int Memory::schedule(const QString &task, const QString &program, const QStringList &arguments) {
    if (refusal == Done)
        tasks.insert(task, {program, arguments});
    return refusal;
}

int Memory::unschedule(const QString &task) {
    if (refusal == Done)
        tasks.remove(task);
    return refusal;
}

} // namespace services
