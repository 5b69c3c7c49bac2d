// Inserting, changing, deleting and copying programs and measures.
#include "config/ConfigurationWindow.h"
#include "config/frmConfSPC.h"
#include "core/common/Regional.h"
#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/lang/VarnekLan.h"
#include "core/lang/confirmDeletion.h"
#include "core/ui/gridBars.h"
#include "data/quality/MeasSet.h"
#include "data/recordChanges.h"
#include "data/usersOf.h"

using namespace Qt::StringLiterals;

namespace {

// The result is false in every case, so that a check can end by returning it.
bool refuse(ui::Widget *entry, const QString &message, const QString &argument = {}) {
    modGUI_Uti::SafeSetFocus(entry);
    VarnekLan::ShowMessage(message, argument);
    return false;
}

// As a text and not as a message: it is needed within a transaction, and store shows it after that
// has ended.
QString measuresKeepIt() {
    return VarnekLan::GetMessageText(u"DELREFERENCE"_s, VarnekLan::TranslateText(u"EProgram"_s),
                                     VarnekLan::TranslateText(u"Measures"_s));
}

// Somebody may just have added one: the program must be held.
bool removeProgram(const Prpg &program, QString &reason) {
    // One record is enough to know. The dash keeps program P1-1 from finding the measures of
    // P1-10.
    const bool hasMeasures =
        !columnTexts(
             {.table = u"Meas"_s, .fields = u"Id"_s, .where = keyBegins(program.Id + u'-'), .limit = 1})
             .isEmpty();
    // A query without an answer gives an empty list too, which would pass for a program without
    // measures.
    requireAnswer();
    if (hasMeasures)
        reason = measuresKeepIt();
    return !hasMeasures && record::sendRemoval<Prpg>(program.Id, &reason);
}

// The ids of all versions of a measure.
QStringList versionsOf(const QString &id) {
    // The key without its stamp still ends in a dash, so D1 does not find D10. Ordered by id, the
    // earliest version comes first.
    return columnTexts({.table = u"Meas"_s,
                        .fields = u"Id"_s,
                        .where = keyBegins(VarnekUtiCommon::WithoutStamp(id)),
                        .orderBy = u"Id"_s});
}

// With the last version the alerts about the measure go: they say nothing any more.
bool removeMeasure(const Meas &measure, QString &reason) {
    if (!record::sendRemoval<Meas>(measure.Id, &reason))
        return false;
    // Asked after the removal, so only other versions are found. When a measure is moved, the new
    // record is already there and counts as one.
    const bool isLast = versionsOf(measure.Id).isEmpty();
    requireAnswer();
    const ChangeRecord alerts = ChangeRecord::remove(u"SPCa"_s)
                                    .where(u"Id_Prod"_s, measure.Id.section(u'-', 0, 0))
                                    .where(u"Id_Prog"_s, measure.Id_Prog())
                                    .where(u"Id_Meas"_s, measure.Id_Meas());
    return !isLast || VarnekCom::SendChange(u"Del SPCa"_s, alerts, &reason);
}

bool stillHolds(bool isSo, QString &reason) {
    // store recognises this very text and then reads the lists again, so both places must use the
    // same one.
    if (!isSo)
        reason = VarnekLan::TranslateText(u"ChangedElsewhere"_s);
    return isSo;
}

// The record as it is now; nobody changes it before the transaction ends. Nothing when somebody else has
// deleted it.
template <typename Record>
std::optional<Record> held(const Record &read, QString &reason) {
    const QList<Record> found = record::loadFrom<Record>(u"SELECT * FROM z9%1 WHERE Id=%2 FOR UPDATE"_s.arg(
        QString::fromLatin1(Record::table).toLower(), sqlText(read.Id)));
    // Tells a missing answer from a record that is gone; both give an empty list.
    requireAnswer();
    return stillHolds(!found.isEmpty(), reason) ? std::optional(found.first()) : std::nullopt;
}

// Taken on its machine since a moment. Nothing: there was no answer, and the person was told.
std::optional<int> samplesOf(const Meas &measure, const QString &since = {}) {
    // Id2 begins with the machine and the key of the measure and ends in a stamp of 14 digits.
    // Stamps of equal length compare as text in the order of time.
    const QString taken = u" WHERE %1 AND RIGHT(Id2,14)>=%2"_s.arg(
        keyBegins(measure.Id_Mach + u'-' + VarnekUtiCommon::WithoutStamp(measure.Id), u"Id2"_s),
        sqlText(since));
    // UNION drops duplicates, so a subgroup that is in both tables, or has several rows, counts
    // once.
    const auto samples =
        edb().query(u"SELECT COUNT(*) FROM (SELECT Id2,SubGroup FROM z9spcd%1 UNION SELECT Id2,SubGroup FROM "
                    "z9spcd_h%1) s"_s.arg(taken));
    if (samples)
        return samples->text(0, 0).toInt();
    VarnekLan::ShowMessage(u"DatabaseAway"_s);
    return {};
}

// Does it change what samples were judged by, or taken with? First limits take nothing away.
bool replacesPast(const Meas &former, const Meas &typed) {
    // Moving UL from 2 to 3 or dropping a tolerance counts, a tolerance where there was none does
    // not. Another source counts in any case.
    return (former.hasTolerance() &&
            (!typed.hasTolerance() || typed.LL != former.LL || typed.UL != former.UL)) ||
           (former.hasControlLimits() && (typed.LCL != former.LCL || typed.UCL != former.UCL)) ||
           typed.Id_Sour != former.Id_Sour;
}

// Charts only offer measures that are there, and judge samples by the versions that are there.
bool mayChangeWith(int samples, const Meas &measure, const QString &question) {
    return VarnekLan::ShowMessage(question, measure.Id_Meas(), QString::number(samples)) == VarnekLan::Yes;
}

} // namespace

