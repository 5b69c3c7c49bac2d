// Inserting, changing and deleting standards, of one machine or of all.
#include "config/frmConfMTP.h"
#include "config/mayStartLater.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/lang/VarnekLan.h"
#include "core/lang/confirmDeletion.h"
#include "core/ui/gridBars.h"
#include "data/belongings.h"
#include "data/fields/fieldChanges.h"
#include "data/machine/plannedCalendar.h"
#include "data/order/Prpr.h"
#include "data/recordChanges.h"
#include "data/recordsById.h"
#include "data/usersOf.h"

using namespace Qt::StringLiterals;

namespace {

// The result is false in each case, so that a check can show its message and leave in one
// statement.
bool refuse(ui::Widget *entry, const QString &message, const QString &argument = {}) {
    modGUI_Uti::SafeSetFocus(entry);
    VarnekLan::ShowMessage(message, argument);
    return false;
}

void tellUsage(const QString &machine) {
    VarnekLan::ShowMessage(u"DELREFERENCE"_s, VarnekLan::TranslateText(u"ETIUS"_s) + u' ' + machine,
                           VarnekLan::TranslateText(u"ChildProd"_s));
}

// Only what was changed: other machines have values of their own, and somebody else may have changed the
// rest.
template <typename Standard>
bool sendChanges(const QString &id, Standard former, Standard now, QString *reason) {
    // Both copies get the same id, so the key doesn't count as a change. This matters when the
    // standard of another machine is compared with one read here. If nothing else differs, nothing
    // is sent and the step counts as done.
    former.Id = now.Id = id;
    return record::isSame(former, now) ||
           record::sendUpdate<Standard>(id, record::changedAssignments(former, now), reason);
}

bool createAll(const QList<Mtp1> &settings, QString &reason) {
    return std::ranges::all_of(settings, [&](const Mtp1 &setting) { return setting.Create(&reason); });
}

} // namespace

// Runs the steps as one transaction; a step that returns false makes the whole change fail. Steps
// should put their explanation into reason; if they leave it empty, the message of the transaction
// is shown instead.
bool frmConfMTP::store(const std::function<bool(QString &reason)> &steps) {
    const ui::WaitCursor wait(this);
    QString reason;
    QString failure;
    const bool isStored = runInTransaction(
        [&] {
            // Cleared inside the transaction, so that a run of the steps never starts with the
            // reason of an earlier one.
            reason.clear();
            return steps(reason);
        },
        &failure);
    if (isStored)
        Tius::TUClearCache();
    else
        record::tellRefused(VarnekLan::TranslateText(u"MEPRelation"_s), reason.isEmpty() ? failure : reason);
    return isStored;
}

// The question comes before the transaction begins. Yes means all machines, No only this one, and
// any other answer leaves without storing.
bool frmConfMTP::change(const Steps &steps) {
    const int answer = VarnekLan::ShowMessage(u"AskApplyToAllProcesses"_s);
    if (answer != VarnekLan::Yes && answer != VarnekLan::No)
        return false;
    return store([&](QString &reason) {
        // This machine comes first and stays there, as removing duplicates keeps the first
        // occurrence. With M1 shown and M1, M2 and M3 in the list, the steps get M1, M2, M3. More
        // than one entry therefore means that others are changed too.
        QStringList machines{m_machine.Id};
        if (answer == VarnekLan::Yes) {
            for (const QString &item : machineItems())
                machines << item.section(u'-', 0, 0);
            requireAnswer();
            machines.removeDuplicates();
        }
        return usersOf::areThere(u"Mach"_s, {m_machine.Id}, reason) && steps(machines, reason);
    });
}

// --- Time usages

