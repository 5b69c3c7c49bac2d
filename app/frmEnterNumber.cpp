/*
 * Opens the keypad in place of the window that asks and closes it again with an answer. ShowIt and
 * ShowItForKey work on a box and return at once, while InputForm runs its own event loop until
 * useEnded comes. A use starts in begin, which replaces m_use and with it what the previous use
 * left there. Accepting and cancelling meet in endUse, which builds m_answer, brings the caller
 * back, hides the keypad and only then emits useEnded. One use runs at a time: a request made
 * while the keypad is visible is dropped.
 */
#include "app/frmEnterNumber.h"
#include "core/db/EDB.h"
#include "core/lang/VarnekLan.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "core/ui/Visited.h"
#include "core/ui/formSize.h"
#include "core/ui/lists.h"
#include "data/fields/newFieldValues.h"
#include "data/machine/Devi.h"

#include <QApplication>
#include <QEventLoop>
#include <QFontMetrics>
#include <QTimer>

using namespace Qt::StringLiterals;
using namespace VarnekUtiCommon;

namespace {

// These four sizes belong together. The look-up list starts at 80 + 0.9 * 72 = 144.8, over the
// lower edge of the entry, and ends 54 further down at 198.8, just above the keys at 80 + 72 + 48
// = 200.
constexpr double entryTop = 80;
constexpr double entryHeight = 72;
constexpr double lookupRoom = 48; // between the entry and the keys
constexpr double lookupHeight = 0.75 * entryHeight;

// The longest text that a date or time can have; 0 for other types.
int typedLength(int type) {
    // A date such as 31.12.2030 has 10 characters; a blank with hours and minutes adds 6, and
    // seconds add 3 more.
    static const QHash<int, int> lengths{{DateValue, 10},
                                         {DateFromTodayValue, 10},
                                         {DateTimeValue, 16},
                                         {DateTimeFromNowValue, 16},
                                         {DateTimeWithSecondsValue, 19},
                                         {DateTimeWithSecondsFromNowValue, 19},
                                         {TimeValue, 5},
                                         {TimeFromNowValue, 5}};
    return lengths.value(type);
}

bool isNumber(int type) {
    return type == NumberValue || type == DigitsValue || type == PercentValue;
}

// 0: any. Fractions are written as long as they need; whole numbers must not grow beyond what is stored.
int lengthOf(const EntryQuestion &question) {
    // The length of a date or time follows from its type and overrides the maxLength of the
    // question.
    if (const int typed = typedLength(question.type))
        return typed;
    if (question.type != DigitsValue) // a counter's number is never cut
        return isNumber(question.type) || question.type == AutoNumberValue ? 0 : question.maxLength;
    // A proposal longer than the limit raises it: maxLength 4 with the proposal 123456 gives 6,
    // because cutting would turn it into another number. Without a maxLength the length stays
    // open.
    return question.maxLength > 0 ? std::max(question.maxLength, int(question.proposal.size())) : 0;
}

// Replacing needs both the wish of the caller and characters to replace in the options.
bool replacesERPChars(bool wanted) {
    return wanted && !program().options->ERPCharReplaceFrom.isEmpty();
}

} // namespace

