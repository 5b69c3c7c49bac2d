// The entries of one record: product, order, time and quantities.
#include "app/frmEnterNumber.h"
#include "app/productEntries.h"
#include "app/recordLinks.h"
#include "core/common/Regional.h"
#include "core/db/requireAnswer.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/FieldFormat.h"
#include "core/ui/gridBars.h"
#include "core/ui/lists.h"
#include "core/ui/typedValues.h"
#include "data/order/sche.h"
#include "data/people/Pers.h"
#include "data/recordTexts.h"
#include "production/frmTimeProduct.h"

using namespace Qt::StringLiterals;
using namespace VarnekUtiCommon;

// Connects the entry boxes and keeps what follows from them in step. Leaving the product box
// validates it, which sets BytProdType and BolInPct; these in turn decide on the quantity boxes,
// the percent conversion and the target. Leaving the order box may fill in the product, and a
// changed time lets the window follow the machine again. Code that fills boxes sets BolFilling, so
// that the handlers can tell its texts from typed ones. CheckEntryFields tests the entries and
// returns true if it refuses them; CollectBoxQuantities turns the boxes into texts for storing.
void frmTimeProduct::connectEntries() {
    using modGUI_Uti::ConnectEntry;
    ConnectEntry(txtProductId, u"ProductCode"_s,
                 {.operation = ProductOfProduction, .type = TextValue, .replaceERPChars = true});
    ConnectEntry(txtPN, u"ProductionOrder"_s, {.type = TextValue});
    ConnectEntry(txtTime, u"lblTime"_s, {.type = TimeWithSecondsValue});
    m_entries.boxes = {txtProductId, txtPN, txtTime, txtQ(0), txtQ(1), txtQ(2)};
    txtPN->setMaxLength(longestOrderNumber);
    for (ui::TextBox *quantity : txtQ) {
        connect(quantity, &ui::Widget::clicked, this, [this, quantity] {
            // Accepting a number on the keyboard counts as giving the quantity, even if it equals
            // the one already shown.
            modGUI_Uti::ShowInputKeyboard(quantity, {.type = NumberValue,
                                                     .fieldName = quantityTitle(quantity->index()) + u':',
                                                     .accepted = [this] { m_isCounted = true; }});
        });
        // Can set the mark but not clear it; LoadRowIntoEntry clears it after it has filled the
        // boxes.
        connect(quantity, &ui::TextBox::changed, this, [this] { m_isCounted |= !BolFilling; });
        connect(quantity, &ui::Widget::gotFocus, this, [quantity] { VarnekUti::SelectAllText(quantity); });
    }

    connect(txtProductId, &ui::TextBox::changed, this, [this] { modMain::FilterTextChars(*txtProductId); });
    connect(txtProductId, &ui::Widget::lostFocus, this, &frmTimeProduct::txtProductId_LostFocus);
    connect(txtPN, &ui::Widget::lostFocus, this, &frmTimeProduct::leaveOrder);
    connect(txtTime, &ui::TextBox::changed, this, &frmTimeProduct::timeChanged);
    connect(cmdProduct, &TarskButton::clicked, this, [this] {
        const ui::WaitCursor wait(this);
        // The product is about to be chosen, so it is left out of the check. The chosen one then
        // takes the same path as a typed one whose box is left.
        if (!CheckEntryFields(true, !txtTime->enabled())) // several records have no time in common
            chooseProduct(modMain::NoProduct, txtProductId->text(), false, false, [this] {
                txtProductId_LostFocus();
                return true;
            });
    });
}

QString frmTimeProduct::quantityTitle(int box) const {
    return mshProducts->cellText(0, FirstRawColumn + box) + (BolInPct ? u" (%)"_s : QString());
}

// --- Product and order

void frmTimeProduct::entryTaken(int operation, const QString &) {
    // A product taken by other means than typing is validated as if its box had been left.
    if (operation == ProductOfProduction)
        txtProductId_LostFocus();
}

