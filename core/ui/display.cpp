/*
 * Chooses fonts and row heights by the device's Resize setting, and finds unused ids for new
 * records. The display values are worked out at each call, so a changed setting counts from the
 * next one.
 */
#include "core/ui/display.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/db/EDB.h"
#include "core/system/ProgramState.h"
#include "core/system/RunTimeError.h"

using namespace Qt::StringLiterals;

namespace VarnekUti {

namespace {

// 1 and 2 keep the windows as designed, 3 is the smallest screen.
bool isSmallScreen() {
    // 0 and values from 4 on count as large screens.
    const int setting = program().device.Resize;
    return setting >= 1 && setting <= 3;
}

} // namespace

QString GetScreenFontName() {
    return isSmallScreen() ? u"AFPalm"_s : u"AFPalmHR"_s;
}
int GetScreenFontSize() {
    return isSmallScreen() ? 14 : 22;
}
QString GetLargeFontName() {
    return u"AFPalmHR"_s;
}

int GetLargeFontSize() {
    if (!isSmallScreen())
        return 28;
    // Setting 3 gets 22, settings 1 and 2 get 14.
    return program().device.Resize == 3 ? 22 : 14;
}

QString GetGridFontName() {
    return u"AFPalm"_s;
}
int GetGridFontSize() {
    return 11;
}
int GetDefaultRowHeight() {
    return isSmallScreen() ? 16 : 23;
}

QString GetNextFreeId(const QString &table, const QString &field, const QStringList &addedRows) {
    constexpr int last = 32767;
    QSet<QString> taken; // upper-cased: the database takes "a" and "A" for the same key
    EdbRows rows({.table = table, .fields = field, .orderBy = field});
    if (rows.failed())
        return {};
    for (; rows; rows.next())
        taken.insert(rows.text(field).toUpper());
    // Rows not stored yet count as well, or two new records would get the same id.
    for (const QString &row : addedRows)
        taken.insert(row.section(u'\t', 0, 0).toUpper());
    // Gaps are filled: with the ids of 1, 2 and 4 taken, that of 3 is returned.
    for (int number = 1; number <= last; ++number) {
        if (const QString id = VarnekUtiCommon::ToBase36(number); !taken.contains(id))
            return id;
    }
    throw RunTimeError(RunTimeError::Overflow, u"Overflow"_s);
}

} // namespace VarnekUti
