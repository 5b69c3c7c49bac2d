#include "core/system/ProgramState.h"

ProgramState &program() {
    static ProgramState state;
    return state;
}

void resetProgram() {
    program() = ProgramState();
}
