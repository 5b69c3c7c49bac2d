// Sends new, changed and removed records. The messages name them, as the log of the other side shows it.
#pragma once
#include "comm/VarnekCom.h"
#include "core/db/Record.h"

namespace record {

template <typename T>
QString subject(const char *what, const QString &id) {
    return QLatin1StringView(what) + u' ' + QLatin1StringView(T::table) + u' ' + id;
}

template <typename T>
bool sendNew(const T &source, QString *error = nullptr) {
    return VarnekCom::SendChange(subject<T>("New", source.Id), insertion(source), error);
}

// The assignments of columns come without a condition.
template <typename T>
bool sendUpdate(const QString &id, ChangeRecord assignments, QString *error = nullptr) {
    return VarnekCom::SendChange(subject<T>("Upd", id), assignments.where(QStringLiteral("Id"), id), error);
}

template <typename T>
bool sendRemoval(const QString &id, QString *error = nullptr) {
    return VarnekCom::SendChange(
        subject<T>("Del", id),
        ChangeRecord::remove(QLatin1StringView(T::table)).where(QStringLiteral("Id"), id), error);
}

} // namespace record
