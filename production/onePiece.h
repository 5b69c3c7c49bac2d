// A piece of what the machine makes now, recorded without a window and without questions.
#pragma once
#include "production/productionEntry.h"

// Not stored: the person knows why.
StoredProduction recordOnePiece(const QString &machine);
