// What a dashboard hands to its two parts, and what it keeps for each company and machine.
#pragma once
#include <QString>
#include <array>

struct DashboardSettings {
    QString APIHost; // of the server API; ends with "/"
    QString URL;     // page of the chart
    QString IP;      // database server of the company
    int Port = 0;
    QString Company;
    QString Session; // never stored or shown
    QString Area;
    QString Process; // machine
    QString StartDate;
    QString EndDate;
    QString User;
    QString Device;
    // For OEE, target, green target, produced, bad, good, total, and a server that doesn't answer
    std::array<QString, 8> labels;

    quint8 Planned = 0;
    quint8 RatiosType = 0;
    quint8 RatiosTypeTarget = 2;
    quint8 Produced = 1;
    quint8 Bad = 1;
    quint8 Good = 1;
    quint8 Difference = 0;
    bool Accumulated = false; // figures count from the start of the period
    bool HoursExtraAdd = true;

    // Without stored ones all are 0 and false.
    void LoadSettings();
    void SaveSettings() const;

    // No period is longer than 999999 hours. Throws for what is no stamp.
    void ClampPeriod();

private:
    QString key() const;
};
