// From which stock of a material an input was taken. Each lot that was used becomes an input of its own, in
// place of the one that the window was opened for.
#pragma once
#include "app/screens.h"
#include "data/record/movementChange.h"
#include "platform/ui/CheckBox.h"
#include "platform/ui/DrawGrid.h"
#include "platform/ui/Label.h"
#include "platform/ui/ScrollBar.h"
#include "platform/ui/TextBox.h"

class frmStock : public Window {
    Q_OBJECT
public:
    frmStock();
    // The inputs of a production open it from now on. Once at the start of the program.
    static void plugIn();
    void ShowIt(const Screens::StockRequest &request);

    // Asks the ERP system, which writes its answer into our tables. False, and the person was told: there is
    // none. While that system is closed our own figures count.
    static bool askErp(const Screens::StockRequest &request);

protected:
    void closeBoxPressed() override { cancel(); }

private:
    // What the plant has with the same values of the fields that tell stock apart; base units.
    struct Lot {
        QString record; // that tells what its other fields say
        QStringList fields;
        double quantity = 0;
        double consumed = 0;
    };
    void describe();
    void connectControls();
    void LoadStockRows();
    void BuildGrid();
    void refresh(bool withErp);
    void fitGrid();
    void showRow(int row);
    void showTotals();

    double shown(double quantity) const;
    double stored(double quantity) const;
    int consumedColumn() const { return grdStock->cols() - 1; }
    bool hasEntries() const;
    double taken() const; // of all lots, base units

    void ShowCellEditor(bool byUser);
    void placeEditor();
    void typed();
    void showAmount();
    void keyDown(int &code);

    bool mayStore() const;
    void accept();
    bool mayChangeInput();
    bool SaveConsumptions();
    bool consume(Lot &lot, double target, const modIO::MovementChange &how, const QString &machDate,
                 const QString &reference) const;
    void cancel();
    void close();

    ui::Label *lblProdId = nullptr;
    ui::Label *lblProdDesc = nullptr;
    ui::Label *lblPN = nullptr;
    ui::Label *lblOrderId = nullptr;
    ui::Label *lblTarget = nullptr;
    ui::Label *lblTargetValue = nullptr;
    ui::Label *lblQt = nullptr;
    ui::Label *lblQtValue = nullptr;
    ui::CheckBox *chkKg = nullptr;
    ui::TitleGrid *grtStock = nullptr;
    ui::DrawGrid *grdStock = nullptr;
    ui::TextBox *txtCell = nullptr; // lies over the cell that is edited
    ui::ScrollBar *scrVert = nullptr;
    ui::ScrollBar *scrHoriz = nullptr;
    TarskButton *cmdCancel = nullptr;
    TarskButton *cmdRefresh = nullptr;
    TarskButton *cmdAccept = nullptr;

    Screens::StockRequest m_request;
    tsio m_input; // that is replaced
    QList<Lot> m_lots;
    double m_consumedBefore = 0; // of the lot that is edited, until something else was accepted
    QStringList m_lotFields;     // definitions of what the fields of a lot say
    int m_unitField = -1;        // among them
    QList<int> m_alignments;
    bool m_isFilling = false;
};
