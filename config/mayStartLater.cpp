/*
 * Asks only when the former start lies before both the new start and now; otherwise the change
 * passes without a question.
 */
#include "config/mayStartLater.h"

#include "core/common/VarnekUtiCommon.h"
#include "core/lang/VarnekLan.h"
#include "data/recordTexts.h"

using namespace Qt::StringLiterals;

bool mayStartLater(const QString &former, const QString &start) {
    return former >= std::min(start, VarnekUtiCommon::GetNowStamp()) ||
           VarnekLan::ShowMessage(u"FormerVersionEnds"_s, modMain::DateWithMidnight(start)) == VarnekLan::Yes;
}
