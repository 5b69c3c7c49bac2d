// Recording with one press: good pieces, scrap and rework, and what is asked for on the way.
#include "app/frmSelect.h"
#include "comm/VarnekCom.h"
#include "core/common/Descriptions.h"
#include "core/common/Regional.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/checkedRows.h"
#include "core/ui/grids.h"
#include "data/fields/fieldCalculations.h"
#include "data/order/Prod.h"
#include "data/order/Prpr.h"
#include "data/order/Scsc.h"
#include "data/order/orderOfPieces.h"
#include "data/people/Pers.h"
#include "data/record/activeProduction.h"
#include "data/record/presentStamp.h"
#include "production/CheckIn.h"
#include "production/frmTimeProduct.h"

#include <QScopeGuard>

using namespace Qt::StringLiterals;
using namespace VarnekUtiCommon;

// --- Before every record

bool frmTimeProduct::checkIn() {
    // The answers are applied only when the questions were not broken off.
    CheckIn checkIn;
    return checkIn.ask(StrId_Process) && checkIn.apply();
}

void frmTimeProduct::chooseProduct(int prodType, const QString &text, bool takeOnlyOne, bool onlyRelated,
                                   const std::function<bool()> &accept) {
    // The product must stand in the box, and its consequences be worked out, before accept runs,
    // since accept reads the entries. Its result goes back to the dialog.
    const auto take = [this, accept](const QString &product, int) {
        txtProductId->setText(product);
        txtProductId_LostFocus();
        return accept();
    };
    // Leaving also drops the quantity that stood ready: it would otherwise go to whatever is
    // recorded next.
    const auto leave = [this](int) {
        BolCancelled = true;
        m_ready.reset();
        return true;
    };
    the<frmSelect>().ChoicesBuildProd({.window = this, .accept = take, .leave = leave},
                                      {.machine = StrId_Process,
                                       .dateTime = GetNowStamp(),
                                       .timeUsage = TimeUsageForStandards(StrId_Process, GetRecordDateTime()),
                                       .text = text,
                                       .showAll = m_isProductValid, // else what was typed narrows the list
                                       .type = prodType,
                                       .allowConf = m_machine.AllowConf,
                                       .takeOnlyOne = takeOnlyOne,
                                       .onlyRelated = onlyRelated});
}

// --- One press

void frmTimeProduct::quickInsert(int prodType, bool automatic) {
    // Covers every early return below. Once the dialog is to open, it is dismissed: from then on
    // ManualInsert2 or leaving the dialog does this.
    auto forgetReady = qScopeGuard([this] { m_ready.reset(); }); // else the next pieces would take it
    if ((BolCurrentPeriod && !showPresent()) || RefusesHistory(moment()))
        return;
    BolEntered = false;
    BolCancelled = true; // unless it goes on
    readRules();
    const OptionState &options = *program().options;
    const bool isGood = prodType == modMain::GoodProduct;
    // A marked record lends its time to scrap and rework. Good pieces are recorded for their own
    // time, unless the option has the time asked for anyway.
    if (chosenRow() < 1 || (isGood && !options.RequestTimeForBadResults))
        unselectRows();
    // The checks below look at the product in the box, so it is set to the good one first.
    if (!clockIsTrusted() || !takeGoodProduct())
        return;
    // Where no order runs, no product helps.
    if (m_machine.LimProdToSche != 0 && txtProductId->text().isEmpty() && moment().isEmpty() &&
        !options.RequestTimeForBadResults && !sche().ProcessHasOrderInStatus(StrId_Process, Scst::Working) &&
        Prod::GetGrouper(StrId_Process, u"0"_s, modMain::PresentStamp(StrId_Process)).isEmpty())
        return tellNotWorking({});
    if (CheckEntryFields(false, true)) { // the time is asked for where it counts
        if (txtProductId->text().isEmpty() && !cmdEditProd->enabled())
            // The entries are not for everybody, a product is: what was pressed goes on with it.
            chooseProduct(modMain::GoodProduct, {}, false, false, [this, prodType, automatic] {
                // Queued, so that the dialog can close before the press starts again from the top,
                // now with a product in the box.
                const auto goOn = [this, prodType, automatic] { quickInsert(prodType, automatic); };
                return QMetaObject::invokeMethod(this, goOn, Qt::QueuedConnection);
            });
        return;
    }
    if (!checkIn())
        return;
    // The product was settled by an earlier change, so no dialog opens.
    if (isGood && options.RequireProductChangeBeforeInsert)
        return recordGood(automatic);

    // A quantity that stands ready belongs to the product, as far as it has scrap and rework of its own.
    const bool onlyRelated =
        m_ready && !isGood && !Prpr::ProdBadRel(txtProductId->text(), prodType).isEmpty();
    // Concerns scrap and rework only; for good pieces it stays false.
    const bool takeOnlyOne = !isGood && !IsBitSet(m_machine.AllowConf, 0);
    BolCancelled = false;
    forgetReady.dismiss();
    // Runs when a product has been taken. Good pieces are never automatic on this way, so their
    // quantity is asked for; scrap and rework keep what the caller wanted.
    chooseProduct(prodType, txtProductId->text(), takeOnlyOne, onlyRelated, [this, isGood, automatic] {
        const Inserted inserted = ManualInsert2(!isGood, automatic && !isGood);
        if (inserted.hasLaunched)
            QMetaObject::invokeMethod(this, &frmTimeProduct::openInspections, Qt::QueuedConnection);
        return inserted.isStored;
    });
}

