/*
 * Captions over a background picture: the constructor builds the labels, and the picture stays
 * empty until the form is loaded.
 */
#pragma once
#include "platform/ui/Form.h"
#include "platform/ui/Label.h"

namespace restarter {

// Closes with a press anywhere.
class frmAbout : public ui::Form {
    Q_OBJECT
public:
    frmAbout();

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    ui::Label *lblName = nullptr;
    ui::Label *Label1 = nullptr;
    ui::Label *lblLegal = nullptr;
    ui::Label *lblVersion = nullptr;
    QPixmap m_picture;
};

} // namespace restarter
