// The frame of all windows that keep a list of records: the list, below it the entries of the chosen record,
// and the commands, always at the same places. ConfigurationOf.h fills it with the records.
#pragma once
#include "core/common/Descriptions.h"
#include "core/ui/RecordForm.h"
#include "core/ui/Window.h"
#include "platform/ui/ComboBox.h"
#include "platform/ui/FlexGrid.h"
#include "platform/ui/Label.h"
#include "platform/ui/ListGrid.h"
#include "platform/ui/ScrollBar.h"

class ConfigurationWindow : public Window {
    Q_OBJECT
public:
    // Reads the records and shows them in place of the window that opens it.
    void ShowIt(ui::Form *returnTo = nullptr);

    // False after telling that the entry holds characters that messages are made of.
    static bool checkCharacters(ui::TextBox *entry, const QString &name);

protected:
    using Window::Window;
    using Item = layout::Item;
    using Items = std::vector<Item>;

    struct Frame {
        QString title; // a key; the line that leads here from frmConf shows the same text
        QString helpPage = {};
        Items owner = {}; // beside the title: whose records these are
        Item records = layout::space();
        Items entries = {};    // rows; the last two stand beside the commands, those above are wider
        Items pageButton = {}; // ends the first row when the entries have pages
        Items beside = {};     // what needs height, right of records and entries, above the commands
        Items others = {};     // what opens more about the chosen record
        bool hasOrder = false; // the user moves records up and down
    };
    void buildFrame(Frame frame);

    // The records, with the bars that appear when they need them.
    Item records(const char *grid);
    Item records(const char *titles, const char *grid);
    // Stands beside labelled entries, at the height of their boxes.
    static Item unlabelled(Item control) { return layout::column({layout::space(), std::move(control)}); }
    // Opens more about the chosen record, in the foot.
    static Item more(TarskButton *&button, const char *name, int icon, double width = 128) {
        return layout::button(button, name, icon, width).height(layout::stretch);
    }

    // --- What the records do. The commands change them in memory; nothing is stored before Accept.
    virtual bool readRecords() = 0; // false: there was no answer
    virtual void showChosen() = 0;  // in the entries
    virtual void insertRecord() = 0;
    virtual void modifyRecord() = 0;
    virtual void deleteRecord() = 0;
    virtual void moveRecord(int) {}      // -1 up, 1 down
    virtual bool isEdited() const = 0;   // somebody has typed since the entries were filled
    virtual bool hasChanges() const = 0; // the list holds what the database doesn't
    virtual bool canAccept() const { return hasChanges(); }
    virtual bool storeRecords(QString &reason) = 0;

    // After the question whether to save. False: the user said no, or was told what is wrong.
    bool save();
    bool saveWithoutQuestion();
    // Others may have changed the same meanwhile: the user says what counts. False: nobody knows.
    virtual bool settleWithOthers() { return true; }
    // What was typed but not taken over would be lost: the user says whether it may.
    bool mayDropEntries() const;
    // Message keys: the user says yes to each before anything is stored.
    virtual QStringList saveQuestions() const { return {QStringLiteral("7")}; }
    // The list is stored, and the window closes.
    virtual void accept();
    // Back to where it was opened from.
    virtual void leave();
    void closeBoxPressed() override { cancel(); }

    // The outline leads on: to Modify or Insert while the entries hold something new, then to Accept.
    virtual void showNextStep();

    // The record in the entries; -1: a new one.
    int m_shownRow = -1;
    // The chosen record, counted from 0; -1 for none.
    virtual int chosenRow() const;
    void chooseRow(int row);
    ui::GridBase *grid() const; // nullptr in a window that shows them in another way
    void fitColumns();

    // Tells what is wrong with an entry, by the text key of its name, and puts the focus there. Always false.
    static bool refuse(ui::Widget *entry, const QString &name, const QString &reason);
    static bool refuse(ui::Widget *entry, const QString &message);
    // The same for what no entry at all may hold.
    static bool checkSeparators(const EntryList &entries);

    // --- A description in all languages: the list chooses the one that the box shows
    void connectDescription(ui::TextBox *box, ui::ComboBox *languages, Descriptions &all);
    void showDescription(ui::TextBox *box, const ui::ComboBox *languages, const Descriptions &all);
    // What a new record is called where nobody has typed it: as in the person's own language, else as in the
    // one that is chosen. It may resemble the one that the entries show.
    void fillOthers(Descriptions &typed, const ui::ComboBox *languages, const Descriptions &shown) const;
    // The places of the list, the chosen one first: people correct the description they see, and a new record
    // has it in all languages.
    static QList<int> chosenFirst(const ui::ComboBox *languages);
    // Tells what is wrong with one of them, and shows it. What nobody has changed may be any.
    bool checkDescriptions(ui::TextBox *box, ui::ComboBox *languages, const Descriptions &typed,
                           const Descriptions *former) const;

    // Something still uses a record: it stays as it is, or may only get another id. The ids come as a comma
    // list.
    static void tellUsed(const QString &record, const QString &ids, bool isRenamable = false);

    QString m_title;
    ui::Label *lblTitle = nullptr;
    ui::ScrollBar *scrVert = nullptr;
    ui::ScrollBar *scrHoriz = nullptr;
    TarskButton *cmdInsert = nullptr;
    TarskButton *cmdModify = nullptr;
    TarskButton *cmdDelete = nullptr;
    ui::ControlArray<TarskButton> cmdUpdateOrder; // 0 up, 1 down
    TarskButton *cmdAccept = nullptr;
    TarskButton *cmdCancel = nullptr;
    ui::TitleGrid *m_titles = nullptr;
    ui::ListGrid *m_list = nullptr; // one of both
    ui::FlexGrid *m_flex = nullptr;
    bool m_isFilling = false; // the program writes into the entries

private:
    void connectCommands();
    void connectGrid();
    void cancel();
};
