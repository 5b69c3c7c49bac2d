// What is measured: each choice fills the lists below it, down to the sheet for the values.
#include "app/choices.h"
#include "app/frmSelect.h"
#include "app/productEntries.h"
#include "core/common/Regional.h"
#include "core/db/requireAnswer.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/typedValues.h"
#include "data/fields/FieldSet.h"
#include "data/machine/Mtp2.h"
#include "data/order/Prpg.h"
#include "data/order/orderOfPieces.h"
#include "data/people/Pers.h"
#include "data/quality/MeasSet.h"
#include "data/record/activeProduction.h"
#include "data/record/presentStamp.h"
#include "platform/regional.h"
#include "quality/frmSPCData.h"

using namespace Qt::StringLiterals;

namespace {

// For this type the person picks one measure at a time; for other types programChosen takes the
// program as a whole and locks the list of measures.
constexpr quint8 OneMeasure = 1; // type of programs

// The prompt holds index 0, so real items begin at 1. m_programs and m_fieldStamps carry an empty
// first entry to match; m_measures doesn't.
void askForChoice(ui::ComboBox *combo) {
    combo->clear();
    combo->addItem(VarnekLan::TranslateText(u"CLICTOSELECT"_s));
    combo->setListIndex(0);
}

// The field whose values tell the lots apart, in the person's words; empty when the product has none.
QString fieldName(const Meas &measure, const QString &product, const QString &stamp) {
    if (measure.FieldVar.isEmpty())
        return {};
    const modFields::KeepFieldSet kept;
    modFields::LoadOwnerFieldDefs(u"ProF"_s, product, Mtp2::GetId(measure.Id_Mach, u"0"_s, product, stamp),
                                  modFields::OrderFields, measure.Id_Mach);
    const FieldSet &fields = modFields::fields();
    const auto found = std::ranges::find(fields, measure.FieldVar, &Field::Var);
    return found == fields.end() ? QString() : found->Desc;
}

} // namespace

// Takes off the prompt: list index 3 gives m_measures[2], while 0 or -1 gives null. The pointer is
// good only until m_measures is cleared or filled again.
const Meas *frmSPCData::chosenMeasure() const {
    const int index = cmbMeasure->listIndex() - 1;
    return index >= 0 && index < m_measures.size() ? &m_measures[index] : nullptr;
}

// Handlers that test m_isLoading stay quiet here, so the caller has to start the next step itself,
// as fillPrograms does with programChosen.
void frmSPCData::select(ui::ComboBox *combo, int index) {
    const ScopedValue loading(m_isLoading, true);
    combo->setListIndex(index);
}

// A new sheet takes the keys to its value: whoever has gone on to another entry stays there.
void frmSPCData::keepFocus(const std::function<void()> &fill) {
    // Null when nothing is active or it is no ui::Widget; then the keys stay where fill() has put
    // them. The same holds when fill() has disabled that entry.
    auto *next = dynamic_cast<ui::Widget *>(activeControl());
    fill();
    if (next && next->enabled())
        next->setFocus();
}

// --- The moment

QString frmSPCData::stamp() const {
    // Without a set moment the answer moves on with the clock. Whoever compares several things by
    // it should read it once, as fillMeasures does.
    return m_moment.isEmpty() ? modMain::PresentStamp(machine()) : m_moment;
}

void frmSPCData::showMoment(const QString &stamp) {
    const ScopedValue loading(m_isLoading, true);
    // An empty stamp goes back to the present, which the boxes then show. The parameter hides the
    // method of the same name, hence this->stamp() below.
    m_moment = stamp;
    m_hasNewMoment = false;
    const QDateTime moment = VarnekUtiCommon::StampToDate(this->stamp());
    txtDate->setText(localform::shortDate(moment));
    txtTime->setText(localform::longTime(moment));
}

// What somebody has typed counts; when it can't be, the boxes show again what does.
bool frmSPCData::takeMoment() {
    // The mark is taken off at once, so the second call on the way from momentChanged to
    // machineChosen finds nothing to do and lets it go on.
    if (!std::exchange(m_hasNewMoment, false))
        return true;
    ui::TextBox *wrong = nullptr;
    if (!VarnekUtiCommon::IsValidValue(txtDate->text(), VarnekUtiCommon::DateValue))
        wrong = txtDate;
    else if (!VarnekUtiCommon::IsValidValue(txtTime->text(), VarnekUtiCommon::TimeWithSecondsValue))
        wrong = txtTime;
    const auto typed = localform::toDate(txtDate->text() + u' ' + txtTime->text());
    // A moment in the future is refused, as the values would be stored under it.
    if (!wrong && typed && *typed <= Regional::SafeNow()) {
        leaveAlert();
        showMoment(VarnekUtiCommon::DateToStamp(*typed));
        return true;
    }
    // m_moment still has the last accepted moment, or is empty for now: the boxes are put right
    // before any message appears.
    showMoment(m_moment);
    if (wrong)
        modMain::GetValueTypeText(wrong == txtDate ? VarnekUtiCommon::DateValue : VarnekUtiCommon::TimeValue);
    else
        VarnekLan::ShowMessage(u"FuturDateTimeNotAllowed"_s);
    (wrong ? wrong : txtTime)->setFocus();
    return false;
}