bool frmConfSPC::store(const std::function<bool(QString &reason)> &steps) {
    const ui::WaitCursor wait(this);
    QString reason, failure;
    const bool isStored = runInTransaction(
        [&] {
            // Emptied at the start of each run, so that the reason of an earlier run is not told
            // for a later one.
            reason.clear();
            // The product is checked in the same transaction and before the steps, so nothing is
            // written for one that has been deleted.
            return usersOf::areThere(u"Prod"_s, {m_product}, reason) && steps(reason);
        },
        &failure);
    if (isStored)
        return true;
    // A reason given by the steps says more than the failure of the transaction, so it goes first.
    record::tellRefused(VarnekLan::TranslateText(u"PPMRelation"_s), reason.isEmpty() ? failure : reason);
    if (reason == VarnekLan::TranslateText(u"ChangedElsewhere"_s)) { // here it is
        // The ids are copied before showPrograms, because the chosen records belong to the lists
        // that are read again.
        const QString program = chosenProgram() ? chosenProgram()->Id : QString();
        const QString measure = chosenMeasure() ? chosenMeasure()->Id : QString();
        showPrograms(program);
        showMeasures(measure);
    }
    return false;
}

// --- Programs

bool frmConfSPC::takeProgram(Prpg &typed, const Prpg *former) const {
    // Starts from the shown program, so fields without an entry keep their values.
    EditedProgram edited = m_shownProgram;
    if (!m_programEntries.take(edited) ||
        !ConfigurationWindow::checkCharacters(txtDescProgram, u"CodOrDescrition"_s))
        return false;
    VarnekUtiCommon::IsValidValue(edited.Url, VarnekUtiCommon::PairListValue); // as it is stored
    edited.Id = m_product + u'-' + edited.typedCode;
    // A program that keeps its id would find itself, so only a new or changed id is looked up.
    const bool isOther = !former || former->Id != edited.Id;
    if (isOther && edb().ExistsRecordById(u"PrPg"_s, edited.Id))
        return refuse(txtProgramId, u"REPE"_s, VarnekLan::TranslateText(u"EProgram"_s));
    typed = edited;
    return true;
}

void frmConfSPC::insertProgram() {
    Prpg typed;
    if (takeProgram(typed, nullptr) &&
        store([&](QString &reason) { return record::sendNew(typed, &reason); }))
        showPrograms(typed.Id);
}

