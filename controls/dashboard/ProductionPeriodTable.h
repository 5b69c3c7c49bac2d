// The upper part of a dashboard: what a machine made, in all and in each of the last hours.
#pragma once
#include "controls/dashboard/DashboardSettings.h"
#include "platform/http.h"
#include "platform/ui/Timer.h"
#include "platform/ui/Widget.h"

class ProductionPeriodTable : public ui::Widget {
    Q_OBJECT
public:
    explicit ProductionPeriodTable(QWidget *parent = nullptr);

    DashboardSettings settings;

    // Asks the server API; the figures of before stay until the answer is there.
    void Refresh(bool opened);

signals:
    // Somebody has pressed the table: the hours count from the start of the period now, or each for itself.
    void settingsChanged();

protected:
    void press() override;
    void paintEvent(QPaintEvent *event) override;

private:
    struct Hour {
        QString name;
        double oee = 0;
        double target = 0;
        double greenTarget = 0;
        double produced = 0;
        double bad = 0;
        double good = 0;

        void add(const Hour &next);
    };
    void look();
    void take(const QByteArray &reply);
    void drawRow(QPainter &painter, const QRectF &row, const Hour &hour, bool isTotal) const;

    http::BackgroundGet m_http;
    ui::Timer m_poll;
    QString m_asked; // machine and period
    QString m_shown;
    QList<Hour> m_hours;
    Hour m_total;
    QString m_failure;
};
