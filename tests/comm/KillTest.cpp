// Nothing is lost when the program is killed while it sends.
#include "comm/VarnekBuff.h"
#include "comm/VarnekCom.h"
#include "comm/waitingChanges.h"
#include "core/db/EDB.h"
#include "core/localstore/modDatabases.h"
#include "tests/support/OtherProgram.h"
#include "tests/support/ScratchDatabase.h"

#include <QRandomGenerator>
#include <iostream>

using namespace Qt::StringLiterals;

namespace {

// Runs this same test program as a second process that sends numbered messages, kills it at random
// points again and again, and then checks that messages and database rows agree. The second
// process prints a line as it gets through its steps. The test turns those lines into one fate per
// number and starts the next run beyond the doubtful ones. Both sides work out the kind of a group
// from its number, so group size and numbering must stay the same in the sender and in the checks.
// All this happens once without copies of the tables and once on them.
constexpr int inTransaction = 4; // messages
constexpr int allMessages = 2000;

QString unit(int number) {
    return u"U"_s + QString::number(number).rightJustified(5, u'0');
}

bool sendUnit(int number) {
    const QString id = unit(number);
    return VarnekCom::SendChange(u"New Unit "_s + id, ChangeRecord::insert(u"Unit"_s).key(id).value(number));
}

// The next start of a terminal, off-line on its copies of the tables.
void startOnCopies() {
    program().device.KI = true;
    modDatabases::KeepCopies(true);
    edb().setBolOnlyOffline(true);
    waitingChanges::repeat();
}

// std::endl flushes every line at once. Text left in a buffer would die with the process, and a
// message that was taken would look unsent.
void report(const char *what, int number) {
    std::cout << what << ' ' << number << std::endl;
}

} // namespace

// The program that is killed. Sends ever more messages and says what became of each: every second group in a
// transaction, of which every other one rolls back.
TEST(Killed, DISABLED_SendsUntilTheEnd) {
    openSharedCompany(u"T1"_s);
    if (qEnvironmentVariableIsSet("TARSK_ON_COPIES"))
        startOnCopies();
    // The first number has to be a multiple of inTransaction, or the groups would shift against
    // those the killing test computes.
    for (int number = qEnvironmentVariableIntValue("TARSK_FIRST"); number < allMessages;
         number += inTransaction) {
        // Numbers 0 to 3 give kind 0, 4 to 7 kind 1, 8 to 11 kind 2, 12 to 15 kind 3, then it
        // starts over. Kinds 0 and 2 send singly, 1 commits, 3 leaves the scope without a commit.
        const int kind = number / inTransaction % 4;
        if (kind % 2 == 0) {
            for (int i = 0; i < inTransaction; ++i) {
                if (sendUnit(number + i))
                    report("taken", number + i);
            }
            continue;
        }
        DbTransaction transaction;
        report("begun", number);
        for (int i = 0; i < inTransaction; ++i)
            ASSERT_TRUE(sendUnit(number + i));
        ASSERT_TRUE(VarnekCom::SendMessage(u"20240105080000"_s, u"CENTRAL"_s, u"Group %1"_s.arg(number), {}));
        if (kind == 1) {
            transaction.commit();
            report("committed", number);
        }
    }
    report("end", 0);
}

// On copies or not.
class KillTest : public DatabaseTest, public testing::WithParamInterface<bool> {
protected:
    ~KillTest() override { edb().setBolOnlyOffline(false); }

    // Starts the program at a number, kills it after some of its reports, and gives all that it reported.
    QStringList runAndKill(int start, int reports) {
        QProcess process;
        shareCompany(process);
        QProcessEnvironment environment = process.processEnvironment();
        environment.insert(u"TARSK_FIRST"_s, QString::number(start));
        if (GetParam())
            environment.insert(u"TARSK_ON_COPIES"_s, u"1"_s);
        process.setProcessEnvironment(environment);
        process.start(
            QCoreApplication::applicationFilePath(),
            {u"--gtest_also_run_disabled_tests"_s, u"--gtest_filter=Killed.*"_s, u"--gtest_brief=1"_s});
        QStringList lines;
        // The wait also ends when the program exits by itself or stays silent too long, so fewer
        // lines than asked for can come back.
        while (lines.size() < reports && (process.canReadLine() || process.waitForReadyRead())) {
            while (process.canReadLine())
                lines << QString::fromLatin1(process.readLine()).trimmed();
        }
        process.kill();
        process.waitForFinished();
        // The program runs on while its lines are read, so some are still in the pipe. Without
        // them the next start would be too low and numbers already sent would be sent again.
        while (process.canReadLine())
            lines << QString::fromLatin1(process.readLine()).trimmed();
        return lines;
    }

