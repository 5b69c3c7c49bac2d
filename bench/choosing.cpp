// Opening the selection dialog with 2,000 products, and filtering them, against painting it once.
#include "app/frmSelect.h"
#include "bench/measure.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/Texts.h"

#include <QApplication>

using namespace Qt::StringLiterals;

int main(int argc, char **argv) {
    QApplication application(argc, argv);
    ui::startUp();
    const ScratchDatabase database;
    const LocalFolder options;
    database.open();
    useTexts();
    program().device.Resize = 5;
    database.run(
        u"INSERT INTO z9prod (Id,Desc_en) SELECT CONCAT('HOUS',seq),CONCAT('Pump housing ',seq,', black') "
        "FROM seq_1_to_2000;"
        "INSERT INTO z9mtp2 (Id) SELECT CONCAT('M1-0-HOUS',seq,'-20230101000000') FROM seq_1_to_2000"_s);

    ui::Form caller(u"frmCaller"_s);
    frmSelect dialog;
    dialog.load();
    const auto paint = [&] { dialog.grab(); };
    bool reached = bench::compare(
        "choose among 2,000 products", 1.5, 15,
        [&] {
            dialog.ChoicesBuildProd({.window = &caller}, {.machine = u"M1"_s});
            paint();
        },
        paint);
    auto *filter = dialog.find<ui::TextBox>(u"txtSel"_s);
    reached &= bench::compare(
        "filter 2,000 products", 2, 15,
        [&] {
            filter->setText(filter->text() == u"150" ? u"17"_s : u"150"_s);
            dialog.cmdFilter_Click();
            paint();
        },
        paint);
    return reached ? 0 : 1;
}
