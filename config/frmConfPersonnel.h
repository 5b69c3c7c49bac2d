// Persons: how they log on, what they may do and see, where they work. The entries have three pages; beside
// them one of three lists is shown: roles, columns of the order list, fields of products.
#pragma once
#include "config/ConfigurationOf.h"
#include "config/IdFilterBox.h"
#include "data/people/Pers.h"

struct ConfiguredPerson : Renamable<Pers> {
    QString account; // in the central directory
};

class frmConfPersonnel : public ConfigurationOf<ConfiguredPerson> {
    Q_OBJECT
public:
    frmConfPersonnel();

protected:
    using Person = ConfiguredPerson;
    QList<Person> readAll() override;
    Person newRecord() const override;
    bool isSame(const Person &one, const Person &other) const override;
    void columnsLaidOut() override;
    void entriesShown() override;
    void choose(int row, Step step) override;
    bool isEdited() const override;
    bool mayStore(Person &typed, const Person *former) const override;
    void deleteRecord() override;
    QString usersOf(const Person &person) const override;
    QString usersOfId(const Person &person) const override;
    bool isOverwritten(const char *column) const override { // roles are given and taken one by one
        return qstrcmp(column, "Roles") != 0 && ConfigurationOf::isOverwritten(column);
    }
    bool storeRecords(QString &reason) override;
    bool store(const Changes &changes, QString &reason) override;
    bool remove(const Person &gone, QString *reason) override;
    bool insert(const Person &added, QString *reason) override;
    bool update(const Change &change, QString *reason) override;

private:
    void describe();
    void bindEntries();
    void connectEntries();
    void fillChoices();
    void ShowPage(int page) const; // 1 to 3
    void showPageOf(ui::Widget *entry) const;
    bool isOwn(const Person &person) const;

    // --- The lists (frmConfPersonnel_lists.cpp)
    void connectLists();
    void fillLists();
    void showList(qsizetype wanted);
    void showRoles(qint64 roles);
    qint64 rolesInList() const;
    qint64 scheduleFieldsInList() const;
    QString productFieldsInList() const;
    void roleClicked();
    bool mayChangeRole(int role, bool isGranted);
    void copyRoles();
    void pasteRoles();
    void copyDashboard();
    void pasteDashboard();
    void tellWhoHasRole() const;
    void copyReportLink() const;
    void enableReportLink() const;

    // --- What is wrong with an entry (frmConfPersonnel_checks.cpp)
    static QString shownPassword(const Person &person);
    // What was typed in place of the stored password; nothing when that one stays.
    std::optional<QString> typedPassword() const;
    bool deny(ui::Widget *entry, const QString &message) const;
    bool mayHold(ui::TextBox *entry, const QString &name) const;
    bool checkId(const Person &typed, const Person *former) const;
    bool checkNames(const Person &typed) const;
    bool takePassword(Person &typed, const Person *former) const;
    bool takePlaces(Person &typed) const;
    bool showsAll(const IdFilterBox &ids) const; // that was typed; if not the user is told
    bool checkLogin(const Person &typed, const Person *former) const;
    bool checkProtection(const Person &typed, const Person *former) const;

    static bool logsOnAlike(const Person &one, const Person &other);

    // --- Storing (frmConfPersonnel_store.cpp)
    static bool checkLogins(const Changes &changes, QString &reason);
    bool updateLinks(const Change &change, QString *reason) const;
    bool createTicketingUsers(const QList<Person> &added, QString &reason);
    bool updateDirectory(const Changes &changes, QString &reason) const;
    void spreadPasswords(const Changes &changes) const;
    void renewSession();

    // --- First page
    ui::Label *lblIdentif = nullptr;
    ui::TextBox *txtId = nullptr;
    ui::Label *lblName = nullptr;
    ui::TextBox *txtName = nullptr;
    ui::Label *lblLastName = nullptr;
    ui::TextBox *txtLastName = nullptr;
    ui::Label *lblPassword = nullptr;
    ui::TextBox *txtPassword = nullptr;
    ui::Label *lblLanguage = nullptr;
    ui::ComboBox *cmbLanguages = nullptr;
    TarskButton *cmdCopyLink = nullptr;
    ui::Label *lblEmail01 = nullptr;
    ui::TextBox *txtEmail01 = nullptr;
    ui::Label *lblEmail02 = nullptr;
    ui::TextBox *txtEmail02 = nullptr;
    // --- Second page
    ui::Label *lblLine = nullptr;
    ui::TextBox *txtLines = nullptr;
    ui::Label *lblMachs = nullptr;
    ui::TextBox *txtProcesses = nullptr;
    ui::Label *lblId_Proc = nullptr;
    ui::ComboBox *cmbId_Proc = nullptr;
    ui::Label *lblCode = nullptr;
    ui::TextBox *txtCode = nullptr;
    ui::Label *lblExpire = nullptr;
    ui::TextBox *txtExpireDate = nullptr;
    ui::TextBox *txtExpireTime = nullptr;
    ui::Label *lblActPct = nullptr;
    ui::TextBox *txtY0 = nullptr;
    ui::TextBox *txtG0 = nullptr;
    ui::Label *lblMaxUnits = nullptr;
    ui::TextBox *txtMaxUnits = nullptr;
    ui::Label *lblPctSign = nullptr;
    ui::Label *lblDecimalSymbol = nullptr;
    ui::TextBox *txtDecimalSymbol = nullptr;
    ui::CheckBox *chkTooltips = nullptr;
    ui::CheckBox *chkNotify = nullptr;
    ui::CheckBox *chkOrderScheFields = nullptr;
    // --- Third page
    ui::Label *lblScheduleAtStart = nullptr;
    ui::ComboBox *cmbScheduleAtStart = nullptr;
    ui::Label *lblMaxTime = nullptr;
    ui::TextBox *txtMaxTime = nullptr;

    TarskButton *cmdMore1 = nullptr;
    ui::Label *lblFunctions = nullptr;
    ui::ListBox *lstRole = nullptr;
    ui::ControlArray<TarskButton> cmdCopyPasteRoles; // 0 copy, 1 paste
    ui::Label *lblFieldsSche = nullptr;
    ui::ListBox *lstFieldsSche = nullptr;
    ui::Label *lblFieldsProd = nullptr;
    ui::ListBox *lstFieldsProd = nullptr;
    TarskButton *cmdCheck = nullptr;
    TarskButton *cmdMoreLists = nullptr;
    ui::Label *lblEmail = nullptr;
    ui::TextBox *txtEmail = nullptr; // the central account
    TarskButton *cmdConsTarget = nullptr;
    TarskButton *cmdConsTheoric = nullptr;
    ui::Label *lblDashboard = nullptr;
    TarskButton *cmdDashBoardCopy = nullptr;
    TarskButton *cmdDashBoardPaste = nullptr;

    QList<ui::Widget *> m_pages[3];
    QList<ui::Widget *> m_lists[3]; // what is shown with each
    IdFilterBox m_lines;
    IdFilterBox m_processes;
    QStringList m_productFields; // variables, by their places in the list
    qint64 m_roles = 0;          // in the list, as they were accepted
    std::optional<qint64> m_copiedRoles;
    QString m_copiedDashboard;     // whose
    mutable QString m_ownPassword; // a new one, with which the session goes on after the save
    QStringList m_ticketing;       // who got an account there while this window was open
};
