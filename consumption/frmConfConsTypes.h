// Consumption types: what machines consume, in which unit and at the price of which currency.
#pragma once
#include "config/ConfigurationOf.h"
#include "data/consumption/ConsType.h"

// The base class drives the editing and calls these overrides: readAll for the lists and rows,
// newRecord for the starting values, mayStore before a type is stored.
class frmConfConsTypes : public ConfigurationOf<ConsType> {
    Q_OBJECT
public:
    frmConfConsTypes();

protected:
    QList<ConsType> readAll() override;
    ConsType newRecord() const override;
    bool mayStore(ConsType &typed, const ConsType *former) const override;
    // A type without a currency passes an empty id for "Curr". The unit isn't empty once mayStore
    // has accepted the type.
    QHash<QString, QStringList> needs(const ConsType &type) const override {
        return {{QStringLiteral("Unit"), {type.Id_Unit}}, {QStringLiteral("Curr"), {type.Id_Curr}}};
    }
    QString usersOf(const ConsType &type) const override;

private:
    // Null until the constructor has built the layout; the bindings in m_entries are made after
    // that.
    ui::Label *lblCod = nullptr;
    ui::TextBox *txtId = nullptr;
    ui::Label *lblDesc = nullptr;
    ui::TextBox *txtDescription = nullptr;
    ui::Label *lblUnit = nullptr;
    ui::ComboBox *cmbUnit = nullptr;
    ui::Label *lblEquivalents = nullptr;
    ui::TextBox *txtEquivalents = nullptr;
    ui::Label *lblCurrency = nullptr;
    ui::ComboBox *cmbCurrency = nullptr;
    ui::CheckBox *chkAuto = nullptr;
    ui::CheckBox *chkIncentive = nullptr;
    ui::CheckBox *chkCost = nullptr;
};
