#include "core/common/leadingNumber.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

double leadingNumber(const QString &text) {
    static const QRegularExpression blanks(u"[ \\t\\n\\r]"_s);
    static const QRegularExpression number(u"^[+-]?(\\d+\\.?\\d*|\\.\\d+)([eE][+-]?\\d+)?"_s);
    return number.match(QString(text).remove(blanks)).captured().toDouble();
}
