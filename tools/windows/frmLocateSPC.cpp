/*
 * Provides the SPC search in three views of the same measure, covering the last 24 hours. The
 * views differ only in the list index passed to open.
 */
#include "quality/frmLocateSPC.h"
#include "core/common/VarnekUtiCommon.h"
#include "tools/windows/AllWindows.h"

using namespace Qt::StringLiterals;

static void open(frmLocateSPC &form, int view) {
    // Read once, so that both ends of the period rest on the same moment.
    const QString now = VarnekUtiCommon::GetNowStamp();
    form.ShowIt({.machine = u"IM03"_s,
                 .product = u"HOUS150"_s,
                 .program = u"DIM"_s,
                 .measure = u"D1"_s,
                 .from = VarnekUtiCommon::StampAfter(now, -24 * 3600),
                 .to = now});
    // The view is set before cmdShow is pressed, so the search starts with it.
    form.find<ui::ComboBox>(u"cmbGrdType"_s)->setListIndex(view);
    emit form.find<TarskButton>(u"cmdShow"_s)->clicked();
}

static const Windows windows{
    window<frmLocateSPC>("frmLocateSPC", [](frmLocateSPC &form) { open(form, 0); }),
    window<frmLocateSPC>("frmLocateSPC.chart", [](frmLocateSPC &form) { open(form, 1); }),
    window<frmLocateSPC>("frmLocateSPC.histogram", [](frmLocateSPC &form) { open(form, 2); }),
};
