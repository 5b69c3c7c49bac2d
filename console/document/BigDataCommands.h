// Failures that are foreseen: preparing the data from which forecasts are learnt, trying one, and comparing
// those of a period with what really happened.
#pragma once
#include "console/document/DocumentPart.h"

namespace console {

class BigDataCommands : public DocumentPart {
    Q_OBJECT
public:
    using DocumentPart::DocumentPart;
    void connectControls() override;

private:
    void VerifyPredictions();
    void PrepareBigData();
    void RunEnvision();

    void addCommand(const char *button, void (BigDataCommands::*command)());
};

} // namespace console
