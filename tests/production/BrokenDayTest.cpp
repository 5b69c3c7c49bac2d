// The link to the database breaks at any moment while people record, correct and delete. Whoever is told that
// something failed finds all as it was, whoever isn't told finds it done, and nothing is ever half done.
#include "core/common/modCommon.h"
#include "core/system/OptionState.h"
#include "data/record/erpLedger.h"
#include "data/record/movementChange.h"
#include "data/record/productionRegistration.h"
#include "data/recordChanges.h"
#include "production/frmTimeSheet.h"
#include "production/productionChange.h"
#include "tests/production/RandomDay.h"
#include "tests/support/ErpAccounts.h"
#include "tests/support/OtherProgram.h"
#include "tests/support/SocketThread.h"

#include <mutex>

namespace {

// Between the program and its server.
class BreakingLine {
public:
    // The first callback joins a new connection of the program to a server socket of its own, the
    // second hands on what the program sends. Answers come back through the readyRead connection
    // made here, so both directions can be cut by m_isBroken.
    explicit BreakingLine(int serverPort)
        : m_sockets(
              [this, serverPort](QTcpSocket &program) {
                  // While the line is broken a new connection is dropped too, so connecting again
                  // fails until mend() was called.
                  if (m_isBroken)
                      return program.abort();
                  // As a child of the program's socket it is found by pass() with findChild and is
                  // deleted together with that socket.
                  auto *server = new QTcpSocket(&program);
                  server->connectToHost(QHostAddress::LocalHost, quint16(serverPort));
                  server->waitForConnected();
                  // Small packets go out at once instead of being gathered, which would slow down
                  // a talk of many short questions and answers.
                  for (QTcpSocket *socket : {&program, server})
                      socket->setSocketOption(QAbstractSocket::LowDelayOption, 1);
                  QObject::connect(&program, &QTcpSocket::disconnected, server,
                                   &QTcpSocket::disconnectFromHost);
                  // This is where a break after the work is done takes effect: the question has
                  // reached the server, but its answer finds m_isBroken set and is dropped with
                  // the connection.
                  QObject::connect(server, &QTcpSocket::readyRead, &program, [this, &program, server] {
                      m_isBroken ? program.abort() : void(program.write(server->readAll()));
                  });
              },
              [this](QTcpSocket &program) { pass(program); }) {}

    int port() const { return m_sockets.port(); }
    // At the nth question from now on, before the server gets it or after it has done it.
    void breakAt(int question, bool isDone) {
        // Tests set the counters while the callbacks of the sockets count them down, so both sides
        // take the lock.
        const std::lock_guard lock(m_guard);
        m_breaksDone = isDone;
        m_left = question;
    }
    // At the first question after so many commits.
    void breakBehindCommit(int commits = 1) {
        const std::lock_guard lock(m_guard);
        m_commitsLeft = commits;
    }
    // False: it was whole.
    bool mend() {
        const std::lock_guard lock(m_guard);
        // A break that was not reached is called off, or it would hit a question of the next step.
        m_left = 0;
        return m_isBroken.exchange(false);
    }

private:
    void pass(QTcpSocket &program) {
        auto *server = program.findChild<QTcpSocket *>();
        const QByteArray question = program.readAll();
        // abort() closes at once, without an answer, so the program sees a lost connection and not
        // an orderly end.
        if (!mayPass(question))
            return program.abort();
        server->write(question);
    }
    bool mayPass(const QByteArray &question) {
        const std::lock_guard lock(m_guard);
        // The commit that brings m_commitsLeft to 0 sets m_left to 2, and the count below takes it
        // to 1 in the same call. So this commit still passes, and the question after it is stopped
        // before the server gets it.
        if (m_commitsLeft > 0 && question.contains("COMMIT") && --m_commitsLeft == 0) {
            m_breaksDone = false;
            m_left = 2;
        }
        // With m_left at 0 nothing is counted. After breakAt(3, ...) two questions pass, and the
        // third takes it from 1 to 0 and breaks the line.
        const bool breaks = m_left > 0 && --m_left == 0;
        m_isBroken = m_isBroken || breaks;
        // On a broken line one question may still pass: the one that broke it, if it is to be
        // done. What follows is refused until mend().
        return !m_isBroken || (breaks && m_breaksDone);
    }

