// What this terminal is called, and how it keeps in touch with the central station.
#pragma once
#include "core/ui/RecordForm.h"
#include "core/ui/Window.h"
#include "platform/ui/Label.h"
#include "platform/ui/Timer.h"

// Options of the terminal, under the names that they are stored by.
struct TerminalOptions {
    QString DeviceName;
    QString CommType;          // 1: connects when there is something to send, 2: every FreqConn minutes
    QString ConnectionTimeOut; // seconds
    QString CheckMessagesEvery;
    QString PortCheckTimeOut;
    QString MaxWait;
    QString FreqConn;
    int PTPFilter = 0;
    QString LocalPassword;
};

class frmConfOptions : public Window {
    Q_OBJECT
public:
    frmConfOptions();

    // The log-in and the configuration open it from now on. Once at the start of the program.
    static void plugIn();

    // False when the terminal has a password for its options and somebody else asks.
    bool ShowIt(ui::Form *returnTo);

protected:
    void closeBoxPressed() override { cancel(); }
    void hideEvent(QHideEvent *event) override;

private:
    void describe();
    void connectControls();
    void fillLists();
    void show(const TerminalOptions &options);
    void showNextStep();
    bool hasChanges() const;

    bool save();
    bool store(const TerminalOptions &options);
    void apply();
    void accept();
    void cancel();
    void reset();

    // The communication test
    void startTest();
    void testTick();
    void endTest();
    void showTestResult(const QStringList &answers) const;

    ui::Label *lblTitle = nullptr;
    ui::Label *lblMyDevice = nullptr;
    ui::Label *lblDBServer = nullptr;
    ui::Label *lblDBPort = nullptr;
    ui::Label *lblCommunications = nullptr;
    ui::Label *lblFreqConn = nullptr;
    ui::Label *lblConnectionTimeOut = nullptr;
    ui::Label *lblPortCheckTimeOut = nullptr;
    ui::Label *lblMaxWait = nullptr;
    ui::Label *lblCheckMessages = nullptr;
    ui::Label *lblLocalPassword = nullptr;
    ui::ComboBox *cmbDevices = nullptr;
    ui::TextBox *txtDBServer = nullptr;
    ui::TextBox *txtDBPort = nullptr;
    ui::ControlArray<ui::OptionButton> rbuCommunications; // 0 automatic, 1 manual
    ui::TextBox *txtFreqConn = nullptr;
    ui::ComboBox *cmbConnectionTimeOut = nullptr;
    ui::ComboBox *cmbPortCheckTimeOut = nullptr;
    ui::TextBox *txtMaxWait = nullptr;
    ui::ComboBox *cmbMilCheckMessages = nullptr;
    ui::CheckBox *chkPTPFilter = nullptr;
    ui::TextBox *txtLocalPassword = nullptr;
    TarskButton *cmdCancel = nullptr;
    TarskButton *cmdCTTR = nullptr;
    TarskButton *cmdReset = nullptr;
    TarskButton *cmdApply = nullptr;
    TarskButton *cmdAccept = nullptr;
    ui::Timer *tmrTestComm = nullptr;

    RecordForm<TerminalOptions> m_entries;
    TerminalOptions m_stored;
    bool m_isOpening = false;
    int m_sent = 0; // by the running test
};
