// Somebody who works in a window that keeps a list of records.
#pragma once
#include "config/ConfigurationWindow.h"
#include "tests/production/ProductionTest.h"

class ConfigurationTest : public ProductionTest {
protected:
    ConfigurationTest() { logOn(QStringLiteral("ADMIN")); }

    // What the buttons do; one that is disabled does nothing.
    static void press(const ui::Form &window, const QString &button, int index = -1) {
        auto &command = hand::control<TarskButton>(window, button, index);
        if (command.enabled())
            emit command.clicked();
    }
    // A list takes the number of its line.
    static void write(const ui::Form &window, const QString &entry, const QString &text) {
        if (auto *list = window.find<ui::ComboBox>(entry))
            list->setListIndex(text.toInt());
        else
            hand::control<ui::TextBox>(window, entry).setText(text);
    }
    // As a click on the row of the records does.
    static void chooseRow(const ui::Form &window, const QString &grid, int row) {
        auto &records = hand::control<ui::GridBase>(window, grid);
        records.setRow(row);
        emit records.clicked();
    }
    static void chooseId(const ui::Form &window, const QString &grid, const QString &id, int column = 0) {
        const auto &records = hand::control<ui::GridBase>(window, grid);
        for (int row = 0; row < records.rows(); ++row) {
            if (records.cellText(row, column) == id)
                return chooseRow(window, grid, row);
        }
        ADD_FAILURE() << id.toStdString();
    }
    static QString column(const ui::Form &window, const QString &grid, int column, int firstRow = 0) {
        const auto &records = hand::control<ui::GridBase>(window, grid);
        QStringList cells;
        for (int row = firstRow; row < records.rows(); ++row)
            cells << records.cellText(row, column);
        return cells.join(u' ');
    }
    // Presses the button and ticks just these ("id-description") in the list that opens.
    static void tick(const ui::Form &window, const QString &button, const QStringList &ids) {
        QTimer person;
        person.callOnTimeout([&] {
            auto &keypad = the<frmEnterNumber>();
            if (!keypad.visible())
                return;
            person.stop();
            auto &list = hand::control<ui::ListBox>(keypad, QStringLiteral("lstSelect"));
            for (int i = 0; i < list.listCount(); ++i)
                list.setSelected(i, ids.contains(list.list(i).section(u'-', 0, 0)));
            emit hand::control<TarskButton>(keypad, QStringLiteral("cmdEnter")).clicked();
        });
        person.start(0);
        press(window, button);
    }
    QString lastTold() { return told.isEmpty() ? QString() : told.takeLast(); }
};
