#include "core/system/sides.h"

#include <algorithm>
#include <mutex>

namespace sides {
namespace {

thread_local bool onReaderSide = false;
thread_local std::vector<std::function<void()>> told;

struct Registry {
    std::mutex lock;
    std::vector<const AnyCopied *> all;
};
Registry &registry() {
    static Registry registry;
    return registry;
}

} // namespace

bool isReader() {
    return onReaderSide;
}

void becomeReader() {
    onReaderSide = true;
}

AnyCopied::AnyCopied() {
    const std::scoped_lock lock(registry().lock);
    registry().all.push_back(this);
}

AnyCopied::~AnyCopied() {
    const std::scoped_lock lock(registry().lock);
    std::erase(registry().all, this);
}

Copy copies() {
    std::vector<Copy> copies;
    const std::scoped_lock lock(registry().lock);
    for (const AnyCopied *one : registry().all)
        copies.push_back(one->copy());
    return [copies = std::move(copies)] {
        for (const Copy &copy : copies)
            copy();
    };
}

void tellWindows(std::function<void()> action) {
    if (isReader())
        told.push_back(std::move(action));
    else
        action();
}

std::vector<std::function<void()>> takeTold() {
    return std::exchange(told, {});
}

} // namespace sides
