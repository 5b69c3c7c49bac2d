/*
 * Translates between the numbers in the row of a monitor and the words and places in its lists,
 * and tells what a signal type asks for. One table of drivers feeds vendorNames, GetVendorIndex
 * and vendorAt, so that word, place and code stay together. The signal kinds and types have no
 * such table: there the place in the list is itself the number. The questions about a type are
 * plain membership tests, some built on others, and needsMachine is one that the rules of the
 * monitor page use.
 */
#include "console/document/monitorWords.h"

using namespace Qt::StringLiterals;

namespace console {

namespace {

// Ties the word shown in the list to the code kept in the row. The place in the list is not stored
// here; it is the position in the table.
struct Driver {
    const char *name;
    Moni::Vendor code;
};
// The order is that of the list and free of the codes, since both directions search or index this
// table. The first row has to stay "<None>", because GetVendorIndex falls back to place 0.
constexpr Driver drivers[] = {{"<None>", Moni::NoVendor},   {"tarskBOX_1", Moni::tarskBOX_1},
                              {"tarskHIP", Moni::tarskHIP}, {"tarskSIM_1", Moni::tarskSIM_1},
                              {"Manual", Moni::Manual},     {"MQTT", Moni::MQTT},
                              {"OPCDA", Moni::OPCDA},       {"OPCUA", Moni::OPCUA},
                              {"Vision", Moni::Vision},     {"VisionIP", Moni::VisionIP}};

// The enumerators of Moni arrive as plain numbers, so a type read straight from a list can be
// tested without a cast.
bool isOneOf(int type, std::initializer_list<int> types) {
    return std::ranges::find(types, type) != types.end();
}

} // namespace

// Made from the table on the first call and kept, so a word's place here is the same one that
// GetVendorIndex returns and vendorAt expects.
const QStringList &vendorNames() {
    static const QStringList names = [] {
        QStringList all;
        for (const Driver &driver : drivers)
            all << QString::fromLatin1(driver.name);
        return all;
    }();
    return names;
}

// The position is the distance from the start of the table: MQTT is found at 5. A code that isn't
// there gives 0, and vendorAt(0) is NoVendor, so such a code doesn't come back from a round trip
// through the list.
int GetVendorIndex(int code) {
    const auto found = std::ranges::find(drivers, code, &Driver::code);
    return found == std::end(drivers) ? 0 : int(found - drivers);
}

// Clamped to the table, so any number may be passed: -1 gives the first driver, and 12 gives the
// one at place 9, the last of the ten.
Moni::Vendor vendorAt(int place) {
    return drivers[std::clamp(place, 0, int(std::size(drivers)) - 1)].code;
}

const QStringList &signalKinds() {
    static const QStringList names{u"Counter"_s, u"Signal"_s, u"UDL"_s};
    return names;
}

// The adjoining literals become one string before it is split, so "Rewo." and "Pulse" form a
// single word at place 9. A word's place is the number of its type: new words belong where their
// number is, and one inserted earlier would shift the meaning of all that follow.
const QStringList &signalTypes() {
    static const QStringList names =
        u"Production|Scrap|Rework|Consumption|Generic|Avail.Prod.|Saturation|Prod.Pulse|Scra.Pulse|Rewo."
        u"Pulse|"
        "On/Off|On/Off_T|Good_S|Good_R|Good_SR|Sched.R|Sched.G|Sched.Y|Resul.R|Resul.G|Resul.Y|Statu.R|"
        "Statu.G|Statu.Y|Consu.R|Consu.G|Consu.Y|Autoc.R|Autoc.G|Autoc.Y|SPC.R|SPC.G|SPC.Y|SPC.A|LifeBit|"
        "Justify|Justify_A|ResChange|OEE.R|OEE.G|OEE.Y|Subscription|Status Active|Measure_Res|Result_Id|"
        "Measure"_s.split(u'|');
    return names;
}

bool isPulse(int type) {
    return isOneOf(type, {Moni::ProductionPulse, Moni::ScrapPulse, Moni::ReworkPulse});
}

// The types that count a quantity by a running number. The pulse types are not among them; isPulse
// answers for those.
bool isCounter(int type) {
    return hasIndicator(type) || type == Moni::Consumption;
}

bool hasIndicator(int type) {
    return isOneOf(type, {Moni::Production, Moni::Scrap, Moni::Rework, Moni::GoodOfScrap, Moni::GoodOfRework,
                          Moni::GoodOfBoth});
}

// Differs from hasIndicator in both directions: ProductionPulse is added, and plain Scrap and
// Rework are left out.
bool hasThreshold(int type) {
    return isOneOf(type, {Moni::Production, Moni::ProductionPulse, Moni::GoodOfScrap, Moni::GoodOfRework,
                          Moni::GoodOfBoth});
}

bool isMeasure(int type) {
    return isOneOf(type, {Moni::MeasureOfResult, Moni::Measure});
}

// For these types the rules refuse a monitor without a process. Extending isMeasure extends this
// requirement with it.
bool needsMachine(int type) {
    return isMeasure(type) || isOneOf(type, {Moni::ResultChange, Moni::ResultId});
}

} // namespace console
