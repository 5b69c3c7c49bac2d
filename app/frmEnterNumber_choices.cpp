// The keypad's list of choices with its filter, and the earlier entries that it offers while somebody types.
#include "app/frmEnterNumber.h"
#include "data/fields/Comv.h"

using namespace Qt::StringLiterals;

namespace {
// remember() turns new entries away once the history is this long; older ones are not pushed out.
constexpr int longestHistory = 255;
} // namespace

// Has no effect while the keypad is visible, so the rows on screen stay in step with the choices
// behind them.
void frmEnterNumber::SelectionClear() {
    if (!visible())
        clearChoices();
}

void frmEnterNumber::SelectionAddValue(const QString &choice) {
    if (!visible())
        m_choices.append({choice});
}

// The three go together: m_shownChoices holds, for each row of lstSelect, the index of its choice
// in m_choices. After this, keepTicks() finds no rows and can't carry old ticks over to new
// choices.
void frmEnterNumber::clearChoices() {
    m_choices.clear();
    m_shownChoices.clear();
    lstSelect->clear();
}

// From the question, else from a stored list, else those that the caller has added.
void frmEnterNumber::fillChoices(const EntryQuestion &question) {
    const QStringList given = question.values.isEmpty() ? Comv::Load(question.valueList) : question.values;
    if (!given.isEmpty()) {
        clearChoices();
        for (const QString &choice : given)
            m_choices.append({choice});
    }
    lstSelect->setMultiSelect(choosesSeveral());
    showChoices();
    // Has to follow showChoices(), because it looks for the chosen texts in the rows of the list.
    selectChoices(question.chosen);
}

// Compares whole texts with regard to case; a chosen text that has no row is passed over. With a
// single choice the first match ends the search.
void frmEnterNumber::selectChoices(const QStringList &chosen) {
    for (int row = 0; row < lstSelect->listCount(); ++row) {
        if (!chosen.contains(lstSelect->list(row)))
            continue;
        if (lstSelect->listIndex() < 0)
            lstSelect->setListIndex(row);
        lstSelect->setSelected(row, true);
        if (!choosesSeveral())
            return;
    }
}

// Those that contain every word of the filter. Ticks stay, also on rows that are not shown.
void frmEnterNumber::showChoices(const QString &filter) {
    // Must come before m_shownChoices is cleared, since that list tells which choice each row
    // belongs to.
    keepTicks();
    m_shownChoices.clear();
    lstSelect->clear();
    const QStringList words = filter.split(u' ', Qt::SkipEmptyParts);
    QStringList shown;
    for (qsizetype i = 0; i < m_choices.size(); ++i) {
        if (!VarnekUtiCommon::ContainsAllWords(m_choices[i].text, false, words))
            continue;
        // If only the second and third choice match, this becomes {1, 2}, and row 0 stands for
        // choice 1.
        m_shownChoices.append(i);
        shown.append(m_choices[i].text);
    }
    lstSelect->addItems(shown);
    for (int row = 0; choosesSeveral() && row < lstSelect->listCount(); ++row)
        lstSelect->setSelected(row, m_choices[m_shownChoices[row]].ticked);
}

void frmEnterNumber::keepTicks() {
    for (int row = 0; choosesSeveral() && row < m_shownChoices.size(); ++row)
        m_choices[m_shownChoices[row]].ticked = lstSelect->isSelected(row);
}

void frmEnterNumber::showList(bool show) {
    for (ui::Widget *control : std::initializer_list<ui::Widget *>{lstSelect, cmdGridUp, cmdGridDown})
        control->setVisible(show);
    // The filter button stays during filtering because the same button also ends it.
    cmdFilter->setVisible(show || m_isFiltering);
}

void frmEnterNumber::turnPage(bool down) {
    lstSelect->setTopIndex(lstSelect->topIndex() + (down ? rowsOfPage : -rowsOfPage));
    lstSelect->setFocus();
}

void frmEnterNumber::startFilter() {
    // Set first, because showList() and applyKeyboard() both read it.
    m_isFiltering = true;
    showList(false);
    txtText->setMaxLength(0);
    txtText->show();
    m_keyboard = Letters;
    applyKeyboard();
    cmdEnter->hide();
    cmdDelete->show();
    selectEntry();
}

void frmEnterNumber::endFilter() {
    m_isFiltering = false;
    m_keyboard = NoKeys;
    applyKeyboard();
    showChoices(txtText->text());
    // Typing a filter goes through entryChanged() too, so earlier entries may still be on offer
    // here.
    lstLookUp->hide();
    txtText->hide();
    showList(true);
    cmdEnter->show();
    cmdDelete->hide();
    lstSelect->setFocus();
}

// --- Earlier entries

static bool isBefore(const QString &first, const QString &second) {
    // remember() inserts by this order and fillLookup() searches by it, so both must use the same
    // comparison. Ignoring case keeps equal beginnings together: "abc", "ABD", "abe".
    return first.compare(second, Qt::CaseInsensitive) < 0;
}

void frmEnterNumber::remember(const QString &text) {
    // This check heeds case, so "Oil" and "oil" are both kept, side by side.
    if (text.isEmpty() || m_history.size() >= longestHistory || m_history.contains(text))
        return;
    m_history.insert(std::upper_bound(m_history.begin(), m_history.end(), text, isBefore), text);
}

void frmEnterNumber::fillLookup() {
    const QString typed = txtText->text();
    const bool isSecret = !txtText->passwordChar().isEmpty();
    QStringList found;
    // The search lands on the first entry that isn't before the typed text, and the matches follow
    // it without a gap. With "10", "12", "125", "13" and "12" typed, it takes "12" and "125" and
    // stops at "13".
    for (auto entry = std::lower_bound(m_history.cbegin(), m_history.cend(), typed, isBefore);
         !typed.isEmpty() && !isSecret && entry != m_history.cend() &&
         entry->startsWith(typed, Qt::CaseInsensitive);
         ++entry)
        found.append(*entry);
    lstLookUp->clear();
    lstLookUp->addItems(found);
    // A single match that equals the typed text offers nothing new.
    const bool isUseful = !found.isEmpty() && found != QStringList(typed);
    lstLookUp->setVisible(isUseful && visible() && txtText->visible());
    if (isUseful)
        lstLookUp->bringToFront();
}

// True when the key was meant for the list.
bool frmEnterNumber::lookupKeyDown(int &code) {
    if (!lstLookUp->visible())
        return false;
    const int row = lstLookUp->listIndex();
    const int last = lstLookUp->listCount() - 1;
    // Enter without a chosen row falls through to false, so that keyDown() treats it as Enter for
    // the entry itself.
    if (code == ui::KeyEnter && row >= 0)
        takeFromLookup();
    else if (code == ui::KeyUp)
        lstLookUp->setListIndex(row < 0 ? last : std::max(0, row - 1));
    else if (code == ui::KeyDown)
        lstLookUp->setListIndex(std::min(last, row + 1));
    else
        return false;
    code = 0;
    return true;
}

void frmEnterNumber::takeFromLookup() {
    writeEntry(lstLookUp->text());
    // Hidden only after the entry is written: the change runs fillLookup(), which can show the
    // list again, as for "12" when "125" is known too.
    lstLookUp->hide();
    txtText->setFocus();
}
