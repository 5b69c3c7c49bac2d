#include "console/document/ServiceCards.h"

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

layout::Item ServiceCards::serviceCard(int number, const char *name) {
    using namespace layout;
    constexpr int grey = 0xDCDCDC, red = 0x4D4DFF, green = 0x44EF93, yellow = 0x4DFFFF;
    const bool isService = number < 4; // the last one only shows its state
    std::vector<Item> commands{worded(label(lblNimbraStatus, "lblNimbraStatus"), {}).height(56)};
    if (isService)
        commands = {
            command(button(cmdSrvStart, number, "cmdSrvStart"), QStringLiteral("Start"), stretch, 26)
                .tip(QStringLiteral("Start or stops service now.")),
            command(button(cmdSrvInstall, number, "cmdSrvInstall"), QStringLiteral("Install"), stretch, 26)
                .tip(QStringLiteral("Installs or Uninstalls service now on this computer."))};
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

layout::Item ServiceCards::content() {
    using namespace layout;
    using namespace settings;
    const Item cards = row({serviceCard(0, "Central"), serviceCard(1, "Monitor"), serviceCard(2, "Reports"),
                            serviceCard(3, "Supervisor"), serviceCard(4, "Nimbra Sync")});
    const Item access = rowsOf(
        {{settings::text("txtHost", "Computer:"), settings::text("txtUserName", "User:", "", "LocalSystem"),
          settings::text("txtPassword", "Password:").secret(),
          settings::list("cmbServers", "").wide(110).tip("Select or type for saved security data.")}});
    return framed(widget(Frame5, "Frame5"), "Services", column({Item(cards).height(124), access}).spacing(6))
        .height(190);
}

void ServiceCards::show(int row, State state) {
    imgOff(row)->setVisible(state == Off);
    imgStopped(row)->setVisible(state == Stopped);
    imgWait(row)->setVisible(state == Waiting);
    imgStarted(row)->setVisible(state == Started);
}

} // namespace console
