// Parts of the program that need large libraries of their own: a browser, video. Each is a file beside the
// program, loaded when a window first needs it: with them, every start would take several times as long.
//
// A part is a class behind an interface that both sides know. It knows nothing else of the program:
//     PART_MAKER(PageView) { return new WebPage; }
#pragma once
#include <QString>
#include <memory>

namespace parts {

// nullptr and the reason when the file or one of its libraries is missing.
void *load(const char *part, QString &error);

template <typename Interface>
std::unique_ptr<Interface> make(QString &error) {
    const auto maker = reinterpret_cast<Interface *(*)()>(load(Interface::part, error));
    return std::unique_ptr<Interface>(maker ? maker() : nullptr);
}

} // namespace parts

#define PART_MAKER(Interface) extern "C" __attribute__((visibility("default"))) Interface *makePart()
