// Text boxes in which a window shows a record by rules of its own. Entries that only show members of a record
// are a RecordForm.
//
//     m_shown.boxes = {txtProductId, txtTime};
//     m_shown.remember();                   // they have just been filled
//     m_shown.follow([&] { fill(record); }); // the record was read again
#pragma once
#include "platform/ui/TextBox.h"

#include <functional>

class ShownTexts {
public:
    QList<ui::TextBox *> boxes;

    QStringList texts() const {
        QStringList texts;
        for (const ui::TextBox *box : boxes)
            texts << box->text();
        return texts;
    }
    void remember() { m_shown = texts(); }
    // Shows what others have changed; what a person has typed elsewhere stays.
    void follow(const std::function<void()> &showAgain) {
        const QStringList former = m_shown, typed = texts();
        showAgain();
        for (qsizetype i = 0; i < typed.size(); ++i) {
            if (typed[i] != former.value(i) && m_shown.value(i) == former.value(i))
                boxes[i]->setText(typed[i]);
        }
    }

private:
    QStringList m_shown;
};
