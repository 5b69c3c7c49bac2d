// Asks for a machine and a moment. The window that opened it then shows that machine's shift of the moment.
#pragma once
#include "core/ui/Window.h"
#include "platform/ui/ComboBox.h"
#include "platform/ui/Label.h"
#include "platform/ui/Shape.h"
#include "platform/ui/TextBox.h"

class frmTSSelect : public Window {
    Q_OBJECT
public:
    frmTSSelect();

    // Proposes the machine and the beginning of the request. `returnTo` is a ShowsMachine. Without a machine
    // to go back to, leaving leads to the main window.
    void ShowIt(const ShowRequest &request, bool returnToMain);

protected:
    void closeBoxPressed() override { cancel(); }

private:
    void fillSelection(const QString &machine, const QString &stamp);
    void showDateTime(const QDateTime &moment);
    void fillMachines(const QString &machine);
    void mark(ui::TextBox *box, bool isMissing);
    void dateChanged();
    void timeChanged();
    void machineChanged();
    // Marks the first entry that is missing.
    void validateSelection(bool focus);
    QString machine() const;                 // empty: none is chosen
    std::optional<QDateTime> moment() const; // as typed

    void accept();
    void locate();
    void cancel();

    ui::Label *lblSelect = nullptr;
    ui::Label *lblUser = nullptr;
    ui::Label *lblMach = nullptr;
    ui::Label *lblDate = nullptr;
    ui::Label *lblTime = nullptr;
    ui::Label *lblWeekName = nullptr;
    ui::Label *lblWeek = nullptr;
    ui::ComboBox *cmbMachine = nullptr;
    ui::TextBox *txtDate = nullptr;
    ui::TextBox *txtStartTime = nullptr;
    ui::Shape *shaPage = nullptr;
    TarskButton *cmdClose = nullptr;
    TarskButton *cmdCancel = nullptr;
    TarskButton *cmdLocate = nullptr;

    bool m_returnToMain = false;
};
