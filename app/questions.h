// Questions of one line that the user answers with the keypad. The key gives the description, and the caption
// unless there is another key for it. Nothing comes back when the user leaves.
#pragma once
#include <QDateTime>
#include <QStringList>
#include <functional>
#include <optional>

namespace questions {

std::optional<QString> askText(const QString &key, const QString &proposal, int longest,
                               const QString &extraText = {});
std::optional<QString> askNumber(const QString &key, const QString &proposal, int longest,
                                 const QString &titleKey = {});
std::optional<QDateTime> askDateTime(const QString &key, const QDateTime &proposal,
                                     const QString &titleKey = {});
// What a person says about a state that needs it. False: the person left.
bool askComment(QString &comment);
std::optional<QString> askPassword(const QString &key);
// Asks for a password that somebody must know to go on. Whoever guesses is told, and waits ever longer, as at
// the log-in. isRight answers nothing when that can't be told now.
enum class Proof { Given, Wrong, None };
Proof provePassword(const QString &key, const std::function<std::optional<bool>(const QString &)> &isRight);
std::optional<QString> choose(const QString &key, const QStringList &choices, const QString &titleKey = {});

} // namespace questions
