/*
 * Asks how much of an order's counted quantity is good and has the difference recorded as scrap,
 * rework or more good production. RequireGoodFromOrderAndInsertBadProduction admits one question
 * per order at a time and runs settle, which compares the answer with the period's net quantity.
 * Before anything is recorded, takeUp claims the period in a transaction, so that a second
 * terminal's answer is turned away. The entry itself is made in the production window, and the
 * result depends on whether it was completed there. GetScrapReworkKinds finds out beforehand which
 * kinds of bad production are possible.
 */
#include "app/goodFromOrder.h"

#include "app/programLife.h"
#include "app/screens.h"
#include "comm/trace.h"
#include "core/common/modCommon.h"
#include "core/db/runInTransaction.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "core/system/wait.h"
#include "data/fields/newFieldValues.h"
#include "data/machine/Mach.h"
#include "data/machine/Mtp2.h"
#include "data/machine/Tius.h"
#include "data/machine/machineProducts.h"
#include "data/order/Prpr.h"
#include "data/order/Scst.h"
#include "data/order/productTypes.h"
#include "data/order/sche.h"
#include "data/people/Shif.h"
#include "data/record/timeUsageAt.h"
#include "data/recordChanges.h"
#include "platform/regional.h"

#include <QScopeGuard>

using namespace Qt::StringLiterals;

namespace modMain {
namespace {

using ReadyQuantity = Screens::ReadyQuantity;

// Quantities are compared with three decimals, halves to the even one.
double rounded(double quantity) {
    // 0.0625 becomes 62.5, then 62, and so 0.062. Sums such as 0.1 + 0.2 fall together with 0.3,
    // which is what lets settle compare quantities with ==.
    return std::nearbyint(quantity * 1000) / 1000;
}

// One question: how much of what was counted is good, and what becomes of the rest.
class GoodFromOrder {
public:
    // Without atShiftEnd the start of the period stays empty and the caller's periodEnd goes to
    // the production window unchanged.
    GoodFromOrder(const GoodQuestion &question, QString &periodEnd, bool &cancelled)
        : m_question(question), m_cancelled(cancelled), m_periodEnd(periodEnd) {
        if (question.atShiftEnd)
            findShift();
    }

    // True also when there is nothing to ask: no order at work, no target, or nothing counted by
    // the machine. False means that the operator left, the claim was refused or the entry was not
    // completed.
    bool settle() {
        Scst period;
        if (!period.OrderWasWorkingAt(m_question.order, m_question.machine, m_question.stamp)) {
            VarnekCom::SendTrace(procedure, u"There is not working order at "_s + m_question.stamp +
                                                u" on "_s + m_question.machine);
            return true;
        }
        Mach machine;
        machine.GetRecord(m_question.machine);
        m_isCountedByHand = !machine.countsAny();
        m_inPercent =
            VarnecPDB::LookupFieldValue(u"Prod"_s, u"Id="_s + m_question.product, u"InPct"_s).toInt() != 0;
        // 100 counted with 5 scrap and 3 rework leaves 92, which is also what the keypad proposes.
        m_net = rounded(period.Qt - period.Qt_Scrap - period.Qt_Rework);
        const auto number = [](double value) { return ChangeRecord::numberText(value); };
        trace(u"Stored quantities: %1,Qt=%2,Scrap=%3,Rework=%4"_s.arg(
            number(m_net), number(period.Qt), number(period.Qt_Scrap), number(period.Qt_Rework)));
        sche order;
        const bool hasTarget = order.GetRecordById(m_question.order) && rounded(order.Target) != 0;
        // A quantity counted by hand is asked for even at zero, since the operator may add to it.
        // A machine's count can only be lowered, so at zero or less there is no question.
        if (!hasTarget || (!m_isCountedByHand && m_net <= 0))
            return true;

        const std::optional<double> good = ask(machine.Id_Unit);
        if (!good) {
            m_cancelled = true;
            trace(u"Operation cancelled by the user"_s);
            return false;
        }
        trace(u"Quantity from the user: "_s + number(*good));
        // The claim follows the answer, so that no record stays locked while somebody is typing.
        if (!takeUp(period))
            return false;
        // With 92 stored, 92 needs no entry, 90 leaves 2 to record as scrap or rework, and 95 asks
        // for 3 more good ones.
        const bool isSettled = *good == m_net  ? true
                               : *good < m_net ? recordMissing(*good)
                                               : recordMore(*good);
        // takeUp has already cleared the mark. If it were not set again here, an entry that was
        // not completed would leave the period looking answered.
        if (!isSettled && m_question.atShiftEnd) // it is asked for again
            Scst::Update(period.Id, ChangeRecord::update(u"Scst"_s).set(u"NeedGoodQt"_s, 1));
        return isSettled;
    }

private:
    static inline const QString procedure = u"RequireGoodFromOrderAndInsertBadProduction"_s;

