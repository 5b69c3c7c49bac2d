#include "console/confValues.h"

#include "core/db/VarnekLogWin.h"
#include "core/db/statements.h"
#include "core/system/RunTimeError.h"

using namespace Qt::StringLiterals;

namespace VarnecConfWin {

static void logFailure(const QString &procedure, const QString &what, const QString &device,
                       const QString &variable) {
    VarnekLogWin::WriteLogRecord(
        VarnekLogWin::Error, procedure,
        u"Could not %1 configuration variable %2 for device %3"_s.arg(what, variable, device));
}

QString ReadConfValue(const QString &device, const QString &variable, const QString &standard) {
    const auto found = edb().query(u"SELECT Val FROM z9conf WHERE Id_Devi=? AND Var=?"_s, {device, variable});
    if (!found)
        logFailure(u"ConfRead"_s, u"read"_s, device, variable);
    return found && found->rowCount() > 0 ? found->text(0, 0) : standard;
}

void StoreConfValue(const QString &device, const QString &variable, const QString &value) {
    database::execute(
        u"INSERT INTO z9conf (Id_Devi,Var,Val) VALUES (?,?,?) ON DUPLICATE KEY UPDATE Val=VALUES(Val)"_s,
        {device, variable, value});
}

bool WriteConfValue(const QString &device, const QString &variable, const QString &value) {
    try {
        StoreConfValue(device, variable, value);
        return true;
    } catch (const RunTimeError &) {
        logFailure(u"ConfWrite"_s, u"write"_s, device, variable);
        return false;
    }
}

std::optional<QHash<QString, QString>> CentralValues(bool hold) {
    const auto rows = edb().query(u"SELECT Var,Val FROM z9conf WHERE Id_Devi='CENTRAL'"_s +
                                  (hold ? u" FOR UPDATE"_s : QString()));
    if (!rows)
        return {};
    QHash<QString, QString> values;
    for (int row = 0; row < rows->rowCount(); ++row)
        values.insert(rows->text(row, 0), rows->text(row, 1));
    return values;
}

void EnsureMoniLogVar() {
    const auto written =
        edb().execute(u"INSERT IGNORE INTO z9conf (Id_Devi,Var,Val) VALUES ('CENTRAL','MoniLog','0')"_s);
    if (written < 0)
        VarnekLogWin::WriteLogRecord(VarnekLogWin::Error, u"ConfMoniLogExists"_s,
                                     QString::number(edb().writeError().number) + u": "_s +
                                         edb().writeError().text);
}

} // namespace VarnecConfWin
