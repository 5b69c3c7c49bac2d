// What the main window shows as the dashboard of a machine: ours, or a company's own one from a library
// "tarskZ9Dashboard_" and the company's id, with the function
//     extern "C" DashboardControl *CreateDashboard(QWidget *parent);
#pragma once
#include "platform/ui/Widget.h"

class DashboardControl : public ui::Widget {
public:
    using ui::Widget::Widget;

    // Its settings, by the established names (APIHost, Process, StartDate, LabelOEE, FontColor ...). A name
    // that it doesn't know throws. Reading a label gives the key of its text.
    virtual QVariant setting(const QString &name) const = 0;
    virtual void let(const QString &name, const QVariant &value) = 0;

    // Shows the present figures. opened: only the machine and the period may be new.
    virtual bool Refresh(bool opened) = 0;
};
