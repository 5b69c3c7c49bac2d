// New, changed and deleted machines, their picture, and their forms as text and JSON.
#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "core/db/runInTransaction.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "core/system/upload.h"
#include "data/belongings.h"
#include "data/fields/fieldChanges.h"
#include "data/machine/Mach.h"
#include "data/machine/Moni.h"
#include "data/recordChanges.h"
#include "data/recordJson.h"

using namespace Qt::StringLiterals;

namespace {

// The machine's rows in other tables, and the request to the central station to delete the machine itself.
bool requestDeletion(const QString &id) {
    // Its live state and its figures.
    for (const QString &table : {u"Macs"_s, u"OEEs"_s, u"OCEs"_s, u"MTB2"_s}) {
        if (!record::sendRemoval(table, id))
            return false;
    }
    if (!belongings::remove(belongings::Of::Machine, id) || !modFields::DeleteOwnerFieldDefs(id, u"Mach"_s))
        return false;
    const QString now = VarnekUtiCommon::GetNowStamp();
    const QString request =
        QStringList{u"[PD]"_s, id, program().person.Id, program().device.CurrentDeviceId, now}.join(u'|');
    return VarnekCom::SendMessage(now, u"CENTRAL"_s, request, {});
}

// Signals of a former machine of that code were switched off with it, and would keep the new one from getting
// its own. What people tell is switched on. What a device reads may be another one's: it waits in the
// console.
bool takeOverSignals(const QString &id, QString *error) {
    const auto change = [&](ChangeRecord change) {
        return VarnekCom::SendChange(u"Upd Moni "_s + id, change.where(u"Id_Mach"_s, id), error);
    };
    const auto switchOn = [&](int vendor) {
        return change(ChangeRecord::update(u"Moni"_s).set(u"Trace"_s, 1).where(u"Id_Vendor"_s, vendor));
    };
    return switchOn(Moni::Manual) && switchOn(Moni::NoVendor) &&
           change(ChangeRecord::update(u"Moni"_s).set(u"Id_Mach"_s, QString()).where(u"Trace"_s, 0));
}

} // namespace

// Keys join the id to others with "-", lists of machines with ",".
bool Mach::Create(QString *error) const {
    if (Id.contains(u'-') || Id.contains(u',')) {
        if (error)
            *error = Id + u": "_s + VarnekLan::TranslateText(u"IncorrectCharacter"_s) + u"- ,"_s;
        return false;
    }
    return record::sendNew(*this, error) && takeOverSignals(Id, error);
}

void Mach::NewRecord(const QString &id, float cycleT, float cycleQ, const QString &calculation) {
    Mach machine;
    machine.Id = id;
    const int order = record::nextOrder<Mach>();
    if (!record::fits<qint16>(order))
        throw RunTimeError(RunTimeError::Overflow, u"Order"_s);
    machine.Order = qint16(order);
    machine.Id_Calc = calculation;
    machine.Id_Unit = calculation;
    machine.CycleT = cycleT;
    machine.CycleQ = cycleQ;
    machine.Resps = program().person.Id;
    if (!machine.Create())
        record::tellRefused(VarnekLan::TranslateText(u"Processes"_s));
}

bool Mach::Update(ChangeRecord assignments, QString *error) const {
    return record::sendUpdate<Mach>(Id, assignments, error);
}

bool Mach::ProcessesDelete(const QString &ids) {
    for (const QString &id : ids.split(u',', Qt::SkipEmptyParts)) {
        if (!runInTransaction([&] { return requestDeletion(id); }))
            return false;
    }
    return true;
}

bool Mach::ImageUpload(const QString &localFileName, QString &message) const {
    const QString remoteName = modCommon::JoinKeyParts(u"Mach"_s, Id, Img);
    if (remoteName.contains(u'/') || remoteName.contains(u'\\')) {
        message = remoteName + u" (/ \\)"_s;
        return false;
    }
    return modMain::UploadFile(localFileName, remoteName, message);
}

QString Mach::ToString() const {
    return record::texts(*this, record::Numbers::Regional).join(u'\t');
}

QString Mach::ExportToJSON() const {
    JsonBag columns;
    record::forEachColumn<Mach>(
        [&](const auto &column) { columns.setItem(record::exportName(column), this->*column.member); });
    columns.setItem(u"imgurl"_s, ImgURL());
    columns.setItem(u"color"_s, VisColor);
    columns.setItem(u"label"_s, VisLabel);
    columns.setItem(u"tooltip"_s, VisToolTip);
    columns.setItem(u"oee"_s, OEE.ExportToJSON());
    columns.setItem(u"state"_s, State.ExportToJSON());
    JsonBag document;
    for (const QString &key : Properties(true).split(u'\t'))
        document.setItem(key, columns.Item(key));
    return document.JSON();
}

void Mach::ImportFromJSON(const QString &json) {
    JsonBag document;
    try {
        document.setJSON(json);
    } catch (const RunTimeError &) {
        return;
    }
    record::forEachColumn<Mach>([&](const auto &column) {
        record::tryJsonItem(document, record::exportName(column), this->*column.member);
    });
    record::tryJsonItem(document, u"color"_s, VisColor);
    record::tryJsonItem(document, u"label"_s, VisLabel);
    record::tryJsonItem(document, u"tooltip"_s, VisToolTip);
    record::tryJsonPart(document, u"oee"_s, OEE);
    record::tryJsonPart(document, u"state"_s, State);
}
