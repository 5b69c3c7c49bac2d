#include "data/machine/Devi.h"

#include "comm/VarnekCom.h"
#include "core/db/runInTransaction.h"
#include "core/system/ProgramState.h"
#include "data/area/peli.h"
#include "data/machine/Mach.h"
#include "data/machine/TaDe.h"

using namespace Qt::StringLiterals;

std::function<void()> hideMessageWindow;

namespace {

Devi &currentDevice() {
    static Devi device;
    return device;
}

// What is assigned to terminals: by terminal, a comma list. One terminal, or all.
QHash<QString, QString> assignments(const QString &table, const QString &column, const QString &device) {
    QHash<QString, QString> lists;
    for (EdbRows rows(
             {.table = table, .where = device.isEmpty() ? QString() : u"Id_Devi="_s + sqlText(device)});
         rows; rows.next()) {
        QString &list = lists[rows.text("Id_Devi")];
        list += (list.isEmpty() ? u""_s : u","_s) + rows.text(column);
    }
    return lists;
}

void readAssignments(Devi &device) {
    device.Lines = assignments(u"DeLi"_s, u"Id_Line"_s, device.Id).value(device.Id);
    device.Processes = assignments(u"DeMa"_s, u"Id_Mach"_s, device.Id).value(device.Id);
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

bool sendAssignments(const QString &table, const QString &device, const QStringList &ids) {
    const QString subject = table + u' ' + device;
    if (!VarnekCom::SendChange(u"Del "_s + subject, ChangeRecord::remove(table).where(u"Id_Devi"_s, device)))
        return false;
    return std::all_of(ids.begin(), ids.end(), [&](const QString &id) {
        return VarnekCom::SendChange(u"New "_s + subject, ChangeRecord::insert(table).key(device).key(id));
    });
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
}

// --- Reading

QString Devi::Properties() {
    return u"id,ki,supervise,hidehelp,adminexits,demo,nokeyb,area,process,autologout,logdetail,defratio,fdow,"
           u"datatype,"
           "datacust,allowmin,resize,login,mac,url,vistype,scrwait,scrpresent,preselectteam,theme,periodtoshow"_s
               .replace(u',', u'\t');
}

QStringList Devi::LoadId() {
    QStringList ids;
    for (EdbRows rows({.table = u"Devi"_s, .fields = u"Id"_s}); rows; rows.next())
        ids << rows.text("Id");
    return ids;
}

QStringList Devi::Load() {
    const QHash<QString, QString> lines = assignments(u"DeLi"_s, u"Id_Line"_s, {});
    const QHash<QString, QString> machines = assignments(u"DeMa"_s, u"Id_Mach"_s, {});
    QStringList rows;
    for (const Devi &device : record::load<Devi>({.table = u"Devi"_s}))
        rows << rowText(device, lines.value(device.Id), machines.value(device.Id));
    return rows;
}

bool Devi::GetRecord(const QString &id) {
    if (!record::loadById(id, *this))
        return false;
    readAssignments(*this);
    return true;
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
    for (; rows; rows.next()) {
        const QString id = rows.text("Id");
        state.DeviceIdList << id;
        state.DeviceKIList << quint8(rows.integer("KI"));
        Devi device;
        if (id != state.CurrentDeviceId || !record::read(rows.number(), device))
            continue;
        readAssignments(device);
        // Chosen on this terminal, and stay so.
        device.Resize = CurrentDevice().Resize;
        device.Theme = CurrentDevice().Theme;
        SetCurrentDevice(device);
        state.KI = device.KI != 0;
        state.LogDetail = device.LogDetail;
    }
    if (state.KI)
        edb().setBolOnlyOffline(true);
    else if (hideMessageWindow)
        hideMessageWindow();
}

// --- Changes

bool Devi::Insert(const QString &lines, const QString &machines, QString *error) const {
    if (!VarnekCom::SendChange(u"New Devi "_s + Id, record::insertion(*this), error))
        return false;
    const QString &person = program().person.Id;
    sendAssignments(u"DeLi"_s, Id,
                    lines.isEmpty() ? peli::LinesByPerson(person).value(person) : lines.split(u','));
    sendAssignments(u"DeMa"_s, Id, machines.isEmpty() ? Mach::LoadIds(false, lines) : machines.split(u','));
    return true;
}

bool Devi::Delete(const QString &id) {
    return runInTransaction([&] {
        return sendAssignments(u"DeLi"_s, id, {}) && sendAssignments(u"DeMa"_s, id, {}) &&
               TaDe::DeleteByDevi(id) &&
               VarnekCom::SendChange(u"Del Devi "_s + id, ChangeRecord::remove(u"Devi"_s).where(u"Id"_s, id));
    });
}
