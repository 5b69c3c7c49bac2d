// SPC programs of a product, and what each of them measures from which moment on. Every command is stored at
// once.
#pragma once
#include "app/frmEnterNumber.h"
#include "core/ui/RecordForm.h"
#include "core/ui/Window.h"
#include "data/order/Prpg.h"
#include "data/quality/Meas.h"
#include "platform/ui/Dialogs.h"
#include "platform/ui/FlexGrid.h"
#include "platform/ui/Label.h"
#include "platform/ui/ScrollBar.h"

class frmConfSPC : public Window, public TakesEntries {
    Q_OBJECT
public:
    frmConfSPC();
    void ShowIt(ui::Form *returnTo = nullptr);

    // Shows the programs of the product that was typed or chosen.
    void txtProductId_LostFocus();
    void entryTaken(int operation, const QString &text) override;

protected:
    void closeBoxPressed() override;

private:
    // As the entries hold them, with their keys in parts.
    struct EditedProgram : Prpg {
        QString typedCode;
    };
    struct EditedMeasure : Meas {
        QString typedCode;
        QString sinceDay; // stamp
        QString sinceTime;
    };

    void describe();
    void bindEntries();
    void connectCommands();
    bool fillLists();

    // --- What is shown
    void pickProduct();
    void showPrograms(const QString &chosen = {}); // the ids of what is chosen afterwards
    void programChosen();
    void showMeasures(const QString &chosen = {});
    void measureChosen();
    void ShowMeasure(const EditedMeasure &measure);
    EditedMeasure newMeasure() const;
    const Prpg *chosenProgram() const;
    const Meas *chosenMeasure() const;
    void enableCommands();
    void showNextStep();
    bool isProgramEdited() const;
    bool isMeasureEdited() const;
    QStringList typedKey() const;

    // --- What belongs to a measure beside its entries
    void nextColour();
    void editLimits();
    void calculateLimits();
    void chooseField();

    // --- Storing (frmConfSPC_store.cpp)
    bool store(const std::function<bool(QString &reason)> &steps);
    bool takeProgram(Prpg &typed, const Prpg *former) const;
    bool takeMeasure(Meas &typed, const Meas *former) const;
    void insertProgram();
    void modifyProgram();
    void deleteProgram();
    void insertMeasure();
    bool isOnlyVersion(const Meas &measure) const;
    bool mayModify(const Meas &former, const Meas &typed) const;
    void modifyMeasure();
    void deleteMeasure();

    // --- Copies
    void copy();
    void paste();

    ui::Label *lblTitle = nullptr;
    ui::ControlArray<ui::ScrollBar> scrVert; // 0 programs, 1 measures, as all arrays here
    ui::ControlArray<ui::ScrollBar> scrHoriz;
    ui::ControlArray<ui::Label> lblCode;
    ui::ControlArray<ui::Label> lblDesc;

    ui::Label *lblProd = nullptr;
    ui::TextBox *txtProductId = nullptr;
    ui::Label *lblProduct = nullptr;
    ui::FlexGrid *mshProgram = nullptr;
    ui::TextBox *txtProgramId = nullptr;
    ui::TextBox *txtDescProgram = nullptr;
    ui::Label *lblType = nullptr;
    ui::ComboBox *cmbPrPgType = nullptr;
    ui::Label *lblURL = nullptr;
    ui::TextBox *txtURL = nullptr;
    TarskButton *cmdSel = nullptr;
    TarskButton *cmdURL = nullptr;
    ui::CheckBox *chkActive = nullptr;
    TarskButton *cmdProgIns = nullptr;
    TarskButton *cmdProgMod = nullptr;
    TarskButton *cmdProgDel = nullptr;

    ui::FlexGrid *mshMeasure = nullptr;
    ui::TextBox *txtMeasureId = nullptr;
    ui::TextBox *txtDescMeasure = nullptr;
    ui::Label *lblSizeSb = nullptr;
    ui::TextBox *txtSizeSb = nullptr;
    ui::Label *lblResolutions = nullptr;
    ui::TextBox *txtResolution = nullptr;
    ui::Label *lblDataSource = nullptr;
    ui::ComboBox *cmbDataSource = nullptr;
    ui::Label *lblMach = nullptr;
    ui::ComboBox *cmbMachine = nullptr;
    ui::Label *lblSince = nullptr;
    ui::TextBox *txtSinceDate = nullptr;
    ui::TextBox *txtSinceTime = nullptr;
    ui::Label *lblEvery = nullptr;
    ui::TextBox *txtEvery = nullptr;
    ui::Label *lblM = nullptr;
    ui::Label *lblEvent0 = nullptr;
    ui::ComboBox *cmbEvent0 = nullptr;
    ui::Label *lblIgnCheck = nullptr;
    ui::ComboBox *cmbIgnCheck = nullptr;
    ui::Label *lblCPK = nullptr;
    ui::TextBox *txtCPK = nullptr;
    ui::Label *lblColour = nullptr;
    ui::Label *lblColor = nullptr;
    ui::CheckBox *chkAutoLim = nullptr;
    TarskButton *cmdMeasIns = nullptr;
    TarskButton *cmdMeasMod = nullptr;
    TarskButton *cmdMeasDel = nullptr;

    TarskButton *cmdClose = nullptr;
    TarskButton *cmdCopy = nullptr;
    TarskButton *cmdPaste = nullptr;
    TarskButton *cmdLimits = nullptr;
    TarskButton *cmdCalc = nullptr;
    TarskButton *cmdFields = nullptr;
    ui::FileDialog *cdi1 = nullptr;

    RecordForm<EditedProgram> m_programEntries;
    RecordForm<EditedMeasure> m_measureEntries;
    QString m_product; // whose programs are shown; empty: there is none to show
    QList<Prpg> m_programs;
    QList<Meas> m_measures;
    EditedProgram m_shownProgram;
    EditedMeasure m_shownMeasure; // as the entries were filled
    QStringList m_shownKey;       // code and moment, as they were written into them
    Meas m_beside;                // its limits, colour and field as they are now
    bool m_isFilling = false;

    struct Copy {
        QString product;
        QString program; // the id of the chosen one; empty: none
        QList<Prpg> programs;
        QList<Meas> measures; // of all programs
    };
    std::optional<Copy> m_copy;
};
