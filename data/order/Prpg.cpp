/*
 * Lists the SPC programs of a product, sorted by code. Given a machine, it keeps those whose code
 * also occurs in the ids of measures taken there.
 */
#include "data/order/Prpg.h"
#include "core/db/keyRange.h"

#include <QSet>

using namespace Qt::StringLiterals;

namespace {

QSet<QString> programsWithMeasures(const QString &product, const QString &machine) {
    QSet<QString> codes;
    for (EdbRows measures({.table = u"Meas"_s,
                 .fields = u"Id"_s,
                 .where = keyBegins(product + u'-') + u" AND Id_Mach="_s + sqlText(machine)});
         measures; measures.next())
        codes.insert(measures.text("Id").section(u'-', 1, 1));
    return codes;
}

} // namespace

QList<Prpg> Prpg::OfProduct(const QString &product) {
    QList<Prpg> programs = record::load<Prpg>({.table = u"PrPg"_s, .where = keyBegins(product + u'-')});
    // Codes are compared as text, so "10" comes before "2".
    std::ranges::stable_sort(programs, {}, &Prpg::Id_Prog);
    return programs;
}

QStringList Prpg::Load(const QString &product, const QString &machine) {
    QList<Prpg> programs = OfProduct(product);
    if (!machine.isEmpty()) {
        const QSet<QString> measuring = programsWithMeasures(product, machine);
        programs.removeIf([&](const Prpg &program) { return !measuring.contains(program.Id_Prog()); });
    }
    QStringList rows;
    for (Prpg &program : programs) {
        // Changes only the local copy. It has to follow the choice by machine, since Id_Prog()
        // finds no code in an id already cut down to "10".
        program.Id = program.Id_Prog();
        rows << record::texts(program, record::Numbers::Plain).join(u'\t');
    }
    return rows;
}
