// Inputs and outputs: what went into a product and what came out with it. Production records and work orders
// have them as records; in the configuration a product has relations, of which new records are made.
#pragma once
#include "app/frmEnterNumber.h"
#include "app/screens.h"
#include "core/ui/ShownTexts.h"
#include "data/order/Prpr.h"
#include "data/record/modIO.h"
#include "data/record/movementChange.h"
#include "fields/FieldsPanel.h"
#include "platform/ui/CheckBox.h"
#include "platform/ui/DrawGrid.h"
#include "platform/ui/ScrollBar.h"

class frmIO : public Window, public TakesEntries {
    Q_OBJECT
public:
    frmIO();
    static void plugIn(); // once at the start of the program

    // --- Opening (frmIO.cpp). What the window offers depends on who opens it.
    void ShowIt(const Screens::MaterialsRequest &request);
    void RefreshWindow(); // reads the lists again

    void entryTaken(int operation, const QString &text) override;

protected:
    void closeBoxPressed() override;
    bool hasTyped() const override { return Window::hasTyped() || m_fields.hasTyped(); }

private:
    enum Caller { OtherWindow, ProductionRecord, OrderEditor, OrderViewer, ProductRelations };
    enum Page { NoPage = 0, Inputs = 1, Outputs = 2 };
    static constexpr std::array pages{Inputs, Outputs};

    // --- Opening and arranging (frmIO.cpp)
    void describe();
    void connectControls();
    bool showsRecords() const { return m_caller != OtherWindow && m_caller != ProductRelations; }
    void ArrangeForCaller();
    void ShowPage(Page page);
    void allowEntries(bool changesRow);
    void EnableCommands(bool changesRow, bool changesReference);
    bool CanEditActivePage(bool needsRow) const;
    void CloseWindow();
    void accept();
    bool storeRelations();
    void cancel();
    bool mayDropChanges() const;
    void keyDown(int &code);
    bool maySee(Page page) const;

    // --- Stock and weight (frmIO.cpp)
    void showStock();
    void changeUnit();

    // --- The lists (frmIO_grids.cpp)
    ui::DrawGrid *grid(Page page) const { return page == Outputs ? grdOutputs : grdInputs; }
    ui::TitleGrid *titles(Page page) const { return page == Outputs ? grtOutputs : grtInputs; }
    void setUpColumns(const QString &columns, const QString &captions);
    void fitColumns(Page page);
    struct Row {
        modIO::Material material;
        QStringList userFields = {}; // as the viewer shows them
    };
    void fill(Page page, const QList<modIO::Material> &materials);
    void showRows(Page page, const QList<Row> &rows);
    void tellUnread(); // nothing can be changed until they are read again
    void LoadProductRelations();
    void LoadParentIO();
    void LoadViewerIO();
    QString orderRecordsSince() const;
    bool loadOrderRecords(QList<modIO::Material> &inputs, QList<modIO::Material> &outputs);
    static QList<Row> grouped(const QList<Row> &rows);
    QList<Row> withUserFields(const QList<modIO::Material> &materials, Page page) const;
    QString rowText(const modIO::Material &material) const;
    void paint(Page page, ui::Surface &surface, int row, int col, const QRect &place, bool selected);
    std::optional<modIO::Material> listed(int row) const; // of the active page
    int selectedRow() const { return grid(ActivePage)->row(); }
    QList<Prpr> listedRelations() const; // of both pages

    // --- The entries (frmIO_entry.cpp)
    void connectEntries();
    void SelectPage(Page page);
    void rowPressed();
    void follow(const modIO::Material &chosen);
    void showSelected();
    void enableForSelected();
    void loadRow(const modIO::Material &row);
    void showFields(const QString &product, const QString &record, const FieldAnswers &changed = {});
    void showFieldsOfNew(const QString &product);
    bool RefChangeRule() const;
    void SetDateTimeFields(const QString &stamp);
    void ClearProductLbl();
    void enableInsert();
    void txtProductId2_LostFocus();
    void PickProduct();
    bool CheckOperatorIn();
    int CheckEntry(bool allowPresent); // the row where it belongs; -1: something is wrong
    void ClearEntry();
    bool InsertEntry(bool keepEntry);
    void insertSeveral();