bool frmConfMTP::takeUsage(UsedTimeUsage &typed, const UsedTimeUsage *former) {
    // The checks stop at the first refusal. The key is set only at the end, so typed can be stored
    // only if this returns true.
    if (cmbTimeUsage->listIndex() < 0)
        return refuseMissing(cmbTimeUsage);
    if (!m_usageEntries.take(typed))
        return false;
    if (typed.Id_TUNext == typed.timeUsage) {
        // The entry may be on the page that is hidden now, so its page is shown before it gets the
        // focus.
        showPage(FirstPage);
        return refuse(cmbTUNext, u"NextStatusEqual"_s);
    }
    // Time and weekdays belong together: both are given or neither. A time with WDays 0 asks for a
    // day, and days without a time ask for the time.
    if (typed.ScheTime.isEmpty() != (typed.WDays == 0)) {
        showPage(SecondPage);
        return typed.ScheTime.isEmpty() ? refuseMissing(txtScheTime) : refuse(txtScheTime, u"SelectDay"_s);
    }
    // An unchanged time usage isn't looked for among the present ones, because it would find its
    // own row.
    const bool isOther = !former || former->timeUsage != typed.timeUsage;
    if (isOther && std::ranges::find(m_usages, typed.timeUsage, &UsedTimeUsage::timeUsage) != m_usages.end())
        return refuse(cmbTimeUsage, u"REPE"_s, VarnekLan::TranslateText(u"ETIUS"_s));
    typed.setKeyOn(m_machine.Id);
    return true;
}

bool frmConfMTP::removeUsage(const QString &machine, const QString &timeUsage, QString &reason) {
    switch (Mtp1::Delete(machine, timeUsage)) {
    case Mtp1::HasProducts:
        reason = VarnekLan::GetMessageText(u"DELREFERENCE"_s,
                                           VarnekLan::TranslateText(u"ETIUS"_s) + u' ' + machine,
                                           VarnekLan::TranslateText(u"ChildProd"_s));
        return false;
    // The reason stays empty here, so store() shows what the transaction reports.
    case Mtp1::NotSent:
        return false;
    default:
        return true;
    }
}

// Where operators can choose every time usage, the first one that is inserted would take the others away.
// Those that the machines keep beside it; nothing: the person has cancelled.
std::optional<QList<Mtp1>> frmConfMTP::othersToKeep(const QStringList &machines, const QString &timeUsage) {
    // There are three outcomes: no value stops the command, an empty list means that nothing has
    // to be kept or that the person declined, and a filled list holds records the caller must
    // create in its own transaction.
    const QStringList offeringAll = standards::offeringAll(machines);
    if (!wasAnswered()) {
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
        return {};
    }
    QList<Mtp1> others;
    for (const QString &machine : offeringAll) {
        for (const Tius &state : std::as_const(m_allTimeUsages)) {
            // Types from Title on are left out, and so is the time usage that the caller creates
            // itself. Two machines and five usable time usages, including the new one, give 2 x 4
            // = 8 records.
            if (state.TUType >= Tius::Title || state.Id == timeUsage)
                continue;
            Mtp1 &other = others.emplaceBack();
            other.SetKey(machine, state.Id);
            other.TakeOver(state);
        }
    }
    if (others.isEmpty())
        return others;
    const int answer = VarnekLan::ShowMessage(u"KeepOtherTimeUsages"_s, timeUsage);
    if (answer == VarnekLan::No)
        return QList<Mtp1>();
    return answer == VarnekLan::Yes ? std::optional(others) : std::nullopt;
}

void frmConfMTP::insertTimeUsage() {
    UsedTimeUsage typed;
    if (!takeUsage(typed, nullptr))
        return;
    // Asked for this machine only and before the transaction. Other machines that offer every time
    // usage are passed over below, so nothing is taken away from them.
    const std::optional<QList<Mtp1>> others = othersToKeep({m_machine.Id}, typed.timeUsage);
    if (!others)
        return;
    const bool isStored = change([&](const QStringList &machines, QString &reason) {
        const QStringList known = Mtp1::GetMachByTU(typed.timeUsage);
        requireAnswer();
        const QStringList offeringAll = standards::offeringAll(machines);
        requireAnswer();
        const auto insert = [&](const QString &machine) {
            // A machine that offers all time usages has this one without a record, so both lists
            // count. Other machines that have it keep their settings; this machine always goes on
            // to Create().
            const bool hasIt = offeringAll.contains(machine) || known.contains(machine, Qt::CaseInsensitive);
            if (machine != m_machine.Id && hasIt)
                return true;
            typed.setKeyOn(machine);
            return typed.Create(&reason);
        };
        // The calendar is renewed last, when both the new time usage and the kept ones are stored.
        return std::ranges::all_of(machines, insert) && createAll(*others, reason) &&
               plannedCalendar::renew(&reason, machines);
    });
    if (isStored)
        showTimeUsages(typed.timeUsage);
}

