#include "console/document/SettingsPages.h"

#include "console/confValues.h"
#include "console/document/frmDocument.h"
#include "console/document/timeZones.h"
#include "console/installation.h"
#include "console/server/serverFiles.h"
#include "core/common/modCommon.h"
#include "core/db/requireAnswer.h"
#include "core/system/ScopeGuard.h"
#include "platform/clock.h"
#include "platform/paths.h"
#include "platform/regional.h"
#include "platform/ui/CheckBox.h"
#include "platform/ui/ComboBox.h"
#include "platform/ui/Dialogs.h"

using namespace Qt::StringLiterals;

namespace console {

using settings::Form;
using settings::isTicked;
using settings::Option;

SettingsPages::SettingsPages(frmDocument &document) : m_document(document) {}

// Loading

void SettingsPages::LoadCentralSettings() {
    const ScopedValue loading(m_isLoading, true);
    bool isRead = false;
    QStringList unusable;
    m_document.perform([&] {
        try {
            m_document.readRole(); // first: it may mend settings
            const auto stored = VarnecConfWin::CentralValues();
            if (!stored) // what was read before still holds
                throw RunTimeError(edb().GetLastError(0), u"The settings could not be read"_s);
            m_isLoaded = false;
            m_stored = *stored;
            fillLists();
            Rows shown = m_stored;
            for (const QString &key : {u"ReportsCachePassword"_s, u"BackupsCompressionPassword"_s}) {
                if (!shown.contains(key))
                    shown.insert(key, InstallationPassword(key));
            }
            unusable = settings::showValues(&m_document, shown);
            showIssueCode(m_stored.value(u"Cons_Id_StCI"_s));
            showSession();
            m_shown.clear();
            for (const auto &[key, value] : entered())
                m_shown.insert(key, value);
            for (const QString &key : unusable)
                m_shown[key] = m_stored.value(key); // so what is entered now counts as a change
            m_isLoaded = isRead = true;
            m_document.showPage(m_document.page()); // without the error of a load before
            readServerFiles();
            m_document.settingsRead();
        } catch (const RunTimeError &error) {
            m_document.SetStatusText(u"Error: "_s + QString::fromUtf8(error.what()));
        }
    });
    enableOptions();
    if (isRead) {
        m_notifyScheduleChanged = false;
        m_document.MarkUnchanged();
    }
    if (isRead && !unusable.isEmpty()) {
        m_document.MarkChanged();
        m_document.SetStatusText(
            u"Unusable values of %1 are shown as their standard, which \"Apply\" stores."_s.arg(
                unusable.join(u", "_s)));
    }
}

void SettingsPages::readAgain(const QStringList &keys) {
    if (!m_isLoaded)
        return;
    const ScopedValue loading(m_isLoading, true);
    const Answers answers;
    for (const QString &key : keys) {
        const QString value = VarnecConfWin::ReadConfValue(u"CENTRAL"_s, key, u"0"_s);
        if (!answers.areAll())
            throw RunTimeError(edb().unanswered().error, key + u" could not be read"_s);
        settings::showValue(&m_document, key, value);
        m_shown[key] = value;
        if (m_stored.contains(key))
            m_stored[key] = value;
    }
    enableOptions();
}

void SettingsPages::fillLists() {
    const Answers answers;
    const auto refill = [this](const char *name, const QStringList &entries) {
        auto &list = settings::at<ui::ComboBox>(m_document, name);
        list.clear();
        list.addItems(entries);
    };
    QStringList intervals, seconds;
    for (int interval = 0; interval <= 10'000; interval += 100)
        intervals << QString::number(interval);
    for (int second = 1; second <= 60; ++second)
        seconds << QString::number(second);
    refill("cmbCheckMessagesEvery", intervals);
    refill("cmbPortCheckTimeOut", seconds);
    refill("cmbGeneric(0)", QStringList{{}} + timeZoneNames());
    const QStringList calculations = QStringList{{}} + columnTexts({.table = u"Calc"_s, .orderBy = u"Id"_s});
    refill("cmbERPInterfaceCmb(1)", calculations);
    refill("cmbERPInterfaceCmb(2)", calculations);
    m_issueCodes = {{}};
    QStringList issues{{}};
    for (EdbRows rows({.table = u"ComI"_s, .orderBy = u"Order"_s}); rows; rows.next()) {
        m_issueCodes << rows.text("Id");
        issues << rows.text("Id") + u'-' + rows.text("Desc");
    }
    refill("cmbId_StCI", issues);
    if (!answers.areAll())
        throw RunTimeError(edb().unanswered().error, u"The lists could not be read"_s);
}

// An issue code that was deleted stays until another one is chosen.
void SettingsPages::showIssueCode(const QString &id) {
    auto &list = settings::at<ui::ComboBox>(m_document, "cmbId_StCI");
    if (!m_issueCodes.contains(id)) {
        m_issueCodes << id;
        list.addItem(id);
    }
    list.setListIndex(int(m_issueCodes.indexOf(id)));
}

// What the log-in knows, and what belongs to no option.
void SettingsPages::showSession() {
    const ServerSession &session = m_document.session();
    auto &company = settings::at<ui::TextBox>(m_document, "txtCompanyIdentifier");
    company.setText(session.companyId());
    company.setLocked(true); // databases, services and folders are called by it
    settings::at<ui::TextBox>(m_document, "txtDBPort").setText(QString::number(session.account.port));
    settings::at<ui::TextBox>(m_document, "txtERPInterface(14)").setText(u"1"_s);
    settings::at<ui::TextBox>(m_document, "txtEnviVeriStart(0)")
        .setText(localform::shortDate(clockwork::localNow().addDays(-30)));
    settings::at<ui::TextBox>(m_document, "txtEnviVeriEnd")
        .setText(localform::shortDate(clockwork::localNow()));
    settings::at<ui::Label>(m_document, "lblGeneric(27)")
        .setCaption(u"* Export path: %1\\exp"_s.arg(paths::programFolder()));
}

// Neither keeps the other settings from being changed.
void SettingsPages::readServerFiles() {
    ServerSession &session = m_document.session();
    m_hasSupervisor = false;
    try {
        QHash<QString, QString> stored;
        const bool isThere = RegistryKeyExists(session, session.supervisorKey());
        settings::forEach([&](const Option &option, const settings::Group &) {
            if (option.form != Form::Registry || !isThere)
                return;
            const QString name = QString::fromLatin1(option.key);
            const QString value = ReadRegistryValue(session, name);
            if (!value.isEmpty())
                stored.insert(name, value);
        });
        settings::showValues(&m_document, stored, settings::Store::Supervisor);
        m_supervisor =
            isThere ? settings::enteredValues(&m_document, settings::Store::Supervisor) : settings::Values();
        m_hasSupervisor = true;
    } catch (const RunTimeError &error) {
        m_document.SetStatusText(u"The settings of the supervisor could not be read: "_s +
                                 QString::fromUtf8(error.what()));
    }
    PhpSettings php;
    const PhpOutcome outcome =
        session.isSilent()
            ? PhpOutcome{u"* Could not read php.ini: the server does not answer"_s}
            : ReadWebServerSettings(session, settings::textIn(m_document, "txtServer(11)"), php);
    m_hasWebServer = outcome.isDone;
    showWebServer(outcome);
    if (!outcome.isDone) {
        if (session.usesApi() && m_hasSupervisor) // else the same silence is told already
            m_document.SetStatusText(outcome.message);
        return;
    }
    m_timeZone = php.timeZone;
    m_sessionLifetime = QString::number(php.sessionLifetime);
    settings::showEntry(settings::at<ui::ComboBox>(m_document, "cmbGeneric(0)"), m_timeZone);
    settings::at<ui::TextBox>(m_document, "txtServer(8)").setText(m_sessionLifetime);
}

void SettingsPages::showWebServer(const PhpOutcome &outcome) {
    auto &label = settings::at<ui::Label>(m_document, "lblGeneric(68)");
    label.setCaption(outcome.message);
    label.setToolTipText(outcome.message);
    label.setForeColor(modCommon::GetThemeColor(0, outcome.isDone ? modCommon::BLACK : modCommon::RED));
}

void SettingsPages::reload() {
    if (m_isLoaded && !SaveSettings())
        return;
    ServerSession &session = m_document.session();
    if (session.hasApi() && !session.usesApi()) { // it didn't answer at the log-in
        const ui::WaitCursor waiting(&m_document);
        session.openApi();
    }
    LoadCentralSettings();
}

bool SettingsPages::syncsWithNimbra() const {
    return m_supervisor.contains({u"NimbraSyncActivated"_s, u"1"_s});
}

// Changes, and what follows from them

void SettingsPages::connectControls() {
    settings::forEach([this](const Option &option, const settings::Group &) { watch(option); });
    watchSince();
    watchReference(17, u"Prod"_s, u"Result"_s);
    watchReference(18, u"MTP2"_s, u"PSR relation"_s);
    enableOptions(); // nobody may take standards for settings that have not been read
}

void SettingsPages::watch(const Option &option) {
    const bool isSetting = *option.key || option.form == Form::Special;
    settings::Place place = settings::placeOf(QLatin1StringView(option.control));
    for (int box = 0; box < settings::boxesOf(option); ++box, ++place.index) {
        ui::Widget *control = m_document.find<ui::Widget>(place.name, place.index);
        auto *text = qobject_cast<ui::TextBox *>(control);
        if (text)
            SelectTextOnFocus(text);
        if (!isSetting)
            continue;
        const QString name = place.index < 0 ? place.name : u"%1(%2)"_s.arg(place.name).arg(place.index);
        const auto changed = [this, name] { react(name); };
        if (text) {
            connect(text, &ui::TextBox::changed, this, changed);
        } else if (auto *list = qobject_cast<ui::ComboBox *>(control)) {
            connect(list, &ui::ComboBox::changed, this, changed);
            if (place.name == "cmbGeneric"_L1) // its texts are longer than the box
                connect(list, &ui::ComboBox::changed, list, [list] { list->setToolTipText(list->text()); });
        } else {
            connect(control, &ui::Widget::clicked, this, changed);
        }
    }
}

// By the user, and by a load.
void SettingsPages::react(const QString &control) {
    if (control.startsWith("chkNotifyWeekDay"_L1) || control == "txtNotifyAt"_L1)
        m_notifyScheduleChanged = true;
    else if (control == "cmbLogDetail"_L1)
        m_logDetailChanged = true;
    else if (control == "chkGeneric(15)"_L1)
        m_bigDataAutoCalcSwitchedOn = isTicked(m_document, "chkGeneric(15)");
    if (m_isLoading || !m_isLoaded)
        return;
    if (control.startsWith("chk"_L1)) {
        enableOptions();
        fillDependent(control);
    }
    m_document.MarkChanged();
    remind(control);
}

// What has to be entered with a box that was just ticked.
void SettingsPages::fillDependent(const QString &control) {
    const auto fill = [this](const char *name, const QString &text) {
        auto &box = settings::at<ui::TextBox>(m_document, name);
        if (box.text().isEmpty())
            box.setText(text);
    };
    const QDateTime today(clockwork::localNow().date(), QTime(0, 0), Qt::UTC);
    if (control == "chkGeneric(15)"_L1 && isTicked(m_document, "chkGeneric(15)"))
        fill("txtEnviVeriStart(1)", localform::shortDate(today));
    if (!control.startsWith("chkERPInterface"_L1) || !isTicked(m_document, "chkERPInterface(0)"))
        return;
    if (isTicked(m_document, "chkERPInterface(1)")) {
        if (control == "chkERPInterface(1)"_L1)
            settings::at<ui::TextBox>(m_document, "txtERPInterface(7)").setText(settings::withSeconds(today));
        fill("txtERPInterface(7)", settings::withSeconds(today));
    }
    if (isTicked(m_document, "chkERPInterface(2)"))
        fill("txtERPInterface(12)", u"S"_s);
    if (isTicked(m_document, "chkERPInterface(3)"))
        fill("txtERPInterface(13)", u"R"_s);
}

void SettingsPages::remind(const QString &control) {
    if (control == "chkDbOptimize(15)"_L1 && isTicked(m_document, "chkDbOptimize(15)"))
        ui::messageBox(u"Warning: automatic update is still experimental. Use it at your own risk. It will "
                       "occur on server executing services, whereas manual update will occur on this "
                       "computer."_s,
                       ui::ExclamationIcon);
    const bool isCache = control == "chkBehav(13)"_L1;
    const bool hasPictures = isTicked(m_document, "chkBehav(34)");
    if (!isTicked(m_document, "chkBehav(13)") || (!isCache && (control != "chkBehav(34)"_L1 || !hasPictures)))
        return;
    ui::messageBox(hasPictures
                       ? u"Please remember to schedule the task in this computer and make it to be executed "
                         "by the Administrator user and mark it to execute only with an open session."_s
                       : u"Please remember to schedule the task in this computer."_s,
                   ui::InformationIcon);
}

// Buttons answer when they have something to do.
bool SettingsPages::isReady(const Option &option) const {
    const QLatin1StringView control(option.control);
    const bool isWebServer = control == "cmbGeneric(0)"_L1 || control == "txtServer(8)"_L1;
    return m_isLoaded && (!control.startsWith("cmd"_L1) || m_document.hasCommand(option.control)) &&
           (option.form != Form::Registry || m_hasSupervisor) && (!isWebServer || m_hasWebServer);
}

void SettingsPages::enableOptions() {
    settings::followBoxes(&m_document, [this](const Option &option) { return isReady(option); });
    const bool exports = isTicked(m_document, "chkBehav(28)") || isTicked(m_document, "chkBehav(34)");
    settings::at(m_document, "lblGeneric(27)")
        .setEnabled(m_isLoaded && exports && isTicked(m_document, "chkBehav(13)"));
}

void SettingsPages::watchSince() {
    auto *since = &settings::at<ui::TextBox>(m_document, "txtEnviVeriStart(1)");
    connect(since, &ui::Widget::gotFocus, this, [this] {
        if (m_isLoading || std::exchange(m_hasWarned, true))
            return;
        ui::messageBox(u"Please be aware that if you change this date and time and Big Data has not been "
                       "prepared correctly, some functions of the system could fail."_s,
                       ui::ExclamationIcon);
    });
    connect(since, &ui::Widget::lostFocus, this, [this, since] { m_hasWarned = hasKeys(*since); });
}

// An id of the ERP system's defaults must exist.
void SettingsPages::watchReference(int number, const QString &table, const QString &what) {
    auto *box = m_document.find<ui::TextBox>(u"txtERPInterface"_s, number);
    connect(box, &ui::Widget::lostFocus, this, [this, box, table, what] {
        const QString id = box->text();
        if (!m_isLoaded || hasKeys(*box))
            return;
        m_refusal.clear();
        if (id.isEmpty())
            return;
        m_document.perform([&] {
            const auto found =
                edb().query(u"SELECT COUNT(*) FROM %1 WHERE Id=?"_s.arg(sqlTable(table)), {id});
            if (!found)
                throw RunTimeError(edb().GetLastError(0), u"%1 %2 could not be looked up"_s.arg(what, id));
            if (found->text(0, 0).toInt() > 0)
                return;
            m_refusal = u"%1 %2 does not exist."_s.arg(what, id);
            m_document.SetStatusText(m_refusal);
            box->setText({});
            QMetaObject::invokeMethod(
                box, [box] { box->setFocus(); }, Qt::QueuedConnection);
        });
    });
}

} // namespace console
