// The shifts of all machines at one moment: for many machines the plant's shifts and their date rules are
// read once. For one, Shif::PeriodAt tells the same.
#pragma once
#include "data/people/Shif.h"
#include "data/record/modExceptions.h"

class ShiftsAt {
public:
    explicit ShiftsAt(const QDateTime &moment);

    Shif::Period periodOf(const QString &machine) const; // without a machine: that of the plant
    Shif::Period shiftOf(const QString &machine) const;  // without an id: none works then

private:
    bool applies(const Shif::Period &turn, const QString &machine, bool &isCertain) const;

    QDateTime m_moment;
    QList<Shif> m_shifts;
    QList<Shif::Period> m_turns; // that the moment falls into
    std::optional<QHash<QString, QList<modExceptions::DateRule>>> m_rules;
    bool m_isCertain = false;
};
