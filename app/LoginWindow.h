// What both log-in windows share: the way from the typed password to the session, badges, wrong passwords,
// and the approval of a task by the person who answers for it.
#pragma once
#include "core/ui/Window.h"
#include "data/people/WrongLogins.h"
#include "data/people/logOn.h"
#include "platform/ui/Label.h"
#include "platform/ui/TextBox.h"
#include "platform/ui/Timer.h"

#include <QBasicTimer>
#include <future>

// The screen whose task is to be approved.
class TaskScreen {
public:
    virtual ~TaskScreen() = default;
    virtual void RowsChange(const QString &person, bool statusChange, const QString &when,
                            const QString &newDueDate, int status) = 0;
};

struct LoginOptions {
    bool showNewVersion = false;    // once somebody is logged on
    bool appWasJustUpdated = false; // no further update now
    QString updateServer;
    bool forceToUpdateApp = false; // the status line offers the update
    QString trouble;               // why the last company isn't open
    bool mayUseAccount = false;    // whom the computer's account belongs to needs no log-in
};

class LoginWindow : public Window {
    Q_OBJECT
public:
    void ShowIt(const LoginOptions &options);
    // Hides the screen until somebody has approved or left.
    void AutoCtrlAuthenticate(ui::Form *returnTo, const QString &when, const QString &newDueDate, int status);
    void ShowStatus(const QString &text);
    // The entry that a person begins with.
    void focusFirstEntry() override = 0;

protected:
    explicit LoginWindow(const QString &name);
    // After the controls are made.
    void connectControls();

    struct Badge {
        QString person;
        QString code;
        bool operator==(const Badge &) const = default;
    };
    QList<Badge> m_badges;
    QString m_badgeCompany; // whose they are, as it was typed

    // --- What the windows do differently
    virtual void prepare() {}         // before it is shown
    virtual void prepareApproval() {} // the same for an approval
    virtual QString chosenPerson() const = 0;
    virtual VarnekUti::SessionOptions sessionOptions() const { return {}; }
    virtual void pressedEnter() = 0;         // without a badge
    virtual void pressedKey(int /*code*/) {} // any other key
    virtual void enableTimers(bool on);
    virtual void connectionChanged() {} // to another server, whose persons may log in now

    void LoginPerson(const Badge &badge); // without one: who was chosen
    bool locateCompany(const QString &company, bool force = false);
    bool CloseOrQuit(bool byUser); // True: the window stays loaded
    void ChangeConnection(bool forced);
    void changeOrUpdate() { ChangeConnection(m_options.forceToUpdateApp); }
    void closeBoxPressed() override { CloseOrQuit(true); }
    bool isApproval() const { return m_returnTo != nullptr; }
    // Touching the box offers what this terminal has for typing.
    void offerKeypad(ui::TextBox *box, const QString &key);
    void focusPassword(); // what is typed next replaces the old one

    ui::TextBox *txtCompany = nullptr;
    ui::TextBox *txtPassword = nullptr;
    ui::Label *lblResult = nullptr;
    ui::Label *lblWelcome = nullptr;
    TarskButton *cmdLogin = nullptr;
    TarskButton *cmdURL = nullptr;
    TarskButton *graDatabase = nullptr;
    TarskButton *graTransmitt = nullptr;
    TarskButton *graSandClock = nullptr;
    TarskButton *graHelp = nullptr;
    ui::Timer *tmrSpeedUp = nullptr;

private:
    void keyDown(int &code, int shift);
    bool wasTypedQuickly() const;
    Badge badgeWith(const QString &code) const; // nobody's without a person
    void takeBadge(const Badge &badge);
    bool isPasswordOfChosen() const;
    void tryToLogIn(const Badge &badge);
    void approve(const QString &person);
    void enter(const QString &person);
    void WrongPassword(const QString &person);
    void countDown();
    bool mayOpenLastCompany() const;
    void lookForLastCompany();
    void openLastCompany();
    bool handOver(const QString &trouble);
    void timerEvent(QTimerEvent *event) override;
    void offerLinks();

    LoginOptions m_options;
    QString m_updateNeeded;
    WrongLogins m_wrongLogins;
    QBasicTimer m_countDown;
    ui::Timer *tmrServer = nullptr;
    std::future<bool> m_isAvailable; // the company that was open last
    bool m_looksForServer = false;
    bool m_busy = false;

    struct Approval {
        QString when;
        QString newDueDate;
        int status = 0;
    };
    QPointer<ui::Form> m_returnTo;
    Approval m_approval;

    QString m_keys; // typed in quick succession: perhaps a badge
    qint64 m_lastKey = 0;
    QString m_unknownBadge; // what Enter has just ended
    int m_heldKey = 0;
};
