// Why a measured value lies outside its control limits (table SPCi): codes as one ordered outline with
// titles.
#pragma once
#include "core/common/Descriptions.h"

struct Spci : Descriptions {
    enum Type : quint8 { Normal, Title, NoType = 255 };

    QString Id;
    qint16 Order = 0;
    quint8 Level = 0; // depth in the outline, from 1
    quint8 iType = Normal;

    static constexpr const char *table = "SPCi";
    static constexpr auto columns() {
        return record::joined<Spci>(
            record::columns<Spci>({{"Id", &Spci::Id}, {"Order", &Spci::Order}, {"Level", &Spci::Level}}),
            Descriptions::columns(), record::columns<Spci>({{"iType", &Spci::iType}}));
    }

    // All of this asks the list that is kept until the table changes.
    bool GetRecord(const QString &id);
    static quint8 GetType(const QString &id); // NoType when there is no such code
    // The codes of a level that stand below another one; without a parent those of the whole outline.
    static QList<Spci> nueva(const QString &parent, int level);
    // What lists of choices show: titles by their description alone.
    QString choiceText(const QString &language) const;
};
