// The network adapters of this computer, for who has to know whether a server is this one. What the system
// can't tell is an error, not "none".
#pragma once
#include "platform/identity.h"

#include <functional>

namespace GetAdaptsInfo {

// Their number; the list is filled anew, unless there are none. Throws.
int ListAdapters(QList<identity::Adapter> &adapters);
// The first address of an adapter, or 127.0.0.1. Names are never looked up. Throws.
bool IsLocalAddress(const QString &host);

// The system is asked twice: whether there are any, then for the list.
enum Step { Look, List };
enum Code { Done = 0, NotSupported = 50, BadParameters = 87, ThereAreSome = 111, ThereIsNone = 232 };
struct Answer {
    int code = Done;
    int lastError = 0;
    QList<identity::Adapter> adapters = {};
};
// Tests plug in another system; empty: the computer's again.
void use(std::function<Answer(Step step)> system);

} // namespace GetAdaptsInfo