    void trace(const QString &detail) const {
        VarnekCom::SendTrace(procedure, u"Id_Proc: "_s + m_question.machine + u". "_s + detail);
    }

    // Other terminals ask the same: only the first answer counts. False: the person knows why.
    bool takeUp(const Scst &asked) const {
        // Kept outside the transaction, so that afterwards an answer from elsewhere can be told
        // from a database error.
        bool isAnswered = false;
        QString error;
        const bool isTaken = runInTransaction(
            [&] {
                sche order;
                Scst now;
                // The order is locked before the period is read again: of two terminals the later
                // one then sees what the earlier one has written.
                if (!order.LockRecordById(m_question.order) || !record::loadById(asked.Id, now))
                    return false;
                // The period is compared with its state before the question. Scrap or rework that
                // changed meanwhile means that somebody else has answered; at a shift end the
                // cleared mark says so too. The total is left out of the comparison.
                isAnswered = now.Qt_Scrap != asked.Qt_Scrap || now.Qt_Rework != asked.Qt_Rework ||
                             (m_question.atShiftEnd && now.NeedGoodQt == 0);
                return !isAnswered &&
                       (!m_question.atShiftEnd ||
                        Scst::Update(asked.Id, ChangeRecord::update(u"Scst"_s).set(u"NeedGoodQt"_s, 0),
                                     &error));
            },
            &error);
        if (isAnswered)
            VarnekLan::ShowMessage(u"GoodAnsweredElsewhere"_s, m_question.orderId);
        else if (!isTaken)
            record::tellRefused(VarnekLan::TranslateText(u"Schedule"_s), error);
        return isTaken;
    }

    // What is missing was made while the order worked, in that shift, and not later than now.
    QString lastSecondOfWork() const {
        // The order's next record, if there is one, limits the time: what is missing must lie
        // before it.
        const auto next = edb().query(u"SELECT MIN(Created) FROM z9scst WHERE Id2=? AND Created>?"_s,
                                      {m_question.order, m_question.stamp});
        // The second added to the present time is taken off again at the end, so now itself is
        // allowed, while the shift's end and the next record are not. With a shift end of 14:00:00
        // and a next record at 13:40:00 the result is 13:39:59, but never earlier than the
        // question's stamp.
        QString end = std::min(m_periodEnd, VarnekUtiCommon::StampAfter(VarnekUtiCommon::GetNowStamp(), 1));
        if (next && next->rowCount() > 0 && !next->text(0, 0).isEmpty())
            end = std::min(end, next->text(0, 0));
        return std::max(m_question.stamp, VarnekUtiCommon::StampAfter(end, -1));
    }

    // m_periodEnd is the caller's variable, so the caller gets the end of the shift even when
    // settle stops early.
    void findShift() {
        const Shif::Period period =
            Shif::PeriodAt(m_question.machine, VarnekUtiCommon::StampToDate(m_question.stamp));
        m_periodStart = period.from();
        m_periodEnd = period.to();
    }