// Another product may have been made then.
bool frmSPCData::momentChanged() {
    if (m_isLoading || !m_hasNewMoment)
        return true;
    const bool isRight = takeMoment();
    // The empty choice makes machineChosen look up what the machine produced at the new moment,
    // instead of keeping the product in the box.
    if (isRight)
        keepFocus([this] { machineChosen(); });
    return isRight;
}

// --- Machine and product

void frmSPCData::machineChosen(const Choice &choice) {
    const ui::WaitCursor wait(this);
    // The moment comes first, because product, order and versions of the measures are all looked
    // up by it. When it is refused, the lists stay as they were.
    if (!takeMoment())
        return;
    clearFrom(ProductLevel); // a lot takes its moment along
    if (machine().isEmpty())
        return showState();
    // stamp() may be read only after clearFrom: until then it could still be the moment of a lot
    // chosen before.
    txtProduct->setText(choice.product.isEmpty()
                            ? modMain::GetMachineActiveProduction(machine(), stamp()).Id_Prod
                            : choice.product);
    fillPrograms(choice);
}

// That of the machine, when it makes this product.
void frmSPCData::showOrder() {
    const bool isMade = !machine().isEmpty() && !m_product.isEmpty() &&
                        modMain::GetMachineActiveProduction(machine(), stamp()).Id_Prod == m_product;
    txtPN->setText(isMade ? orderOfPieces::ofMachine(machine(), stamp()).OrderId : QString());
}

void frmSPCData::productEntered() {
    // m_product is what was looked up last, so leaving the box unchanged doesn't empty the sheet.
    // A refused entry leaves m_product empty and is therefore checked again.
    if (m_isLoading || txtProduct->text() == m_product)
        return;
    const ui::WaitCursor wait(this);
    leaveAlert();
    fillPrograms({});
}

void frmSPCData::chooseProduct() {
    const ui::WaitCursor wait(this);
    the<frmSelect>().ChoicesBuildProd({.window = this,
                                       .take =
                                           [this](const QString &product, int) {
                                               txtProduct->setText(product);
                                               productEntered();
                                           }},
                                      {.machine = machine(),
                                       .dateTime = VarnekUtiCommon::GetNowStamp(),
                                       .text = txtProduct->text(),
                                       .showAll = true,
                                       .option = 1});
}

// --- Program and measure

void frmSPCData::fillPrograms(const Choice &choice) {
    // ProgramLevel leaves the text of the product alone, which is validated next.
    clearFrom(ProgramLevel);
    const std::optional<int> type = modMain::ValidateProductInput({txtProduct, lblProduct}, {});
    m_product = type ? txtProduct->text() : QString();
    if (!type)
        showLack(true);
    showOrder();
    if (modMain::isProduct(type) && !machine().isEmpty()) {
        const ScopedValue loading(m_isLoading, true);
        m_programs = modGUI_Uti::FillProgramCombo(m_product, machine(), cmbProgram);
        // A single entry is just the prompt: the product has no program here.
        showLack(m_programs.size() == 1);
    }
    // A wanted program that isn't found gives -1 and ends at the prompt, even when there is just
    // one other. Without a wish, a sole program is taken: with {"", "10"} the index is 1, with
    // {"", "10", "20"} it is 0.
    const int wanted = choice.program.isEmpty() ? 0 : int(m_programs.indexOf(choice.program));
    select(cmbProgram, wanted > 0 ? wanted : m_programs.size() == 2 && choice.program.isEmpty() ? 1 : 0);
    programChosen(choice.measure);
}