frmEnterNumber::frmEnterNumber() : Window(u"frmEnterNumber"_s) {
    using namespace layout;
    const auto actionKey = [](TarskButton *&button, const char *name, int icon) {
        return layout::button(button, name, icon, stretch).height(stretch);
    };
    // The choice list shares its place with the entry and its keys, and the filter key shares one
    // with the keyboard key. Which of them is seen is decided anew for each use, so two layers
    // must not be shown together by accident.
    build(layers({
        column({
            row({label(lblDescription, "lblDescription").key({}).height(stretch),
                 column({headerIcons(), space()})})
                .spacing(16)
                .height(entryTop - gap),
            layers({
                       column({text(txtText, "txtText", entryHeight),
                               layers({numericPad(), letterKeys()}).height(stretch)})
                           .spacing(lookupRoom),
                       row({list(lstSelect, "lstSelect"),
                            column({actionKey(cmdGridUp, "cmdGridUp", IC_Up).key({}), space(2 * stretch),
                                    actionKey(cmdGridDown, "cmdGridDown", IC_Down).key({})})
                                .width(96)}),
                   })
                .height(stretch),
            space(0),
            row({
                    actionKey(cmdCancel, "cmdCancel", IC_Close),
                    layers({actionKey(cmdWinKeyb, "cmdWinKeyb", IC_None).key(u"Keyboard"_s),
                            actionKey(cmdFilter, "cmdFilter", IC_Search).key(u"lblFilter"_s)})
                        .width(stretch),
                    actionKey(cmdType, "cmdType", IC_None).key({}),
                    actionKey(cmdDelete, "cmdDelete", IC_Back).key({}),
                    actionKey(cmdEnter, "cmdEnter", IC_Check).key(u"cmdOk"_s),
                })
                .height(94),
        }),
        at(0, entryTop + 0.9 * entryHeight, 976, lookupHeight, list(lstLookUp, "lstLookUp").hidden()),
    }));
    lblDescription->setFontSize(15);
    lblDescription->setFontWeight(QFont::DemiBold);
    lstLookUp->setFontSize(15);
    cmdType->setFontSize(21);
    cmdEnter->setDefault(true);
    connectKeys();

    setKeyPreview(true);
    // Row heights follow the real height, so that a page holds whole rows: a list 484 high gets 12
    // rows of 40. The 4 is taken off before dividing.
    connect(this, &ui::Form::resized, this, [this] {
        lstSelect->setRowHeight((lstSelect->height() - 4) / rowsOfPage);
        lstLookUp->setRowHeight((lstLookUp->height() - 4) / 2);
    });
    connect(this, &ui::Form::activated, this, &ui::Form::hookWheel);
    connect(this, &ui::Form::deactivated, this, &ui::Form::unhookWheel);
    // One notch of the wheel is 120, and turning it forward is positive: 240 moves the top row
    // from 10 to 8. With the pointer over the list nothing is done here.
    connect(this, &ui::Form::mouseWheel, this, [this](int rotation) {
        if (lstSelect->visible() && !lstSelect->underMouse())
            lstSelect->setTopIndex(lstSelect->topIndex() - rotation / 120);
    });
    // Lets the loop in InputForm end when the window is unloaded without endUse; m_answer is then
    // still the default one, which counts as cancelled.
    connect(this, &ui::Form::unloading, this, &frmEnterNumber::useEnded);
}

// Every use begins with a clean state; only the keyboard of the last one counts for types without their own.
void frmEnterNumber::begin(const Use &use, ui::Form *caller, const QString &title) {
    // Comes first, because the choice of keyboard and the visibility of the controls below are
    // read from m_use.
    m_use = use;
    m_caller = caller;
    // The same window asks many times; without the unique connection each use would add another
    // call of giveUp.
    if (auto *window = qobject_cast<Window *>(caller))
        connect(window, &Window::opensAnew, this, &frmEnterNumber::giveUp, Qt::UniqueConnection);
    m_isFiltering = false;
    m_isShifted = use.picksKey;
    setCaption(title.isEmpty() ? modGUI_Uti::WindowCaption(VarnekLan::TranslateText(u"Keyboard"_s)) : title);
    lstLookUp->hide();
    chooseKeyboard();
    applyKeyboard();
    showList(choosesFromList());
    txtText->setVisible(!use.picksKey && !choosesFromList());
    cmdEnter->setVisible(!use.picksKey);
    cmdDelete->setVisible(!use.picksKey && !choosesFromList() && !onlyFetches());
}

void frmEnterNumber::showInsteadOfCaller() {
    modGUI_Uti::CenterOnForm(this);
    showModeless();
    if (!m_caller)
        return;
    // Noted before the caller is hidden, since hiding can move its focus; endUse gives it back.
    m_callersFocus = m_caller->focusWidget();
    m_caller->hide();
}