    std::optional<double> ask(const QString &unit) const {
        const QString prompt =
            m_question.orderId.isEmpty()
                ? VarnekLan::TranslateText(u"RequireGoodFromOrder"_s)
                : VarnekLan::GetMessageText(u"RequireGoodFromOrderOther"_s, unit, m_question.orderId) + u':';
        // Quantities in percent are stored as fractions: 0.25 is proposed as 25.
        const double shownUnit = m_inPercent ? 100 : 1;
        // A program without a keypad is treated like an operator who leaves.
        const auto answer =
            modFieldsGen::keypad
                ? modFieldsGen::keypad(
                      {.prompt = prompt,
                       .type = m_inPercent ? VarnekUtiCommon::PercentValue : VarnekUtiCommon::NumberValue,
                       .proposal = modCommon::FormatNumberText(m_net * shownUnit)})
                : std::nullopt;
        if (!answer)
            return {};
        const QString typed = answer->value(0);
        const double good = modCommon::ParseNumberText(typed);
        // A plain 25 is divided to give 0.25. With a percent sign the parsed number is taken as it
        // is, without a second division.
        return rounded(typed.contains(u'%') ? good : good / shownUnit);
    }

    QString text(double quantity) const {
        return modCommon::FormatNumberText(rounded(quantity), m_inPercent);
    }

    // Scrap or rework; nothing when the operator leaves.
    std::optional<int> chooseKind(int kinds, double good, QString &explanation) const {
        const auto explain = [&](const QString &key) {
            return VarnekLan::GetMessageText(key, text(good), text(m_net));
        };
        // With one possible kind there is nothing to choose, and the explanation goes along to the
        // production window. With both, the keypad shows it and it stays empty here.
        if (kinds != (ReadyQuantity::Scrap | ReadyQuantity::Rework)) {
            explanation = explain(kinds == ReadyQuantity::Scrap ? u"GoodLowerThanOrderScrap"_s
                                                                : u"GoodLowerThanOrderRework"_s);
            return kinds;
        }
        const QStringList choices{VarnekLan::TranslateText(u"PRODTYPE_SCRAP"_s),
                                  VarnekLan::TranslateText(u"PRODTYPE_REWORK"_s)};
        const auto answer = modFieldsGen::keypad({.prompt = explain(u"GoodLowerThanOrder"_s),
                                                  .title = VarnekLan::TranslateText(u"GoodBadSelect"_s),
                                                  .type = VarnekUtiCommon::ChoiceValue,
                                                  .choices = choices});
        const qsizetype chosen = answer ? choices.indexOf(answer->value(0)) : -1;
        // The position plus one is the kind: scrap stands first and gives 1, rework gives 2. The
        // order of the choices must therefore stay as it is.
        return chosen < 0 ? std::nullopt : std::optional(int(chosen) + 1);
    }

    bool recordMissing(double good) {
        const int kinds = GetScrapReworkKinds(m_question.machine, m_question.product);
        // This counts as settled, because asking again could not help while no product can take up
        // the bad quantity.
        if (kinds == 0) {
            trace(u"Procedure continues but there is lack of scrap or rework references"_s);
            VarnekLan::ShowMessage(u"GoodCanNotConvertToBad"_s, m_question.machine, m_question.product);
            return true;
        }
        QString explanation;
        const std::optional<int> kind = chooseKind(kinds, good, explanation);
        if (!kind) {
            m_cancelled = true;
            return false;
        }
        // The difference is booked at the moment of the question, except at a shift end, where it
        // belongs to the last moment of work.
        QString stamp = m_question.stamp;
        if (m_question.atShiftEnd)
            stamp = lastSecondOfWork();
        return record({*kind, m_net - good, explanation, stamp});
    }

