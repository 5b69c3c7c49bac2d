// The chart of a machine as windows show it: with the company, person and colours of this terminal.
//     m_path.Initialize(picPath);
//     connect(picPath, &ui::PictureBox::painted, this, [this] { m_path.Request({.process = ...}); });
#pragma once
#include "controls/chart/ChartClient.h"

class Path : public ChartClient {
    Q_OBJECT
public:
    using ChartClient::ChartClient;

    // The numbers are those of the main window's lists.
    struct Query {
        QString process; // machine
        QString from;    // stamps
        QString to;
        int view = 0;
        QString consumptionType = {};
        int period = 0;
    };
    void Request(const Query &query);
    static QString pageAddress();

protected:
    int background() const override;
    QString waitingText() const override;
    QString noServerText() const override;
};