    std::mutex m_guard;
    int m_left = 0;
    bool m_breaksDone = false;
    int m_commitsLeft = 0;
    // Atomic because the callbacks for new connections and for answers read it without the lock.
    std::atomic<bool> m_isBroken = false;
    // Declared last, so that the counters and the lock exist before a callback can use them, and
    // still exist while the sockets are taken down.
    SocketThread m_sockets;
};

// Runs the random day with the line in between. A test arms a break, lets people work, mends the
// line, connects again where the connection was lost and then compares what was told with what the
// tables hold.
class BrokenDayTest : public RandomDay {
protected:
    // The line takes the server's port before the body below puts the line's own port in its
    // place. The other way round it would connect to itself.
    BrokenDayTest() : RandomDay(1), line(program().company.CurrentDBPort) {
        start(u"A"_s);
        program().company.CurrentDBPort = line.port();
        connectToCompany();
    }
    // The body runs before the members are destroyed, so the line still stands while the database
    // is opened.
    ~BrokenDayTest() override { database().open(); }

    // One text of six tables, sorted by Id, so that two calls give the same text as long as no row
    // has changed.
    static QString records() {
        QString all;
        for (const char *table : {"tspr", "tsio", "tsco", "sche", "scst", "prfi"})
            all += database().run(u"SELECT * FROM z9%1 ORDER BY Id"_s.arg(QLatin1StringView(table)));
        return all;
    }
    // What `work` does next.
    int nextKind() const {
        // A copy is asked, so the real generator stays where it is and `work` still draws the same
        // numbers.
        std::mt19937 next = random;
        next();
        // Gives 0 to 12. The rests 13 and 14 become 0 and 1, so these two come up twice as often
        // as the others. It has to match the way `work` draws.
        return int(next() % 15) % 13;
    }

    BreakingLine line;
};

} // namespace

// The database is away when the first press of a new shift looks for it, and back when that is read.
TEST_F(BrokenDayTest, NothingIsRecordedForAShiftThatHasEnded) {
    VarnekLan::messageBox = [this](const QString &text, int) {
        told << text;
        // Mended while the message is still open, so what the program does after the answer finds
        // the database again.
        if (line.mend())
            connectToCompany();
        return int(VarnekLan::Yes);
    };
    ASSERT_TRUE(window.ShowIt({.machine = u"PK01"_s, .refresh = true}));
    // A day later the shift that the window shows is over, and the next press has to look for the
    // present one.
    clockwork::step(24 * 3600 * 1000);
    willType({u"5"_s});
    line.breakAt(1, false);
    press(u"cmdIns1Prod"_s);
    EXPECT_EQ(told, QStringList(VarnekLan::TranslateText(u"DatabaseAway"_s)));
    EXPECT_EQ(ownRecords(), QString());
    told.clear();
    press(u"cmdIns1Prod"_s);
    EXPECT_EQ(told, QStringList());
    // MachDate is machine and stamp in one text, so the comparison leaves out records from before
    // this moment. One record must be there, of the second press.
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9tspr WHERE Id_Author='SHORVAT' AND MachDate>='PK01%1'"_s.arg(
                  VarnekUtiCommon::GetNowStamp())),
              u"1"_s);
}

