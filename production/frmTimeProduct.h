// Production recording: the operator's quantities of good pieces, scrap and rework, each with one press and a
// number, and the records of a machine's shift, which can be changed.
#pragma once
#include "app/MarkedGrid.h"
#include "app/frmEnterNumber.h"
#include "app/screens.h"
#include "core/db/ScreenReader.h"
#include "core/ui/ShownTexts.h"
#include "fields/FieldsPanel.h"
#include "platform/ui/CheckBox.h"
#include "platform/ui/Shape.h"
#include "platform/ui/Timer.h"
#include "production/RecordingWindow.h"
#include "production/recordRights.h"

struct ChangedFields;
struct ChangedProduction;

class frmTimeProduct : public RecordingWindow, public TakesEntries {
    Q_OBJECT
public:
    frmTimeProduct();
    static void plugIn(); // once at the start of the program

    // --- Opening (frmTimeProduct.cpp)
    bool ShowIt(const ShowRequest &request) override { return ShowIt(request, {}); }
    // With a quantity that stands ready to be confirmed.
    using ReadyQuantity = Screens::ReadyQuantity;
    bool ShowIt(const ShowRequest &request, const std::optional<ReadyQuantity> &ready);
    // What became of the entry that the window was opened for.
    bool EntryWasCancelled() const { return BolCancelled; }
    bool EntryWasEntered() const { return BolEntered; }

    // --- Recording for other windows
    struct Inserted {
        bool isStored = false;
        bool hasFailed = false; // it could not be stored, and is to be entered again
        double quantity = 0;
        QString stamp;
        bool hasLaunched = false; // there are self-inspections to do now
        QString orderToFinish;
    };
    // Asks for time, order and quantity of the product in the entries, and records it
    // (frmTimeProduct_quick.cpp). automatic: takes the quantity that stands ready.
    Inserted ManualInsert2(bool asksForFields, bool automatic);

    // The machine makes another product from now on (frmTimeProduct_product.cpp). EntryWasCancelled tells
    // whether the operator left.
    Inserted ProdChange(const QString &product, ProductionRequest request);
    // Materials for the next change of product.
    void IOFree();
    void IOInputAdd(const modIO::Material &input) { m_inputs.append({.IORecord = input}); }
    void IOOutputAdd(const modIO::Material &output) { m_outputs.append({.IORecord = output}); }
    void IOInputToReplaceAdd(const modIO::Material &input) { m_replaced.append({.IORecord = input}); }

    void entryTaken(int operation, const QString &text) override;

protected:
    QString tableCode() const override { return QStringLiteral("TSPR"); }
    void reload() override;
    void emptyList() override;
    bool hasTyped() const override { return RecordingWindow::hasTyped() || m_fields.hasTyped(); }
    void showEvent(QShowEvent *event) override;
    void rowPressed(int row, int col, int shift) override;
    bool selectRecord(const QString &id) override;
    void commandKey(int command) override;

private:
    enum Column {
        LinkColumn = 0,
        TimeColumn = 1,
        OrderColumn = 2,
        QuantityColumn = 3,
        ProductColumn = 4,
        DescriptionColumn = 5,
        TypeTextColumn = 6,
        FirstRawColumn = 7,
        TeamColumn = 10,
        PersonsColumn = 11,
        AuthorColumn = 12,
        CreatedColumn = 13,
        ModifierColumn = 14,
        ModifiedColumn = 15,
        IdColumn = 16,
        StampColumn = 17,
        TypeColumn = 18,
        PausedColumn = 19,
        PausedRecordColumn = 20,
        SyncColumn = 21,
        MarkColumn = 22,
    };
    static constexpr int quantityBoxes = 3;

    // --- Opening (frmTimeProduct.cpp)
    void describe();
    void connectControls();
    void showNews(bool otherMachine);
    void showEntriesAnew();
    void showWhatIsMade();
    void readSettings();
    bool readRules();
    bool mayTakeEntries();
    void setUpColumns();
    void showBalloons();
    void takeFieldsUp();
    void paintQuickButtons();
    void openInspections();
    void showNextOrders();
    void finishOrder(const QString &id);
    void showMessages();
    void showMaterials();

