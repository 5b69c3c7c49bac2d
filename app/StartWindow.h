// The first window: the product, its version and how the start goes on.
#pragma once
#include <QWidget>

class StartWindow : public QWidget {
public:
    StartWindow();
    void showStatus(const QString &text);

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override; // closes it
    void keyPressEvent(QKeyEvent *event) override;

private:
    QString m_status;
};