void frmEnterNumber::setEntry(const QString &text, int maxLength, bool multiLine,
                              const QString &passwordChar) {
    // The length is set before the text is written, so the new text is not held to the limit of
    // the last use.
    txtText->setEnabled(!onlyFetches());
    txtText->setMaxLength(maxLength);
    txtText->setMultiLine(multiLine);
    txtText->setScrollBars(multiLine ? ui::VerticalBar : ui::NoBars);
    // One value is read from afar; several lines need their room.
    txtText->setFontSize(lblDescription->fontSize() * (multiLine ? 0.8 : 1.4));
    txtText->setFontWeight(multiLine ? QFont::Normal : QFont::DemiBold);
    txtText->setAlignment(isNumber(m_use.type) ? ui::TextRight : ui::TextLeft);
    txtText->setPasswordChar(passwordChar);
    writeEntry(text);
    // Read back from the box instead of taken from the argument: enter compares with what the box
    // really holds, and a difference made by the box would look like typing.
    m_use.initialText = txtText->text();
}

void frmEnterNumber::ShowIt(ui::Widget *box, const BoxEntry &entry) {
    if (visible())
        return;
    // The settings of the box are read by name, so that other kinds of box than TextBox can be
    // passed as well.
    const auto read = [box](const QString &property) { return ui::getByName(*box, property); };
    begin({.type = entry.type,
           .operation = entry.operation,
           .checkUnchanged = entry.checkUnchanged,
           .replaceERPChars = replacesERPChars(entry.replaceERPChars),
           .maxNumber = entry.maxNumber,
           .minNumber = entry.minNumber,
           .variable = entry.variable,
           .target = box,
           .onAccepted = entry.accepted},
          box->form());
    lblDescription->setCaption(entry.fieldName.endsWith(u':') ? entry.fieldName : entry.fieldName + u':');
    txtText->setWordWrap(read(u"WordWrap"_s).toBool());
    setEntry(read(u"Text"_s).toString(), read(u"MaxLength"_s).toInt(), read(u"MultiLine"_s).toBool(),
             entry.passwordChar);
    showInsteadOfCaller();
    selectEntry();
    openCalendar();
}

void frmEnterNumber::ShowItForKey(ui::Widget *box) {
    if (visible())
        return;
    begin({.picksKey = true, .target = box}, box->form());
    lblDescription->setCaption({});
    // The entry is hidden in this use but may still hold the text of the last one.
    writeEntry({});
    showInsteadOfCaller();
}

// Of a window that has just come back the system may still not have told that it is active.
ui::Form *frmEnterNumber::askingForm() const {
    // Tries the active window first, then the last caller if it is visible, then the last in the
    // list of visible windows. With none of them the keypad opens without a caller and has nothing
    // to bring back.
    ui::Form *active = activeScreen();
    if (active && active != this)
        return active;
    if (m_lastCaller && m_lastCaller->visible())
        return m_lastCaller;
    QList<ui::Form *> others = ui::visibleScreens();
    others.removeAll(this);
    return others.isEmpty() ? nullptr : others.last();
}

EntryAnswer frmEnterNumber::InputForm(const EntryQuestion &question) {
    Q_ASSERT_X(!edb().inTransaction(), "frmEnterNumber", "The wait would keep a transaction open");
    // The default answer is a cancelled one, so a caller that comes during another use needs no
    // special case.
    if (visible())
        return {};
    // A single mandatory choice leaves nothing to decide and is answered without showing the
    // window.
    if (question.type == ChoiceValue && question.mandatory && question.values.size() == 1)
        return {.cancelled = false, .text = question.values.first(), .values = question.values};

    const bool isText =
        !isNumber(question.type) && question.type != AutoNumberValue && !typedLength(question.type);
    begin({.type = question.type,
           .mandatory = question.mandatory,
           .isId = question.isId,
           .replaceERPChars = isText && replacesERPChars(question.replaceERPChars),
           .maxNumber = question.maxNumber,
           .valueList = question.valueList,
           .variable = question.variable},
          askingForm(), question.title);
    lblDescription->setCaption(fittedPrompt(question));
    txtText->setWordWrap(true);
    // For a list the entry is emptied but still set up, since it takes the filter text.
    if (choosesFromList()) {
        setEntry({}, 0, false, {});
        fillChoices(question);
    } else {
        const int length = lengthOf(question);
        // The length 0 means no limit, but left(0) would return an empty text; hence the test.
        // With 5, ABCDEFG is proposed as ABCDE.
        setEntry(length > 0 ? question.proposal.left(length) : question.proposal, length, question.multiLine,
                 question.passwordChar);
    }
    showInsteadOfCaller();
    choosesFromList() ? lstSelect->setFocus() : selectEntry();
    // Queued so that it runs inside the loop below, when the window stands and the loop can
    // already hear useEnded.
    if (question.type == AutoNumberValue && question.mandatory && question.proposal.isEmpty())
        QMetaObject::invokeMethod(this, &frmEnterNumber::pressTypeKey, Qt::QueuedConnection); // may fail

    const ui::UsersTurn turn;
    QEventLoop use;
    connect(this, &frmEnterNumber::useEnded, &use, &QEventLoop::quit);
    // Without this the wait would outlast a request to quit the program.
    connect(qApp, &QCoreApplication::aboutToQuit, &use, &QEventLoop::quit);
    use.exec();
    // Takes the answer out, so that the next use starts from a cancelled one and cannot return
    // this value again.
    return std::exchange(m_answer, {});
}

