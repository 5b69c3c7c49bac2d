// Calculations: formulas over named variables, which machines and user-defined fields refer to.
#pragma once
#include "config/ConfigurationOf.h"
#include "data/fields/Calcs.h"

class frmConfCalc : public ConfigurationOf<Calcs> {
    Q_OBJECT
public:
    frmConfCalc();

protected:
    bool mayStore(Calcs &typed, const Calcs *former) const override;
    QString usersOf(const Calcs &calculation) const override;

private:
    bool checkFormula(const Calcs &typed) const;

    ui::TextBox *txtId = nullptr;
    ui::TextBox *txtVars = nullptr;
    ui::TextBox *txtUnits = nullptr;
    ui::TextBox *txtAlg = nullptr;
    ui::Label *lblName = nullptr;
    ui::Label *lblVariables = nullptr;
    ui::Label *lblUnits = nullptr;
    ui::Label *lblAlg = nullptr;
};
