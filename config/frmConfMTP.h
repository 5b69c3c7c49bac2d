// Standards of machines: which time usages they have and within which limits, and how fast each product is
// made there, from which moment on. Every command is stored at once, for this machine or for all.
#pragma once
#include "app/frmEnterNumber.h"
#include "config/machineStandards.h"
#include "core/ui/RecordForm.h"
#include "core/ui/Window.h"
#include "data/consumption/Core.h"
#include "data/fields/ProF.h"
#include "data/machine/Mach.h"
#include "data/machine/Tius.h"
#include "platform/ui/FlexGrid.h"
#include "platform/ui/Label.h"
#include "platform/ui/ScrollBar.h"

class frmConfMTP : public Window, public TakesEntries {
    Q_OBJECT
public:
    frmConfMTP();
    void ShowIt(ui::Form *returnTo = nullptr);

    // Shows the product that was typed or chosen.
    void txtProductId_LostFocus();
    void entryTaken(int operation, const QString &text) override;

protected:
    void closeBoxPressed() override { leave(); }

private:
    enum Page { FirstPage, SecondPage };
    void describe();
    void bindEntries();
    void connectCommands();
    void leave();
    bool fillLists();
    static QStringList machineItems(); // "id-description" of all that the person may configure now

    // --- What is shown
    static void tellUnanswered();
    void selectMachine();
    void selectTimeUsage(); // the one in the entries, by the user
    void showTimeUsages(const QString &chosen = {});
    void showProducts(const QString &words = {}, const QString &chosen = {});
    void timeUsageChosen();
    void productChosen();
    void showTimeUsageEntries(const UsedTimeUsage &usage);
    void showProductEntries(const ProductStandard &standard);
    ProductStandard newStandard() const; // as the machine works
    void showPage(Page page) const;
    void colorTimeUsages();
    void enableCommands();
    void pickProduct();
    // The chosen row, counted from 0; -1 for none or several.
    static int chosenRow(const ui::FlexGrid *grid);
    const UsedTimeUsage *chosenUsage() const;
    const ProductStandard *chosenStandard() const;

    // --- Storing (frmConfMTP_store.cpp)
    using Steps = std::function<bool(const QStringList &machines, QString &reason)>;
    // Asks whether all machines shall have the change, and makes it everywhere or nowhere.
    bool change(const Steps &steps);
    bool store(const std::function<bool(QString &reason)> &steps);
    bool takeUsage(UsedTimeUsage &typed, const UsedTimeUsage *former);
    bool takeStandard(ProductStandard &typed, const ProductStandard *former);
    std::optional<QList<Mtp1>> othersToKeep(const QStringList &machines, const QString &timeUsage);
    void insertTimeUsage();
    void modifyTimeUsage();
    void deleteTimeUsage();
    void insertProduct();
    void modifyProduct();
    void deleteProduct();
    void assignMachines();
    static bool removeUsage(const QString &machine, const QString &timeUsage, QString &reason);

    // --- Copies (frmConfMTP_copy.cpp)
    void copy();
    void paste();
    bool pasteFields(const QList<ProductStandard> &targets, QString &reason);
    static bool keepFields(const QList<ProductStandard> &versions, const QHash<QString, QString> &before);
    bool pasteMachine(QString &reason);
    bool pasteProducts(const QString &fromTimeUsage, const QString &toTimeUsage, QString &reason);

    ui::Label *lblTitle = nullptr;
    ui::ControlArray<ui::ScrollBar> scrVert;
    ui::ControlArray<ui::ScrollBar> scrHoriz;
    ui::Label *lblMach = nullptr;
    ui::ComboBox *cmbMachine = nullptr;
    ui::FlexGrid *mshTimeUsages = nullptr;
    ui::Label *lblTimeUsage = nullptr;
    ui::ComboBox *cmbTimeUsage = nullptr;
    TarskButton *cmdMore = nullptr;
    ui::Label *lblMaxTime = nullptr;
    ui::TextBox *txtMaxTime = nullptr;
    ui::Label *lblSigte = nullptr;
    ui::ComboBox *cmbTUNext = nullptr;
    ui::Label *lblPropagateTU = nullptr;
    ui::ComboBox *cmbPropagateTU = nullptr;
    ui::Label *lblSchedule = nullptr;
    ui::ControlArray<ui::CheckBox> chkWdays; // from Sunday
    ui::Label *lblTime = nullptr;
    ui::TextBox *txtScheTime = nullptr;
    ui::ControlArray<ui::Label> lblActPct; // 0 of the time usage, 1 of the product
    ui::ControlArray<ui::TextBox> txtActPct;
    TarskButton *cmdTimeIns = nullptr;
    TarskButton *cmdTimeMod = nullptr;
    TarskButton *cmdTimeDel = nullptr;
    TarskButton *cmdConsTimeUsage = nullptr;

    ui::Label *lblProd = nullptr;
    ui::TextBox *txtProductId = nullptr;
    ui::Label *lblProduct = nullptr;
    TarskButton *cmdFilter = nullptr;
    ui::FlexGrid *mshProducts = nullptr;
    ui::Label *lblSince = nullptr;
    ui::TextBox *txtSinceDate = nullptr;
    ui::Label *lblCycleOT = nullptr;
    ui::TextBox *txtCycleOT = nullptr;
    ui::Label *lblCycleT = nullptr;
    ui::TextBox *txtCycleT = nullptr;
    ui::Label *lblCycleQ = nullptr;
    ui::TextBox *txtCycleQ = nullptr;
    ui::Label *lblNPCAuto = nullptr;
    ui::TextBox *txtNPCAuto = nullptr;
    ui::Label *lblOp = nullptr;
    ui::TextBox *txtOperators = nullptr;
    ui::Label *lblOperationTime = nullptr;
    ui::TextBox *txtOperationTime = nullptr;
    ui::Label *lblCalculation = nullptr;
    ui::ComboBox *cmbId_Calc = nullptr;
    ui::CheckBox *chkDisallowConf = nullptr;
    ui::CheckBox *chkPropagateRes = nullptr;
    TarskButton *cmdProdIns = nullptr;
    TarskButton *cmdProdMod = nullptr;
    TarskButton *cmdProdDel = nullptr;
    TarskButton *cmdFields = nullptr;
    TarskButton *cmdConsProd = nullptr;
    TarskButton *cmdClose = nullptr;
    TarskButton *cmdCopy = nullptr;
    TarskButton *cmdPaste = nullptr;
    TarskButton *cmdPSRelation = nullptr;

    RecordForm<UsedTimeUsage> m_usageEntries;
    RecordForm<ProductStandard> m_standardEntries;
    QList<ui::Widget *> m_pages[2];
    QList<Tius> m_allTimeUsages;
    Mach m_machine; // without an id: none is chosen
    QList<UsedTimeUsage> m_usages;
    QList<ProductStandard> m_standards;
    // The chosen rows as other machines know them: what was changed only here since counts as typed when all
    // shall have it.
    UsedTimeUsage m_usageElsewhere;
    ProductStandard m_standardElsewhere;
    QString m_product;                // in the entries, as it was looked up last
    std::optional<int> m_productType; // its type; nothing: there was no answer
    bool m_isFilling = false;

    struct Copy {
        QString machine;       // empty: only what belongs to one product's standard:
        QString timeUsage;     // empty: all
        QList<ProF> fields;    // its fields
        QList<Core> relations; // and what it may consume
    };
    std::optional<Copy> m_copy;
};