    // --- Records (frmIO_records.cpp)
    tsio entered() const; // with the quantities as they were typed
    // How quantities of the product count: with the factor of the record, without one with that of the
    // current fields. Nothing, and the person knows, when it could not be read.
    std::optional<modIO::MovementChange> changeOf(const QString &product, const QString &record = {}) const;
    static void toStoredUnit(tsio &movement, const modIO::MovementChange &how);
    QString templateRecord(const QString &product) const;
    std::optional<modIO::NewFields> askFields(const tsio &movement, const QString &source,
                                              const FieldAnswers &typed = {}) const;
    static modIO::Material shownIn(modIO::Material material);
    modIO::Material enteredRelation() const;
    void addRow(const modIO::Material &material, int row);
    void removeRow(int row);
    void endSelection();
    void offerToFinish(const QString &completeOrder);
    bool AddRecord();
    bool MyMod();
    void deleteSelected();
    void putReference();
    bool ReplaceInputProduct(bool &cancelled);

    ui::TextBox *txtProductId = nullptr;
    ui::Label *lblProduct = nullptr;
    ui::Label *lblPN = nullptr;
    ui::TextBox *txtPN = nullptr;
    ui::Label *lblInputs = nullptr;
    ui::Label *lblOutputs = nullptr;
    ui::CheckBox *chkResults = nullptr;
    ui::CheckBox *chkGroup = nullptr;
    ui::TitleGrid *grtInputs = nullptr;
    ui::TitleGrid *grtOutputs = nullptr;
    ui::DrawGrid *grdInputs = nullptr;
    ui::DrawGrid *grdOutputs = nullptr;
    ui::ControlArray<ui::ScrollBar> scrVert;
    ui::ControlArray<ui::ScrollBar> scrHoriz;
    ui::Label *lblProductId2 = nullptr;
    ui::TextBox *txtProductId2 = nullptr;
    ui::Label *lblProduct2 = nullptr;
    ui::Label *lblDateTime = nullptr;
    ui::TextBox *txtDate = nullptr;
    ui::TextBox *txtTime = nullptr;
    ui::Label *lblQuantity = nullptr;
    ui::TextBox *txtQT = nullptr;
    ui::Label *lblTarget = nullptr;
    ui::TextBox *txtTarget = nullptr;
    ui::CheckBox *chkKg = nullptr;
    ui::Label *lblRef = nullptr;
    ui::TextBox *txtRef = nullptr;
    ui::CheckBox *chkConfirm = nullptr;
    ui::CheckBox *chkProduce = nullptr;
    TarskButton *cmdIns = nullptr;
    TarskButton *cmdInsX = nullptr;
    TarskButton *cmdMod = nullptr;
    TarskButton *cmdDel = nullptr;
    TarskButton *cmdAccept = nullptr;
    TarskButton *cmdCancel = nullptr;
    TarskButton *cmdRefPut = nullptr;
    TarskButton *cmdStock = nullptr;
    FieldsPanel m_fields{this};

    Caller m_caller = OtherWindow;
    QString ParentId;  // the production record or work order
    QString MachDate;  // of it
    QString MachineId; // stays when somebody opens the window for a product alone
    bool EditMode = false;
    bool RefChangeAllowed = false;
    bool InterfaceIgnored = true; // the ERP system hears nothing of this machine's materials
    Page ActivePage = NoPage;     // the one that is shown
    int SelectedRow = -1;
    ShownTexts m_entries;    // of that row
    bool BusyFlag = false;   // controls are being filled by the program
    bool SavedGroup = false; // as the viewer of orders left them
    bool SavedResults = false;
    QString m_checkedProduct; // the product that the label shows
    bool m_isProductValid = false;
    double m_kilogramsOfOne = 1; // while quantities are shown so
    QList<int> ColumnAlignments;
    QStringList UserFieldIds;                       // columns of the viewer
    QHash<int, QList<modIO::Material>> m_materials; // of each page, one a row
    QList<Prpr> m_relations;                        // as they were read
    bool m_hasRead = true;
};
