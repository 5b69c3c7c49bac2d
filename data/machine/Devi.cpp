#include "data/machine/Devi.h"

#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/localstore/VarnecPDB.h"
#include "core/localstore/modDatabases.h"
#include "core/system/ProgramState.h"
#include "core/system/sides.h"
#include "data/area/DeLi.h"
#include "data/area/DeMa.h"
#include "data/belongings.h"
#include "data/machine/TaDe.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

std::function<void()> hideMessageWindow;

namespace {

const QString formerNames = u"FORMER TERMINALS"_s; // of a device, among the settings

Devi &currentDevice() {
    static sides::Copied<Devi> device;
    return *device;
}

// An empty list narrows nothing: no answer must not pass for one.
bool readAssignments(Devi &device) {
    device.Lines = DeLi::LoadLines(device.Id).join(u',');
    if (!wasAnswered())
        return false;
    device.Processes = DeMa::Load(device.Id).join(u',');
    return wasAnswered();
}

QString mark(int flag) {
    return flag == 1 ? u"X"_s : QString();
}

QString rowText(const Devi &device, const QString &lines, const QString &machines) {
    const auto number = [](int value) { return QString::number(value); };
    return QStringList{device.Id,
                       mark(device.KI),
                       mark(device.Superv),
                       mark(device.HideHelp),
                       mark(device.AdminExits),
                       mark(device.Demo),
                       number(device.NoKeyb),
                       lines,
                       machines,
                       number(device.AutoLogOut),
                       number(2 - device.LogDetail),
                       number(device.DefRatio),
                       number(device.FDOW),
                       number(device.DataType),
                       device.DataCust,
                       mark(device.AllowMin),
                       number(device.Resize),
                       number(device.Login),
                       device.Mac,
                       device.Url,
                       number(device.VisType),
                       number(device.ScrWait),
                       number(device.ScrPresent),
                       mark(device.PreselectTeam),
                       number(device.Theme),
                       number(device.PeriodToShow)}
               .join(u'\t') +
           u'\t';
}

} // namespace

const Devi &CurrentDevice() {
    return currentDevice();
}

void SetCurrentDevice(const Devi &device) {
    currentDevice() = device;
    DeviceState &state = program().device;
    state.Lines = device.Lines;
    state.Processes = device.Processes;
    state.Theme = device.Theme;
    state.Resize = device.Resize;
    state.HideHelp = device.HideHelp != 0;
}

// --- Reading

QString Devi::Properties() {
    return u"id,ki,supervise,hidehelp,adminexits,demo,nokeyb,area,process,autologout,logdetail,defratio,fdow,"
           u"datatype,"
           "datacust,allowmin,resize,login,mac,url,vistype,scrwait,scrpresent,preselectteam,theme,periodtoshow"_s
               .replace(u',', u'\t');
}

QStringList Devi::LoadId() {
    return columnTexts({.table = u"Devi"_s, .fields = u"Id"_s});
}

QString Devi::NewName(const QString &former) {
    return columnTexts({.table = u"Conf"_s,
                        .fields = u"Val"_s,
                        .where = u"Id_Devi=%1 AND Var=%2 AND Val IN (SELECT Id FROM z9devi)"_s.arg(
                            sqlText(formerNames), sqlText(former))},
                       u"Val"_s)
        .value(0);
}

QStringList Devi::Load() {
    const auto lines = DeLi::LinesByDevice();
    const auto machines = DeMa::MachinesByDevice();
    QStringList rows;
    for (const Devi &device : record::load<Devi>({.table = u"Devi"_s}))
        rows << rowText(device, lines.value(device.Id).join(u','), machines.value(device.Id).join(u','));
    return rows;
}

bool Devi::GetRecord(const QString &id) {
    return record::loadById(id, *this) && readAssignments(*this);
}

bool Devi::LoadReta(const QString &device, const QString &machine, const QString &person) {
    RetaSet = TaDe::LoadByDeviAndMach(device, machine, person);
    return !RetaSet.isEmpty();
}

// --- This terminal

void Devi::SetDefaults() {
    AdminExits = 0;
    AllowMin = 1;
    AutoLogOut = 0;
    DataCust.clear();
    DataType = 0;
    DefRatio = 0;
    Demo = 0;
    FDOW = 0;
    HideHelp = 0;
    KI = 0;
    LogDetail = 2;
    Login = 0;
    NoKeyb = 1;
    Resize = 0;
    Superv = 0;
}

bool Devi::WorksOffline(const QString &device) {
    RecordFile copy;
    if (!VarnecPDB::OpenPdbTable(copy, u"Devi"_s, false, RecordFile::Read))
        return false;
    // A company's only terminal was never asked for its name.
    const bool isKnown = copy.count() == 1 ? copy.first() : copy.find(copy.columnIndex(u"Id"), device);
    return isKnown && copy.text(u"KI") != u"0";
}

void Devi::DevicesUpdate() {
    DeviceState &state = program().device;
    EdbRows rows({.table = u"Devi"_s});
    // Settings that were read before outlive an outage of the server.
    const bool keep = rows.failed() && !CurrentDevice().Id.isEmpty();
    if (!keep) {
        state.DeviceIdList.clear();
        state.DeviceKIList.clear();
    }
    if (!rows && !keep) {
        Devi device = CurrentDevice();
        device.SetDefaults();
        SetCurrentDevice(device);
    }
    bool found = false;
    for (; rows; rows.next()) {
        const QString id = rows.text("Id");
        state.DeviceIdList << id;
        state.DeviceKIList << quint8(rows.integer("KI"));
        Devi device;
        if (id != state.CurrentDeviceId || !record::read(rows.number(), device) || !readAssignments(device))
            continue;
        found = true;
        // Chosen on this terminal, and stay so.
        device.Resize = CurrentDevice().Resize;
        device.Theme = quint8(state.Theme);
        SetCurrentDevice(device);
        state.KI = device.KI != 0;
        state.LogDetail = device.LogDetail;
    }
    if (found && (edb().BolOnline() || !state.KI))
        modDatabases::KeepCopies(state.KI);
    if (state.KI || (found && edb().BolOnlyOffline()))
        edb().setBolOnlyOffline(state.KI);
    if (!state.KI && hideMessageWindow)
        hideMessageWindow();
}

// --- Changes

bool Devi::Insert(const QString &lines, const QString &machines, QString *error) const {
    return runInTransaction(
        [&] {
            return record::sendNew(*this, error) && DeLi::Update(Id, lines, false) &&
                   DeMa::Update(Id, lines, machines, false);
        },
        error);
}

bool Devi::NoteName(const QString &given, const QString &former, QString *error) {
    const QString subject = u"Upd Conf "_s + given;
    const auto ofFormer = [](ChangeRecord change, const QString &column, const QString &name) {
        return change.where(u"Id_Devi"_s, formerNames).where(column, name);
    };
    return VarnekCom::SendChange(subject, ofFormer(ChangeRecord::remove(u"Conf"_s), u"Var"_s, given),
                                 error) &&
           (former.isEmpty() ||
            (VarnekCom::SendChange(
                 subject, ofFormer(ChangeRecord::update(u"Conf"_s).setKey(u"Val"_s, given), u"Val"_s, former),
                 error) &&
             VarnekCom::SendChange(
                 subject, ChangeRecord::insert(u"Conf"_s).key(formerNames).key(former).key(given), error)));
}

bool Devi::Delete(const QString &id) {
    return runInTransaction(
        [&] { return belongings::remove(belongings::Of::Terminal, id) && record::sendRemoval<Devi>(id); });
}
