// The station as a program, and terminals that talk to it.
#pragma once
#include "tests/station/TerminalWire.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/StationProgram.h"

// Three terminals, the last one with copies of the tables.
class CentralStationTest : public DatabaseTest {
protected:
    CentralStationTest() {
        database().run(
            QStringLiteral("INSERT INTO z9devi (Id,KI) VALUES ('T01',0),('T02',0),('T03',1);"
                           "INSERT INTO z9conf VALUES ('CENTRAL','ExternalHelpURL','http://help/a b#c]')"));
        station = std::make_unique<StationProgram>();
    }
    std::unique_ptr<StationProgram> station;
};