    // --- The list (frmTimeProduct_grid.cpp)
    bool takesSeveral(int shift) const;
    void markRows(int row, int col, int shift);
    void repaintRows();
    bool fitsColumns(int row) const;
    ListedProduction listed(int row) const { return m_rows.value(row - 1); }
    QList<ListedProduction> selectedRecords() const;
    int singleRow() const;              // -1: none or several are selected
    int chosenRow() const;              // the same, without the one just made
    int rowOf(const QString &id) const; // 0: it is not there
    void follow(const QList<ListedProduction> &chosen);
    void endSelection();
    void startAnew(); // the entries, too
    void unselectRows();
    void LoadRowIntoEntry(int row, QString standard = {});                  // empty: the one of that moment
    bool showFields(const ListedProduction &record, QString standard = {}); // true: one is a link
    void showCommon(const QList<ListedProduction> &records);
    void OfferRunningOrder(const ListedProduction &record);
    void addRow(const ListedProduction &added);
    void showNewRows(const modScheOperations::ProductionEntry &entry);

    // --- The moment of a record (frmTimeProduct_moment.cpp)
    struct Making : MadeThen { // at the moment of the entries
        bool hasLeft = false;  // the product or the order of the marked record
    };
    QString moment() const; // empty: now
    std::function<Making()> makingThen() const;
    void followMachine();                     // beside the window
    std::optional<Making> followMachineNow(); // nothing: that can't be asked, and the person was told
    void followOthers(const Making &making);
    void showMaking(const Making &making);
    QString GetRecordDateTime() const;
    QString CurrentOrderAt(const QString &stamp) const;
    // Empty: the order worked then, or not in this shift.
    QString lastMomentOf(const QString &orderId, const QString &stamp) const;
    bool takeGoodProduct(); // false: it can't be read, and the person was told

    // --- The entries (frmTimeProduct_entry.cpp)
    void connectEntries();
    void txtProductId_LostFocus();
    void leaveOrder();
    void timeChanged();
    void EnableQuantityBoxes();
    void EnableEntryBoxes(bool enabled);
    void SetTimeBox(const QString &stamp = {});
    void ClearQuantities();
    void ShowTarget();
    double targetAt(const QString &stamp, const QString &record = {});
    QStringList CollectBoxQuantities(bool keepsDisabled);
    bool isInUse(int box) const { return !txtQ(box)->tag().isEmpty(); }
    bool hasSeveralQuantities() const { return isInUse(1); }
    QString quantityTitle(int box) const;
    bool CheckEntryFields(bool skipProduct, bool timeMayBeEmpty = false); // true: one is wrong

    // --- Editor, commands and pause (frmTimeProduct_editor.cpp)
    enum Mode { Toggle, Commands, Editor };
    void SetEditorMode(Mode mode);
    void ShowCommandButtons(bool show);
    void ShowRecordEditor(bool show);
    void SetQuickButtons();
    void SetPauseState(bool keepNormal);
    void applyPauseState();
    void EnableProdChangeButton(bool enabled);
    bool changesProductHere() const;
    void ReadFlashColour();
    void flash();

    // --- Recording (frmTimeProduct_quick.cpp, frmTimeProduct_insert.cpp)
    ProductionPlace place() const;
    ProductionEntries entries(const QStringList &quantities) const;
    bool followShiftWithEntries();
    void quickInsert(int prodType, bool automatic);
    void recordGood(bool automatic);
    void chooseProduct(int prodType, const QString &text, bool takeOnlyOne, bool onlyRelated,
                       const std::function<bool()> &accept);
    bool askTime(bool automatic);
    bool askOrder(QString &orderId, const QString &stamp, bool asks);
    struct OrderInfo {
        QString id;
        QString text; // of the prompt for percentages
        QString label;
    };
    static void tellNotWorking(const QString &orderId); // empty: none was running
    bool checkOrder(const QString &orderId, const QString &stamp, OrderInfo &order);
    bool askQuantities(bool automatic, const OrderInfo &order);
    Inserted insertQuantity(bool asksForFields, bool automatic);
    // quantities: those of the entries. complete: false when it may not be recorded after all.
    Inserted record(const ProductionRequest &request, const QStringList &quantities,
                    const std::function<bool(PreparedProduction &)> &complete, bool automatic = false);
    bool mayInsert(bool isTyped, const QStringList &quantities) const;
    bool findOrder(const QString &stamp, bool standsForOthers, sche &order);
    void insertFromEntries();
    bool isGrouper(const QString &stamp) const;
    // Clocks the person in where that is needed. False: nothing may be recorded.
    bool checkIn();
    void tellChanged(const QString &stamp); // to the station and the other windows

    // --- Another product (frmTimeProduct_product.cpp)
    void StartProductChange();
    bool InsertProductChange();

