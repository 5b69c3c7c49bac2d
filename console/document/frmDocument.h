// The settings and services of one company on one server: a window for each login.
#pragma once
#include "console/ConsoleWindow.h"
#include "console/Option.h"
#include "console/ServerSession.h"
#include "platform/ui/Frame.h"
#include "platform/ui/Label.h"
#include "platform/ui/Menu.h"
#include "platform/ui/TabStrip.h"

namespace console {

class ActivityPage;
class frmViewLog;
class MonitorPage;
class SettingsPages;

class frmDocument : public ConsoleWindow {
    Q_OBJECT
public:
    // Without a session it only shows what it looks like.
    explicit frmDocument(std::shared_ptr<ServerSession> session = {});
    ~frmDocument() override;

    ServerSession &session() const { return *m_session; }

    // Every command, timer and page of the document works inside of this: its company has the turn, the
    // pointer tells to wait, and an error ends in the status bar. False after one. Who only looks now and
    // then leaves it while another command is busy, which may be waiting for an answer.
    bool perform(const std::function<void()> &work);
    bool isBusy() const { return m_isBusy; }
    // Stays until the next page is shown.
    void SetStatusText(const QString &text);

    void showPage(int number);
    // With the keys in it, whatever pages it stands on.
    void reveal(const settings::Place &entry);
    int page() const { return sstMain->tab(); }

    // A field was changed by the user: closing asks, and "Apply" waits to be pressed.
    void MarkChanged();
    void MarkUnchanged();
    bool isChanged() const { return m_isChanged; }
    SettingsPages &settingsPages() const { return *m_settings; }

    void ViewLog(); // one more viewer
    void ClearLog();

private:
    void connectControls();
    void greyOptions();
    void askBeforeClosing(bool &cancel);
    void end();

    std::shared_ptr<ServerSession> m_session; // its log viewers have it too
    std::unique_ptr<ActivityPage> m_activity;
    std::unique_ptr<MonitorPage> m_monitor;
    std::unique_ptr<SettingsPages> m_settings;
    QList<QPointer<frmViewLog>> m_logViewers; // anybody may have closed one
    bool m_isChanged = false;
    bool m_isBusy = false;

    ui::TabStrip *sstMain = nullptr;
    ui::ControlArray<ui::Frame> picPage; // what the entries of sstMain lead to
    TarskButton *cmdCancel = nullptr;
    ui::ControlArray<TarskButton> cmdViewLogs;
    ui::Label *staBar = nullptr;
    TarskButton *cmdApply = nullptr;
};

} // namespace console
