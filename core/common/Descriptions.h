// Descriptions in the seven languages of the program, as several records hold them.
#pragma once
#include "core/db/Record.h"

struct Descriptions {
    QString Desc_de;
    QString Desc_en;
    QString Desc_es;
    QString Desc_it;
    QString Desc_pt;
    QString Desc_sk;
    QString Desc_zh;

    static constexpr auto columns() {
        return record::columns<Descriptions>({{"Desc_de", &Descriptions::Desc_de},
                                              {"Desc_en", &Descriptions::Desc_en},
                                              {"Desc_es", &Descriptions::Desc_es},
                                              {"Desc_it", &Descriptions::Desc_it},
                                              {"Desc_pt", &Descriptions::Desc_pt},
                                              {"Desc_sk", &Descriptions::Desc_sk},
                                              {"Desc_zh", &Descriptions::Desc_zh}});
    }
    // English for every code that is not one of the seven.
    const QString &DescByLang(const QString &language) const;
    void setDescription(const QString &language, const QString &description);
    // Until somebody translates it, the description in that language stands in all others that have none of
    // their own. What is still that of the pattern, another record, is none.
    void fillOthers(const QString &language, const Descriptions &pattern = {});
};

// The column that DescByLang reads: "Desc_" and the code. Safe to put into a statement whatever the code is.
QString descColumn(const QString &language);
