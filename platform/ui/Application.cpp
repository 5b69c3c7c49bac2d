#include "platform/ui/Application.h"

#include <QScopedValueRollback>

namespace ui {

bool Application::notify(QObject *receiver, QEvent *event) {
    try {
        return QApplication::notify(receiver, event);
    } catch (const std::exception &error) {
        if (!tellFailedEvent)
            throw;
        // What fails while a message is open, a window that cannot be drawn for example, would open messages
        // without end.
        if (!m_isTelling) {
            const QScopedValueRollback telling(m_isTelling, true);
            tellFailedEvent(QString::fromUtf8(error.what()));
        }
        return false;
    }
}

} // namespace ui
