/*
 * Answers web requests by the beginning of their path and builds the HTML pages. A table of path
 * beginnings leads to pictures, the production chart or plain pages that only repeat the rest of
 * the path. A dashboard is put together from the database: each of its panels becomes a report on
 * one machine or, where there is none, a table of the present states of the machines that the
 * person may see. The functions for page, cell and color give the common frame, and other reports
 * can use them too.
 */
#include "station/WebPages.h"

#include "core/common/Descriptions.h"
#include "core/common/modCommon.h"
#include "data/people/Pers.h"
#include "station/ValueLane.h"
#include "station/WebImages.h"
#include "station/WebReports.h"
#include "station/database.h"

using namespace Qt::StringLiterals;

namespace WebPages {

namespace {

// What the path's beginning leads to; the rest of the path is handed on.
struct Place {
    QString path;
    HttpReply (*answer)(const HttpRequest &request, const QString &rest);
};

// The title is a template argument so that each page is a plain function pointer of the type that
// the table of places holds.
template <const char *Title>
HttpReply plainPage(const HttpRequest &, const QString &rest) {
    return page(QLatin1String(Title), u"<p>"_s + rest.toHtmlEscaped() + u"</p>"_s);
}
// Named arrays, since a string literal itself can't be a template argument.
constexpr char help[] = "Help", welcome[] = "Welcome", registration[] = "Registration",
               confirmation[] = "Confirmation", academy[] = "Academy", support[] = "Support";

// What they do now, as far as the person sees them: all, or one.
std::shared_ptr<const odbc::ResultSet> machinesFor(const QString &person, const QString &machine,
                                                   const QString &language) {
    // An empty machine or person lifts its condition, which is why each is bound twice, in the
    // order of the question marks. The column for the language is a name and can't be bound, so it
    // is put into the text. A machine whose state has no entry in z9tius is still listed, with no
    // state name.
    return database::query(
        u"SELECT m.Id,m.`Desc`,t.%1,s.TUTypeCurrent,s.Id_Prod,s.PN FROM z9mach m JOIN z9macs s ON s.Id=m.Id "
        "LEFT JOIN z9tius t ON t.Id=s.Id_TU WHERE (?='' OR m.Id=?) AND (?='' OR EXISTS "
        "(SELECT 1 FROM z9pema p WHERE p.Id_Pers=? AND p.Id_Mach=m.Id)) ORDER BY m.`Order`"_s.arg(
            descColumn(language)),
        {machine, machine, person, person});
}

QString presentStates(const odbc::ResultSet &machines) {
    QString rows;
    for (int row = 0; row < machines.rowCount(); ++row) {
        // The type in column 3 isn't shown itself; it picks the background behind the state's
        // name.
        const int role = modCommon::TimeUseTypeColorRole(machines.text(row, 3).toInt());
        rows += u"<tr>"_s + cell(machines.text(row, 0) + u' ' + machines.text(row, 1)) +
                cell(machines.text(row, 2), modCommon::GetThemeColor(0, role)) + cell(machines.text(row, 4)) +
                cell(machines.text(row, 5)) + u"</tr>"_s;
    }
    return rows;
}

} // namespace

// Red is in the lowest byte, then green, then blue: 255 gives rgb(255,0,0) and 65280 gives
// rgb(0,255,0).
QString color(int color) {
    return u"rgb(%1,%2,%3)"_s.arg(color & 255).arg(color >> 8 & 255).arg(color >> 16 & 255);
}

// Escapes the text itself, so callers hand it over raw; escaping before would show twice. A
// negative background leaves the color out.
QString cell(const QString &text, int background) {
    const QString style = background < 0 ? QString() : u" style='background:%1'"_s.arg(color(background));
    return u"<td%1>%2</td>"_s.arg(style, text.toHtmlEscaped());
}

// The title is escaped here but the body is taken as finished HTML, so whoever builds the body
// must escape what goes into it. All three values are filled in by one call, which leaves a "%1"
// inside the title or body as it is; separate calls would replace it.
HttpReply page(const QString &title, const QString &body, bool isRenewed) {
    const QString text =
        u"<!DOCTYPE html><meta charset='utf-8'>%1<title>tarsk Z9</title>"
        "<style>body{font-family:sans-serif;font-size:max(16px,1.6vw);margin:32px;color:#222;background:#fff}"
        "td,th{padding:10px 16px;"
        "text-align:left;border-bottom:1px solid #ddd}table{border-collapse:collapse;width:100%}"
        "h2{font-size:1.2em;font-weight:600;color:#555}</style><h1>%2</h1>%3"_s;
    const QString renewal = isRenewed ? u"<meta http-equiv='refresh' content='60'>"_s : QString();
    return {.body = text.arg(renewal, title.toHtmlEscaped(), body).toUtf8(),
            .type = "text/html; charset=utf-8"};
}

HttpReply answer(const HttpRequest &request) {
    // The first place whose path begins the request's wins, so a longer path has to stand before a
    // shorter one that it begins with.
    static const QList<Place> places{
        {u"/tarskz9/img/"_s, [](const HttpRequest &, const QString &rest) { return WebImages::read(rest); }},
        {u"/tarskz9/client/image.php"_s,
         [](const HttpRequest &asked, const QString &) { return WebImages::change(asked); }},
        {u"/tarskz9/rep/repproductionpath.php"_s,
         [](const HttpRequest &asked, const QString &) { return ValueLane::answer(asked); }},
        {u"/tarskz9/help/"_s, &plainPage<help>},
        {u"/tarskz9/wiz/welcome.php"_s, &plainPage<welcome>},
        {u"/tarskz9/wiz/register.php"_s, &plainPage<registration>},
        {u"/tarskz9/confirm.php"_s, &plainPage<confirmation>},
        {u"/tarsk-academy/"_s, &plainPage<academy>},
        {u"/support/"_s, &plainPage<support>}};
    for (const Place &place : places) {
        // Only the picture script takes methods other than GET. For another place such a request
        // doesn't match, and it ends as 404 like an unknown path.
        const bool mayPost = place.path.endsWith("image.php"_L1);
        if (request.path.startsWith(place.path, Qt::CaseInsensitive) &&
            (mayPost || request.method == "GET"_L1))
            return place.answer(request, request.path.mid(place.path.size()));
    }
    return {404, "Not found"};
}

HttpReply dashboard(int id, const QString &person) {
    Pers viewer;
    viewer.LoadById(person);
    const QString language = viewer.Lang.isEmpty() ? u"en"_s : viewer.Lang;
    if (id == 0)
        return page(modCommon::LookupLangText(u"cmdReports"_s, language),
                    u"<p>"_s + modCommon::LookupLangText(u"ReportsElsewhere"_s, language) + u"</p>"_s);
    const auto found = database::query(u"SELECT Name,`Desc` FROM z9reta WHERE Id=?"_s, {id});
    if (found->rowCount() == 0)
        return {404, "Not found"};
    // The panels are the favourites tied to this dashboard, in their stored order.
    const auto panels =
        database::query(u"SELECT r.`Desc`,r.Id_Mach,r.URL FROM z9pefv p JOIN z9refa r ON r.Id=p.Id_Refa "
                        "WHERE p.Id_Reta=? ORDER BY p.`Order`"_s,
                        {id});
    QString body = u"<p>"_s + found->text(0, 1).toHtmlEscaped() + u"</p>"_s;
    for (int panel = 0; panel < panels->rowCount(); ++panel) {
        body += u"<h2>"_s + panels->text(panel, 0).toHtmlEscaped() + u"</h2><table>"_s;
        const QString machine = panels->text(panel, 1);
        // This query also decides what the person may see: if it finds no row for the panel's
        // machine, no report is made and the table stays empty. A panel without a machine gets all
        // machines open to the person.
        const auto machines = machinesFor(person, machine, language);
        const QString report = machine.isEmpty() || machines->rowCount() == 0
                                   ? QString()
                                   : WebReports::table(panels->text(panel, 2), machine, language);
        // An empty report, such as one that isn't known here, gives way to the present states.
        body += report.isEmpty() ? presentStates(*machines) : report;
        body += u"</table>"_s;
    }
    return page(found->text(0, 0), body, true);
}

} // namespace WebPages
