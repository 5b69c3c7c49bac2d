#include "data/recordChanges.h"

#include "core/lang/VarnekLan.h"

using namespace Qt::StringLiterals;

void record::tellRefused(const QString &what) {
    if (!edb().inTransaction())
        VarnekLan::ShowMessage(u"3"_s, VarnekLan::TranslateText(u"Update"_s), what);
}
