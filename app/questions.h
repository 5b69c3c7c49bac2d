// Questions of one line that the user answers with the keypad. The key gives the description, and the caption
// unless there is another key for it. Nothing comes back when the user leaves.
#pragma once
#include <QStringList>
#include <optional>

namespace questions {

std::optional<QString> askText(const QString &key, const QString &proposal, int longest,
                               const QString &extraText = {});
std::optional<QString> askNumber(const QString &key, const QString &proposal, int longest,
                                 const QString &titleKey = {});
std::optional<QString> askPassword(const QString &key);
std::optional<QString> choose(const QString &key, const QStringList &choices, const QString &titleKey = {});

} // namespace questions
