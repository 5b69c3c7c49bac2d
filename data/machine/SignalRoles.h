// What somebody should look after at a machine or in an area.
#pragma once
#include "core/db/Record.h"

// Colour roles of the marks on its panel; 0: no signal. Base of the records that have them.
struct SignalRoles {
    quint8 Sch_Col = 0;
    quint8 Pro_Col = 0;
    quint8 Ti0_Col = 0; // time usage, for three levels of responsibility
    quint8 Ti1_Col = 0;
    quint8 Ti2_Col = 0;
    quint8 Co0_Col = 0; // consumption, likewise
    quint8 Co1_Col = 0;
    quint8 Co2_Col = 0;
    quint8 Aut_Col = 0;
    quint8 SPC0_Col = 0;
    quint8 SPC1_Col = 0;

    static constexpr auto columns() {
        return record::columns<SignalRoles>({{"Sch_Col", &SignalRoles::Sch_Col},
                                             {"Pro_Col", &SignalRoles::Pro_Col},
                                             {"Ti0_Col", &SignalRoles::Ti0_Col},
                                             {"Ti1_Col", &SignalRoles::Ti1_Col},
                                             {"Ti2_Col", &SignalRoles::Ti2_Col},
                                             {"Co0_Col", &SignalRoles::Co0_Col},
                                             {"Co1_Col", &SignalRoles::Co1_Col},
                                             {"Co2_Col", &SignalRoles::Co2_Col},
                                             {"Aut_Col", &SignalRoles::Aut_Col},
                                             {"SPC0_Col", &SignalRoles::SPC0_Col},
                                             {"SPC1_Col", &SignalRoles::SPC1_Col}});
    }
};
