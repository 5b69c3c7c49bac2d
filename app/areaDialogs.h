// Creates areas, gives them their machines, and asks for an area and a machine in it.
#pragma once
#include <QString>
#include <optional>

namespace modGUI_Uti {

// Below the parent; "*", the company's name and an empty text stand for the top.
bool CreateArea(QString parent);
void TellAreaMissing(const QString &area); // or unreadable
bool ChooseProcessForArea(const QString &area);
// After areas, their machines or the rights on them have changed: what is known of those below the area is
// read again, and the person's own.
void ReadAreasAgain(const QString &line);

struct AreaAndProcess {
    QString area;
    QString areaDescription;
    QString process;
    QString processDescription;
};
struct AreaQuestion {
    QString area;
    QString areaDescription;
    QString process;         // chosen at first
    bool withOrders = false; // tell what each machine works on
    bool askArea = true;
    QString prompt;
    QString title;
};
std::optional<AreaAndProcess> ChooseAreaAndProcess(const AreaQuestion &question);

// The table whose records a window shows ("frmTimeSheet": TSTU); empty: none.
QString FormModuleCode(const QString &form);

} // namespace modGUI_Uti
