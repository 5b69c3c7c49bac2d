#include "console/document/ActivityPage.h"

#include "console/document/ServiceCards.h"
#include "console/document/frmDocument.h"

namespace console {

layout::Item ActivityPage::content() {
    using namespace layout;
    using namespace settings;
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
    return column({m_document.part<ServiceCards>().content(),
                   framed(widget(Frame6, "Frame6"), "Ports, Devices and Tasks",
                          column({withBars(listView(lstProcs, "lstProcs"), scrVert, scrHoriz, 0),
                                  Item(queue).height(24)})
                              .spacing(6))
                       .height(stretch)});
}

} // namespace console
