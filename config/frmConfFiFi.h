// Which value of one user-defined field allows which values of another, as a tree.
#pragma once
#include "config/ConfigurationWindow.h"
#include "data/fields/FiFi.h"
#include "platform/ui/ComboBox.h"
#include "platform/ui/TextBox.h"
#include "platform/ui/Tree.h"

class frmConfFiFi : public ConfigurationWindow {
    Q_OBJECT
public:
    frmConfFiFi();

    // Of the fields that are defined in this table: ProF or CAuF.
    void ShowIt(ui::Form *returnTo, const QString &definitions);

protected:
    bool readRecords() override;
    void showChosen() override;
    void insertRecord() override;
    void modifyRecord() override;
    void deleteRecord() override;
    int chosenRow() const override { return treRelations->selectedItem() ? 0 : -1; }
    bool isEdited() const override;
    bool hasChanges() const override { return m_hasChanges; }
    bool storeRecords(QString &reason) override;
    void accept() override;

private:
    // What a node stands for: a field that holds a value.
    struct FieldValue {
        QString variable;
        QString value;
        bool operator==(const FieldValue &) const = default;
    };
    static FieldValue valueOf(const ui::TreeNode *node);
    struct Placed {
        ui::TreeNode *node;
        FieldRelation relation;
    };
    QList<Placed> relations() const; // those above first
    QList<FieldRelation> withChangesOfOthers() const;

    bool BuildRelationTree();
    ui::TreeNode *AddNodeSorted(ui::TreeNode *parent, const FieldValue &value);
    void copyBelow(const ui::TreeNode *from, ui::TreeNode *to);
    void leaveToOthers(const ui::TreeNode *leaving, const ui::TreeNode *branch);
    FieldValue typed() const;
    bool CheckInput() const;
    bool HasDuplicateNodes();
    void treeChanged(ui::TreeNode *chosen);

    ui::Tree *treRelations = nullptr;
    ui::Label *lblField = nullptr;
    ui::ComboBox *cmbField = nullptr;
    ui::Label *lblValue = nullptr;
    ui::TextBox *txtVal = nullptr;

    QString m_definitions;
    QString m_table;
    QList<FieldRelation> m_stored; // as they were read
    QStringList m_variables;       // of the entries of cmbField
    QHash<QString, QString> m_descriptions;
    RecordForm<FieldRelation> m_entries;
    FieldValue m_settled; // what the entries were filled with, or what was taken from them last
    bool m_hasChanges = false;
};
