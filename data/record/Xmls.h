// Messages to and from other systems, kept with their answers (table Xmls).
#pragma once
#include "data/recordChanges.h"

struct Xmls {
    QString Id;
    QString Id2;
    quint8 Type = 0;
    QString XML;
    quint8 Status = 0;
    int Len = 0;
    QString Response;
    QString Created; // stamp

    static constexpr const char *table = "Xmls";
    static constexpr auto columns() {
        return record::columns<Xmls>({{"Id", &Xmls::Id},
                                      {"Id2", &Xmls::Id2},
                                      {"Type", &Xmls::Type},
                                      {"XML", &Xmls::XML},
                                      {"Status", &Xmls::Status},
                                      {"Len", &Xmls::Len},
                                      {"Response", &Xmls::Response},
                                      {"Created", &Xmls::Created}});
    }

    // The first message with that value in the column; nothing changes without one.
    bool GetRecord(const char *column, const QString &value) {
        return record::loadById(value, *this, column);
    }
    // False also for a change that is too long to be sent, as an answer of some thousand characters is.
    bool UpdateRecord(ChangeRecord assignments) const {
        return !Id.isEmpty() && record::sendUpdate<Xmls>(Id, std::move(assignments));
    }
};
