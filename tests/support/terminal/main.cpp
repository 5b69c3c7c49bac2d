// A terminal without windows: changes units of measure of its own, one after the other, and is linked to the
// central station. Tests and benchmarks start many of them, and kill them.
//
// It works in the company that its parent shares (OtherProgram.h), prints "taken" and a number for each
// change that was accepted, "received" and the text of each message, and "sent" while nothing waits, and ends
// with its standard input.
#include "comm/CentralLink.h"
#include "comm/VarnekBuff.h"
#include "comm/waitingChanges.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/db/EDB.h"
#include "core/localstore/modDatabases.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "platform/clock.h"
#include "tests/support/OtherProgram.h"

#include <QCommandLineParser>
#include <QSocketNotifier>
#include <iostream>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {

// std::endl flushes each line, so a parent reading through a pipe gets it at once, and lines
// already reported survive when this process is killed. Without a value the word is still followed
// by a space.
void report(const char *what, const QString &value = {}) {
    std::cout << what << ' ' << value.toStdString() << std::endl;
}

// The constructor parses the command line of the running application, so a QCoreApplication must
// exist before an object of this class. QCommandLineParser::process ends the program itself on an
// unknown option.
class Arguments {
public:
    Arguments() {
        m_parser.addOptions({{u"station"_s, u"Port of the central station"_s, u"port"_s},
                             {u"name"_s, u"Of the terminal"_s, u"name"_s},
                             {u"first"_s, u"Number of the first change"_s, u"number"_s, u"0"_s},
                             {u"changes"_s, u"How many"_s, u"count"_s, u"0"_s},
                             {u"every"_s, u"Time between two changes"_s, u"ms"_s, u"100"_s},
                             {u"speed"_s, u"How fast the terminal's clock runs"_s, u"factor"_s, u"1"_s},
                             {u"setback"_s, u"Of its clock, every 50 changes"_s, u"seconds"_s, u"0"_s},
                             {u"now"_s, u"Time that a fast clock starts at"_s, u"stamp"_s},
                             {u"copies"_s, u"Works off-line, on copies of the tables"_s}});
        m_parser.process(*QCoreApplication::instance());
    }
    QString text(const QString &name) const { return m_parser.value(name); }
    // Gives 0 for an option that is absent without a default, and for text that is not a whole
    // number.
    int number(const QString &name) const { return text(name).toInt(); }
    bool isSet(const QString &name) const { return m_parser.isSet(name); }

private:
    QCommandLineParser m_parser;
};

} // namespace

int main(int argc, char **argv) {
    QCoreApplication app(argc, argv);
    const Arguments arguments;
    openSharedCompany(arguments.text(u"name"_s));
    program().company.CurrentSrvIP = u"127.0.0.1"_s;
    program().company.CurrentSrvPort = arguments.number(u"station"_s);
    modDatabases::CheckOptions(true);
    modDatabases::LoadOptions();
    if (arguments.isSet(u"copies"_s)) {
        // The flag is read again in the timer for changes below, where it adds a second change to
        // each step.
        program().device.KI = true;
        modDatabases::KeepCopies(true);
        edb().setBolOnlyOffline(true);
        waitingChanges::repeat();
    }
    VarnekCom::link.handleReceived = [](const VarnekCom::Message &message) {
        report("received", message.content);
        return true;
    };

    CentralLink link;
    link.start();
    // The clock moves by tickMs at each timeout, but timeouts come speed times as often. With a
    // tick of 1000 ms and a speed of 10, the timer fires every 100 ms and the clock advances 1000
    // ms each time.
    const int tickMs = program().options->CheckMessagesEvery;
    const int speed = arguments.number(u"speed"_s);
    if (speed > 1)
        clockwork::freezeAt(VarnekUtiCommon::StampToDate(arguments.text(u"now"_s)));
    QTimer control;
    int number = arguments.number(u"first"_s);
    const int end = number + arguments.number(u"changes"_s);
    QObject::connect(&control, &QTimer::timeout, [&] {
        if (speed > 1)
            clockwork::step(tickMs);
        // The clock has to move before the tick, so that the link works with the new time. "sent"
        // is repeated at every tick for as long as all changes are made and nothing waits.
        link.tick();
        if (number == end && !link.BolManageMsg && !program().link.packetsWaiting)
            report("sent");
    });
    control.start(tickMs / speed);

    const int setback = arguments.number(u"setback"_s);
    QTimer changes;
    QObject::connect(&changes, &QTimer::timeout, [&] {
        // With first 100 and 3 changes, end is 103: the timer sends 100, 101 and 102 and stops at
        // its fourth timeout. Without changes it stops at the first.
        if (number == end)
            return changes.stop();
        // Counted from 0, the clock goes back just before the changes 49, 99, 149 and so on.
        if (setback > 0 && number % 50 == 49)
            clockwork::freezeAt(clockwork::localNow().addSecs(-setback));
        // Terminal T1 and number 7 give T1-000007. The name in front keeps terminals with the same
        // numbers from inserting the same key; numbers above six digits stay whole.
        const QString id = arguments.text(u"name"_s) + u'-' + QString::number(number).rightJustified(6, u'0');
        QString error;
        if (VarnekCom::SendChange(u"New Unit "_s + id, ChangeRecord::insert(u"Unit"_s).key(id).value(number),
                                  &error))
            report("taken", QString::number(number));
        else
            report("refused", error);
        // Those on copies all want the last word about this one.
        if (program().device.KI)
            VarnekCom::SendChange(u"Upd Unit common"_s,
                                  ChangeRecord::insertOrReplace(u"Unit"_s).key(u"common"_s).value(number));
        // A refused change uses up its number too and is not tried again, so the run reaches its
        // end whatever is refused.
        ++number;
    });
    changes.start(arguments.number(u"every"_s));

    // The end of a pipe also counts as readable. So the terminal quits when its parent closes the
    // pipe or dies, and equally when anything is written to it.
    QSocketNotifier input(STDIN_FILENO, QSocketNotifier::Read);
    QObject::connect(&input, &QSocketNotifier::activated, &app, &QCoreApplication::quit);
    return app.exec();
}
