// Whose limits and targets of consumption are kept: each kind of owner has tables of its own.
#pragma once
#include "core/lang/VarnekLan.h"

struct ConsumptionOwner {
    enum Kind { Product, Person, Machine, TimeUsage, Standard };
    Kind kind = Machine;
    QString id; // as the keys of its relations begin

    QString relations() const { return QString::fromLatin1(tables[kind].relations); }
    QString targets() const { return QString::fromLatin1(tables[kind].targets); } // not all kinds have them
    QString records() const { return QString::fromLatin1(tables[kind].records); }
    QString kindName() const { return VarnekLan::TranslateText(QLatin1StringView(tables[kind].name)); }

private:
    struct Tables {
        const char *relations;
        const char *targets;
        const char *records; // the owners themselves
        const char *name;    // text key
    };
    static constexpr Tables tables[] = {{"CoMd", "CoPd", "Prod", "Product"},
                                        {"CoMe", "CoPe", "Pers", "Personnel"},
                                        {"CoMp", "CoPc", "Mach", "Machine"},
                                        {"CoM1", nullptr, "MTP1", "TimeUsage"},
                                        {"CoM2", nullptr, "MTP2", "MEPRelation"}};
};

// A record of one of several tables that have the same columns.
template <typename Record>
struct InTableOf : Record {
    QString tableCode;
    QString type; // of consumption: a part of the key
    QString code() const { return tableCode; }
};
