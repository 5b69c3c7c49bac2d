/*
 * Keeps the row of a running program in z9stat, keyed by host and process id. The row is written
 * at the start, renewed while the program works and deleted at the end; a request to end arrives
 * in the same row.
 */
#include "station/ProgramRow.h"

#include "core/common/VarnekUtiCommon.h"
#include "core/db/EDB.h"
#include "platform/identity.h"

#include <QCoreApplication>

using namespace Qt::StringLiterals;

static const QString ownRows = u" WHERE Host=? AND PID=?"_s;

static QVariantList own() {
    return {ProgramRow::host(), QCoreApplication::applicationPid()};
}

QString ProgramRow::host() {
    static const QString name = identity::computerName();
    return name;
}

void ProgramRow::write(const QString &verb) {
    edb().execute(verb + u" INTO z9stat (Host,PID,Type,Name,ParamsUni,Id_Devi,Conn,Alive) VALUES "
                         "(?,?,?,?,?,'CENTRAL',1,?)"_s,
                  own() << m_type << m_name << m_parameters << VarnekUtiCommon::GetNowStamp());
}

void ProgramRow::begin() {
    write(u"REPLACE"_s);
}

// Without an answer from the database the program counts as wanted, so an outage ends nothing.
bool ProgramRow::isWanted() const {
    const auto ends =
        edb().query(u"SELECT 1 FROM z9stat"_s + ownRows + u" AND Name=? AND ReqEnd=1"_s, own() << m_name);
    return !ends || ends->rowCount() == 0;
}

void ProgramRow::renew(int percentDone) {
    constexpr int everyMs = 60'000;
    // A changed percentage is written at once, an unchanged one waits for the minute.
    const bool hasMoved = std::exchange(m_percentDone, percentDone) != percentDone;
    if (!m_sign.hasPassed(everyMs) && !hasMoved)
        return;
    const qint64 renewed = edb().execute(u"UPDATE z9stat SET Alive=?,Pct=?"_s + ownRows,
                                         QVariantList{VarnekUtiCommon::GetNowStamp(), percentDone} + own());
    if (renewed == 0)
        write(u"INSERT IGNORE"_s); // database servers that change places begin with an empty list
}

// Takes all rows of this process, whatever their name.
void ProgramRow::end() {
    edb().execute(u"DELETE FROM z9stat"_s + ownRows, own());
}
