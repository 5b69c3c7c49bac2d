// Text boxes in which a window shows a record by rules of its own, and what a person has typed there. Entries
// that only show members of a record are a RecordForm.
//
//     m_shown.boxes = {txtProductId, txtTime};
//     m_shown.remember();                   // they have just been filled
//     m_shown.follow([&] { fill(record); }); // the record was read again
#pragma once
#include "platform/ui/TextBox.h"

#include <QHash>
#include <algorithm>
#include <functional>

class ShownTexts {
public:
    QList<ui::TextBox *> boxes;

    void remember() {
        for (const ui::TextBox *box : std::as_const(boxes))
            remember(box);
    }
    void remember(const ui::TextBox *box) { m_shown[box] = box->text(); }
    // Something else stands there than what the window has shown.
    bool isTyped(const ui::TextBox *box) const { return box->text() != m_shown.value(box); }
    bool areTyped() const {
        return std::ranges::any_of(boxes, [this](const ui::TextBox *box) { return isTyped(box); });
    }
    // Where nobody has typed.
    void show(ui::TextBox *box, const QString &text) {
        if (isTyped(box))
            return;
        box->setText(text);
        remember(box);
    }
    // Whatever `fill` shows, what a person has typed stays.
    void keepTyped(const std::function<void()> &fill) {
        QHash<ui::TextBox *, QString> typed;
        for (ui::TextBox *box : std::as_const(boxes)) {
            if (isTyped(box))
                typed[box] = box->text();
        }
        fill();
        for (ui::TextBox *box : std::as_const(boxes)) {
            if (typed.contains(box))
                box->setText(typed[box]);
        }
    }
    // Shows what others have changed; what a person has typed elsewhere stays.
    void follow(const std::function<void()> &showAgain) {
        const QHash<const ui::TextBox *, QString> former = m_shown;
        keepTyped(showAgain);
        for (ui::TextBox *box : std::as_const(boxes)) {
            if (m_shown.value(box) != former.value(box))
                box->setText(m_shown.value(box));
        }
    }

private:
    QHash<const ui::TextBox *, QString> m_shown;
};
