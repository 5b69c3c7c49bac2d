/*
 * Carries out the station's changes and turns a refusal into an exception. What the database has
 * taken is handed on to the holders of copies, and data classes can be led along the same path for
 * a while. Those who catch the exception can ask whether trying again makes sense, and log it
 * without flooding the log.
 */
#include "station/database.h"

#include "comm/changeWriter.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "platform/clock.h"

#include <QCoreApplication>

using namespace Qt::StringLiterals;

namespace database {

// A record that is faulty in itself is not sent at all. Copies come last, so they don't get what
// the database has refused.
void write(const ChangeRecord &change) {
    QString error = change.error();
    if (!error.isEmpty() || VarnecPDB::ApplyChange(change.text(), true, &error) != VarnecPDB::Applied)
        throw RunTimeError(edb().writeError().number, error);
    if (copyHolders().keep)
        copyHolders().keep(change.text());
}

// The writer can report success without a condition, because a refusal leaves it as an exception;
// the error text of the caller stays untouched.
WritesOfData::WritesOfData()
    : m_writer(VarnekCom::changeWriter,
               [](const ChangeRecord &change, QString *) {
                   write(change);
                   return true;
               }),
      m_author(program().person.Id, u"CENTRAL"_s) {}

// Processes that run side by side differ in their process id, so their names differ even within
// one second.
QString newId() {
    return modCommon::MakeUniqueName(u"CENTRAL"_s +
                                     VarnekUtiCommon::ToBase36(QCoreApplication::applicationPid()));
}

// Behind the stamp, ABCT7 gives T7.
QString makerOf(const QString &id) {
    constexpr int letters = 3; // behind a stamp
    return id.mid(VarnekUtiCommon::stampLength + letters);
}

CopyHolders &copyHolders() {
    static CopyHolders holders;
    return holders;
}

void warn(const QString &text) {
    constexpr qint64 minute = 60'000, hour = 60 * minute;
    struct Told {
        qint64 when;
        qint64 latest; // that it was to be told
    };
    static QHash<QString, Told> known;
    const qint64 now = clockwork::tickCount();
    // Told at 0 s and failing each second, a text is silent until 3600 s. After a pause of a
    // minute it counts as new and is logged at once.
    known.removeIf(
        [&](const auto &told) { return now - told->when >= hour || now - told->latest >= minute; });
    if (const auto told = known.find(text); told != known.end()) {
        told->latest = now;
        return;
    }
    known.insert(text, {now, now});
    qWarning().noquote() << text;
}

bool isHopeless(const RunTimeError &failure) {
    constexpr int firstOfServer = 1000; // smaller numbers are the program's own errors
    // Wrong columns, values that do not fit and broken relations
    static const QSet<int> ofStatement{1048, 1054, 1062, 1064, 1136, 1264, 1265, 1292,
                                       1364, 1366, 1406, 1411, 1451, 1452, 1690};
    const int number = failure.number();
    // A duplicate key, 1062, is hopeless. Server numbers that are not listed, such as 1205 for a
    // lock that took too long, and negative ones are not.
    return (number >= 0 && number < firstOfServer) || ofStatement.contains(number);
}

} // namespace database
