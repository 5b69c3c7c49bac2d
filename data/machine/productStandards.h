// What a product needs to be made on a machine: its standard there, operations, weight and equivalence.
#pragma once
#include <QString>

struct Mach;

namespace modMain {

// The key of the standard that a product has on a machine at a moment, also of the one for every production.
// Without any it gets one from then on, now at the latest: with the values of the machine's own record, and
// with those of its scrap and rework. Empty: it could not be made.
QString EnsureStandard(const QString &machine, const QString &timeUsage, const QString &product,
                       const QString &moment, QString &error);

// Scrap and rework that belong to no product stand for all: a copied machine makes those of the other one,
// too. The condition finds their standards.
QString IsOfCommonScrap();
bool CopyCommonScrap(const QString &from, const Mach &to, QString *error);

// Of the standard in force, else of the machine.
float GetProductOpers(const QString &machine, const QString &timeUsage, const QString &product,
                      const QString &dateTime);

// As entered for the fields of the owner, a record or an order. False without a product or an answer.
bool GetProductWeightAndEquiv(const QString &machine, const QString &product, const QString &fieldOwner,
                              double &weight, double &equivalence);

// How a product is made on a machine from a moment on: as its standard says, else as the machine works.
struct Cycle {
    float time = 0;
    float quantity = 0;
};
Cycle CycleOf(const QString &machine, const QString &product, const QString &moment);

struct StandardRequest {
    QString machine;
    QString product;
    QString dateTime;          // empty: now
    QString otherMachine = {}; // whose standard is to be copied
    bool allowCreate = false;
    bool allowFromStandard = false; // the machine may begin to use the time usage for it
};
struct StandardResult {
    enum Code : quint8 {
        Done = 0,
        OtherHasNone = 1,
        MayNotUseTimeUsage = 2,
        TimeUsageNotCreated = 3,
        NotCreated = 8,
        MayNotCreate = 10,
    };
    Code code = Done;
    QString error;
    QString timeUsage; // in which the machine makes it, "0" when unknown
    QString recordId;
    QString otherRecordId;
    explicit operator bool() const { return code == Done; }
};
// Finds the standard of a product on a machine at a moment, or makes one.
StandardResult CreateProductionRecord(const StandardRequest &request);
// Could an order that is planned then start? It has a standard, or gets one by itself.
bool MayMake(const QString &machine, const QString &product, const QString &planned);

} // namespace modMain
