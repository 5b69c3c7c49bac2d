// The boxes that show what the figures of a machine, an area or a product are measured by: OEE, operative OEE
// and OCE, as yellow and green limits. A press on one of them opens the window that changes them.
#pragma once
#include "config/frmConfOEEObjs.h"
#include "core/ui/Layout.h"

class TargetBoxes {
public:
    enum Figure { OEE, OperativeOEE, OCE };
    layout::Item figure(Figure figure); // both boxes under their label
    // Tells when somebody has changed them.
    void connectTo(ui::Form *window, std::function<void()> edited);

    void set(const Targets &targets) { m_targets = targets; }
    void show();
    void OEEObjsUpdate(const Targets &targets);
    const Targets &targets() const { return m_targets; }
    bool differFrom(const Targets &stored) const { return !record::isSame<Targets>(m_targets, stored); }

    QList<ui::Widget *> labels() const { return {lblOEE, lblOEEOperative, lblOCE}; }
    QList<ui::Widget *> boxes() const;
    ui::TextBox *greenBelowYellow() const; // nullptr: all are right

private:
    ui::ControlArray<ui::TextBox> txtY;
    ui::ControlArray<ui::TextBox> txtG;
    ui::Label *lblOEE = nullptr;
    ui::Label *lblOEEOperative = nullptr;
    ui::Label *lblOCE = nullptr;

    Targets m_targets;
    std::function<void()> m_edited;
};