void frmConfSPC::modifyProgram() {
    // Needs a chosen program. It is copied because store may read the lists again when it fails.
    const Prpg former = *chosenProgram();
    Prpg typed;
    if (!takeProgram(typed, &former) || record::isSame(former, typed))
        return;
    const bool isOther = typed.Id != former.Id;
    // The ids of measures begin with that of their program, so another id would leave them behind.
    // This looks at the shown measures; removeProgram asks the database again.
    if (isOther && !m_measures.isEmpty())
        return void(VarnekLan::ShowMessage(u"DELREFERENCE"_s, VarnekLan::TranslateText(u"EProgram"_s),
                                           VarnekLan::TranslateText(u"Measures"_s)));
    const bool isStored = store([&](QString &reason) {
        const std::optional<Prpg> present = held(former, reason);
        if (!present)
            return false;
        // With the same id only the changed fields are sent, which leaves what others have changed
        // in the remaining ones.
        if (!isOther)
            return record::sendUpdate<Prpg>(typed.Id, record::changedAssignments(former, typed), &reason);
        // Another id means a new record in place of the old one. It is written whole, so what
        // others have changed since the reading has to be carried over first.
        Prpg renamed = typed;
        record::keepChangesOfOthers(renamed, former, *present);
        return record::sendNew(renamed, &reason) && removeProgram(former, reason);
    });
    if (isStored)
        showPrograms(typed.Id);
}

void frmConfSPC::deleteProgram() {
    const Prpg program = *chosenProgram();
    if (!m_measures.isEmpty())
        return void(VarnekLan::ShowMessage(u"DELREFERENCE"_s, VarnekLan::TranslateText(u"EProgram"_s),
                                           VarnekLan::TranslateText(u"Measures"_s)));
    // The person is asked before store begins, so no record is held while the question is open.
    if (VarnekLan::ConfirmsDeletion({program.Id_Prog() + u'-' + program.Desc}) && store([&](QString &reason) {
            return stillHolds(record::holdAsRead(program).has_value(), reason) &&
                   removeProgram(program, reason);
        }))
        showPrograms();
}

// --- Measures

bool frmConfSPC::takeMeasure(Meas &typed, const Meas *former) const {
    EditedMeasure edited = m_shownMeasure;
    // Limits, colour and field come from m_beside, everything typed from the entries. The entries
    // must be taken after this line, or it would overwrite them.
    static_cast<Meas &>(edited) = m_beside;
    if (!m_measureEntries.take(edited) ||
        !ConfigurationWindow::checkCharacters(txtDescMeasure, u"CodOrDescrition"_s))
        return false;
    constexpr int largestSample = 99;
    if (edited.SizeSb > largestSample)
        return refuse(txtSizeSb, u"MaxSizeSb"_s);
    for (ui::ComboBox *box : {cmbDataSource, cmbMachine}) {
        if (box->listIndex() < 0)
            return refuseMissing(box);
    }
    // A time of "6:30:00" is filled up to "06:30:00" and becomes "063000". With product P1,
    // program 10, code D1 and the day 20240301 the id is P1-10-D1-20240301063000.
    const QString time = edited.sinceTime.rightJustified(8, u'0').remove(u':');
    edited.Id =
        QStringList{m_product, chosenProgram()->Id_Prog(), edited.typedCode, edited.sinceDay.left(8) + time}
            .join(u'-');
    // For the database "d1" is "D1": a new version has the code as the first one spells it.
    const bool isOther = !former || former->Id.compare(edited.Id, Qt::CaseInsensitive) != 0;
    // Empty for a measure without versions. When only the spelling differs from the former id, the
    // former spelling stays.
    const QString known = isOther ? versionsOf(edited.Id).value(0) : former->Id;
    if (!known.isEmpty())
        edited.Id = VarnekUtiCommon::WithoutStamp(known) + VarnekUtiCommon::StampOf(edited.Id);
    // Looked up after the spelling is settled, with the id that would be stored.
    if (isOther && edb().ExistsRecordById(u"Meas"_s, edited.Id))
        return refuse(txtMeasureId, u"REPE"_s, VarnekLan::TranslateText(u"AMeasure"_s));
    typed = edited;
    return true;
}

