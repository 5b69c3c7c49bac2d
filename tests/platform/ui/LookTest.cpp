// Draws all controls by day and by night; with TARSK_SHOTS set the pictures can be looked at.
#include "platform/ui/CheckBox.h"
#include "platform/ui/FlexGrid.h"
#include "platform/ui/ListBox.h"
#include "platform/ui/ListGrid.h"
#include "platform/ui/MonthView.h"
#include "platform/ui/PictureBox.h"
#include "platform/ui/Shape.h"
#include "platform/ui/TextBox.h"
#include "platform/ui/TimePicker.h"
#include "platform/ui/Tree.h"
#include "tests/support/ui/Hand.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

// One set of colours for a whole picture. The test fills it by position, so a new or moved member
// has to be followed in both braces there.
struct Scheme {
    QString name;
    int window, entry, text, panel, head, line;
};

// The parent given to the constructor owns the control, so callers keep the pointer only to set it
// up further. Back and text colour are set here from the scheme; a caller that wants others sets
// them afterwards, as the panel and the filled labels do.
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
        auto *made = place<ui::Label>(form, scheme, {x, y, 240, 20});
        made->setCaption(text);
        made->setFilled(false); // without the plate that a back colour brings
    };
    form.setBackColor(scheme.window);
    // The panel comes first because siblings made later are stacked above it; made last, it would
    // cover the texts and boxes in the left column.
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
    // Holds hard line breaks, a line too long for the box and an empty line, so that both wrapping
    // and breaking show in one picture.
    comment->setText(
        u"Tool changed.\r\nWaiting for the spare part that was ordered yesterday, to be fitted by the "
        "late shift.\r\nAsk Ben.\r\n\r\nEnd"_s);
    auto *off = place<ui::TextBox>(form, scheme, {32, 400, 260, 44});
    off->setText(u"disabled"_s);
    off->setEnabled(false);
    label(u"全屏 · Celá obrazovka · Größe"_s, 32, 456);

    // Three rows, 44 pixels apart, cover the states: check box 0 is set, 1 is clear, 2 is set but
    // disabled. Of the option buttons below them only the middle one is set.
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

    for (int i = 0; i < 4; ++i) {
        auto *label = place<ui::Label>(form, scheme, {580, 290 + 48 * i, 200, 40});
        label->setCaption(QStringList{u"Pump housing"_s, u"Inputs"_s, u"Out of date"_s, u"Plain"_s}[i]);
        label->setFilled(i == 2);
        // There are three colours for four labels. The condition keeps the index in range and
        // leaves the last label with the entry colour from place().
        if (i < 3)
            label->setBackColor(QList<int>{0x44EF93, scheme.head, 0x4DFFFF}[i]);
    }

    auto *picture = place<ui::PictureBox>(form, scheme, {580, 16, 200, 200});
    picture->drawCircle(100, 100, 60);
    picture->drawLine(10, 190, 190, 10, 0x4444FF);
    picture->drawText(10, 10, u"125 pieces"_s);
    picture->drawRotatedText(190, 20, -90, u"downwards"_s);
    auto *bar = new ui::ScrollBar(Qt::Horizontal, &form);
    bar->setGeometry(580, 240, 200, 28);
    bar->setBackColor(scheme.window);
    bar->setValue(40);
    // The test reads the pixel at (799, 499), the last one of this size. No control reaches that
    // corner: the panel ends at y 488 and the right column at x 780. Change the size and the pixel
    // together.
    form.resize(800, 500);
}

// Each record has eight fields parted by tabs, to match setCols(8) and the eight widths in
// drawGrids. Empty fields still need their tab, or the later ones would slip to the left.
const QStringList records{
    u">\t08:00:00\tP-100 Housing\tA-10\t125\t2\tProduction\tAna Ruiz"_s,
    u"*\t09:12:30\tP-100 Housing\tA-10\t64\t0\tProduction\tAna Ruiz"_s,
    u"\t09:48:05\t\tA-10\t\t\tTool breakage\tBen Ott, waiting for a spare part"_s,
    u"\t10:02:11\tP-200 Cover\tA-11\t18\t0\tProduction\tBen Ott"_s,
};

