// The products that a machine can make at a moment, as the production screens offer them, and what is kept of
// such answers: working one out reads every standard of the machine. Screens ask Mtp2::LFP, which looks here
// first.
#pragma once
#include <QList>
#include <QString>
#include <optional>

struct MachineProduct {
    QString Id;
    QString Desc;
    quint8 ProdType = 0;
    quint8 DisallowConf = 0;
    quint8 InPct = 0;
};

struct MachineProducts {
    QList<MachineProduct> products;
    QString from;  // the moment asked for
    QString until; // the next standard begins; empty: none is planned
};

namespace modGUI_Uti {

// What was asked. An empty time usage (all of production type) is another question than "0".
struct MachineProductsKey {
    QString machine;
    QString timeUsage;
    QString productPrefix;
    int type = 0;
    QString language;

    bool operator==(const MachineProductsKey &) const = default;
};

// The place of an answer that holds at that moment.
std::optional<int> FindMachineProductsEntry(const MachineProductsKey &key, const QString &dateTime,
                                            MachineProducts &products);
void AddMachineProductsEntry(const MachineProductsKey &key, const MachineProducts &products);
void UpdateMachineProductsEntry(int index, const MachineProducts &products);
// After a change of products or standards.
void ClearMachineProductsCache();
int MachineProductsCacheCount();

} // namespace modGUI_Uti
