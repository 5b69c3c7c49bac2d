// The keypad: the one window through which a touch terminal types or chooses a value. It takes the place of
// the window that asks, checks what was entered and brings that window back.
//
//     const EntryAnswer answer = the<frmEnterNumber>().InputForm(
//         {.prompt = VarnekLan::TranslateText(u"Code"_s), .mandatory = true, .maxLength = 20, .isId = true});
//     if (!answer.cancelled) ...
//
// Boxes of windows open it with modGUI_Uti::ShowInputKeyboard.
#pragma once
#include "core/common/VarnekUtiCommon.h"
#include "core/ui/Window.h"
#include "data/fields/fieldNumbers.h"
#include "platform/ui/Label.h"
#include "platform/ui/ListBox.h"
#include "platform/ui/TextBox.h"

// What becomes of a value that was entered for a box. Beyond WriteValue the window of the box hears of it.
enum EntryOperation {
    WriteValue = 0,
    CheckTimeUsage = 37, // is not written into the box
    SelectSPCIssue = 38,
    ProductOfProduction = 40,
    ProductOfStandard = 44,
    ProductOfMachine = 50,
    ProductToLocate = 51, // the window shows itself
    ProductOfSPC = 52,
    ProductOfOrder = 53,
    FilterSelection = 55,
    PageOfProducts = 56, // the window stays as it is
    ProductOfRoute = 57,
};

// A window whose boxes do more with a new value than to hold it.
class TakesEntries {
public:
    virtual ~TakesEntries() = default;
    virtual void entryTaken(int operation, const QString &text) = 0;
};

// How the value of a box is entered.
struct BoxEntry {
    int operation = WriteValue;
    int type = VarnekUtiCommon::TextValue;
    QString fieldName;
    bool checkUnchanged = false; // a value that stayed the same is checked and handed over, too
    double maxNumber = 0;        // equal limits are none
    double minNumber = 0;
    QString passwordChar;
    bool replaceERPChars = false;
    QString variable = {};               // of a user-defined field
    std::function<void()> accepted = {}; // the box has the value, and its window stands there again
};

// What InputForm asks for.
struct EntryQuestion {
    QString prompt;
    QString title;
    int type = VarnekUtiCommon::TextValue;
    bool mandatory = false;
    int maxLength = 0; // of texts and whole numbers
    QString proposal;  // of texts and numbers
    QString passwordChar;
    QString valueList;    // choices, or the conditions of a number (Comv)
    QStringList values;   // choices
    QStringList chosen;   // those that are chosen at the start
    double maxNumber = 0; // from 0; 0: no limits
    QString variable;     // how the conditions call the value
    bool replaceERPChars = false;
    bool isId = false;       // in capitals
    QString promptBeginning; // is cut where the prompt gets too long
    bool multiLine = false;
};

struct EntryAnswer {
    bool cancelled = true;
    QString text;
    QStringList values; // all that were chosen
};

class frmEnterNumber : public Window {
    Q_OBJECT
public:
    frmEnterNumber();

    // Edits the text of a box; the call returns at once.
    void ShowIt(ui::Widget *box, const BoxEntry &entry);
    // Picks one letter or digit for a box; the call returns at once.
    void ShowItForKey(ui::Widget *box);
    // Asks for a value and waits for it.
    EntryAnswer InputForm(const EntryQuestion &question);

    // Whoever types, or reads a question, goes on: at once, or when that is done.
    void whenFree(const std::function<void()> &act);

    // From now on user-defined fields are asked for here. Once at the start of the program.
    static void plugIn();

    // Own choices for the next InputForm; without effect while the keypad is in use.
    void SelectionClear();
    void SelectionAddValue(const QString &choice);

    // The system's own keyboard, when this terminal is set to one.
    static void openScreenKeyboard();

signals:
    void useEnded();

protected:
    void closeBoxPressed() override { cancel(); }

private:
    static constexpr int rowsOfPage = 12; // of the choice list
    enum Keyboard { NumericPad, Letters, NoKeys };

    // Belongs to one use of the keypad.
    struct Use {
        int type = VarnekUtiCommon::TextValue;
        int operation = WriteValue;
        bool picksKey = false;
        bool accepted = false;
        bool mandatory = false;
        bool checkUnchanged = false;
        bool isId = false;
        bool replaceERPChars = false;
        double maxNumber = 0;
        double minNumber = 0;
        QString valueList;
        QString variable;
        QString initialText;
        modFields::ReservedNumber number; // of a counter
        QPointer<ui::Widget> target;
        std::function<void()> onAccepted;
    };
    struct Choice {
        QString text;
        bool ticked = false;
    };

