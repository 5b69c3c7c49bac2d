#pragma once
#include "core/common/VarnekUtiCommon.h"
#include "core/system/PlantChanges.h"

// What the central station hears of machines and orders, each in one place. station/MessageHandler.cpp acts
// on it; station/formerMachines.cpp knows where the machine stands in it. An id is the time of the message.
// False: it was neither sent nor kept.
namespace stationNotices {

// The station reckons the machine's figures anew since then, and tells the other terminals.
bool recordsChanged(PlantChanges::Kind kind, const QString &machine, const QString &since,
                    const QString &id = VarnekUtiCommon::GetNowStamp());

struct Order {
    QString machine;
    QString id;
};
// After each of these the station counts the order's pieces anew.
bool countOrder(const Order &order, bool isWorking = false);
bool orderGotStatus(const Order &order, int status, const QString &stamp, const QString &id);
bool orderWasCorrected(const Order &order, int status); // in its history

} // namespace stationNotices
