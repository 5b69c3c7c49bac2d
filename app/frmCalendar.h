// The calendar that opens at a date box and writes the chosen day, with or without a time, into it.
#pragma once
#include "core/ui/Window.h"
#include "platform/ui/Label.h"
#include "platform/ui/MonthView.h"
#include "platform/ui/TimePicker.h"

#include <QVariantAnimation>

class frmCalendar : public PopUpWindow {
    Q_OBJECT
public:
    enum TimePart { NoTime, HoursAndMinutes, WithSeconds };

    frmCalendar();

    void open(ui::Widget *dateBox, TimePart time, bool above);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;
    void hideEvent(QHideEvent *event) override;

private:
    void readBox();
    void showTime();
    QRect placeAt(const ui::Widget *box, bool &above) const;
    void dropOpen(const QRect &place, bool above);
    void takeDay(const QDate &day);
    void giveBack();
    void typeIntoBox(int code);
    void write(const QString &text);

    ui::MonthView *afdDate = nullptr;
    ui::Label *lblTime = nullptr;
    ui::TimePicker *dtpTime = nullptr;
    TarskButton *cmdReset = nullptr;
    TarskButton *cmdCancel = nullptr;

    struct Selection {
        int start = 0;
        int length = 0;
    };

    QPointer<ui::Widget> m_dateBox;
    Selection m_selection; // of the box before
    TimePart m_time = NoTime;
    QVariantAnimation m_opening;
    QMetaObject::Connection m_waitingKey; // typed, for a box whose window isn't active yet
};

namespace modGUI_Uti {

// Opens the calendar under a box, or above it. Locked and disabled boxes keep their value.
void PickDateForControl(ui::Widget *dateBox, frmCalendar::TimePart time = frmCalendar::NoTime,
                        bool above = false);

} // namespace modGUI_Uti