void frmConfMTP::modifyTimeUsage() {
    if (!chosenUsage())
        return;
    // Copies, not pointers: the rows must stay as they were read while questions are asked and the
    // change is stored.
    const UsedTimeUsage former = *chosenUsage();
    const UsedTimeUsage formerElsewhere = m_usageElsewhere;
    UsedTimeUsage typed = former;
    if (!takeUsage(typed, &former))
        return;
    const bool isOther = typed.timeUsage != former.timeUsage;
    // Products are tied to the time usage by their key, so it can't be exchanged while this
    // machine has some. For the other machines removeUsage() tests the same within the
    // transaction.
    if (isOther && Mtp2::CheckIfProdForTU(m_machine.Id, former.timeUsage))
        return tellUsage(m_machine.Id);
    bool isForAll = false;
    const bool isStored = change([&](const QStringList &machines, QString &reason) {
        isForAll = machines.size() > 1;
        const QStringList before = Mtp1::GetMachByTU(former.timeUsage);
        const QStringList after = Mtp1::GetMachByTU(typed.timeUsage);
        requireAnswer();
        QStringList ids;
        // The present records are needed only when the time usage is exchanged, as new records
        // must then carry over the values of each machine. Otherwise sendChanges() leaves
        // unchanged values alone anyway.
        for (const QString &machine : isOther ? before : QStringList())
            ids << machine + u'-' + former.timeUsage;
        const QHash<QString, Mtp1> present = record::loadByIds<Mtp1>(ids);
        requireAnswer();
        const auto modify = [&](const QString &machine) {
            const bool isOwn = machine == m_machine.Id;
            // What counts as changed depends on the machine: here it is measured against the row
            // as it was read, elsewhere against the state the other machines know.
            const UsedTimeUsage &read = isOwn ? former : formerElsewhere;
            UsedTimeUsage now = typed;
            now.setKeyOn(machine);
            // The loaded records are found by their ids in capitals.
            const auto there = present.constFind((machine + u'-' + former.timeUsage).toUpper());
            // If 10 was read, 15 typed and 12 is stored there now, the new record gets 15; if the
            // 10 was left alone, it keeps the 12.
            if (there != present.constEnd())
                record::keepChangesOfOthers(now, read, *there);
            // Other machines without the former time usage are left out. If it has vanished on
            // this machine, it is created again with the typed values.
            if (!before.contains(machine, Qt::CaseInsensitive))
                return !isOwn || now.Create(&reason);
            // Another machine may already have the new time usage. Its record then stays, and only
            // the former one is removed.
            const bool isTaken = !isOwn && after.contains(machine, Qt::CaseInsensitive);
            const QString key = machine + u'-' + former.timeUsage;
            if (isOther)
                return (isTaken ||
                        belongings::move(belongings::Of::MachineTimeUsage, key, now.Id, &reason)) &&
                       removeUsage(machine, former.timeUsage, reason) && (isTaken || now.Create(&reason));
            return sendChanges<Mtp1>(now.Id, read, now, &reason);
        };
        return std::ranges::all_of(machines, modify) && plannedCalendar::renew(&reason, machines);
    });
    if (!isStored)
        return;
    // Once all machines have the change, the state kept for the others no longer applies.
    if (isForAll)
        m_usageElsewhere = {};
    showTimeUsages(typed.timeUsage);
}

