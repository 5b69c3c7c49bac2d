#include "core/system/ProgramState.h"

#include "core/system/sides.h"

ProgramState &program() {
    static sides::Copied<ProgramState> state;
    return *state;
}

void resetProgram() {
    program() = ProgramState();
}
