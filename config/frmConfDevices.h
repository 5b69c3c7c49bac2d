// Terminals: what each one shows, how people log in and type there. The entries have two pages.
#pragma once
#include "config/ConfigurationOf.h"
#include "config/IdFilterBox.h"
#include "data/machine/Devi.h"
#include "platform/ui/Dialogs.h"

class frmConfDevices : public ConfigurationOf<Renamable<Devi>> {
    Q_OBJECT
public:
    frmConfDevices();

protected:
    using Terminal = Renamable<Devi>;
    QList<Terminal> readAll() override;
    Terminal newRecord() const override;
    void entriesShown() override;
    bool isEdited() const override;
    bool isSame(const Terminal &one, const Terminal &other) const override;
    bool mayStore(Terminal &typed, const Terminal *former) const override;

    bool storeRecords(QString &reason) override;
    bool store(const Changes &changes, QString &reason) override;
    bool remove(const Terminal &gone, QString *reason) override;
    bool insert(const Terminal &added, QString *reason) override;
    bool update(const Change &change, QString *reason) override;

private:
    enum Page { FirstPage, SecondPage };
    void describe();
    void bindEntries();
    void connectEntries();
    void fillChoices();
    void showPage(Page page) const;
    void showPageOf(const ui::Widget *entry) const;
    void applyDataType() const;
    bool checkId(Terminal &typed, const Terminal *former) const;
    bool checkLinks(Terminal &typed) const;
    static bool updateLinks(const Change &change, QString *reason);

    ui::Label *lblCod = nullptr;
    ui::TextBox *txtId = nullptr;
    ui::CheckBox *chkKI = nullptr;
    ui::CheckBox *chkDemo = nullptr;
    TarskButton *cmdMoreTU = nullptr;
    // --- First page
    ui::CheckBox *chkSuperv = nullptr;
    ui::CheckBox *chkHideHelp = nullptr;
    ui::CheckBox *chkAdminExits = nullptr;
    ui::Label *lblLine = nullptr;
    ui::TextBox *txtLines = nullptr;
    ui::Label *lblMachs = nullptr;
    ui::TextBox *txtProcesses = nullptr;
    ui::Label *lblKeyboard = nullptr;
    ui::ComboBox *cmbKeyboard = nullptr;
    ui::Label *lblLogin = nullptr;
    ui::ComboBox *cmbLogin = nullptr;
    ui::Label *lblAutoLogOut = nullptr;
    ui::TextBox *txtAutoLogOut = nullptr;
    ui::Label *lblAutoLogOutMin = nullptr;
    ui::Label *lblDefaultRatio = nullptr;
    ui::ComboBox *cmbDefRatio = nullptr;
    ui::Label *lblFirstDayOfWeek = nullptr;
    ui::ComboBox *cmbFDOW = nullptr;
    ui::Label *lblLogDetail = nullptr;
    ui::ComboBox *cmbLogDetail = nullptr;
    ui::Label *lblDataType = nullptr;
    ui::ComboBox *cmbDataType = nullptr;
    ui::TextBox *txtDataCust = nullptr;
    // --- Second page
    ui::CheckBox *chkAllowMin = nullptr;
    ui::CheckBox *chkPreselectTeam = nullptr;
    ui::Label *lblURL = nullptr;
    ui::TextBox *txtURL = nullptr;
    TarskButton *cmdURL = nullptr;
    TarskButton *cmdSel = nullptr;
    ui::Label *lblMAC = nullptr;
    ui::TextBox *txtMAC = nullptr;
    ui::Label *lblVisType = nullptr;
    ui::ComboBox *cmbVisType = nullptr;
    ui::Label *lblPeriodToShow = nullptr;
    ui::ComboBox *cmbPeriodToShow = nullptr;
    ui::Label *lblTheme = nullptr;
    ui::ComboBox *cmbTheme = nullptr;
    ui::Label *lblResize = nullptr;
    ui::ComboBox *cmbResize = nullptr;
    ui::Label *lblScrWait = nullptr;
    ui::TextBox *txtScrWait = nullptr;
    ui::Label *lblScrPresent = nullptr;
    ui::TextBox *txtScrPresent = nullptr;
    ui::ControlArray<ui::Label> lblSecsLong;
    ui::FileDialog *cdi1 = nullptr;

    QList<ui::Widget *> m_pages[2];
    IdFilterBox m_lines;
    IdFilterBox m_machines;
};
