#include "station/StationStatus.h"

#include "core/common/VarnekUtiCommon.h"
#include "platform/identity.h"
#include "station/database.h"

#include <QCoreApplication>

using namespace Qt::StringLiterals;

namespace {

constexpr auto portName = "CENTRALMPORT"_L1;

qint64 processId() {
    return QCoreApplication::applicationPid();
}

QString host() {
    static const QString name = identity::computerName();
    return name;
}

// The list is only for looking at: nothing depends on its rows.
void addRow(const QString &type, const QString &name, int port, const QString &terminal, bool isConnected) {
    edb().execute(u"REPLACE INTO z9stat (Type,Name,ParamsUni,Host,PID,Id_Devi,Port,Conn,Alive) VALUES "
                  "(?,?,?,?,?,?,?,?,?)"_s,
                  {type, name, port == 0 ? QString() : QString::number(port), host(), processId(), terminal,
                   port, int(isConnected), VarnekUtiCommon::GetNowStamp()});
}

void setColumn(const QString &column, const QString &terminal, const QString &value) {
    edb().execute(u"UPDATE z9stat SET %1=? WHERE Name=? AND Id_Devi=?"_s.arg(column),
                  {value, QString(portName), terminal});
}

} // namespace

void StationStatus::begin() {
    edb().execute(u"DELETE FROM z9stat WHERE Name IN ('CENTRAL','CENTRALMPORT') AND Host=?"_s, {host()});
    addRow(u"Central"_s, u"CENTRAL"_s, 0, u"CENTRAL"_s, true);
}

bool StationStatus::isWanted() const {
    const auto ends =
        edb().query(u"SELECT 1 FROM z9stat WHERE Name='CENTRAL' AND PID=? AND ReqEnd=1"_s, {processId()});
    return !ends || ends->rowCount() == 0;
}

void StationStatus::renew() {
    constexpr int everyMs = 60'000;
    if (m_sign.hasPassed(everyMs))
        edb().execute(u"UPDATE z9stat SET Alive=? WHERE Host=? AND PID=?"_s,
                      {VarnekUtiCommon::GetNowStamp(), host(), processId()});
}

void StationStatus::connectionChanged(const QString &terminal, int port, bool isConnected) {
    addRow(u"Port"_s, portName, port, terminal, isConnected);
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
    database::execute(u"DELETE FROM z9stdb WHERE Id_Devi=?"_s, {terminal});
    int cell = 0;
    for (qsizetype place = 0; place < std::min<qsizetype>(sums.size(), std::size(rowsOfSums)); ++place) {
        for (const QString &sum : sums[place].split(u';'))
            database::execute(u"INSERT INTO z9stdb (Id_Devi,Row,Col,Val) VALUES (?,?,?,?)"_s,
                              {terminal, rowsOfSums[place], ++cell, sum.toInt()});
    }
}
