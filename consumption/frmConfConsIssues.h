// Why a machine consumed too much: an outline of codes, and the machines that each of them is for.
#pragma once
#include "config/ConfigurationOf.h"
#include "data/consumption/ConsIssueCode.h"
#include "platform/ui/ListBox.h"

struct ConfiguredIssueCode : ConsIssueCodeRow {
    QString machines; // comma list
};

class frmConfConsIssues : public ConfigurationOf<ConfiguredIssueCode> {
    Q_OBJECT
public:
    frmConfConsIssues();

protected:
    using Code = ConfiguredIssueCode;
    QList<Code> readAll() override;
    bool isSame(const Code &one, const Code &other) const override;
    void entriesShown() override;
    bool isEdited() const override;
    bool mayStore(Code &typed, const Code *former) const override;
    QString usersOf(const Code &code) const override;
    bool insert(const Code &added, QString *reason) override;
    bool update(const Change &change, QString *reason) override;
    bool remove(const Code &gone, QString *reason) override;
    void accept() override;

private:
    bool mayKeepOutline();

    ui::Label *lblCode = nullptr;
    ui::TextBox *txtId = nullptr;
    ui::Label *lblDesc = nullptr;
    ui::TextBox *txtDescription = nullptr;
    ui::Label *lblLevel = nullptr;
    ui::TextBox *txtLevel = nullptr;
    ui::Label *lblType = nullptr;
    ui::ComboBox *cmbConsiType = nullptr;
    ui::Label *lblMachines = nullptr;
    ui::ListBox *lstProcess = nullptr;
    QString m_shownMachines; // as they were selected when the entries were filled
};
