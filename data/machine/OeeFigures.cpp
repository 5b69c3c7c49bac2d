#include "data/machine/OeeFigures.h"

#include "data/recordJson.h"

namespace {

using Figures = float OeeFigures::*[6];

constexpr Figures timeBases = {&OeeFigures::OEE0TT, &OeeFigures::OEE1TT, &OeeFigures::OEE2TT,
                               &OeeFigures::OEE3TT, &OeeFigures::OEE4TT, &OeeFigures::OEE5TT};
constexpr Figures availabilities = {&OeeFigures::OEE0A, &OeeFigures::OEE1A, &OeeFigures::OEE2A,
                                    &OeeFigures::OEE3A, &OeeFigures::OEE4A, &OeeFigures::OEE5A};
constexpr Figures operativeAvailabilities = {&OeeFigures::OEE0O, &OeeFigures::OEE1O, &OeeFigures::OEE2O,
                                             &OeeFigures::OEE3O, &OeeFigures::OEE4O, &OeeFigures::OEE5O};
constexpr Figures performances = {&OeeFigures::OEE0P, &OeeFigures::OEE1P, &OeeFigures::OEE2P,
                                  &OeeFigures::OEE3P, &OeeFigures::OEE4P, &OeeFigures::OEE5P};
constexpr Figures qualities = {&OeeFigures::OEE0Q, &OeeFigures::OEE1Q, &OeeFigures::OEE2Q,
                               &OeeFigures::OEE3Q, &OeeFigures::OEE4Q, &OeeFigures::OEE5Q};

bool isPeriod(int period) {
    return period >= 0 && period < int(std::size(timeBases));
}

} // namespace

OeeFigures::Factors OeeFigures::GetOEEByPeriod(int period) const {
    if (!isPeriod(period))
        return {};
    return {this->*availabilities[period], this->*operativeAvailabilities[period],
            this->*performances[period], this->*qualities[period]};
}

float OeeFigures::GetOEE(int period, int figure, float &timeBase) const {
    if (!isPeriod(period))
        return 0;
    timeBase = this->*timeBases[period];
    const Factors factors = GetOEEByPeriod(period);
    switch (figure) {
    case OEE:
        return factors.A * factors.P * factors.Q;
    case OperativeOEE:
        return factors.O * factors.P * factors.Q;
    case OperativeAvailability:
        return factors.O;
    case Availability:
        return factors.A;
    case Performance:
        return factors.P;
    case Quality:
        return factors.Q;
    default:
        return 0;
    }
}

float OeeFigures::GetPercent(int period, int figure, float &timeBase) const {
    return figure < OEE || figure > Quality ? 0 : GetOEE(period, figure, timeBase) * 100;
}

QString OeeFigures::ExportToJSON() const {
    return record::toJson(*this);
}

void OeeFigures::ImportFromJSON(const QString &json) {
    record::fromJson(json, *this);
}
