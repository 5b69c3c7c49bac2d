// A finger on the panel of a terminal, as people really press: it rolls, slides off, pulls, trembles, loses
// contact and presses twice. Its events come from the panel's side, so that Qt hands them out as it does
// in a plant. The control stands in a window on the screen.
#pragma once
#include <QPointer>
#include <QWidget>

namespace hand {

// What a panel reports. Of touches that no control takes Qt makes mouse events.
enum class Panel { Mouse, Touch };
inline constexpr Panel bothPanels[] = {Panel::Mouse, Panel::Touch};

class Finger {
public:
    // Several fingers at a time need a number each, and a panel with touch events.
    explicit Finger(Panel panel, int number = 0) : m_panel(panel), m_number(number) {}
    ~Finger() { rest(); }

    // Points are those of the control, its middle without one; a finger may leave the control.
    void down(QWidget &control, QPoint at = {-1, -1});
    void moveTo(QPoint at);
    void up();

    // Down and up again.
    void press(QWidget &control, QPoint at = {-1, -1});
    // From one point to the other in small steps: a few pixels are a roll, more slide off or pull.
    void pull(QWidget &control, QPoint from, QPoint to);
    // Presses without keeping quite still.
    void tremble(QWidget &control, QPoint at = {-1, -1});
    // The second press begins so many milliseconds after the first one's end; 25 are a glove that loses
    // contact for a moment.
    void pressTwice(QWidget &control, QPoint at = {-1, -1}, int pause = 200);

    // So long nothing happens by the panel's clock; the test doesn't wait.
    static void wait(int milliseconds);
    // Until what follows has nothing to do with the presses before, however long they took.
    static void rest();

private:
    void send(QEvent::Type type);

    const Panel m_panel;
    const int m_number;
    QPointer<QWidget> m_window;
    QPointF m_origin; // of the control
    QPointF m_place;  // on the screen
};

} // namespace hand
