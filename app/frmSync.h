// Asks a device or the central station to send its data to others, and shows how far a transfer is that this
// terminal sends or receives.
#pragma once
#include "core/ui/Window.h"
#include "data/VarnekDev_messages.h"
#include "platform/ui/CheckBox.h"
#include "platform/ui/ComboBox.h"
#include "platform/ui/Shape.h"
#include "platform/ui/TextBox.h"

class frmSync : public Window {
    Q_OBJECT
public:
    frmSync();

    // From now on transfers appear here. Once at the start of the program.
    static void plugIn();

    // Opens it for a request; closing it by its button shows the other window again.
    void ShowIt(ui::Form *returnTo);
    // Opens it for a transfer: nothing can be entered.
    void ShowForm(const VarnekDev::Transfer &transfer);
    void ShowProgress();
    void HideSyncForm();

    // Of the present transfer, which tells its total when it begins.
    int LngTotalRecords = 0;
    int LngActualRecord = 0;

protected:
    void closeBoxPressed() override;

private:
    void clearForRequest();
    void enableEntries(bool on);
    void open(ui::Form *returnTo);

    void request();
    QStringList destinations(const QString &origin) const;
    void showSending(int sent, int total);

    ui::Label *lblThisDevice = nullptr;
    ui::Label *lblText = nullptr;
    ui::ComboBox *cmbWhatSync = nullptr;
    ui::Label *lblOriginA = nullptr;
    ui::ComboBox *cmbOrigin = nullptr;
    ui::TextBox *txtOrigin = nullptr;
    ui::Label *lblDestinationB = nullptr;
    ui::ComboBox *cmbDestination = nullptr;
    ui::TextBox *txtDestination = nullptr;
    ui::Label *lblPeriod = nullptr;
    ui::Label *lblFrom = nullptr;
    ui::TextBox *txtDate = nullptr;
    ui::Label *lblT = nullptr;
    ui::TextBox *txtDateEnd = nullptr;
    ui::CheckBox *chkPrevDel = nullptr;
    ui::Shape *lblSyncProgressFrame = nullptr;
    ui::Shape *lblSyncProgress = nullptr;
    ui::Label *lblStatus = nullptr;
    TarskButton *cmdSync = nullptr;
    TarskButton *cmdClose = nullptr;

    QPointer<ui::Form> m_returnTo;
};