// The product is known: only the quantity is asked for. The central station counts it.
void frmTimeProduct::recordGood(bool automatic) {
    const Inserted inserted = ManualInsert2(!m_machine.counts(modMain::GoodProduct), automatic);
    if (!inserted.isStored)
        return;
    // Sent after storing, with the stamp and the quantity that were really recorded. If sending
    // fails, the record stays and the person is told.
    const QStringList count{u"[IC]"_s, u"0"_s, StrId_Process, inserted.stamp,
                            ChangeRecord::numberText(inserted.quantity)};
    if (!VarnekCom::SendMessage(GetNowStamp(), u"CENTRAL"_s, count.join(u'|'), {}))
        VarnekLan::ShowMessage(u"79"_s, VarnekLan::TranslateText(u"NotSendMessage"_s));
    else if (inserted.hasLaunched)
        openInspections();
}

// --- Time, order and quantities

bool frmTimeProduct::askTime(bool automatic) {
    const int row = chosenRow();
    // Now, in a former shift its last second: its end belongs to the next one.
    const QString proposal =
        row > 0 ? listed(row).DateTime() : std::min(StampAfter(StrDateTimeLimit, -1), GetNowStamp());
    const bool asksAlways = program().options->RequestTimeForBadResults;
    if (!asksAlways && row > 0)
        return true; // the entry has the time of the record
    // Takes the proposal without a question. Only a past shift, or the option, leads to the
    // dialog, and the option does so even for automatic records.
    if (!asksAlways && (BolCurrentPeriod || automatic)) {
        SetTimeBox(proposal);
        return true;
    }
    const QString title = VarnekLan::TranslateText(u"Time"_s);
    constexpr int timeLength = 8;
    const EntryAnswer answer = the<frmEnterNumber>().InputForm({.prompt = title,
                                                                .title = title,
                                                                .type = TimeWithSecondsValue,
                                                                .maxLength = timeLength,
                                                                .proposal = StampToTimeText(proposal)});
    // After a cancel the box keeps its text, and the caller stops.
    if (!answer.cancelled)
        txtTime->setText(answer.text);
    return !answer.cancelled;
}

bool frmTimeProduct::askOrder(QString &orderId, const QString &stamp, bool asks) {
    // Set before the decision whether to ask, so that the caller has an order also when no
    // question appears. One that came with a ready quantity goes before the one at work.
    orderId = m_ready && !m_ready->orderId.isEmpty() ? m_ready->orderId : CurrentOrderAt(stamp);
    const bool isNeeded = (BytProdType != modMain::GoodProduct && m_machine.LimProdToSche != 0) ||
                          program().options->RequireOrderOnResults;
    if (!asks || !isNeeded)
        return true;
    // A cancel leaves the proposal in orderId; only the result tells that nobody agreed to it.
    const std::optional<QString> asked = AskOrder(place(), orderId);
    orderId = asked.value_or(orderId);
    return asked.has_value();
}

void frmTimeProduct::tellNotWorking(const QString &orderId) {
    // An order that couldn't be looked up is not one that wasn't running, so an unanswered query
    // is dealt with first.
    if (!VarnekUti::TellUnanswered({}))
        VarnekLan::ShowMessage(orderId.isEmpty() ? u"NoOrderWasRunning"_s : u"NeedCurrentOrderOnMach"_s,
                               VarnekLan::TranslateText(u"ViewSchedule"_s));
}

