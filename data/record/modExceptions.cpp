/*
 * Filters keys by their date rules. AllowedByExceptions loads the rules of all the keys with one
 * query, tests each key with AllowMoment and drops those that fail; CheckActionExceptions does the
 * same for a single key. Rules that include limit a key to their dates, rules that exclude win
 * over them, and a key without rules passes. When the database fails, no key passes.
 */
#include "data/record/modExceptions.h"

#include "core/common/VarnekUtiCommon.h"
#include "core/db/EDB.h"
#include "core/system/RunTimeError.h"
#include "data/order/orderOfPieces.h"

using namespace Qt::StringLiterals;

namespace modExceptions {
namespace {

bool isSame(QStringView a, QStringView b) {
    return a.compare(b, Qt::CaseInsensitive) == 0;
}

// Each of year, month and day is the date's or zero.
bool fitsDate(QStringView pattern, QStringView day) {
    // 00001225 fits each 25 December and 20240000 each day of 2024. A pattern that is too short
    // fits nothing, since its cut part equals neither the date's digits nor the zeros.
    const auto fits = [&](int from, int length) {
        const QStringView part = pattern.mid(from, length);
        return part == day.mid(from, length) || part == QStringView(u"0000").left(length);
    };
    return fits(0, 4) && fits(4, 2) && fits(6, 2);
}

bool fits(const DateRule &rule, const Moment &moment) {
    // What follows the eight digits is the machine: 00000000M1 holds for M1 on any date.
    const QStringView machine = QStringView(rule.DateMach).mid(8);
    return fitsDate(rule.DateMach, moment.day.toString(u"yyyyMMdd"_s)) &&
           (machine.isEmpty() || isSame(machine, moment.machine)) &&
           (moment.timeUsage.isEmpty() || rule.Id_TU.isEmpty() || isSame(rule.Id_TU, moment.timeUsage));
}

bool hasWorkingOrder(const Moment &moment) {
    return moment.ordersActive ||
           !orderOfPieces::workingAt(moment.machine, VarnekUtiCommon::DateToStamp(moment.date)).isEmpty();
}

} // namespace

std::optional<QHash<QString, QList<DateRule>>> LoadRules(const QString &table, const QString &keyColumn,
                                                         const QStringList &keys) {
    EdbRows rows({.table = table, .where = keyColumn + u" IN ("_s + sqlTextList(keys) + u')'});
    if (rows.failed())
        return std::nullopt;
    // When the rules are keyed by time usage, Id_TU is the key itself and the condition stands in
    // Id_TU2.
    const QString condition = keyColumn == u"Id_TU" ? u"Id_TU2"_s : u"Id_TU"_s;
    QHash<QString, QList<DateRule>> rules;
    // Stored under upper-case keys, as AllowedByExceptions looks them up, so that a difference in
    // case doesn't part a key from its rules.
    for (; rows; rows.next())
        rules[rows.text(keyColumn).toUpper()].append({rows.text("DateMach"), rows.integer("Include") == 1,
                                                      rows.text(condition), rows.integer("OrderActive")});
    return rules;
}

bool BuildIncludeFilter(const QList<DateRule> &rules) {
    return std::any_of(rules.begin(), rules.end(), [](const DateRule &rule) { return rule.Include; });
}

bool BuildDateExceptionFilter(const QList<DateRule> &rules, const Moment &moment, bool include) {
    std::optional<bool> orderWorks; // asked once
    const auto applies = [&](const DateRule &rule) {
        if (rule.OrderActive != DateRule::WhileOrderWorks && rule.OrderActive != DateRule::WhileNoOrderWorks)
            return true;
        if (!orderWorks)
            orderWorks = hasWorkingOrder(moment);
        return *orderWorks == (rule.OrderActive == DateRule::WhileOrderWorks);
    };
    // The date is tested before the order condition, so that the history of orders is asked only
    // when a rule that otherwise matches depends on it.
    return std::any_of(rules.begin(), rules.end(), [&](const DateRule &rule) {
        return rule.Include == include && fits(rule, moment) && applies(rule);
    });
}

// An including 20240000 with an excluding 00001225 allows 24 December 2024, but neither the 25th
// nor any day of 2025.
bool AllowMoment(const QList<DateRule> &rules, const Moment &moment) {
    return (!BuildIncludeFilter(rules) || BuildDateExceptionFilter(rules, moment, true)) &&
           !BuildDateExceptionFilter(rules, moment, false);
}

} // namespace modExceptions

QStringList modCommon::AllowedByExceptions(const QString &table, const QString &keyColumn, QStringList keys,
                                           const modExceptions::Moment &moment) {
    using namespace modExceptions;
    if (keys.isEmpty())
        return {};
    const auto rulesOf = LoadRules(table, keyColumn, keys);
    if (!rulesOf)
        return {};
    try {
        keys.removeIf(
            [&](const QString &key) { return !AllowMoment(rulesOf->value(key.toUpper()), moment); });
    } catch (const RunTimeError &) { // whether an order works could not be asked
        // One question that fails empties the whole result, even for keys that had already passed.
        return {};
    }
    return keys;
}

bool modCommon::CheckActionExceptions(const QString &table, const QString &keyColumn, const QString &key,
                                      const modExceptions::Moment &moment) {
    return !AllowedByExceptions(table, keyColumn, {key}, moment).isEmpty();
}
