// Main and recovery server: which role this one has, whether the other one answers, and the change of roles.
#pragma once
#include "console/document/DocumentPart.h"

namespace console {

class Recovery;
struct ServerLogin;

class RecoverySettings : public DocumentPart {
    Q_OBJECT
public:
    using DocumentPart::DocumentPart;
    void connectControls() override;
    void settingsRead() override;
    void pageShown(int page) override;

    // The services start with the computer where they belong, and only on demand on a slave.
    void ApplyRecoveryStartTypes(bool checkFirst);

private:
    bool ValidateRecoverySettings();
    void ApplyRecoveryRole();
    void ShowRecoverySettings();
    void tellWhetherItFollows();
    bool changeRole(Recovery &recovery, const ServerLogin &administrator);
    bool isSlave() const; // as chosen
    bool isElsewhere() const;
    QString nameOfServer() const;
};

} // namespace console
