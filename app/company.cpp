#include "app/company.h"
#include "app/frmMain.h"
#include "app/questions.h"
#include "comm/VarnekBuff.h"
#include "comm/waitingChanges.h"
#include "core/common/modCommon.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/localstore/modDatabases.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "core/system/ProgramVersion.h"
#include "core/system/RunTimeError.h"
#include "core/ui/colors.h"
#include "core/ui/formSize.h"
#include "core/ui/gridFonts.h"
#include "data/VarnekDev_messages.h"
#include "data/machine/Devi.h"
#include "platform/ui/Dialogs.h"

#include <QTimer>

using namespace Qt::StringLiterals;

namespace modGUI_Uti {
namespace {

QString versionText(const QString &version, int build) {
    return version + u" build "_s + QString::number(build);
}

bool connectTo(const QString &host, int port, bool &forceToUpdate, QString &error) {
    if (edb().BolOnlyOffline())
        return true;
    QString version;
    int build = 0;
    edb().InitializeWin(host, port, program().company.CurrentCompanyId, version, build, forceToUpdate, error);
    if (!error.isEmpty() && StartFromCopies()) {
        error.clear();
        return true;
    }
    if (!error.isEmpty()) {
        if (!forceToUpdate)
            ui::messageBox(VarnekLan::GetMessageText(u"ERROR"_s, error), ui::StopIcon);
        return false;
    }
    const QString ownVersion = programversion::version.toString();
    if (version == ownVersion && build == programversion::build)
        return true;
    error = VarnekLan::GetMessageText(u"VersionMisMatch"_s, versionText(ownVersion, programversion::build),
                                      versionText(version, build));
    forceToUpdate = true;
    return false;
}

// The company may have other texts than the last one. Copies of its tables may be as old as the files.
void updateLanguages() {
    if (!edb().BolOnlyOffline() &&
        VarnecPDB::PdbGetValue(u"Opt0"_s, u"LanguagesUpdate"_s, u"1"_s).toInt() != 0 &&
        VarnekLan::UpdateLanguageFiles()) {
        VarnecPDB::PdbSetValue(u"Opt0"_s, u"LanguagesUpdate"_s, u"0"_s);
        VarnekLan::SetDefaultLanguage(); // the windows that come now show them
    }
}

bool chooseDevice(QString &error) {
    Devi device;
    device.SetDefaults();
    // As the windows look now, until the terminal's own settings are known.
    device.Resize = quint8(program().device.Resize);
    device.Theme = quint8(program().device.Theme);
    SetCurrentDevice(device);
    const QString unnamed = u"INIT"_s; // as each new computer is called
    const QString former = VarnecPDB::PdbGetValue(u"Opti"_s, u"DeviceName"_s, unnamed);
    const QStringList devices = Devi::LoadId();
    program().device.CurrentDeviceId =
        former == unnamed || devices.contains(former) ? former : Devi::NewName(former);
    if (!SelectDevice(devices, error)) {
        if (error.isEmpty())
            error = VarnekLan::TranslateText(u"DeviceUnknown"_s);
        return false;
    }
    return true;
}

// The terminal's own settings, with size and colours as they were chosen here.
void useDeviceSettings() {
    Devi device;
    if (!record::loadById(program().device.CurrentDeviceId, device))
        device.SetDefaults();
    const QString resize = VarnecPDB::PdbGetValue(u"Opti"_s, u"Resize"_s);
    if (!resize.isEmpty() && device.AllowMin != 0)
        device.Resize = quint8(resize.toInt());
    // By day or by night, as somebody has chosen it here.
    const QString theme = VarnecPDB::PdbGetValue(u"Opti"_s, u"Theme"_s);
    if (!theme.isEmpty())
        device.Theme = quint8(modCommon::SchemeWith(device.Theme, modCommon::IsDarkScheme(theme.toInt())));
    const int formerSize = program().device.Resize;
    SetCurrentDevice(device);
    ChangeTheme(device.Theme);
    if (device.Resize != formerSize) {
        modMain::InitGridFonts();
        RescaleAllForms();
    }
}

// What the opening leaves for later.
std::function<void()> rest;

} // namespace

void FinishOpening() {
    if (const auto steps = std::exchange(rest, {}))
        steps();
}

bool StartFromCopies() {
    if (!Devi::WorksOffline(VarnecPDB::PdbGetValue(u"Opti"_s, u"DeviceName"_s)))
        return false;
    edb().setBolOnlyOffline(true);
    return true;
}

bool OpenCompany(const QString &companyId, const QString &host, int port, const QString &demoDateTime,
                 bool &forceToUpdate, QString &error) {
    program().enterCompany(companyId);
    try {
        if (!connectTo(host, port, forceToUpdate, error))
            return false;
        const QString database = columnTexts({.table = u"Conf"_s,
                                              .fields = u"Val"_s,
                                              .where = u"Id_Devi='CENTRAL' AND Var='DatabaseId'"_s},
                                             u"Val"_s)
                                     .value(0);
        if (!edb().BolOnlyOffline() && !modDatabases::KeepApart(companyId, database, error))
            return false;
        updateLanguages();
        // Before the choice of the terminal, which is stored there.
        modDatabases::CheckOptions(true);
        if (!chooseDevice(error))
            return false;
        VarnekBuff::PrepareBuffer();
        modDatabases::LoadOptions();
        edb().setLngTimeOut(program().options->PortCheckTimeOut);
        useDeviceSettings();
        rest = [demoDateTime] {
            the<frmMain>().useCompany(demoDateTime);
            the<frmMain>().link().PortCommOpen();
        };
        // The main window takes its time: at the start it is made when the log-in window is there.
        constexpr int untilLogIn = 50; // milliseconds
        if (frmMain::ifLoaded())
            FinishOpening();
        else
            QTimer::singleShot(untilLogIn, &FinishOpening);
        VarnekDev::SetThisDeviceName(program().device.CurrentDeviceId, true);
        waitingChanges::repeat(); // the last run may have been cut off
        return true;
    } catch (const RunTimeError &failure) {
        error = QString::fromUtf8(failure.what());
        ui::messageBox(VarnekLan::GetMessageText(u"ERROR"_s, error), ui::StopIcon);
        return false;
    }
}

void ResetCompany() {
    rest = {};
    // First: its link may still store messages.
    if (frmMain *main = frmMain::ifLoaded())
        main->leaveCompany();
    program().company.CurrentCompanyId.clear();
    program().company.LocalFolder.clear();
}

bool SelectDevice(const QStringList &devices, QString &error) {
    QString &device = program().device.CurrentDeviceId;
    if (devices.isEmpty()) {
        error += u'-' + VarnekLan::GetMessageText(u"12"_s, VarnekLan::TranslateText(u"Devices"_s),
                                                  VarnekLan::TranslateText(u"open"_s));
        return false;
    }
    if (devices.size() == 1) {
        device = devices.first();
        return true;
    }
    if (devices.contains(device))
        return true;
    device.clear();
    const auto chosen = questions::choose(u"lblMyDevice"_s, devices);
    if (!chosen || chosen->isEmpty()) {
        error = VarnekLan::TranslateText(u"DeviceNotChosen"_s);
        return false;
    }
    device = *chosen;
    return true;
}

} // namespace modGUI_Uti
