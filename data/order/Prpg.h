// SPC programs of products (table PrPg): groups of measures that are taken together.
#pragma once
#include "core/db/Record.h"

struct Prpg {
    QString Id; // product, "-" and the program's code
    QString Desc;
    quint8 PrPgType = 0; // 0 all measures,1 one measure,2 all, filled by column
    QString Url;
    quint8 Status = 0; // 1 active

    static constexpr const char *table = "PrPg";
    static constexpr auto columns() {
        return record::columns<Prpg>({{"Id", &Prpg::Id},
                                      {"Desc", &Prpg::Desc},
                                      {"PrPgType", &Prpg::PrPgType},
                                      {"URL", &Prpg::Url, nullptr, ColumnKind::Address},
                                      {"Status", &Prpg::Status}});
    }

    QString Id_Prog() const { return Id.section(u'-', 1, 1); }
    static QList<Prpg> OfProduct(const QString &product); // by code
    // Rows of all columns with the code in place of the id, by code. With a machine only the programs that
    // measure something there.
    static QStringList Load(const QString &product, const QString &machine = {});
};
