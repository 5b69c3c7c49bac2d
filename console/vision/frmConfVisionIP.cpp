/*
 * Lets the user type the IP address of a network camera, which is itself the stored source, and
 * opens a preview that fetches from it.
 */
#include "console/vision/frmConfVisionIP.h"

#include "console/vision/frmSnapShotIP.h"
#include "core/common/VarnekUtiCommon.h"

using namespace Qt::StringLiterals;

namespace console {

frmConfVisionIP::frmConfVisionIP(std::shared_ptr<ServerSession> session, int monitor)
    : VisionSource(u"frmConfVisionIP"_s, std::move(session), monitor) {
    build(u"Configure Vision IP"_s, {316, 304}, {}, {settings::text("txtIP", "I&P:", "", "0.0.0.0")});
    txtIP = find<ui::TextBox>(u"txtIP"_s);
    txtIP->setMaxLength(15);
}

bool frmConfVisionIP::mayUseSource() {
    // The refusal returns false, so it gives the message and the answer at once.
    return VarnekUtiCommon::IsValidValue(txtIP->text(), VarnekUtiCommon::IpAddressValue) ||
           refuse(txtIP, u"A valid capture IP address must be typed."_s);
}

SnapShot *frmConfVisionIP::makePreview(const Visi &entered) {
    return new frmSnapShotIP(*this, entered);
}

} // namespace console
