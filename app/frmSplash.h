// The first window of the program, which tells how its start goes on; later the About box. It keeps its day
// colours and its own size.
#pragma once
#include "controls/button/TarskButton.h"
#include "platform/ui/Form.h"
#include "platform/ui/Label.h"
#include "platform/ui/PictureBox.h"
#include "platform/ui/Timer.h"

class frmSplash : public ui::Form {
    Q_OBJECT
public:
    frmSplash();

    void ShowSplash();
    // One step of the start; on the screen at once.
    void ShowStatus(const QString &step);
    // Version and credits, until somebody presses the window.
    void ShowAbout();

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    void closeAbout();
    void showNextCredit();

    ui::Label *lblName = nullptr;
    ui::Label *lblVersion = nullptr;
    ui::Label *lblRegInfo = nullptr; // of the About box
    ui::Label *lblResult = nullptr;
    ui::Label *lblSponsor = nullptr;
    ui::PictureBox *imgSponsor = nullptr;
    ui::Timer *tmrAcknow = nullptr;

    struct Credit {
        QString text;
        int milliseconds;
    };
    static QList<Credit> credits();

    QList<Credit> m_credits;
    qsizetype m_nextCredit = 0;
    bool m_isSplash = false;
    QPixmap m_picture;
};
