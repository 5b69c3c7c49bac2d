// Tells what has changed in the plant, at this terminal or elsewhere. A window connects itself; while it is
// hidden it need not listen, because it reads anew when it is shown:
//     connect(&plantChanges(), &PlantChanges::changed, this, &frmTimeSheet::RefreshMng);
// Whoever records something tells it:
//     emit plantChanges().changed(PlantChanges::TimeUsage, machine, stamp);
#pragma once
#include <QObject>

class PlantChanges : public QObject {
    Q_OBJECT
public:
    // The central station sends these numbers, up to the issues. Own: it has worked up what this terminal
    // has recorded, and told already.
    enum Kind { Production, TimeUsage, Orders, Consumption, ConsumptionIssues, Inspections, Measures, Own };

signals:
    void changed(PlantChanges::Kind kind, const QString &machine, const QString &stamp);
    // The central station was away for a while: what is shown may have changed without a word.
    void missed();
};
PlantChanges &plantChanges();
