/*
 * Reads, writes and clears the text of the system's clipboard through Qt.
 */
#include "platform/ui/clipboard.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QMimeData>

using namespace Qt::StringLiterals;

namespace clipboard {

bool holdsText() {
    const QMimeData *data = QGuiApplication::clipboard()->mimeData();
    return data && data->hasText() && !data->text().isEmpty();
}

QString text() {
    // CR LF shrinks to LF first, or the second step would give such lines another CR. A lone CR
    // stays.
    return QGuiApplication::clipboard()->text().replace("\r\n"_L1, "\n"_L1).replace(u'\n', "\r\n"_L1);
}

void setText(const QString &text) {
    QGuiApplication::clipboard()->setText(text);
}
void clear() {
    QGuiApplication::clipboard()->clear();
}

} // namespace clipboard
