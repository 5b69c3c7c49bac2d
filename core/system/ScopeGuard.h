// Guards for what must be undone on every way out of a block.
#pragma once
#include <utility>

// Sets a flag (BolFilling, BolBusy, ...) for the length of a block and puts the former value back.
template <typename T>
class ScopedValue {
public:
    ScopedValue(T &variable, T value)
        : m_variable(variable), m_former(std::exchange(variable, std::move(value))) {}
    ~ScopedValue() { m_variable = std::move(m_former); }
    ScopedValue(const ScopedValue &) = delete;
    ScopedValue &operator=(const ScopedValue &) = delete;

private:
    T &m_variable;
    T m_former;
};
