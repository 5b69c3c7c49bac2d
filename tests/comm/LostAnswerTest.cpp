// The link to the database breaks while it commits: nobody may enter a quantity twice because of that.
#include "comm/VarnekBuff.h"
#include "comm/VarnekCom.h"
#include "core/db/EDB.h"
#include "core/db/runInTransaction.h"
#include "tests/support/OtherProgram.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/Texts.h"

#include <QSemaphore>
#include <QTcpServer>
#include <QTcpSocket>
#include <QThread>
#include <csignal>
#include <iostream>

using namespace Qt::StringLiterals;

namespace {

// Stands between the program and its server and breaks the link once.
class BreakingLink : public QThread {
public:
    // The order is used in calculations: odd values lie before a question reaches the server, even
    // ones after it, and (moment - 1) / 2 picks the word to look for. BeforeCommit is 3 and gives
    // word 1, "COMMIT"; AfterInsertion is 6 and gives word 2. New moments must come in such pairs.
    enum Moment { Never, BeforeMark, AfterMark, BeforeCommit, AfterCommit, BeforeInsertion, AfterInsertion };

    explicit BreakingLink(int serverPort) : m_serverPort(quint16(serverPort)) {
        start();
        // Waits until run() has stored the port, so port() is valid as soon as the constructor
        // returns.
        m_listens.acquire();
    }
    ~BreakingLink() override {
        // The thread uses the members, so it has to end before they are destroyed.
        quit();
        wait();
    }
    int port() const { return m_port; }

    // Set by the test's thread and read by the link's, hence atomic. It falls back to Never at the
    // break, so a repeated question gets through.
    std::atomic<Moment> breaks = Never;
    std::atomic<bool> staysBroken = false; // from the break on
    std::atomic<pid_t> victim = 0;         // a program that is killed at the break

private:
    void run() override {
        // Created here and not as a member, so that the listener and its sockets belong to this
        // thread and its event loop serves them.
        QTcpServer listener;
        listener.listen(QHostAddress::LocalHost);
        m_port = listener.serverPort();
        QObject::connect(&listener, &QTcpServer::newConnection, &listener, [&] {
            QTcpSocket *program = listener.nextPendingConnection();
            // staysBroken with breaks back at Never means that the break has happened: from then
            // on each new connection is dropped at once.
            staysBroken &&breaks == Never ? program->abort() : connectThrough(program);
        });
        m_listens.release();
        exec();
    }

    // Only when the question is the one at which the link has to break.
    Moment momentOf(const QByteArray &question) {
        static constexpr const char *words[] = {"LastTransaction", "COMMIT", "INSERT INTO z9unit"};
        const Moment moment = breaks;
        if (moment == Never || !question.contains(words[(moment - 1) / 2]))
            return Never;
        breaks = Never;
        // For a moment before the question the program dies while the server has not seen it. For
        // one after it, the kill waits for the server's answer in connectThrough.
        if (victim > 0 && isBefore(moment))
            ::kill(victim, SIGKILL);
        return moment;
    }
    static bool isBefore(Moment moment) { return moment % 2 == 1; }

    void connectThrough(QTcpSocket *program) {
        auto *server = new QTcpSocket(program);
        server->connectToHost(QHostAddress::LocalHost, m_serverPort);
        QObject::connect(program, &QTcpSocket::disconnected, server, &QTcpSocket::disconnectFromHost);
        QObject::connect(server, &QTcpSocket::disconnected, program, &QTcpSocket::disconnectFromHost);
        QObject::connect(program, &QTcpSocket::readyRead, server, [this, program, server] {
            const QByteArray question = program->readAll();
            const Moment moment = momentOf(question);
            // The question is not passed on, so the server never gets it. Never is 0 and counts as
            // not before, so ordinary questions go on below.
            if (isBefore(moment))
                return program->abort();
            if (moment != Never) {
                // Takes away the handlers that pass answers and the server's hang-up on to the
                // program. The first answer then shows that the server has dealt with the
                // question, and the program loses its connection without seeing it.
                server->disconnect(program);
                QObject::connect(server, &QTcpSocket::readyRead, program, [this, program] {
                    if (victim > 0)
                        ::kill(victim, SIGKILL);
                    program->abort();
                });
            }
            server->write(question);
        });
        QObject::connect(server, &QTcpSocket::readyRead, program,
                         [program, server] { program->write(server->readAll()); });
    }

    const quint16 m_serverPort;
    int m_port = 0;
    QSemaphore m_listens;
};

} // namespace

