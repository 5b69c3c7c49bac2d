/*
 * Draws on the canvas of frmConfGraphLines by sending tool clicks and mouse presses, and opens the
 * same window for a task without drawing.
 */
#include "config/frmConfGraphLines.h"
#include "tools/windows/AllWindows.h"

using namespace Qt::StringLiterals;

// The position is given as shares of the canvas, from 0 to 1, so it fits any size: on a canvas 800
// wide, 0.1 becomes 80.
static void press(const frmConfGraphLines &form, double x, double y) {
    auto *canvas = form.find<ui::PictureBox>(u"picMain"_s);
    emit canvas->mousePressed(ui::LeftButton, 0, x * canvas->width(), y * canvas->height());
}

// The tools share one name, so the number picks the button among them.
static void choose(const frmConfGraphLines &form, int tool) {
    emit form.find<TarskButton>(u"lblButton"_s, tool)->clicked();
}

static const Windows windows{
    window<frmConfGraphLines>("frmConfGraphLines",
                              [](frmConfGraphLines &form) {
                                  form.ShowIt(nullptr, {.ids = {u"ASSY"_s}});
                                  // The tool comes before the presses that are meant for it: three
                                  // with tool 1, then one with tool 0.
                                  choose(form, 1);
                                  press(form, 0.1, 0.72);
                                  press(form, 0.5, 0.72);
                                  press(form, 0.6, 0.2);
                                  choose(form, 0);
                                  press(form, 0.3, 0.8);
                              }),
    window<frmConfGraphLines>("frmConfGraphLinesTasks",
                              [](frmConfGraphLines &form) {
                                  form.ShowIt(nullptr, {.owner = frmConfGraphLines::Opening::Tasks,
                                                        .ids = {u"IM01-WEIGH"_s}});
                              }),
};
