// Which camera in the network watches for a monitor.
#pragma once
#include "console/vision/VisionSource.h"

namespace console {

class frmConfVisionIP : public VisionSource {
    Q_OBJECT
public:
    explicit frmConfVisionIP(std::shared_ptr<ServerSession> session = {}, int monitor = 0);

private:
    void showSource(const QString &stored) override { txtIP->setText(stored); }
    QString source() const override { return txtIP->text(); }
    bool mayUseSource() override;
    SnapShot *makePreview(const Visi &entered) override;

    ui::TextBox *txtIP = nullptr;
};

} // namespace console
