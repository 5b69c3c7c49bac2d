// How far the consumption of one owner should stay below its maximum.
#pragma once
#include "config/ConfigurationOf.h"
#include "consumption/ConsumptionOwner.h"
#include "data/consumption/ConsAssign.h"

// The same window serves different kinds of owners. The owner passed to ShowIt decides which table
// is edited.
class frmConfConsAssign : public ConfigurationOf<InTableOf<ConsAssign>> {
    Q_OBJECT
public:
    frmConfConsAssign();
    void ShowIt(ui::Form *returnTo, const ConsumptionOwner &owner);

protected:
    using Target = InTableOf<ConsAssign>;
    // Follows m_owner, so the answer changes with each ShowIt.
    QString tableName() const override { return m_owner.targets(); }
    QList<Target> readAll() override;
    Target newRecord() const override;
    bool mayStore(Target &typed, const Target *former) const override;
    // Names the records that a target refers to, by table: the owner itself and the consumption
    // type.
    QHash<QString, QStringList> needs(const Target &target) const override {
        return {{m_owner.records(), {m_owner.id}}, {QStringLiteral("CoTy"), {target.type}}};
    }

private:
    // The controls are null until the layout in the constructor has been built.
    ui::Label *lblOwner = nullptr;
    ui::Label *lblOwnerId = nullptr;
    ui::Label *lblCons = nullptr;
    ui::ComboBox *cmbConsumptions = nullptr;
    ui::Label *lblTarget1 = nullptr;
    ui::TextBox *txtTarget1 = nullptr;
    ui::Label *lblPercent = nullptr;
    ui::Label *lblTarget2 = nullptr;
    ui::TextBox *txtTarget2 = nullptr;
    ui::Label *lblPercent2 = nullptr;
    ui::Label *lblHint = nullptr;
    ConsumptionOwner m_owner;
};
