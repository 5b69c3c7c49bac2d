#include "console/document/ActivityPage.h"
#include "console/document/MonitorPage.h"
#include "console/document/ProcessTools.h"
#include "console/document/ServiceCards.h"

namespace console {

template <typename... Parts>
static DocumentParts made(frmDocument &document) {
    DocumentParts parts;
    (parts.push_back(std::make_unique<Parts>(document)), ...);
    return parts;
}

// They are told in this order.
DocumentParts partsOf(frmDocument &document) {
    return made<ServiceCards, //
                ActivityPage, //
                MonitorPage,  //
                ProcessTools>(document);
}

} // namespace console
