// The services of the server, as the console sees and commands them. Central station and machine monitor are
// halves of this program and are switched on and off; the web server is only noted down. Which are installed,
// and start by themselves, stands in the machine's settings.
#pragma once
#include "platform/services.h"
#include "station/HttpServer.h"

class StationServices {
public:
    enum Half { Central, Monitor };
    // The other half belongs to another station, or to none.
    explicit StationServices(const QList<Half> &halves);

    bool has(Half half) const { return m_halves.contains(half); }
    bool isOn(Half half) const;
    std::function<void()> switched; // one of them was, or both

    // Both answer with the data of the reply, or throw.
    QString read(const HttpRequest &request);
    QString command(const HttpRequest &request);

private:
    void install(const QString &name, services::StartType startType);
    void uninstall(const QString &name);

    QList<Half> m_halves;
    services::Memory m_services;
};
