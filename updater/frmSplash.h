// The windows of the updater and of the program that replaces it: what is being done, and for the first one
// how far it has come. A press on one of the small texts cancels.
#pragma once
#include "platform/ui/Form.h"
#include "platform/ui/Label.h"
#include "platform/ui/Shape.h"
#include "platform/ui/Timer.h"

namespace layout {
class Item;
}

namespace updater {

class SplashWindow : public ui::Form {
    Q_OBJECT
public:
    explicit SplashWindow(const QString &name) : ui::Form(name) {}
    void showStatus(const QString &text);

protected:
    void build(const QString &version, const QString &status, const layout::Item &foot);
    void paintEvent(QPaintEvent *event) override;

    ui::Label *lblName = nullptr;
    ui::Label *Label1 = nullptr;
    ui::Label *lblVersion = nullptr;
    ui::Label *lblStatus = nullptr;

private:
    QPixmap m_picture;
};

class frmSplash : public SplashWindow {
    Q_OBJECT
public:
    frmSplash();

    int ProgressMax() const { return m_max; }
    void setProgressMax(int value) { m_max = value; }
    int ProgressValue() const { return m_value; }
    void setProgressValue(int value) { m_value = value; }
    void ShowProgress();
    // Between two steps the bar creeps on by itself.
    void creep(bool on) { Timer1->setEnabled(on); }

signals:
    void cancelled();

private:
    void creepOn();

    ui::Shape *shaProgressFrame = nullptr;
    ui::Shape *shaProgress = nullptr;
    ui::Timer *Timer1 = nullptr;
    int m_max = 600;
    int m_value = 0;
};

class frmSplashExec : public SplashWindow {
    Q_OBJECT
public:
    // Counts from 15 seconds down to nothing; then `due` comes once.
    frmSplashExec();

signals:
    void due();

private:
    void countDown();

    ui::Timer *Timer1 = nullptr;
    int m_countdown = 15;
};

} // namespace updater
