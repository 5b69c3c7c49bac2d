#include "console/frmSplash.h"

#include "core/common/modCommon.h"
#include "core/ui/formSize.h"

using namespace Qt::StringLiterals;

namespace console {

frmSplash::frmSplash() : ConsoleWindow(u"frmSplash"_s) {
    using namespace layout;
    setBorderStyle(ui::BorderNone);
    build(column({row({space(80), programTitle(lblName, Label1)}), space(),
                  worded(label(lblVersion, "lblVersion", 24), {})}),
          {600, 320}, 40);
    showPicture();
    connect(this, &ui::Form::loaded, this, [this] {
        lblVersion->setCaption(u"v"_s + modCommon::GetBuildText());
        modGUI_Uti::CenterFormOnScreen(this);
    });
    connect(this, &ui::Widget::clicked, this, [this] { unload(); });
}

} // namespace console
