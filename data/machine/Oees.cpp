#include "data/machine/Oees.h"

#include "comm/VarnekCom.h"
#include "data/recordJson.h"

using namespace Qt::StringLiterals;

namespace {

using Figures = float Oees::*[6];

constexpr Figures timeBases = {&Oees::OEE0TT, &Oees::OEE1TT, &Oees::OEE2TT,
                               &Oees::OEE3TT, &Oees::OEE4TT, &Oees::OEE5TT};
constexpr Figures availabilities = {&Oees::OEE0A, &Oees::OEE1A, &Oees::OEE2A,
                                    &Oees::OEE3A, &Oees::OEE4A, &Oees::OEE5A};
constexpr Figures operativeAvailabilities = {&Oees::OEE0O, &Oees::OEE1O, &Oees::OEE2O,
                                             &Oees::OEE3O, &Oees::OEE4O, &Oees::OEE5O};
constexpr Figures performances = {&Oees::OEE0P, &Oees::OEE1P, &Oees::OEE2P,
                                  &Oees::OEE3P, &Oees::OEE4P, &Oees::OEE5P};
constexpr Figures qualities = {&Oees::OEE0Q, &Oees::OEE1Q, &Oees::OEE2Q,
                               &Oees::OEE3Q, &Oees::OEE4Q, &Oees::OEE5Q};

bool isPeriod(int period) {
    return period >= 0 && period < int(std::size(timeBases));
}

} // namespace

QString Oees::Properties() {
    return record::columnNames<Oees>().join(u'\t');
}

bool Oees::GetRecord(const QString &machine) {
    return record::loadById(machine, *this);
}

Oees::Factors Oees::GetOEEByPeriod(int period) const {
    if (!isPeriod(period))
        return {};
    return {this->*availabilities[period], this->*operativeAvailabilities[period],
            this->*performances[period], this->*qualities[period]};
}

float Oees::MachineGetOEE(const QString &machine, int period, int figure, float &timeBase,
                          QString &lastUpdate) {
    Oees row;
    if (!row.GetRecord(machine))
        return 0;
    lastUpdate = row.OEELastUpdate;
    if (!isPeriod(period) || figure < OEE || figure > Quality)
        return 0;
    timeBase = row.*timeBases[period];
    const Factors factors = row.GetOEEByPeriod(period);
    switch (figure) {
    case OEE:
        return factors.A * factors.P * factors.Q * 100;
    case OperativeOEE:
        return factors.O * factors.P * factors.Q * 100;
    case OperativeAvailability:
        return factors.O * 100;
    case Availability:
        return factors.A * 100;
    case Performance:
        return factors.P * 100;
    default:
        return factors.Q * 100;
    }
}

bool Oees::Create(const QString &machine) {
    return VarnekCom::SendChange(u"New OEEs "_s + machine, ChangeRecord::insert(u"OEEs"_s).key(machine));
}

QString Oees::ExportToJSON() const {
    return record::toJson(*this);
}

void Oees::ImportFromJSON(const QString &json) {
    record::fromJson(json, *this);
}
