#include "tests/support/FaultyTexts.h"
#include "comm/FrameCutter.h"
#include "comm/JsonBag.h"
#include "core/system/ProgramState.h"
#include "core/system/RunTimeError.h"
#include "platform/codepage.h"
#include "tests/comm/MemoryQueue.h"
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

// It is refused, or means the same when it is written and read again.
TEST(FaultyTexts, JsonIsReadOrRefused) {
    FaultyTexts texts(
        {R"({"status":0,"data":[{"a":1.5,"b":"x"},{"a":-2e3,"b":null}],"message":""})",
         R"([0.1,12345678901234567890,1e-7,true,FALSE,"\u00e9\n\"",[[[]]],{}])",
         R"({"a":{"b":{"c":[1,2,3]}},"a":"Ñandú","1":2,"2":3,"3":4,"4":5,"5":6,"6":7,"7":8,"8":9})"});
    int read = 0;
    for (int round = FaultyTexts::rounds(3000); round > 0; --round) {
        const QString text = QString::fromUtf8(texts.next());
        JsonBag bag, copy;
        bag.setDecimalMode(round % 2 == 0);
        copy.setDecimalMode(round % 2 == 0);
        try {
            bag.setJSON(text);
        } catch (const RunTimeError &) {
            bag.JSON(); // what came before the fault stays
            continue;
        }
        ++read;
        copy.setJSON(bag.JSON());
        ASSERT_EQ(copy.JSON(), bag.JSON()) << text.toStdString();
    }
    EXPECT_GT(read, 300);
}

// Whatever came before, the next exchange of the same port works.
TEST(FaultyTexts, FramesDoNotConfuseTheNextExchange) {
    resetProgram();
    program().company.CurrentCompanyId = u"COMPANY001"_s;
    FaultyTexts texts({"#UCOMPANY001     PC1", "#WCOMPANY001     PC1", "#S000002",
                       "#N000001~CENTRAL~20240105080000~[SC]|ana~~",
                       "#N000002~1~1~[??]~~2~[T2]|x~Pers\tI\ta\t~", "#DCOMPANY0011~PC1~CENTRAL~[SO]|ANA~]",
                       "#CCOMPANY0010000000001]", "#KCOMPANY0010000000001]", "#ICOMPANY001020481]",
                       "#TCOMPANY001     PC1", "#R000001", "#O000001", "#E000000", "#ACOMPANY001     PC1",
                       "#HCOMPANY001     PC1"});
    auto *queue = new MemoryQueue;
    CommPort port{std::unique_ptr<CommQueue>(queue)};
    port.StrDeviceName = u"CENTRAL"_s;
    int answered = 0;
    for (int round = FaultyTexts::rounds(500); round > 0; --round) {
        FrameCutter cutter(port);
        QByteArray arrived;
        queue->packets[u"A"_s] = {u"PC1"_s, {u"1~[SC]|ana~~"_s, u"2~[SC]|eva~~"_s}};
        port.AddToPacketsToSend(u"A"_s);
        port.StrDevToFind = u"PC1"_s;
        for (int block = 0; block < 10; ++block) {
            arrived += texts.next();
            for (const QString &frame : cutter.add(codepage::fromWire(arrived)))
                answered += port.Process(frame) > 0;
        }
        for (const QString &frame : cutter.flush())
            port.Process(frame);

        port.Reset();
        port.ClearPacketsToSend();
        queue->received.clear();
        const std::pair<QString, QString> exchange[] = {
            {u"#WCOMPANY001     PC1"_s, u"#TCOMPANY001 CENTRAL"_s},
            {u"#S000001"_s, u"#R000001"_s},
            {u"#N000001~CENTRAL~20240105080000~[SC]|ana~~"_s, u"#O000001"_s}};
        for (const auto &[frame, answer] : exchange) {
            ASSERT_GT(port.Process(frame), 0) << round;
            ASSERT_EQ(port.StrOut(), answer) << round;
        }
        ASSERT_EQ(queue->received, QStringList(u"20240105080000/PC1/[SC]|ana/"_s)) << round;
    }
    EXPECT_GT(answered, 500);
    resetProgram();
}
