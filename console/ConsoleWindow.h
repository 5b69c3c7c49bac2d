// Base of the console's windows. They keep their designed size and their English texts, and are always
// bright.
#pragma once
#include "core/ui/Layout.h"
#include "platform/ui/Form.h"
#include "platform/ui/TextBox.h"

namespace console {

class ConsoleWindow : public ui::Form {
    Q_OBJECT
public:
    // In front of its owner; returns when it has been closed.
    void showModal(QWidget *owner);

protected:
    using Items = std::vector<layout::Item>;
    explicit ConsoleWindow(const QString &name);
    void build(layout::Item content, QSizeF size, double margin = 16) {
        layout::build(this, std::move(content), size, margin);
    }
    // The background of the splash and of the windows that tell about the program.
    void showPicture();
    void paintEvent(QPaintEvent *event) override;

private:
    QPixmap m_picture;
};

// The caret at the start, and all of the text selected: for boxes that are typed anew.
void SelectTextOnFocus(ui::TextBox *box);
// A window that opens over this one only borrows the keys.
bool hasKeys(const QWidget &control);

} // namespace console
