#include "console/document/CameraWindows.h"

#include "console/document/MonitorPage.h"
#include "console/document/frmDocument.h"
#include "console/vision/frmConfVision.h"
#include "console/vision/frmConfVisionIP.h"

#include <QScreen>

namespace console {

void CameraWindows::connectControls() {
    m_document.addCommand("cmdSigConf", [this] { open(); });
    connect(&m_document, &ui::Form::unloading, this, [this] {
        for (const QPointer<VisionSource> &window : std::as_const(m_windows)) {
            if (window)
                window->unloadUnasked();
        }
    });
}

void CameraWindows::open() {
    const auto &page = m_document.part<MonitorPage>();
    const Moni *monitor = page.selected();
    if (!monitor)
        return;
    const bool isOfComputer = page.entries().vendor() == Moni::Vision;
    m_windows.removeAll(nullptr);
    for (VisionSource *window : std::as_const(m_windows)) {
        if (window->monitor() != monitor->Id || !window->visible())
            continue;
        const bool isOfItsKind = isOfComputer == (qobject_cast<frmConfVision *>(window) != nullptr);
        if (isOfItsKind && window->isFilled())
            return window->showModeless();
        if (!window->unload()) // the monitor has got another camera, or one at last
            return;
    }
    VisionSource *window = nullptr;
    if (isOfComputer)
        window = new frmConfVision(m_document.keptSession(), monitor->Id);
    else
        window = new frmConfVisionIP(m_document.keptSession(), monitor->Id);
    m_windows << window;
    showBeside(window, m_document.window(), m_document.screen()->availableGeometry().topLeft());
}

bool CameraWindows::mayClose() {
    return std::ranges::all_of(m_windows, [](const QPointer<VisionSource> &window) {
        return !window || window->mayUnload(ui::ClosedByProgramEnd);
    });
}

bool CameraWindows::close(int monitor) {
    return std::ranges::all_of(m_windows, [monitor](const QPointer<VisionSource> &window) {
        return !window || window->monitor() != monitor || window->unload();
    });
}

} // namespace console
