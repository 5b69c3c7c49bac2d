#include "config/machineStandards.h"
#include "core/common/modCommon.h"
#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "core/ui/colors.h"
#include "data/machine/Tius.h"

using namespace Qt::StringLiterals;

static const QString everyProduction = u"0"_s;

QList<UsedTimeUsage> standards::timeUsagesOf(const QString &machine) {
    const QString description = descColumn(program().person.Lang);
    const auto rows = edb().query(u"SELECT s.*,t.Id,t.%1,t.TUType,n.%1 FROM z9mtp1 s JOIN z9tius t ON "
                                  u"t.Id=SUBSTRING(s.Id,LOCATE('-',s.Id)+1) "
                                  "LEFT JOIN z9tius n ON n.Id=s.Id_TUNext WHERE %2 ORDER BY t.`Order`"_s.arg(
                                      description, keyBegins(machine + u'-', u"s.Id"_s)));
    constexpr int usage = int(record::columnCount<Mtp1>);
    QList<UsedTimeUsage> used;
    // Standards for every time usage of production: machines need not list it.
    UsedTimeUsage general;
    general.timeUsage = everyProduction;
    general.description = VarnekLan::TranslateText(u"TIMETYPE_PROD"_s);
    general.type = Tius::Production;
    general.ActPct = 100;
    for (int row = 0; rows && row < rows->rowCount(); ++row) {
        UsedTimeUsage next;
        if (!record::readJoined<Mtp1>(*rows, row, 0, next))
            continue;
        next.timeUsage = rows->text(row, usage);
        next.description = rows->text(row, usage + 1);
        next.type = rows->text(row, usage + 2).toInt();
        next.next = rows->text(row, usage + 3);
        used << next;
    }
    if (std::ranges::find(used, everyProduction, &UsedTimeUsage::timeUsage) == used.end())
        used.prepend(general);
    return used;
}

standards::Standards standards::productsOf(const QString &machine, const QString &timeUsage,
                                           const QString &words, int most) {
    const QString product = u"SUBSTRING_INDEX(SUBSTRING_INDEX(s.Id,'-',3),'-',-1)"_s;
    QStringList wanted;
    for (const QString &word : words.split(u' ', Qt::SkipEmptyParts))
        wanted << u"INSTR("_s + product + u',' + sqlText(word) + u")>0"_s;
    const QString narrowed = wanted.isEmpty() ? QString() : u" AND ("_s + wanted.join(u" OR "_s) + u')';
    const auto rows = edb().query(u"SELECT s.*,p."_s + descColumn(program().person.Lang) +
                                  u",p.ProdType FROM z9mtp2 s LEFT JOIN z9prod p ON p.Id="_s + product +
                                  u" WHERE "_s + keyBegins(machine + u'-' + timeUsage + u'-', u"s.Id"_s) +
                                  narrowed + u" ORDER BY s.Id LIMIT "_s + QString::number(most + 1));
    constexpr int description = int(record::columnCount<Mtp2>);
    Standards found;
    for (int row = 0; rows && row < rows->rowCount(); ++row) {
        ProductStandard next;
        if (!record::readJoined<Mtp2>(*rows, row, 0, next))
            continue;
        next.product = next.Product();
        next.start = next.Start();
        next.description = rows->text(row, description);
        next.type = rows->text(row, description + 1).toInt();
        found.list << next;
    }
    found.isWhole = found.list.size() <= most;
    found.list.resize(std::min<qsizetype>(found.list.size(), most));
    return found;
}

QStringList standards::existing(const QString &table, const QStringList &ids) {
    return ids.isEmpty()
               ? QStringList()
               : columnTexts(
                     {.table = table, .fields = u"Id"_s, .where = u"Id IN ("_s + sqlTextList(ids) + u')'});
}

QStringList standards::machinesWith(const QString &timeUsage, const QStringList &machines) {
    if (timeUsage == everyProduction)
        return machines;
    const QStringList known = Mtp1::GetMachByTU(timeUsage);
    QStringList found = machines;
    found.removeIf([&](const QString &machine) { return !known.contains(machine, Qt::CaseInsensitive); });
    return found;
}

