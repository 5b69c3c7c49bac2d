/*
 * Lists event types as rows of text: first the translated ones of the system by number, then those
 * stored in the table.
 */
#include "data/record/Even.h"

#include "core/lang/VarnekLan.h"

using namespace Qt::StringLiterals;

namespace {

QString threeDigits(int number) {
    return QString::number(number).rightJustified(3, u'0');
}

} // namespace

QStringList Even::Load(bool includeSystemEvents, bool onlyAvailableForUsers) {
    QStringList rows;
    // 0 skips the loop, 1 leaves users the first system event, and otherwise it may run up to 99.
    const int lastSystemEvent = !includeSystemEvents ? 0 : onlyAvailableForUsers ? 1 : FirstOwn - 1;
    for (int number = 1; number <= lastSystemEvent; ++number) {
        const QString text = VarnekLan::TranslateText(u"LogType"_s + threeDigits(number));
        // The first number without a text ends the system's part.
        if (text.isEmpty())
            break;
        rows << QStringList{threeDigits(number), text, u"0"_s}.join(u'\t');
    }
    for (const Even &event : record::load<Even>({.table = u"Even"_s})) {
        if (!onlyAvailableForUsers || event.AvailableForUsers != 0)
            rows << QStringList{
                threeDigits(event.Id),
                event.Desc,
                QString::number(event.AvailableForUsers),
                {}}.join(u'\t');
    }
    return rows;
}
