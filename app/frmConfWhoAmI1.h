// The log-in window of terminals in the plant: people pick their name and type a number, or hold their badge
// to the reader.
#pragma once
#include "app/LoginWindow.h"
#include "core/db/ScreenReader.h"
#include "core/localstore/VarnecPDB.h"
#include "data/machine/notifications.h"
#include "platform/ui/ListBox.h"

class frmConfWhoAmI1 : public LoginWindow {
    Q_OBJECT
public:
    frmConfWhoAmI1();
    void focusFirstEntry() override;

protected:
    void prepare() override;
    void prepareApproval() override;
    QString chosenPerson() const override;
    void pressedEnter() override;
    void pressedKey(int code) override;
    void enableTimers(bool on) override;
    void connectionChanged() override;

private:
    layout::Item numberPad();

    static QList<Badge> readPersonnel(const QString &device);
    bool LoadPersonnel(const QString &company);
    void loadOwnPersonnel(); // of the open company
    void followPersonnel();
    void tellWhenNobodyIsThere();
    void FillPersonnelLists();
    bool isUpdateRow() const { return m_badges.isEmpty(); } // the list's only row asks to look again
    void pickedRow();
    void leftCompany();

    void typeDigit(int digit);
    void turnPage(bool down);
    void JumpToInitial();
    void cancel();

    void ShowNotifications(bool on);
    void flash();

    ui::ListBox *lstPersonnel = nullptr;
    ui::ControlArray<TarskButton> cmdNumber;
    ui::ControlArray<TarskButton> cmdMove;
    ui::ControlArray<TarskButton> lblNoti;
    TarskButton *cmdSel = nullptr;
    ui::TextBox *txtKey = nullptr; // the chosen letter
    TarskButton *cmdCancel = nullptr;
    ui::Label *lblCompany = nullptr;
    ui::Label *lblPassword = nullptr;
    ui::Timer *tmrNotiButtons = nullptr;
    ui::Timer *tmrFlash = nullptr;

    VarnecPDB::Watch m_tables{{QStringLiteral("Pers"), QStringLiteral("PeLi"), QStringLiteral("DeLi")}};
    ScreenReader m_reader;
    bool m_isLoading = false; // the persons of the company that was typed
    bool m_clearOnNextDigit = false;
    modGUI_Uti::DeviceNotifications m_notifications;
    bool m_isLit = false; // the notifications show their colours just now
};
