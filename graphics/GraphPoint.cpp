/*
 * Turns a point into text and back so that the number read is the number written, and scales or
 * shifts it in place.
 */
#include "graphics/GraphPoint.h"

#include "core/common/leadingNumber.h"
#include "platform/RunTimeError.h"

using namespace Qt::StringLiterals;

QString GraphPoint::ToString() const {
    // Fifteen digits are what a user sees; where they don't tell the number, all of them are written.
    const auto written = [](double value) {
        const QString usual = QString::number(value, 'g', 15);
        // 0.1 + 0.2 is "0.3" with fifteen digits, which reads back as another number, so
        // 0.30000000000000004 is written.
        return usual.toDouble() == value ? usual : QString::number(value, 'g', 17);
    };
    return written(X) + u',' + written(Y);
}

void GraphPoint::FromString(const QString &text) {
    const QStringList parts = text.split(u',');
    // X is already changed when a missing comma throws below.
    if (!text.isEmpty())
        X = leadingNumber(parts[0]);
    if (parts.size() < 2)
        throw RunTimeError(RunTimeError::SubscriptOutOfRange, u"Subscript out of range"_s);
    Y = leadingNumber(parts[1]);
}

void GraphPoint::ScalePoint(double xScale, double yScale) {
    X *= xScale;
    Y *= yScale;
}

void GraphPoint::OffSetPoint(double width, double height) {
    X -= width;
    Y -= height;
}
