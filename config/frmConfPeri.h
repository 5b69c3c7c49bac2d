// Periods: the lengths of time over which the main window shows figures.
#pragma once
#include "config/ConfigurationOf.h"
#include "data/record/Peri.h"

class frmConfPeri : public ConfigurationOf<Renamable<Peri>> {
    Q_OBJECT
public:
    frmConfPeri();
    // Only a plant with shifts has periods.
    void ShowIt(ui::Form *returnTo = nullptr);

protected:
    using Period = Renamable<Peri>;
    Period newRecord() const override;
    void entriesShown() override;
    bool isEdited() const override;
    bool mayStore(Period &typed, const Period *former) const override;
    QHash<QString, QStringList> needs(const Period &period) const override {
        return {{QStringLiteral("Shif"), {period.Nat == Peri::Rolling ? QString() : period.Id_Shift}}};
    }
    void insertRecord() override;
    bool store(const Changes &changes, QString &reason) override;

private:
    void applyNature();

    ui::Label *lblCod = nullptr;
    ui::TextBox *txtId = nullptr;
    ui::Label *lblMin = nullptr;
    ui::TextBox *txtMin = nullptr;
    ui::CheckBox *chkNat = nullptr;
    ui::Label *lblShift = nullptr;
    ui::ComboBox *cmbShift = nullptr;
};
