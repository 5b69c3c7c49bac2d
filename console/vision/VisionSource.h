// Where the pictures of a monitored signal come from, and at which sizes they are taken and looked at: a
// camera of this computer, or one in the network. What both windows share. The preview opens from here, and
// from there the editor of the areas; each closes with the one before.
#pragma once
#include "console/ServerSession.h"
#include "console/vision/AreaSet.h"
#include "console/words.h"
#include "data/machine/Visi.h"
#include "platform/ui/Frame.h"

namespace console {

class SnapShot;

class VisionSource : public ConsoleWindow {
    Q_OBJECT
public:
    int monitor() const { return m_monitor; }
    // The stored camera is shown, or that there is none. Else it couldn't be read, or nothing is plugged in.
    bool isFilled() const { return !m_isLoading; }
    // What preview and editor work on, too.
    AreaSet &areas() { return m_areas; }
    // The last picture that the preview has taken.
    QString snapshotFile() const;

    // There is something to be stored. Not while the window fills itself, nor when it couldn't.
    void MarkChanged();
    bool isChanged() const { return m_isChanged; }

protected:
    // Without a session the window only shows what it looks like.
    VisionSource(const QString &name, std::shared_ptr<ServerSession> session, int monitor)
        : ConsoleWindow(name), m_session(std::move(session)), m_monitor(monitor) {}
    // The source itself stands above the capture size; without one here it is the given entry.
    void build(const QString &title, QSizeF size, Items source, std::vector<settings::Row> entry = {});

    // False: there is nothing to choose from, the user knows it, and the window stays as it is.
    virtual bool findSources() { return true; }
    virtual void showSource(const QString &stored) = 0; // may throw after showing another one
    virtual QString source() const = 0;
    virtual bool mayUseSource() = 0;
    virtual SnapShot *makePreview(const Visi &entered) = 0;
    // The preview is on the screen. False when it gets no pictures; the user knows it.
    virtual bool startCamera(const Visi & /*entered*/) { return true; }
    // The preview has been closed.
    virtual void WindowDestroyed();

    bool refuse(ui::Widget *entry, const QString &message); // false
    SnapShot *preview() const;

private:
    void connectControls();
    void fill();
    Visi entered() const;
    bool mayAccept();
    void lockProcessSize(bool on);
    void openPreview();
    void closePreview();
    void save();
    bool perform(const std::function<void()> &work);

    std::shared_ptr<ServerSession> m_session;
    const int m_monitor;
    StoredCamera m_stored;
    AreaSet m_areas;
    bool m_isLoading = true;
    bool m_isChanged = false;
    QPointer<SnapShot> m_preview;

    ui::Frame *Frame1 = nullptr;
    ui::Frame *Frame2 = nullptr;
    TarskButton *cmdCancel = nullptr;
    TarskButton *cmdTry = nullptr;
    TarskButton *cmdSave = nullptr;
    struct Size {
        ui::TextBox *box;
        qint16 Visi::*member;
    };
    std::array<Size, 5> m_sizes; // in the order in which they are checked
};

// Shows a new window beside its owner, which it stays above, and deletes it once it is closed. It may cover
// others where the screen has no room.
void showBeside(ConsoleWindow *window, QWidget *owner, QPoint corner);

} // namespace console