// Else people enter it again.
TEST_F(BrokenDayTest, AStateThatIsSavedIsNeverCalledLost) {
    const QString saved = VarnekLan::TranslateText(u"SavedNotShown"_s);
    const QString perhaps = VarnekLan::TranslateText(u"SavedOrNotUnknown"_s);
    frmTimeSheet sheet;
    sheet.load();
    const auto count = [] { return rows(u"SELECT COUNT(*) FROM z9tstu WHERE MachDate LIKE 'PK01%'"_s); };
    bool isWhole = false;
    // The break moves on by one question each round. If an insert needs 12 questions, rounds 1 to
    // 12 break it at each of them and round 13 stays whole, which ends the loop. The 200 keeps it
    // from running on for ever.
    for (int question = 1; !isWhole && question < 200; ++question) {
        clockwork::step(60'000);
        ASSERT_TRUE(sheet.ShowIt({.machine = u"PK01"_s, .refresh = true}));
        emit hand::control<TarskButton>(sheet, u"cmdEditTU"_s).clicked();
        hand::control<ui::TextBox>(sheet, u"txtTimeUsageId"_s)
            .setText(question % 2 == 0 ? u"CLEA"_s : u"MICR"_s);
        hand::control<ui::TextBox>(sheet, u"txtStartTime"_s)
            .setText(VarnekUtiCommon::StampToTimeText(VarnekUtiCommon::GetNowStamp()));
        // Counted before the break is armed, so that this reading can't use up a question.
        const QString before = count();
        told.clear();
        line.breakAt(question, false);
        try {
            emit hand::control<TarskButton>(sheet, u"cmdInsert"_s).clicked();
        } catch (const RunTimeError &failure) { // the program tells it
            told << QString::fromUtf8(failure.what());
        }
        // The line must be whole again before the connection is renewed below.
        isWhole = !line.mend();
        if (!edb().ConRead())
            connectToCompany();
        const QString all = told.join(u'|');
        // Checked in both directions: a new row needs silence or the message that it is saved, and
        // without a new row there must be another message. Where the program says that it doesn't
        // know, either is right.
        if (!all.contains(perhaps))
            EXPECT_EQ(count() != before, told.isEmpty() || told.contains(saved))
                << question << ' ' << all.toStdString();
    }
    // Else the loop ended at its limit, and the later questions of an insert were not tried.
    EXPECT_TRUE(isWhole);
}

TEST_F(BrokenDayTest, ACorrectionThatIsSavedIsNeverCalledLost) {
    willType({u"5"_s});
    press(u"cmdIns1Prod"_s);
    press(u"cmdEditProd"_s);
    hand::control<ui::TextBox>(window, u"txtQ"_s, 0).setText(u"7"_s);
    told.clear();
    // Armed as late as this, so that the commit it waits for is that of the correction. The next
    // question is cut off, when the 7 is already stored.
    line.breakBehindCommit();
    press(u"cmdModify"_s);
    EXPECT_EQ(told, QStringList(VarnekLan::TranslateText(u"SavedNotShown"_s)));
    EXPECT_EQ(rows(u"SELECT QT FROM z9tspr WHERE Id_Author='SHORVAT'"_s), u"7"_s);
}

TEST_F(BrokenDayTest, NorAreSeveralThatAreSavedTogether) {
    recordGood({u"5"_s, u"6"_s});
    press(u"cmdEditProd"_s);
    control<ui::CheckBox>(u"chkMultiselect"_s).setValue(ui::CheckTicked);
    hand::click(grid(), grid().cellRect(lastRow() - 1, 1).center());
    enter(u"txtPN"_s, u"C"_s);
    // Waits for the second commit from here on. Whether both records are stored by then is read
    // from the table below and not assumed.
    line.breakBehindCommit(2);
    press(u"cmdModify"_s);
    const bool areSaved =
        rows(u"SELECT GROUP_CONCAT(PN) FROM z9tspr WHERE Id_Author='SHORVAT'"_s) == u"C,C"_s;
    // If one of the two had kept its order the text would not be "C,C", and nobody may be told
    // that they are saved.
    EXPECT_EQ(told.last() == VarnekLan::TranslateText(u"SavedNotShown"_s), areSaved);
}

TEST_F(BrokenDayTest, WhatIsToldIsTrue) {
    const QString perhaps = VarnekLan::TranslateText(u"SavedOrNotUnknown"_s);
    const QString saved = VarnekLan::TranslateText(u"SavedNotShown"_s);
    int failures = 0;
    // Ends at the first failure, since later steps build on the records that this one left.
    for (int step = 0; step < 40 && !HasFailure(); ++step) {
        clockwork::step((1 + below(200)) * 1000);
        const QString before = records();
        const int question = 1 + below(80);
        const bool isDone = below(2) == 0;
        const QString quantity = QString::number(1 + below(20));
        // Looked up after the other draws and with none between it and `work`, or the kind would
        // be that of another number.
        const int kind = nextKind();
        the<frmSelect>().hide(); // open since something failed
        told.clear();
        if (kind != 0) // people are told how a start ends by the window for orders
            line.breakAt(question, isDone);
        try {
            work({quantity});
        } catch (const RunTimeError &failure) { // the program tells it
            told << QString::fromUtf8(failure.what());
        }
        told.removeAll(VarnekLan::GetMessageText(u"6"_s)); // entries of what failed before are left
        const bool isBroken = line.mend();
        if (!edb().ConRead())
            connectToCompany();
        const std::string what = u"%1, %2: %3"_s.arg(step).arg(kind).arg(told.join(u'|')).toStdString();
        const bool isChanged = records() != before;
        // Kinds 1 to 4 are held to the strict comparison below; for the others the order check at
        // the end of the step still counts.
        const bool isNew = kind > 0 && kind < 5;
        const bool isSaved = told.isEmpty() || told.contains(saved);
        if (isBroken && isNew && !told.join(u'|').contains(perhaps)) {
            EXPECT_EQ(isChanged, isSaved) << what;
            // Counts the breaks after which people were told of a loss. Without one the comparison
            // above would have proved little, so the end of the test asks for at least one.
            failures += !isSaved;
        }
        EXPECT_EQ(orderFaults(), QString()) << what;
    }
    EXPECT_GT(failures, 0);
}

// It has answered already when the database fails.
TEST_F(BrokenDayTest, TheErpSystemKeepsWhatTheRecordsSay) {
    const ErpAccounts erp;
    program().options->ERPMessages = 0xFF;
    program().link.Integration = 1;
    program().link.IntegrationURL = erp.address();
    // Both kinds of record in one form, "Id order product quantity", sorted. Those with quantity 0
    // are left out, as they count for nothing in the accounts. No rows give an empty list, because
    // empty parts are skipped.
    const auto plant = [] {
        return rows(u"SELECT text FROM (SELECT CONCAT_WS(' ',Id,PN,Id_Prod,QT) text,QT FROM z9tspr WHERE "
                    "PN='X1' UNION SELECT CONCAT_WS(' ',Id,'X1',Id_Prod,QT),QT FROM z9tsio WHERE Id LIKE "
                    "'IO-%') had WHERE QT<>0 ORDER BY text"_s)
            .split(u'\n', Qt::SkipEmptyParts);
    };
    // What could not be sent is sent later, so two hours pass with a round of sending in each
    // before the accounts are read.
    const auto known = [&] { // when all was told
        for (int hour = 0; hour < 2; ++hour) {
            clockwork::step(3'600'000);
            erpLedger::sendOpen();
        }
        return erp.held();
    };
    const modIO::MovementChange how{.orderId = u"X1"_s, .isRecorded = true, .isReported = true};
    QString ignored;
    // Makes 5 pieces and 3 of a material that belongs to them: the material's Id is that of the
    // production behind "IO-", and Id2 leads back to it.
    const auto record = [&] {
        modScheOperations::ProductionEntry entry;
        entry.machine = u"PK01"_s;
        entry.product = u"BOX100"_s;
        entry.record = modCommon::MakeUniqueName(u"T"_s);
        entry.stamp = VarnekUtiCommon::GetNowStamp();
        entry.orderId = how.orderId;
        entry.quantity = 5;
        EXPECT_TRUE(modScheOperations::RegisterProduction(entry).isStored);
        tsio material{.Id = u"IO-"_s + entry.record,
                      .MachDate = entry.machine + entry.stamp,
                      .Id2 = entry.record,
                      .IO = tsio::Input,
                      .Id_Prod = u"PA179"_s,
                      .Qt = 3};
        EXPECT_TRUE(modIO::AddMovement(material, how, {}, ignored));
        return entry.record;
    };
    const auto remove = [](const Tspr &made, const tsio &) {
        DeleteProduction(made, modMain::GoodProduct, true);
    };
    const auto correct = [this](const Tspr &made, const tsio &) {
        ChangedProduction change{.before = made, .after = made, .isReported = true};
        // Becomes 0 or 7. With 0 the record stays but drops out of plant(), so the accounts must
        // lose it as well.
        change.after.Qt = 7 * below(2);
        RewriteProduction(change);
    };
    const auto removeMaterial = [&](const Tspr &, const tsio &material) {
        modIO::DeleteMovement(material, how);
    };
    const auto correctMaterial = [&](const Tspr &, const tsio &material) {
        tsio after = material;
        after.Qt = 4 * below(2);
        modIO::ChangeMovement(material, after, how, ignored);
    };
    using Press = std::function<void(const Tspr &, const tsio &)>;
    for (const Press &press :
         {Press(remove), Press(correct), Press(removeMaterial), Press(correctMaterial)}) {
        bool isWhole = false;
        // Takes one question out of each dozen, from a random start: 5, 17, 29 and so on, until a
        // press gets through whole.
        for (int question = 1 + below(12); !isWhole; question += 12) {
            const QString id = record();
            Tspr made;
            tsio material;
            // Read while the line is whole, as the presses start from these copies.
            EXPECT_TRUE(made.GetRecord(id) && material.GetRecord(u"IO-"_s + id));
            line.breakAt(question, below(2) == 0);
            press(made, material);
            isWhole = !line.mend();
            if (!edb().ConRead())
                connectToCompany();
            // A second press before anything open was sent. Both records are read again because
            // the first press may have changed them; if one is gone there is nothing to press.
            if (below(2) == 0 && made.GetRecord(id) && material.GetRecord(material.Id)) { // at once
                line.breakAt(1 + below(100), below(2) == 0);
                press(made, material);
                line.mend();
                if (!edb().ConRead())
                    connectToCompany();
            }
            EXPECT_EQ(known(), plant()) << question;
            // Clears up with the record as it stands now. After that both sides must be empty, or
            // the remains would spoil the next round.
            if (made.GetRecord(id))
                remove(made, material);
            EXPECT_EQ(known(), QStringList()) << question;
            ASSERT_EQ(plant(), QStringList()) << question;
        }
    }
}