    bool recordMore(double good) {
        // The machine's own count is the upper limit. The refusal gives false, and at a shift end
        // settle then marks the period for another question.
        if (!m_isCountedByHand) {
            trace(u"Quantity from the user can not be greater of that in the order"_s);
            VarnekLan::ShowMessage(u"GoodGreaterThanOrder"_s, text(good), text(m_net));
            return false;
        }
        return record({ReadyQuantity::Good, good - m_net, {}, m_question.stamp});
    }

    // The operator confirms it in the window of production.
    bool record(ReadyQuantity quantity) const {
        quantity.product = m_question.product;
        quantity.orderId = m_question.orderId;
        // If the window does not open, nothing is waited for and the quantity counts as not
        // recorded.
        return screens().showProduction({.machine = m_question.machine,
                                         .from = m_periodStart,
                                         .to = m_periodEnd,
                                         .refresh = true,
                                         .returnTo = m_question.returnTo},
                                        quantity) &&
               waitForEntry();
    }

    // Scrap may need a reason and a lot: only who has left the terminal is not waited for.
    bool waitForEntry() const {
        const QString setting = VarnecPDB::PdbGetValue(u"Opti"_s, u"MonCheckStatusEv"_s);
        // The setting is divided by 1000 and doubled: 30000 allows 60 idle seconds, and no setting
        // allows 20.
        const double patience = 2 * (setting.isEmpty() ? 10 : std::nearbyint(setting.toDouble() / 1000));
        const auto isOpen = [] {
            return screens().readyQuantity() == Screens::EntryState::Open && !program().isQuitting;
        };
        // The limit is idle time, not total time: whoever keeps working in the window can take as
        // long as needed.
        while (isOpen() && double(idleSeconds()) < patience)
            VarnekUti::WaitSeconds(1, true);
        // A window that is still open has been abandoned. When the program quits, isOpen is false
        // and no message appears.
        if (isOpen())
            VarnekLan::ShowMessage(u"GoodNotRecorded"_s, m_question.orderId);
        return screens().readyQuantity() == Screens::EntryState::Entered;
    }

    const GoodQuestion &m_question;
    // This and the end of the period belong to the caller and are written through.
    bool &m_cancelled;
    QString &m_periodEnd;
    QString m_periodStart;
    double m_net = 0;
    bool m_isCountedByHand = false;
    bool m_inPercent = false; // the product's quantities
};

} // namespace

bool RequireGoodFromOrderAndInsertBadProduction(const GoodQuestion &question, QString &periodEnd,
                                                bool &cancelled) {
    // Shared by all calls, because the program goes on handling input while a question waits. It
    // is kept by order, so another order can still be asked about.
    static QStringList asked;
    if (asked.contains(question.order))
        return false;
    asked << question.order;
    // Takes the order off the list on every way out; otherwise it could not be asked about again
    // until the program restarts.
    const auto done = qScopeGuard([&] { asked.removeOne(question.order); });
    return GoodFromOrder(question, periodEnd, cancelled).settle();
}

int GetScrapReworkKinds(const QString &machine, const QString &product) {
    const QString now = VarnekUtiCommon::GetNowStamp();
    // An order often ends when the machine stands: what counts is the last production.
    const QString timeUsage = GetMachineTimeUsageAt(machine, now, Tius::Production);
    // Each kind is one bit: rework alone gives 2, both together give 3, and 0 means that nothing
    // bad can be recorded.
    int kinds = 0;
    for (const int kind : {Scrap, Rework}) {
        const QStringList related = Prpr::ProdBadRel(product, kind);
        const QList<MachineProduct> made =
            Mtp2::ProductsToChoose(machine, timeUsage, now, kind, program().person.Lang, false);
        // A kind counts when at least one bad product related to this one is also among those the
        // machine offers at that time.
        if (std::any_of(made.begin(), made.end(),
                        [&](const MachineProduct &other) { return Prpr::IsAmong(related, other.Id); }))
            kinds |= kind;
    }
    return kinds;
}

} // namespace modMain
