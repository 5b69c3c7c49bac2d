// The routes of products: ways to make them, each with its steps.
#pragma once
#include "app/frmEnterNumber.h"
#include "config/ConfigurationOf.h"
#include "data/order/rout.h"

class frmConfRoutes : public ConfigurationOf<rout>, public TakesEntries {
    Q_OBJECT
public:
    frmConfRoutes();

    void entryTaken(int operation, const QString &text) override;

protected:
    QList<rout> readAll() override { return rout::LoadRoutes(); }
    bool mayStore(rout &typed, const rout *former) const override;
    QHash<QString, QStringList> needs(const rout &route) const override {
        return {{QStringLiteral("Prod"), {route.Id_Prod}}};
    }
    QString nameOf(const rout &route) const override { // nobody sees its id
        return route.Desc.isEmpty() ? route.Id_Prod : route.Desc;
    }
    void entriesShown() override;
    bool remove(const rout &gone, QString *reason) override;

private:
    void txtId_Prod_LostFocus();
    void pickProduct();
    void showSteps();

    ui::TextBox *txtDescription = nullptr;
    ui::TextBox *txtId_Prod = nullptr;
    ui::Label *lblProduct = nullptr;
    ui::Label *lblDesc = nullptr;
    ui::Label *lblProd = nullptr;
    TarskButton *cmdRoute = nullptr;
    QString m_product;                // as it was looked up last
    std::optional<int> m_productType; // nothing: there was no answer
};