void frmConfSPC::insertMeasure() {
    Meas typed;
    if (!takeMeasure(typed, nullptr))
        return;
    // The entries start from the shown measure, whose Link must not pass to the new one.
    typed.Link.clear();
    const Prpg program = *chosenProgram();
    // Holding the program keeps it from being removed between the check and the new measure.
    if (store([&](QString &reason) { return held(program, reason) && record::sendNew(typed, &reason); }))
        showMeasures(typed.Id);
}

bool frmConfSPC::isOnlyVersion(const Meas &measure) const {
    const QString name = VarnekUtiCommon::WithoutStamp(measure.Id);
    // The count includes the measure itself, so 1 means that there is no other version.
    return std::ranges::count_if(m_measures, [&](const Meas &one) {
               return VarnekUtiCommon::WithoutStamp(one.Id) == name;
           }) == 1;
}

bool frmConfSPC::mayModify(const Meas &former, const Meas &typed) const {
    // Nothing to ask when moment, code, machine, limits and source leave the past as it was.
    if (typed.Id == former.Id && typed.Id_Mach == former.Id_Mach && !replacesPast(former, typed))
        return true;
    // If the code disappears with its only version, all samples lose their measure. Otherwise
    // those from the earlier of the two moments on are affected: moving the start from 1 March to
    // 15 February counts from 15 February.
    const bool isGone = typed.Id_Meas() != former.Id_Meas() && isOnlyVersion(former);
    const auto samples = samplesOf(
        former, isGone ? QString()
                       : std::min(VarnekUtiCommon::StampOf(former.Id), VarnekUtiCommon::StampOf(typed.Id)));
    // Without an answer the change is refused; with no samples it needs no question.
    return samples && (*samples == 0 || mayChangeWith(*samples, former,
                                                      isGone ? u"MeasureHasSamples"_s : u"MeasureHasPast"_s));
}

void frmConfSPC::modifyMeasure() {
    const Meas former = *chosenMeasure();
    Meas typed;
    // The question about samples comes last, so it is asked only for valid entries that change
    // something.
    if (!takeMeasure(typed, &former) || record::isSame(former, typed) || !mayModify(former, typed))
        return;
    const bool isStored = store([&](QString &reason) {
        const std::optional<Meas> present = held(former, reason);
        if (!present)
            return false;
        if (typed.Id == former.Id)
            return record::sendUpdate<Meas>(typed.Id, record::changedAssignments(former, typed), &reason);
        // The new record goes in before the former one is removed. So removeMeasure still finds a
        // version when only the moment has changed, and keeps the alerts.
        Meas moved = typed;
        record::keepChangesOfOthers(moved, former, *present);
        return record::sendNew(moved, &reason) && removeMeasure(former, reason);
    });
    if (isStored)
        showMeasures(typed.Id);
}

void frmConfSPC::deleteMeasure() {
    const Meas measure = *chosenMeasure();
    const bool isOnly = isOnlyVersion(measure);
    // Samples are counted only for the only version; with others left the measure remains and 0
    // leads to the plain confirmation.
    const auto samples = isOnly ? samplesOf(measure) : 0;
    QString name = measure.Id_Meas() + u'-' + measure.Desc;
    if (!isOnly)
        name += u", "_s + Regional::ToDateStd(VarnekUtiCommon::StampOf(measure.Id));
    // One question at most: samples replace the plain confirmation by one that names their number,
    // and a missing answer ends the command.
    if (!samples || !(*samples > 0 ? mayChangeWith(*samples, measure, u"MeasureHasSamples"_s)
                                   : VarnekLan::ConfirmsDeletion({name})))
        return;
    if (store([&](QString &reason) {
            return stillHolds(record::holdAsRead(measure).has_value(), reason) &&
                   removeMeasure(measure, reason);
        }))
        showMeasures();
}

// --- Copies: of all programs to another product, or of the chosen one's measures to another program

