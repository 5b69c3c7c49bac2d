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
        return std::tuple{
            Column{"Desc_de", &Descriptions::Desc_de}, Column{"Desc_en", &Descriptions::Desc_en},
            Column{"Desc_es", &Descriptions::Desc_es}, Column{"Desc_it", &Descriptions::Desc_it},
            Column{"Desc_pt", &Descriptions::Desc_pt}, Column{"Desc_sk", &Descriptions::Desc_sk},
            Column{"Desc_zh", &Descriptions::Desc_zh}};
    }
    // English for every code that is not one of the seven.
    const QString &DescByLang(const QString &language) const;
};

// The column that DescByLang reads: "Desc_" and the code. Safe to put into a statement whatever the code is.
QString descColumn(const QString &language);
