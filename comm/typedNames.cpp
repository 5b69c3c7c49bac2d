#include "comm/typedNames.h"

#include "comm/CommPort.h"
#include "core/lang/VarnekLan.h"

using namespace Qt::StringLiterals;

namespace VarnekUti {
namespace {

bool isRefused(const QString &text, QStringView characters) {
    return text.trimmed().isEmpty() || CommPort::ForbiddenChars(text) ||
           std::any_of(characters.begin(), characters.end(), [&](QChar c) { return text.contains(c); });
}

} // namespace

bool IsInvalidDeviceName(const QString &name) {
    return isRefused(name, u"[.,-") || (name[0] >= u'0' && name[0] <= u'9') || name == u"CENTRAL";
}

bool CheckNameCharacters(const QString &text, bool dotForbidden) {
    if (!isRefused(text, dotForbidden ? QStringView(u"[,-.") : QStringView(u"[,-")))
        return false;
    VarnekLan::ShowMessage(u"19"_s, QString((dotForbidden ? u"- , | . "_s : u"- , | "_s) + u"~ [ ]"_s));
    return true;
}

} // namespace VarnekUti
