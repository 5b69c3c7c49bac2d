// Saving machines with what belongs to them: live state, figures, who works there, where they are shown.
#include "app/areaDialogs.h"
#include "app/frmMain.h"
#include "config/frmConfMachines.h"
#include "data/area/DeMa.h"
#include "data/area/PeMa.h"
#include "data/belongings.h"
#include "data/listCaches.h"
#include "data/machine/productStandards.h"

using namespace Qt::StringLiterals;

// The pictures go first and the records second. What follows runs once both have succeeded, so a
// failure in either leaves the former pictures and the lists in memory alone.
bool frmConfMachines::storeRecords(QString &reason) {
    if (!sendPictures())
        return false;
    // Taken before the records are stored, since the steps below still need the former values and
    // the codes of removed machines.
    const Changes changes = this->changes();
    if (!ConfigurationOf::storeRecords(reason))
        return false;
    // A renamed machine comes among the added ones, with its former code in storedId. Its picture
    // is copied to the new code unless a new one was chosen. This must come before the deletions,
    // which could take away the source.
    for (const Machine &added : changes.added) {
        if (added.isRenamed() && !added.Img.isEmpty() && added.newPicture.isEmpty())
            modGUI_Uti::CopyImage(u"Mach"_s, added.storedId, added.Id, added.Img);
    }
    const auto deletePicture = [](const Machine &former) {
        QString error;
        if (!former.Img.isEmpty())
            modGUI_Uti::DeleteImage(u"Mach"_s, former.Id, former.Img, error);
    };
    QStringList removed;
    for (const Machine &gone : changes.removed) {
        deletePicture(gone);
        removed << gone.Id;
    }
    // Names that differ just in case, such as Pump.png and pump.png, count as the same picture,
    // which stays.
    for (const Change &change : changes.changed) {
        if (change.former.Img.compare(change.now.Img, Qt::CaseInsensitive) != 0)
            deletePicture(change.former);
    }
    // What was just stored becomes the starting point for the next save: the present order is the
    // stored one and no picture waits to be sent.
    for (qsizetype i = 0; i < list().size(); ++i) {
        Machine stored = list()[i];
        stored.storedOrder = stored.Order;
        stored.newPicture.clear();
        replace(int(i), stored);
    }
    // New machines are there at once, also in the person's own lists.
    modGUI_Uti::ReadAreasAgain({});
    modMain::ClearMachineListCache();
    if (frmMain *main = frmMain::ifLoaded())
        main->LeaveMachines(removed);
    return true;
}

// The central station is told after the records are stored. If that message cannot be sent, the
// whole step counts as failed, with its reason.
bool frmConfMachines::store(const Changes &changes, QString &reason) {
    return ConfigurationOf::store(changes, reason) &&
           VarnekCom::SendMessage(VarnekUtiCommon::GetNowStamp(), u"CENTRAL"_s, u"[PC]"_s, {}, &reason);
}

// Somebody else may have begun to use it.
bool frmConfMachines::remove(const Machine &gone, QString *reason) {
    const QString users = referencesTo(gone);
    if (users.isEmpty())
        return Mach::ProcessesDelete(gone.Id);
    *reason = usersOf::refusal(u"AMachine"_s, gone.Id, users);
    return false;
}

bool frmConfMachines::insert(const Machine &added, QString *reason) {
    if (added.isRenamed() && usersOf::isRecorded(added.storedId)) { // it has begun to work meanwhile
        *reason = VarnekLan::GetMessageText(u"MachineKeepsCode"_s, added.storedId);
        return false;
    }
    const auto takeOver = [&] {
        return belongings::move(belongings::Of::Machine, added.storedId, added.Id, reason) &&
               moveFields(added, reason);
    };
    const auto assign = [&] {
        return PeMa::Create(program().person.Id, added.Id, reason) && DeMa::AddHere(added.Id, reason) &&
               (added.copyOf.isEmpty() || modMain::CopyCommonScrap(added.copyOf, added, reason));
    };
    // The machine's own record comes first, as the rest hangs on its code. The chain stops at the
    // first step that fails. A renamed machine takes over what belonged to its former code; a new
    // one is assigned to the present person and place.
    return added.Create(reason) && Macs::Create(added.Id) && Oees::Create(added.Id) &&
           (added.isRenamed() ? takeOver() : assign());
}
