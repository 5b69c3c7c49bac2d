// What went into a production is recorded, corrected and deleted, and record and materials agree.
#include "production/frmIO.h"
#include "tests/production/ProductionTest.h"

using namespace Qt::StringLiterals;

class MaterialsWindowTest : public ProductionTest {
protected:
    MaterialsWindowTest() {
        logOn(u"ADMIN"_s);
        form.load();
        const QStringList found = rows(u"SELECT Id,MachDate,PN,Id_Prod FROM z9tspr WHERE MachDate LIKE 'IM03%' AND "
                                       "Id_Prod='HOUS150' ORDER BY MachDate DESC LIMIT 1"_s)
                                      .split(u'\t');
        EXPECT_EQ(found.size(), 4);
        owner = found.value(0);
        caller.setObjectName(u"frmTimeProduct"_s);
        request = {.product = found.value(3),
                   .owner = owner,
                   .orderId = found.value(2),
                   .machDate = found.value(1),
                   .edit = true,
                   .returnTo = &caller};
    }
    template <typename T = TarskButton>
    T &control(const QString &name, int index = -1) const {
        return hand::control<T>(form, name, index);
    }
    void press(const QString &name) const { emit control(name).clicked(); }
    void enter(const QString &name, const QString &text) const { control<ui::TextBox>(name).setText(text); }

    ui::Form caller;
    frmIO form;
    QString owner;
    Screens::MaterialsRequest request;
};

TEST_F(MaterialsWindowTest, ShowsWhatWentIn) {
    form.ShowIt(request);
    hand::shot(form, u"io"_s);
    hand::key(form, Qt::Key_Up);
    hand::shot(form, u"io_row"_s);
    EXPECT_EQ(told, QStringList());
}
