// Every option of a company's terminals, one line each. The terminals and the central station that sends them
// their values both work by this table.
#pragma once
#include "core/system/ProgramState.h"

#include <span>

struct Option {
    // How a value that the central station has sent stands in the terminal's file.
    enum Form { AsSent, WholeNumber, Number, Address, InMemoryOnly };
    using Reader = void (*)(ProgramState &state, const QString &text);

    const char *name;
    const char *standard;
    int place = 0;           // among the fields that the central station sends; 0: the terminal's own option
    Reader reader = nullptr; // into a member of the program's state; without one the file is asked
    Form form = AsSent;
    const char *setting = nullptr; // its name in the table Conf, where that differs

    const char *settingName() const { return setting ? setting : name; }
};
std::span<const Option> companyOptions();

inline constexpr int sentOptions = 56; // some places are reserved
// They part what is sent: no value arrives with one. Only addresses have another sign for "#".
inline constexpr QStringView unsendable = u"~#]";
enum OptionPlace { RecoveryIP = 43, RecoveryPort = 44, ExternalHelpURL = 48, RemoteApps = 51 };
