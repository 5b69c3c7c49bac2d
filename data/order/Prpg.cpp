#include "data/order/Prpg.h"
#include "core/db/keyRange.h"

#include <QSet>

using namespace Qt::StringLiterals;

namespace {

QString codeOf(const QString &id) {
    return id.section(u'-', 1, 1);
}

QSet<QString> programsWithMeasures(const QString &product, const QString &machine) {
    QSet<QString> codes;
    for (EdbRows measures({.table = u"Meas"_s,
                 .fields = u"Id"_s,
                 .where = keyBegins(product + u'-') + u" AND Id_Mach="_s + sqlText(machine)});
         measures; measures.next())
        codes.insert(codeOf(measures.text("Id")));
    return codes;
}

} // namespace

QStringList Prpg::Load(const QString &product, const QString &machine) {
    QList<Prpg> programs = record::load<Prpg>({.table = u"PrPg"_s, .where = keyBegins(product + u'-')});
    for (Prpg &program : programs)
        program.Id = codeOf(program.Id);
    if (!machine.isEmpty()) {
        const QSet<QString> measuring = programsWithMeasures(product, machine);
        programs.removeIf([&](const Prpg &program) { return !measuring.contains(program.Id); });
    }
    std::stable_sort(programs.begin(), programs.end(),
                     [](const Prpg &a, const Prpg &b) { return a.Id < b.Id; });
    QStringList rows;
    for (const Prpg &program : programs)
        rows << record::texts(program, record::Numbers::Plain).join(u'\t');
    return rows;
}
