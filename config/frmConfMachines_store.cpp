// Saving machines with what belongs to them: live state, figures, who works there, where they are shown.
#include "app/areaDialogs.h"
#include "config/frmConfMachines.h"
#include "data/area/DeMa.h"
#include "data/area/PeMa.h"
#include "data/listCaches.h"

using namespace Qt::StringLiterals;

bool frmConfMachines::storeRecords(QString &reason) {
    const Changes changes = this->changes();
    if (!ConfigurationOf::storeRecords(reason))
        return false;
    for (const Machine &added : changes.added) {
        if (!added.storedId.isEmpty() && !added.Img.isEmpty() && !m_pictured.contains(added.Id))
            modGUI_Uti::CopyImage(u"Mach"_s, added.storedId, added.Id, added.Img);
    }
    const auto deletePicture = [](const Machine &former) {
        QString error;
        if (!former.Img.isEmpty())
            modGUI_Uti::DeleteImage(u"Mach"_s, former.Id, former.Img, error);
    };
    for (const Machine &gone : changes.removed)
        deletePicture(gone);
    for (const Change &change : changes.changed) {
        if (change.former.Img.compare(change.now.Img, Qt::CaseInsensitive) != 0)
            deletePicture(change.former);
    }
    for (qsizetype i = 0; i < list().size(); ++i) {
        Machine stored = list()[i];
        stored.storedId = stored.Id;
        stored.storedOrder = stored.Order;
        replace(int(i), stored);
    }
    // New machines are there at once, also in the person's own lists.
    modGUI_Uti::ReadAreasAgain({});
    modMain::ClearMachineListCache();
    return true;
}

// New machines first: those with another code take over what the former one leaves.
bool frmConfMachines::store(const Changes &changes, QString &reason) {
    Changes rest = changes;
    rest.added.clear();
    rest.removed.clear();
    QStringList removed;
    for (const Machine &gone : changes.removed)
        removed << gone.Id;
    return std::ranges::all_of(changes.added, [&](const Machine &added) { return insert(added, &reason); }) &&
           Mach::ProcessesDelete(removed.join(u',')) && ConfigurationOf::store(rest, reason) &&
           VarnekCom::SendMessage(VarnekUtiCommon::GetNowStamp(), u"CENTRAL"_s, u"[PC]"_s, {}, &reason);
}

bool frmConfMachines::insert(const Machine &added, QString *reason) {
    QStringList persons{program().person.Id};
    QStringList devices{program().device.CurrentDeviceId};
    const bool isRenamed = !added.storedId.isEmpty() && added.storedId != added.Id;
    if (isRenamed) {
        persons = PeMa::LoadByProc(added.storedId);
        requireAnswer();
        devices = DeMa::GetDevices(added.storedId);
        requireAnswer();
    }
    const auto takeFields = [&] {
        return VarnekCom::SendChange(
            u"Upd ProF "_s + added.Id,
            ChangeRecord::update(u"ProF"_s).setKey(u"Id2"_s, added.Id).where(u"Id2"_s, added.storedId),
            reason);
    };
    return added.Create(reason) && Macs::Create(added.Id) && Oees::Create(added.Id) &&
           PeMa::Create(persons.join(u','), added.Id, reason) &&
           DeMa::Create(devices.join(u','), added.Id, reason) && (!isRenamed || takeFields());
}
