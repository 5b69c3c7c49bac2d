// Time usages: the states that machines are put in, as an outline with titles. Order and level make the tree.
#pragma once
#include "config/ConfigurationOf.h"
#include "data/machine/Tius.h"
#include "platform/ui/Dialogs.h"

class frmConfTimeUsages : public ConfigurationOf<Renamable<Tius>> {
    Q_OBJECT
public:
    frmConfTimeUsages();

protected:
    using State = Renamable<Tius>;
    QList<State> readAll() override;
    State newRecord() const override;
    QList<State> firstRecords() const override;
    void entriesShown() override;
    bool isEdited() const override;
    bool mayStore(State &typed, const State *former) const override;
    QString usersOf(const State &state) const override;
    void deleteRecord() override;
    void choose(int row, Step step) override;
    void adjustOthers() override;
    bool storeRecords(QString &reason) override;
    bool store(const Changes &changes, QString &reason) override;
    bool insert(const State &added, QString *reason) override;
    bool remove(const State &gone, QString *reason) override;

private:
    enum Page { FirstPage, SecondPage };
    void describe();
    void bindEntries();
    void connectEntries();
    void showPage(Page page) const;
    void applyType();
    void search();
    void openExceptions();
    void openCalendar();

    // --- What is wrong with an entry (frmConfTimeUsages_checks.cpp)
    bool checkCode(const Tius &typed, const Tius *former) const;
    bool checkSchedule(const Tius &typed) const;
    bool checkDefault(const Tius &typed, const Tius *former) const;
    bool mayChangeType(const State &typed, const State &former) const;
    void warnOfSharedSchedule(const Tius &typed, const Tius *former) const;
    bool followsAnother(const QString &id) const; // and the user is told

    ui::Label *lblCod = nullptr;
    ui::TextBox *txtId = nullptr;
    ui::Label *lblLevel = nullptr;
    ui::TextBox *txtLevel = nullptr;
    TarskButton *cmdMore = nullptr;
    TarskButton *cmdExceptions = nullptr;
    TarskButton *cmdCalendarTSShow = nullptr;
    ui::FileDialog *cdi1 = nullptr;

    // --- First page
    ui::Label *lblDesc = nullptr;
    ui::ComboBox *cmbLang = nullptr;
    ui::TextBox *txtDescription = nullptr;
    TarskButton *cmdSelect = nullptr;
    ui::Label *lblURL = nullptr;
    ui::TextBox *txtURL = nullptr;
    TarskButton *cmdSel = nullptr;
    TarskButton *cmdURL = nullptr;
    ui::Label *lblType = nullptr;
    ui::ComboBox *cmbTUType = nullptr;
    ui::Label *lblMaxTime = nullptr;
    ui::TextBox *txtMaxTime = nullptr;
    ui::Label *lblM = nullptr;
    ui::Label *lblSigte = nullptr;
    ui::ComboBox *cmbTUNext = nullptr;
    ui::Label *lblActPct = nullptr;
    ui::TextBox *txtActPct = nullptr;
    ui::Label *lblPct = nullptr;
    ui::Label *lblBlocks = nullptr;
    ui::ComboBox *cmbBlocks = nullptr;
    ui::CheckBox *chkReqCom = nullptr;
    ui::CheckBox *chkReqRes = nullptr;

    // --- Second page
    ui::Label *lblTUClass = nullptr;
    ui::ComboBox *cmbTUClass = nullptr;
    ui::CheckBox *chkTypeDef = nullptr;
    ui::Label *lblSchedule = nullptr;
    ui::ControlArray<ui::CheckBox> chkWdays; // from Sunday
    ui::Label *lblTime = nullptr;
    ui::TextBox *txtScheTime = nullptr;
    ui::Label *lblPStart = nullptr;
    ui::ComboBox *cmbPStart = nullptr;

    QList<ui::Widget *> m_pages[2];
    bool m_isReserved = false;   // the one in the entries
    Descriptions m_descriptions; // of the record in the entries, in all languages
};
