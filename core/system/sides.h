// Screens are read for beside the windows, on a thread of its own (core/db/ScreenReader.h). What the program
// keeps in memory exists once for each of the two sides, so that neither disturbs the other.
#pragma once
#include <functional>
#include <vector>

namespace sides {

bool isReader(); // does this run beside the windows?

// Each side has its own: what was read before, and connections.
//     static sides::Own<QList<Entry>> entries;
template <typename T>
class Own {
public:
    T &operator*() {
        if (!isReader())
            return m_windows;
        if (!m_reader)
            m_reader = new T{};
        return *m_reader;
    }
    T *operator->() { return &**this; }

private:
    T m_windows{};
    T *m_reader = nullptr; // never freed: the reader may still wait for a server when the program ends
};

// Puts a copy in place; to be called on the reader's side.
using Copy = std::function<void()>;

class AnyCopied {
public:
    AnyCopied();
    virtual ~AnyCopied();
    AnyCopied(const AnyCopied &) = delete;
    AnyCopied &operator=(const AnyCopied &) = delete;
    virtual Copy copy() const = 0;
};

// The one of the windows counts; the reader gets a copy of it with each question.
template <typename T>
class Copied : public AnyCopied {
public:
    T &operator*() { return isReader() ? m_reader : m_windows; }
    T *operator->() { return &**this; }
    Copy copy() const override {
        return [self = const_cast<Copied *>(this), content = m_windows] { self->m_reader = content; };
    }

private:
    T m_windows{};
    T m_reader{};
};

// Does something on the windows' side: at once, or from the reader's side together with its answer.
void tellWindows(std::function<void()> action);

// For the screen reader alone.
void becomeReader();
Copy copies();
std::vector<std::function<void()>> takeTold();

} // namespace sides
