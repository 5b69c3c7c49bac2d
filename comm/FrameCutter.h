// Cuts what arrives on the connection into frames. TCP delivers pieces: a block may hold half a frame or
// several.
#pragma once
#include "comm/CommPort.h"

class FrameCutter {
public:
    explicit FrameCutter(const CommPort &port) : m_port(port) {}

    // The whole frames so far. The same frame twice in a row within one block counts once.
    QStringList add(const QString &block);
    // How long to wait for the rest of the last frame before flush() takes it as it is; 0 when there is none.
    int millisecondsToWait() const;
    QStringList flush();
    void clear() { m_rest.clear(); }

private:
    const CommPort &m_port;
    QString m_rest;
};
