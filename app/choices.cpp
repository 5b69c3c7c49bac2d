#include "app/choices.h"
#include "app/questions.h"
#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/db/EDB.h"
#include "core/db/keyRange.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "core/system/VarnekProcWin.h"
#include "core/ui/lists.h"
#include "data/area/LineSet.h"
#include "data/consumption/ConsTypeSet.h"
#include "data/machine/Devi.h"
#include "data/machine/Mach.h"
#include "data/machine/ReTa.h"
#include "data/machine/Tius.h"
#include "data/order/Prpg.h"
#include "data/people/Pers.h"
#include "data/people/Tspe.h"
#include "data/record/Subs.h"
#include "data/record/activeProduction.h"
#include "data/record/presentStamp.h"
#include "data/record/timeUsageAt.h"
#include "data/recordTexts.h"

using namespace Qt::StringLiterals;

namespace modGUI_Uti {
namespace {

const QStringList &languages() {
    static const QStringList codes{u"de"_s, u"en"_s, u"es"_s, u"it"_s, u"pt"_s, u"sk"_s, u"zh"_s};
    return codes;
}

QString textOf(int code, const NumberedTexts &texts) {
    return VarnekLan::TranslateText(texts.prefix + u"%1"_s.arg(code, 2, 10, QChar(u'0')));
}

QStringList sortedTexts(const NumberedTexts &texts) {
    QStringList sorted;
    for (int code = texts.first; code <= texts.last; ++code)
        sorted << textOf(code, texts);
    sorted.sort();
    return sorted;
}

std::optional<int> askMinutes() {
    for (;;) {
        const auto answer = questions::askNumber(u"SubsNextStopTime"_s, u"0"_s, 6, u"Subscription"_s);
        if (!answer)
            return {};
        const int minutes = Regional::CSafeLng(*answer);
        if (minutes >= 1 && minutes != Regional::NoLng)
            return minutes;
        VarnekLan::ShowMessage(u"SubsIntegerNumberError"_s);
    }
}

} // namespace

void FillLanguageCombo(ui::ComboBox *combo) {
    combo->clear();
    combo->addItems(languages());
    VarnekUti::SelectListItem(program().person.Lang, combo, true);
}

int LanguageIndex() {
    return int(std::max<qsizetype>(0, languages().indexOf(program().person.Lang)));
}

QString LanguageSlotList(int first, int last, const QString &format) {
    QString formats;
    for (int position = first; position <= last; ++position)
        formats += (position - first == LanguageIndex() ? format : u"0AL"_s) + u',';
    return formats;
}

void FillNumberedTextList(ui::ComboBox *list, const NumberedTexts &texts) {
    list->clear();
    list->addItems(sortedTexts(texts));
}

int NumberedTextPosition(int code, const NumberedTexts &texts) {
    return int(std::max<qsizetype>(0, sortedTexts(texts).indexOf(textOf(code, texts))));
}

int NumberedTextCode(const QString &text, const NumberedTexts &texts) {
    for (int code = texts.first; code <= texts.last; ++code) {
        if (textOf(code, texts) == text)
            return code;
    }
    return 0;
}

QStringList FillMachineSelector(ui::ComboBox *combo) {
    combo->clear();
    combo->addItem(VarnekLan::TranslateText(u"CLICTOSELECT"_s));
    const QStringList machines = Mach::LoadFiltered({}, {.inDepth = true, .ignoreLineAndLoadAll = true});
    QStringList known, knownTexts, texts;
    Mach::GetIdDesc(known, knownTexts);
    for (const QString &machine : machines)
        texts << machine + u'-' + knownTexts.value(known.indexOf(machine));
    combo->addItems(texts);
    return QStringList(QString()) + machines;
}

QStringList gridTypes(bool withCosts) {
    QStringList types{VarnekLan::TranslateText(u"lblOEE"_s), VarnekLan::TranslateText(u"lblOEEOperative"_s)};
    if (withCosts)
        types << u"OCE"_s << u"OPCE"_s;
    return types << VarnekLan::TranslateText(u"GRD_TYPE_MTBF"_s);
}

void LoadGridTypes(ui::ComboBox *list) {
    list->clear();
    list->addItems(gridTypes(VarnekUtiCommon::IsBitSet(program().person.Roles, Pers::SeesConsumption)));
    list->setListIndex(0);
}

void FillAutoCtrlPeriodList(ui::ComboBox *list, bool withAll) {
    constexpr int mostMonths = 255;
    const QString monthly = VarnekLan::TranslateText(u"AutoCtrlMonthly"_s);
    QStringList periods{withAll ? VarnekLan::TranslateText(u"All"_s) : QString()};
    for (const QString &key :
         {u"chkEvent0"_s, u"AutoCtrlDaily"_s, u"AutoCtrlWeekly"_s, u"AutoCtrlBiweekly"_s})
        periods << VarnekLan::TranslateText(key);
    periods << monthly;
    for (int months = 2; months <= mostMonths; ++months)
        periods << QString::number(months) + u' ' + monthly;
    list->clear();
    list->addItems(periods);
}

static void fillWithCodes(ui::ComboBox *list, const QString &prefix, int count) {
    const QStringList texts = VarnekUti::textsOfCodes([&](int code) {
        return code < count ? VarnekLan::TranslateText(prefix + u"%1"_s.arg(code, 3, 10, QChar(u'0')))
                            : QString();
    });
    list->clear();
    list->addItems(texts);
    list->setListIndex(0);
}

void FillTaskTypeList(ui::ComboBox *list, bool withFifth) {
    fillWithCodes(list, u"TType"_s, withFifth ? 5 : 4);
}

void FillURLCombo(ui::ComboBox *list) {
    fillWithCodes(list, u"CmbURL"_s, 256);
}

void FillTimeUsageTypeList(ui::ComboBox *list) {
    list->addItems(VarnekUti::textsOfCodes(&Tius::TimeUsageDecodeType));
}

void FillSPCItemTypeList(ui::ComboBox *list) {
    list->addItems(VarnekUti::textsOfCodes(&modMain::GetSPCItemTypeText));
}

void FillScheduleStatusCombo(ui::ComboBox *combo, bool withStatus0) {
    constexpr int lastStatus = 7;
    constexpr int pending = 1;
    combo->clear();
    combo->addItem(VarnekLan::TranslateText(u"All"_s));
    combo->addItem(VarnekLan::TranslateText(u"PENDINGlower"_s));
    for (int status = withStatus0 ? 0 : 1; status <= lastStatus; ++status) {
        const QString text = VarnekLan::TranslateText(u"Sche_Status_"_s + QString::number(status));
        if (!text.isEmpty())
            combo->addItem(text);
    }
    combo->setListIndex(pending);
}

QList<DashboardTab> DashboardTabs(const QList<int> &ids) {
    QList<DashboardTab> tabs;
    for (const ReTa &dashboard : ReTa::LoadByIds(ids)) {
        const QString description = dashboard.Desc.isEmpty() ? QString() : u'-' + dashboard.Desc;
        tabs.append({dashboard.Id, dashboard.Name + description + u" ("_s + dashboard.Id_Pers + u')'});
    }
    return tabs;
}

QList<int> FillDashboardTabList(ui::ListBox *list) {
    QList<int> ids;
    const QList<DashboardTab> tabs = DashboardTabs(CurrentDevice().RetaSet);
    for (const DashboardTab &tab : tabs) {
        list->addItem(tab.name);
        ids << tab.id;
    }
    return ids;
}

void FillConsumptionTypesCombo(bool withAll, ui::ComboBox *combo, const QString &machine) {
    // The relation's key is the machine, or what it works on, then the type and the stamp since when it
    // holds.
    const QString now = modMain::PresentStamp(machine);
    const QString timeUsage = modMain::GetMachineTimeUsageAt(machine, now, modMain::AnyTimeUsage),
                  product = modMain::GetMachineActiveProduction(machine, now).Id_Prod;
    QList<std::pair<QString, QString>> owners{{u"CoM2"_s, u"%1-%2-%3-"_s.arg(machine, timeUsage, product)},
                                              {u"CoM1"_s, u"%1-%2-"_s.arg(machine, timeUsage)},
                                              {u"CoMp"_s, machine + u'-'}};
    const QStringList persons = Tspe().ProcessActPersons(machine, now).split(u',', Qt::SkipEmptyParts);
    for (const QString &person : persons)
        owners.append({u"CoMe"_s, person + u'-'});
    const QStringList types = ConsTypeSet::RelatedTo(owners);

    const QString former = combo->text();
    const int formerCount = combo->listCount();
    combo->clear();
    if (withAll)
        combo->addItem(VarnekLan::TranslateText(u"All"_s));
    for (const QString &type : types)
        combo->addItem(type + u'-' + VarnecPDB::LookupFieldValue(u"CoTy"_s, u"Id="_s + type, u"Desc"_s));
    if (combo->listCount() > 0)
        combo->setListIndex(0);
    if (combo->listCount() == formerCount)
        VarnekUti::SelectListItem(former, combo, true);
}

QStringList FillLinesCombo(ui::ComboBox *combo, bool onlyAreasOfProcesses, bool withAll) {
    const Pers &person = CurrentPerson();
    QStringList ids;
    combo->clear();
    if (withAll) {
        combo->addItem(VarnekLan::TranslateText(u"All"_s));
        ids << QString();
    }
    const bool seesAll = person.HasRole(Pers::SuperAdministrator);
    const QStringList areas = LineSet::Load(seesAll ? QString() : person.Id, true, onlyAreasOfProcesses);
    for (const QString &area : areas)
        ids << area.section(u'\t', 0, 0);
    VarnekUti::FillListFromRows(areas, combo);
    combo->setListIndex(0);
    return ids;
}

QStringList FillProgramCombo(const QString &product, const QString &machine, ui::ComboBox *combo) {
    const QStringList programs = Prpg::Load(product, machine);
    combo->clear();
    combo->addItem(VarnekLan::TranslateText(u"CLICTOSELECT"_s));
    VarnekUti::FillListFromRows(programs, combo);
    combo->setListIndex(0);
    QStringList ids{QString()};
    for (const QString &program : programs)
        ids << program.section(u'\t', 0, 0);
    return ids;
}

void AppendPercentLabels(bool skipWhole, QStringList &labels, const QList<double> &parts) {
    for (qsizetype i = 0; i < std::min(labels.size(), parts.size()); ++i) {
        if (!skipWhole || parts[i] != 1)
            labels[i] +=
                u'[' + Regional::SafeFormatNumber(parts[i] * 100, 2, {.groupDigits = true}) + u"%]"_s;
    }
}

void AddSubscription() {
    const QStringList machines =
        Mach::LoadFiltered({}, {.addDescription = true, .ignoreLineAndLoadAll = true});
    const auto chosen = questions::choose(u"SubsToProcess"_s, machines, u"Subscription"_s);
    if (!chosen)
        return;
    const QString machine = chosen->section(u'-', 0, 0);
    if (machine.isEmpty()) {
        VarnekLan::ShowMessage(u"SubsSelectProcessError"_s);
        return;
    }
    const auto minutes = askMinutes();
    if (minutes && !Subs::nextStop(machine, *minutes).Insert())
        VarnekLan::ShowMessage(u"3"_s, VarnekLan::TranslateText(u"Insert"_s),
                               VarnekLan::TranslateText(u"Subscription"_s));
}

void ShowDiscoverNewVersion() {
    VarnekProcWin::OpenAddress(VarnekLan::helpAddress(u"DiscoverNewVersion.html"_s));
}

} // namespace modGUI_Uti
