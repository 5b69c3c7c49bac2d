// What products change on one machine: equivalence, weight, and what their figures are measured by.
#pragma once
#include "app/frmEnterNumber.h"
#include "config/ConfigurationOf.h"
#include "config/TargetBoxes.h"
#include "data/machine/Mapr.h"

struct ProductOnMachine : Mapr {
    QString Id_Prod;
    QString description;
    int type = 0;
};

class frmConfMaPr : public ConfigurationOf<ProductOnMachine>, public TakesEntries {
    Q_OBJECT
public:
    frmConfMaPr();
    void ShowIt(ui::Form *returnTo = nullptr);

    // Shows the product that was typed or chosen, and proposes its own factors.
    void txtProductId_LostFocus();
    void entryTaken(int operation, const QString &text) override;

protected:
    QList<ProductOnMachine> readAll() override;
    ProductOnMachine newRecord() const override;
    void entriesShown() override;
    bool isEdited() const override;
    bool mayStore(ProductOnMachine &typed, const ProductOnMachine *former) const override;
    QHash<QString, QStringList> needs(const ProductOnMachine &relation) const override {
        return {{QStringLiteral("Mach"), {m_machine}}, {QStringLiteral("Prod"), {relation.Id_Prod}}};
    }
    void insertRecord() override;
    void modifyRecord() override;

private:
    void describe();
    void selectMachine();
    void enableEntries();
    void showProduct();
    void pickProduct();

    ui::ComboBox *cmbMachine = nullptr;
    ui::Label *lblProductId = nullptr;
    ui::TextBox *txtProductId = nullptr;
    ui::Label *lblProduct = nullptr;
    ui::Label *lblEquiv = nullptr;
    ui::TextBox *txtEquiv = nullptr;
    ui::Label *lblWeight = nullptr;
    ui::TextBox *txtWeight = nullptr;
    ui::Label *lblUnit = nullptr;

    QStringList m_machines; // all that the person may configure
    QString m_machine;      // empty: none is chosen
    QString m_beginning;    // of the products in the list
    TargetBoxes m_targets;
    QString m_product;                // as it was shown last
    std::optional<int> m_productType; // nothing: there was no answer
};