    // Opening and closing (frmEnterNumber.cpp)
    void begin(const Use &use, ui::Form *caller, const QString &title = {});
    ui::Form *askingForm() const;
    void showInsteadOfCaller();
    void setEntry(const QString &text, int maxLength, bool multiLine, const QString &passwordChar);
    QString fittedPrompt(const EntryQuestion &question) const;
    void cancel();
    void giveUp(const ui::Form *window);
    void endUse();
    bool choosesFromList() const;
    bool choosesSeveral() const { return m_use.type == VarnekUtiCommon::MultipleChoiceValue; }
    // The next number of a counter is fetched, not typed.
    bool onlyFetches() const { return m_use.type == VarnekUtiCommon::AutoNumberValue && !m_use.target; }
    EntryAnswer answer();

    // Keys and layouts (frmEnterNumber_keys.cpp)
    layout::Item numericPad();
    layout::Item letterKeys();
    layout::Item key(TarskButton *&button, const char *name, const QString &text);
    // It types what stands on it.
    void connectKey(TarskButton *button, const QString &text);
    void connectKeys();
    void chooseKeyboard();
    void applyKeyboard();
    void showNumericKeys(bool show);
    void showLetterKeys(bool show);
    void showTypeKey();
    void labelLetterKeys();
    void pressTypeKey();
    void releaseNumber();
    void pickKey(const QString &character);
    void beginLine();
    void deleteBackwards();
    void openCalendar();
    void keyDown(int &code);
    void typedCharacter(int &character);
    void entryChanged();
    void writeEntry(const QString &text);
    void selectEntry();
    bool isDateOrTime() const;

    // Checks (frmEnterNumber_checks.cpp)
    void enter();
    bool mayAccept();
    bool tellMissing() const;
    bool mayHold();
    bool mayBeValue();
    bool mayBeNumber();
    bool isPast() const;
    void refuse(bool selectText = true);
    QString stored(const QString &text) const;
    void handOver();

    // Choice list, filter and history (frmEnterNumber_choices.cpp)
    void clearChoices();
    void fillChoices(const EntryQuestion &question);
    void selectChoices(const QStringList &chosen);
    void showChoices(const QString &filter = {});
    void keepTicks();
    void showList(bool show);
    void turnPage(bool down);
    void startFilter();
    void endFilter();
    void remember(const QString &text);
    void fillLookup();
    bool lookupKeyDown(int &code);
    void takeFromLookup();

    ui::Label *lblDescription = nullptr;
    ui::TextBox *txtText = nullptr;
    ui::ListBox *lstSelect = nullptr;
    ui::ListBox *lstLookUp = nullptr;
    TarskButton *cmdEnter = nullptr;
    TarskButton *cmdCancel = nullptr;
    TarskButton *cmdDelete = nullptr;
    TarskButton *cmdType = nullptr;
    TarskButton *cmdWinKeyb = nullptr;
    ui::ControlArray<TarskButton> cmdNumber;
    TarskButton *cmdDot = nullptr;
    TarskButton *cmdComma = nullptr;
    TarskButton *cmdMinus = nullptr;
    TarskButton *cmdSlash = nullptr;
    TarskButton *cmdEqual = nullptr;
    TarskButton *cmdTwoPoints = nullptr;
    TarskButton *cmdNumSp = nullptr;
    ui::ControlArray<TarskButton> cmdAlpha;
    TarskButton *cmdAlphaCom = nullptr;
    TarskButton *cmdAlphaDot = nullptr;
    TarskButton *cmdAlphaUnd = nullptr;
    TarskButton *cmdQuestion = nullptr;
    TarskButton *cmdAlphaSp = nullptr;
    TarskButton *cmdShift = nullptr;
    TarskButton *cmdFilter = nullptr;
    TarskButton *cmdGridUp = nullptr;
    TarskButton *cmdGridDown = nullptr;

    Use m_use;
    EntryAnswer m_answer;
    Keyboard m_keyboard = NumericPad;
    bool m_isShifted = false;
    bool m_isFiltering = false; // the entry takes a filter for the choice list
    QPointer<ui::Form> m_caller;
    QPointer<ui::Form> m_lastCaller;
    QPointer<QWidget> m_callersFocus;
    QList<Choice> m_choices;
    QList<qsizetype> m_shownChoices; // what the rows of the list are in m_choices
    QStringList m_history;           // ordered without regard to case
};

namespace modGUI_Uti {

// To be called when a box was touched: offers what this terminal has for typing. Locked boxes get nothing.
void ShowInputKeyboard(ui::Widget *box, const BoxEntry &entry, bool allowSystemKeyboard = false);
// For good: a touch offers the keypad, with that title, and the whole text is selected on entering the box.
void ConnectEntry(ui::TextBox *box, const QString &titleKey, const BoxEntry &entry);

} // namespace modGUI_Uti
