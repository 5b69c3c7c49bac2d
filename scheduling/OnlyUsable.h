// While it lives, a window takes presses on one of its controls only: the one that ends a long work.
#pragma once
#include "platform/ui/Form.h"
#include "platform/ui/Label.h"

class OnlyUsable {
public:
    OnlyUsable(ui::Form *form, const ui::Widget *usable) {
        for (ui::Control *control : form->controls()) {
            auto *widget = dynamic_cast<ui::Widget *>(control);
            if (!widget || widget == usable || !widget->enabled() || dynamic_cast<ui::Label *>(widget))
                continue;
            widget->setEnabled(false);
            m_disabled << widget;
        }
    }
    ~OnlyUsable() {
        for (ui::Widget *widget : std::as_const(m_disabled))
            widget->setEnabled(true);
    }
    OnlyUsable(const OnlyUsable &) = delete;
    OnlyUsable &operator=(const OnlyUsable &) = delete;

private:
    QList<ui::Widget *> m_disabled;
};
