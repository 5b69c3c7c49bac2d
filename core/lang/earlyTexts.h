// Texts for who speaks before a language is chosen, or when none can be read.
#pragma once
#include <QString>

namespace VarnekLan {

// The language that this terminal had last, else English. Nobody is asked.
void LoadKnownLanguage();
// The text of a key; the English one when there are no texts.
QString textOr(const QString &key, const QString &english);

} // namespace VarnekLan
