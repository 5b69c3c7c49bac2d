#include "console/document/MonitorEntries.h"

#include "console/document/frmDocument.h"
#include "console/document/monitorWords.h"
#include "console/document/settings.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/lists.h"
#include "platform/regional.h"

#include <QSignalBlocker>

using namespace Qt::StringLiterals;

namespace console {

using settings::at;

constexpr int firstEvent = 100, lastEvent = 255;

MonitorEntries::MonitorEntries(frmDocument &document)
    : m_document(document), cmbId_Devi(&at<ui::ComboBox>(document, "cmbId_Devi")),
      cmbId_Vendor(&at<ui::ComboBox>(document, "cmbId_Vendor")),
      cmbSType(&at<ui::ComboBox>(document, "cmbSType")),
      cmbId_Mach(&at<ui::ComboBox>(document, "cmbId_Mach")),
      cmbPType(&at<ui::ComboBox>(document, "cmbPType")), cmbQn(&at<ui::ComboBox>(document, "cmbQn")),
      cmbConsType(&at<ui::ComboBox>(document, "cmbConsType")),
      cmbProgram(&at<ui::ComboBox>(document, "cmbGeneric(2)")),
      cmbMeasure(&at<ui::ComboBox>(document, "cmbGeneric(3)")),
      cmbId_Even(&at<ui::ComboBox>(document, "cmbId_Even")),
      chkStoreDb(&at<ui::CheckBox>(document, "chkStoreDb")) {
    const auto box = [&](const char *name) {
        auto *found = &at<ui::TextBox>(document, name);
        SelectTextOnFocus(found);
        return found;
    };
    const auto tick = [&](const char *name) { return &at<ui::CheckBox>(document, name); };
    m_texts = {{box("txtMonHost"), &Moni::Host},    {box("txtOpcServer"), &Moni::OpcServer},
               {box("txtMonProd(10)"), &Moni::URL}, {box("txtMonProd(7)"), &Moni::User},
               {box("txtDCOM"), &Moni::DCOM},       {box("txtMonProd(8)"), &Moni::Password},
               {box("txtTopic"), &Moni::Topic},     {box("txtItem"), &Moni::Item},
               {box("txtResSuff"), &Moni::ResSuff}, {box("txtDesc"), &Moni::Desc}};
    m_numbers = {{box("txtMinSpeed"), &Moni::MinSpeed},
                 {box("txtMinCycle"), &Moni::MinCycle},
                 {box("txtMonProd(6)"), &Moni::Deadband}};
    m_counts = {{box("txtResetEv"), &Moni::ResetEv}, {box("txtMonProd(9)"), &Moni::Delay}};
    m_flags = {{tick("chkTrace"), &Moni::Trace},
               {chkStoreDb, &Moni::StoreDB},
               {tick("chkUDL"), &Moni::ToUDL},
               {tick("chkSendDesc"), &Moni::SendDesc},
               {tick("chkReset"), &Moni::Reset}};
    cmbId_Vendor->addItems(vendorNames());
    cmbSType->addItems(signalKinds());
    cmbPType->addItems(signalTypes());
    cmbId_Even->addItem({});
    for (int event = firstEvent; event <= lastEvent; ++event)
        cmbId_Even->addItem(QString::number(event));
    fillSubjects({});
    for (ui::ComboBox *list : {cmbId_Vendor, cmbSType, cmbPType, cmbId_Even})
        list->setListIndex(0);
    ClearMonitorFields();
    connectControls();
}

void MonitorEntries::connectControls() {
    const auto react = [this](ui::ComboBox *list, void (MonitorEntries::*reaction)()) {
        connect(list, &ui::ComboBox::changed, this, [this, reaction] {
            if (!m_isShowing)
                (this->*reaction)();
        });
    };
    react(cmbId_Mach, &MonitorEntries::machineChosen);
    react(cmbPType, &MonitorEntries::takeSignalType);
    for (ui::ComboBox *list : {cmbId_Vendor, cmbSType, cmbQn})
        react(list, &MonitorEntries::follow);
    for (ui::ComboBox *list :
         {cmbId_Mach, cmbQn, cmbProgram, cmbMeasure}) // their texts are longer than the box
        connect(list, &ui::ComboBox::changed, list, [list] { list->setToolTipText(list->text()); });
    connect(chkStoreDb, &ui::Widget::clicked, this, [this] {
        if (!m_isShowing && isPulse(cmbPType->listIndex()))
            chkStoreDb->setValue(ui::CheckTicked);
    });
}

// Lists. A choice that is there no more stays one, so that nobody changes it without knowing.

static void refill(ui::ComboBox &list, const QStringList &items) {
    const bool hasChoice = list.listIndex() >= 0;
    const QString choice = list.text();
    list.clear();
    list.addItems(items);
    if (hasChoice)
        settings::showEntry(list, choice);
    else
        list.setListIndex(0);
}

static void chooseId(ui::ComboBox &list, const QString &id) {
    if (!VarnekUti::SelectCodeItem(id, &list, false))
        settings::showEntry(list, id);
}

static void choosePlace(ui::ComboBox &list, int place) {
    list.setListIndex(place < list.listCount() ? place : -1);
}

void MonitorEntries::offerPlaces(const QStringList &devices, const QStringList &machines) {
    const ScopedValue showing(m_isShowing, true);
    refill(*cmbId_Devi, devices);
    refill(*cmbId_Mach, QStringList{{}} + machines);
}

void MonitorEntries::offerSubjects(const MonitorSubjects &subjects) {
    fillSubjects(subjects);
    takeSignalType();
}

void MonitorEntries::fillSubjects(const MonitorSubjects &subjects) {
    const ScopedValue showing(m_isShowing, true);
    const auto fill = [](ui::ComboBox *list, const QStringList &items) {
        list->clear();
        list->addItems(items);
        list->setListIndex(0);
    };
    fill(cmbQn, subjects.indicators);
    fill(cmbConsType, QStringList{{}} + subjects.consumptionTypes);
    fill(cmbProgram, QStringList{{}} + subjects.programs);
    fill(cmbMeasure, QStringList{{}} + subjects.measures);
}

// Its number is what counts, also where the calculation has no name for it.
void MonitorEntries::chooseIndicator(int number) {
    while (cmbQn->listCount() <= number)
        cmbQn->addItem(QString::number(cmbQn->listCount()));
    cmbQn->setListIndex(number);
}

// What follows from a choice

void MonitorEntries::takeSignalType() {
    const int type = cmbPType->listIndex();
    if (isPulse(type))
        chkStoreDb->setValue(ui::CheckTicked);
    if (type >= 0 && !hasIndicator(type))
        chooseIndicator(1);
    if (type >= 0 && cmbSType->listIndex() + 1 != Moni::UDL)
        cmbSType->setListIndex((isCounter(type) ? Moni::Counter : Moni::Signal) - 1);
    follow();
}

void MonitorEntries::follow() {
    const int type = cmbPType->listIndex();
    const bool measuresSpeed = cmbQn->listIndex() == 0 && hasThreshold(type);
    const bool isSignal = cmbSType->listIndex() + 1 == Moni::Signal;
    const bool hasLogin = vendor() == Moni::MQTT || vendor() == Moni::OPCUA;
    allow("cmbQn", hasIndicator(type));
    allow("cmbConsType", type == Moni::Consumption);
    for (const char *entry : {"cmbGeneric(2)", "cmbGeneric(3)"})
        allow(entry, isMeasure(type));
    for (const char *entry : {"txtMinSpeed", "txtMinCycle"})
        allow(entry, measuresSpeed);
    for (const char *entry : {"txtMonProd(6)", "txtMonProd(9)"})
        allow(entry, isSignal);
    for (const char *entry : {"txtMonProd(7)", "txtMonProd(8)"})
        allow(entry, hasLogin);
    emit changed();
}

// With what stands beside it.
void MonitorEntries::allow(const char *control, bool on) {
    at(m_document, control).setEnabled(on);
    for (const settings::Row &row : settings::monitorFields()) {
        for (const settings::Option &option : row) {
            if (option.control != QLatin1StringView(control))
                continue;
            for (const settings::Place &place : settings::companionsOf(option))
                m_document.find<ui::Widget>(place.name, place.index)->setEnabled(on);
        }
    }
}

Moni::Vendor MonitorEntries::vendor() const {
    return vendorAt(cmbId_Vendor->listIndex());
}

bool MonitorEntries::hasCamera() const {
    return (vendor() == Moni::Vision || vendor() == Moni::VisionIP) && cmbQn->listIndex() != 0;
}

// The record

void MonitorEntries::show(const Moni &monitor, const MonitorSubjects &subjects) {
    {
        const ScopedValue showing(m_isShowing, true);
        fillSubjects(subjects);
        settings::showEntry(*cmbId_Devi, monitor.Id_Devi);
        settings::showEntry(*cmbId_Mach, monitor.Id_Mach);
        settings::showEntry(*cmbConsType, monitor.Id_CoTy);
        chooseIndicator(monitor.Qn);
        choosePlace(*cmbSType, monitor.SType - 1);
        choosePlace(*cmbPType, monitor.PType);
        cmbId_Vendor->setListIndex(GetVendorIndex(monitor.Id_Vendor));
        cmbId_Even->setListIndex(monitor.Id_Even < firstEvent ? 0 : monitor.Id_Even - firstEvent + 1);
        for (const auto &[box, member] : m_texts)
            box->setText(monitor.*member);
        for (const auto &[box, member] : m_numbers)
            box->setText(localform::numberText(monitor.*member));
        for (const auto &[box, member] : m_counts)
            box->setText(QString::number(monitor.*member));
        for (const auto &[box, member] : m_flags)
            box->setValue(monitor.*member ? ui::CheckTicked : ui::CheckClear);
    }
    takeSignalType();
    if (isMeasure(monitor.PType)) {
        chooseId(*cmbProgram, monitor.Id_Prog);
        chooseId(*cmbMeasure, monitor.Id_Meas);
    }
}

Moni MonitorEntries::entered(Moni monitor) const {
    for (const auto &[box, member] : m_texts)
        monitor.*member = box->text();
    for (const auto &[box, member] : m_numbers)
        monitor.*member = localform::toNumber(box->text()).value_or(0);
    for (const auto &[box, member] : m_counts)
        monitor.*member = box->text().toLongLong();
    for (const auto &[box, member] : m_flags)
        monitor.*member = box->isTicked();
    monitor.Id_Devi = cmbId_Devi->text();
    monitor.Id_Mach = cmbId_Mach->text();
    monitor.Id_CoTy = cmbConsType->text();
    monitor.Id_Prog = cmbProgram->text().section(u'-', 0, 0);
    monitor.Id_Meas = cmbMeasure->text().section(u'-', 0, 0);
    monitor.Id_Vendor = vendor();
    monitor.Qn = quint8(cmbQn->listIndex());
    // What newer monitor services know stays as it is.
    if (cmbSType->listIndex() >= 0)
        monitor.SType = quint8(cmbSType->listIndex() + 1);
    if (cmbPType->listIndex() >= 0)
        monitor.PType = quint8(cmbPType->listIndex());
    monitor.Id_Even = cmbId_Even->listIndex() > 0 ? quint8(cmbId_Even->text().toInt()) : 0;
    return monitor;
}

void MonitorEntries::ClearMonitorFields() {
    const Moni standard{.MinCycle = 1, .Trace = 1, .StoreDB = 1};
    for (const auto &[box, member] : m_texts) {
        if (member != &Moni::Host && member != &Moni::OpcServer && member != &Moni::DCOM)
            box->setText({});
    }
    for (const auto &[box, member] : m_numbers)
        box->setText(localform::numberText(standard.*member));
    at<ui::TextBox>(m_document, "txtMonProd(9)").setText(u"0"_s);
    for (const char *box : {"chkTrace", "chkStoreDb"})
        at<ui::CheckBox>(m_document, box).setValue(ui::CheckTicked);
    at<ui::CheckBox>(m_document, "chkReset").setValue(ui::CheckClear);
}

} // namespace console
