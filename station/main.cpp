// The services beside the programs, for one company: central station, machine monitor and server API.
#include "comm/warnings.h"
#include "core/localstore/modDatabases.h"
#include "core/system/ProgramState.h"
#include "data/machine/Mach.h"
#include "station/ErpInterface.h"
#include "station/FailureCauses.h"
#include "station/History.h"
#include "station/LatestSockets.h"
#include "station/MessageHandler.h"
#include "station/ServerApi.h"
#include "station/Settings.h"
#include "station/company.h"
#include "station/serverTasks.h"

#include <QCommandLineParser>
#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QThread>
#include <iostream>

using namespace Qt::StringLiterals;
using database::guarded;

namespace {

// Parses in its constructor, so the QCoreApplication must exist before it.
class Arguments {
public:
    Arguments() {
        m_parser.addHelpOption();
        m_parser.addOptions(
            {{u"db"_s, u"Server of the company's database"_s, u"host:port"_s},
             {u"company"_s, u"Its ten digits"_s, u"id"_s, u"0000000001"_s},
             {u"http"_s, u"Port of the server API; 0 takes a free one"_s, u"port"_s, u"8080"_s},
             {u"listen"_s, u"Address to listen on. Terminals log in without a password: keep it private"_s,
              u"address"_s, u"127.0.0.1"_s},
             {u"speed"_s, u"How many times faster the simulated machines live"_s, u"factor"_s, u"1"_s},
             {u"only"_s, u"Parts to run: central, monitor, http"_s, u"list"_s, u"central,monitor,http"_s}});
        // Ends the program itself after --help or an unknown option; the code below sees only
        // options that could be parsed.
        m_parser.process(*QCoreApplication::instance());
    }
    QString text(const QString &name) const { return m_parser.value(name); }
    // Text that is no number gives 0, which for http means a free port.
    int number(const QString &name) const { return text(name).toInt(); }
    // Whole names are compared without trimming, so the list has to be written without blanks:
    // "central,http".
    bool runs(const QString &part) const { return text(u"only"_s).split(u',').contains(part); }
    // The server API is no half: start() asks runs() for it directly.
    QList<StationServices::Half> halves() const {
        QList<StationServices::Half> result;
        if (runs(u"central"_s))
            result << StationServices::Central;
        if (runs(u"monitor"_s))
            result << StationServices::Monitor;
        return result;
    }

private:
    QCommandLineParser m_parser;
};

// Without a column some records would not be stored, and nobody would hear of it.
bool isUpToDate() {
    const QStringList missing = modDatabases::MissingColumns();
    if (missing.isEmpty())
        return true;
    std::cerr
        << "The company's database was made by an earlier version. Run additions.sql there first; it lacks "
        << missing.join(u", "_s).toStdString() << std::endl;
    return false;
}

// When a terminal has stopped in the middle of a change, the others don't wait for it for long. False without
// the database.
bool limitWaiting() {
    // A session setting lasts only as long as its connection, so tick() repeats it and a reopened
    // connection gets it too. Zero affected rows count as success; only a negative result is a
    // failure.
    return edb().execute(u"SET SESSION innodb_lock_wait_timeout=1"_s) >= 0;
}

// False with a message when nothing opens.
bool openCompany(const Arguments &arguments) {
    // "host:3306" gives host and port 3306; without a colon the port becomes 0.
    const QString server = arguments.text(u"db"_s);
    QString error = company::open(server.section(u':', 0, 0), server.section(u':', 1).toInt(),
                                  arguments.text(u"company"_s));
    try {
        // The order matters: settings are read only once the company is open. When one of these
        // steps fails without a text, the general message below is printed alone.
        if (error.isEmpty() && settings().read() && limitWaiting()) {
            // A name here means that another station has taken over, and this one must not start
            // beside it.
            const QString master = company::laterMaster();
            if (master.isEmpty())
                return isUpToDate();
            error = master + u" is the master now."_s;
        }
    } catch (const RunTimeError &failure) {
        error = failure.description();
    }
    std::cerr << "The company's database can't be opened. " << error.toStdString() << std::endl;
    return false;
}

// One company's services together.
class Station : public QObject {
public:
    // Only ties the parts together; nothing listens and no timer runs before start().
    explicit Station(const Arguments &arguments)
        : m_services(arguments.halves()), m_monitor(arguments.number(u"speed"_s)) {
        m_central.handle = [this](const VarnekCom::Message &message) { m_handler.handle(message); };
        m_central.taken = [this] {
            guarded([this] { m_handler.alertPersons(); });
            // Skipped only where this program has the monitor half and it is switched off. Without
            // that half the machines are still renewed here, although tick() does no monitor work
            // then.
            if (m_services.isOn(Half::Monitor) || !m_services.has(Half::Monitor))
                watchMachines(&Monitor::renew);
        };
        m_services.switched = [this] {
            // The same rule for the central half: a program that runs without it counts as on.
            m_central.setOn(m_services.isOn(Half::Central) || !m_services.has(Half::Central));
        };
        m_monitor.tellTerminals = [this](const QString &content, const QString &except) {
            m_central.tellTerminals(content, except);
        };
        connect(&m_central, &CentralStation::connectionChanged, this,
                [this](const QString &terminal, int port, bool isConnected) {
                    m_status.connectionChanged(terminal, port, isConnected);
                });
        connect(&m_timer, &QTimer::timeout, this, [this] { tick(); });
        services::use(m_tasks);
        program().link.connected = true; // every change is heard of here: what was read may be kept
    }

