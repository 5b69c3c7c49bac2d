// The names of a JSON object, with an index once there are many.
#pragma once
#include "comm/JsonBag.h"
#include <QHash>

struct JsonBag::Names {
    QStringList list;
    QHash<QString, qsizetype> index; // empty while a scan is faster

    qsizetype find(const QString &name) const {
        return list.size() > ScanLimit ? index.value(name, -1) : list.indexOf(name);
    }
    void append(const QString &name) {
        list.append(name);
        if (list.size() == ScanLimit + 1)
            rebuild();
        else if (list.size() > ScanLimit)
            index.insert(name, list.size() - 1);
    }
    void removeAt(qsizetype position) {
        list.removeAt(position);
        rebuild();
    }
    // Of a repeated name the last position counts.
    void rebuild() {
        index.clear();
        if (list.size() <= ScanLimit)
            return;
        index.reserve(list.size());
        for (qsizetype i = 0; i < list.size(); ++i)
            index.insert(list[i], i);
    }

    static constexpr qsizetype ScanLimit = 8;
};
