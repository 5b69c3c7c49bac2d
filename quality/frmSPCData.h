// Entering measured values: at the left what was measured, in the middle where the value lies between its
// limits, at the right the value and the steps that follow it.
#pragma once
#include "app/frmEnterNumber.h"
#include "data/quality/Spca.h"
#include "platform/ui/ComboBox.h"
#include "platform/ui/DrawGrid.h"
#include "platform/ui/ScrollBar.h"
#include "platform/ui/Shape.h"
#include "platform/ui/Timer.h"
#include "quality/SampleSheet.h"

class frmSPCData : public Window, public TakesEntries {
    Q_OBJECT
public:
    frmSPCData();
    static void plugIn(); // once at the start of the program

    struct Opening {
        QString machine = {};
        QString since = {};  // measures that were due before it may wait
        QString alerts = {}; // their Spca::GetId2, joined by ";": the first one decides what is measured
        QString text = {};   // of the alert
        QString sample = {}; // its subgroup, to explain what was stored
        ui::Form *returnTo = nullptr;
    };
    // False when the person may not or stays with values that wait here, or when the alert can't be read.
    bool ShowIt(const Opening &opening);

    void entryTaken(int operation, const QString &text) override;

protected:
    void closeBoxPressed() override { cancel(); }
    void focusFirstEntry() override { txtValue->setFocus(); }

private:
    void describe();
    void connectControls();
    void connectEntries();

    // --- Opening and leaving (frmSPCData.cpp)
    void prepare();
    void showTips();
    void findPending(const QString &product);
    bool answersAlert() const;
    void leaveAlert();
    bool mayLeave() const;
    void cancel();
    void close();
    void countMinutes();
    void keyDown(int &code);

    // --- What is measured (frmSPCData_choices.cpp)
    struct Choice { // what is empty is found or left to the person
        QString product;
        QString program;
        QString measure;
    };
    enum Level { ProductLevel, ProgramLevel, MeasureLevel };
    QString machine() const { return m_machines.value(cmbMachine->listIndex()); }
    QString programId() const { return m_programs.value(cmbProgram->listIndex()); }
    const Meas *chosenMeasure() const;
    void select(ui::ComboBox *combo, int index);
    void keepFocus(const std::function<void()> &fill);
    QString stamp() const;
    void showMoment(const QString &stamp);
    bool takeMoment();
    bool momentChanged();
    void machineChosen(const Choice &choice = {});
    void showOrder();
    void productEntered();
    void chooseProduct();
    void fillPrograms(const Choice &choice);
    void programChosen(const QString &measure = {});
    bool fillMeasures();
    void showLack(bool isEmpty);
    void followVersions();
    void measureChosen();
    void clearFrom(Level level);
    void lockChoices(bool lock);
    void showField(const Meas *measure);
    void fieldChosen();
    void lotChosen();
    void checkChosenLot();
    void checkLot(const Meas::LotToCheck &lot, int use);

    // --- The sheet and the value (frmSPCData_sheet.cpp)
    void prepareSheet();
    void clearSheet();
    void beginSheet(int samples, int stored = 0);
    void samplesChanged();
    void fitColumns();
    void paintCell(ui::Surface &surface, int row, int col);
    void goTo(SampleSheet::Place place);
    void goToNext();
    void showCell();
    void moveRow(int step);
    bool hasCell() const { return m_sheet.has(m_place); }
    std::optional<float> typedValue() const;
    QString shownValue() const; // that the chosen cell has
    void holdSample();
    void insertValue();
    void takeValue(float value);
    bool takeTypedValue();
    void expectValue();
    void tellImpossible();
    void showState();
    void showGauge();
    void showCalls();
    void noteCell();

    // --- Issues (frmSPCData_sheet.cpp)
    bool offerIssues(const QString &parent, int level);
    void takeIssue(const QString &code);
    void showIssue(const QString &code);

    // --- Storing (frmSPCData_accept.cpp)
    void accept();
    bool mayAddTo(const QString &moment) const;
    bool mayStoreValues();
    QList<capturedValues::AnsweredAlert> answeredAlerts() const;
    bool store(const QString &moment);
    void judge(const Meas &captured, const QString &moment, Meas::LotToCheck taken, int use);
    void goOn();

