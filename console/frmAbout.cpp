#include "console/frmAbout.h"

#include "core/common/modCommon.h"
#include "core/ui/formSize.h"

using namespace Qt::StringLiterals;

namespace console {

frmAbout::frmAbout() : ConsoleWindow(u"frmAbout"_s) {
    using namespace layout;
    setBorderStyle(ui::BorderDialog);
    setCaption(u"About tarsk Z9 Console"_s);
    build(column({row({space(80), programTitle(lblName, Label1)}), space(),
                  worded(label(lblVersion, "lblVersion", 48), {}),
                  worded(label(lblMsgSize, "lblMsgSize", 24), u"RecSize: 2048"_s)}),
          {600, 320}, 40);
    showPicture();
    connect(this, &ui::Form::loaded, this, [this] {
        lblVersion->setCaption(u"v%1\r\nQuillon Build: 684"_s.arg(modCommon::GetBuildText()));
        modGUI_Uti::CenterFormOnScreen(this);
    });
    for (ui::Widget *part :
         std::initializer_list<ui::Widget *>{this, lblName, Label1, lblVersion, lblMsgSize})
        connect(part, &ui::Widget::clicked, this, [this] { unload(); });
}

} // namespace console
