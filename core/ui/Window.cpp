#include "core/ui/Window.h"
#include "core/system/ProgramState.h"
#include "core/ui/VarnekLan_forms.h"
#include "core/ui/modGUI_Uti.h"

Window::Window(const QString &name) : ui::Form(name) {
    connect(this, &ui::Form::loaded, this, [this] {
        modGUI_Uti::ApplyFormColors(this, program().device.Theme);
        modGUI_Uti::ScaleFormControls(this);
        modGUI_Uti::PlaceForm(this);
        VarnekLan::TranslateForm(this);
    });
    connect(this, &ui::Form::queryUnload, this, [this](bool &cancel, int mode) {
        if (mode != ui::ClosedByBox)
            return;
        cancel = true;
        closeBoxPressed();
    });
}

void Window::build(layout::Item content, QSizeF designedSize, double margin) {
    layout::build(this, std::move(content), designedSize, margin);
}
