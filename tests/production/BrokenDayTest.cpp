// The link to the database breaks at any moment while people record, correct and delete. Whoever is told that
// something failed finds all as it was, whoever isn't told finds it done, and nothing is ever half done.
#include "production/frmTimeSheet.h"
#include "tests/production/RandomDay.h"
#include "tests/support/OtherProgram.h"
#include "tests/support/SocketThread.h"

#include <mutex>

namespace {

// Between the program and its server.
class BreakingLine {
public:
    explicit BreakingLine(int serverPort)
        : m_sockets(
              [this, serverPort](QTcpSocket &program) {
                  if (m_isBroken)
                      return program.abort();
                  auto *server = new QTcpSocket(&program);
                  server->connectToHost(QHostAddress::LocalHost, quint16(serverPort));
                  server->waitForConnected();
                  for (QTcpSocket *socket : {&program, server})
                      socket->setSocketOption(QAbstractSocket::LowDelayOption, 1);
                  QObject::connect(&program, &QTcpSocket::disconnected, server,
                                   &QTcpSocket::disconnectFromHost);
                  QObject::connect(server, &QTcpSocket::readyRead, &program, [this, &program, server] {
                      m_isBroken ? program.abort() : void(program.write(server->readAll()));
                  });
              },
              [this](QTcpSocket &program) { pass(program); }) {}

    int port() const { return m_sockets.port(); }
    // At the nth question from now on, before the server gets it or after it has done it.
    void breakAt(int question, bool isDone) {
        const std::lock_guard lock(m_guard);
        m_breaksDone = isDone;
        m_left = question;
    }
    // At the first question after the next commit.
    void breakBehindCommit() {
        const std::lock_guard lock(m_guard);
        m_waitsForCommit = true;
    }
    // False: it was whole.
    bool mend() {
        const std::lock_guard lock(m_guard);
        m_left = 0;
        return m_isBroken.exchange(false);
    }

private:
    void pass(QTcpSocket &program) {
        auto *server = program.findChild<QTcpSocket *>();
        const QByteArray question = program.readAll();
        if (!mayPass(question))
            return program.abort();
        server->write(question);
    }
    bool mayPass(const QByteArray &question) {
        const std::lock_guard lock(m_guard);
        if (m_waitsForCommit && question.contains("COMMIT")) {
            m_waitsForCommit = m_breaksDone = false;
            m_left = 2;
        }
        const bool breaks = m_left > 0 && --m_left == 0;
        m_isBroken = m_isBroken || breaks;
        return !m_isBroken || (breaks && m_breaksDone);
    }

    std::mutex m_guard;
    int m_left = 0;
    bool m_breaksDone = false;
    bool m_waitsForCommit = false;
    std::atomic<bool> m_isBroken = false;
    SocketThread m_sockets;
};

class BrokenDayTest : public RandomDay {
protected:
    BrokenDayTest() : RandomDay(1), line(program().company.CurrentDBPort) {
        start(u"A"_s);
        program().company.CurrentDBPort = line.port();
        connectToCompany();
    }
    ~BrokenDayTest() override { database().open(); }

    static QString records() {
        QString all;
        for (const char *table : {"tspr", "tsio", "tsco", "sche", "scst", "prfi"})
            all += database().run(u"SELECT * FROM z9%1 ORDER BY Id"_s.arg(QLatin1StringView(table)));
        return all;
    }
    // What `work` does next.
    int nextKind() const {
        std::mt19937 next = random;
        next();
        return int(next() % 15) % 13;
    }

    BreakingLine line;
};

} // namespace

// The database is away when the first press of a new shift looks for it, and back when that is read.
TEST_F(BrokenDayTest, NothingIsRecordedForAShiftThatHasEnded) {
    VarnekLan::messageBox = [this](const QString &text, int) {
        told << text;
        if (line.mend())
            connectToCompany();
        return int(VarnekLan::Yes);
    };
    ASSERT_TRUE(window.ShowIt({.machine = u"PK01"_s, .refresh = true}));
    clockwork::step(24 * 3600 * 1000);
    willType({u"5"_s});
    line.breakAt(1, false);
    press(u"cmdIns1Prod"_s);
    EXPECT_EQ(told, QStringList(VarnekLan::TranslateText(u"DatabaseAway"_s)));
    EXPECT_EQ(ownRecords(), QString());
    told.clear();
    press(u"cmdIns1Prod"_s);
    EXPECT_EQ(told, QStringList());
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
    for (int question = 1; !isWhole && question < 200; ++question) {
        clockwork::step(60'000);
        ASSERT_TRUE(sheet.ShowIt({.machine = u"PK01"_s, .refresh = true}));
        emit hand::control<TarskButton>(sheet, u"cmdEditTU"_s).clicked();
        hand::control<ui::TextBox>(sheet, u"txtTimeUsageId"_s)
            .setText(question % 2 == 0 ? u"CLEA"_s : u"MICR"_s);
        hand::control<ui::TextBox>(sheet, u"txtStartTime"_s)
            .setText(VarnekUtiCommon::StampToTimeText(VarnekUtiCommon::GetNowStamp()));
        const QString before = count();
        told.clear();
        line.breakAt(question, false);
        try {
            emit hand::control<TarskButton>(sheet, u"cmdInsert"_s).clicked();
        } catch (const RunTimeError &failure) { // the program tells it
            told << QString::fromUtf8(failure.what());
        }
        isWhole = !line.mend();
        if (!edb().ConRead())
            connectToCompany();
        const QString all = told.join(u'|');
        if (!all.contains(perhaps))
            EXPECT_EQ(count() != before, told.isEmpty() || told.contains(saved))
                << question << ' ' << all.toStdString();
    }
    EXPECT_TRUE(isWhole);
}

TEST_F(BrokenDayTest, ACorrectionThatIsSavedIsNeverCalledLost) {
    willType({u"5"_s});
    press(u"cmdIns1Prod"_s);
    press(u"cmdEditProd"_s);
    hand::control<ui::TextBox>(window, u"txtQ"_s, 0).setText(u"7"_s);
    told.clear();
    line.breakBehindCommit();
    press(u"cmdModify"_s);
    EXPECT_EQ(told, QStringList(VarnekLan::TranslateText(u"SavedNotShown"_s)));
    EXPECT_EQ(rows(u"SELECT QT FROM z9tspr WHERE Id_Author='SHORVAT'"_s), u"7"_s);
}

TEST_F(BrokenDayTest, WhatIsToldIsTrue) {
    const QString perhaps = VarnekLan::TranslateText(u"SavedOrNotUnknown"_s);
    const QString saved = VarnekLan::TranslateText(u"SavedNotShown"_s);
    int failures = 0;
    for (int step = 0; step < 40 && !HasFailure(); ++step) {
        clockwork::step((1 + below(200)) * 1000);
        const QString before = records();
        const int question = 1 + below(80);
        const bool isDone = below(2) == 0;
        const QString quantity = QString::number(1 + below(20));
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
        const bool isNew = kind > 0 && kind < 5;
        const bool isSaved = told.isEmpty() || told.contains(saved);
        if (isBroken && isNew && !told.join(u'|').contains(perhaps)) {
            EXPECT_EQ(isChanged, isSaved) << what;
            failures += !isSaved;
        }
        EXPECT_EQ(orderFaults(), QString()) << what;
    }
    EXPECT_GT(failures, 0);
}
