// The button that opens the camera of a monitor. Each monitor has one window, which closes with the document.
#pragma once
#include "console/document/DocumentPart.h"

#include <QPointer>

namespace console {

class VisionSource;

class CameraWindows : public DocumentPart {
    Q_OBJECT
public:
    using DocumentPart::DocumentPart;
    void connectControls() override;
    bool mayClose() override;
    // Before the monitor goes. False: the person wants to keep what was changed there.
    bool close(int monitor);

private:
    void open();

    QList<QPointer<VisionSource>> m_windows;
};

} // namespace console
