// An operator at a terminal without windows, who works on one order. Tests start several, tell them what to
// do by a line of text each, and kill them.
//
// It works in the company that its parent shares (OtherProgram.h), answers each command with "done" or the
// reason why not, says "made" after each quantity of a run, and ends with its standard input.
#include "comm/CentralLink.h"
#include "core/common/modCommon.h"
#include "core/localstore/modDatabases.h"
#include "core/system/ProgramState.h"
#include "data/order/orderFollowUps.h"
#include "data/order/orderMove.h"
#include "data/order/orderStatus.h"
#include "data/order/sche.h"
#include "data/people/Pers.h"
#include "data/record/productionRegistration.h"
#include "tests/support/OtherProgram.h"

#include <QCoreApplication>
#include <QSocketNotifier>
#include <QTimer>
#include <iostream>
#include <unistd.h>

using namespace Qt::StringLiterals;
using namespace modScheOperations;

namespace {

// The answer for success, which obey() also compares with to see whether a run may go on.
const QString done = u"done"_s;

// endl flushes. Output into a pipe is buffered, and the parent would otherwise wait for an answer
// that is still in here.
void say(const QString &text) {
    std::cout << text.toStdString() << std::endl;
}

// Reads the order anew for each command, because another operator may have changed it since the
// last one.
sche presentOrder() {
    sche order;
    order.GetRecordById(u"O1"_s);
    return order;
}

StatusAnswer check(const sche &order, int status) {
    return CheckStatusChange({.status = status,
                              .machine = order.Id_Mach(),
                              .order = order.Id,
                              .orderId = order.OrderId,
                              .currentStatus = order.Status,
                              .start = order.Started,
                              .stamp = VarnekUtiCommon::GetNowStamp(),
                              .skipStateCheck = true});
}

QString start() {
    const sche order = presentOrder();
    const StatusAnswer answer = check(order, Scst::Working);
    // The answer is then "check" and the number of the result, so a test can tell a refusal from
    // an error while starting.
    if (answer.result != StatusCheck::Allowed)
        return u"check %1"_s.arg(int(answer.result));
    QString error;
    const StartResult result = UpdateWorkingOrderStatus({.machine = order.Id_Mach(),
                                                         .order = order.Id,
                                                         .start = VarnekUtiCommon::GetNowStamp(),
                                                         .author = program().person.Id},
                                                        &error);
    return result == StartResult::Started ? done : error;
}

// 3 pauses the order, 5 ends it.
QString stop(int status) {
    const sche order = presentOrder();
    const StatusAnswer answer = check(order, status);
    // Goes by the action and not by the result: the status is applied just when the check says
    // that work has to be finished. The number in the answer is still that of the result.
    if (answer.action != NextAction::FinishWorking)
        return u"check %1"_s.arg(int(answer.result));
    QString error;
    const StatusOptions options{.stamp = VarnekUtiCommon::GetNowStamp(), .checkZero = true};
    return ApplyStatusToOrder(order.Id, status, options, error) == ApplyResult::Done ? done : error;
}

QString make(double quantity, int prodType) {
    const sche order = presentOrder();
    ProductionEntry entry;
    entry.machine = order.Id_Mach();
    // Type 0 is booked on the order's own product, the 1 of the scrap command on the product
    // "SCRAP".
    entry.product = prodType == 0 ? order.Id_Prod : u"SCRAP"_s;
    entry.prodType = prodType;
    // Made anew for each call, so a run of three uses three record names.
    entry.record = modCommon::MakeUniqueName(program().device.CurrentDeviceId);
    entry.isNow = true;
    entry.orderId = order.OrderId;
    entry.quantity = quantity;
    entry.advancesOrder = true;
    const Registration result = RegisterProduction(entry);
    return result.code == Registration::Stored ? done : QString::number(result.code) + u' ' + result.text;
}

QString move(const QString &machine) {
    const sche order = presentOrder();
    QString error;
    // Old and new machine go in together, and the other values are those that the order has now.
    // Both quantities are its target, so the whole order moves.
    const int result = SaveWorkingOrder({.order = order.Id,
                                         .orderId = order.OrderId,
                                         .status = order.Status,
                                         .product = order.Id_Prod,
                                         .currentMachine = order.Id_Mach(),
                                         .machine = machine,
                                         .date = order.PlannedDate(),
                                         .quantity = order.Target,
                                         .orderQuantity = order.Target},
                                        error);
    return result == Moved ? done : QString::number(result) + u' ' + error;
}

QString obey(const QStringList &command) {
    // split() gives at least one part even for an empty line, so the first one exists. "run 3"
    // becomes "run" and "3"; a missing value is empty and counts as 0.
    const QString &what = command[0];
    const QString value = command.value(1);
    if (what == u"start")
        return start();
    if (what == u"stop")
        return stop(value.toInt());
    if (what == u"make")
        return make(value.toDouble(), 0);
    if (what == u"scrap")
        return make(value.toDouble(), 1);
    if (what == u"move")
        return move(value);
    // "run 3" says "made" three times and then "done". The first failure ends the run, and its
    // reason is the answer instead of "done".
    for (int i = 0; what == u"run" && i < value.toInt(); ++i) {
        if (const QString answer = make(1, 0); answer != done)
            return answer;
        // Said after the quantity is registered. If the process is killed in between, one more may
        // be stored than the parent has heard of.
        say(u"made"_s);
    }
    return done;
}

} // namespace

int main(int argc, char **argv) {
    QCoreApplication app(argc, argv);
    // Needs two arguments: what openSharedCompany() takes, and the port of the station. The
    // company comes first, because the options and the person are loaded after it.
    openSharedCompany(QString::fromLocal8Bit(argv[1]));
    program().company.CurrentSrvIP = u"127.0.0.1"_s;
    program().company.CurrentSrvPort = QByteArray(argv[2]).toInt();
    modDatabases::CheckOptions(true);
    modDatabases::LoadOptions();
    Pers person;
    person.LoadById(u"ANA"_s);
    // start() passes program().person.Id as the author, so the person is set before the first
    // command can arrive.
    SetCurrentPerson(person);

    CentralLink link;
    link.start();
    QTimer control;
    // tick() and the commands share this thread and its event loop, so they take turns and need no
    // lock between them.
    QObject::connect(&control, &QTimer::timeout, [&] { link.tick(); });
    control.start(100);

    QSocketNotifier input(STDIN_FILENO, QSocketNotifier::Read);
    QObject::connect(&input, &QSocketNotifier::activated, &app, [&app] {
        std::string line;
        // One line is read for each activation and answered before the function returns. getline
        // fails when the parent closes the pipe or dies, so the operator does not outlive it.
        if (std::getline(std::cin, line))
            say(obey(QString::fromStdString(line).split(u' ')));
        else
            app.quit();
    });
    return app.exec();
}