// The program that is killed.
static void updateWhenTold() {
    // The line tells the test that the set-up is over. The change waits for a key, so the link can
    // be armed in between and does not break at a question of the set-up.
    std::cout << "ready" << std::endl;
    std::cin.get();
    VarnekCom::SendChange(u"Changed"_s,
                          ChangeRecord::update(u"Unit"_s).set(u"Order"_s, 2).where(u"Id"_s, u"old"_s));
}
TEST(KilledAtCommit, DISABLED_Updates) {
    openSharedCompany(u"T1"_s);
    updateWhenTold();
}
TEST(KilledAtMark, DISABLED_Updates) {
    openSharedCompany(u"T1"_s);
    EXPECT_TRUE(runInTransaction([] { return true; })) << "the next change writes its mark along";
    updateWhenTold();
}
TEST(KilledAtInsertion, DISABLED_Inserts) {
    openSharedCompany(u"T1"_s);
    std::cout << "ready" << std::endl;
    std::cin.get();
    // The value 2 is also what the other two programs write, so one check of the highest `Order`
    // serves all three.
    VarnekCom::SendChange(u"Changed"_s, ChangeRecord::insert(u"Unit"_s).key(u"new"_s).value(2));
}

// Connects this process to the database through a BreakingLink. A test arms the link, sends a
// change and then compares two things that must agree: the rows, read through database(), and the
// messages that may leave, read by contents().
class LostAnswerTest : public DatabaseTest {
protected:
    LostAnswerTest() : m_link(program().company.CurrentDBPort) {
        program().device.CurrentDeviceId = u"T1"_s;
        EXPECT_EQ(connect(), QString());
    }
    ~LostAnswerTest() override { database().open(); }

    // Gives the error text, empty on success. The tests call it again to get a new connection
    // after a link that stayed broken.
    QString connect() {
        QString version, error;
        int build = 0;
        bool forceUpdate = false;
        const CompanyState company = program().company;
        edb().InitializeWin(company.CurrentDBIP, m_link.port(), company.CurrentCompanyId, version, build,
                            forceUpdate, error);
        return error;
    }

