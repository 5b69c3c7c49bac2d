// The system's clipboard, for texts.
#pragma once
#include <QString>

namespace clipboard {

bool holdsText();
// Lines end in CR LF, whatever program put them there.
QString text();
void setText(const QString &text);
void clear();

} // namespace clipboard
