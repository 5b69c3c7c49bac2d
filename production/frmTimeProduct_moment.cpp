// A record belongs to one moment: its product and its order are what the machine made then.
#include "core/db/requireAnswer.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ScopeGuard.h"
#include "data/order/Prpr.h"
#include "data/record/activeProduction.h"
#include "data/record/presentStamp.h"
#include "production/frmTimeProduct.h"

using namespace Qt::StringLiterals;
using namespace VarnekUtiCommon;

// A marked record has its own time until somebody types another one.
QString frmTimeProduct::GetRecordDateTime() const {
    const int row = singleRow();
    if (row > 0 && !m_isTimeTyped)
        return listed(row).DateTime();
    return txtTime->text().isEmpty() ? GetNowStamp() : stampOfTime(txtTime->text(), listed(row).DateTime());
}

// What the entries are for: the time that somebody has typed, else now, in a past shift its last second.
QString frmTimeProduct::moment() const {
    if (m_isTimeTyped && IsValidTimeText(txtTime->text(), true)) {
        const QString behind = momentBehind(txtTime->text());
        return behind.isEmpty() ? GetRecordDateTime() : behind;
    }
    return BolCurrentPeriod ? QString() : StampAfter(StrDateTimeLimit, -1);
}

QString frmTimeProduct::CurrentOrderAt(const QString &stamp) const {
    return orderOfPieces::find({StrId_Process, m_machine.LimProdToSche != 0, txtProductId->text(), stamp})
        .OrderId;
}

// Does it make something else than that record, or for another order? One that worked before the record was
// made is not new: somebody has chosen another one. Orders that were started together are made in turn.
static bool hasLeft(const ListedProduction &record, const MadeThen &now, const QString &stamp) {
    const auto isSame = [](const QString &one, const QString &other) {
        return one.compare(other, Qt::CaseInsensitive) == 0;
    };
    const QString machine = record.Machine();
    const QString &since = now.order.since;
    const QString product = record.prodType == modMain::GoodProduct
                                ? record.Id_Prod
                                : modMain::GetMachineActiveProduction(machine, record.DateTime()).Id_Prod;
    const bool isOrderNewer = since.isEmpty() || since >= record.DateTime();
    if (isSame(product, now.product) && (!isOrderNewer || isSame(record.PN, now.order.OrderId)))
        return false;
    return since.isEmpty() ||
           std::ranges::none_of(orderOfPieces::workingAt(machine, stamp), [&](const sche &order) {
               return isSame(order.OrderId, record.PN) && isSame(order.Id_Prod, product);
           });
}

std::function<frmTimeProduct::Making()> frmTimeProduct::makingThen() const {
    return [machine = m_machine, given = moment(), marked = listed(singleRow())] {
        const QString stamp = given.isEmpty() ? modMain::PresentStamp(machine.Id) : given;
        const MadeThen made = madeAt(machine, stamp);
        return Making{made, !marked.Id.isEmpty() && hasLeft(marked, made, stamp)};
    };
}

// What is for an order that had stopped by then was made before: else it would be the last one, and the
// machine go on with it.
QString frmTimeProduct::lastMomentOf(const QString &orderId, const QString &stamp) const {
    if (orderId.isEmpty())
        return {};
    QString stopped;
    for (const orderOfPieces::Work &work : orderOfPieces::workOn(orderId)) {
        if (work.Id_Mach.compare(StrId_Process, Qt::CaseInsensitive) == 0 && work.Created <= stamp)
            stopped = work.stopped;
    }
    const QString last = stopped.isEmpty() || stopped > stamp ? QString() : StampAfter(stopped, -1);
    return last >= StrDateTime ? last : QString();
}

// The large buttons ask for themselves, and keep in the entries what people answer.
void frmTimeProduct::followMachine() {
    m_followsLater = m_isAtWork;
    if (!m_isEditing || m_isAtWork)
        return;
    m_making.ask(makingThen(), [this](const Making &making) {
        if (m_isAtWork)
            m_followsLater = true;
        else if (m_isEditing)
            followOthers(making);
    });
}

// What somebody has typed already was counted while the former order worked.
void frmTimeProduct::followOthers(const Making &making) {
    const bool isCounted = !m_isTimeTyped && std::ranges::any_of(txtQ, ShownTexts::isTyped);
    const QString former = txtPN->text();
    showMaking(making);
    if (!isCounted || txtPN->text() == former)
        return;
    try {
        if (const QString last = lastMomentOf(former, GetNowStamp()); !last.isEmpty())
            txtTime->setText(StampToTimeText(last)); // and the entries show again what was made then
    } catch (const RunTimeError &) {                 // the entries show what "Insert" records
    }
}

std::optional<frmTimeProduct::Making> frmTimeProduct::followMachineNow() {
    m_making.cancel();
    try {
        const Making making = makingThen()();
        showMaking(making);
        return making;
    } catch (const RunTimeError &failure) {
        tellNoAnswer(failure);
        return {};
    }
}

// What somebody has typed stays, and so do the entries of chosen records. The one just made is marked by
// itself, so that "Modify" corrects it: it must not get what came after it.
void frmTimeProduct::showMaking(const Making &making) {
    const QList<ListedProduction> marked = selectedRecords();
    if (m_showsPaused || m_deleted || (!marked.isEmpty() && (m_hasChosen || !making.hasLeft)))
        return;
    if (!marked.isEmpty())
        m_entries.keepTyped([this] {
            unselectRows();
            ClearQuantities();
        });
    const ScopedValue filling(BolFilling, true);
    const bool isTyped = ShownTexts::isTyped(txtProductId);
    if (!isTyped)
        txtProductId->setText(making.product);
    ShownTexts::show(txtPN, making.order.OrderId);
    StrLastOrder = txtPN->text();
    txtProductId_LostFocus();
    if (!isTyped) // in capitals by now
        ShownTexts::remember(txtProductId);
}

// Quantities are of what the machine makes, or made at the selected record. The entries may show another one,
// and several products have the same scrap.
bool frmTimeProduct::takeGoodProduct() {
    const ListedProduction chosen = listed(chosenRow());
    QString good;
    if (m_ready && !m_ready->product.isEmpty()) { // whatever the machine makes
        good = m_ready->product;
    } else if (!chosen.Id.isEmpty() && chosen.prodType == modMain::GoodProduct) {
        good = chosen.Id_Prod;
    } else {
        QString stamp = chosen.Id.isEmpty() ? moment() : chosen.DateTime();
        if (stamp.isEmpty())
            stamp = modMain::PresentStamp(StrId_Process);
        good = modMain::GetMachineActiveProduction(StrId_Process, stamp).Id_Prod;
        if (good.isEmpty() && !wasAnswered()) {
            VarnekLan::ShowMessage(u"DatabaseAway"_s);
            return false;
        }
    }
    // What good products are made of is no such thing.
    if (good.isEmpty() && BytProdType != modMain::GoodProduct)
        good = Prpr::ProdFather(txtProductId->text());
    if (good.isEmpty() || good == txtProductId->text())
        return true;
    txtProductId->setText(good);
    txtProductId_LostFocus();
    return true;
}