void frmTimeProduct::txtProductId_LostFocus() {
    // StrLastProductId holds a product that was found valid, so for the same text the type, the
    // percent mark and the boxes are still right.
    if (!StrLastProductId.isEmpty() && txtProductId->text() == StrLastProductId)
        return;
    quint8 inPercent = 0;
    const std::optional<int> type = modMain::ValidateProductInput(
        {txtProductId, cmdProduct},
        {.useMachineRelation = true, .timeUsage = TimeUsageForStandards(StrId_Process, GetRecordDateTime())},
        &inPercent);
    m_isProductValid = modMain::isProduct(type);
    BolInPct = inPercent != 0;
    if (!m_isProductValid) {
        // BytProdType also stays that of the last valid product, so m_isProductValid has to be
        // asked first.
        StrLastProductId.clear(); // looked at again the next time
        return;
    }
    // Compared before BytProdType is overwritten. Example: 5 was typed for scrap and the product
    // is then changed to a good one. With no row selected and no supervisor at work, the 5 goes
    // back to 0.
    const bool becomesGood = type == modMain::GoodProduct && BytProdType != modMain::GoodProduct;
    BytProdType = *type;
    StrLastProductId = txtProductId->text();
    // Scrap that was typed for something new is none of these pieces; a record keeps its own.
    if (becomesGood && !BolFilling && !m_deleted && selectedRecords().isEmpty() &&
        !CurrentPerson().HasRole(Pers::Supervisor))
        ClearQuantities();
    if (lblTarget->visible())
        ShowTarget();
    EnableQuantityBoxes();
}

// The order says what is made on machines that produce for orders: not what went wrong, nor for several
// records, which take over what they need when they are changed.
void frmTimeProduct::leaveOrder() {
    const QString orderId = txtPN->text().trimmed();
    txtPN->setText(orderId); // a blank would be an order of its own
    // An empty product isn't bad, so the order may still fill it in.
    const bool isBad = !txtProductId->text().isEmpty() && BytProdType != modMain::GoodProduct;
    if (isBad || !txtTime->enabled())
        return;
    // An order already looked up is passed over, so that leaving the box again doesn't overwrite a
    // product that was chosen since.
    if (BolFilling || m_machine.LimProdToSche == 0 || orderId.isEmpty() || orderId == StrLastOrder)
        return;
    // Noted before the lookup, so an order without a product isn't asked for again either until
    // the number changes.
    StrLastOrder = orderId;
    // The order is looked for on this machine first, and by its number alone if that finds
    // nothing.
    sche order; // on another machine the same number may stand for another product
    const QString product = order.GetRecordByProcessAndOrder(StrId_Process, orderId)
                                ? order.Id_Prod
                                : sche::GetResultByOrderId(orderId);
    if (product.isEmpty() || product == txtProductId->text())
        return;
    txtProductId->setText(product);
    txtProductId_LostFocus();
}

// --- Time

void frmTimeProduct::SetTimeBox(const QString &stamp) {
    // Changing the text may run timeChanged, which can set m_isTimeTyped, so the marks are reset
    // after it. Callers that want either of them set do so after this method.
    showMoment(txtTime, stamp);
    m_isTimeTyped = false;
    m_deleted.reset();
}

void frmTimeProduct::timeChanged() {
    FieldFormat::OnChange(*txtTime, TimeWithSecondsValue);
    if (BolFilling)
        return;
    m_isTimeTyped = !txtTime->text().isEmpty();
    // A time that is still being typed is no moment to follow. ShowTarget below runs all the same
    // and shows 0 for such a text.
    if (IsValidTimeText(txtTime->text(), true))
        followMachine();
    if (lblTarget->visible())
        ShowTarget();
}

// --- Quantities and target

void frmTimeProduct::EnableQuantityBoxes() {
    // For types beyond rework the boxes stay as they were.
    if (BytProdType > modMain::Rework)
        return;
    const Pers &person = CurrentPerson();
    // Where the machine counts this type itself, changing the quantity takes one of these two
    // roles.
    const bool enabled = !m_machine.counts(BytProdType) || person.HasRole(Pers::ExceedsTarget) ||
                         person.HasRole(Pers::Supervisor);
    for (ui::TextBox *quantity : txtQ)
        quantity->setEnabled(enabled);
}

void frmTimeProduct::EnableEntryBoxes(bool enabled) {
    txtTime->setEnabled(enabled);
    cmdInsert->setEnabled(enabled && !m_showsPaused); // several records have no quantity in common
    for (ui::TextBox *quantity : txtQ)
        quantity->setEnabled(enabled);
}

void frmTimeProduct::ClearQuantities() {
    // Without this the zeros would set m_isCounted as if they had been typed.
    const ScopedValue filling(BolFilling, true);
    m_fields.ShowFieldsPanel(false);
    for (ui::TextBox *quantity : txtQ) {
        if (isInUse(quantity->index()))
            quantity->setText(u"0"_s);
    }
    // In the current period the entries start at the present moment. Otherwise there is no obvious
    // time, so the box stays empty until one is typed, and the target is 0.
    if (BolCurrentPeriod) {
        SetTimeBox();
        if (lblTarget->visible())
            ShowTarget();
    } else {
        txtTime->setText({});
        m_isTimeTyped = false;
        m_deleted.reset();
        lblTarget->setCaption(u"0"_s);
    }
    // The zeros and the time count as shown, not as typed; leaveDeletedRecord relies on that
    // difference.
    for (ui::TextBox *quantity : txtQ)
        ShownTexts::remember(quantity);
    ShownTexts::remember(txtTime);
}

