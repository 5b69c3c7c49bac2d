/*
 * Keeps the relations between terminals and areas by handing them to the shared functions of
 * links, with the terminal as first id and the area as second. Comma lists are split here; an
 * empty one is widened to the person's own areas only where the terminal's areas are replaced.
 */
#include "data/area/DeLi.h"

#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/db/valuesByKey.h"
#include "core/system/ProgramState.h"
#include "data/area/LineSet.h"
#include "data/area/links.h"

using namespace Qt::StringLiterals;

namespace {

const links::Table relations = links::tableOf<DeLi>();

// Throws when the person's areas can't be read.
QStringList wantedLines(const QString &lines) {
    const QStringList wanted = links::ids(lines);
    if (!wanted.isEmpty())
        return wanted;
    const QStringList own = LineSet::LoadIds(false);
    // Without this a failed read could pass for a person without areas, and the replacement would
    // leave the terminal with none.
    requireAnswer();
    return own;
}

} // namespace

QHash<QString, QStringList> DeLi::LinesByDevice(const QString &device) {
    return valuesByKey(
        {.table = u"DeLi"_s, .where = device.isEmpty() ? QString() : u"Id_Devi="_s + sqlText(device)},
        "Id_Devi", "Id_Line");
}

QStringList DeLi::LoadByLine(const QString &line) {
    return links::firstsOf(relations, line);
}

bool DeLi::Update(const QString &device, const QString &lines, bool deleteOne) {
    // The list is taken as it is here: an empty one is not widened.
    if (deleteOne)
        return links::takeOver(relations, device, links::ids(lines));
    return runInTransaction([&] { return links::replace(relations, device, wantedLines(lines)); });
}

bool DeLi::UpdateLines(const QString &device, const QString &lines) {
    // The stored areas go along so that those that stay can be told from those that go.
    return runInTransaction(
        [&] { return links::update(relations, device, wantedLines(lines), LoadLines(device)); });
}

bool DeLi::Create(const QString &devices, const QString &lines, QString *error) {
    return links::addMissing(relations, links::ids(devices), links::ids(lines), error);
}

bool DeLi::AddHere(const QString &line, QString *error) {
    return Create(program().device.CurrentDeviceId, line, error);
}

bool DeLi::Delete(const QString &devices, const QString &lines) {
    return links::remove(relations, links::ids(devices), links::ids(lines));
}

bool DeLi::DeleteByLine(const QString &line, QString *error) {
    return links::removeSecond(relations, line, error);
}
