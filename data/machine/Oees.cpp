/*
 * Reads a machine's stored figures and turns them into percent, into text for people, or into the
 * values of an area's formula. A row is loaded by machine id and OeeFigures picks the figure; what
 * is decided here is what a missing or outdated row counts as. Without a row the figure is 0.
 */
#include "data/machine/Oees.h"

#include "comm/VarnekCom.h"
#include "core/common/Evaluator.h"
#include "core/common/Regional.h"
#include "core/common/modCommon.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "data/area/LiMa.h"
#include "platform/regional.h"

using namespace Qt::StringLiterals;

namespace {

// A number as formulas hold it: never grouped, never with an exponent.
QString formulaText(float value) {
    return localform::fixedText(value, 6);
}

} // namespace

bool Oees::GetRecord(const QString &machine) {
    return record::loadById(machine, *this);
}

float Oees::MachineGetOEE(const QString &machine, int period, int figure, float &timeBase,
                          QString &lastUpdate) {
    // Without a row lastUpdate is not touched, so GetData still has its empty text and shows the
    // translation of NoData.
    Oees row;
    if (!row.GetRecord(machine))
        return 0;
    lastUpdate = row.OEELastUpdate;
    return row.GetPercent(period, figure, timeBase);
}

Oees::Shown Oees::GetData(const QString &machine, int period, int figure, const QString &dateTime) {
    float timeBase = 0;
    QString lastUpdate;
    float value = MachineGetOEE(machine, period, figure, timeBase, lastUpdate);
    // Only the value is cleared: the info keeps the time of the outdated figure. The other periods
    // are shown however old they are.
    if (period == 0 && VarnekUtiCommon::StampToDate(lastUpdate) < VarnekUtiCommon::StampToDate(dateTime))
        value = 0;
    const QString when = lastUpdate.isEmpty() ? VarnekLan::TranslateText(u"NoData"_s)
                                              : localform::dateText(VarnekUtiCommon::StampToDate(lastUpdate));
    return {VarnekLan::TranslateText(u"Upd"_s) + u": "_s + when, Regional::SafeFormatNumber(value, 1)};
}

double Oees::Lines(const QString &line, int period, int figure) {
    QString represent;
    const QString formula = VarnecPDB::LookupFieldValue(u"Line"_s, u"Id="_s + line, u"Alg"_s);
    if (formula.isEmpty() || LiMa::Load(line, false, represent).isEmpty())
        return 0;
    // The formula names all machines, also those that this person doesn't see.
    const QStringList machines = LiMa::LoadByLine(line);
    // Keys are in upper case, as the ids in the table and in the area may differ in case.
    QHash<QString, QString> values;
    for (const Oees &row :
         record::load<Oees>({.table = u"OEEs"_s, .where = u"Id IN ("_s + sqlTextList(machines) + u')'})) {
        float timeBase = 0;
        values.insert(row.Id.toUpper(), formulaText(row.GetPercent(period, figure, timeBase)));
    }
    // Values go by position, one for each machine. With machines A and B and a row for B alone at
    // 50 %, the list is 0, then the text of 50.
    QStringList inOrder;
    for (const QString &machine : machines)
        inOrder << values.value(machine.toUpper(), u"0"_s);

    Evaluator evaluator;
    double result = 0;
    QString error;
    const QString expression = modCommon::FillQuotedNames(formula, machines.join(u','), inOrder);
    return evaluator.Evaluate(expression, result, error) == Evaluator::NoError ? result : 0;
}

bool Oees::Create(const QString &machine) {
    return VarnekCom::SendChange(u"New OEEs "_s + machine, ChangeRecord::insert(u"OEEs"_s).key(machine));
}