// Machines that produce for orders: it must have been at work, and the ERP system may want only its last
// operation.
bool frmTimeProduct::checkOrder(const QString &orderId, const QString &stamp, OrderInfo &info) {
    sche order;
    // This call also fills the order; its fields below are usable only because it succeeded.
    if (!order.OrderWasWorkingOnMach(StrId_Process, orderId, stamp)) {
        tellNotWorking(orderId);
        return false;
    }
    // For good pieces the order decides what was made, not the box. Scrap and rework keep the
    // product that was chosen for them.
    if (order.Id_Prod != txtProductId->text() && BytProdType == modMain::GoodProduct) {
        txtProductId->setText(order.Id_Prod);
        txtProductId_LostFocus();
    }
    if (isReportedToErp() && program().options->ERPNotifyOnlyLastOper != 0 && !Scsc::CanNotify(order.Id)) {
        VarnekLan::ShowMessage(u"NotifyOnlyLastOperation"_s);
        return false;
    }
    // Filled only when all checks have passed. The label ends in a comma because the title of the
    // quantity follows it in the question.
    info.id = order.Id;
    info.text = VarnekLan::TranslateText(u"lblPN"_s) + u' ' +
                (order.Comment.isEmpty() ? order.OrderId : order.Comment);
    info.label = VarnekLan::TranslateText(u"CurrentQuantity"_s) + u": "_s +
                 modCommon::FormatNumberText(order.Qt) + u", "_s;
    return true;
}

bool frmTimeProduct::askQuantities(bool automatic, const OrderInfo &order) {
    const QString &product = txtProductId->text();
    std::array<double, quantityBoxes> readyValues{};
    if (m_ready) { // as the machine counts the product that was chosen
        // The ready quantity is divided by the factor: 120 with a factor of 4 gives 30. A factor
        // of 0 counts as 1, which avoids a division by zero and leaves 120.
        const double factor = modFields::GetEquivalenceFactor(StrId_Process, product, {}, {}, true);
        readyValues = VariablesFor(m_ready->quantity / (factor == 0 ? 1 : factor), m_calculation);
    }
    QStringList subject{
        m_machine.Desc.isEmpty() ? StrId_Process : m_machine.Desc, order.text,
        product + u' ' +
            VarnecPDB::LookupFieldValue(u"Prod"_s, u"Id="_s + product, descColumn(program().person.Lang))};
    // Without this, a missing order would leave two commas in a row.
    subject.removeAll(QString());
    // Taken out, not copied: what failed before is proposed once, and ManualInsert2 puts it back
    // if storing fails again.
    const QHash<int, QString> notStored = m_notStored.take(BytProdType);
    for (ui::TextBox *box : txtQ) {
        const int index = box->index();
        if (!isInUse(index))
            continue;
        const QString title = mshProducts->cellText(0, FirstRawColumn + index);
        const double ready = readyValues[size_t(index)];
        // No question here, so the box gets the calculated value. In percent a share of 0.05 is
        // written as 5.
        if (automatic) {
            box->setText(FieldToText(BolInPct ? ready * 100 : ready));
            continue;
        }
        const QString use = BytProdType == modMain::GoodProduct
                                ? QString()
                                : u", "_s + VarnekLan::TranslateText(u"TakenOffGood"_s);
        EntryQuestion question{.title = title, .mandatory = true, .promptBeginning = subject.join(u", "_s)};
        if (BolInPct) {
            // The percentage question proposes what failed last time, or 0, and doesn't use the
            // ready value.
            question.type = PercentValue;
            question.prompt = order.label + title + u" (%)"_s + use + u':';
            question.proposal = notStored.value(index, u"0"_s);
        } else {
            QString label = m_ready ? m_ready->explanation : QString();
            if (label.isEmpty()) {
                // The unit is named only where it adds something: "Length" with the unit "m"
                // becomes "Length (m)", while a unit equal to the title is left out.
                const QString unit =
                    sche::ProdGetUnit(index, m_calculation.Units, listed(mshProducts->rows() - 1).PN);
                label = title + (unit.isEmpty() || unit == title ? QString() : u" ("_s + unit + u')') + use;
            }
            question.type = NumberValue;
            question.prompt = label + u':';
            // A ready quantity goes before one that failed earlier; without either, 1 is proposed.
            question.proposal = m_ready ? FieldToText(ready) : notStored.value(index, u"1"_s);
            // The ready value is the limit only where there is a single quantity. With several the
            // limit is 0, as it is when nothing stands ready.
            question.maxNumber = hasSeveralQuantities() ? 0 : ready;
        }
        const EntryAnswer answer = the<frmEnterNumber>().InputForm(question);
        // Boxes answered so far keep their new text; the caller records nothing.
        if (answer.cancelled)
            return false;
        box->setText(QString(answer.text).remove(u'%')); // the entry of percentages has none
    }
    return true;
}

