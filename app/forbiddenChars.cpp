/*
 * Tells whether a text is free of the characters that CommPort forbids, and shows the user a
 * message that lists them when it isn't.
 */
#include "app/forbiddenChars.h"
#include "comm/CommPort.h"
#include "core/lang/VarnekLan.h"

using namespace Qt::StringLiterals;

bool modGUI_Uti::CheckForbiddenChars(const QString &text) {
    if (!CommPort::ForbiddenChars(text))
        return true;
    QString field = VarnekLan::TranslateText(u"lblPassword"_s);
    field.chop(1); // the colon
    VarnekLan::ShowMessage(u"22"_s, field,
                           VarnekLan::TranslateText(u"IncorrectCharacter"_s) +
                               CommPort::ForbiddenChars_String());
    return false;
}
