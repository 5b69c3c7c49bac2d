// The user-defined fields of a product, a standard, a machine or of inspection tasks: which values are asked
// for, when, and where they come from.
#pragma once
#include "config/ConfigurationOf.h"
#include "config/OwnedField.h"

// Adds to the general record window what is special here: one row can stand for the same field of
// several owners, and recorded values depend on their definition.
class frmConfFields : public ConfigurationOf<OwnedField> {
    Q_OBJECT
public:
    frmConfFields();

    // ShowIt() uses these numbers as positions in its lists of tables and captions, so the order
    // matters.
    enum OwnerKind { Product, Standard, Machine, Tasks };
    // Several tasks can be edited as one.
    void ShowIt(ui::Form *returnTo, OwnerKind kind, const QStringList &owners);
    // The value lists have changed; this one was edited.
    void Id_Comb_Update(const QString &list);

protected:
    // Relies on m_table and m_owners, which ShowIt() sets before the window opens.
    QList<OwnedField> readAll() override { return OwnedField::MyLoadFields(m_table, m_owners); }
    QString tableName() const override { return m_table; }
    bool isOneRow() const override { return false; }
    OwnedField newRecord() const override;
    // Returns as many ids as there are owners, joined by commas.
    QString newId() const override;
    void columnsLaidOut() override;
    // A record brings its own type, so what is enabled has to be worked out again.
    void entriesShown() override { applyType(); }
    int placeOf(const OwnedField &typed, int former) const override;
    void choose(int row, Step step) override;
    void deleteRecord() override;
    // Can change the typed field: a new one may take over the ids of a field removed here. A null
    // former means that the field is new.
    bool mayStore(OwnedField &typed, const OwnedField *former) const override;
    // The ids a field refers to, by table. Without a value list or calculation the entry still
    // holds one empty id.
    QHash<QString, QStringList> needs(const OwnedField &field) const override {
        return {{m_ownerTable, field.Owners},
                {QStringLiteral("Comb"), {field.Id_Comb}},
                {QStringLiteral("Calc"), {field.Id_Calc}}};
    }
    bool remove(const OwnedField &gone, QString *reason) override;
    bool insert(const OwnedField &added, QString *reason) override;
    bool update(const Change &change, QString *reason) override;

private:
    // Leaves the field as it is if no field with the same variable was removed.
    void takeFormerIds(OwnedField &added) const;
    // Asks when there are recorded values.
    bool mayTouchValues(const OwnedField &field, const QString &question) const;
    void describe();
    void bindEntries();
    void fillLists();
    void applyType();
    void editValueList(const QString &list);
    void showRelations();

    // --- What is wrong with an entry (frmConfFields_checks.cpp)
    bool checkTexts(const OwnedField &typed) const;
    bool checkMandatory(const OwnedField &typed) const;
    bool checkValues(const OwnedField &typed) const;
    bool CheckValuesSyntax(const QString &values, const QString &variable) const;
    // Tells the user itself if the name is taken.
    bool mayUseVariable(const QString &variable, const OwnedField *former) const;
    bool mayRename(const OwnedField &typed, const OwnedField *former) const;

    ui::Label *lblParentTable = nullptr;
    ui::Label *lblFieldParent = nullptr;
    ui::TextBox *txtVar = nullptr;
    ui::TextBox *txtDesc = nullptr;
    ui::ComboBox *cmbFType = nullptr;
    ui::TextBox *txtMaxLength = nullptr;
    ui::TextBox *txtValues = nullptr;
    ui::ComboBox *cmbId_Comb = nullptr;
    TarskButton *cmdEdit = nullptr;
    ui::ComboBox *cmbId_Calc = nullptr;
    ui::ComboBox *cmbFClass = nullptr;
    ui::ComboBox *cmbMandat = nullptr;
    ui::ComboBox *cmbIO = nullptr;
    ui::CheckBox *chkCalculated = nullptr;
    ui::CheckBox *chkLocked = nullptr;
    ui::CheckBox *chkInherits = nullptr;
    ui::CheckBox *chkStock = nullptr;
    TarskButton *cmdRelations = nullptr;
    ui::Label *lblVariable = nullptr;
    ui::Label *lblDescription = nullptr;
    ui::Label *lblType = nullptr;
    ui::Label *lblMaxLength = nullptr;
    ui::Label *lblValue = nullptr;
    ui::Label *lblComb = nullptr;
    ui::Label *lblCalculation = nullptr;
    ui::Label *lblClass = nullptr;
    ui::Label *lblMandat = nullptr;
    ui::Label *lblIO = nullptr;

    // "CAuF" for tasks, "ProF" for the other kinds of owner.
    QString m_table = QStringLiteral("ProF");
    // Where the owners themselves are kept; needs() names it.
    QString m_ownerTable;
    // Several only for tasks; new fields get one definition for each.
    QStringList m_owners;
};
