// Looks at the main program's mark of life every five seconds and says what to show.
#pragma once
#include "core/system/AliveMarker.h"

#include <array>

namespace restarter {

class Watch {
public:
    // What is supervised: the program itself, and alerts of six kinds.
    enum Area { Application, Schedule, Results, Status, Consumption, Autocontrol, Quality };
    static constexpr int areas = 7;
    enum class Notice { None, Restart, Alerts };

    // Reads the settings; without good ones only the program itself is supervised.
    Watch();

    bool supervises(Area area) const { return m_flags[area]; }
    bool ignoresAll() const;
    // The program itself stays supervised as long as one kind of alerts is, and begins to be with it.
    void toggle(Area area);
    void ignoreAll();

    // One look, given what is shown now.
    Notice tick(Notice shown);
    // Of the kinds from Schedule on; 0 where there is none.
    const QList<int> &alertColours() const { return m_colours; }

private:
    bool INI_Read();
    void INI_Write() const;

    std::array<bool, areas> m_flags{true};
    AliveMarker m_marker;
    QList<int> m_colours;
    int m_staleTicks = 0;
};

// Keeps the last failure in a file beside the program: that one can't be read, written or started. Gives the
// words for people.
QString logError(const QString &procedure, const QString &file);

} // namespace restarter
