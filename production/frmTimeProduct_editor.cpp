// What the panel shows: quick and order commands, or the entries of one record; and the view of the machine's
// paused productions, in which nothing is recorded.
#include "core/common/modCommon.h"
#include "core/lang/VarnekLan.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "core/ui/gridBars.h"
#include "data/machine/Macs.h"
#include "data/people/Pers.h"
#include "production/frmTimeProduct.h"

using namespace Qt::StringLiterals;

// Switches the panel between command buttons and record entries, and the list between ordinary and
// paused productions. SetEditorMode hands opposite flags to ShowCommandButtons and
// ShowRecordEditor. SetPauseState flips the view, lets applyPauseState change captions and locks,
// then empties and reads the list. The good button is driven by LngFlashColor: ReadFlashColour
// fetches it and starts or stops the timer, and flash swaps the colours and asks again from time
// to time.
void frmTimeProduct::SetEditorMode(Mode mode) {
    m_isEditing = mode == Toggle ? !m_isEditing : mode == Editor;
    cmdEditProd->setIcon(m_isEditing ? IC_Move_First : IC_Move_Last);
    ShowCommandButtons(!m_isEditing);
    ShowRecordEditor(m_isEditing);
    // Just for the toggle: CheckEntryFields opens the editor with a fixed mode and then puts the
    // focus on the box it refuses.
    if (mode == Toggle && m_isEditing)
        modGUI_Uti::SafeSetFocus(txtTime);
}

bool frmTimeProduct::changesProductHere() const {
    return m_machine.LimProdToSche == 0 && program().options->RequireProductChangeBeforeInsert;
}

void frmTimeProduct::ShowCommandButtons(bool show) {
    cmdProdChange->setVisible(show && changesProductHere());
    EnableProdChangeButton(true);
    cmdNextProduct->setVisible(show);
    cmdPaused->setVisible(show && program().options->AllowPause);
    // Decides by machine and role which quick buttons apply. The loop below keeps that decision
    // while the commands are shown and hides the three otherwise.
    if (show)
        SetQuickButtons();
    for (TarskButton *quick : {cmdIns1Prod, cmdIns1Scra, cmdIns1Rewo})
        quick->setVisible(show && quick->visible());
}

// Those that the machine does not count itself share the room.
void frmTimeProduct::SetQuickButtons() {
    const bool mayRecordScrap = CurrentPerson().HasRole(Pers::RecordsScrap);
    const auto isByHand = [this](int prodType) { return !m_machine.counts(prodType); };
    cmdIns1Prod->setVisible(isByHand(modMain::GoodProduct));
    cmdIns1Scra->setVisible(isByHand(modMain::Scrap) && mayRecordScrap);
    cmdIns1Rewo->setVisible(isByHand(modMain::Rework) && mayRecordScrap);

    std::vector<layout::Item> shown;
    for (TarskButton *quick : {cmdIns1Prod, cmdIns1Scra, cmdIns1Rewo}) {
        // Good pieces get twice the share of the others. With three buttons that is half the width
        // of 656, so 328 against 164 each, spacing aside; a button that is alone fills the row.
        const double share = quick == cmdIns1Prod ? 2 * layout::stretch : layout::stretch;
        if (quick->visible())
            shown.push_back(layout::placed(quick, share).height(layout::stretch));
    }
    constexpr QRectF place(0, 496, 656, 144);
    if (!shown.empty())
        arrange(layout::layers({layout::at(place.x(), place.y(), place.width(), place.height(),
                                           layout::row(std::move(shown)))}));
}

void frmTimeProduct::ShowRecordEditor(bool show) {
    for (ui::Widget *control : std::initializer_list<ui::Widget *>{
             lblOrder, txtPN, lblProductId, txtProductId, cmdProduct, lblTime, txtTime, lblQuantity, lblTarg,
             lblTarget, cmdInsert, cmdModify, cmdDelete, chkMultiselect})
        control->setVisible(show);
    for (ui::TextBox *quantity : txtQ)
        quantity->setVisible(show && isInUse(quantity->index()));
    lblQa->setVisible(show && !hasSeveralQuantities());
    // The target isn't updated while its label is hidden, so it is worked out when the label
    // appears.
    if (show)
        ShowTarget();
}

