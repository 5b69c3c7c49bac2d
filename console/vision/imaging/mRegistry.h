// The graphics filters that other programs have registered on this computer.
#pragma once
#include <QList>
#include <QString>

namespace console::mRegistry {

struct GraphicsFilterInfo {
    QString Extensions; // in small letters
    QString Name;
    QString Path;    // of the filter's module
    QString KeyPath; // below the machine's settings
};

// False when there are none, and the list stays.
bool EnumGraphicsFilters(QList<GraphicsFilterInfo> &filters, bool isExport);
GraphicsFilterInfo ReadFilterInfo(const QString &keyPath);
// "" when it is missing.
QString ReadLocalMachineString(const QString &keyPath, const QString &valueName);
// Up to the first character 0.
QString TrimAtNull(const QString &text);

} // namespace console::mRegistry
