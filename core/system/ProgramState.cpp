#include "core/system/ProgramState.h"

#include "core/system/options.h"
#include "core/system/sides.h"

ProgramState::ProgramState() {
    for (const Option &option : companyOptions()) {
        if (option.reader && option.form != Option::InMemoryOnly)
            option.reader(*this, QLatin1String(option.standard));
    }
}

ProgramState &program() {
    static sides::Copied<ProgramState> state;
    return *state;
}

void resetProgram() {
    program() = ProgramState();
}
