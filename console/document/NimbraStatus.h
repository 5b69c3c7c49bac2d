// Whether the Nimbra synchronisation works, in the last card of the services.
#pragma once
#include "console/document/DocumentPart.h"

namespace console {

class NimbraStatus : public DocumentPart {
    Q_OBJECT
public:
    using DocumentPart::DocumentPart;
    void connectControls() override;
    void settingsRead() override { RefreshNimbraStatus(); }
    void refreshActivity() override { RefreshNimbraStatus(); }

private:
    void RefreshNimbraStatus();
    QString ReadNimbraStatus();
};

} // namespace console
