// The console's windows for cameras, in front of a press.
#include "console/vision/frmConfVision.h"
#include "console/vision/frmConfVisionIP.h"
#include "console/vision/frmProcVision.h"
#include "console/vision/frmSnapShot.h"
#include "example/camera/cameraPicture.h"
#include "platform/paths.h"
#include "platform/ui/ListBox.h"
#include "tools/windows/AllWindows.h"

#include <QDir>

using namespace Qt::StringLiterals;
using namespace console;

namespace {

// The preview and the editor know it as long as they are there.
VisionSource &source(bool isProducing) {
    static auto *window = new frmConfVision;
    AreaSet &areas = window->areas();
    areas.clear();
    modGraphWin::AddArea(areas, {.Id = u"A"_s,
                                 .x1 = 0.735,
                                 .y1 = 0.335,
                                 .x2 = 0.83,
                                 .y2 = 0.435,
                                 .LowGreat = true,
                                 .Threshold = 1'400'000,
                                 .AndOr = true});
    modGraphWin::AddArea(
        areas,
        {.Id = u"B"_s, .x1 = 0.735, .y1 = 0.1, .x2 = 0.83, .y2 = 0.2, .Threshold = 2'100'000, .AndOr = true});
    modGraphWin::SelectArea(areas, u"A"_s);
    QDir().mkpath(QFileInfo(window->snapshotFile()).path());
    cameraPicture({.isProducing = isProducing, .count = 12481}).save(window->snapshotFile());
    return *window;
}

WindowEntry preview(const char *name, bool isProducing) {
    return {QString::fromLatin1(name), [isProducing] {
                static const ui::Camera camera;
                auto form = std::make_unique<frmSnapShot>(source(isProducing), Visi(), camera);
                form->load();
                form->showPicture();
                return form;
            }};
}

WindowEntry editor(const char *name, QSize processing) {
    return {QString::fromLatin1(name), [processing] {
                auto form = std::make_unique<frmProcVision>(source(true), processing);
                form->load();
                return form;
            }};
}

const Windows windows{
    window<frmConfVision>(
        "frmConfVision",
        [](frmConfVision &form) {
            auto *drivers = form.find<ui::ListBox>(u"lstDrivers"_s);
            drivers->clear();
            drivers->addItems({u"Integrated camera"_s, u"USB 2.0 PC Cam"_s, u"Press 2.jpg"_s});
            drivers->setListIndex(2);
        }),
    window<frmConfVisionIP>("frmConfVisionIP", [](frmConfVisionIP &) {}),
    preview("frmSnapShot", true),
    preview("frmSnapShot.stopped", false),
    editor("frmProcVision", {160, 120}),
    editor("frmProcVision.large", {800, 500}),
};

} // namespace
