// In the first minute of a shift or a day there is nothing yet that most tests look for. So they, and all
// programs that they start, live where it is half past ten in the morning now.
#pragma once
#include <QByteArray>
#include <ctime>

inline void beginInMidShift() {
    const int wanted = (10 * 60 + 30) * 60;
    const int west = int(time(nullptr) % (24 * 60 * 60)) - wanted;
    const int seconds = std::abs(west);
    qputenv("TZ", QByteArray("MID") + (west < 0 ? '-' : '+') + QByteArray::number(seconds / 3600) + ':' +
                      QByteArray::number(seconds / 60 % 60) + ':' + QByteArray::number(seconds % 60));
    tzset();
}
