// What a terminal that works off-line has in its copies, and what the shared database has.
#pragma once
#include "core/db/EDB.h"

#include <algorithm>

// Rows that only one of them answers with.
inline QStringList copyDifferences(const QString &question) {
    const auto rows = [&] {
        const auto answer = edb().query(question);
        QStringList texts;
        for (int row = 0; answer && row < answer->rowCount(); ++row) {
            QStringList values;
            for (int column = 0; column < answer->columnCount(); ++column)
                values << answer->text(row, column);
            texts << values.join(u'|');
        }
        texts.sort();
        return texts;
    };
    const QStringList copied = rows();
    edb().setBolOnlyOffline(false);
    const QStringList shared = rows();
    edb().setBolOnlyOffline(true);
    QStringList different;
    std::set_symmetric_difference(copied.begin(), copied.end(), shared.begin(), shared.end(),
                                  std::back_inserter(different));
    return different;
}
