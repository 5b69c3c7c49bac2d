// Descriptions in the seven languages of the program, as several records hold them.
#pragma once
#include <QString>

struct Descriptions {
    QString Desc_de;
    QString Desc_en;
    QString Desc_es;
    QString Desc_it;
    QString Desc_pt;
    QString Desc_sk;
    QString Desc_zh;

    // English for every code that is not one of the seven.
    const QString &DescByLang(const QString &language) const;
};

// The column that DescByLang reads: "Desc_" and the code. Safe to put into a statement whatever the code is.
QString descColumn(const QString &language);
