#include "console/company/machineLists.h"

#include "core/db/statements.h"
#include "core/db/valuesByKey.h"
#include "core/system/ProgramState.h"
#include "platform/clock.h"

using namespace Qt::StringLiterals;

namespace {

bool isAddress(const QString &recipient) {
    return recipient.contains(u'@') || recipient.contains(u'.');
}

// By their ids in capitals.
QHash<QString, QString> addressesOf(const QStringList &persons) {
    QHash<QString, QString> addresses;
    if (persons.isEmpty())
        return addresses;
    const auto rows =
        database::query(u"SELECT Id,Email01 FROM z9pers WHERE Id IN (%1)"_s.arg(sqlTextList(persons)));
    for (int row = 0; row < rows->rowCount(); ++row)
        addresses.insert(rows->text(row, 0).toUpper(), rows->text(row, 1));
    return addresses;
}

} // namespace

void modCentralWin::BuildMachinesQuery(const QString &person, QStringList &machines, bool onlyProductive) {
    QStringList conditions;
    if (onlyProductive)
        conditions << u"ProcessType & 1=0"_s;
    if (!person.isEmpty())
        conditions << u"Id IN (SELECT Id_Mach FROM z9pema WHERE Id_Pers=%1)"_s.arg(sqlText(person));
    const QString where = conditions.isEmpty() ? QString() : u" WHERE "_s + conditions.join(u" AND "_s);
    machines = database::query(u"SELECT Id FROM z9mach%1 ORDER BY `Order`"_s.arg(where))->texts(0);
}

bool modCentralWin::PersProcFromCacheOrCache(const QString &person, const QString &process) {
    constexpr int longest = 299; // seconds
    static struct {
        QStringList of;
        QStringList machines;
        qint64 read = 0; // tick count
    } known;
    const CompanyState &company = program().company;
    const QStringList of{person, company.CurrentCompanyId, company.CurrentDBIP,
                         QString::number(company.CurrentDBPort)};
    if (known.of != of || clockwork::secondsSince(known.read) > longest) {
        known.of.clear(); // a failure is no answer for the next one
        BuildMachinesQuery(person, known.machines, false);
        known.read = clockwork::tickCount();
        known.of = of;
    }
    return known.machines.contains(process);
}

void modCentralWin::EmailFromIdAndFilterByProcess(const QString &process, QString &recipients,
                                                  QString &names) {
    const QStringList entries = recipients.split(u';'), entryNames = names.split(u';');
    QStringList persons;
    for (const QString &entry : entries) {
        if (!isAddress(entry) && (process.isEmpty() || PersProcFromCacheOrCache(entry, process)))
            persons << entry;
    }
    const QHash<QString, QString> known = addressesOf(persons);
    QStringList addresses, keptNames;
    for (qsizetype i = 0; i < entries.size(); ++i) {
        const QString address = isAddress(entries[i]) ? entries[i] : known.value(entries[i].toUpper());
        if (address.isEmpty())
            continue;
        addresses << address;
        keptNames << entryNames.value(i);
    }
    recipients = addresses.join(u';');
    names = keptNames.join(u';');
}