frmTimeProduct::Inserted frmTimeProduct::ManualInsert2(bool asksForFields, bool automatic) {
    Inserted inserted;
    try {
        // When the database gives no answer, inserted stays as it was created, so the steps below
        // treat it as not stored.
        inserted = insertQuantity(asksForFields, automatic);
    } catch (const RunTimeError &failure) {
        tellNoAnswer(failure);
    }
    m_ready.reset(); // counts once
    // Kept by product type and box, so that scrap that failed isn't proposed for good pieces.
    // Automatic values were typed by nobody and aren't kept.
    if (inserted.hasFailed && !automatic) {
        for (ui::TextBox *box : txtQ)
            m_notStored[BytProdType][box->index()] = box->text();
    }
    // BolEntered stays true once something was stored, while BolCancelled tells about this attempt
    // alone.
    BolEntered |= inserted.isStored;
    BolCancelled = !inserted.isStored;
    if (!inserted.orderToFinish.isEmpty()) // behind a selection dialog that is still to close
        QMetaObject::invokeMethod(
            this, [this, order = inserted.orderToFinish] { finishOrder(order); }, Qt::QueuedConnection);
    return inserted;
}

// Asks for the time, then the order, then the quantities, since each question depends on the
// answer before. Any refusal returns an empty result before record is reached.
frmTimeProduct::Inserted frmTimeProduct::insertQuantity(bool asksForFields, bool automatic) {
    txtProductId_LostFocus();
    if (!askTime(automatic))
        return {};
    if (m_isTimeTyped && BytProdType == modMain::GoodProduct &&
        program().options->RequireProductChangeBeforeInsert && !takeGoodProduct()) // it was another one then
        return {};
    const QString ready = m_ready ? m_ready->stamp : QString();
    // "Now" needs all four: no ready quantity, the current shift, no typed time and no marked
    // record.
    const bool isNow = ready.isEmpty() && BolCurrentPeriod && !m_isTimeTyped && chosenRow() < 1;
    // A ready quantity keeps the stamp it came with, even when a time was typed or a record is
    // marked.
    const QString stamp = !ready.isEmpty() ? ready
                          : isNow          ? modMain::PresentStamp(StrId_Process)
                                           : GetRecordDateTime();
    ProductionRequest request{.isGrouper = isGrouper(stamp),
                              .ignoresLink = true,
                              .asksForFields = asksForFields,
                              .keepsOrder = m_ready && !m_ready->orderId.isEmpty()};
    OrderInfo order;
    // A grouper is recorded without an order: it skips the questions, the check and the link.
    if (!request.isGrouper) {
        if (!askOrder(request.orderId, stamp, !automatic))
            return {};
        if (m_machine.LimProdToSche != 0 && !checkOrder(request.orderId, stamp, order))
            return {};
        request.link = order.id;
        // Machines that aren't bound to orders skip checkOrder, so the text for the question is
        // made here.
        if (order.text.isEmpty() && !request.orderId.isEmpty())
            order.text = VarnekLan::TranslateText(u"lblPN"_s) + u' ' + request.orderId;
        // Nobody may have noticed that the one before has ended.
        if (request.orderId.isEmpty() &&
            !modMain::GetMachineActiveProduction(StrId_Process, stamp, modMain::NoProduct).PN.isEmpty())
            order.text = VarnekLan::TranslateText(u"NoOrder"_s);
    }
    if (!askQuantities(automatic, order))
        return {};
    // A shift keeps what is typed while it ends, and so does an order.
    if (!isNow || !isCurrentPeriod() || modMain::HasGoneOn(StrId_Process, stamp))
        request.stamp = stamp;
    const bool isReported = !m_ready.has_value(); // else it was, with what was counted for the order
    // Also in an entry that the person may not change: it has what was asked for, or was counted.
    return record(
        request, CollectBoxQuantities(true),
        [isReported](PreparedProduction &made) {
            // Can only take the report away: an entry that wasn't to be reported doesn't become so
            // here.
            made.entry.isReported &= isReported;
            return true;
        },
        automatic);
}

bool frmTimeProduct::isGrouper(const QString &stamp) const {
    // Looked up at the first call and then kept, so repeated calls don't ask the database again.
    if (!m_grouper)
        m_grouper = Prod::GetGrouper(StrId_Process, u"0"_s, stamp);
    // The test for an empty box is needed: where no grouper was found, two empty texts would be
    // equal.
    return !txtProductId->text().isEmpty() && txtProductId->text() == *m_grouper;
}
