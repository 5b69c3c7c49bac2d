/*
 * Decides whether a record passes a typed search: RowsMatchFilter gathers the value rows that
 * count, then asks them either for a value that is present or for a contained text.
 */
#include "core/common/modDynMultiDimCommon.h"

using namespace Qt::StringLiterals;

namespace modDynMultiDimCommon {
namespace {

bool hasValue(const ListRows &rows, const QString &key, bool isOnlyTest) {
    bool found = false;
    for (const QStringList &values : rows) {
        if (values.isEmpty() && !key.isEmpty() && isOnlyTest)
            return false;
        if (!values.value(0).isEmpty()) {
            found = true;
            if (isOnlyTest)
                break;
        }
    }
    return found;
}

bool containsText(const ListRows &rows, const QString &key, const QString &searched) {
    for (const QStringList &values : rows) {
        const QStringList read = key.isEmpty() ? values : values.mid(0, 1);
        const bool found = std::any_of(read.begin(), read.end(), [&](const QString &value) {
            return value.contains(searched, Qt::CaseInsensitive);
        });
        // With a key, the first row that has a value decides, even when it doesn't match; an empty
        // row passes the turn to the next one.
        if (found || (!key.isEmpty() && !read.isEmpty()))
            return found;
    }
    return false;
}

} // namespace

bool RowsMatchFilter(const QString &filter, const QString &key, const ListRows &fieldTexts,
                     const QStringList &rowKeys, const ListRows &rowValues) {
    const QString searched = filter.trimmed();
    if (searched.isEmpty())
        return true;
    ListRows rows;
    for (qsizetype i = 0; i < fieldTexts.size(); ++i) {
        // A field without a first text is left out. Past its end value(i) gives an empty result,
        // so rowKeys and rowValues may be shorter than fieldTexts.
        if (!fieldTexts[i].value(0).isEmpty() && (key.isEmpty() || rowKeys.value(i) == key))
            rows.append(rowValues.value(i));
    }
    // NN is a word of its own: ANNA and CANNON are ordinary searches.
    QStringList words = searched.split(u' ', Qt::SkipEmptyParts);
    // The filter " nn " leaves no words after the removal, so hasValue gets true for isOnlyTest.
    const bool isValueTest =
        words.removeIf([](const QString &word) { return word.compare(u"NN", Qt::CaseInsensitive) == 0; }) > 0;
    return isValueTest ? hasValue(rows, key, words.isEmpty()) : containsText(rows, key, searched);
}

} // namespace modDynMultiDimCommon
