/*
 * Fills a chart request from two sources: the caller's query says what to show, the program's
 * state adds server, company, person and device. The overrides give the base class the background
 * and the texts in this terminal's theme and language.
 */
#include "graphics/Path.h"

#include "core/common/modCommon.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"

using namespace Qt::StringLiterals;

QString Path::pageAddress() {
    return program().company.WebServerUrl + u"/tarskZ9/rep/repproductionpath.php"_s;
}

void Path::Request(const Query &query) {
    // The state is read at each request, so a change of company or person counts from the next one
    // on.
    const CompanyState &company = program().company;
    ChartClient::Request({.address = pageAddress(),
                          .serverIp = company.CurrentDBIP,
                          .serverPort = company.CurrentDBPort,
                          .company = company.CurrentCompanyId,
                          .user = program().person.Id,
                          .process = query.process,
                          .from = query.from,
                          .to = query.to,
                          .view = query.view,
                          .consumptionType = query.consumptionType,
                          .period = query.period,
                          .device = program().device.CurrentDeviceId});
}

int Path::background() const {
    const bool isNight = modCommon::IsDarkScheme(program().device.Theme);
    return modCommon::PresentColor(isNight ? modCommon::GREY_DARK : modCommon::WHITE);
}

QString Path::noServerText() const {
    return VarnekLan::TranslateText(u"WebServerAway"_s);
}

QString Path::waitingText() const {
    const QString text = VarnekLan::TranslateText(u"Updating"_s);
    // Without a translation the base class's own text is shown rather than three lone dots.
    return text.isEmpty() ? ChartClient::waitingText() : text + u"..."_s;
}