    // Takes the ports first, so that a failure ends the program before the status begins or the
    // timer runs. On false a message has been printed and main() returns 1.
    bool start(const Arguments &arguments) {
        const QHostAddress address(arguments.text(u"listen"_s));
        const int terminals = settings().number(u"PortBase"_s), http = arguments.number(u"http"_s);
        if (arguments.runs(u"central"_s) && !soon([&] { return m_central.listen(address, terminals); }))
            return fail(u"terminals"_s, terminals);
        if (arguments.runs(u"http"_s) && !soon([&] { return m_http.listen(address, quint16(http)); }))
            return fail(u"the server API"_s, http);
        // Called by hand once, to give the central station its first on or off before anything is
        // switched.
        m_services.switched();
        m_status.begin();
        m_timer.start(1000);
        // Prints the ports asked from the servers, since with --http 0 the number is known only
        // after listening.
        std::cout << "Ready on " << address.toString().toStdString() << ", terminals " << m_central.port()
                  << ", http " << m_http.serverPort() << std::endl;
        return true;
    }

private:
    // A program that is just ending may still hold the port.
    static bool soon(const std::function<bool()> &listen) {
        // Tries at once and then every 50 ms for about five seconds. The sleep blocks the thread,
        // which is acceptable only because start() runs before the event loop.
        QDeadlineTimer patience(5000);
        while (!listen()) {
            if (patience.hasExpired())
                return false;
            QThread::msleep(50);
        }
        return true;
    }
    static bool fail(const QString &what, int port) {
        std::cerr << "Port " << port << " for " << what.toStdString() << " is in use." << std::endl;
        return false;
    }
    // When the connection breaks, the last state may have been written all the same.
    void watchMachines(void (Monitor::*work)()) {
        // After a failure nobody can tell which states were stored, so the central station is told
        // to doubt those it holds.
        if (!guarded([&] { (m_monitor.*work)(); }))
            m_central.doubtPresentStates();
    }
    // Runs each second. The database is checked first, because all the work after it relies on it.
    void tick() {
        if (!edb().ConRead())
            company::reopen();
        // While the database is away terminals keep their messages.
        const bool isAway = !settings().read() || !limitWaiting();
        // The exchange keeps the new value and gives the former one, so a long outage is logged
        // once at its start and once at its end, not every second.
        if (std::exchange(m_isAway, isAway) != isAway)
            qWarning() << (isAway ? "The database does not answer: terminals keep what they record"
                                  : "The database answers again");
        // Ends the sessions and leaves out the rest of this tick; the next one tries the database
        // again.
        if (isAway)
            return m_central.endSessions();
        guarded([this] { m_central.tick(); });
        // Each job has a guarded call of its own, so that one which fails doesn't take the place
        // of the next.
        if (m_services.isOn(Half::Monitor)) {
            watchMachines(&Monitor::tick);
            guarded([this] { m_failureCauses.tick(); });
            guarded([this] { m_history.tick(); });
            guarded([this] { m_calendar.askWhenDue(); });
            guarded([this] { m_calendar.tick(); });
        }
        // From here on the work doesn't depend on which half is switched on.
        m_tasks->tick();
        m_status.renew();
        // Leaves the event loop with code 0, unlike a failed start, which gives 1.
        if (!m_status.isWanted())
            QCoreApplication::quit();
    }

    using Half = StationServices::Half;
    // Members are constructed in this order and destroyed in reverse. Those that take references
    // to others, as m_handler and m_api do, must stay below them.
    StationServices m_services;
    std::shared_ptr<serverTasks::EveryMinute> m_tasks = std::make_shared<serverTasks::EveryMinute>();
    StationStatus m_status;
    CentralStation m_central;
    Monitor m_monitor;
    FailureCauses m_failureCauses;
    History m_history;
    PlannedCalendar m_calendar;
    MessageHandler m_handler{m_central, m_monitor, m_status, m_calendar};
    ServerApi m_api{m_services};
    ErpInterface m_erp;
    // One port serves both: ErpInterface picks out its own requests, and the server API answers
    // the others.
    HttpServer m_http{[this](const HttpRequest &request) {
        return ErpInterface::isFor(request) ? m_erp.answer(request) : m_api.answer(request);
    }};
    QTimer m_timer;
    bool m_isAway = false; // the database
};

} // namespace

// The order is needed: the arguments need the application, and the station reads settings that
// openCompany() has loaded.
int main(int argc, char **argv) {
    QCoreApplication app(argc, argv);
    const Arguments arguments;
    if (!openCompany(arguments))
        return 1;
    VarnekCom::logWarnings();
    LatestSockets::makeRoom();
    Station station(arguments);
    return station.start(arguments) ? QCoreApplication::exec() : 1;
}
