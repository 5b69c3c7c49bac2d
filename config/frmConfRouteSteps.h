// The steps of a route: those of a product's route, or a work order's own.
#pragma once
#include "config/ConfigurationOf.h"
#include "data/order/RouteStep.h"

class frmConfRouteSteps : public ConfigurationOf<Rous> {
    Q_OBJECT
public:
    frmConfRouteSteps();

    struct Opening {
        QString order = {};    // empty: the steps of the route itself
        QString keeper = {};   // who gets its steps; empty: the order
        QString route = {};    // of the product; empty: none
        bool isCustom = false; // the order has steps of its own
        ui::Form *returnTo = nullptr;
        std::function<void()> stored = {}; // the order has other steps now
    };
    void ShowIt(const Opening &opening);

    // Work orders open their route here.
    static void plugIn();

protected:
    QList<Rous> readAll() override;
    Rous newRecord() const override;
    bool mayStore(Rous &typed, const Rous *former) const override;
    QHash<QString, QStringList> needs(const Rous &step) const override;
    bool isOneRow() const override { return !isOfOrder(); } // an order's steps have a table of their own
    int placeOf(const Rous &typed, int former) const override;
    void entriesShown() override;
    void insertRecord() override;
    QString nameOf(const Rous &step) const override {
        return (QString::number(step.Step) + u' ' + step.Desc).trimmed();
    }
    bool isEdited() const override;
    // An order takes the route's steps over as they are.
    bool canAccept() const override { return isOfOrder() || hasChanges(); }
    bool store(const Changes &changes, QString &reason) override;
    void accept() override;

private:
    void fillLists();
    void followPreviousStep();
    bool CheckStepExists(const Rous &typed);
    bool CheckSteps() const;
    bool isOfOrder() const { return !m_opening.order.isEmpty(); }

    ui::Label *lblRoute = nullptr;
    ui::TextBox *txtStep = nullptr;
    ui::ComboBox *cmbLine = nullptr;
    ui::ComboBox *cmbMach = nullptr;
    ui::CheckBox *chkMandat = nullptr;
    ui::TextBox *txtWorkload = nullptr;
    ui::TextBox *txtSetupTime = nullptr;
    ui::TextBox *txtCycleT = nullptr;
    ui::TextBox *txtCycleQ = nullptr;
    ui::TextBox *txtTeardownTime = nullptr;
    ui::TextBox *txtDescription = nullptr;
    ui::Label *lblStep = nullptr;
    ui::Label *lblLine = nullptr;
    ui::Label *lblMach = nullptr;
    ui::Label *lblWorkload = nullptr;
    ui::Label *lblPct = nullptr;
    ui::Label *lblSetupTime = nullptr;
    ui::Label *lblCycleT = nullptr;
    ui::Label *lblCycleQ = nullptr;
    ui::Label *lblTeardownTime = nullptr;
    ui::Label *lblDesc = nullptr;

    Opening m_opening;
    bool m_isFromRoute = false; // the order has no steps of its own yet
};
