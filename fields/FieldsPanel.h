// The panel in which windows show and edit the user-defined fields of a record, one field at a time:
//
//     FieldsPanel m_fields{this};
//     ...
//     build(layers({column({..., fieldsPanel(m_fields)}), at(672, 380, 304, 264, fieldsList(m_fields))}));
//     ...
//     m_fields.BindFieldsPanel();
//     modFields::PrepareOwnerFields({.owner = product, .record = order, .machine = machine});
//     m_fields.RefreshFieldsPanel(machine);
//     ...
//     if (m_fields.ValidateFieldValue() || m_fields.HasEmptyMandatoryField())
//         return; // the user has been told
//     modFields::SaveFieldValues(u"PrFi"_s, machine, {}, order);
#pragma once
#include "core/ui/Layout.h"
#include "data/fields/fieldChecks.h"
#include "data/fields/fieldChoices.h"
#include "platform/ui/Form.h"
#include "platform/ui/Label.h"
#include "platform/ui/ListBox.h"
#include "platform/ui/TextBox.h"

class FieldsPanel : public QObject {
    Q_OBJECT
public:
    // While another window works with a panel, the set of this one is kept for its return.
    explicit FieldsPanel(ui::Form *form);

    // First thing when the window opens, before its fields are prepared: everything may be used again.
    void BindFieldsPanel();
    // The same for a window that prepares fields while another one is active.
    void takeTurn();
    // Shows the current set; without fields the panel hides. ignoresLocks: for values to search for.
    void RefreshFieldsPanel(const QString &machine, bool ignoresLocks = false, bool firstEmpty = false);
    // For a search: no field offers a default value.
    void PrepareEmptyFieldValues(const QString &machine);
    void ResetFieldSet();
    void ClearFieldsPanel();
    void ShowFieldsPanel(bool visible);
    bool IsFieldsPanelVisible() const { return lblV->visible(); }
    // Until the next binding.
    void SetFieldsPanelEnabled(bool edit, bool arrows);

    // A press on a title that is cut shows it whole, over the box, until somebody goes on there.
    void letTitleOpen();

    // Nothing happens while the value in the box is refused.
    void ShowField(int index);
    // What is typed next takes the place of its value, also when a scale types it.
    void EnterField(int index);
    void ScrollFieldsLeft() { EnterField(m_current - 1); }
    void ScrollFieldsRight() { EnterField(m_current + 1); }
    int shownField() const { return m_current; }
    int firstEmptyField() const; // the first one when all have a value

    // Takes what was typed over into the set. True: it was refused and stays in the box.
    bool ValidateFieldValue(bool *wasModified = nullptr);
    void ClearFieldsModified() { m_isModified = false; } // what was typed is forgotten
    void TakeOrForget();                                 // takes it if it is right, without a word if not
    bool hasTyped() const;                               // something that is not in the record
    // For a new record of this owner, whose fields are shown. Nothing: it was refused and stays in the box.
    std::optional<FieldAnswers> typedFor(const QString &owner);
    // True: one is empty; it is shown, and the user told.
    bool HasEmptyMandatoryField() { return HasEmptyMandatoryFieldForStage({}); }
    bool HasEmptyMandatoryFieldForStage(const modFields::Stage &stage);
    // True: somebody has emptied one that the record needs; it has its value again, and the user is told.
    bool BringsBackMandatoryValue(const modFields::Stage &stage);

    // Enter leads from this control to the next field: windows leave the key alone then.
    bool leadsOn(const ui::Control *active) const {
        return active == txtF && cmdRight->visible() && cmdRight->enabled();
    }

    void AutoIncrementFieldValue();
    // Lets the add-on answer the button field that is shown, and shows its answer. Without values those of
    // the field count.
    bool RunFieldButton(const QString &machine, const QString &shiftDateTime, const QString &values = {});

signals:
    void changed();       // by the user
    void left();          // box or list lost the focus: the time to save where nobody accepts
    void buttonPressed(); // of a button field

private:
    friend layout::Item fieldsPanel(FieldsPanel &panel, int arrows);
    friend layout::Item fieldsList(FieldsPanel &panel);

    // Drawing (FieldsPanel.cpp)
    Field *currentField() const;
    bool canEdit() const;
    void draw();
    void openTitle();
    void closeTitle();
    void drawChoices(const Field &field, const modFields::FieldChoices &choices);
    void showChosen(const Field &field);
    void applyEnabled();
    void placeBox();
    bool eventFilter(QObject *watched, QEvent *event) override;

    // Input (FieldsPanel_input.cpp)
    void connectBox();
    void connectList();
    void boxPressed();
    void offerDefault();
    void accept();
    void modify();
    void toggleList();
    void listPicked();
    void takeChoice();
    void showChoice();
    void leave();
    QStringList chosenTexts(const Field &field) const;
    QStringList typedTexts(const Field &field) const;
    static std::function<void()> objectionTo(const Field &field, const QString &text);
    bool tellRuledOutValues();

    ui::TextBox *txtF = nullptr;
    ui::ListBox *lstF = nullptr;
    ui::Label *lblFDesc = nullptr;
    ui::Label *lblV = nullptr;
    TarskButton *cmdRight = nullptr;
    TarskButton *cmdLeft = nullptr;
    TarskButton *cmdAutoincrement = nullptr;
    TarskButton *cmdF = nullptr;

    std::optional<modFields::FieldsState> m_kept; // while another panel is at work
    QString m_machine;
    QStringList m_choices; // what the rows of the list stand for
    int m_current = 0;
    int m_edited = -1;    // the field that the box holds
    quint64 m_serial = 0; // of the set that it belongs to
    bool m_isModified = false;
    bool m_isFilling = false;
    bool m_isTitleOpen = false; // and lies over the box
    bool m_isRefusing = false;  // the message takes the focus from the box
    bool m_mayEdit = true;
    bool m_mayScroll = true;
    bool m_ignoresLocks = false;
};

// The panel, 68 or (arrows below) 116 pixels high. The list belongs in front of everything else.
enum FieldArrows { ArrowsBeside, ArrowsBehind, ArrowsBelow };
layout::Item fieldsPanel(FieldsPanel &panel, int arrows = ArrowsBeside);
layout::Item fieldsList(FieldsPanel &panel);
