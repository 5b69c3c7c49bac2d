// The plant's stock of a product, the same for all who show or offer it: what was counted last, and what was
// made and used since.
#pragma once
#include "data/record/StockRecord.h"

// One entry for each record that adds to it or takes from it; the fields tell lots apart. Each lot counts
// from its own last count on. One that was never counted does from the last count of all, and is gone when it
// is used up; when nothing was ever counted, the live records tell. except: a movement that is about to
// change.
QList<StockRecord::Lot> productStock(const QString &product, const QString &except = {});
