// A week calendar: a column for each day, a row for each visible hour, and a coloured box for each
// appointment, side by side where they overlap.
//
//     ColAppointment items;
//     items.Add(day, "08:00", "10:30", color, "Maintenance");
//     calCalendar->setItems(items);
//     calCalendar->Init("06:00-22:00", "01/03/2027-07/03/2027", "Week 9");
#pragma once
#include "controls/calendar/Appointment.h"
#include "platform/ui/Widget.h"

class TarskCalendarControl : public ui::Widget {
    Q_OBJECT
    Q_PROPERTY(int titleBackColor READ titleBackColor WRITE setTitleBackColor)
    Q_PROPERTY(int titleForeColor READ titleForeColor WRITE setTitleForeColor)
    Q_PROPERTY(int dayBarBackColor READ dayBarBackColor WRITE setDayBarBackColor)
    Q_PROPERTY(int dayBarForeColor READ dayBarForeColor WRITE setDayBarForeColor)
    Q_PROPERTY(int hourScaleBackColor READ hourScaleBackColor WRITE setHourScaleBackColor)
    Q_PROPERTY(int hourScaleForeColor READ hourScaleForeColor WRITE setHourScaleForeColor)
    Q_PROPERTY(int selectorColor READ selectorColor WRITE setSelectorColor)

public:
    explicit TarskCalendarControl(QWidget *parent = nullptr);
    QString className() const override { return QStringLiteral("tarskCalendarControl"); }

    const ColAppointment &items() const { return m_items; }
    void setItems(const ColAppointment &items);
    // Nothing is drawn before. Sorts the items by their start. An empty title leaves the one that is there.
    void Init(const QString &visibleHourRanges, const QString &dateRange, const QString &title = {});
    void Disinitiate();

    // Comma list such as "06:00-13:59,15:00-18:59".
    QString VisibleHourRanges() const { return m_hoursText; }
    void setVisibleHourRanges(const QString &ranges);
    // Two dates with "-" between them. Throws a type mismatch, and changes nothing, for anything else.
    QString DateRange() const { return m_datesText; }
    void setDateRange(const QString &range);
    int VisibleDays() const { return std::max(0, int(m_firstDay.daysTo(m_lastDay)) + 1); }
    QString title() const { return m_title; }
    void setTitle(const QString &title) { assign(m_title, title); }
    // Where the line of now stands; only its time of day counts.
    QDateTime NowSafe() const { return m_now; }
    void setNowSafe(const QDateTime &now) { assign(m_now, now); }

    // The one clicked last; nullptr after anything was drawn anew.
    const Appointment *SelectedItem() const { return m_items.find(m_selected); }
    int selectorColor() const { return m_selectorColor; }
    void setSelectorColor(int color) { assign(m_selectorColor, color); }
    int selectorWidth() const { return m_selectorWidth; }
    void setSelectorWidth(int pixels) { assign(m_selectorWidth, pixels); }

    // Of the designed size.
    QFont titleFont() const { return m_titleFont; }
    void setTitleFont(const QFont &font) { assign(m_titleFont, font); }
    QFont daysFont() const { return m_daysFont; }
    void setDaysFont(const QFont &font) { assign(m_daysFont, font); }

    int titleBackColor() const { return m_titleBack; }
    void setTitleBackColor(int color) { assign(m_titleBack, color); }
    int titleForeColor() const { return m_titleFore; }
    void setTitleForeColor(int color) { assign(m_titleFore, color); }
    int dayBarBackColor() const { return m_dayBarBack; }
    void setDayBarBackColor(int color) { assign(m_dayBarBack, color); }
    int dayBarForeColor() const { return m_dayBarFore; }
    void setDayBarForeColor(int color) { assign(m_dayBarFore, color); }
    int hourScaleBackColor() const { return m_hourScaleBack; }
    void setHourScaleBackColor(int color) { assign(m_hourScaleBack, color); }
    int hourScaleForeColor() const { return m_hourScaleFore; }
    void setHourScaleForeColor(int color) { assign(m_hourScaleFore, color); }

    // Of an appointment; empty when it lies outside the visible days and hours.
    QRectF boxOf(const QString &key) const { return m_boxes.value(key); }
    double hourHeight() const;
    double gridTop() const;
    double dayWidth() const;

signals:
    // On the press and again on the click. Item is nullptr when the host has taken it away.
    void itemClicked(const Appointment *item);
    void itemRightClicked(const Appointment *item); // after the itemClicked of the same press
    void itemDoubleClicked(const Appointment *item);

protected:
    void resizeEvent(QResizeEvent *event) override;
    void changeEvent(QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;

private:
    struct Placed {
        QString key;
        QRectF box;
    };
    double unit() const { return em() / 13; } // a pixel of the designed size
    double hourScaleWidth() const;
    void redraw();
    std::optional<Placed> place(const Appointment &item, const QList<Placed> &placed) const;
    void widen(Placed &item, const QList<Placed> &placed) const;
    QString keyAt(QPointF point) const;
    void select(const QString &key);
    QFont scaled(QFont font) const;
    void paintGrid(QPainter &painter) const;
    void paintItem(QPainter &painter, const Appointment &item, const QRectF &box) const;
    void paintHeads(QPainter &painter) const;
    void paintNow(QPainter &painter) const;

    ColAppointment m_items;
    QHash<QString, QRectF> m_boxes;
    QString m_selected;
    QString m_pressed;
    QString m_hoursText;
    QList<int> m_hours; // that each row begins with
    QString m_datesText;
    QDate m_firstDay;
    QDate m_lastDay;
    QString m_title;
    QDateTime m_now;
    bool m_isInitialised = false;
    int m_selectorColor = 0xD77800;
    int m_selectorWidth = 3;
    QFont m_titleFont;
    QFont m_daysFont;
    int m_titleBack = 0xFFFFFF;
    int m_titleFore = 0;
    int m_dayBarBack = 0xFFFFFF;
    int m_dayBarFore = 0;
    int m_hourScaleBack = 0xFFFFFF;
    int m_hourScaleFore = 0;
};
