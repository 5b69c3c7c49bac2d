// Finds measured values: as a list, as a control chart or as a histogram.
#pragma once
#include "app/MarkedGrid.h"
#include "app/frmEnterNumber.h"
#include "app/measureView.h"
#include "core/ui/RecordColumns.h"
#include "core/ui/RecordForm.h"
#include "data/quality/Spcd.h"
#include "graphics/spcDraw.h"
#include "platform/ui/ListBox.h"
#include "platform/ui/ScrollBar.h"

class frmLocateSPC : public Window, public TakesEntries {
    Q_OBJECT
public:
    frmLocateSPC();
    static void plugIn(); // once at the start of the program

    struct Opening {
        QString machine = {}; // what is empty stays as it was
        QString product = {};
        QString program = {};
        QString measure = {};
        QString from = {}; // stamps
        QString to = {};
        bool search = false;
        ui::Form *returnTo = nullptr;
    };
    void ShowIt(const Opening &opening);
    // One value, chosen among those that were taken with it.
    bool ShowIn(const QString &id, ui::Form *returnTo);

    void entryTaken(int operation, const QString &text) override;

protected:
    void closeBoxPressed() override;

private:
    enum View { Data, ControlChart, Histogram };
    static constexpr int MarkColumn = 13;
    struct Listed : Spcd::Row {
        std::optional<Spcd::Sample> sample; // with the last value of each
        bool isMarked = false;              // to be deleted
    };
    struct Entries {
        QString fromDate;
        QString fromTime;
        QString toDate;
        QString toTime;
    };

    void describe();
    void connectControls();

    // --- What to look for (frmLocateSPC.cpp)
    bool mayRead();
    void prepare();
    void showPeriod(const QString &from, const QString &to);
    View view() const { return View(std::max(0, cmbGrdType->listIndex())); }
    QString machine() const { return m_machines.value(cmbMachine->listIndex()); }
    QString program() const { return m_programs.value(cmbProgram->listIndex()); }
    QStringList chosenMeasures() const; // codes, at most two
    void machineChosen();
    void productEntered();
    void chooseProduct();
    void fillPrograms(const QString &chosen = {}, const QString &measure = {});
    void showFirstProgram();
    void programChosen(const QString &measure = {});
    void limitMeasures();
    void viewChosen();
    void placeMeasureList();

    // --- What was found (frmLocateSPC_found.cpp)
    bool maySearch();
    void search();
    void showResult(bool isList);
    void forgetFound();
    void listValues();
    void addStatistics();
    RecordColumns<Listed> columns() const;
    void showValues();
    void showCount();
    void readChart();
    void fitChart();
    void paintChart(ui::Surface &surface, int width, int height);
    const Listed *current() const;
    bool choose(const QString &id);
    void markRow();
    void deleteMarked();
    void showContext();
    void showMessages();

    ui::Label *lblMach = nullptr;
    ui::Label *lblProd = nullptr;
    ui::Label *lblProduct = nullptr;
    ui::Label *lblVisType = nullptr;
    ui::Label *lblProgram = nullptr;
    ui::Label *lblMeasure = nullptr;
    ui::Label *lblSince = nullptr;
    ui::Label *lblTo = nullptr;
    ui::Label *lblStatus = nullptr;
    ui::ComboBox *cmbMachine = nullptr;
    ui::ComboBox *cmbGrdType = nullptr;
    ui::ComboBox *cmbProgram = nullptr;
    ui::ListBox *lstMeasure = nullptr;
    ui::TextBox *txtProductId = nullptr;
    ui::TextBox *txtStart = nullptr;
    ui::TextBox *txtStartTime = nullptr;
    ui::TextBox *txtEnd = nullptr;
    ui::TextBox *txtEndTime = nullptr;
    TarskButton *cmdMeasureMore = nullptr;
    TarskButton *cmdShow = nullptr;
    MarkedGrid *mshSPCData = nullptr;
    ui::ScrollBar *scrVert = nullptr;
    ui::ScrollBar *scrHoriz = nullptr;
    ui::DrawGrid *grdSPCData = nullptr;
    TarskButton *cmdClose = nullptr;
    TarskButton *cmdContext = nullptr;
    TarskButton *cmdDelete = nullptr;
    RecordForm<Entries> m_entries;

    QString m_preparedFor;  // person and language
    QStringList m_machines; // of the items in the lists; the first one of each is no choice
    QStringList m_programs;
    QString m_product; // empty: none that the person can use
    QStringList m_measureStamps;
    bool m_isMeasureListOpen = false;

    QString m_from; // of the last search
    QString m_to;   // included
    QList<Listed> m_values;
    QHash<QString, Meas> m_measured; // by program and code ("DIM-D1")
    MeasureView m_chart;
    bool m_isHistogram = false;
    spcDraw m_drawing;
};