void frmConfSPC::copy() {
    const ui::WaitCursor wait(this);
    Copy copy{.product = m_product,
              .program = chosenProgram() ? chosenProgram()->Id : QString(),
              .programs = Prpg::OfProduct(m_product)};
    // Kept at once, because the next query has an answer of its own.
    const bool hasPrograms = wasAnswered();
    copy.measures = MeasSet::LoadByProdProgProc(m_product, {}, {});
    if (!hasPrograms || !wasAnswered()) {
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
        return;
    }
    // Replaced only when both lists are complete, so a failed attempt leaves the earlier copy
    // usable.
    m_copy = std::move(copy);
    enableCommands();
}

void frmConfSPC::paste() {
    constexpr int mostMeasures = 998; // of a program
    // Needs a copy. Within the same product the measures of the copied program go to the chosen
    // one; in another product all programs are added with their measures.
    const bool isSameProduct = m_copy->product == m_product;
    const Prpg target = chosenProgram() ? *chosenProgram() : Prpg();
    if (isSameProduct && (target.Id.isEmpty() || m_copy->program.isEmpty())) {
        VarnekLan::ShowMessage(u"SelectInGrid"_s);
        return;
    }
    QStringList known; // what is there already stays
    QList<Prpg> programs;
    QList<Meas> measures;
    const auto takeMeasures = [&](const QString &from, const QString &to, const QStringList &present) {
        int taken = 0;
        for (Meas measure : std::as_const(m_copy->measures)) {
            if (!measure.Id.startsWith(from + u'-') || taken == mostMeasures)
                continue;
            // Counts before the look at what is present, so measures that are there already use up
            // the limit too.
            ++taken;
            // Only the beginning changes: from P1-10 to P2-10, P1-10-D1 with its stamp becomes
            // P2-10-D1 with the same stamp.
            measure.Id = to + measure.Id.mid(from.size());
            measure.Link.clear();
            if (present.contains(measure.Id, Qt::CaseInsensitive))
                known << VarnekLan::TranslateText(u"AMeasure"_s) + u' ' + measure.Id_Meas();
            else
                measures << measure;
        }
    };
    const auto idsIn = [](const QString &table, const QString &beginning) {
        return columnTexts({.table = table, .fields = u"Id"_s, .where = keyBegins(beginning + u'-')});
    };
    const bool isStored = store([&](QString &reason) {
        if (isSameProduct && !held(target, reason))
            return false;
        // The lists are used after store, so they live outside; emptying them here keeps a
        // repeated run from adding everything twice.
        known.clear();
        programs.clear();
        measures.clear();
        // Read within the transaction, and each answer is required: an empty list for want of an
        // answer would make everything look new.
        const QStringList presentMeasures = idsIn(u"Meas"_s, m_product);
        requireAnswer();
        const QStringList presentPrograms = idsIn(u"PrPg"_s, m_product);
        requireAnswer();
        if (isSameProduct)
            takeMeasures(m_copy->program, target.Id, presentMeasures);
        for (Prpg program : isSameProduct ? QList<Prpg>() : m_copy->programs) {
            // The program gets its new id while the old one is kept to find its measures in the
            // copy.
            const QString source = std::exchange(program.Id, m_product + u'-' + program.Id_Prog());
            if (presentPrograms.contains(program.Id, Qt::CaseInsensitive)) {
                known << VarnekLan::TranslateText(u"EProgram"_s) + u' ' + program.Id_Prog();
                // The measures of a program that is there already are left out with it.
                continue;
            }
            programs << program;
            takeMeasures(source, program.Id, presentMeasures);
        }
        const auto add = [&](const auto &added) { return record::sendNew(added, &reason); };
        // Programs go first, as their measures belong to them. The first failure stops the rest,
        // so reason still tells about that one.
        return std::ranges::all_of(programs, add) && std::ranges::all_of(measures, add);
    });
    if (!isStored)
        return;
    // In another product the first added program is chosen; if none was added, the id is empty and
    // nothing is.
    showPrograms(isSameProduct ? target.Id : programs.value(0).Id);
    if (!known.isEmpty())
        VarnekLan::ShowMessage(u"REPE"_s, known.join(u", "_s));
}