    QStringList waiting() {
        QStringList contents;
        for (const QString &packet : VarnekBuff::CollectOutgoing()) {
            const auto part = VarnekCom::ReadPacketMessages(packet, 10 * allMessages, 100'000'000);
            EXPECT_TRUE(part) << packet.toStdString() << " is damaged";
            const QStringList fields = part->messages.split(u'~');
            // Each message takes three fields and the second is its content: for two messages
            // these are fields 1 and 4.
            for (int message = 0; message < part->count; ++message)
                contents << fields[3 * message + 1];
        }
        return contents;
    }
};

INSTANTIATE_TEST_SUITE_P(, KillTest, testing::Bool());

TEST_P(KillTest, EveryMessageIsThereOnceOrNotAtAll) {
    program().device.CurrentDeviceId = u"T1"_s;
    QRandomGenerator random(4711);
    enum Fate { NotSent, Undecided, Taken };
    std::vector<Fate> fates(allMessages, NotSent);
    int kills = 0;
    for (int next = 0; next < allMessages; ++kills) {
        int last = next;
        for (const QString &line : runAndKill(next, random.bounded(1, 150))) {
            // "taken 17" gives 17. A line without a number there gives 0, which cannot lower last.
            const int number = line.section(u' ', 1).toInt();
            if (line.startsWith("taken"_L1))
                fates[size_t(number)] = Taken;
            else if (line.startsWith("committed"_L1))
                std::fill_n(fates.begin() + number, inTransaction, Taken);
            last = std::max(last, number);
        }
        // The kill may have cut off anything in the group of the last report and the one after it.
        const int group = last / inTransaction * inTransaction;
        // With last at 21 the group is 20 and the next start 28: whatever has no fate among 20 to
        // 27 becomes Undecided, and what is Taken stays so.
        next = std::min(allMessages, group + 2 * inTransaction);
        std::replace(fates.begin() + group, fates.begin() + next, NotSent, Undecided);
    }
    // Sixteen numbers make eleven reports, so 2000 make 1375, and a run waits for 149 at most
    // before its kill.
    EXPECT_GT(kills, 10);
    EXPECT_GT(std::count(fates.begin(), fates.end(), Taken), allMessages / 4);

    QHash<QString, int> packets;
    for (const QString &content : waiting())
        ++packets[content];
    if (GetParam())
        startOnCopies();
    QSet<QString> units;
    for (EdbRows rows({.table = u"Unit"_s}); rows; rows.next())
        units.insert(rows.text("Id"));
    QStringList faults;
    for (int number = 0; number < allMessages; ++number) {
        const int found = packets.value(u"New Unit "_s + unit(number));
        const bool inDatabase = units.contains(unit(number));
        const int group = number / inTransaction;
        // Number 21 is in group 5, whose own message is "Group 20". Both were sent in one
        // transaction, so one without the other means that it was torn apart.
        const bool whole = group % 2 == 0 || found == packets.value(u"Group %1"_s.arg(group * inTransaction));
        const bool rolledBack = group % 4 == 3;
        const Fate fate = fates[size_t(number)];
        // An undecided unit may have gone either way, but its message and its row must have gone
        // the same way.
        const bool good = fate == Taken     ? found == 1 && inDatabase
                          : fate == NotSent ? found == 0 && !inDatabase
                                            : found <= 1 && found == inDatabase;
        if (!good || !whole || (rolledBack && found > 0))
            faults << u"%1 fate %2 in packets %3 in database %4"_s.arg(number).arg(fate).arg(found).arg(
                inDatabase);
    }
    EXPECT_TRUE(faults.isEmpty()) << faults.size() << " of " << allMessages << " after " << kills
                                  << " kills\n"
                                  << faults.mid(0, 10).join(u'\n').toStdString();
}