void frmConfMTP::deleteTimeUsage() {
    if (!chosenUsage())
        return;
    // Kept as a copy, because the name is still needed after the questions.
    const QString timeUsage = chosenUsage()->timeUsage;
    if (Mtp2::CheckIfProdForTU(m_machine.Id, timeUsage))
        return tellUsage(m_machine.Id);
    if (!VarnekLan::ConfirmsDeletion({timeUsage + u'-' + chosenUsage()->description}))
        return;
    const bool isStored = change([&](const QStringList &machines, QString &reason) {
        const QStringList known = Mtp1::GetMachByTU(timeUsage);
        requireAnswer();
        // A machine without the time usage counts as done. One that still has products for it
        // makes the deletion fail for all.
        const auto remove = [&](const QString &machine) {
            return !known.contains(machine, Qt::CaseInsensitive) || removeUsage(machine, timeUsage, reason);
        };
        return std::ranges::all_of(machines, remove) && plannedCalendar::renew(&reason, machines);
    });
    if (isStored)
        showTimeUsages();
}

// The machines that have the chosen time usage, in one step.
void frmConfMTP::assignMachines() {
    // The entry reads "id-description", so the id ends at the first hyphen.
    const QString timeUsage = cmbTimeUsage->text().section(u'-', 0, 0);
    const auto state = std::ranges::find(m_allTimeUsages, timeUsage, &Tius::Id);
    if (state == m_allTimeUsages.end())
        return;
    const QStringList names = machineItems();
    // The second query runs only after an answer to the first, so one check covers both.
    const QStringList before = wasAnswered() ? Mtp1::GetMachByTU(timeUsage) : QStringList();
    if (!wasAnswered()) {
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
        return;
    }
    QStringList chosen = names;
    // Only machines from the offered list can be preselected. Others that have the time usage
    // aren't shown, and so are never removed below.
    chosen.removeIf(
        [&](const QString &name) { return !before.contains(name.section(u'-', 0, 0), Qt::CaseInsensitive); });
    const EntryAnswer answer = the<frmEnterNumber>().InputForm(
        {.prompt = VarnekLan::GetMessageText(u"AssignPorcessToTU"_s, cmbTimeUsage->text()),
         .title = VarnekLan::TranslateText(u"Process"_s),
         .type = VarnekUtiCommon::MultipleChoiceValue,
         .values = names,
         .chosen = chosen});
    if (answer.cancelled)
        return;
    QStringList added, removed;
    for (const QString &name : names) {
        // Only differences are collected. With M1 and M2 chosen before and M2 and M3 afterwards,
        // M3 is added, M1 removed and M2 not touched.
        const bool is = answer.values.contains(name);
        if (is != chosen.contains(name))
            (is ? added : removed) << name.section(u'-', 0, 0);
    }
    if (added.isEmpty() && removed.isEmpty())
        return;
    const std::optional<QList<Mtp1>> others = othersToKeep(added, timeUsage);
    if (!others)
        return;
    QList<Mtp1> settings = *others;
    // New machines get the settings of the time usage itself, not what is typed in the entries.
    for (const QString &machine : std::as_const(added)) {
        Mtp1 &setting = settings.emplaceBack();
        setting.SetKey(machine, timeUsage);
        setting.TakeOver(*state);
    }
    // Additions and removals share one transaction: if one machine can't give up the time usage
    // because of its products, the others don't get it either. The calendar is renewed just for
    // the machines that changed.
    const bool isStored = store([&](QString &reason) {
        return createAll(settings, reason) &&
               std::ranges::all_of(
                   removed,
                   [&](const QString &machine) { return removeUsage(machine, timeUsage, reason); }) &&
               plannedCalendar::renew(&reason, added + removed);
    });
    if (isStored)
        showTimeUsages(timeUsage);
}

// --- Products

bool frmConfMTP::takeStandard(ProductStandard &typed, const ProductStandard *former) {
    // Looks the product up now, so that the type used below belongs to the text in the entry.
    txtProductId_LostFocus();
    // No type at all means that the database gave no answer; a product that doesn't exist has the
    // type NoProduct and is reported differently.
    if (!m_productType)
        return refuse(txtProductId, u"DatabaseAway"_s);
    if (*m_productType == modMain::NoProduct)
        return refuseMissing(txtProductId);
    if (!m_standardEntries.take(typed))
        return false;
    typed.type = *m_productType;
    // Equal times pass: CycleOT 10 with CycleT 10 is accepted, CycleOT 12 with CycleT 10 is
    // refused.
    if (typed.CycleT < typed.CycleOT)
        return refuse(txtCycleOT, u"CycleOTToBig"_s);
    // Callers must have made sure that a time usage is chosen. The id consists of machine, time
    // usage, product and start, so the same product may be entered again with another start.
    typed.setKeyOn(m_machine.Id, chosenUsage()->timeUsage);
    const bool isOther = !former || former->Id != typed.Id;
    if (isOther && edb().ExistsRecordById(u"MTP2"_s, typed.Id))
        return refuse(txtProductId, u"REPE"_s, VarnekLan::TranslateText(u"EProduct"_s));
    return true;
}

