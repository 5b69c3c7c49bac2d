// The standard dashboard of a machine: a table of what it made, and below it the chart of the period. It
// draws nothing itself; its two parts ask the servers.
#pragma once
#include "controls/chart/ChartClient.h"
#include "controls/dashboard/DashboardControl.h"
#include "controls/dashboard/ProductionPeriodTable.h"

class Dashboard : public DashboardControl {
    Q_OBJECT
public:
    explicit Dashboard(QWidget *parent = nullptr);

    QVariant setting(const QString &name) const override;
    void let(const QString &name, const QVariant &value) override;
    bool Refresh(bool opened) override;
    void Resize();

    // What a host may store and give back; the session is left out.
    QVariantMap WriteProperties() const;
    void ReadProperties(const QVariantMap &stored);

signals:
    void Finished();
    void settingChanged(const QString &name);
    // The person has changed how the table counts.
    void PropertyChanged();

protected:
    void resizeEvent(QResizeEvent *event) override;
    void refreshLook() override;

private:
    void takeFromTable();
    void askForChart();
    bool letFont(const QString &name, const QVariant &value);

    DashboardSettings m_settings;
    ProductionPeriodTable *ProductionPeriodTable1;
    ui::PictureBox *PathControl1;
    ChartClient m_chart;
    bool m_isRefreshing = false;
};
