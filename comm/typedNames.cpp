#include "comm/typedNames.h"

#include "core/common/modCommon.h"

namespace VarnekUti {

bool IsInvalidDeviceName(const QString &name) {
    return name.isEmpty() || modCommon::HasInvalidNameChars(name) || name.contains(u'.') ||
           name[0].isDigit() || name == u"CENTRAL";
}

} // namespace VarnekUti
