// What the figures of a machine, an area or a product are measured by: yellow and green limits. Nothing is
// stored here: whoever opens the window gets them back.
#pragma once
#include "core/ui/RecordForm.h"
#include "core/ui/Window.h"
#include "data/machine/Targets.h"
#include "platform/ui/Label.h"

class frmConfOEEObjs : public Window {
    Q_OBJECT
public:
    frmConfOEEObjs();

    using Taker = std::function<void(const Targets &targets)>;
    void ShowIt(ui::Form *returnTo, const Targets &targets, const Taker &take);

protected:
    void closeBoxPressed() override { cancel(); }

private:
    // By rows; OEE, OperativeOEE and OPCE follow from the others.
    enum Figure {
        OEE,
        OperativeOEE,
        Availability,
        Performance,
        Quality,
        OperativeAvailability,
        OCE,
        OPCE,
        Failures,
        MTBF,
        MTTR
    };
    void describe();
    void bindEntries();
    void RecalculateDerived();
    void accept();
    void cancel();

    ui::Label *lblTitle = nullptr;
    ui::ControlArray<ui::Label> lblYellow;
    ui::ControlArray<ui::Label> lblGreen;
    ui::ControlArray<ui::Label> lblOEE;
    ui::ControlArray<ui::TextBox> txtY;
    ui::ControlArray<ui::TextBox> txtG;
    TarskButton *cmdCancel = nullptr;
    TarskButton *cmdAccept = nullptr;

    RecordForm<Targets> m_entries;
    Targets m_targets; // as they were when the window was opened
    Taker m_take;
};
