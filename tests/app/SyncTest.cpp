#include "app/frmSync.h"
#include "comm/VarnekCom.h"
#include "comm/handOver.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "platform/clock.h"
#include "tests/support/LocalFolder.h"
#include "tests/support/Texts.h"
#include "tests/support/print.h"
#include "tests/support/ui/Hand.h"

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using testing::ElementsAre;

class SyncTest : public testing::Test {
protected:
    SyncTest() {
        useTexts();
        clockwork::freezeAt(QDateTime({2024, 1, 5}, {8, 0}, Qt::UTC));
        program().company.CurrentCompanyId = u"0000000001"_s;
        program().device.CurrentDeviceId = u"A"_s;
        program().device.DeviceIdList = {u"A"_s, u"B"_s};
        program().link.UpdateReported = true; // else the end of any transfer shows a notice
        frmSync::plugIn();
        owner.showModeless();
        window.ShowIt(&owner);
    }
    ~SyncTest() override {
        window.hide();
        VarnekDev::windows = {};
        modMain::synchronisationProgress = {};
        clockwork::unfreeze();
    }

    template <typename Control = ui::TextBox>
    Control &control(const QString &name) const {
        return hand::control<Control>(window, name);
    }
    QString status() const { return control<ui::Label>(u"lblStatus"_s).caption(); }
    // Presses the button and gives what was sent, with its destination.
    QString request(const QString &origin, const QString &destination) {
        hand::choose(control<ui::ComboBox>(u"cmbOrigin"_s), origin);
        if (!destination.isEmpty())
            hand::choose(control<ui::ComboBox>(u"cmbDestination"_s), destination);
        return press();
    }
    QString press() {
        auto &button = control<TarskButton>(u"cmdSync"_s);
        bool isPressed = false;
        const auto pressed = QObject::connect(&button, &TarskButton::clicked, [&] { isPressed = true; });
        hand::click(button);
        EXPECT_TRUE(hand::waitUntil([&] { return isPressed; }));
        QObject::disconnect(pressed);
        EXPECT_EQ(QApplication::overrideCursor(), nullptr);
        QString sent;
        for (const QString &packet : VarnekCom::ListPackets()) {
            const auto part = VarnekCom::ReadPacketMessages(packet, 9, 9999);
            sent += part->destinations + u": "_s + part->messages.section(u'~', 1, 1);
            VarnekCom::DeletePacket(packet);
        }
        return sent;
    }

    LocalFolder folder;
    ShownMessages messages;
    ui::Form owner{u"frmOwner"_s};
    frmSync &window = the<frmSync>();
};

TEST_F(SyncTest, AsksTheOriginToSend) {
    EXPECT_EQ(control(u"txtDate"_s).text(), u"04/01/2024"_s);
    control(u"txtDate"_s).setText({});
    control(u"txtDateEnd"_s).setText({});
    EXPECT_EQ(request(u"CENTRAL"_s, u"All"_s), u"CENTRAL: [SW]|A,B|0|19000101|29990101|0|0|0"_s);
    EXPECT_EQ(status(), u"The synchronisation has been requested."_s);
    EXPECT_TRUE(messages.texts.isEmpty());

    control(u"txtDate"_s).setText(u"3/1/2024"_s);
    control(u"txtDateEnd"_s).setText(u"05/01/2024"_s);
    control<ui::CheckBox>(u"chkPrevDel"_s).setValue(ui::CheckTicked);
    control<ui::ComboBox>(u"cmbWhatSync"_s).setListIndex(21);
    EXPECT_EQ(request(u"B"_s, u"All"_s), u"B: [SW]|CENTRAL,A|21|20240103|20240106|0|0|1"_s)
        << "with all of the last day";
    EXPECT_EQ(messages.texts.size(), 1) << "the central station is a destination";

    messages.answers = {VarnekLan::Cancel};
    EXPECT_EQ(request(u"B"_s, u"CENTRAL"_s), QString());
    EXPECT_EQ(status(), QString());
}

TEST_F(SyncTest, SendsNothingForIncompleteEntries) {
    EXPECT_EQ(press(), QString());
    EXPECT_EQ(request(u"CENTRAL"_s, u"CENTRAL"_s), QString());
    control(u"txtDateEnd"_s).setText(u"tomorrow"_s);
    EXPECT_EQ(request(u"CENTRAL"_s, u"A"_s), QString());
    EXPECT_THAT(messages.texts,
                ElementsAre(u"Please check this entry: (A), (B). Select an origin and a destination."_s,
                            u"Origin and destination must be different."_s,
                            u"Please check this entry: To. This is not a date."_s));
    control(u"txtDate"_s).setText(u"yesterday"_s);
    EXPECT_EQ(press(), QString());
    EXPECT_EQ(window.activeControl(), &control(u"txtDate"_s));
    EXPECT_EQ(messages.texts.size(), 3);
    control(u"txtDate"_s).setText(u"06/01/2024"_s);
    control(u"txtDateEnd"_s).setText(u"05/01/2024"_s);
    EXPECT_EQ(press(), QString());
    EXPECT_EQ(messages.texts.size(), 4) << "it ends before it begins";
}

TEST_F(SyncTest, ShowsATransferUntilItsEnd) {
    const auto receive = [](const QString &content) {
        EXPECT_TRUE(VarnekDev::HandleReceivedMessage({u"20240105080000"_s, u"CENTRAL"_s, content, {}}));
    };
    const auto progress = [&] {
        return double(hand::control(window, u"lblSyncProgress"_s).width()) /
               hand::control(window, u"lblSyncProgressFrame"_s).width();
    };
    owner.hide();
    window.HideSyncForm();
    ASSERT_TRUE(hand::waitUntil([&] { return owner.isActiveWindow(); }));
    receive(u"[SE]|4|21|20240103000000|20240105000000|1"_s);
    ASSERT_TRUE(hand::waitUntil([&] { return window.isActiveWindow(); }));
    EXPECT_EQ(control(u"txtDate"_s).text() + control(u"txtDateEnd"_s).text(), u"03/01/202404/01/2024"_s);
    EXPECT_EQ(control(u"txtDestination"_s).text(), u"A"_s);
    EXPECT_FALSE(control<TarskButton>(u"cmdSync"_s).enabled());
    receive(u"[SM]"_s);
    EXPECT_NEAR(progress(), 0.25, 0.01);
    for (int i = 0; i < 5; ++i)
        receive(u"[SM]"_s);
    EXPECT_EQ(progress(), 1);
    receive(u"[SN]|5|"_s);
    EXPECT_TRUE(window.visible()) << "the end of another transfer";
    owner.hide();
    receive(u"[SN]|4|"_s);
    EXPECT_FALSE(window.visible());
    EXPECT_TRUE(owner.visible());

    window.ShowIt(&owner);
    EXPECT_TRUE(control<TarskButton>(u"cmdSync"_s).enabled());
    EXPECT_FALSE(control(u"txtDestination"_s).visible());
    window.close();
    EXPECT_FALSE(window.visible());
}
