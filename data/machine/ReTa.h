// Dashboards (table ReTa): pages of reports that a person has put together. What stands on them are rows of
// PeFV.
#pragma once
#include "core/db/Record.h"

struct ReTa {
    qint32 Id = 0;
    QString Name;
    QString Desc;
    QString Id_Pers; // whose it is
    qint32 Width = 0;
    qint32 Height = 0;
    quint8 Blocked = 0; // 1: nobody moves its reports

    static constexpr const char *table = "ReTa";
    static constexpr auto columns() {
        return record::columns<ReTa>({{"Id", &ReTa::Id},
                                      {"Name", &ReTa::Name},
                                      {"Desc", &ReTa::Desc},
                                      {"Id_Pers", &ReTa::Id_Pers},
                                      {"Width", &ReTa::Width},
                                      {"Height", &ReTa::Height},
                                      {"Blocked", &ReTa::Blocked}});
    }

    static QList<ReTa> LoadByIds(const QList<int> &ids); // in the order of their ids
    static int FirstFilled(const QList<int> &ids);       // 0: all are empty
};
