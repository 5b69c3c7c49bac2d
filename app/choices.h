// Lists of languages, kinds and states to choose from, and small dialogs that several screens offer.
#pragma once
#include "platform/ui/ComboBox.h"
#include "platform/ui/ListBox.h"

namespace modGUI_Uti {

// --- Languages of screens that hold a description in each
void FillLanguageCombo(ui::ComboBox *combo);
int LanguageIndex(); // of the person's language among de, en, es, it, pt, sk, zh
// Column formats for the positions of the descriptions: only the person's language shows.
QString LanguageSlotList(int first, int last, const QString &format);

// --- Texts with a number in their key ("TUClass_07"), in the order of the alphabet
struct NumberedTexts {
    QString prefix;
    int first = 0;
    int last = 0;
};
void FillNumberedTextList(ui::ComboBox *list, const NumberedTexts &texts);
int NumberedTextPosition(int code, const NumberedTexts &texts); // 0 when it is not there
int NumberedTextCode(const QString &text, const NumberedTexts &texts);

// All machines of the person behind an entry that asks for a choice. The ids of all entries are returned;
// that of the first one is empty.
QStringList FillMachineSelector(ui::ComboBox *combo);
// The indicators in the order of their numbers; who doesn't see costs misses two.
QStringList gridTypes(bool withCosts);
// Those that the person may see; the first one is selected.
void LoadGridTypes(ui::ComboBox *list);
// What a machine uses up now, and the persons who work there, as "id-description"; if wanted behind an entry
// for all of it. The choice stays while the list is as long as before.
void FillConsumptionTypesCombo(bool withAll, ui::ComboBox *combo, const QString &machine);
// By the classes of modCommon::IntervalClass; the first entry stands for all of them, or for none.
void FillAutoCtrlPeriodList(ui::ComboBox *list, bool withAll);
void FillTaskTypeList(ui::ComboBox *list, bool withFifth);
void FillURLCombo(ui::ComboBox *list); // when the links of a task are shown

void FillTimeUsageTypeList(ui::ComboBox *list);
void FillSPCItemTypeList(ui::ComboBox *list);
// All, pending, then the states of orders; pending is selected.
void FillScheduleStatusCombo(ui::ComboBox *combo, bool withStatus0);
// The dashboards of this terminal, in the order of their ids, which are returned.
QList<int> FillDashboardTabList(ui::ListBox *list);
struct DashboardTab {
    int id = 0;
    QString name; // with its description and the person whose it is
    bool operator==(const DashboardTab &) const = default;
};
QList<DashboardTab> DashboardTabs(const QList<int> &ids);

// The areas that the person may see, as "id-description"; the first one is selected. They may stand behind an
// entry for all. The ids of all entries are returned; that of the entry for all is empty.
QStringList FillLinesCombo(ui::ComboBox *combo, bool onlyAreasOfProcesses, bool withAll);

// The SPC programs of a product on a machine, behind an entry that asks for a choice. The ids of all entries
// are returned; that of the first one is empty.
QStringList FillProgramCombo(const QString &product, const QString &machine, ui::ComboBox *combo);

// "A" with the part 0.125 becomes "A[12.50%]". With skipWhole a part of 1 adds nothing.
void AppendPercentLabels(bool skipWhole, QStringList &labels, const QList<double> &parts);

// Asks for a machine and for minutes: the person is told of its next longer stop.
void AddSubscription();
void ShowDiscoverNewVersion();

} // namespace modGUI_Uti