void frmSPCData::programChosen(const QString &measure) {
    const ui::WaitCursor wait(this);
    clearFrom(MeasureLevel);
    Prpg program;
    const bool isChosen = cmbProgram->listIndex() > 0;
    if (isChosen)
        record::loadById(m_product + u'-' + programId(), program);
    cmdURL->setVisible(!program.Url.isEmpty());
    m_programType = program.PrPgType;
    // The order matters: measures are loaded only for a chosen program, and m_programType must be
    // set before, since fillMeasures decides by it.
    if (!isChosen || !fillMeasures())
        return showState();
    const auto wanted = std::ranges::find(m_measures, measure, &Meas::Id_Meas);
    // Without a wish the first measure stands for the whole program; only OneMeasure with several
    // measures waits at the prompt. A wanted measure that is second in m_measures gets index 2,
    // one that is no longer there gets 0.
    int index = m_programType != OneMeasure || m_measures.size() == 1 ? 1 : 0;
    if (!measure.isEmpty())
        index = wanted == m_measures.end() ? 0 : int(wanted - m_measures.begin()) + 1;
    select(cmbMeasure, index);
    // With other types the list opens only when the wanted measure is missing, so that the person
    // can get past the prompt.
    cmbMeasure->setEnabled(m_programType == OneMeasure || index == 0);
    measureChosen();
}

// In the empty sheet, when there is nothing to measure.
void frmSPCData::showLack(bool isEmpty) {
    // An empty list may also mean that the database gave no answer; the person is told which of
    // the two it is.
    const QString reason = wasAnswered() ? u"NoMeasures"_s : u"DatabaseAway"_s;
    grdCaptureMeasure->setEmptyText(isEmpty ? VarnekLan::TranslateText(reason) : QString());
}

// Measures move between machines: those that another one takes now are not for this one. False when there is
// nothing to measure.
bool frmSPCData::fillMeasures() {
    // Loaded for all machines, since the comparison below needs the versions of the others too.
    const QList<Meas> versions = MeasSet::LoadByProdProgProc(m_product, programId(), {});
    const QString moment = stamp();
    m_versions = versions;
    m_versions.removeIf([&](const Meas &version) { return version.Id_Mach != machine(); });
    m_measures = MeasSet::InForce(m_versions, moment);
    QSet<QString> inForce;
    // Suppose InForce picks machine A's version among A's own, but B's among those of all
    // machines. Then the Id of A's version is missing in inForce, and A has the measure's code put
    // into m_elsewhere.
    for (const Meas &measure : MeasSet::InForce(versions, moment))
        inForce.insert(measure.Id);
    m_elsewhere.clear();
    QStringList items;
    for (const Meas &measure : std::as_const(m_measures)) {
        items << measure.Id_Meas() + u'-' + measure.Desc;
        if (!inForce.contains(measure.Id))
            m_elsewhere.insert(measure.Id_Meas());
    }
    // One such measure rules out the whole program, unless measures are taken singly: then it
    // stays in the list and measureChosen turns down just that one.
    if (m_programType != OneMeasure && !m_elsewhere.isEmpty()) {
        VarnekLan::ShowMessage(u"ProgDontMach"_s);
        select(cmbProgram, 0);
        clearFrom(MeasureLevel);
        return false;
    }
    // Same order as m_measures, behind the prompt; chosenMeasure relies on this.
    cmbMeasure->addItems(items);
    showLack(m_measures.isEmpty());
    return !m_measures.isEmpty();
}

// A lot brings another moment than that of the list.
void frmSPCData::followVersions() {
    // Versions are replaced in place, so list positions still fit. A measure without a version at
    // that moment keeps the one it had.
    for (const Meas &version : MeasSet::InForce(m_versions, stamp())) {
        const auto measure = std::ranges::find(m_measures, version.Id_Meas(), &Meas::Id_Meas);
        if (measure != m_measures.end())
            *measure = version;
    }
}

void frmSPCData::measureChosen() {
    const Meas *measure = chosenMeasure();
    const bool isElsewhere = measure && m_elsewhere.contains(measure->Id_Meas());
    clearSheet();
    if (isElsewhere)
        VarnekLan::ShowMessage(u"MeasDontMach"_s);
    // Before prepareSheet, because it may choose a lot and with it another moment, on which the
    // versions depend.
    showField(measure);
    if (measure && !isElsewhere)
        prepareSheet();
    showState();
    checkChosenLot();
}

// Works from the bottom up and stops at the given level: MeasureLevel empties measures, lot and
// sheet, ProgramLevel also the programs, ProductLevel also product and order.
void frmSPCData::clearFrom(Level level) {
    const ScopedValue loading(m_isLoading, true);
    m_measures.clear();
    askForChoice(cmbMeasure);
    showField(nullptr);
    clearSheet();
    if (level == MeasureLevel)
        return;
    grdCaptureMeasure->setEmptyText({});
    // The empty entry belongs to the prompt, so programId() is empty while nothing is chosen.
    m_programs = QStringList(QString());
    askForChoice(cmbProgram);
    cmdURL->hide();
    if (level == ProgramLevel)
        return;
    txtPN->setText({});
    txtProduct->setText({});
    modMain::SetSelectPrompt({txtProduct, lblProduct});
    m_product.clear();
}

