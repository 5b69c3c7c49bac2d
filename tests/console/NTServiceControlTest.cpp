#include "console/server/NTServiceControl.h"
#include "platform/services.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using namespace console::NTServiceControl;

namespace {

class NTServiceControlTest : public testing::Test {
protected:
    void SetUp() override { services::use(m_services); }
    void TearDown() override { services::use({}); }

    std::shared_ptr<services::Memory> m_services = services::inMemory();
    const QString m_name = u"tarskZ9_Monitor"_s;
};

} // namespace

TEST_F(NTServiceControlTest, AServiceComesRunsAndGoes) {
    bool isInstalled = true;
    bool isRunning = true;
    QString message;
    QString account = u"LocalSystem"_s;
    const auto check = [&](bool installed, bool running) {
        EXPECT_TRUE(ServiceCheck(m_name, isInstalled, isRunning, message));
        EXPECT_EQ(isInstalled, installed);
        EXPECT_EQ(isRunning, running);
    };
    check(false, false);
    ASSERT_EQ(ServiceInstall({}, account, {}, m_name, u"Monitor"_s,
                             u"\"/opt/my shop\\tarskZ9_Monitor.exe\" srv*3306*A*/opt -x"_s, AutomaticStart),
              0);
    const services::Service installed = m_services->installed.value(m_name);
    EXPECT_EQ(installed.program, u"/opt/my shop/tarskZ9_Monitor"_s);
    EXPECT_EQ(installed.arguments, (QStringList{u"srv*3306*A*/opt"_s, u"-x"_s}));
    check(true, false);
    EXPECT_EQ(ServiceStart({}, m_name), 0);
    check(true, true);
    EXPECT_EQ(ServiceErrorText(ServiceStart({}, m_name)), u"Service already running"_s);
    m_services->states[m_name] = services::State::Stopping;
    check(false, false);
    EXPECT_EQ(ServiceState({}, m_name), 3);
    EXPECT_EQ(ServiceUninstall({}, m_name), 0);
    EXPECT_EQ(ServiceAccount({}, account, m_name), 1060);
    check(false, false);
    EXPECT_EQ(ServiceErrorText(0), QString());
}

TEST_F(NTServiceControlTest, AccountsGetADomainAndStartTypesChange) {
    const QString domain = GetLogonDomain().isEmpty() ? u"."_s : GetLogonDomain();
    QString account = u"plant"_s;
    ASSERT_EQ(ServiceInstall({}, account, u"secret"_s, m_name, {}, u"/opt/monitor"_s, StartOnDemand), 0);
    EXPECT_EQ(account, domain + u"\\plant"_s);
    QString other = u"D\\other"_s;
    EXPECT_EQ(ServiceSetStartType({}, other, m_name, AutomaticStart, false), 0);
    EXPECT_EQ(other, u"D\\other"_s);
    EXPECT_EQ(m_services->installed.value(m_name).startType, services::StartType::Automatic);
    EXPECT_EQ(ServiceSetStartType({}, other, m_name, StartOnDemand, true), 0);
    EXPECT_EQ(other, account);
    EXPECT_EQ(m_services->installed.value(m_name).startType, services::StartType::OnDemand);
}

TEST_F(NTServiceControlTest, AnotherComputerIsOutOfReach) {
    QString account;
    EXPECT_EQ(ServiceStart(u"elsewhere.example"_s, m_name), 1722);
    EXPECT_EQ(ServiceAccount(u"elsewhere.example"_s, account, m_name), 1722);
    EXPECT_EQ(ServiceState(u"elsewhere.example"_s, m_name), 0);
    EXPECT_EQ(ServiceStart(u"LOCALHOST"_s, m_name), 1060);
}
