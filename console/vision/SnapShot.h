// Tries a camera out: left what it sees, right what is left of it for the detection areas, below it the
// result. What the windows for both kinds of cameras share.
#pragma once
#include "console/vision/ProcessedPicture.h"
#include "console/vision/VisionSource.h"
#include "platform/ui/CheckBox.h"
#include "platform/ui/PictureBox.h"
#include "platform/ui/Shape.h"
#include "platform/ui/Timer.h"

namespace console {

class frmProcVision;

class SnapShot : public ConsoleWindow {
    Q_OBJECT
public:
    // Takes a picture each so many milliseconds; 0: none.
    void start(int rate);
    void pause(bool on) { tmrCapture->setEnabled(!on); }
    // Shows the stored picture and what the areas tell about it. One that can't be read changes nothing.
    void showPicture();

protected:
    // Of the sizes only that of the processing counts here. The source outlives the window.
    SnapShot(const QString &name, VisionSource &source, const Visi &sizes);

    // What the camera has seen since the last time, as a file has it; empty: nothing, or not all of it. Never
    // waits.
    virtual QByteArray takePicture() = 0;
    virtual void stop() {}

private:
    void tick();
    bool store() const;
    void showPulse(bool on);
    void openEditor();

    VisionSource &m_source;
    QByteArray m_last; // as the camera sent it
    ProcessedPicture m_picture;
    QRect m_placeOfSeen, m_placeOfProcessed;
    QList<QPointer<frmProcVision>> m_editors;

    ui::PictureBox *picSnap = nullptr;
    ui::PictureBox *picTmrProc = nullptr;
    TarskButton *cmdProcess = nullptr;
    ui::Shape *shaPulse = nullptr; // the result as a band
    ui::CheckBox *chkPulse = nullptr;
    ui::Timer *tmrCapture = nullptr;
};

} // namespace console
