/*
 * Builds two option lists for frmMessage and acts on the line that was picked. One list pauses
 * alerts for some minutes or marks them all as viewed; the other names the unviewed alerts of a
 * machine and opens the one picked. What a line does travels in the action of its option, and the
 * callbacks read nothing else.
 */
#include "app/alertMenus.h"
#include "app/frmMessage.h"
#include "app/screens.h"
#include "core/common/Regional.h"
#include "core/lang/VarnekLan.h"
#include "data/quality/MeasSet.h"
#include "data/quality/Spca.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

namespace {

// What measures were called at a moment; one question for each program.
class MeasureNames {
public:
    QString at(const Spca &alert) {
        const QString program = alert.Id_Prod + u'-' + alert.Id_Prog + u'-';
        // The empty process loads the versions for the whole program, so further alerts of that
        // program are answered from the hash.
        if (!m_versions.contains(program))
            m_versions.insert(program, MeasSet::LoadByProdProgProc(alert.Id_Prod, alert.Id_Prog, {}));
        QString name;
        // There is no break: of the versions stamped no later than the alert, the last in the list
        // gives the name. With none, the name stays empty.
        for (const Meas &version : m_versions.value(program)) {
            if (version.Id.startsWith(program + alert.Id_Meas + u'-') &&
                VarnekUtiCommon::StampOf(version.Id) <= alert.DateTime)
                name = version.Desc;
        }
        return name;
    }

private:
    QHash<QString, QList<Meas>> m_versions;
};

// Empty for kinds that are dealt with elsewhere.
QString caption(const Spca &alert, MeasureNames &names) {
    const QString tendency = Spca::tendencyText(alert.Type);
    switch (alert.Type) {
    case 1:
    case 2:
        return VarnekLan::GetMessageText(u"AvgOutOfCtrl"_s, names.at(alert));
    case Spca::LotRejected:
        return VarnekLan::GetMessageText(u"SPCAlert1Reject"_s, alert.Params);
    case Spca::SamplesMissing:
        return VarnekLan::GetMessageText(u"SPCAlert1InsufSamp"_s, alert.missingSamples(),
                                         alert.lotWithMissing());
    default:
        return tendency.isEmpty() ? QString()
                                  : VarnekLan::GetMessageText(u"SPCAlert1"_s, tendency, names.at(alert));
    }
}

bool markAllViewed() {
    return VarnekCom::SendChange(
        u"Upd SPCa"_s, ChangeRecord::update(u"SPCa"_s).set(u"Viewed"_s, 1).where(u"Viewed"_s, 1, u"<"_s));
}

} // namespace

void modMain::ShowAlertsOverRide(const std::function<void(const QString &until)> &pause) {
    // The first option has an empty action, which the callback takes as "mark all viewed"; the
    // others carry their minutes, so "5" becomes 300 seconds from now.
    QList<frmMessage::Option> options{{{}, VarnekLan::TranslateText(u"AlertsOverride_00"_s)}};
    for (const char *minutes : {"5", "10", "15", "30", "45", "60"}) {
        const QString text = QString::fromLatin1(minutes);
        options.append({text, VarnekLan::GetMessageText(u"AlertsOverride_01"_s, text)});
    }
    the<frmMessage>().ShowOptions(options, nullptr, [pause](const frmMessage::Option &option) {
        if (!option.action.isEmpty())
            pause(VarnekUtiCommon::DateToStamp(Regional::SafeNow().addSecs(60 * option.action.toInt())));
        else if (!markAllViewed())
            record::tellRefused(u"SPCa"_s);
        return true;
    });
}

void modMain::ShowAlertsManage(const QString &machine) {
    // Shared by all alerts of the loop, so that its cache serves them together.
    MeasureNames names;
    QList<frmMessage::Option> options;
    for (const Spca &alert :
         record::load<Spca>({.table = u"SPCa"_s, .where = u"Viewed=0 AND Id_Proc="_s + sqlText(machine)})) {
        // An empty caption means that the alert does not belong in this menu.
        if (const QString text = caption(alert, names); !text.isEmpty())
            options.append({alert.GetId2(), text});
    }
    the<frmMessage>().ShowOptions(options, nullptr, [](const frmMessage::Option &option) {
        screens().showAlert(option.action, option.caption);
        return true;
    });
}
