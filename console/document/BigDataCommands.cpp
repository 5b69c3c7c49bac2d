#include "console/document/BigDataCommands.h"

#include "console/company/machineLists.h"
#include "console/document/SettingsPages.h"
#include "console/document/frmDocument.h"
#include "console/document/predictions.h"
#include "console/server/taskLaunch.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "core/system/RunTimeError.h"
#include "platform/clock.h"
#include "platform/regional.h"
#include "platform/ui/CheckBox.h"
#include "platform/ui/Dialogs.h"
#include "platform/ui/TextBox.h"

using namespace Qt::StringLiterals;
using VarnekUtiCommon::DateToStamp;
using VarnekUtiCommon::ParseDateText;
using VarnekUtiCommon::StampToDate;

namespace console {

using settings::isTicked;
using settings::textIn;

void BigDataCommands::connectControls() {
    addCommand("cmdEnvisionVerify(0)", &BigDataCommands::VerifyPredictions);
    addCommand("cmdEnvisionVerify(1)", &BigDataCommands::PrepareBigData);
    addCommand("cmdEnvisionVerify(2)", &BigDataCommands::RunEnvision);
}

void BigDataCommands::addCommand(const char *button, void (BigDataCommands::*command)()) {
    m_document.addCommand(button, [this, command] {
        try {
            (this->*command)();
        } catch (const RunTimeError &error) {
            ui::messageBox(QString::fromUtf8(error.what()), ui::StopIcon);
        }
    });
}

// Preparing

// As it is stored; letter case doesn't count here. Empty: there is none.
static QString machineNamed(const QString &typed) {
    QStringList ids;
    modCentralWin::BuildMachinesQuery({}, ids, true);
    const auto found = std::ranges::find_if(
        ids, [&](const QString &id) { return id.compare(typed, Qt::CaseInsensitive) == 0; });
    return found == ids.end() ? QString() : *found;
}

// The stamp of what was typed; empty: nothing, or no date with a time, which the person is told.
static QString askForMoment(const QString &prompt, const QString &title, const QString &proposal) {
    const QString typed = ui::inputBox(prompt, title, proposal).trimmed();
    if (typed.isEmpty())
        return {};
    if (VarnekUtiCommon::IsValidValue(typed, VarnekUtiCommon::DateTimeWithSecondsValue)) {
        const QDateTime moment = ParseDateText(typed, true);
        if (moment.date() != clockwork::emptyDate().date()) // else it is a time alone
            return DateToStamp(moment);
    }
    ui::messageBox(u"Date time entered is not valid."_s, ui::ExclamationIcon);
    return {};
}

void BigDataCommands::PrepareBigData() {
    if (!m_document.settingsPages().SaveSettings())
        return;
    const QString typed =
        ui::inputBox(u"Process Id? (indicate one or leave blank for all)"_s, u"Process"_s).trimmed();
    const QString machine = machineNamed(typed);
    if (!typed.isEmpty() && machine.isEmpty()) {
        ui::messageBox(u"Process id not found."_s, ui::ExclamationIcon);
        return;
    }
    const BigDataBounds bounds = GetBigDataBounds(machine);
    const QString since = textIn(m_document, "txtEnviVeriStart(1)");
    const QString start = !bounds.start.isEmpty() ? settings::withSeconds(StampToDate(bounds.start))
                          : since.isEmpty()       ? QString()
                                                  : settings::withSeconds(ParseDateText(since, true));
    const QString from = askForMoment(u"Date time since?"_s, u"Since"_s, start);
    if (from.isEmpty())
        return;
    const QString to = askForMoment(
        u"Date time to?"_s, u"To"_s,
        settings::withSeconds(bounds.end.isEmpty() ? clockwork::localNow() : StampToDate(bounds.end)));
    if (to.isEmpty())
        return;
    bool isRunning = false;
    QString error;
    const bool isLaunched = modLaunchBigData::LaunchBigData(
        m_document.session(),
        {.realTimeDays = settings::wholeNumber(textIn(m_document, "txtRealTimeDays")),
         .machine = machine,
         .from = from,
         .to = to,
         .breaksOnNewShift = isTicked(m_document, "chkBehav(1)"),
         .generatesStates = isTicked(m_document, "chkBehav(0)"),
         .checksStates = isTicked(m_document, "chkBehav(3)")},
        isRunning, error);
    if (isLaunched)
        ui::messageBox(u"Big Data preparation task was launched correctly."_s, ui::InformationIcon);
    else if (isRunning)
        ui::messageBox(u"Another Big Data preparation is in process. Please wait for it to finish before "
                       "starting another one."_s,
                       ui::ExclamationIcon);
    else
        m_document.SetStatusText(error);
}

// Trying

void BigDataCommands::RunEnvision() {
    const QString typed = ui::inputBox(u"Date and time to predict failure?"_s, u"Date and Time"_s,
                                       settings::withSeconds(clockwork::localNow()));
    if (typed.isEmpty())
        return;
    const auto moment = localform::toDate(typed);
    if (!moment) {
        ui::messageBox(u"Date and time not valid."_s, ui::StopIcon);
        return;
    }
    const QString machine = ui::inputBox(u"Process Id?"_s, u"Process Id"_s);
    if (machine.isEmpty())
        return;
    if (modLaunch::LaunchEnvision(m_document.session(),
                                  {.includeIdle = isTicked(m_document, "chkGeneric(16)"),
                                   .includeResults = isTicked(m_document, "chkGeneric(17)"),
                                   .excludedFailures = textIn(m_document, "txtServer(26)"),
                                   .moment = DateToStamp(*moment),
                                   .machine = machine,
                                   .limit = settings::wholeNumber(textIn(m_document, "txtEnvisionLimit"))}))
        ui::messageBox(u"Envision was launched successfully. Progress is being shown in logs in very high "
                       "detail."_s,
                       ui::InformationIcon);
    else
        ui::messageBox(u"Envision could not be launched. Please contact technical support."_s, ui::StopIcon);
}

// Verifying

void BigDataCommands::VerifyPredictions() {
    if (!m_document.settingsPages().ValidateSettings())
        return;
    QStringList stamps;
    for (const char *entry : {"txtEnviVeriStart(0)", "txtEnviVeriEnd"}) {
        const auto date = localform::toDate(textIn(m_document, entry));
        if (!date) {
            ui::messageBox(u"Date format is not valid."_s, ui::StopIcon);
            settings::at<ui::TextBox>(m_document, entry).setFocus();
            return;
        }
        stamps << DateToStamp(*date);
    }
    const PredictionReport report =
        verifyPredictions(stamps[0], stamps[1], settings::wholeNumber(textIn(m_document, "txtServer(37)")));
    if (report.predicted == 0) {
        ui::messageBox(u"No 'Not Notified' predictions found."_s, ui::InformationIcon);
        return;
    }
    const auto successesOf = [&](int all) {
        return u"%1 (%2 %)"_s.arg(
            QString::number(report.successes),
            localform::fixedText(modCommon::SafeDivide(100.0 * report.successes, all), 2));
    };
    const auto moment = [](const QString &stamp) { return localform::dateText(StampToDate(stamp)); };
    ui::messageBox(QStringList{u"Predictions from %1 to %2: "_s.arg(moment(report.from), moment(report.to)),
                               u"Total failures: "_s + QString::number(report.failures),
                               u"Predicted: "_s + QString::number(report.predicted),
                               u"Successes over predictions: "_s + successesOf(report.predicted),
                               u"Successes over failures: "_s + successesOf(report.failures)}
                       .join(u"\r\n"_s),
                   ui::InformationIcon);
}

} // namespace console