// Scrap and rework can be made wherever the product is. Only machines with the time usage get it. Those that
// have a standard for it keep that; of a new version they get what differs from the one before.
void frmConfMTP::insertProduct() {
    ProductStandard typed;
    if (!chosenUsage() || !takeStandard(typed, nullptr))
        return;
    const QString timeUsage = chosenUsage()->timeUsage;
    QStringList products{typed.product};
    if (typed.type == modMain::GoodProduct) {
        const QStringList bad = Prpr::ProdBadRel(typed.product, modMain::Scrap) +
                                Prpr::ProdBadRel(typed.product, modMain::Rework);
        if (!bad.isEmpty() && VarnekLan::ShowMessage(u"MTP2Propagate"_s) == VarnekLan::Yes)
            products += bad;
    }
    // The id of what was typed here; it is needed to tell this standard from those made for other
    // machines and products.
    const QString id = typed.Id;
    const bool isStored = change([&](const QStringList &machines, QString &reason) {
        const QStringList users = standards::machinesWith(timeUsage, machines);
        requireAnswer();
        QList<ProductStandard> added;
        QStringList ids;
        QHash<QString, QString> versionsBefore; // by the new one
        for (const QString &product : std::as_const(products)) {
            // One standard for each machine, found by machine id. A machine without an entry has
            // none and gets the typed values in full.
            const QHash<QString, Mtp2> present = standards::ofMachines(timeUsage, product, typed.Start());
            requireAnswer();
            const Mtp2 former = present.value(m_machine.Id);
            // Compared with this machine's own standard. If it has none, or one that starts later,
            // there is nothing to measure a change against, and machines with a standard are
            // passed over.
            const bool isNewVersion = !former.Id.isEmpty() && former.Start() <= typed.Start();
            for (const QString &machine : users) {
                ProductStandard next = typed;
                next.product = product;
                next.setKeyOn(machine, timeUsage);
                const auto there = present.constFind(machine);
                if (machine != m_machine.Id && there != present.constEnd()) {
                    if (!isNewVersion)
                        continue;
                    // If CycleT goes from 10 to 8 here and another machine has 12, its new version
                    // gets 8 too; values that weren't changed here stay as they are there.
                    record::keepChangesOfOthers(static_cast<Mtp2 &>(next), former, *there);
                }
                // Only a strictly earlier standard is a version before; its fields are passed on
                // by keepFields().
                if (there != present.constEnd() && there->Start() < next.Start())
                    versionsBefore.insert(next.Id, there->Id);
                added << next;
                ids << next.Id;
            }
        }
        const QStringList known = standards::existing(u"MTP2"_s, ids);
        requireAnswer();
        // Standards that already exist are dropped without a message, except the typed one: it
        // must not be skipped unnoticed, so it goes on to Create().
        added.removeIf([&](const ProductStandard &next) {
            return next.Id != id && known.contains(next.Id, Qt::CaseInsensitive);
        });
        // The records come first, then the fields of the version before, then those of the copy.
        // pasteFields() reads the fields again and so doesn't double what was just kept. A copy of
        // a machine holds no fields or relations and adds nothing here.
        return std::ranges::all_of(added, [&](const auto &next) { return next.Create(&reason); }) &&
               keepFields(added, versionsBefore) && (!m_copy || pasteFields(added, reason));
    });
    if (isStored)
        showProducts({}, id);
}

