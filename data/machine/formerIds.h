// Machines that got another id: terminals that work on copies go on recording under the one that they know
// until they hear of it.
#pragma once
#include <QHash>
#include <QString>

namespace formerIds {

// Within the transaction that changes it everywhere. Throws when the server refuses.
void note(const QString &former, const QString &now);
// By former id, without those that another machine has taken. Throws when there is no answer.
QHash<QString, QString> present();

} // namespace formerIds
