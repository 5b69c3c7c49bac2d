// Saving: only what this person changed is written, and what has no row yet.
#include "console/confValues.h"
#include "console/document/RecoverySettings.h"
#include "console/document/SettingsPages.h"
#include "console/document/frmDocument.h"
#include "console/document/settingsRules.h"
#include "console/installation.h"
#include "console/server/serverFiles.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/db/VarnekLogWin.h"
#include "core/system/RunTimeError.h"
#include "core/system/ScopeGuard.h"
#include "core/system/SystemInfo.h"
#include "platform/ui/ComboBox.h"
#include "platform/ui/Dialogs.h"

using namespace Qt::StringLiterals;

namespace console {

static QString RestartNotice() {
    const QString notice = u"Restart services for changes to take effect."_s;
    return IsHostedServer(systemInfo().ComputerName())
               ? notice + u" Request tarsk support to restart Reports service."_s
               : notice;
}

bool SettingsPages::SaveSettings() {
    if (!m_document.isChanged())
        return true;
    if (!m_isLoaded) {
        m_document.SetStatusText(
            u"Nothing was saved: the settings have not been read completely. F5 reads them again."_s);
        return false;
    }
    if (const QString refusal = std::exchange(m_refusal, {}); !refusal.isEmpty()) {
        m_document.SetStatusText(refusal);
        return false;
    }
    if (ui::messageBox(u"Save changes?"_s, ui::YesNoButtons + ui::QuestionIcon, u"Confirm"_s) !=
            ui::AnswerYes ||
        !ValidateSettings())
        return false;
    return m_document.perform([this] {
        m_hasWritten = false;
        try {
            save();
        } catch (const RunTimeError &error) {
            m_document.SetStatusText(
                (m_hasWritten ? u"Not everything is saved: "_s : u"Nothing was saved: "_s) +
                QString::fromUtf8(error.what()));
        }
    }) && !m_document.isChanged();
}

bool SettingsPages::ValidateSettings(const QString &name) {
    m_document.SetStatusText(u"Validating values."_s);
    QSet<QString> ready;
    settings::forEach([&](const settings::Option &option, const settings::Group &) {
        if (isReady(option) && QLatin1StringView(option.control).startsWith(name))
            ready.insert(QString::fromLatin1(option.control));
    });
    // A company that was made elsewhere may have any name, and keeps it.
    const QString company = m_shown.value(u"ClientInfo_Name"_s);
    if (!company.isEmpty() && settings::textIn(m_document, "txtClientInfo(0)") == company)
        ready.remove(u"txtClientInfo(0)"_s);
    const auto fault =
        settings::firstFault(&m_document, [&](const QString &control) { return ready.contains(control); });
    if (!fault) {
        m_document.SetStatusText(u"Values validated."_s);
        return true;
    }
    using settings::Telling;
    const int icon = fault->telling == Telling::Stop ? ui::StopIcon : ui::ExclamationIcon;
    if (fault->telling == Telling::BeforePage)
        ui::messageBox(fault->message, icon);
    m_document.reveal(fault->entry);
    if (fault->telling != Telling::BeforePage)
        ui::messageBox(fault->message, icon);
    return false;
}

settings::Values SettingsPages::entered() const {
    settings::Values values = settings::enteredValues(&m_document);
    const int issue = settings::at<ui::ComboBox>(m_document, "cmbId_StCI").listIndex();
    values.append({u"Cons_Id_StCI"_s, m_issueCodes.value(issue)});
    return values;
}

bool SettingsPages::isChangedHere(const std::pair<QString, QString> &value) const {
    return m_shown.value(value.first) != value.second;
}

// Somebody may have stored another value since this document was read. The first who saves also stores the
// standards that all have seen.
QStringList SettingsPages::changedByOthers(const settings::Values &values, const Rows &stored) const {
    QStringList keys;
    for (const auto &value : values) {
        const QString now = stored.value(value.first);
        const bool isAsSeen = now == m_stored.value(value.first) || now == m_shown.value(value.first);
        if (isChangedHere(value) && !isAsSeen && now != value.second)
            keys << value.first;
    }
    return keys;
}

settings::Values SettingsPages::changes(const settings::Values &values, const Rows &stored) const {
    settings::Values rows;
    for (const auto &value : values) {
        const auto &[key, entry] = value;
        // Without a row, the server's programs have a password of their own.
        const bool isUnknownPassword =
            entry.isEmpty() && (key == "ReportsCachePassword"_L1 || key == "BackupsCompressionPassword"_L1);
        const bool isMissing = !stored.contains(key) && !isUnknownPassword;
        // Any number ticks this box; its readers know one bit.
        const bool isUnusual =
            key == "AllowRatiosHigherThan100"_L1 && stored.value(key) == m_stored.value(key);
        if (isMissing || ((isChangedHere(value) || isUnusual) && stored.value(key) != entry))
            rows.append(value);
    }
    if (m_notifyScheduleChanged)
        rows.append({u"NotifyAlertsLast"_s, {}});
    if (m_logDetailChanged) {
        const auto detail = std::ranges::find(values, u"LogDetail"_s, &std::pair<QString, QString>::first);
        rows.append({u"LogDetailHighSetLastDate"_s,
                     detail->second.toInt() < 2 ? VarnekUtiCommon::GetNowStamp() : QString()});
    }
    return rows;
}

static qint64 writeRows(const settings::Values &rows) {
    QStringList places;
    QVariantList values;
    for (const auto &[key, value] : rows) {
        places << u"('CENTRAL',?,?)"_s;
        values << key << (value.isNull() ? u""_s : value);
    }
    return edb().execute(u"INSERT INTO z9conf (Id_Devi,Var,Val) VALUES %1 "
                         "ON DUPLICATE KEY UPDATE Val=VALUES(Val)"_s.arg(places.join(u',')),
                         values);
}

// Row by row after a refusal, which is the fault of one of them. The keys of those that the server doesn't
// take.
QStringList SettingsPages::write(const settings::Values &rows) {
    QStringList refused;
    for (const auto &row : rows) {
        if (writeRows({row}) >= 0) {
            m_hasWritten = true;
            continue;
        }
        if (!edb().canWrite())
            throw RunTimeError(edb().writeError().number, edb().writeError().text);
        refused << row.first;
    }
    return refused;
}

// Of two servers that follow each other, each has its own place and role: these don't travel with its log.
// Who may not say so stores them as all others.
QStringList SettingsPages::writeOfServer(const settings::Values &rows) {
    if (rows.isEmpty())
        return {};
    const ScopedValue canBeChanged(m_document.session().refusal, QString());
    edb().execute(u"SET SESSION sql_log_bin=0"_s);
    const QStringList refused = write(rows);
    edb().execute(u"SET SESSION sql_log_bin=1"_s);
    return refused;
}

// What the servers do changes with the command beside the role. Empty: nothing speaks against saving.
QString SettingsPages::refusalOfRole(const settings::Values &values, const Rows &stored) const {
    const Rows entered(values.begin(), values.end());
    const bool isActive = entered.value(u"RecoveryActive"_s) == "1"_L1;
    if (isActive && entered.value(u"RecoveryRole"_s) != stored.value(u"RecoveryRole"_s, u"0"_s))
        return u"Nothing was saved: the role of this server changes with \"Apply\" below it."_s;
    return !isActive && m_document.session().isSlave()
               ? u"Nothing was saved: this server follows the master. Start it as master first."_s
               : QString();
}

void SettingsPages::save() {
    const settings::Values values = entered(); // all of them, before the first is written
    m_document.SetStatusText(u"Saving values..."_s);
    settings::Values rows, shared, ofServer;
    bool isWritten = false;
    {
        const bool isSlave = m_document.session().isSlave();
        std::optional<DbTransaction> change;
        if (!isSlave)
            change.emplace();
        const auto stored = VarnecConfWin::CentralValues(!isSlave);
        if (!stored)
            throw RunTimeError(edb().GetLastError(0), u"The server does not answer"_s);
        const QStringList others = changedByOthers(values, *stored);
        if (!others.isEmpty()) {
            for (const QString &key : others)
                m_stored[key] = stored->value(key);
            m_document.SetStatusText(u"Nothing was saved: somebody else has changed %1 meanwhile. \"Apply\" "
                                     "again stores your values."_s.arg(others.join(u", "_s)));
            return;
        }
        if (const QString refusal = refusalOfRole(values, *stored); !refusal.isEmpty())
            return m_document.SetStatusText(refusal);
        rows = changes(values, *stored);
        const auto ofAll = [](const auto &row) { return !row.first.startsWith("Recovery"_L1); };
        const auto first = std::stable_partition(rows.begin(), rows.end(), ofAll);
        ofServer = settings::Values(first, rows.end());
        shared = settings::Values(rows.begin(), first);
        if (isSlave) {
            if (std::ranges::any_of(shared, [this](const auto &row) { return isChangedHere(row); }))
                throw RunTimeError(readOnlyServer, m_document.session().refusal);
            shared.clear();
            rows = ofServer;
        }
        isWritten = shared.isEmpty() || writeRows(shared) >= 0;
        if (change && isWritten)
            change->commit();
        m_hasWritten = isWritten && !shared.isEmpty();
    }
    const QStringList refused = (isWritten ? QStringList() : write(shared)) + writeOfServer(ofServer);
    for (const auto &[key, value] : rows) {
        if (!refused.contains(key))
            m_stored[key] = m_shown[key] = value;
    }
    if (refused.isEmpty() || rows.size() > refused.size())
        VarnekLogWin::WriteLogRecord(VarnekLogWin::Normal, u"SaveChanges"_s,
                                     u"Configuration was changed by user "_s +
                                         m_document.session().account.user);
    m_notifyScheduleChanged = m_notifyScheduleChanged && refused.contains("NotifyAlertsLast"_L1);
    m_logDetailChanged = m_logDetailChanged && refused.contains("LogDetailHighSetLastDate"_L1);
    m_document.part<RecoverySettings>().ApplyRecoveryStartTypes(false);
    if (m_bigDataAutoCalcSwitchedOn && !m_document.session().isSlave())
        markChangesForBigData();
    QStringList problems = saveServerFiles();
    if (!refused.isEmpty())
        problems.prepend(u"Not saved: "_s + refused.join(u", "_s));
    if (!problems.isEmpty())
        m_document.SetStatusText(problems.join(u". "_s));
    else
        tellSaved();
}

void SettingsPages::tellSaved() {
    m_document.MarkUnchanged();
    QString status = u"Values saved. "_s + RestartNotice();
    if (!m_hasSupervisor)
        status += u" The supervisor's settings were not read and stay as they are."_s;
    m_document.SetStatusText(status);
}

// What changed before that date is taken as prepared. A server with the changes of many years has to answer
// in time: it gets them in portions.
void SettingsPages::markChangesForBigData() {
    constexpr qint64 portion = 50'000;
    const QString since = settings::textIn(m_document, "txtEnviVeriStart(1)");
    const QString stamp = VarnekUtiCommon::DateToStamp(VarnekUtiCommon::ParseDateText(since, true));
    const auto ids = edb().query(u"SELECT MIN(ID),MAX(ID) FROM z9chan WHERE DateTimeStart<?"_s, {stamp});
    if (!ids)
        throw RunTimeError(edb().GetLastError(0), u"Big Data could not be prepared"_s);
    const qint64 last = ids->text(0, 1).toLongLong();
    for (qint64 id = ids->text(0, 0).toLongLong(); id <= last; id += portion) {
        if (edb().execute(u"UPDATE z9chan SET BIGDATA=1 WHERE ID>=? AND ID<? AND DateTimeStart<?"_s,
                          {id, id + portion, stamp}) < 0)
            throw RunTimeError(edb().writeError().number, edb().writeError().text);
    }
    m_bigDataAutoCalcSwitchedOn = false;
}

// What went wrong. Only what was read is written.
QStringList SettingsPages::saveServerFiles() {
    QStringList problems;
    ServerSession &session = m_document.session();
    if (m_hasSupervisor) {
        const settings::Values values = settings::enteredValues(&m_document, settings::Store::Supervisor);
        try {
            for (qsizetype i = 0; i < values.size(); ++i) {
                if (m_supervisor.isEmpty() || m_supervisor[i] != values[i])
                    WriteRegistryValue(session, values[i].first, values[i].second);
            }
            m_supervisor = values;
        } catch (const RunTimeError &error) {
            problems << u"The supervisor's settings could not be saved: "_s + QString::fromUtf8(error.what());
        }
    }
    const QString timeZone = settings::at<ui::ComboBox>(m_document, "cmbGeneric(0)").text();
    const QString lifetime = settings::textIn(m_document, "txtServer(8)");
    if (!m_hasWebServer || (timeZone == m_timeZone && lifetime == m_sessionLifetime))
        return problems;
    const PhpOutcome outcome = WriteWebServerSettings(session, settings::textIn(m_document, "txtServer(11)"),
                                                      {timeZone, settings::wholeNumber(lifetime)});
    showWebServer(outcome);
    if (outcome.isDone) {
        m_timeZone = timeZone;
        m_sessionLifetime = lifetime;
    } else {
        problems << outcome.message;
    }
    return problems;
}

} // namespace console
