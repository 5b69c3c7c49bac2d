#include "data/people/dashboards.h"

#include "core/common/modCommon.h"
#include "core/db/VarnekLogWin.h"
#include "core/db/runInTransaction.h"
#include "core/db/statements.h"

using namespace Qt::StringLiterals;

namespace {

// A report, as the web server's pages name what they show.
struct Widget {
    const char *title; // text key
    int period;
    int width;
    int height;
    const char *before; // of its address, up to the area
    const char *behind; // from the machine on; "@" is the panel's terminal
};

constexpr char anyPeriod[] = "#period_from=16/10/2018 07:00:00&period_to=16/10/2018 13:00:00";
constexpr char withTree[] = "&id_refa=XX&hidemenus=undefined&showUserConfig=undefined&tree=";

constexpr Widget widgets[] = {
    {"DashboardOEEShift", 1, 250, 260,
     "&selected_period=1&product=&product_to=&team_id=&pn=&pn_to=&losstype=0&selected_view=0&selected_action="
     "start"
     "&selected_tab=5&detail=1&hp=1&machine_type=0&inKG=0&locked=0&selected_menu=3",
     "}&anim=1&newtab=0&tree_visible=1&panel_style=undefined&int_sent=0&int_received=0&int_only_errors=0"
     "&n_fich=replosses"},
    {"DashboardDataShift", 1, 270, 260,
     "&selected_period=1&product=&product_to=&idDevi=INIT&team_id=&pn=&pn_to=&selected_view=0&selected_"
     "action=start"
     "&selected_tab=12&hp=0&inhours=0&machine_type=0&inKG=0&locked=0&selected_menu=3",
     "}&anim=1&newtab=0&tree_visible=1&panel_style=2&int_messages=undefined&idDevi=@&n_fich=reppanel"},
    {"DashboardStatuses", 1, 680, 260,
     "&selected_period=1&product=&product_to=&team_id=&pn=&pn_to=&index_type=10&selected_top=4&selected_view="
     "1"
     "&selected_action=start&selected_tab=0&inhours=0&machine_type=0&inKG=0&locked=0&selected_menu=2",
     "}&anim=1&newtab=0&tree_visible=1&panel_style=undefined&int_messages=undefined&n_fich=repstatus"},
    {"DashboardOEEWeek", 12, 1240, 420,
     "&selected_period=12&product=&product_to=&field=&contains=&pn=&pn_to=&losstype=0&shifttype_index=0&"
     "shift="
     "&shift_index=0&selected_view=0&selected_action=start&selected_tab=7&machine_type=0&inKG=0&locked=0"
     "&selected_menu=3",
     "}&anim=1&newtab=0&tree_visible=1&panel_style=undefined&int_sent=0&int_received=0&int_only_errors=0"
     "&n_fich=repefficiency"},
};

void note(int level, const QString &procedure, const QString &text) {
    VarnekLogWin::WriteLogRecord(level, procedure, text);
}

// With what they show, and from the terminals.
void remove(const QString &condition, const QVariantList &values) {
    for (const char *table : {"z9pefv", "z9tade"})
        database::execute(u"DELETE FROM %1 WHERE Id_Reta IN (SELECT Id FROM z9reta WHERE %2)"_s.arg(
                              QLatin1StringView(table), condition),
                          values);
    database::execute(u"DELETE FROM z9reta WHERE "_s + condition, values);
}

QString addressOf(const Widget &widget, const dashboards::Request &request) {
    return QLatin1StringView(anyPeriod) + QLatin1StringView(widget.before) + QLatin1StringView(withTree) +
           request.area + u'{' + request.machine +
           QString::fromLatin1(widget.behind).replace(u'@', request.panel);
}

void put(int dashboard, int place, const Widget &widget, const dashboards::Request &request,
         int &lastFavourite) {
    constexpr int least = 50;
    const QString title = modCommon::LookupLangText(QLatin1StringView(widget.title), request.language) +
                          u" - "_s + request.machine;
    const int favourite = modCentralWin::Favourite_Select_Or_Create(
        addressOf(widget, request), title, widget.period, request.machine, lastFavourite);
    if (favourite >= 0)
        database::execute(
            u"REPLACE INTO z9pefv (Id_Refa,`Order`,Width,Height,MinWidth,MinHeight,Id_Reta) VALUES "
            "(?,?,?,?,?,?,?)"_s,
            {favourite, place, widget.width, widget.height, least, least, dashboard});
}

} // namespace

