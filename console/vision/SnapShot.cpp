#include "console/vision/SnapShot.h"

#include "console/vision/frmProcVision.h"
#include "core/common/modCommon.h"
#include "core/system/RunTimeError.h"
#include "platform/ui/Camera.h"

using namespace Qt::StringLiterals;

namespace console {

SnapShot::SnapShot(const QString &name, VisionSource &source, const Visi &sizes)
    : ConsoleWindow(name), m_source(source), m_picture({sizes.ProWidth, sizes.ProHeight}) {
    using namespace layout;
    setCaption(u"Preview"_s);
    build(column({row({picture(picSnap, "picSnap"), picture(picTmrProc, "picTmrProc")}).height(stretch),
                  row({command(button(cmdProcess, "cmdProcess"), u"Process"_s, stretch, 32),
                       layers({shape(shaPulse, "shaPulse"),
                               row({worded(check(chkPulse, "chkPulse"), u"Pulse"_s)}).margins(10, 0)})})
                      .height(32)}),
          {672, 304}, 12);
    m_placeOfSeen = picSnap->geometry();
    m_placeOfProcessed = picTmrProc->geometry();
    chkPulse->setLocked(true);
    tmrCapture = new ui::Timer(this, u"tmrCapture"_s, 3000, false);
    connect(tmrCapture, &ui::Timer::ticked, this, &SnapShot::tick);
    connect(cmdProcess, &TarskButton::clicked, this, &SnapShot::openEditor);
    connect(this, &ui::Form::loaded, this, [this] { showPulse(false); });
    connect(this, &ui::Form::unloading, this, [this] {
        tmrCapture->setEnabled(false);
        stop();
        for (const QPointer<frmProcVision> &editor : std::as_const(m_editors)) {
            if (editor)
                editor->unload();
        }
    });
}

void SnapShot::start(int rate) {
    tmrCapture->setInterval(rate);
    tmrCapture->setEnabled(true);
}

void SnapShot::tick() {
    const QByteArray picture = takePicture();
    if (picture.isEmpty())
        return;
    m_last = picture;
    if (store())
        showPicture();
}

bool SnapShot::store() const {
    return ui::replacePicture(m_source.snapshotFile(), m_last);
}

void SnapShot::showPicture() {
    try {
        if (m_picture.load(m_source.snapshotFile()) != 0)
            return;
        showFitted(*picSnap, m_placeOfSeen, m_picture.seen(), Fit::Smooth);
        showFitted(*picTmrProc, m_placeOfProcessed, m_picture.picture(), Fit::Pixels);
        showPulse(m_picture.isPulse(m_source.areas()));
    } catch (const RunTimeError &) { // a message with each picture would help nobody
    }
}

void SnapShot::showPulse(bool on) {
    const int color = modCommon::GetThemeColor(0, on ? modCommon::GREEN : modCommon::GREY);
    chkPulse->setValue(on ? ui::CheckTicked : ui::CheckClear);
    chkPulse->setBackColor(color);
    shaPulse->setBackColor(color);
}

void SnapShot::openEditor() {
    const ui::WaitCursor waiting(this);
    // Another company's monitor may have the same number, and have left its picture.
    if (m_last.isEmpty())
        QFile::remove(m_source.snapshotFile());
    else
        store();
    auto *editor = new frmProcVision(m_source, m_picture.size());
    m_editors << editor;
    showBeside(editor, this, frameGeometry().bottomLeft() + QPoint(0, 1));
}

} // namespace console
