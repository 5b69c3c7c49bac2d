// Products (table Prod): what machines make and use up.
#pragma once
#include "core/common/Descriptions.h"
#include "data/machine/Targets.h"
#include "data/machine/machineProducts.h"

struct Prod : Descriptions, Targets {
    QString Id;            // product, upper case, no - or comma
    quint8 ProdType = 0;   // 0 product,1 scrap,2 rework
    float Equiv = 0;       // base units of one unit
    float Weight = 0;      // kilograms of one base unit
    QString Url;           // links, caption=address, comma list
    quint8 Group = 0;      // 1 groups other products
    quint8 InPct = 0;      // 1 quantities are fractions shown in percent
    quint8 InterIgn = 0;   // 1 left out of the ERP interface
    float Replacement = 0; // replacement time, seconds
    float Expiration = 0;  // expiration time, seconds
    float MinStock = 0;    // minimum stock
    quint8 Recurring = 0;  // 1 may have recurring orders

    static constexpr const char *table = "Prod";
    static constexpr auto columns() {
        return record::joined<Prod>(
            record::columns<Prod>({{"Id", &Prod::Id}}), Descriptions::columns(),
            record::columns<Prod>({{"ProdType", &Prod::ProdType, "type"},
                                   {"Equiv", &Prod::Equiv, "equivalence"},
                                   {"Weight", &Prod::Weight},
                                   {"URL", &Prod::Url, nullptr, ColumnKind::Address},
                                   {"Group", &Prod::Group}}),
            Targets::columns(),
            record::columns<Prod>(
                {{"InPct", &Prod::InPct, "in_percentage"},
                 {"InterIgn", &Prod::InterIgn, "ignore_integration"},
                 {"Replacement", &Prod::Replacement},
                 {"Expiration", &Prod::Expiration},
                 {"MinStock", &Prod::MinStock, "minimun_stock"}, // as stored exports have it
                 {"Recurring", &Prod::Recurring}}));
    }
    static QString Properties() { return record::properties<Prod>(); }
    QString ToString() const; // the values under these names

    static constexpr int NoType = 255;

    // --- The record and short questions (Prod.cpp)
    bool GetRecord(const QString &id);     // without a row the id, the descriptions and the type are empty
    static int GetType(const QString &id); // NoType without a row
    static QString GetFirst();
    // The first product that groups others and has a standard on the machine then.
    static QString GetGrouper(const QString &machine, const QString &timeUsage, const QString &dateTime);

    // --- Changes (Prod.cpp)
    bool Insert(bool replace = false, QString *error = nullptr) const;
    // Adds the condition to assignments of columns: product.Update(ChangeRecord::update("Prod").set("Group",
    // 1)).
    bool Update(ChangeRecord assignments, QString *error = nullptr) const;
    static bool UpdateDesc(const QString &id, const QString &description); // in the current person's language
    static bool Delete(const QString &id);                                 // after asking data/usersOf.h

    // --- Lists to choose from (Prod_lists.cpp), by id
    static constexpr int AllTypes = 255;
    struct Filter { // words parted by blanks, one of which occurs; what is empty doesn't narrow
        int type = AllTypes;
        QString ids;
        QString descriptions;
        QString language;

        bool accepts(const QString &id, const QString &description, int prodType) const;
    };
    static QList<MachineProduct> LoadForSelectionNotFiltered(const Filter &filter);
    // What can be made now on some machines: those of a comma list, else of an area, else of a person.
    struct Where {
        QString machines;
        QString line;
        QString person;
    };
    static QList<MachineProduct> LoadForSelectionFiltered(const Where &where, const Filter &filter,
                                                          bool refresh = false);
};