// Another product or start is another record; the fields go along.
void frmConfMTP::modifyProduct() {
    if (!chosenUsage() || !chosenStandard())
        return;
    const QString timeUsage = chosenUsage()->timeUsage;
    const ProductStandard former = *chosenStandard();
    const ProductStandard formerElsewhere = m_standardElsewhere;
    // Gives the state against which changes are measured: the row as read for this standard, the
    // state known elsewhere for all others.
    const auto asRead = [&](const Mtp2 &standard) -> const ProductStandard & {
        return standard.Id == former.Id ? former : formerElsewhere;
    };
    ProductStandard typed = former;
    if (!takeStandard(typed, &former) || !mayStartLater(former.start, typed.start))
        return;
    const bool isOther = typed.Id != former.Id;
    // With its own values where nothing was changed.
    const auto replace = [&](const Mtp2 &before, QString &reason) {
        ProductStandard after = typed;
        after.setKeyOn(before.Machine(), timeUsage);
        record::keepChangesOfOthers(after, asRead(before), before);
        return after.Create(&reason) &&
               VarnekCom::SendChange(
                   u"Upd ProF "_s + after.Id,
                   ChangeRecord::update(u"ProF"_s).setKey(u"Id2"_s, after.Id).where(u"Id2"_s, before.Id),
                   &reason) &&
               belongings::move(belongings::Of::Standard, before.Id, after.Id, &reason) &&
               record::sendRemoval<Mtp2>(before.Id, &reason);
    };
    bool isForAll = false;
    const bool isStored = change([&](const QStringList &machines, QString &reason) {
        isForAll = machines.size() > 1;
        QStringList same; // the same start, or what holds now
        QStringList taken;
        if (isOther) {
            // Two lists for an exchange: the standards to be replaced, and those that already have
            // the new product and start. Without an exchange, other machines are looked up only if
            // they shall be changed too.
            same = standards::withSameStart(former, machines);
            taken = standards::withSameStart(typed, machines);
        } else if (machines.size() > 1) {
            same = standards::counterparts(former);
        }
        requireAnswer();
        // The standard of this machine is added in any case, so that the next check can tell
        // whether it still exists. An id that is listed twice still gives one entry in the hash.
        const QHash<QString, Mtp2> present = record::loadByIds<Mtp2>(same << former.Id);
        requireAnswer();
        // The typed standard is then created anew for this machine only, and the other machines
        // stay as they are.
        if (!present.contains(former.Id.toUpper())) // somebody else has deleted it
            return typed.Create(&reason);
        return std::ranges::all_of(present, [&](const Mtp2 &standard) {
            const QString machine = standard.Machine();
            const bool isOwn = machine == m_machine.Id;
            // The machine id is cut off and another put in front: from M1-RUN-P7-S2, M2 gets
            // M2-RUN-P7-S2. If that exists already, M2 keeps both its former standard and the
            // existing one.
            const bool isTaken =
                taken.contains(machine + typed.Id.mid(m_machine.Id.size()), Qt::CaseInsensitive);
            // The lookup may also bring machines that aren't to be changed; they are passed over
            // here.
            if (!machines.contains(machine) || (isOther && isTaken && !isOwn))
                return true;
            return isOther ? replace(standard, reason)
                           : sendChanges<Mtp2>(standard.Id, asRead(standard), typed, &reason);
        });
    });
    if (!isStored)
        return;
    if (isForAll)
        m_standardElsewhere = {};
    showProducts({}, typed.Id);
}

// What holds on other machines since another moment may be all that they have: it stays.
void frmConfMTP::deleteProduct() {
    if (!chosenUsage() || !chosenStandard())
        return;
    const ProductStandard gone = *chosenStandard();
    if (!VarnekLan::ConfirmsDeletion({gone.product + u'-' + gone.description}))
        return;
    const bool isStored = change([&](const QStringList &machines, QString &) {
        // Only standards with the same product and start are found. If none is left, there is
        // nothing to do and the command succeeds.
        const QStringList same = standards::withSameStart(gone, machines);
        requireAnswer();
        // Any result but Deleted stops the loop and fails the whole change. No reason is set here,
        // so store() shows the message of the transaction.
        return std::ranges::all_of(same, [&](const QString &id) {
            return Mtp2::Delete(id.section(u'-', 0, 0), gone.TimeUsage(), gone.product, gone.start) ==
                   Mtp2::Deleted;
        });
    });
    if (isStored)
        showProducts();
}