void frmEnterNumber::giveUp(const ui::Form *window) {
    // Windows stay connected after their use has ended; those that are not the present caller must
    // not cancel the use of another.
    if (m_caller != window)
        return;
    m_caller = nullptr; // it opens by itself
    // Otherwise cancel would only close the filter and leave the keypad open.
    m_isFiltering = false;
    cancel();
}

// Tests again after each wait instead of acting directly, because another entry or message may
// have begun meanwhile. The queued connection lets endUse finish first, including its onAccepted,
// which may open the next entry. For a message box there is no signal here, so it is asked every
// half second.
void frmEnterNumber::whenFree(const std::function<void()> &act) {
    constexpr int pause = 500; // milliseconds
    const auto again = [this, act] { whenFree(act); };
    if (visible())
        connect(this, &frmEnterNumber::useEnded, this, again,
                Qt::ConnectionType(Qt::QueuedConnection | Qt::SingleShotConnection));
    else if (program().language.MessageBoxOpen)
        QTimer::singleShot(pause, this, again);
    else
        act();
}

void frmEnterNumber::plugIn() {
    // A typed value comes back as a list of one. No value at all means cancelled, which keeps it
    // apart from an accepted but empty selection.
    modFieldsGen::keypad = [](const modFieldsGen::FieldQuestion &question) -> std::optional<QStringList> {
        const EntryAnswer answer = the<frmEnterNumber>().InputForm(
            {.prompt = question.prompt,
             .title = question.title,
             .type = question.type,
             .mandatory = question.mandatory,
             .maxLength = question.maxLength,
             .proposal = question.proposal,
             .valueList = question.valueList,
             .values = question.choices,
             .chosen = question.chosen.isEmpty() ? QStringList(question.proposal) : question.chosen,
             .variable = question.variable});
        return answer.cancelled ? std::nullopt : std::optional(answer.values);
    };
}

// Ends with ":" where nothing else tells that an entry follows.
QString frmEnterNumber::fittedPrompt(const EntryQuestion &question) const {
    QString prompt = question.prompt;
    if (!question.promptBeginning.isEmpty()) {
        // The height is practically unlimited, so that the text wraps at the width of the label
        // and its full height can be compared with the label.
        const QRect room(0, 0, lblDescription->width(), 0xFFFF);
        const QFontMetrics metrics(lblDescription->font());
        const auto fits = [&](const QString &beginning) {
            const QString whole = beginning + u'\n' + prompt;
            return metrics.boundingRect(room, Qt::TextWordWrap, whole).height() <= lblDescription->height();
        };
        QString beginning = question.promptBeginning;
        if (!fits(beginning)) {
            // Takes one character at a time from the end until the beginning with its dots fits,
            // but leaves at least two. The prompt itself is not shortened.
            while (beginning.size() > 2 && !fits(beginning + u"..."_s))
                beginning.chop(1);
            beginning += u"..."_s;
        }
        prompt = beginning + u"\r\n"_s + prompt;
    }
    // Two characters are looked at, so that a mark before a closing bracket counts too: "(sure?)"
    // stays as it is, while "Quantity." becomes "Quantity:".
    const QString ending = prompt.trimmed().right(2);
    if (prompt.size() <= 1 || ending.contains(u'?') || ending.contains(u':'))
        return prompt;
    if (prompt.endsWith(u'.'))
        prompt.chop(1);
    return prompt + u':';
}

