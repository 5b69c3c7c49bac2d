// What a window has put into its text boxes: something else there was typed by a person. Entries of a
// RecordForm are remembered by themselves; others after the window has filled them:
//
//     m_shown.boxes = {txtProductId, txtTime};
//     m_shown.remember();                   // they have just been filled
//     m_shown.follow([&] { fill(record); }); // the record was read again
#pragma once
#include "platform/ui/TextBox.h"

#include <QHash>
#include <functional>

class ShownTexts {
public:
    QList<ui::TextBox *> boxes;

    static void remember(ui::TextBox *box) { box->setProperty(shown, box->text()); }
    static bool isTyped(const ui::TextBox *box) {
        const QVariant text = box->property(shown);
        return text.isValid() && text.toString() != box->text();
    }
    // Where nobody has typed.
    static void show(ui::TextBox *box, const QString &text) {
        if (isTyped(box))
            return;
        box->setText(text);
        remember(box);
    }

    void remember() {
        for (ui::TextBox *box : std::as_const(boxes))
            remember(box);
    }
    // Whatever `fill` shows, what a person has typed stays, and who is still typing goes on there.
    void keepTyped(const std::function<void()> &fill) {
        struct Typed {
            ui::TextBox *box;
            QString text;
            int caret;
            int selected;
        };
        QList<Typed> typed;
        for (ui::TextBox *box : std::as_const(boxes)) {
            if (isTyped(box))
                typed.append({box, box->text(), box->selStart(), box->selLength()});
        }
        fill();
        for (const Typed &entry : std::as_const(typed)) {
            entry.box->setText(entry.text);
            entry.box->setSelStart(entry.caret);
            entry.box->setSelLength(entry.selected);
        }
    }
    // Shows what others have changed; what a person has typed elsewhere stays.
    void follow(const std::function<void()> &showAgain) {
        QHash<ui::TextBox *, QVariant> former;
        for (ui::TextBox *box : std::as_const(boxes))
            former[box] = box->property(shown);
        keepTyped(showAgain);
        for (ui::TextBox *box : std::as_const(boxes)) {
            if (const QVariant now = box->property(shown); now != former[box])
                box->setText(now.toString());
        }
    }

private:
    static constexpr const char *shown = "shownText";
};