QStringList standards::offeringAll(const QStringList &machines) {
    const QString machine = u"SUBSTRING_INDEX(Id,'-',1)"_s;
    const QStringList choosing =
        columnTexts({.table = u"MTP1"_s, .fields = u"DISTINCT "_s + machine + u" AS Id"_s});
    QStringList found = wasAnswered() ? machines : QStringList();
    found.removeIf([&](const QString &id) { return choosing.contains(id, Qt::CaseInsensitive); });
    return found;
}

QStringList standards::chosenTimeUsages() {
    return columnTexts({.table = u"MTP1"_s, .fields = u"DISTINCT SUBSTRING(Id,LOCATE('-',Id)+1) AS Id"_s});
}

static QString isFor(const QString &timeUsage, const QString &product) {
    return u"SUBSTRING_INDEX(SUBSTRING_INDEX(Id,'-',3),'-',-2)="_s + sqlText(timeUsage + u'-' + product);
}

QHash<QString, Mtp2> standards::ofMachines(const QString &timeUsage, const QString &product,
                                           const QString &moment) {
    QHash<QString, Mtp2> found;
    for (const Mtp2 &standard :
         record::load<Mtp2>({.table = u"MTP2"_s, .where = isFor(timeUsage, product), .orderBy = u"Id"_s})) {
        Mtp2 &known = found[standard.Machine()];
        if (known.Id.isEmpty() || standard.Start() <= moment)
            known = standard;
    }
    return found;
}

QStringList standards::counterparts(const ProductStandard &standard) {
    QMap<QString, QString> latest; // by machine
    QStringList others;
    const QString now = VarnekUtiCommon::GetNowStamp();
    for (const QString &id : columnTexts({.table = u"MTP2"_s,
                             .fields = u"Id"_s,
                             .where = isFor(standard.TimeUsage(), standard.product),
                             .orderBy = u"Id"_s})) {
        const QString start = VarnekUtiCommon::StampOf(id);
        if (start <= now)
            latest.insert(id.section(u'-', 0, 0), id);
        if (start == standard.start)
            others << id;
    }
    return latest.value(standard.Machine()) == standard.Id ? latest.values() : others;
}

QStringList standards::withSameStart(const ProductStandard &standard, const QStringList &machines) {
    QStringList ids;
    for (const QString &machine : machines)
        ids << machine + u'-' + standard.Id.section(u'-', 1);
    return existing(u"MTP2"_s, ids);
}

void standards::fillNextTimeUsages(ui::ComboBox *list, const QList<Tius> &timeUsages) {
    static const QString previous = u"PR<"_s; // back to the state before
    list->clear();
    list->addItem({});
    // The reserved ones stand for all states of their type.
    for (int type = Tius::Production; type < Tius::Title; ++type)
        list->addItem(modCommon::StateCodeToText(type) + u'-' + VarnekLan::TranslateText(u"Generic"_s));
    list->addItem(previous + u'-' + VarnekLan::TranslateText(previous));
    for (const Tius &state : timeUsages) {
        if (state.TUType < Tius::Title && !Tius::isReserved(state.Id))
            list->addItem(state.Id + u'-' + state.DescByLang(program().person.Lang));
    }
}

void standards::colorByType(ui::ComboBox *entry, int type, const ui::ComboBox *neighbour) {
    const bool isState = type >= Tius::Production && type < Tius::Title;
    entry->setBackColor(isState ? modCommon::PresentColor(modCommon::TimeUseTypeColorRole(type))
                                : neighbour->backColor());
    if (isState)
        modGUI_Uti::SetContrastForeColor(entry);
    else
        entry->setForeColor(neighbour->foreColor());
}

QString standards::dayName(int day) {
    return QLocale(program().language.CurrentLanguage)
        .standaloneDayName(day == 0 ? daysOfWeek : day, QLocale::ShortFormat);
}

QString standards::daysText(int days) {
    QStringList names;
    for (int day = 0; day < daysOfWeek; ++day) {
        if (VarnekUtiCommon::IsBitSet(days, day))
            names << dayName(day);
    }
    return names.join(u' ');
}
