// Base of the program's windows. A window describes its controls in its constructor (see Layout.h); colours,
// size, place and texts follow when it is loaded, before its own handlers of `loaded` run.
#pragma once
#include "core/ui/Layout.h"
#include "platform/ui/Form.h"

class Window : public ui::Form {
    Q_OBJECT
protected:
    explicit Window(const QString &name);

    void build(layout::Item content, QSizeF designedSize = {1024, 768}, double margin = layout::border);

    // The user pressed the close box. Windows stay loaded with their state.
    virtual void closeBoxPressed() { hide(); }
};
