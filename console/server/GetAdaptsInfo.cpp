#include "console/server/GetAdaptsInfo.h"

#include "platform/RunTimeError.h"

#include <cerrno>
#include <ifaddrs.h>

using namespace Qt::StringLiterals;

namespace GetAdaptsInfo {
namespace {

Answer ask(Step step) {
    ifaddrs *addresses = nullptr;
    if (getifaddrs(&addresses) != 0)
        return {errno == ENOSYS ? int(NotSupported) : -1, errno};
    freeifaddrs(addresses);
    const QList<identity::Adapter> adapters = identity::adapters();
    if (step == List)
        return {Done, 0, adapters};
    return {adapters.isEmpty() ? ThereIsNone : ThereAreSome};
}

std::function<Answer(Step step)> &plugged() {
    static std::function<Answer(Step step)> system;
    return system;
}

struct Failure {
    Step step;
    int code; // the last one of a step stands for all others
    int number;
    const char *description;
};
constexpr int firstNumber = int(0x8004B700);
constexpr Failure failures[] = {
    {Look, Done, 0x00, "Early Success: internal error"},
    {Look, NotSupported, 0x10, "is not supported by this OS"},
    {Look, BadParameters, 0x20, "Bad Parameters: internal error"},
    {Look, -1, 0x70, "system error "},
    {List, NotSupported, 0x30, "Late Failure: is not supported by this OS"},
    {List, BadParameters, 0x40, "Late Failure, Bad Parameters: internal error"},
    {List, ThereAreSome, 0x50, "Late Failure: buffer overflow"},
    {List, -1, 0x60, "Late Failure: system error "},
};

[[noreturn]] void fail(Step step, const Answer &answer) {
    const auto failure = std::ranges::find_if(failures, [&](const Failure &one) {
        return one.step == step && (one.code == answer.code || one.code == -1);
    });
    const QString description = u"GetAdaptersInfo "_s + QLatin1StringView(failure->description);
    throw RunTimeError(firstNumber + failure->number,
                       failure->code == -1 ? description + QString::number(answer.lastError) : description);
}

} // namespace

void use(std::function<Answer(Step step)> system) {
    plugged() = std::move(system);
}

int ListAdapters(QList<identity::Adapter> &adapters) {
    const auto system = plugged() ? plugged() : ask;
    const Answer first = system(Look);
    if (first.code == ThereIsNone)
        return 0;
    if (first.code != ThereAreSome)
        fail(Look, first);
    const Answer second = system(List);
    if (second.code != Done)
        fail(List, second);
    adapters = second.adapters;
    return int(adapters.size());
}

bool IsLocalAddress(const QString &host) {
    if (host == "127.0.0.1"_L1)
        return true;
    QList<identity::Adapter> adapters;
    ListAdapters(adapters);
    return !host.isEmpty() && std::ranges::any_of(adapters, [&](const identity::Adapter &adapter) {
        return adapter.address == host;
    });
}

} // namespace GetAdaptsInfo
