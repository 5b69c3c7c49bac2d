#include "app/typedIds.h"

#include "core/common/Pieces.h"
#include "core/common/capitals.h"
#include "core/db/EDB.h"
#include "core/lang/VarnekLan.h"
#include "data/people/Pers.h"

using namespace Qt::StringLiterals;

namespace {

QStringList trimmedIds(const QString &text) {
    QStringList ids = text.isEmpty() ? QStringList() : text.split(u',');
    for (QString &id : ids)
        id = id.trimmed();
    return ids;
}

bool tellUnknown(ui::TextBox *entry, const QString &table, const QString &message) {
    const QStringList ids = trimmedIds(entry->text());
    for (const QString &id : ids) {
        if (!edb().ExistsRecordById(table, id)) {
            VarnekLan::ShowMessage(message, id);
            return true;
        }
    }
    entry->setText(ids.join(u','));
    return false;
}

} // namespace

bool modMain::ValidateMachineList(ui::TextBox *ids) {
    return tellUnknown(ids, u"Mach"_s, u"NOTMACHINE"_s);
}

bool modMain::ValidateLineList(ui::TextBox *ids) {
    return tellUnknown(ids, u"Line"_s, u"NOTAREA"_s);
}

bool modMain::ValidateOperatorList(const QString &ids, QString &known) {
    if (ids.isEmpty())
        return false;
    QStringList persons = trimmedIds(ids);
    const QStringList all = Pers().LoadId();
    for (QString &person : persons) {
        const auto stored = std::ranges::find_if(
            all, [&](const QString &id) { return id.compare(person, Qt::CaseInsensitive) == 0; });
        if (stored == all.end()) {
            VarnekLan::ShowMessage(u"OperatorNotFound"_s, inCapitals(person));
            return false;
        }
        person = *stored;
    }
    Pieces::StrPiecesOrderAndUnique(persons);
    known = persons.join(u',');
    return true;
}
