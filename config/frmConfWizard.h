// The first hour of a new plant: what has to be configured, in the order in which one needs the other, and
// how far it is.
#pragma once
#include "core/ui/Window.h"
#include "platform/ui/CheckBox.h"
#include "platform/ui/Label.h"

class frmConfWizard : public Window {
    Q_OBJECT
public:
    frmConfWizard();
    // It opens by itself while the configuration is not complete. Once at the start of the program.
    static void plugIn();
    void ShowIt(ui::Form *returnTo);

    void setVisible(bool visible) override;

protected:
    void closeBoxPressed() override { exit(); }

private:
    void describe();
    void RefreshItems();
    void exit();

    ui::Label *lblTitle = nullptr;
    ui::Label *lblClicOnItem = nullptr;
    ui::ControlArray<TarskButton> lblCheckConf; // a press opens the screen
    ui::ControlArray<ui::CheckBox> chkCheckConf;
    TarskButton *cmdExit = nullptr;
    ui::CheckBox *chkDontShowMore = nullptr;

    bool m_leadsToMain = false;
};
