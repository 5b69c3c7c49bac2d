// The same for the programs' windows, with what nearly all of them include.
#pragma once
#include "cmake/pch_ui.h"

#include "core/common/modCommon.h"
#include "core/db/Record.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "core/ui/Layout.h"
#include "core/ui/RecordForm.h"
#include "core/ui/Window.h"