void drawGrids(ui::Form &form, const Scheme &scheme) {
    form.setBackColor(scheme.window);
    const QList<int> widths{30, 80, 170, 90, 70, 70, 140, 120};
    auto *flex = place<ui::FlexGrid>(form, scheme, {16, 16, 768, 190});
    flex->setBackColorFixed(scheme.head);
    flex->setForeColorFixed(scheme.text);
    flex->setGridColor(scheme.line);
    flex->setBackColorBkg(scheme.panel);
    flex->setRowHeightMin(28);
    flex->setCols(8);
    flex->addItem(u"\tTime\tProduct\tOrder\tGood\tScrap\tState\tPerson"_s);
    flex->addItems(records);
    // The titles are a grid of their own, lying flush on the list: 230 + 23 = 253, where the list
    // begins. Both need the same columns, widths and left edge, or the headings would not stand
    // above their cells.
    auto *titles = place<ui::TitleGrid>(form, scheme, {16, 230, 768, 23});
    titles->setBackColor(scheme.head);
    auto *list = place<ui::ListGrid>(form, scheme, {16, 253, 768, 140});
    list->setGridColor(scheme.line);
    // The cast gives both pointers one type; a braced list of different pointer types can't be
    // looped over.
    for (ui::ListGrid *grid : {static_cast<ui::ListGrid *>(titles), list}) {
        grid->setCols(8);
        grid->setDefaultRowHeight(23);
    }
    titles->addItem(u"\tTime ^\tProduct\tOrder\tGood\tScrap\tState\tPerson"_s);
    list->addItems(records);
    for (int col = 0; col < 8; ++col) {
        for (ui::GridBase *grid : {static_cast<ui::GridBase *>(flex), static_cast<ui::GridBase *>(titles),
                                   static_cast<ui::GridBase *>(list)})
            grid->setColWidth(col, widths.at(col));
        // Columns 4 and 5, Good and Scrap, are aligned differently from the rest. The two grids
        // take different numbers for this, so the values can't be copied from one to the other.
        flex->setColAlignment(col, col == 4 || col == 5 ? 7 : 1);
        list->setColAlignment(col, col == 4 || col == 5 ? 1 : 0);
    }
    // Starts at 1 to pass over the heading that was added first. Row 3 is therefore the record
    // with the tool breakage, and it alone gets the other mark.
    for (int row = 1; row < flex->rows(); ++row) {
        flex->setCellFont(row, 0, u"Wingdings"_s, 8);
        flex->setCellMark(row, 6, row == 3 ? 0x4D4DFF : 0x44EF93);
    }
    flex->setCellColors(4, 5, 0x4DFFFF, 0);
    flex->setCellColors(3, 7, -1, 0x4D4DFF);
    // Replaces the product names of the first two records, so the texts have to be set after
    // addItems.
    flex->setCellText(1, 2, u"1"_s);
    flex->setCellText(2, 2, u"\u2713"_s);
    flex->setColWords(2, {u"Good"_s, u"Scrap"_s});
    flex->setRow(2);
    list->setRow(0);
    form.resize(800, 410);
}

void drawPickers(ui::Form &form, const Scheme &scheme) {
    form.setBackColor(scheme.window);
    auto *month = place<ui::MonthView>(form, scheme, {16, 16, 336, 336});
    month->setTitleBackColor(scheme.head);
    month->setTitleForeColor(scheme.text);
    month->setValue(QDate(2026, 3, 18));
    place<ui::TimePicker>(form, scheme, {370, 16, 160, 44});
    auto *time = place<ui::TimePicker>(form, scheme, {370, 80, 200, 130});
    time->setCustomFormat(u"HH:mm:ss"_s);
    time->setValue(QTime(14, 30, 5));
    auto *tree = place<ui::Tree>(form, scheme, {590, 16, 250, 336});
    tree->setCheckBoxes(true);
    // Builds four areas with four presses each. Only the second press of an area is checked and
    // only area 2 is open, so the tree shows open and closed nodes side by side.
    for (int area = 1; area <= 4; ++area) {
        auto *node = tree->add(nullptr, ui::Tree::Last, u"A%1"_s.arg(area), u"Area %1"_s.arg(area));
        for (int machine = 1; machine <= 4; ++machine)
            tree->add(node, ui::Tree::Child, {}, u"Press %1.%2"_s.arg(area).arg(machine))
                ->setChecked(machine == 2);
        node->setExpanded(area == 2);
    }
    // The selected node lies in the one area that is open; in another area the selection would be
    // hidden.
    tree->item(u"A2"_s)->child()->setSelected(true);
    form.resize(856, 370);
}

} // namespace

// Builds three forms for each scheme and takes a picture of each once it is shown, named after the
// scheme, such as "controls-day". The forms live on the stack and take their controls with them at
// the end of a round. A single pixel is compared; the rest is for the eye.
TEST(Look, ControlsByDayAndNight) {
    for (const Scheme &scheme : {Scheme{u"day"_s, 0xFFFFFF, 0xFFFFFF, 0, 0xF5F5F5, 0xDCDCDC, 0xDCDCDC},
                                 Scheme{u"night"_s, 0x161616, 0x606060, 0xFFFFFF, 0x323232, 0x606060, 0}}) {
        ui::Form form(u"frmLook"_s);
        drawAll(form, scheme);
        form.showModeless();
        hand::shot(form, u"controls-"_s + scheme.name);
        // drawAll makes just one combo box, so a search by type is enough. Its list has to be open
        // before openList() is photographed.
        auto *combo = form.findChild<ui::ComboBox *>();
        combo->showList();
        hand::shot(*combo->openList(), u"list-"_s + scheme.name);
        combo->hideList();
        ui::Form grids(u"frmGrids"_s);
        drawGrids(grids, scheme);
        grids.showModeless();
        hand::shot(grids, u"grids-"_s + scheme.name);
        ui::Form pickers(u"frmPickers"_s);
        drawPickers(pickers, scheme);
        pickers.showModeless();
        hand::shot(pickers, u"pickers-"_s + scheme.name);
        EXPECT_EQ(ui::fromQColor(form.grab().toImage().pixelColor(799, 499)), scheme.window);
    }
}

// Checks that the paler ink keeps a contrast of at least 4.5 to its background, the usual minimum
// for normal text. On the grey of 96 there is little room: by the common formula pure white
// reaches only about 6.3, so the result has to lie between the two.
TEST(Look, PaleTextsCanBeRead) {
    for (const auto &[ink, face] : {std::pair{QColor(Qt::black), QColor(Qt::white)},
                                    {QColor(Qt::white), QColor(96, 96, 96)},
                                    {QColor(Qt::white), QColor(24, 24, 24)},
                                    {QColor(Qt::black), QColor(255, 160, 80)}}) {
        const QColor pale = ui::paleOn(ink, face);
        EXPECT_GE(ui::contrastRatio(pale, face), 4.5) << face.name().toStdString();
        // Returning the ink unchanged would pass the contrast check, so this one demands that it
        // really became paler.
        EXPECT_NE(pale, ink) << face.name().toStdString();
    }
}
