// The currencies in which consumption costs something. One of them is the base of the others.
#pragma once
#include "config/ConfigurationOf.h"
#include "data/consumption/Currency.h"

class frmConfCurrency : public ConfigurationOf<CurrencyRow> {
    Q_OBJECT
public:
    frmConfCurrency();

protected:
    bool mayStore(CurrencyRow &typed, const CurrencyRow *former) const override;
    QString usersOf(const CurrencyRow &currency) const override;
    void rowsShown() override;
    void accept() override;

private:
    QString base() const; // empty: there is none

    ui::Label *lblDesc = nullptr;
    ui::TextBox *txtId = nullptr;
    ui::Label *lblEquiv = nullptr;
    ui::TextBox *txtEquiv = nullptr;
    ui::Label *lblEuro = nullptr; // the base
};
