// Steps of the route of a product (Rous) and of one work order's own (Rost).
#pragma once
#include "core/db/Record.h"

#include <QHash>

enum class RouteOf { Product, WorkOrder };

template <RouteOf owner>
struct RouteStep {
    QString Id;
    QString Id2;     // route, or work order
    qint16 Step = 0; // equal ones are alternatives
    QString Id_Mach; // machine, or empty
    QString Desc;
    QString Id_Line;     // area, or empty; goes before the machine
    float Workload = 0;  // percent of its step number
    quint8 Mandat = 0;   // 1 mandatory
    float SetupTime = 0; // seconds
    float CycleT = 0;    // seconds of one cycle
    float CycleQ = 0;    // pieces of one cycle
    float TeardownTime = 0;

    static constexpr const char *table = owner == RouteOf::Product ? "Rous" : "Rost";
    static constexpr auto columns() {
        return record::columns<RouteStep>({{"Id", &RouteStep::Id},
                                           {"Id2", &RouteStep::Id2},
                                           {"Step", &RouteStep::Step},
                                           {"Id_Mach", &RouteStep::Id_Mach},
                                           {"Desc", &RouteStep::Desc},
                                           {"Id_Line", &RouteStep::Id_Line},
                                           {"Workload", &RouteStep::Workload},
                                           {"Mandat", &RouteStep::Mandat},
                                           {"SetupTime", &RouteStep::SetupTime},
                                           {"CycleT", &RouteStep::CycleT},
                                           {"CycleQ", &RouteStep::CycleQ},
                                           {"TeardownTime", &RouteStep::TeardownTime}});
    }

    static QList<RouteStep> LoadRouteSteps(const QString &ownerId); // by step
    // Updates the step, or inserts it; without an id it gets one. The user is told when that fails.
    bool Update();
    bool RecordInsert(QString *error = nullptr) const;
    static void Delete(const QStringList &ids);      // the user is told when one can't be
    static bool DeleteRoute(const QString &ownerId); // all its steps

    // The same step in a route of the other kind.
    template <RouteOf other>
    static RouteStep from(const RouteStep<other> &step) {
        return {step.Id,       step.Id2,    step.Step,      step.Id_Mach, step.Desc,   step.Id_Line,
                step.Workload, step.Mandat, step.SetupTime, step.CycleT,  step.CycleQ, step.TeardownTime};
    }
    // Without ids and area: tells whether two routes have the same step.
    QString checkText() const;
};
using Rous = RouteStep<RouteOf::Product>;
using Rost = RouteStep<RouteOf::WorkOrder>;

extern template struct RouteStep<RouteOf::Product>;
extern template struct RouteStep<RouteOf::WorkOrder>;

// Of the orders that a route has made, by id. The numbers of others may end alike.
struct sche;
QHash<QString, int> stepsOfRoutes(const QList<sche> &orders);
