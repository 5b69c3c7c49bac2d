#include "comm/VarnekDev.h"
#include "core/localstore/VarnecPDB.h"
#include "core/localstore/modDatabases.h"
#include "core/system/OptionState.h"
#include "tests/support/LocalFolder.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

class DeviceOptionsTest : public testing::Test {
protected:
    DeviceOptionsTest() { modDatabases::CheckOptions(true); }

    static QString stored(const QString &key) { return VarnecPDB::PdbGetValue(u"Opti"_s, key); }

    static QString payload(const QHash<int, QString> &values, int fields = 56) {
        QStringList list;
        for (int field = 0; field < fields; ++field)
            list << values.value(field, u"1"_s);
        return list.join(u'~');
    }

private:
    LocalFolder m_folder;
};

TEST_F(DeviceOptionsTest, AreStoredAndValidAtOnce) {
    modDatabases::LoadOptions();
    EXPECT_EQ(program().company.RecoveryServerPort, 0) << "an empty text is no port";
    VarnekDev::StoreDeviceOptions(payload({{1, u"3.0"_s},
                                           {3, QString()},
                                           {8, u"http://erp/x"_s},
                                           {22, u"30"_s},
                                           {39, u"2,5"_s},
                                           {43, u"10.0.0.9"_s},
                                           {44, u"3307"_s},
                                           {46, u"secret"_s},
                                           {48, u"http://help/a%20b%23c"_s},
                                           {50, u"7"_s},
                                           {54, u"2"_s}}));
    EXPECT_EQ(stored(u"UpdMax"_s), u"3"_s);
    EXPECT_EQ(stored(u"MonProd"_s), u"0"_s);
    EXPECT_EQ(stored(u"ExternalHelpURL"_s), u"http://help/a b#c"_s);
    EXPECT_EQ(stored(u"AllowUsersSelfRegistration"_s), u"1"_s);
    EXPECT_EQ(stored(u"ERPIgnoreErrors"_s), u"2"_s);
    EXPECT_EQ(stored(u"ReportsCachePassword"_s), QString()) << "only in memory";
    const auto check = [] {
        const OptionState &options = *program().options;
        EXPECT_EQ(options.UpdMax, 3);
        EXPECT_EQ(options.MonProd, 900);
        EXPECT_EQ(options.RealTimeDays, 30);
        EXPECT_EQ(options.LimitProdBelow, 2.5);
        EXPECT_TRUE(options.AllowPause);
        EXPECT_FALSE(options.ERPIgnoreErrors) << "only 1 switches it on";
        EXPECT_EQ(program().link.IntegrationURL, u"http://erp/x"_s);
        EXPECT_EQ(program().company.RecoveryServerPort, 3307);
    };
    check();
    EXPECT_EQ(program().options->Recommendations, 7);
    EXPECT_EQ(program().options->ReportsCachePassword, u"secret"_s);
    program().options = {};
    program().link = {};
    modDatabases::LoadOptions(); // as after the next start
    check();

    VarnekDev::StoreDeviceOptions(payload({{43, QString()}, {44, u"1"_s}}));
    EXPECT_EQ(stored(u"RecoveryPort"_s), u"3307"_s) << "without an address the old server stays";
}

TEST_F(DeviceOptionsTest, AnIncompleteSetChangesNothing) {
    VarnekDev::StoreDeviceOptions(payload({{1, u"9"_s}}, 55));
    EXPECT_EQ(stored(u"UpdMax"_s), u"1"_s);
    EXPECT_EQ(program().options->UpdMax, 1);
}