bool frmEnterNumber::choosesFromList() const {
    return m_use.type == ChoiceValue || m_use.type == MultipleChoiceValue;
}

// Must run before clearChoices, as it reads the list and its ticks. For a single choice without a
// selected row the values stay empty although the answer is not cancelled.
EntryAnswer frmEnterNumber::answer() {
    if (!m_use.accepted)
        return {};
    if (!choosesFromList())
        return {.cancelled = false, .text = txtText->text(), .values = {txtText->text()}};
    EntryAnswer chosen{.cancelled = false, .text = lstSelect->text()};
    if (choosesSeveral()) {
        keepTicks();
        // Goes through all choices and not through the rows, so ticked ones that a filter hides
        // are included.
        for (const Choice &choice : std::as_const(m_choices)) {
            if (choice.ticked)
                chosen.values.append(choice.text);
        }
    } else if (lstSelect->listIndex() >= 0) {
        chosen.values.append(chosen.text);
    }
    return chosen;
}

void frmEnterNumber::cancel() {
    // While a filter is typed, the first cancel only leaves the filter; the next one closes the
    // keypad.
    if (m_isFiltering)
        return endFilter();
    // Has to precede endUse: whoever hears useEnded may start a new use, and m_use would then hold
    // the number of that one.
    releaseNumber();
    endUse();
}

void frmEnterNumber::endUse() {
    if (auto *help = find<TarskButton>(u"graHelp"_s)) {
        help->setTag({});
        help->hide();
    }
    m_answer = answer();
    clearChoices();
    unhookWheel();
    // The caller is remembered for askingForm, which needs it when the next question follows at
    // once. After giveUp there is none, and no window is shown here.
    if (m_lastCaller = std::exchange(m_caller, nullptr); m_lastCaller) {
        m_lastCaller->showModeless();
        // Between two questions it shows up for a moment. The system may tell that it is active when it is
        // hidden again, and then the next control gets the focus: "Scrap" after "Good".
        if (m_callersFocus && m_callersFocus->isVisible())
            m_callersFocus->setFocus();
    }
    // Hidden before the signal, because a use that starts in answer to it would be dropped while
    // the keypad is visible.
    hide();
    visited().BackRemove(this);
    const Use ended = m_use; // whoever hears it may ask for the next value
    emit useEnded();
    // Works on the copy, since m_use may belong to the next use by now. The target is tested again
    // because the box may have been destroyed while others heard the signal.
    if (ended.accepted && ended.target && ended.onAccepted)
        ended.onAccepted();
}

void modGUI_Uti::ShowInputKeyboard(ui::Widget *box, const BoxEntry &entry, bool allowSystemKeyboard) {
    enum Offer { OwnKeypad = 1, SystemKeyboard = 2 };
    if (ui::getByName(*box, u"Locked"_s).toBool())
        return;
    // Other values of NoKeyb offer nothing. The system keyboard also needs the consent of the
    // caller.
    if (CurrentDevice().NoKeyb == OwnKeypad)
        the<frmEnterNumber>().ShowIt(box, entry);
    else if (CurrentDevice().NoKeyb == SystemKeyboard && allowSystemKeyboard)
        frmEnterNumber::openScreenKeyboard();
}

void modGUI_Uti::ConnectEntry(ui::TextBox *box, const QString &titleKey, const BoxEntry &entry) {
    // The lambda keeps its own copy of the entry, including its callback, for as long as the box
    // lives. The title is translated at each click, so it follows a change of language.
    QObject::connect(box, &ui::Widget::clicked, box, [box, titleKey, entry] {
        BoxEntry titled = entry;
        titled.fieldName = VarnekLan::TranslateText(titleKey);
        ShowInputKeyboard(box, titled);
    });
    QObject::connect(box, &ui::Widget::gotFocus, box, [box] { VarnekUti::SelectAllText(box); });
}
