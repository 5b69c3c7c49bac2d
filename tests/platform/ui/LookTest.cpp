// Draws all controls by day and by night; with TARSK_SHOTS set the pictures can be looked at.
#include "platform/ui/CheckBox.h"
#include "platform/ui/ListBox.h"
#include "platform/ui/PictureBox.h"
#include "platform/ui/Shape.h"
#include "platform/ui/TextBox.h"
#include "tests/support/ui/Hand.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

struct Scheme {
    QString name;
    int window, entry, text, panel;
};

template <typename T>
T *place(QWidget &parent, const Scheme &scheme, const QRect &box) {
    auto *control = new T(&parent);
    control->setGeometry(box);
    control->setBackColor(scheme.entry);
    control->setForeColor(scheme.text);
    return control;
}

void drawAll(ui::Form &form, const Scheme &scheme) {
    const auto label = [&](const QString &text, int x, int y) {
        place<ui::Label>(form, scheme, {x, y, 240, 20})->setCaption(text);
    };
    form.setBackColor(scheme.window);
    place<ui::Shape>(form, scheme, {16, 8, 300, 480})->setBackColor(scheme.panel);
    label(u"Company"_s, 32, 16);
    place<ui::TextBox>(form, scheme, {32, 40, 260, 44})->setText(u"EXAMPLE"_s);
    label(u"Password"_s, 32, 96);
    auto *password = place<ui::TextBox>(form, scheme, {32, 120, 260, 44});
    password->setPasswordChar(u"*"_s);
    password->setText(u"secret"_s);
    label(u"Area"_s, 32, 176);
    auto *combo = place<ui::ComboBox>(form, scheme, {32, 200, 260, 44});
    combo->addItems({u"Assembly 4"_s, u"Packing 5"_s});
    combo->setListIndex(0);
    label(u"Comment"_s, 32, 256);
    auto *comment = place<ui::TextBox>(form, scheme, {32, 280, 260, 100});
    comment->setMultiLine(true);
    comment->setText(
        u"Tool changed.\r\nWaiting for the spare part that was ordered yesterday, to be fitted by the "
        "late shift.\r\nAsk Ben.\r\n\r\nEnd"_s);
    auto *off = place<ui::TextBox>(form, scheme, {32, 400, 260, 44});
    off->setText(u"disabled"_s);
    off->setEnabled(false);

    for (int i = 0; i < 3; ++i) {
        auto *check = place<ui::CheckBox>(form, scheme, {340, 16 + 44 * i, 220, 44});
        check->setCaption(
            QStringList{u"Show finished orders"_s, u"Ask before closing"_s, u"Not allowed here"_s}[i]);
        check->setValue(i != 1);
        check->setEnabled(i < 2);
        auto *option = place<ui::OptionButton>(form, scheme, {340, 160 + 44 * i, 220, 44});
        option->setCaption(QStringList{u"Day"_s, u"Week"_s, u"Month"_s}[i]);
        option->setValue(i == 1);
    }
    auto *list = place<ui::ListBox>(form, scheme, {340, 300, 220, 180});
    for (int i = 1; i < 40; ++i)
        list->addItem(u"Machine %1"_s.arg(i));
    list->setListIndex(2);

    auto *picture = place<ui::PictureBox>(form, scheme, {580, 16, 200, 200});
    picture->drawCircle(100, 100, 60);
    picture->drawLine(10, 190, 190, 10, 0x4444FF);
    picture->drawText(10, 10, u"125 pieces"_s);
    picture->drawRotatedText(190, 20, -90, u"downwards"_s);
    auto *bar = new ui::ScrollBar(Qt::Horizontal, &form);
    bar->setGeometry(580, 240, 200, 28);
    bar->setBackColor(scheme.window);
    bar->setValue(40);
    form.resize(800, 500);
}

} // namespace

TEST(Look, ControlsByDayAndNight) {
    for (const Scheme &scheme : {Scheme{u"day"_s, 0xFFFFFF, 0xFFFFFF, 0, 0xF5F5F5},
                                 Scheme{u"night"_s, 0x161616, 0x606060, 0xFFFFFF, 0x323232}}) {
        ui::Form form(u"frmLook"_s);
        drawAll(form, scheme);
        form.showModeless();
        hand::shot(form, u"controls-"_s + scheme.name);
        EXPECT_EQ(ui::fromQColor(form.grab().toImage().pixelColor(799, 499)), scheme.window);
    }
}
