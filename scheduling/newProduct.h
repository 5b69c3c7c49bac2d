// A machine changes to the product of an order, as part of the order's start: without the recording screen.
#pragma once
#include "production/productionEntry.h"

// With quantity 0. Nothing: the operator left, or knows why it can't be.
std::optional<StoredProduction> recordNewProduct(const Mach &machine, const QString &product,
                                                 const ProductionRequest &request);