bool dashboards::create(const Request &request) {
    const auto machine = database::query(u"SELECT `Desc` FROM z9mach WHERE Id=?"_s, {request.machine});
    if (machine->rowCount() == 0)
        return false;
    const int id = modCentralWin::MaxColumnValue(u"Id"_s, u"ReTa"_s) + 1; // never that of the former one
    remove(u"Name=? AND Id_Pers=?"_s, {request.machine, request.person});
    const QString description =
        u"%1-%2. %3"_s.arg(request.machine, machine->text(0, 0),
                           modCommon::LookupLangText(u"DashboardRename"_s, request.language));
    database::execute(
        u"INSERT INTO z9reta (Id,Name,`Desc`,Id_Pers,Width,Height,Blocked) VALUES (?,?,?,?,1245,702,1)"_s,
        {id, request.machine, description, request.person});
    int lastFavourite = modCentralWin::MaxColumnValue(u"Id"_s, u"ReFa"_s);
    int place = 0;
    for (const Widget &widget : widgets)
        put(id, ++place, widget, request, lastFavourite);
    for (const QString &terminal : request.terminals)
        database::execute(u"REPLACE INTO z9tade (Id_Reta,Id_Devi,Id_Mach) VALUES (?,?,?)"_s,
                          {id, terminal, request.machine});
    return true;
}

dashboards::Copied dashboards::copy(const QString &from, const QString &to) {
    const auto originals = database::query(u"SELECT a.Id FROM z9reta a JOIN z9pers p ON p.Id=? WHERE "
                                           "a.Id_Pers=? AND a.Id_Pers<>p.Id ORDER BY a.Id"_s,
                                           {to, from});
    if (originals->rowCount() == 0)
        return Nothing;
    int id = modCentralWin::MaxColumnValue(u"Id"_s, u"ReTa"_s);
    remove(u"Id_Pers=?"_s, {to});
    qint64 left = 0;
    for (const QString &original : originals->texts(0)) {
        database::execute(u"INSERT INTO z9reta (Id,Name,`Desc`,Id_Pers,Width,Height,Blocked) SELECT "
                          "?,Name,`Desc`,?,Width,Height,Blocked FROM z9reta WHERE Id=?"_s,
                          {++id, to, original});
        const qint64 copied = database::execute(
            u"INSERT INTO z9pefv (Id_Refa,`Order`,Width,Height,MinWidth,MinHeight,Id_Reta) SELECT "
            "v.Id_Refa,v.`Order`,v.Width,v.Height,v.MinWidth,v.MinHeight,? FROM z9pefv v JOIN z9refa r ON "
            "r.Id=v.Id_Refa WHERE v.Id_Reta=? AND r.Id_Pers IN ('',?)"_s,
            {id, original, to});
        left += database::query(u"SELECT COUNT(*) FROM z9pefv WHERE Id_Reta=?"_s, {original})
                    ->text(0, 0)
                    .toLongLong() -
                copied;
    }
    return left == 0 ? Everything : WithoutPrivateReports;
}

bool modCentralWin::Dashboard_Create_For_Process(const dashboards::Request &request, QString &error) {
    const QString procedure = u"Dashboard_Create_For_Process"_s;
    note(
        VarnekLogWin::VeryHighDetail, procedure,
        u"Dashboard creation with template 0 by user %1 for process %2 in area %3 and assigned to devices %4"_s
            .arg(request.person, request.machine, request.area, request.terminals.join(u',')));
    error.clear();
    const bool isCreated = runInTransaction([&] { return dashboards::create(request); }, &error);
    if (isCreated)
        note(VarnekLogWin::VeryHighDetail, procedure, u"Dashboard creation succeeded"_s);
    else
        error = u"Error: "_s + (error.isEmpty() ? u"There is no process "_s + request.machine : error);
    return isCreated;
}

int modCentralWin::Favourite_Select_Or_Create(const QString &address, const QString &title, int period,
                                              const QString &machine, int &lastId) {
    const auto refuse = [](const QString &reason) {
        note(VarnekLogWin::Error, u"Favourite_Select_Or_Create"_s, reason);
        return -1;
    };
    const QString idField = u"&id_refa="_s;
    const qsizetype begin = address.indexOf("&selected_period="_L1);
    if (begin < 0)
        return refuse(u"URL Part is not starting with the right format"_s);
    const qsizetype field = address.indexOf(idField, begin);
    if (field < 0)
        return refuse(u"URL Part is not complete"_s);
    const qsizetype end = address.indexOf(u'&', field + idField.size());
    if (end < 0)
        return refuse(u"URL Part is not correct"_s);
    const QString before = address.sliced(begin, field + idField.size() - begin),
                  behind = address.sliced(end);
    try {
        const auto known =
            database::query(u"SELECT Id FROM z9refa WHERE INSTR(URL,?)>0 AND RIGHT(URL,?)=? LIMIT 1"_s,
                            {before, behind.size(), behind});
        if (known->rowCount() > 0)
            return known->text(0, 0).toInt();
        const int id = lastId + 1;
        database::execute(
            u"INSERT INTO z9refa (Id,URL,Id_Pers,`Desc`,Status,Period,Font_size,External,SendMail,"
            "Id_Mach) VALUES (?,?,'',?,0,?,14,0,0,?)"_s,
            {id, address.left(begin) + before + QString::number(id) + behind, title, period, machine});
        return lastId = id;
    } catch (const RunTimeError &error) {
        return refuse(QString::fromUtf8(error.what()));
    }
}

int modCentralWin::MaxColumnValue(const QString &column, const QString &table) {
    return database::query(u"SELECT MAX(%1) FROM %2"_s.arg(sqlColumn(column), sqlTable(table)))
        ->text(0, 0)
        .toInt();
}
