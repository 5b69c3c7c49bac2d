// The log-in window of terminals where people type who they are.
#pragma once
#include "app/LoginWindow.h"
#include "platform/ui/CheckBox.h"

class frmConfWhoAmI0 : public LoginWindow {
    Q_OBJECT
public:
    frmConfWhoAmI0();
    void focusFirstEntry() override; // the first one that is empty

protected:
    void prepare() override;
    void prepareApproval() override;
    QString chosenPerson() const override;
    VarnekUti::SessionOptions sessionOptions() const override;
    void pressedEnter() override;
    void paintEvent(QPaintEvent *event) override;

private:
    void OpenWelcomePage();

    ui::TextBox *txtUser = nullptr;
    ui::CheckBox *chkRememberMe = nullptr;
    TarskButton *cmdConnection = nullptr;
    TarskButton *cmdRefresh = nullptr;
    TarskButton *cmdRegister = nullptr;
    ui::Label *lblVersion = nullptr;
    ui::Label *lblCompany = nullptr;
    ui::Label *lblUser = nullptr;
    ui::Label *lblPassword = nullptr;
    QPixmap m_picture;
};
