// Commands that belong to single options: the account of the client programs, and documents for the help.
#pragma once
#include "console/document/DocumentPart.h"

namespace ui {
class TextBox;
}

namespace console {

class SettingsCommands : public DocumentPart {
    Q_OBJECT
public:
    using DocumentPart::DocumentPart;
    void connectControls() override;

    // Chooses a document for a list of links ("address=label", parted by commas): for the selected one, or a
    // new one at the end.
    static void URLOpenDialogFor(ui::TextBox &links);

private:
    void recreateClientUser();
};

} // namespace console
