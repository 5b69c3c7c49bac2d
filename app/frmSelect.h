// The selection dialog: choices as large tiles, in pages, with a filter, and in levels behind groups. It
// hands the choice back to the window that opened it.
//
//     the<frmSelect>().ChoicesBuildProd({.window = this, .take = [this](const QString &product, int) { ...
//     }},
//                                       {.machine = machine, .type = 0});
//
// Other lists: ClearHistory, AddToChoices for each choice, SaveState, ShowIt.
#pragma once
#include "app/frmEnterNumber.h"
#include "core/common/modCommon.h"
#include "core/ui/ChoiceTile.h"
#include "data/machine/Tius.h"
#include "data/order/Prod.h"
#include "platform/ui/Menu.h"

// The window that asks, and what it does with the choice. `option` is the one that it opened the dialog with:
// why it asks.
struct Chooser {
    ui::Form *window = nullptr;
    // The dialog has closed and the window stands there again.
    std::function<void(const QString &id, int option)> take = {};
    // Before that; false: the dialog stays for another choice.
    std::function<bool(const QString &id, int option)> accept = {};
    // For a list of the window's own with groups: offers what is behind the id as the next level, as it has
    // filled the first one. False: there is nothing behind it, and the id is the choice.
    std::function<bool(const QString &id, int level, int option)> openGroup = {};
    // Somebody leaves without a choice. False: the dialog stays.
    std::function<bool(int option)> leave = {};
};

class frmSelect : public Window, public TakesEntries {
    Q_OBJECT
public:
    frmSelect();

    struct Choice {
        QString id;
        QString description;
        int colorRole = modCommon::BUTTON; // WHITE: a group
        QString detail = {};               // of a group: the names behind it
        bool mayBeRemoved = true;          // from the machine, by who may
    };

    // --- Lists of other windows
    void ClearHistory();
    void ClearChoices(); // of the present level
    void AddToChoices(const Choice &choice);
    void SaveState(int level); // the window's own number of the level, from 1

    struct Opening {
        int option = 0;
        QString machine = {};
        QString subject = {};     // beside it
        bool takeOnlyOne = false; // a single choice is taken at once
        QString filter = {};
        bool onlyByPrefix = false;
    };
    void ShowIt(const Chooser &chooser, const Opening &opening);

    // --- Products (frmSelect_products.cpp)
    struct Products {
        QString machine = {}; // empty: of the area, or of all that the person sees
        QString line = {};
        QString dateTime = {}; // stamp; empty: now
        QString timeUsage = {};
        QString text = {};    // what was typed, or the product that is there now
        bool showAll = false; // the text does not narrow the list ...
        bool filter = false;  // ... but stands in the filter
        int type = Prod::AllTypes;
        int option = 0;
        int allowConf = 0; // of the machine: `Mach::AllowConf`
        bool takeOnlyOne = false;
        bool onlyRelated = false; // scrap and rework of the product in `text`
        bool refresh = false;
        bool onlyWithStandards = true; // without a machine: what some machine can make
    };
    void ChoicesBuildProd(const Chooser &chooser, const Products &products);

    // --- States of a machine (frmSelect_states.cpp)
    struct States {
        QString machine;
        int option = 0;
        bool all = false;       // also those that the machine does not use: the option "PTPFilter"
        int allowConf = 0;      // of the machine: `Mach::AllowConf`
        int filter = Tius::All; // a type, or one of Tius::Filter
        bool explains = false;  // "not justified" is no answer
        QString since = {};     // the start of what is explained
    };
    // False, and nothing opens, when there is no state to choose.
    bool ChoicesBuildStatus(const Chooser &chooser, const States &states);

    void cmdFilter_Click();
    void entryTaken(int operation, const QString &text) override;

protected:
    void closeBoxPressed() override { cancel(); }

private:
    void describe();
    void connectControls();

    static constexpr int tiles = 20;
    static constexpr int columns = 5;
    static constexpr int levels = 4;
    enum Kind { OwnList, ProductList, StateList };

    struct Level {
        QString title;
        QString group; // whose choices these are; empty at the top
        int number = 1;
        QList<Choice> choices;
        QList<qsizetype> shown; // those that pass the filter
        int pageStart = 0;
    };

    Level &level() { return m_levels[m_level]; }
    void begin(Kind kind, const QString &titleKey);
    void StoreHistory(const QString &title, const QString &group);
    void goToLevel(int level);

    // --- Page, filter and keys
    bool isFound(const QStringList &names, bool onlyByPrefix) const;
    void filterChoices(bool onlyByPrefix);
    void drawPage();
    QString path() const;
    void drawTile(int slot, const Choice *choice);
    void turnPage(int tilesOn);
    bool mayConfigure() const;
    bool mayStillConfigure();
    bool pressIfVisible(TarskButton *button);
    void keyDown(int &code);
    void goLeft();
    void goRight();
    void moveKeyPosition(int step);
    int focusedTile() const;
    int tilesPerRow() const;

    // --- The choice and the way out
    const Choice *choiceAt(int slot);
    void choose(int slot);
    bool openGroup(const Choice &choice, const Chooser &chooser);
    void finish(); // back to the window that asked
    void giveUp(const ui::Form *window);
    void cancel();
    void createChoice();
    void removeChoice(int slot);

    // --- Products
    void fillProducts();
    void showProducts(const QString &filter);
    void refreshProducts();
    void createProduct();
    bool removeProduct(const QString &product, QString &error);

    // --- States
    bool fillStates(const QString &group, int number);
    void refreshStates();
    void createState();
    void removeState(const QString &state);
    void openMoveMenu(int slot);
    void moveState(int slotOfLater);

    ui::Label *lblGroup = nullptr;
    ui::Label *lblMachine = nullptr;
    ui::Label *lblFilter = nullptr;
    ui::TextBox *txtSel = nullptr;
    TarskButton *cmdFilter = nullptr;
    TarskButton *cmdAll = nullptr;
    TarskButton *cmdNew = nullptr;
    ui::Label *lblNothing = nullptr;
    ui::ControlArray<ChoiceTile> cmdSelect;
    ui::ControlArray<TarskButton> cmdDel;
    TarskButton *cmdCancel = nullptr;
    TarskButton *cmdBack = nullptr;
    TarskButton *cmdForward = nullptr;
    TarskButton *cmdPrev = nullptr;
    ui::Label *lblPage = nullptr;
    TarskButton *cmdNext = nullptr;
    ui::Menu *mnu = nullptr;
    ui::Menu *mnuMove = nullptr;
    ui::MenuEntry *mnuMoveLeft = nullptr;
    ui::MenuEntry *mnuMoveRight = nullptr;

    QList<Level> m_levels{1}; // the present one and those before and behind it
    int m_level = 0;
    int m_keyPosition = 0; // of the arrow keys; decides when they turn the page
    Kind m_kind = OwnList;
    Chooser m_chooser;
    int m_use = 0; // counts the openings
    int m_option = 0;
    QString m_machine;
    Products m_products;
    States m_states;
};
