// What the station does about messages with a code in brackets that are meant for it.
#pragma once
#include "station/CentralStation.h"
#include "station/Monitor.h"
#include "station/PlannedCalendar.h"
#include "station/StationStatus.h"

class MessageHandler {
public:
    MessageHandler(CentralStation &central, Monitor &monitor, StationStatus &status,
                   PlannedCalendar &calendar)
        : m_central(central), m_monitor(monitor), m_status(status), m_calendar(calendar) {}

    // Inside the transaction that takes the message. Throws when the database refuses.
    void handle(const VarnekCom::Message &message);
    // After the commit: persons hear of messages that are there now.
    void alertPersons();

private:
    struct Call {
        const VarnekCom::Message &message;
        QStringList arguments;
        QString operator[](int index) const { return arguments.value(index); }
    };
    using Handler = void (MessageHandler::*)(const Call &call);
    static const QHash<QString, Handler> &handlers();

    void noteProgram(const Call &call);
    void notePerson(const Call &call);
    void trace(const Call &call);
    void changeState(const Call &call);
    void renewMachine(const Call &call);
    void countProduction(const Call &call);
    void updateOrder(const Call &call);
    void holdControlTasks(const Call &call);
    void prepareMachines(const Call &call);
    void renewCopies(const Call &call);
    void deleteMachine(const Call &call);
    void renameAreas(const Call &call);
    void createDashboard(const Call &call);
    void copyDashboards(const Call &call);
    void dropSubscriptions(const Call &call);
    void invitePerson(const Call &call);
    void alertPerson(const Call &call);
    void sendTables(const Call &call);
    void updateCopies(const Call &call);
    void noteCopies(const Call &call);
    void sendFigures(const Call &call);
    void planCalendar(const Call &call);
    void tellCalendar(const Call &call);
    void nothing(const Call &) {}

    CentralStation &m_central;
    Monitor &m_monitor;
    StationStatus &m_status;
    PlannedCalendar &m_calendar;
    QSet<QString> m_invitations; // ids of the messages that were carried out
    QStringList m_alerts;        // ids of messages that persons have yet to hear of
};
