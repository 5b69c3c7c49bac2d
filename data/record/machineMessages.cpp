/*
 * Stores one register message per recipient, and picks the recipients for an ERP refusal from the
 * persons active at the machine or, without any, from those entered for it.
 */
#include "data/record/machineMessages.h"

#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "data/people/Tspe.h"
#include "data/record/presentStamp.h"

using namespace Qt::StringLiterals;

QString modMain::TellPersons(QStringList persons, Regi message) {
    // One empty recipient makes the loop run once, so the message isn't lost.
    if (persons.isEmpty())
        persons = {QString()};
    QString link;
    for (const QString &person : std::as_const(persons)) {
        message.Destination = person;
        message.DateTime = PresentStamp(message.Id_Mach);
        // Inserts a copy, so nothing that Insert sets carries over to the next person's message.
        Regi(message).Insert(&link);
    }
    return link;
}

QString modMain::TellErpRefusal(const QString &machine, const QString &record, const QString &error) {
    constexpr quint8 erpFailure = 15;
    QString persons = Tspe().ProcessActPersons(machine, PresentStamp(machine));
    if (persons.isEmpty())
        persons = VarnecPDB::LookupFieldValue(u"Mach"_s, u"Id="_s + machine, u"Resps"_s);
    return TellPersons(persons.split(u',', Qt::SkipEmptyParts),
                       {.Level = erpFailure,
                        .Id_Mach = machine,
                        .Subject = VarnekLan::GetMessageText(u"ERP_Sync_Discarded"_s, error).trimmed(),
                        .Link = record});
}
