// An ERP system that keeps accounts of what it is told, refuses at times and is away at others.
#pragma once
#include "platform/clock.h"
#include "tests/support/HttpServer.h"

#include <QHash>
#include <QStringList>
#include <QUrlQuery>

#include <atomic>
#include <mutex>

// The server hands each request to answer(), which changes the accounts under the mutex, while a
// test sets the mood and reads held() from its own thread. Each report is kept twice under its id:
// as a short entry to compare, and as the told query by which a repeat is recognised.
class ErpAccounts {
public:
    enum Mood { Fine, Refuses, Away };
    std::atomic<Mood> mood = Fine;
    std::atomic<bool> knowsRepeats = false; // and gives them the same id
    std::atomic<int> secondsToWait = 0;     // in vain, while it is away
    // Refused and unanswered requests count too, since the server records them before it asks
    // answer().
    qsizetype asked() const { return m_server.requests().size(); }
    QByteArray lastRequest() const { return m_server.requests().last(); }

    QString address() const { return m_server.address(); }
    // Of a record; empty when there is nothing in three decimals.
    static QString entry(const QString &record, const QString &order, const QString &product,
                         const QString &quantity) {
        // A decimal comma counts as a point: "1,2346" becomes 1.235, while "0,0004" and text that
        // is no number become 0 and so an empty entry.
        const double rounded = std::round(QString(quantity).replace(u',', u'.').toDouble() * 1000) / 1000;
        return rounded == 0 ? QString()
                            : QStringList{record, order, product, QString::number(rounded)}.join(u' ');
    }
    QStringList held() const {
        const std::scoped_lock lock(m_mutex);
        QStringList all = m_reports.values();
        all.removeAll(QString());
        all.sort();
        return all;
    }

private:
    QByteArray answer(const QByteArray &request) {
        if (mood == Away) {
            clockwork::step(secondsToWait * 1000);
            return {};
        }
        const QUrlQuery query(QUrl(QString::fromLatin1(request.split(' ').value(1))));
        const auto value = [&](const char *name) {
            return query.queryItemValue(QLatin1StringView(name), QUrl::FullyDecoded);
        };
        const auto reply = [](const QString &text) { return HttpServer::answer(200, "OK", text.toUtf8()); };
        if (mood == Refuses)
            return reply(QStringLiteral("[1]the month is closed"));
        const std::scoped_lock lock(m_mutex);
        if (value("op") == QLatin1StringView("CancelProductionPerformance")) {
            // remove() stands first so that it also happens when knowsRepeats is set, which lets
            // the cancelling of an unknown report succeed.
            const bool isTaken = m_reports.remove(value("sync")) || knowsRepeats;
            // Otherwise the same report sent anew would count as a repeat of the cancelled one.
            m_told.remove(value("sync"));
            return reply(isTaken ? QStringLiteral("[0]") : QStringLiteral("[1]unknown report"));
        }
        if (value("op") != QLatin1StringView("SyncProductionPerformance"))
            return reply(QStringLiteral("[0]"));
        QUrlQuery told = query;
        // These fields don't make a report another one: two that differ only in "seq" are repeats.
        for (const char *sender : {"seq", "sync", "pers", "devi"})
            told.removeQueryItem(QLatin1StringView(sender));
        const QString known = knowsRepeats ? m_told.key(told.toString()) : QString();
        const QString id = known.isEmpty() ? u'R' + QString::number(++m_last) : known;
        m_told.insert(id, told.toString());
        QString record; // a material, a production or a state
        // The last name with a value wins: with "pr" and "io" both given, the record is that of
        // "io".
        for (const char *name : {"tu", "pr", "io"})
            record = value(name).isEmpty() ? record : value(name);
        // A repeat overwrites its own entry, so its quantity isn't held twice.
        m_reports.insert(id, entry(record, value("order"), value("product"), value("qt")));
        return reply(QStringLiteral("[0]") + id);
    }
    mutable std::mutex m_mutex;
    QHash<QString, QString> m_reports;
    QHash<QString, QString> m_told; // the same as they came
    int m_last = 0;
    // Declared last, so that the maps and the mutex exist before the first request and outlive the
    // server.
    HttpServer m_server{[this](const QByteArray &request) { return answer(request); }};
};
