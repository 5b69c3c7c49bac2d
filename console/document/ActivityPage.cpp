#include "console/document/ActivityPage.h"

#include "console/document/frmDocument.h"

namespace console {

namespace {

// A state is a band of its colour with its word on it, as wide as the card.
layout::Item sign(ui::ControlArray<ui::Label> &signs, int number, const char *name, const char *word,
                  int color) {
    return worded(layout::label(signs, number, name), QString::fromLatin1(word))
        .height(24)
        .hidden()
        .with([color](ui::Widget &made) {
            auto &band = static_cast<ui::Label &>(made);
            band.setFilled(true);
            band.setBackColor(color);
            band.setAlignment(ui::TextCentre);
        });
}

} // namespace

layout::Item ActivityPage::serviceCard(int number, const char *name) {
    using namespace layout;
    constexpr int grey = 0xDCDCDC, red = 0x4D4DFF, green = 0x44EF93, yellow = 0x4DFFFF;
    const bool isService = number < 4; // the last one only shows its state
    std::vector<Item> commands{worded(label(lblNimbraStatus, "lblNimbraStatus"), {}).height(56)};
    if (isService)
        commands = {
            command(button(cmdSrvStart, number, "cmdSrvStart"), QStringLiteral("Start"), stretch, 26),
            command(button(cmdSrvInstall, number, "cmdSrvInstall"), QStringLiteral("Install"), stretch, 26)};
    const Item title = worded(label(lblServiceName, number, "lblServiceName"), QString::fromLatin1(name))
                           .letters(letters, QFont::DemiBold);
    return layers({shape(shaService, number, "shaService"),
                   column({title,
                           layers({sign(imgOff, number, "imgOff", "Not installed", grey),
                                   sign(imgStopped, number, "imgStopped", "Stopped", isService ? red : grey),
                                   sign(imgStarted, number, "imgStarted", "Started", green),
                                   sign(imgWait, number, "imgWait", "Wait", yellow)})
                               .height(24),
                           column(std::move(commands)).spacing(4)})
                       .spacing(5)
                       .margins(8, 6)})
        .width(stretch);
}

layout::Item ActivityPage::content() {
    using namespace layout;
    using namespace settings;
    const Item cards = row({serviceCard(0, "Central"), serviceCard(1, "Monitor"), serviceCard(2, "Reports"),
                            serviceCard(3, "Supervisor"), serviceCard(4, "Nimbra Sync")});
    const Item access = rowsOf(
        {{settings::text("txtHost", "Computer:"), settings::text("txtUserName", "User:", "", "LocalSystem"),
          settings::text("txtPassword", "Password:").secret(),
          settings::list("cmbServers", "").wide(110).tip("Select or type for saved security data.")}});
    const Item load = layers({shape(shaMonitorCentralFrame, "shaMonitorCentralFrame").height(14),
                              shape(shaMonitorCentral, "shaMonitorCentral").height(14).width(64)});
    const Item queue = row(
        {rowsOf({flag("chkGeneric(13)", "Auto refresh", "", "1")}).width(110),
         rowsOf({note("lblGeneric(28)", "Monitor to Central workload:")}).width(182),
         Item(load).width(96).height(14),
         rowsOf({{note("lblMonitorToCentralWorkLoad", "1").wide(28), note("lblGeneric(30)", "")}}),
         rowsOf(
             {settings::button("cmdRecovery(2)", "Delete queue").tip("Delete queue from Monitor to Central")})
             .width(120)});
    return column(
        {framed(widget(Frame5, "Frame5"), "Services", column({Item(cards).height(124), access}).spacing(6))
             .height(190),
         framed(
             widget(Frame6, "Frame6"), "Ports, Devices and Tasks",
             column({withBars(listView(lstProcs, "lstProcs"), scrVert, scrHoriz, 0), Item(queue).height(24)})
                 .spacing(6))
             .height(stretch)});
}

} // namespace console