    ui::Label *lblMach = nullptr;
    ui::Label *lblProd = nullptr;
    ui::Label *lblProduct = nullptr;
    ui::Label *lblProgram = nullptr;
    ui::Label *lblMeasure = nullptr;
    ui::Label *lblFieldVar = nullptr;
    ui::Label *lblPN = nullptr;
    ui::Label *lblDate = nullptr;
    ui::Label *lblTime = nullptr;
    ui::Label *lblNumMeasures = nullptr;
    ui::Label *lblAlerts = nullptr;
    ui::Label *lblComment = nullptr;
    ui::ComboBox *cmbMachine = nullptr;
    ui::ComboBox *cmbProgram = nullptr;
    ui::ComboBox *cmbMeasure = nullptr;
    ui::ComboBox *cmbFieldValues = nullptr;
    ui::TextBox *txtProduct = nullptr;
    ui::TextBox *txtPN = nullptr;
    ui::TextBox *txtDate = nullptr;
    ui::TextBox *txtTime = nullptr;
    ui::TextBox *txtNumMeasures = nullptr;
    ui::TextBox *txtLog = nullptr;
    ui::TitleGrid *grtCaptureMeasure = nullptr;
    ui::DrawGrid *grdCaptureMeasure = nullptr;
    ui::ScrollBar *scrVert = nullptr;
    ui::ScrollBar *scrHoriz = nullptr;
    TarskButton *cmdCancel = nullptr;
    TarskButton *cmdLocate = nullptr;
    TarskButton *cmdURL = nullptr;

    ui::Label *lblDescMeas = nullptr;
    ui::Label *lblUAL = nullptr;
    ui::Label *lblLAL = nullptr;
    ui::Label *lblValueUL = nullptr;
    ui::Label *lblValueLL = nullptr;
    ui::Label *lblValueUCL = nullptr;
    ui::Label *lblValueLCL = nullptr;
    ui::Shape *shaShowData = nullptr;
    ui::Shape *shaShowDataBlue = nullptr;
    ui::Shape *shaEspUp = nullptr;
    ui::Shape *shaEspDown = nullptr;
    ui::Shape *shaControlUp = nullptr;
    ui::Shape *shaControlDown = nullptr;

    ui::Label *lblValue = nullptr;
    ui::Label *lblUnitData = nullptr;
    ui::Label *lblOutOfLimits = nullptr;
    ui::Label *lblIssueLabel = nullptr;
    ui::Label *lblIssueDesc = nullptr;
    ui::TextBox *txtValue = nullptr;
    ui::TextBox *txtIssueId = nullptr;
    TarskButton *cmdJustify = nullptr;
    TarskButton *cmdAccept = nullptr;
    TarskButton *cmdInsert = nullptr;

    ui::Timer tmrFlash{this, QStringLiteral("tmrFlash"), 500, false};
    ui::Timer tmrMeasures{this, QStringLiteral("tmrMeasures"), 60'000, false};

    bool m_isLoading = false; // code fills the entries
    int m_use = 0;            // another one since the window was opened anew, or left
    QString m_since;
    QString m_alerts;
    QString m_sample;            // see Opening
    bool m_lacksSamples = false; // says the alert: others are taken
    QString m_lot;               // that the alert names
    Spca m_pending;              // the measure that the window has proposed; without an id there is none

    // Of the items in the lists; the first one of each asks for a choice.
    QStringList m_machines;
    QStringList m_programs;
    QList<Meas> m_measures;    // without that first one
    QList<Meas> m_versions;    // all of them on this machine
    QSet<QString> m_elsewhere; // the codes of those that another machine measures at that moment
    QStringList m_fieldStamps; // likewise
    quint8 m_programType = 0;
    QString m_product;           // that was looked up last
    QString m_moment;            // that a person, a lot or an alert has given to the sample; empty: now
    bool m_hasNewMoment = false; // is typed and not taken yet

    SampleSheet m_sheet;
    SampleSheet::Place m_place; // the chosen cell
    bool m_isDirty = false;     // values wait to be accepted
    bool m_isLit = false;       // half of the time
    int m_minutes = 0;          // since the sample was begun
};
