/*
 * Measures how long nobody has touched the terminal, and uses the quiet time to make windows in
 * advance and to show the screen saver. An event filter on the application notes the tick of the
 * last input, and CheckScreenSaver compares it with the present one on each call. Before
 * watchActivity has run, the idle time is 0 and the check does nothing. The remaining functions
 * start the updater from the program folder, or the program itself when that fails.
 */
#include "app/frmCalendar.h"
#include "app/frmCommunicate.h"
#include "app/frmEnterNumber.h"
#include "app/frmLocate.h"
#include "app/frmMessage.h"
#include "app/frmSelect.h"
#include "app/programLife.h"
#include "app/screens.h"
#include "data/machine/Devi.h"
#include "platform/clock.h"
#include "platform/elevation.h"
#include "platform/paths.h"
#include "platform/process.h"
#include "production/RecordingWindow.h"

using namespace Qt::StringLiterals;

namespace modMain {
namespace {

constexpr int restingAfter = 2; // seconds without a touch

class ActivityWatch : public QObject {
public:
    using QObject::QObject;
    // Creation counts as a touch, so idle time does not start from an arbitrary tick.
    qint64 last = clockwork::tickCount();

protected:
    bool eventFilter(QObject *, QEvent *event) override {
        switch (event->type()) {
        case QEvent::MouseButtonPress:
        case QEvent::MouseMove:
        case QEvent::Wheel:
        case QEvent::KeyPress:
        case QEvent::TouchBegin:
            last = clockwork::tickCount();
            break;
        default:
            break;
        }
        // Input is only noted here; true would keep it from the windows.
        return false;
    }
};

// The application owns the watch, and this pointer becomes null by itself when the watch is
// deleted.
QPointer<ActivityWatch> watch;

template <RecordingWindow::Page page>
void makePage() {
    // There may be no function for the page, and calling an empty one would throw.
    if (const auto &window = RecordingWindow::window(page))
        window();
}

// Windows that open often are made while nobody waits, one at a time.
void makeNextWindow() {
    static const std::function<void()> windows[] = {[] { the<frmEnterNumber>(); },
                                                    [] { the<frmSelect>(); },
                                                    makePage<RecordingWindow::TimeSheetPage>,
                                                    makePage<RecordingWindow::ProductionPage>,
                                                    [] { the<frmCalendar>(); },
                                                    [] { the<frmCommunicate>(); },
                                                    [] { the<frmLocate>(); },
                                                    [] { the<frmMessage>(); }};
    // Moves on by one with each call and stays at the end, so each window is made here once.
    static size_t next = 0;
    if (next < std::size(windows))
        windows[next++]();
}

} // namespace

void watchActivity() {
    // A second call must not install another filter; it only starts the idle time again.
    if (!watch) {
        watch = new ActivityWatch(qApp);
        qApp->installEventFilter(watch);
    }
    watch->last = clockwork::tickCount();
}

qint64 idleSeconds() {
    return watch ? clockwork::secondsSince(watch->last) : 0;
}

void CheckScreenSaver() {
    if (!watch)
        return;
    const qint64 idle = idleSeconds();
    const bool isShown = screens().isScreenSaverShown();
    // Up to 2 seconds still count as touched: the screen saver goes, and no window is made that
    // could hold up the operator.
    if (idle <= restingAfter) {
        if (isShown)
            screens().closeScreenSaver();
        return;
    }
    const int wait = CurrentDevice().ScrWait;
    // A wait of 0 means no screen saver. With 60 it appears at the first check that finds 60 idle
    // seconds or more, and is not opened again while it is shown.
    if (wait != 0 && !isShown && idle >= wait)
        screens().showScreenSaver();
    makeNextWindow();
}

static QString updaterPath() {
    return paths::toOpen(paths::programFolder() + u"/Z9Updater"_s);
}

bool HasUpdater(const QString &updateServer) {
    return !updateServer.isEmpty() && QFileInfo(updaterPath()).isFile();
}

bool LaunchUpdater(const QString &updateServer, const QString &webBase) {
    if (!HasUpdater(updateServer))
        return false;
    const QString updater = updaterPath();
    const QStringList arguments{updateServer, u"tarskZ9"_s, webBase};
    const QString folder = paths::programFolder();
    // Where this user may write it needs no more rights, and must not get them: who could put another program
    // in its place would have them, too.
    return elevation::mayWrite(folder) ? process::start(updater, arguments, folder)
                                       : process::startElevated(updater, arguments, folder);
}

void ComeBackUpdated(const QString &updateServer, const QString &webBase) {
    // Reached when the updater is missing or could not be started; then nothing else here would
    // bring the program back.
    if (!LaunchUpdater(updateServer, webBase))
        process::start(QCoreApplication::applicationFilePath(), {u"U"_s}, paths::programFolder());
}

} // namespace modMain
