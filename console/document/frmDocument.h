// The settings and services of one company on one server: a window for each login.
#pragma once
#include "console/ConsoleWindow.h"
#include "console/Option.h"
#include "console/ServerSession.h"
#include "console/document/DocumentPart.h"
#include "core/db/ScreenReader.h"
#include "platform/ui/Frame.h"
#include "platform/ui/Label.h"
#include "platform/ui/MdiFrame.h"
#include "platform/ui/TabStrip.h"
#include "platform/ui/Timer.h"

namespace console {

class frmViewLog;
class SettingsPages;

class frmDocument : public ConsoleWindow {
    Q_OBJECT
public:
    // Without a session it only shows what it looks like.
    explicit frmDocument(std::shared_ptr<ServerSession> session = {});
    ~frmDocument() override;

    ServerSession &session() const { return *m_session; }
    // For windows of their own.
    const std::shared_ptr<ServerSession> &keptSession() const { return m_session; }

    // Every command, timer and page of the document works inside of this: its company has the turn, the
    // pointer tells to wait, and an error ends in the status bar. False after one. Who only looks now and
    // then leaves it while another command is busy, which may be waiting for an answer.
    bool perform(const std::function<void()> &work);
    bool isBusy() const { return m_isBusy; }
    // Stays until the next page is shown.
    void SetStatusText(const QString &text);
    void SetStatusProgress(const QString &text, int done, int total);
    // What a button of the pages does. Without a command it stays grey.
    void addCommand(const char *button, const std::function<void()> &work);
    // A grey button doesn't keep the keys: F5 would be lost with them.
    void enable(ui::Widget &button, bool on);
    bool hasCommand(const char *button) const { return m_commands.contains(QLatin1StringView(button)); }
    template <typename T>
    T &part() const {
        const auto found = std::ranges::find_if(
            m_parts, [](const auto &part) { return dynamic_cast<T *>(part.get()) != nullptr; });
        return static_cast<T &>(**found);
    }

    void showPage(int number);
    // With the keys in it, whatever pages it stands on.
    void reveal(const settings::Place &entry);
    int page() const { return sstMain->tab(); }
    // Nothing while another page is shown.
    void RefreshActivity();
    // To be called when the settings have been read.
    void settingsRead();
    // The server may be master or slave now.
    void readRole();

    // A field was changed by the user: closing asks, and "Apply" waits to be pressed.
    void MarkChanged();
    void MarkUnchanged();
    bool isChanged() const { return m_isChanged; }
    bool mayLoseChanges();
    SettingsPages &settingsPages() const { return *m_settings; }

    // In the main window, where it stays when the document is closed.
    void openBeside(ConsoleWindow *window, ui::MdiFrame::Kind kind);
    void ViewLog(); // one more viewer
    void ClearLog();

private:
    void connectControls();
    void showTitle();
    bool tellParts(const std::function<void(DocumentPart &part)> &tell);
    void bringToFront(int page);
    void refreshWhenServed();
    bool mayGoOn(const QString &question, const QString &title);
    void askBeforeClosing(bool &cancel);
    void end();

    std::shared_ptr<ServerSession> m_session; // its log viewers have it too
    DocumentParts m_parts;
    std::unique_ptr<SettingsPages> m_settings;
    QList<QPointer<frmViewLog>> m_logViewers; // anybody may have closed one
    bool m_isChanged = false;
    bool m_isBusy = false;
    QSet<QString> m_commands;
    QString m_refreshError;
    bool m_isUnanswered = false; // by the database
    ScreenReader m_reader;

    ui::Timer tmrCheck{this, QStringLiteral("tmrCheck"), 5000, false};
    ui::TabStrip *sstMain = nullptr;
    ui::ControlArray<ui::Frame> picPage; // what the entries of sstMain lead to
    TarskButton *cmdCancel = nullptr;
    ui::ControlArray<TarskButton> cmdViewLogs;
    ui::Label *staBar = nullptr;
    TarskButton *cmdApply = nullptr;
};

} // namespace console