    // --- Changing records (frmTimeProduct_modify.cpp, frmTimeProduct_modifyMany.cpp)
    void modify();
    bool mayModify(const QList<ListedProduction> &records, const QString &stamp, RecordRights &rights);
    void modifyOne(const ListedProduction &record, const QString &stamp, RecordRights &rights);
    bool mayStandAt(const QString &stamp, const Tspr &record); // also for the order of the entries
    bool tellLostOrder() const;
    void followChange(const ChangedProduction &change, const QString &standard, bool fieldsChanged);
    std::optional<ChangedFields> ChangeOrderFields(const ListedProduction &record, const QString &timeUsage,
                                                   const QString &stamp, bool isEmpty, bool &hasLeft);
    bool mayCountForOrder(const QString &orderId, const QString &stamp);
    // Without a new order they keep theirs.
    bool mayCountForOrders(QList<ListedProduction> records, const std::optional<QString> &newOrder);
    bool mayPassLimits(const Tspr &before, const Tspr &after);
    void propagate(const Tspr &record, const QString &standard, const QString &detail);
    void modifyMany(const QList<ListedProduction> &records);
    bool takeOverFromOrder(const ListedProduction &record, const QString &timeUsage,
                           ChangedProduction &change);

    // --- Deleting (frmTimeProduct_delete.cpp)
    struct Deleted {
        ListedProduction record;
        FieldSet fields;
        std::optional<modIO::DeletedProduction> asRecorded;
        bool isReplaced = false; // as the person has said
        FieldAnswers fieldsFor(const QString &product) const;
    };
    void deleteSelected();
    void showDeleted(const Deleted &deleted);
    bool leaveDeletedRecord();

    ui::Label *lblTeam = nullptr;
    MarkedGrid *mshProducts = nullptr;
    ui::CheckBox *chkMultiselect = nullptr;
    TarskButton *cmdIns1Prod = nullptr;
    TarskButton *cmdIns1Scra = nullptr;
    TarskButton *cmdIns1Rewo = nullptr;
    TarskButton *cmdNextProduct = nullptr;
    TarskButton *cmdProdChange = nullptr;
    TarskButton *cmdPaused = nullptr;
    ui::Label *lblOrder = nullptr;
    ui::Label *lblProductId = nullptr;
    ui::Label *lblTime = nullptr;
    ui::Label *lblQuantity = nullptr;
    ui::Label *lblQa = nullptr;
    ui::Label *lblTarg = nullptr;
    ui::Label *lblTarget = nullptr;
    ui::TextBox *txtPN = nullptr;
    ui::TextBox *txtProductId = nullptr;
    ui::TextBox *txtTime = nullptr;
    ui::ControlArray<ui::TextBox> txtQ; // one in use has a tag
    ui::Shape *shaSelect = nullptr;
    TarskButton *cmdProduct = nullptr;
    TarskButton *cmdEditProd = nullptr;
    TarskButton *cmdIO = nullptr;
    ui::Timer *tmrFlash = nullptr;
    FieldsPanel m_fields{this};

    QList<ListedProduction> m_rows; // the records of the list
    ShownTexts m_entries;
    Calcs m_calculation; // of the machine's quantities
    QString StrLastProductId;
    QString StrLastOrder;
    int BytProdType = modMain::GoodProduct;
    bool m_isProductValid = false;
    bool BolInPct = false;
    bool BolCancelled = false;
    bool BolEntered = false;
    bool m_isEditing = false;
    bool m_isAtWork = false;     // a command, which may ask something: the entries stay until it has ended
    bool m_followsLater = false; // and then go on to what the machine makes
    bool m_isTimeTyped = false;  // else the entry shows the time of a record, or of when it was filled
    std::optional<Deleted> m_deleted; // just now: the entries are for the same again
    bool m_isCounted = false;         // somebody has typed a quantity, perhaps the same as before
    bool m_hasChosen = false;         // the person has selected the record; else it is the one just made
    ScreenReader m_making;            // what the machine makes
    bool m_showsPaused = false;       // the machine's paused productions; nothing can be recorded meanwhile
    std::optional<modFields::FieldsState> m_leftFields; // while the materials are open
    mutable std::optional<QString> m_grouper; // product that stands for others; read again with the list
    std::optional<ReadyQuantity> m_ready;
    QHash<int, QHash<int, QString>>
        m_notStored; // by type of product, what could not be saved of each quantity

    int LngFlashColor = -1; // -1: the button keeps its own
    int BytFlashTicks = 0;
    ScreenReader m_colours; // of the machine's state
    QString StrTargetKey;
    double DblTarget = 0;

    QList<IORecordWithFieldValues> m_inputs;
    QList<IORecordWithFieldValues> m_outputs;
    QList<IORecordWithFieldValues> m_replaced;
};
