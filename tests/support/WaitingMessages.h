// What a program has sent and the central station has not fetched yet. For tests that link comm.
#pragma once
#include "comm/VarnekBuff.h"
#include "comm/VarnekCom.h"

// The texts of all messages to some destinations alone, without notes that procedures run.
inline QStringList messagesTo(QLatin1StringView destinations) {
    QStringList messages;
    for (const QString &packet : VarnekBuff::CollectOutgoing()) {
        const auto part = VarnekCom::ReadPacketMessages(packet, 1000, 1'000'000);
        if (!part || part->destinations != destinations)
            continue;
        const QStringList fields = part->messages.split(u'~');
        for (int message = 0; message < part->count; ++message) {
            if (!fields[3 * message + 1].startsWith(QLatin1StringView("[T2]")))
                messages << fields[3 * message + 1];
        }
    }
    return messages;
}

inline QStringList messagesToCentral() {
    return messagesTo(QLatin1StringView("CENTRAL"));
}
inline QStringList messagesToEverybody() {
    return messagesTo(QLatin1StringView("1"));
}
