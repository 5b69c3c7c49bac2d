/*
 * Provides the SPC entry form for a machine opened without any input, and for another partway
 * through a series. There, enter types the values one by one and leaves the last in the field.
 */
#include "quality/frmSPCData.h"
#include "core/common/VarnekUtiCommon.h"
#include "tools/windows/AllWindows.h"

using namespace Qt::StringLiterals;

namespace {

// Somebody has entered the first values and is typing the next one.
void enter(frmSPCData &form, const QStringList &values) {
    form.ShowIt({.machine = u"IM03"_s});
    auto *value = form.find<ui::TextBox>(u"txtValue"_s);
    auto *insert = form.find<TarskButton>(u"cmdInsert"_s);
    // Each pass first inserts what the previous one typed, so the last value is never inserted.
    // With 16 values and a field that starts empty, 15 are inserted.
    for (const QString &next : values) {
        if (!value->text().isEmpty())
            emit insert->clicked();
        value->setText(next);
    }
}

// Four measures take turns, around 24, 80, 4 and 150. These 15 values stop after the third, so the
// value added by each window belongs to the fourth.
const QStringList good{u"24.01"_s, u"80.02"_s, u"4.02"_s,  u"150.1"_s, u"24.02"_s,
                       u"79.97"_s, u"3.98"_s,  u"150"_s,   u"24"_s,    u"80.01"_s,
                       u"4.05"_s,  u"149.9"_s, u"24.03"_s, u"80.05"_s, u"4.01"_s};

} // namespace

static const Windows windows{
    window<frmSPCData>("frmSPCData.nothing", [](frmSPCData &form) { form.ShowIt({.machine = u"AS01"_s}); }),
    window<frmSPCData>("frmSPCData", [](frmSPCData &form) { enter(form, good + QStringList{u"150.1"_s}); }),
    window<frmSPCData>("frmSPCData.outside",
                       [](frmSPCData &form) { enter(form, good + QStringList{u"150.4"_s}); }),
};
