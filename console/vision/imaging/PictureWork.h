// What works on a picture and tells how far it is.
#pragma once
#include "console/vision/imaging/ImageBits.h"
#include "platform/RunTimeError.h"
#include "platform/clock.h"

#include <QObject>

namespace console {

class PictureWork : public QObject {
    Q_OBJECT
public:
    using QObject::QObject;

signals:
    void ProgressInit(int nMax);
    void ProgressChanged(int nValue);
    void ProgressEnd(int nTime); // milliseconds

protected:
    // The columns or lines that one pass goes through.
    struct Pass {
        int max = 0; // of ProgressInit
        int first = 0;
        int last = 0; // included
        int step = 1;
        int tellEvery = 1; // ProgressChanged for multiples of it
    };
    // All of a line's whole pixels by their first byte.
    static Pass allPixels(const ImageBits &picture, int tellEvery) {
        return {picture.lineBytes() - 1, 0, 3 * (picture.wholePixels() - 1), 3, tellEvery};
    }

    template <typename Step, typename Finish>
    void run(const Pass &pass, Step step, Finish finish, qint64 start = clockwork::tickCount()) {
        emit ProgressInit(pass.max);
        for (int x = pass.first; x <= pass.last; x += pass.step) {
            step(x);
            if (x % pass.tellEvery == 0)
                emit ProgressChanged(x);
        }
        finish();
        emit ProgressEnd(int(clockwork::tickCount() - start));
    }
    template <typename Step>
    void run(const Pass &pass, Step step) {
        run(pass, step, [] {});
    }

    static void demandPicture(const ImageBits &picture) {
        if (picture.isEmpty())
            throw RunTimeError(RunTimeError::SubscriptOutOfRange, QStringLiteral("Subscript out of range"));
    }
};

} // namespace console
