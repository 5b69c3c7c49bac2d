// The small window that slides out of the task bar: "Restart tarsk Z9 ?", or "View alerts ?" with the letters
// of those that there are. A press anywhere on it is the answer.
#pragma once
#include "platform/ui/Form.h"
#include "platform/ui/Label.h"
#include "platform/ui/Timer.h"

#include <QVariantAnimation>

namespace restarter {

// Where the task bar is, told by what it leaves of the screen.
enum class Edge { Bottom, Right, Top, Left };
Edge taskBarEdge(const QRect &screen, const QRect &available);

class frmToolTip : public ui::Form {
    Q_OBJECT
public:
    frmToolTip();

    bool isOut() const { return m_isOut; }
    bool BolForRestart() const { return m_forRestart; }
    // Colours of the letters S, R, T, C, A, Q; 0: nothing.
    void ShowToolTip(bool forRestart, const QList<int> &colours = {});
    // The same without sliding out.
    void showFace(bool forRestart, const QList<int> &colours);
    void setColours(const QList<int> &colours);
    void showText(const QString &text);
    void HideToolTip();

signals:
    void pressed(bool forRestart);

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    void slideTo(double share);
    void flash();

    ui::Label *lblInfo = nullptr;
    QList<ui::Label *> m_letters;
    ui::Timer *tmrFlash = nullptr;
    QVariantAnimation m_slide;
    QList<int> m_colours;
    bool m_forRestart = false;
    bool m_isOut = false;
    bool m_isLit = false;
};

} // namespace restarter
