/*
 * Keeps the rows from which the console shows the station's terminals. begin() clears what is left
 * of this computer; then connectionChanged() creates a terminal's row, and the note methods fill
 * in its columns. These only update, so what is noted before the first connection has no row to go
 * to and is lost.
 */
#include "station/StationStatus.h"

#include "core/common/VarnekUtiCommon.h"
#include "station/database.h"

#include <QCoreApplication>

using namespace Qt::StringLiterals;

namespace {

constexpr auto portName = "CENTRALMPORT"_L1;

void setColumn(const QString &column, const QString &terminal, const QString &value) {
    // A placeholder can't stand for a column, so its name goes into the text of the statement. It
    // must therefore be a literal of this code, never something received; the values are bound.
    edb().execute(u"UPDATE z9stat SET %1=? WHERE Name=? AND Id_Devi=?"_s.arg(column),
                  {value, QString(portName), terminal});
}

} // namespace

// An id that is already there stays, thanks to INSERT IGNORE. Without its hyphens a UUID has 32
// characters instead of 36. The old rows go before the program enters itself, because the deletion
// would also match a new row named CENTRAL.
void StationStatus::begin() {
    // Copies of it on other servers have the same one; another company's, or an example's, never.
    database::execute(
        u"INSERT IGNORE INTO z9conf (Id_Devi,Var,Val) VALUES ('CENTRAL','DatabaseId',REPLACE(UUID(),'-',''))"_s);
    edb().execute(u"DELETE FROM z9stat WHERE Name IN ('CENTRAL','CENTRALMPORT') AND Host=?"_s,
                  {ProgramRow::host()});
    m_program.begin();
}

// What the terminal has told of itself stays until another one gets the port.
void StationStatus::connectionChanged(const QString &terminal, int port, bool isConnected) {
    edb().execute(u"DELETE FROM z9stat WHERE Name=? AND Port=? AND Id_Devi<>?"_s,
                  {QString(portName), port, terminal});
    // If the row exists only Conn and Alive change, which keeps Status, Id_Pers and the noted
    // copies through a reconnection.
    edb().execute(u"INSERT INTO z9stat (Type,Name,ParamsUni,Host,PID,Id_Devi,Port,Conn,Alive) VALUES "
                  "('Port',?,?,?,?,?,?,?,?) ON DUPLICATE KEY UPDATE Conn=VALUES(Conn),Alive=VALUES(Alive)"_s,
                  {QString(portName), QString::number(port), ProgramRow::host(),
                   QCoreApplication::applicationPid(), terminal, port, int(isConnected),
                   VarnekUtiCommon::GetNowStamp()});
}

void StationStatus::noteProgram(const QString &terminal, const QString &text) {
    setColumn(u"Status"_s, terminal, text);
}

void StationStatus::notePerson(const QString &terminal, const QString &person) {
    setColumn(u"Id_Pers"_s, terminal, person);
}

void StationStatus::noteCopies(const QString &terminal, const QString &from, const QString &to,
                               const QStringList &sums) {
    setColumn(u"StLast"_s, terminal, VarnekUtiCommon::GetNowStamp());
    setColumn(u"StSince"_s, terminal, from);
    setColumn(u"StTo"_s, terminal, to);
    // The console's list has a row for each kind of record, and adds up the cells of a row.
    static constexpr int rowsOfSums[] = {1,  3,  4,  5,  6,  7,  8,  9,  10, 11, 12, 13, 14,
                                         15, 16, 17, 18, 18, 18, 19, 20, 21, 21, 22, 23, 24};
    // A shorter reply than the last one would otherwise leave old cells behind.
    database::execute(u"DELETE FROM z9stdb WHERE Id_Devi=?"_s, {terminal});
    int cell = 0;
    for (qsizetype place = 0; place < std::min<qsizetype>(sums.size(), std::size(rowsOfSums)); ++place) {
        for (const QString &sum : sums[place].split(u';'))
            database::execute(u"INSERT INTO z9stdb (Id_Devi,Row,Col,Val) VALUES (?,?,?,?)"_s,
                              {terminal, rowsOfSums[place], ++cell, sum.toInt()});
    }
}
