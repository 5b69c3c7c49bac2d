// Walks all windows in all languages on small, low and large screens and at the designed size.
#include "tools/windows/AllWindows.h"
#include "console/ConsoleWindow.h"
#include "core/system/ProgramState.h"
#include "core/ui/Layout.h"
#include "core/ui/VarnekLan_forms.h"
#include "core/ui/formSize.h"
#include "platform/ui/FlexGrid.h"
#include "platform/ui/Label.h"
#include "platform/ui/ListBox.h"
#include "platform/ui/Shape.h"
#include "tests/support/Texts.h"
#include "tests/support/print.h"
#include "tools/windows/WindowFaults.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

// Each window is made once and then taken through 5 sizes and 7 languages, 35 checks in a row on
// the same object. So it also fails when something of an earlier size or language stays behind.
// The faults are joined and compared with an empty text, which makes a failure print them all.
TEST(AllWindows, ShowTheirControlsAndTextsWhole) {
    connectWindows();
    for (const WindowEntry &entry : allWindows()) {
        useTexts();
        const std::unique_ptr<ui::Form> window = entry.make();
        window->load();
        if (qobject_cast<console::ConsoleWindow *>(window.get())) { // the same in every size and language
            EXPECT_EQ(windowFaults(*window).join(u'\n').toStdString(), "") << entry.name.toStdString();
            continue;
        }
        for (const int size : {3, 4, 5, 7, 21}) {
            // Set before scaling, and the texts are translated after it, so that they are judged
            // in controls of the size in question.
            program().device.Resize = size;
            modGUI_Uti::ScaleFormControls(window.get());
            for (const char *language : {"en", "de", "es", "it", "pt", "sk", "zh"}) {
                useTexts(QString::fromLatin1(language));
                VarnekLan::TranslateForm(window.get());
                EXPECT_EQ(windowFaults(*window).join(u'\n').toStdString(), "")
                    << entry.name.toStdString() << ", size " << size << ", " << language;
            }
        }
        resetProgram();
    }
}

// What a window fills in by itself: its title, the entries of its lists and the titles of its grids.
static QMap<QString, QString> filledTexts(const ui::Form &form) {
    // The index in the key keeps the members of a control array apart. A list without entries
    // still gets its key, so an empty list and a missing one differ.
    QMap<QString, QString> texts{{form.name(), form.caption()}};
    const auto note = [&](const auto &box) {
        QString &entries = texts[box.name() + QString::number(box.index())];
        for (int i = 0; i < box.listCount(); ++i)
            entries += box.list(i) + u'|';
    };
    for (const ui::Control *control : form.controls()) {
        if (const auto *combo = dynamic_cast<const ui::ComboBox *>(control))
            note(*combo);
        else if (const auto *list = dynamic_cast<const ui::ListBox *>(control))
            note(*list);
        else if (const auto *grid = dynamic_cast<const ui::GridBase *>(control))
            texts[grid->name()] = grid->rowText(0);
    }
    return texts;
}

TEST(AllWindows, OpenAgainInTheLanguageOfTheNextPerson) {
    connectWindows();
    for (const WindowEntry &entry : allWindows()) {
        if (!entry.showAgain || entry.name.contains(u'.')) // another state of the same window
            continue;
        useTexts(u"de"_s);
        // Taken from a new window, which is gone again before the language changes; it is the
        // measure for the reopened one.
        const auto german = filledTexts(*entry.make());
        useTexts(u"es"_s);
        // Filled in Spanish and hidden, then shown again under German texts. Whatever a window
        // fills in only when it is made would still be Spanish here.
        const std::unique_ptr<ui::Form> window = entry.make();
        window->hide();
        useTexts(u"de"_s);
        entry.showAgain(*window);
        EXPECT_EQ(filledTexts(*window), german) << entry.name.toStdString();
        resetProgram();
    }
}

TEST(AllWindows, LookAsBeforeWhenTheyWereLargerForAWhile) {
    connectWindows();
    const auto placesOf = [](const ui::Form &form) {
        QMap<QString, QRect> places;
        for (const ui::Control *control : form.controls()) {
            // Only visible controls are noted, so one that appears or disappears through the
            // resizing counts as a difference too.
            if (const auto *widget = dynamic_cast<const ui::Widget *>(control); widget && widget->visible())
                places.insert(widget->name() + QString::number(widget->index()), widget->geometry());
        }
        return places;
    };
    for (const WindowEntry &entry : allWindows()) {
        useTexts();
        program().device.Resize = 5;
        const std::unique_ptr<ui::Form> window = entry.make();
        window->showModeless();
        // Lets the layout of the first showing finish; otherwise the places noted below might not
        // be the final ones.
        QCoreApplication::processEvents();
        const auto before = placesOf(*window);
        const QSize size = window->size();
        // Events are handled after each of the two sizes, so that the window really is laid out
        // large before it shrinks back. A rounding error or a limit that sticks would leave a
        // control in another place.
        for (const QSize &now : {size + QSize(300, 200), size}) {
            window->resize(now);
            QCoreApplication::processEvents();
        }
        EXPECT_EQ(placesOf(*window), before) << entry.name.toStdString();
        resetProgram();
    }
}

TEST(WindowFaults, FindsCutTitlesOfLists) {
    ui::Form form(u"frmTest"_s);
    ui::FlexGrid *mshList = nullptr;
    layout::build(&form, layout::grid(mshList, "mshList"), {400, 200}, 0);
    mshList->setRows(1);
    mshList->setCols(1);
    mshList->setCellText(0, 0, u"Operators"_s);
    for (const int width : {200, 20}) {
        mshList->setColWidth(0, width);
        // The comparison yields 0 or 1: no fault is expected at a width of 200, and exactly one at
        // 20.
        EXPECT_EQ(windowFaults(form).size(), width == 20);
    }
}

TEST(WindowFaults, FindsWhatAUserWouldSee) {
    using namespace layout;
    useTexts();
    ui::Form form(u"frmTest"_s);
    ui::Label *lblName = nullptr, *lblUser = nullptr, *lblOrder = nullptr, *lblTo = nullptr;
    ui::Shape *shaPanel = nullptr;
    layout::build(
        &form,
        column(
            {layers({shape(shaPanel, "shaPanel"), at(0, 0, 100, 20, label(lblName, "lblName"))}).height(100),
             row({label(lblUser, "lblUser", 100), label(lblOrder, "lblOrder", 9),
                  label(lblTo, "lblTo", 99)})}),
        {400, 200}, 0);
    // Moved by hand after the layout, to cause faults that a layout would avoid. With a width of
    // 99 from 50 on, lblTo reaches over both lblUser and lblOrder; lblName from 350 on goes beyond
    // the window's width of 400. lblOrder got its fault already from its width of 9.
    lblTo->setLeft(50);
    lblName->setLeft(350);
    VarnekLan::TranslateForm(&form);
    // The whole list is compared, so the order of the faults counts, and so does what is absent:
    // shaPanel shares its layer with lblName, and no overlap is expected for it.
    EXPECT_EQ(windowFaults(form),
              QStringList({u"lblName leaves its container"_s, u"lblUser overlaps lblTo"_s,
                           u"lblOrder shows only a part of its text"_s, u"lblOrder overlaps lblTo"_s}));
    resetProgram();
}