    // Of what can leave.
    QStringList contents() {
        QStringList contents;
        for (const QString &packet : VarnekBuff::CollectOutgoing()) {
            const QStringList fields =
                VarnekCom::ReadPacketMessages(packet, 100, 100'000).value().messages.split(u'~');
            // The content is the second of three fields for each message, so this takes fields 1,
            // 4, 7 and so on.
            for (qsizetype field = 1; field < fields.size(); field += 3)
                contents << fields[field];
        }
        return contents;
    }

    BreakingLink m_link;
};

TEST_F(LostAnswerTest, AChangeIsMadeAndToldOrNeither) {
    const auto unit = [](const QString &id) { return ChangeRecord::insert(u"Unit"_s).key(id).value(1); };
    useTexts();
    const struct {
        const char *name;
        ChangeRecord change;
        // Written as "Id Order". It is empty when no row is left, and "old 1" for the update that
        // matches nothing, whose message must be told all the same.
        QString rows; // when it was made
    } changes[] = {
        {"update", ChangeRecord::update(u"Unit"_s).set(u"Order"_s, 2).where(u"Id"_s, u"old"_s), u"old 2"_s},
        {"replace", ChangeRecord::insertOrReplace(u"Unit"_s).key(u"old"_s).value(3), u"old 3"_s},
        {"delete", ChangeRecord::remove(u"Unit"_s).where(u"Id"_s, u"old"_s), u""_s},
        {"no row", ChangeRecord::update(u"Unit"_s).set(u"Order"_s, 2).where(u"Id"_s, u"none"_s), u"old 1"_s},
    };
    // What certainly did not happen is made again.
    const struct {
        // isAlone sends the change outside runInTransaction. isMade is what must be true in the
        // end, not what the sender is told: after a cut behind COMMIT with the link still broken
        // the change is made, yet the call fails.
        BreakingLink::Moment moment;
        bool isAlone;
        bool staysBroken;
        bool isMade;
    } cuts[] = {
        {BreakingLink::BeforeMark, false, false, true},   {BreakingLink::AfterMark, false, false, true},
        {BreakingLink::BeforeCommit, false, false, true}, {BreakingLink::AfterCommit, false, false, true},
        {BreakingLink::BeforeCommit, false, true, false}, {BreakingLink::AfterCommit, false, true, true},
        {BreakingLink::BeforeMark, true, false, true},    {BreakingLink::AfterMark, true, false, true},
        {BreakingLink::BeforeMark, true, true, false},    {BreakingLink::AfterMark, true, true, true},
    };
    for (const auto &cut : cuts) {
        for (const auto &change : changes) {
            if (cut.staysBroken && !change.rows.startsWith("old 2"_L1))
                continue; // one is enough: the program waits some seconds for the server
            SCOPED_TRACE(testing::Message()
                         << change.name << " cut at " << cut.moment << cut.isAlone << cut.staysBroken);
            ASSERT_TRUE(VarnekCom::SendChange(u"Old"_s, unit(u"old"_s)));
            // Has to come before the link is armed, or its own statements could set off the break
            // meant for the change.
            ASSERT_TRUE(runInTransaction([] { return true; })) << "its mark is known to the next one";
            m_link.staysBroken = cut.staysBroken;
            m_link.breaks = cut.moment;
            QString error;
            const auto send = [&] { return VarnekCom::SendChange(u"Changed"_s, change.change, &error); };
            // Success is reported only if the link comes back. With staysBroken the sender cannot
            // know the outcome, so it gets false and an error even where the change was made.
            EXPECT_EQ(cut.isAlone ? send() : runInTransaction(send, &error), cut.isMade && !cut.staysBroken);
            if (cut.staysBroken) {
                EXPECT_EQ(error.contains(u"Look whether it is there"_s), true) << error.toStdString();
                VarnekCom::SendMessage(u"20240105080000"_s, u"CENTRAL"_s, u"Later"_s, {});
                // Not even "Old" and "Later" leave, although their own outcome is not in doubt.
                EXPECT_EQ(contents(), QStringList()) << "held back until it is known";
                m_link.staysBroken = false;
                // Only with the server in reach again can the open question be settled, so the
                // checks below come after this.
                EXPECT_EQ(connect(), QString());
            }
            // The bool counts as 0 or 1, so a message told twice fails as well as one that is
            // missing.
            EXPECT_EQ(contents().count(u"Changed"_s), cut.isMade);
            // GROUP_CONCAT over no rows gives NULL, which is why the delete expects "NULL" and not
            // an empty line.
            EXPECT_EQ(
                database().run(u"SELECT GROUP_CONCAT(CONCAT(Id,' ',`Order`) ORDER BY Id) FROM z9unit"_s),
                (cut.isMade ? change.rows.isEmpty() ? u"NULL"_s : change.rows : u"old 1"_s) + u'\n');
            // Empties the table and the packets, so the next round can insert "old" again and
            // contents() starts from nothing.
            EXPECT_TRUE(VarnekCom::SendChange(u"All"_s, ChangeRecord::remove(u"Unit"_s).wholeTable()));
            for (const QString &packet : VarnekCom::ListPackets())
                VarnekCom::DeletePacket(packet);
        }
    }
}

// What the network still holds back when the server is asked must not be made later.
TEST_F(LostAnswerTest, AChangeThatArrivesTooLateIsNotMade) {
    database().run(u"INSERT INTO z9unit VALUES ('old',1)"_s);
    ASSERT_TRUE(runInTransaction([] { return true; }));
    const TransactionMark mark = edb().nextMark().value();
    // The question comes before the statements on purpose: once the answer was no, it has to stay
    // no, so both statements that carry this mark must be refused.
    EXPECT_EQ(edb().hasCommitted(mark), false);
    for (const QString &statement : {u"UPDATE z9unit SET `Order`=2"_s, u"DELETE FROM z9unit"_s}) {
        EXPECT_EQ(edb().executeMarked(statement, mark), -1);
        EXPECT_TRUE(edb().writeError().signalled()) << edb().writeError().text.toStdString();
    }
    EXPECT_EQ(database().run(u"SELECT `Order` FROM z9unit"_s), u"1\n"_s);
    EXPECT_EQ(edb().hasCommitted(mark), false);
    EXPECT_TRUE(VarnekCom::SendChange(u"Next"_s, ChangeRecord::remove(u"Unit"_s).wholeTable()));
    // The later change takes the number that was refused to the two statements, so the yes tells
    // of that change and not of them.
    EXPECT_EQ(edb().hasCommitted(mark), true) << "the next one has its number";
}

// It needs no mark: it is made again after a lost answer, and its row tells what became of it.
TEST_F(LostAnswerTest, AnInsertionIsMadeAndToldOrNeither) {
    useTexts();
    const struct {
        BreakingLink::Moment moment;
        bool staysBroken;
        bool isMade;
    } cuts[] = {
        {BreakingLink::BeforeInsertion, false, true},
        {BreakingLink::AfterInsertion, false, true},
        {BreakingLink::BeforeInsertion, true, false},
        {BreakingLink::AfterInsertion, true, true},
    };
    int number = 0;
    QString rows;
    QStringList told;
    for (const auto &cut : cuts) {
        SCOPED_TRACE(testing::Message() << "cut at " << cut.moment << cut.staysBroken);
        // Nothing is cleared between the rounds, so each needs an id of its own, and rows and told
        // grow along.
        const QString id = u"unit%1"_s.arg(++number);
        m_link.staysBroken = cut.staysBroken;
        m_link.breaks = cut.moment;
        QString error;
        EXPECT_EQ(VarnekCom::SendChange(id, ChangeRecord::insert(u"Unit"_s).key(id).value(1), &error),
                  !cut.staysBroken);
        if (cut.staysBroken) {
            EXPECT_TRUE(error.contains(u"Look whether it is there"_s)) << error.toStdString();
            EXPECT_EQ(contents(), QStringList()) << "held back until it is known";
            // In the third round this leaves the flag off and unit3 must not show up. In the
            // fourth it is on, and unit4 must show up although the link is still broken.
            edb().setBolOnlyOffline(cut.isMade);
            EXPECT_EQ(contents().contains(id), cut.isMade) << "a terminal on copies never asks the server";
            edb().setBolOnlyOffline(false);
            m_link.staysBroken = false;
            EXPECT_EQ(connect(), QString());
        }
        if (cut.isMade) {
            rows += id + u'\n';
            told << id;
        }
        EXPECT_EQ(database().run(u"SELECT Id FROM z9unit ORDER BY Id"_s), rows);
        // After the last round these are unit1, unit2 and unit4. The list is compared as a whole,
        // so a doubled message or a changed order fails too.
        EXPECT_EQ(contents(), told);
    }
}

class KillAtCommitTest : public LostAnswerTest, public testing::WithParamInterface<BreakingLink::Moment> {};
INSTANTIATE_TEST_SUITE_P(, KillAtCommitTest,
                         testing::Values(BreakingLink::BeforeMark, BreakingLink::AfterMark,
                                         BreakingLink::BeforeCommit, BreakingLink::AfterCommit,
                                         BreakingLink::BeforeInsertion, BreakingLink::AfterInsertion));

TEST_P(KillAtCommitTest, LeavesTheChangeWithItsMessageOrNeither) {
    // Chosen as the link chooses its word: AfterCommit is 4, (4 - 1) / 2 is 1, so KilledAtCommit
    // runs.
    static constexpr const char *programs[] = {"KilledAtMark", "KilledAtCommit", "KilledAtInsertion"};
    database().run(u"INSERT INTO z9unit VALUES ('old',1)"_s);
    // Set before shareCompany, so that the program started below goes through the link. The link
    // took the server's real port when it was constructed.
    program().company.CurrentDBPort = m_link.port();
    QProcess process;
    shareCompany(process);
    process.start(QCoreApplication::applicationFilePath(),
                  {u"--gtest_also_run_disabled_tests"_s,
                   u"--gtest_filter=%1.*"_s.arg(QLatin1String(programs[(GetParam() - 1) / 2])),
                   u"--gtest_brief=1"_s});
    ASSERT_TRUE(process.waitForReadyRead());
    // The victim is set before the moment, and the key is sent last. The other way round the link
    // could break without killing anyone.
    m_link.victim = pid_t(process.processId());
    m_link.breaks = GetParam();
    process.write("\n");
    ASSERT_TRUE(process.waitForFinished());
    // Proves that the program was killed at the break and did not run to its end.
    EXPECT_EQ(process.exitStatus(), QProcess::CrashExit);

    // The packet is there in either case. Whether its message may leave is decided only when
    // contents() collects it.
    ASSERT_EQ(VarnekCom::ListPackets().size(), 1);
    const bool isMade = GetParam() % 2 == 0;
    EXPECT_EQ(contents(), isMade ? QStringList(u"Changed"_s) : QStringList());
    // "old" starts at 1, and both the update and the inserted row bring 2, so the maximum tells
    // whether the change was made.
    EXPECT_EQ(database().run(u"SELECT MAX(`Order`) FROM z9unit"_s), isMade ? u"2\n"_s : u"1\n"_s);
}
