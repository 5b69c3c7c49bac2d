// What one owner may consume, in versions: each holds from a moment on. A product has its limits for a piece,
// all others for a time.
#pragma once
#include "config/ConfigurationOf.h"
#include "consumption/ConsumptionOwner.h"
#include "data/consumption/ConsType.h"
#include "data/consumption/Core.h"

// The Id holds type and start in one text; day and time are its pieces for the entry fields.
// readAll takes them out and mayStore puts them back, so setting them alone moves nothing.
struct ConfiguredRelation : InTableOf<Core> {
    QString day;  // from which it holds
    QString time; // hhmm
};

// The same form serves all kinds of owners: m_owner selects the table, and isProduct decides
// between limits for a piece and limits for a time.
class frmConfCons : public ConfigurationOf<ConfiguredRelation> {
    Q_OBJECT
public:
    frmConfCons();
    void ShowIt(ui::Form *returnTo, const ConsumptionOwner &owner);

protected:
    using Relation = ConfiguredRelation;
    // Changes with the owner: CoMd for a product, CoMp for a machine.
    QString tableName() const override { return m_owner.relations(); }
    QList<Relation> readAll() override;
    Relation newRecord() const override;
    void columnsLaidOut() override;
    // Another record brings another type and time unit, so the labels must be built anew.
    void entriesShown() override { showUnits(); }
    // The record keeps its former place; a negative one, for a record without a place, becomes 0.
    int placeOf(const Relation &, int former) const override { return std::max(former, 0); }
    bool mayStore(Relation &typed, const Relation *former) const override;
    QHash<QString, QStringList> needs(const Relation &relation) const override {
        // A relation refers to two other records, its owner and its consumption type. The owner's
        // table depends on the kind: Mach for a machine, Pers for a person.
        return {{m_owner.records(), {m_owner.id}}, {QStringLiteral("CoTy"), {relation.type}}};
    }

private:
    void describe();
    void fillLists();
    void showUnits();
    bool isProduct() const { return m_owner.kind == ConsumptionOwner::Product; }
    ConsType typeOf(const QString &id) const;

    // All controls are null until describe has run in the constructor.
    ui::Label *lblOwner = nullptr;
    ui::Label *lblOwnerId = nullptr;
    ui::Label *lblCons = nullptr;
    ui::ComboBox *cmbConsumptions = nullptr;
    ui::Label *lblConsMin = nullptr;
    ui::TextBox *txtConsMin = nullptr;
    ui::Label *lblUnit = nullptr;
    ui::Label *lblConsMax = nullptr;
    ui::TextBox *txtConsMax = nullptr;
    ui::Label *lblUnit2 = nullptr;
    ui::Label *lblValidFrom = nullptr;
    ui::TextBox *txtDateFrom = nullptr;
    ui::TextBox *txtTimeFrom = nullptr;
    ui::Label *lblSeconds = nullptr;
    ui::TextBox *txtSeconds = nullptr;
    ui::Label *lblTimeUnit = nullptr;
    ui::ComboBox *cmbTimeUnits = nullptr;
    ui::Label *lblIO = nullptr;
    ui::ComboBox *cmbIO = nullptr;
    ui::CheckBox *chkDaily = nullptr;
    ui::Label *lblCost = nullptr;
    ui::TextBox *txtCostMin = nullptr;
    ui::Label *lblCurrencyUnit = nullptr;
    ui::Label *lblCO2 = nullptr;
    ui::TextBox *txtCO2Q = nullptr;
    ui::Label *lblCO2unit = nullptr;

    // Until ShowIt sets it, this is a machine with an empty id.
    ConsumptionOwner m_owner;
    QList<ConsType> m_types; // all
};
