// The application object of every program with windows.
#pragma once
#include <QApplication>
#include <functional>

namespace ui {

// An error that leaves the handler of an event would end the program, and with it what people have typed.
// Here it ends only that handler.
class Application : public QApplication {
public:
    using QApplication::QApplication;
    bool notify(QObject *receiver, QEvent *event) override;

private:
    bool m_isTelling = false;
};

// Tells the user and the log of such an error. Without it the error goes on.
inline std::function<void(const QString &error)> tellFailedEvent;

} // namespace ui
