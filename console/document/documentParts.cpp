#include "console/document/ActivityPage.h"
#include "console/document/BigDataCommands.h"
#include "console/document/CameraWindows.h"
#include "console/document/MailTests.h"
#include "console/document/MonitorPage.h"
#include "console/document/NimbraStatus.h"
#include "console/document/ProcessCommands.h"
#include "console/document/ProcessTools.h"
#include "console/document/RecoverySettings.h"
#include "console/document/ServerTasks.h"
#include "console/document/ServiceCards.h"
#include "console/document/SettingsCommands.h"

namespace console {

template <typename Part>
static void add(DocumentParts &parts, frmDocument &document) {
    parts.push_back(std::make_unique<Part>(document));
}

// They are told in this order.
DocumentParts partsOf(frmDocument &document) {
    DocumentParts parts;
    add<ServiceCards>(parts, document);
    add<NimbraStatus>(parts, document);
    add<ActivityPage>(parts, document);
    add<ProcessCommands>(parts, document);
    add<ProcessTools>(parts, document);
    add<MonitorPage>(parts, document);
    add<CameraWindows>(parts, document);
    add<ServerTasks>(parts, document);
    add<BigDataCommands>(parts, document);
    add<RecoverySettings>(parts, document);
    add<MailTests>(parts, document);
    add<SettingsCommands>(parts, document);
    return parts;
}

} // namespace console
