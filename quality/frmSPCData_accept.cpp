// The sample is complete: what is out of control is explained, all is stored at once, and only then come the
// checks that may ask the person something.
#include "core/common/modCommon.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "core/ui/grids.h"
#include "data/quality/MeasSet.h"
#include "data/quality/modSPCCommon.h"
#include "data/record/presentStamp.h"
#include "data/recordChanges.h"
#include "quality/frmSPCData.h"

using namespace Qt::StringLiterals;

void frmSPCData::accept() {
    if (!m_sheet.isComplete() || !takeTypedValue() || !mayStoreValues())
        return;
    const ui::WaitCursor wait(this);
    const QString lot = m_fieldStamps.value(cmbFieldValues->listIndex());
    const QString alert = VarnekUtiCommon::StampOf(m_alerts.section(u';', 0, 0));
    const QString until = !lot.isEmpty() ? lot : !alert.isEmpty() ? alert : modMain::PresentStamp(machine());
    // One moment for all of them: it is part of their key.
    const bool isTyped = lot.isEmpty() && alert.isEmpty() && !m_moment.isEmpty();
    const QString moment = isTyped ? m_moment : until;
    if ((isTyped && !mayAddTo(moment)) || !store(moment))
        return;
    const QList<SampleSheet::Column> columns = m_sheet.columns();
    clearSheet(); // nobody stores it twice
    const Meas::LotToCheck taken{.machine = machine(),
                                 .product = m_product,
                                 .program = programId(),
                                 .stamp = until,
                                 .withTendency = true};
    const int use = m_use;
    for (const SampleSheet::Column &column : columns)
        judge(column.measure, moment, taken, use);
    if (use == m_use)
        goOn();
}

// Who takes one value of a stored sample again takes all of them.
bool frmSPCData::mayAddTo(const QString &moment) const {
    QStringList samples, taken;
    for (const SampleSheet::Column &column : m_sheet.columns())
        samples << QStringList{machine(), m_product, programId(), column.measure.Id_Meas(), moment}.join(
            u'-');
    for (const QString &sample : Spcd::AlreadyTaken(samples))
        taken << sample.section(u'-', 3, 3);
    return !VarnekUti::TellUnanswered({}) &&
           (taken.isEmpty() ||
            VarnekLan::ShowMessage(u"SamplesOfThatTime"_s, taken.join(u", "_s)) == VarnekLan::Yes);
}

// By the limits that hold now; they may have begun after the first value.
bool frmSPCData::mayStoreValues() {
    const QList<Meas> versions = MeasSet::LoadByProdProgProc(m_product, programId(), machine());
    if (VarnekUti::TellUnanswered({}))
        return false;
    for (const Meas &version : MeasSet::InForce(versions, stamp()))
        m_sheet.judgeBy(version);
    const SampleSheet::Question question = m_sheet.nextQuestion();
    if (question.kind == SampleSheet::Question::None)
        return true;
    if (question.kind == SampleSheet::Question::Value) {
        VarnekLan::ShowMessage(u"CommentReq"_s);
    } else {
        const Meas &measure = m_sheet.measure(question.place.col);
        VarnekLan::ShowMessage(u"AvgOutOfCtrl"_s, measure.Id_Meas() + u'-' + measure.Desc);
    }
    goTo(question.place);
    txtIssueId->setFocus();
    return false;
}

// The one that the window was opened for; else, of each measure that was taken, the proposed one or the one
// that waits longest.
QList<capturedValues::AnsweredAlert> frmSPCData::answeredAlerts() const {
    const bool isOtherLot = !m_lot.isEmpty() && cmbFieldValues->listIndex() > 0 &&
                            ChangeRecord::withBlanks(cmbFieldValues->text()) != m_lot;
    if (const QString served = m_alerts.section(u'-', 0, 0); !served.isEmpty() && !isOtherLot)
        return {{served, !m_lacksSamples}};
    QList<capturedValues::AnsweredAlert> answered;
    if (!m_alerts.isEmpty())
        return answered;
    QList<Spca> waiting = Spca::MeasuresNotDone(machine(), {}, m_product);
    std::ranges::stable_partition(waiting, [&](const Spca &alert) { return alert.Id == m_pending.Id; });
    for (const SampleSheet::Column &column : m_sheet.columns()) {
        const auto first = std::ranges::find_if(waiting, [&](const Spca &alert) {
            return alert.Id_Prog == programId() && alert.Id_Meas == column.measure.Id_Meas();
        });
        if (first != waiting.end())
            answered.append({first->Id});
    }
    return answered;
}

bool frmSPCData::store(const QString &moment) {
    const Spcd common{.Id2 = QStringList{machine(), m_product, programId()}.join(u'-'),
                      .Id_Author = program().person.Id,
                      .PN = txtPN->text()};
    QString reason;
    if (capturedValues::store(m_sheet.records(common, moment), answeredAlerts(), &reason))
        return true;
    if (reason != VarnekLan::TranslateText(u"ChangedElsewhere"_s)) {
        record::tellRefused(VarnekLan::TranslateText(u"SPCDatas"_s));
        return false;
    }
    VarnekLan::ShowMessage(u"ChangedElsewhere"_s);
    m_isDirty = false;
    lockChoices(false);
    prepareSheet(); // with what there is now
    return false;
}

// By its lot, or by how the latest samples run.
void frmSPCData::judge(const Meas &captured, const QString &moment, Meas::LotToCheck taken, int use) {
    taken.measure = captured.Id_Meas();
    const QString key = QStringList{taken.machine, taken.product, taken.program, taken.measure}.join(u'-');
    Meas measure = captured;
    MeasSet::LoadOnMachine(key, moment, measure);
    if (VarnekUtiCommon::IsBitSet(measure.Validations, Meas::LotCheck))
        return checkLot(taken, use);
    constexpr int longestRun = 7;
    QList<float> averages;
    for (const Spcd::Sample &sample :
         Spcd::LoadDataCount({.key = key, .to = taken.stamp, .size = measure.SizeSb}, longestRun))
        averages << sample.average;
    Spcd::CheckTendency(key, moment, measure, averages);
}

// To the next measure that waits, or back.
void frmSPCData::goOn() {
    const QString product = m_product, told = lblAlerts->caption();
    leaveAlert();
    findPending(product);
    lockChoices(false);
    if (m_pending.Id.isEmpty())
        return close();
    const int use = m_use;
    machineChosen({m_pending.Id_Prod, m_pending.Id_Prog, m_pending.Id_Meas});
    if (!told.isEmpty() && use == m_use)
        lblAlerts->setCaption(told);
    showState();
}