// force: boxes that the person may not change keep their values.
QStringList frmTimeProduct::CollectBoxQuantities(bool keepsDisabled) {
    QStringList quantities;
    for (ui::TextBox *quantity : txtQ) {
        // The first box stands for the others, as they are locked and unlocked together. The 0 is
        // written into the box itself, so it is also what the person sees.
        if (isInUse(quantity->index()) && !txtQ(0)->enabled() && !keepsDisabled)
            quantity->setText(u"0"_s);
        const QString text = quantity->text();
        // Gives one text for each box, also for those not in use. In percent, 50 becomes 0.5, the
        // reverse of what LoadRowIntoEntry does; an empty box gives 0.
        quantities << (text.isEmpty() ? u"0"_s
                       : BolInPct     ? FieldToText(Regional::CSafeDbl(text) / 100)
                                      : text);
    }
    return quantities;
}

// Kept, because the entries ask for it at each change.
double frmTimeProduct::targetAt(const QString &stamp, const QString &record) {
    // Holds what the target is asked with, so a change of machine, product, moment or record leads
    // to a new calculation. Just the last result is kept.
    const QString key = QStringList{StrId_Process, txtProductId->text(), stamp, record}.join(u'-');
    if (key != StrTargetKey) {
        DblTarget = TargetUntil(place(), txtProductId->text(), stamp, record);
        StrTargetKey = key;
    }
    return DblTarget;
}

void frmTimeProduct::ShowTarget() {
    // Row 0 is the heading and means that no record is current. Then the typed moment counts
    // instead of the record's own time.
    const int row = mshProducts->row();
    double target = 0;
    if (BytProdType == modMain::GoodProduct && row > 0)
        target = targetAt(listed(row).DateTime(), listed(row).Id);
    else if (BytProdType == modMain::GoodProduct && IsValidTimeText(txtTime->text(), true))
        target = targetAt(GetRecordDateTime());
    // The target is a fraction when the product is counted in percent: 0.5 is shown as 50 with a
    // percent sign.
    lblTarget->setCaption(
        Regional::SafeFormatNumber(BolInPct ? target * 100 : target, 2, {.groupDigits = row < 1}) +
        (BolInPct ? u"%"_s : QString()));
}

// --- The check before records are written

bool frmTimeProduct::CheckEntryFields(bool skipProduct, bool timeMayBeEmpty) {
    const auto refuse = [this](ui::TextBox *box) {
        if (cmdEditProd->enabled())
            SetEditorMode(Editor); // who pressed a quick button doesn't see the entries
        modGUI_Uti::SafeSetFocus(box);
    };
    // An invalid result may come from a database that didn't answer, so the product is tried once
    // more. If there is still no answer, the message speaks of the database and not of an unknown
    // product.
    if (!skipProduct && !m_isProductValid && !txtProductId->text().isEmpty()) {
        txtProductId_LostFocus();
        if (!m_isProductValid && !wasAnswered()) {
            VarnekLan::ShowMessage(u"DatabaseAway"_s);
            return true;
        }
    }
    if (!skipProduct && txtProductId->text().isEmpty()) {
        refuse(txtProductId);
        VarnekLan::ShowMessage(u"NOTEMPTYInsRes"_s);
        return true;
    }
    if (!skipProduct && !m_isProductValid) {
        refuse(txtProductId);
        VarnekLan::ShowMessage(u"ResultNotExist"_s, txtProductId->text());
        return true;
    }
    // The time may be missing when several records are changed at once, but one that is there is
    // checked below in either case.
    if (txtTime->text().isEmpty() && !timeMayBeEmpty) {
        refuse(txtTime);
        refuseMissing(txtTime);
        return true;
    }
    if (!txtTime->text().isEmpty() && !IsValidValue(txtTime->text(), TimeWithSecondsValue)) {
        refuse(txtTime);
        modMain::GetValueTypeText(TimeWithSecondsValue);
        return true;
    }
    if (RefusesOrderNumber(txtPN->text())) {
        refuse(txtPN);
        return true;
    }
    for (ui::TextBox *quantity : txtQ) {
        // Relies on the boxes in use being the first ones: the first unused box ends the check.
        if (!isInUse(quantity->index()))
            break;
        // An empty quantity passes, since CollectBoxQuantities takes it for 0.
        if (quantity->text().isEmpty() || IsValidValue(quantity->text(), NumberValue))
            continue;
        refuse(quantity);
        modMain::GetValueTypeText(NumberValue);
        return true;
    }
    return false;
}
