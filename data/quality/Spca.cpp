#include "data/quality/Spca.h"

#include "core/localstore/VarnecPDB.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

QString Spca::GetId2() const {
    return QStringList{Id, Id_Proc, Id_Prod, Id_Prog, Id_Meas, DateTime}.join(u'-');
}

bool Spca::GetFirst() {
    const auto isFollowed = [](const Spca &alert) {
        return VarnecPDB::LookupFieldValue(u"Mach"_s, u"Id="_s + alert.Id_Proc, u"Trace"_s) == "2"_L1;
    };
    const QList<Spca> unseen =
        record::load<Spca>({.table = u"SPCa"_s, .where = u"Viewed=0"_s, .orderBy = u"DateTime,Id"_s});
    const auto first = std::find_if(unseen.begin(), unseen.end(), isFollowed);
    if (first == unseen.end())
        return false;
    *this = *first;
    return true;
}

bool Spca::SearchJust(const Spca &wanted, const QString &from, const QString &to) {
    const QList<Spca> found = record::load<Spca>(
        {.table = u"SPCa"_s,
         .where = u"Type=%1 AND Id_Proc=%2 AND Id_Prod=%3 AND Id_Prog=%4 AND Id_Meas=%5 AND "
                  "DateTime>=%6 AND DateTime<%7"_s.arg(QString::number(wanted.Type), sqlText(wanted.Id_Proc),
                                                       sqlText(wanted.Id_Prod), sqlText(wanted.Id_Prog),
                                                       sqlText(wanted.Id_Meas), sqlText(from), sqlText(to)),
         .orderBy = u"DateTime DESC,Id DESC"_s,
         .limit = 1});
    *this = found.value(0);
    return !found.isEmpty();
}

bool Spca::JustifyAlert(const QString &id, const QString &text) {
    return record::sendUpdate<Spca>(id, ChangeRecord::update(u"SPCa"_s).set(u"Params"_s, text));
}