// While values are entered they belong to what was chosen.
void frmSPCData::lockChoices(bool lock) {
    for (ui::Widget *choice : std::initializer_list<ui::Widget *>{cmbMachine, txtPN, txtProduct, lblProduct,
                                                                  cmbProgram, cmbFieldValues})
        choice->setEnabled(!lock);
    cmbMeasure->setEnabled(!lock && (m_programType == OneMeasure || !chosenMeasure()));
    // A chosen lot fixes the moment, so date and time open only without one, and only for a
    // quality supervisor.
    const bool maySetMoment =
        !lock && cmbFieldValues->listIndex() <= 0 && CurrentPerson().HasRole(Pers::QualitySupervisor);
    txtDate->setEnabled(maySetMoment);
    txtTime->setEnabled(maySetMoment);
}

// --- The field that tells lots apart: a sample belongs to the moment of its lot

void frmSPCData::showField(const Meas *measure) {
    // Gives up the lot's moment before anything is looked up by stamp(). lockChoices follows
    // because date and time depend on whether a lot is chosen.
    if (cmbFieldValues->listIndex() > 0) {
        const ScopedValue loading(m_isLoading, true);
        cmbFieldValues->setListIndex(0);
        showMoment({});
        lockChoices(false);
    }
    const QString name = measure ? fieldName(*measure, m_product, stamp()) : QString();
    int present = 0;
    {
        const ScopedValue loading(m_isLoading, true);
        m_fieldStamps = QStringList(QString());
        cmbFieldValues->clear();
        cmbFieldValues->addItem({});
        lblAlerts->setCaption({});
        lblFieldVar->setCaption(name + u':');
        lblFieldVar->setVisible(!name.isEmpty());
        cmbFieldValues->setVisible(!name.isEmpty());
        if (name.isEmpty())
            return;
        const QString moment = stamp();
        for (const Meas::FieldValue &value : Meas::GetFieldValues(measure->FieldVar, m_product, machine())) {
            cmbFieldValues->addItem(value.value);
            m_fieldStamps << value.stamp;
            // Takes the first match: the lot of the alert if there is one, else the first value
            // that had begun by then. listCount() includes the blank item, so a match on the third
            // value gives 4 - 1 = 3.
            if (present == 0 &&
                (m_lot.isEmpty() ? value.stamp <= moment : ChangeRecord::withBlanks(value.value) == m_lot))
                present = cmbFieldValues->listCount() - 1;
        }
        cmbFieldValues->setListIndex(present);
    }
    // Only after the loop, as it changes the moment that the values were compared with.
    if (present > 0)
        fieldChosen();
}

void frmSPCData::fieldChosen() {
    // The blank item has an empty stamp, so choosing it leads back to the present.
    const QString lotStamp = m_fieldStamps.value(cmbFieldValues->listIndex());
    showMoment(lotStamp);
    lockChoices(false);
    showOrder();
}

// What is measured may have been another version then.
void frmSPCData::lotChosen() {
    lblAlerts->setCaption({});
    fieldChosen();
    // Without columns no measure is being taken, and there is nothing to build anew.
    if (m_sheet.cols() > 0)
        prepareSheet();
    checkChosenLot();
}

// After all else: it may ask something, and the person may go elsewhere meanwhile.
void frmSPCData::checkChosenLot() {
    const QString lotStamp = m_fieldStamps.value(cmbFieldValues->listIndex());
    const Meas *measure = chosenMeasure();
    if (!lotStamp.isEmpty() && measure && VarnekUtiCommon::IsBitSet(measure->Validations, Meas::LotCheck))
        checkLot({.machine = machine(),
                  .product = m_product,
                  .program = programId(),
                  .measure = measure->Id_Meas(),
                  .currentLot = cmbFieldValues->text(),
                  .stamp = lotStamp,
                  .withTendency = true},
                 m_use);
}

// Tells what it lacks, unless the window has got another use by then.
void frmSPCData::checkLot(const Meas::LotToCheck &lot, int use) {
    // The check may let the person do other things meanwhile. If m_use has changed since the
    // caller noted it, the result belongs to an earlier use and is dropped.
    const Meas::MissingSamples missing = Meas::SPCCheckAlerts_RD(lot);
    if (use != m_use)
        return;
    lblAlerts->setCaption(
        missing.count > 0
            ? VarnekLan::GetMessageText(u"SPCAlert1InsufSamp"_s, QString::number(missing.count), missing.lot)
            : QString());
    showState();
}
