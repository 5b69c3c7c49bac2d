// Checks of typed names: messages between terminals are made of some characters, which names can't have.
#pragma once
#include <QString>

namespace VarnekUti {

bool IsInvalidDeviceName(const QString &name);
// True, and the user was told, when the text can't be a code or description.
bool CheckNameCharacters(const QString &text, bool dotForbidden);

} // namespace VarnekUti
