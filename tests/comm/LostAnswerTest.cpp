// The link to the database breaks while it commits: nobody may enter a quantity twice because of that.
#include "comm/VarnekBuff.h"
#include "comm/VarnekCom.h"
#include "core/db/EDB.h"
#include "tests/support/ScratchDatabase.h"

#include <QSemaphore>
#include <QTcpServer>
#include <QTcpSocket>
#include <QThread>

using namespace Qt::StringLiterals;

namespace {

// Stands between the program and its server and breaks the link once, at the next commit.
class BreakingLink : public QThread {
public:
    enum Moment { Never, BeforeCommit, AfterCommit };

    explicit BreakingLink(int serverPort) : m_serverPort(quint16(serverPort)) {
        start();
        m_listens.acquire();
    }
    ~BreakingLink() override {
        quit();
        wait();
    }
    int port() const { return m_port; }

    std::atomic<Moment> breaks = Never;

private:
    void run() override {
        QTcpServer listener;
        listener.listen(QHostAddress::LocalHost);
        m_port = listener.serverPort();
        QObject::connect(&listener, &QTcpServer::newConnection, &listener,
                         [&] { connectThrough(listener.nextPendingConnection()); });
        m_listens.release();
        exec();
    }

    void connectThrough(QTcpSocket *program) {
        auto *server = new QTcpSocket(program);
        server->connectToHost(QHostAddress::LocalHost, m_serverPort);
        QObject::connect(program, &QTcpSocket::disconnected, server, &QTcpSocket::disconnectFromHost);
        QObject::connect(server, &QTcpSocket::disconnected, program, &QTcpSocket::disconnectFromHost);
        QObject::connect(program, &QTcpSocket::readyRead, server, [this, program, server] {
            const QByteArray question = program->readAll();
            const Moment moment = question.contains("COMMIT") ? breaks.exchange(Never) : Never;
            if (moment == BeforeCommit)
                return program->abort();
            if (moment == AfterCommit) {
                server->disconnect(program);
                QObject::connect(server, &QTcpSocket::readyRead, program, &QTcpSocket::abort);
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

class LostAnswerTest : public DatabaseTest {
protected:
    LostAnswerTest() : m_link(program().company.CurrentDBPort) {
        program().device.CurrentDeviceId = u"T1"_s;
        QString version, error;
        int build = 0;
        bool forceUpdate = false;
        const CompanyState company = program().company;
        edb().InitializeWin(company.CurrentDBIP, m_link.port(), company.CurrentCompanyId, version, build,
                            forceUpdate, error);
        EXPECT_EQ(error, QString());
    }
    ~LostAnswerTest() override { database().open(); }

    BreakingLink m_link;
};

TEST_F(LostAnswerTest, ACommitCountsWhenTheServerMadeIt) {
    const auto add = [](const QString &unit) {
        return VarnekCom::SendChange(u"New Unit "_s + unit,
                                     ChangeRecord::insert(u"Unit"_s).key(unit).value(1));
    };
    EXPECT_TRUE(add(u"before"_s));
    m_link.breaks = BreakingLink::AfterCommit;
    EXPECT_TRUE(add(u"made"_s));
    m_link.breaks = BreakingLink::BeforeCommit;
    EXPECT_FALSE(add(u"lost"_s));

    // A row that was there before the transaction proves nothing.
    m_link.breaks = BreakingLink::BeforeCommit;
    {
        DbTransaction transaction;
        EXPECT_TRUE(
            VarnekCom::SendChange(u"Del"_s, ChangeRecord::remove(u"Unit"_s).where(u"Id"_s, u"made"_s)));
        EXPECT_TRUE(add(u"made"_s));
        EXPECT_ANY_THROW(transaction.commit());
    }
    EXPECT_EQ(database().run(u"SELECT Id FROM z9unit ORDER BY Id"_s), u"before\nmade\n"_s);
    ASSERT_EQ(VarnekBuff::CollectOutgoing().size(), 1);
    EXPECT_EQ(VarnekCom::ReadPacketHeader(VarnekBuff::CollectOutgoing().first())->messages, 2);
}
