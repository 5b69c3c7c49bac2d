// The services of the company as cards, from which they are installed, started and stopped, and the state of
// the Nimbra synchronisation.
#pragma once
#include "console/document/DocumentPart.h"
#include "console/server/NTServiceControl.h"
#include "console/server/ServerServices.h"
#include "console/words.h"
#include "platform/ui/Frame.h"
#include "platform/ui/Label.h"
#include "platform/ui/Shape.h"

#include <QDeadlineTimer>

namespace console {

class ServiceCards : public DocumentPart {
    Q_OBJECT
public:
    using DocumentPart::DocumentPart;
    layout::Item content();
    void connectControls() override;
    void refreshActivity() override;

    enum State { Off, Stopped, Waiting, Started };
    void show(int row, State state);

    // Asks for the state of all services. Without the pictures only the buttons follow.
    void CheckServices(bool withPictures);
    // A server that kept silent may answer again: nobody waits for the next look.
    void lookAtOnce() { m_nextLook.setRemainingTime(0); }
    // False on the standby of two servers: only its supervisor may be started.
    bool ServicesRunHere() const { return m_runHere; }
    void setServicesRunHere(bool runHere);
    // What the administrator has entered for them.
    ServiceAccess access() const;

private:
    struct Service {
        ServiceAnswer installed = {.refusal = QStringLiteral("?")}; // not asked yet
        ServiceAnswer state = {};
        QString refusal() const { return installed.refusal + state.refusal; } // why it isn't known
        bool isInstalled() const { return refusal().isEmpty() && installed.code == 0; }
        bool isStopped() const { return isInstalled() && state.code == NTServiceControl::Stopped; }
        bool isRunning() const { return isInstalled() && state.code == NTServiceControl::Running; }
    };

    layout::Item serviceCard(int number, const char *name);

    ServerServices services() const;
    Service check(ServiceNumber number) const;
    void EnableServiceControls(bool enable);
    void showCommands(int number);
    void setMeaning(TarskButton &button, const QString &caption);
    void showPictures();
    void tellSilence();

    void installOrUninstall(ServiceNumber number);
    void startOrStop(ServiceNumber number);
    bool tellPort();
    void finish(const ServiceAnswer &answer);
    void tellWhyNot(ServiceNumber number);

    std::array<Service, managedServices.size()> m_services;
    std::array<Service, managedServices.size()> m_pressed; // as they were shown when a command was pressed
    bool m_runHere = true;
    bool m_isBarred = false;      // the server lets nobody ask
    bool m_hasComplained = false; // of a server that doesn't answer
    QDeadlineTimer m_nextLook{0}; // nobody waits every five seconds for a server that keeps silent

    ui::Frame *Frame5 = nullptr;
    ui::ControlArray<ui::Shape> shaService;
    ui::ControlArray<ui::Label> lblServiceName;
    ui::ControlArray<ui::Label> imgOff, imgStopped, imgStarted, imgWait; // one of them is visible
    ui::ControlArray<TarskButton> cmdSrvStart, cmdSrvInstall;
    ui::Label *lblNimbraStatus = nullptr;
};

} // namespace console
