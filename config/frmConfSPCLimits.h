// The six limits of a measure. Nothing is stored here: whoever opens the window gets the measure back.
#pragma once
#include "core/ui/Window.h"
#include "data/quality/Meas.h"
#include "platform/ui/Label.h"
#include "platform/ui/Shape.h"
#include "platform/ui/TextBox.h"

class frmConfSPCLimits : public Window {
    Q_OBJECT
public:
    frmConfSPCLimits();

    using Taker = std::function<void(const Meas &measure)>;
    void ShowIt(ui::Form *returnTo, const QString &name, const Meas &measure, const Taker &take);

private:
    struct Limit {
        ui::TextBox *box;
        float Meas::*member;
        const char *name;
    };
    void describe();
    bool ValidateLimits(Meas &typed) const;
    void accept();

    ui::Label *lblTitle = nullptr;
    ui::ControlArray<ui::Shape> shaFrame; // 0 alarm, 1 specification, 2 control
    ui::Label *lblLimEntrada = nullptr;
    ui::Label *lblAbsurdLimUp = nullptr;
    ui::TextBox *txtUAL = nullptr;
    ui::Label *lblAbsurdLimLow = nullptr;
    ui::TextBox *txtLAL = nullptr;
    ui::Label *lblClientLim = nullptr;
    ui::Label *lblClientLimUp = nullptr;
    ui::TextBox *txtUL = nullptr;
    ui::Label *lblClientLimLow = nullptr;
    ui::TextBox *txtLL = nullptr;
    ui::Label *lblControlLim = nullptr;
    ui::Label *lblControlLimUp = nullptr;
    ui::TextBox *txtUCL = nullptr;
    ui::Label *lblLimitsEqual = nullptr; // what they mean then
    ui::Label *lblControlLimLow = nullptr;
    ui::TextBox *txtLCL = nullptr;
    TarskButton *cmdCancel = nullptr;
    TarskButton *cmdAccept = nullptr;

    QList<Limit> m_limits; // by their values, the lowest first
    Meas m_measure;        // as it was when the window was opened
    Taker m_take;
};
