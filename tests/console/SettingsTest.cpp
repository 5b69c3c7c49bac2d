// What follows from the description of the options.
#include "console/document/settings.h"
#include "console/document/frmDocument.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using namespace console;

TEST(Settings, AnEmptyTableShowsTheStandardsAndGivesThemBack) {
    frmDocument document;
    document.load();
    QSet<QString> names;
    for (const ui::Control *control : document.controls()) {
        const QString name = u"%1(%2)"_s.arg(control->name()).arg(control->index());
        EXPECT_FALSE(names.contains(name)) << name.toStdString() << " stands there twice";
        names.insert(name);
    }
    QHash<QString, QString> standards;
    for (const settings::Page &page : settings::pages()) {
        for (const auto &groups : page.columns) {
            for (const settings::Group &group : groups) {
                for (const settings::Row &row : group.rows) {
                    for (const settings::Option &option : row)
                        standards.insert(QString::fromLatin1(option.key), QString::fromUtf8(option.standard));
                }
            }
        }
    }
    settings::showValues(&document, {});
    const settings::Values values = settings::enteredValues(&document);
    EXPECT_EQ(values.size(), 224);
    // Lists of numbers that loading fills, and days of a week of which none is ticked: bit 0 is no day.
    const QSet<QString> expected{u"CheckMessagesEvery"_s, u"PortCheckTimeOut"_s, u"EnviRetrainWeekDays"_s,
                                 u"NotifyAlertsWeekDays"_s};
    QSet<QString> different;
    for (const auto &[key, value] : values) {
        if (standards[key] != value)
            different.insert(key);
    }
    EXPECT_EQ(different, expected);
}