// --- Paused productions

void frmTimeProduct::SetPauseState(bool keepNormal) {
    // keepNormal can lead back to the ordinary view but never into the paused one.
    m_showsPaused = !m_showsPaused && !keepNormal;
    applyPauseState();
    emptyList(); // its rows mean something else
    reload();
}

void frmTimeProduct::applyPauseState() {
    const bool enabled = !m_showsPaused;
    // The paused view has captions of its own, stored under the same names with a 2 at the end.
    const QString suffix = enabled ? QString() : u"2"_s;
    cmdPaused->setCaption(VarnekLan::TranslateText(u"cmdPaused"_s + suffix));
    cmdProdChange->setCaption(VarnekLan::TranslateText(u"cmdProdChange"_s + suffix));
    // Unlike the quick buttons and the insert command, this button isn't locked in the paused
    // view, where it has its other caption.
    EnableProdChangeButton(true);

    const Pers &person = CurrentPerson();
    txtProductId->setEnabled(enabled);
    // Where the machine produces for orders, choosing another product is left to a supervisor.
    cmdProduct->setEnabled(enabled && (person.HasRole(Pers::Supervisor) || m_machine.LimProdToSche == 0));
    for (TarskButton *command : {cmdIns1Prod, cmdIns1Scra, cmdIns1Rewo, cmdInsert})
        command->setEnabled(enabled);
    cmdNextProduct->setEnabled(enabled && person.HasRole(Pers::SeesOrders));
}

void frmTimeProduct::EnableProdChangeButton(bool enabled) {
    const Pers &person = CurrentPerson();
    // The argument alone doesn't unlock the button: the current period and one of the two roles
    // are needed as well.
    cmdProdChange->setEnabled(enabled && BolCurrentPeriod && // it changes now
                              (person.HasRole(Pers::ChangesProduct) || person.HasRole(Pers::Supervisor)));
}

// --- The good button asks for a quantity that is due

void frmTimeProduct::ReadFlashColour() {
    // The question takes a copy of the machine's id and leaves the window alone; just the second
    // function, which gets the answer, touches the window.
    m_colours.ask(
        [machine = StrId_Process] {
            // A record that can't be read gives 0, the same as no quantity being due.
            Macs state;
            return state.GetRecord_Colours(machine) ? int(state.Pro_Col) : 0;
        },
        [this](int role) {
            const bool isDue = role != 0;
            // -1 stands for nothing due; flash tests for a value below 0.
            LngFlashColor = isDue ? modCommon::PresentColor(role) : -1;
            tmrFlash->setEnabled(isDue);
            // The flashing may have stopped in the other colour, so green is put back.
            if (!isDue)
                cmdIns1Prod->setBackColor(modCommon::PresentColor(modCommon::GREEN));
        });
}

void frmTimeProduct::flash() {
    constexpr int ticksOfReading = 4;
    if (!visible())
        return;
    // Four ticks just count. The fifth makes 5 > 4, sets the counter back to 0 and asks for the
    // colour.
    if (++BytFlashTicks > ticksOfReading) {
        BytFlashTicks = 0;
        ReadFlashColour();
    }
    const int usual = modCommon::PresentColor(modCommon::GREEN);
    // Nothing restarts the timer from here; that takes the next ReadFlashColour, which reload
    // calls.
    if (LngFlashColor < 0 || !cmdIns1Prod->visible()) {
        cmdIns1Prod->setBackColor(usual);
        tmrFlash->setEnabled(false);
    } else if (cmdIns1Prod->enabled()) {
        // A locked button doesn't get here and keeps its present colour, while the timer runs on.
        cmdIns1Prod->setBackColor(cmdIns1Prod->backColor() == usual ? LngFlashColor : usual);
    }
}
