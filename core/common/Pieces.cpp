/*
 * Implements the list helpers that need more than a template, for texts treated as sequences,
 * ordered lists or sets. The set operations look texts up in hash sets but walk the lists
 * themselves, so the results keep a list's order. The ordered members rely on the order that
 * OrderStrList or StrPiecesOrderAndUnique establishes and keep it when they insert. Most results
 * are written into lists of the caller, while the return value tells whether something was found
 * or differs.
 */
#include "core/common/Pieces.h"

#include "core/common/ChangeRecord.h"

#include <QHash>
#include <QSet>
#include <cmath>
#include <numeric>

namespace Pieces {
namespace {

// Compares with every element, so adding many items to a long list this way becomes slow.
template <typename T>
int positionAfterAppend(const T &item, QList<T> &list) {
    const qsizetype present = list.indexOf(item);
    if (present >= 0)
        return int(present);
    list.append(item);
    return int(list.size()) - 1;
}

template <typename T>
QSet<T> toSet(const QList<T> &list) {
    return QSet<T>(list.begin(), list.end());
}

// The elements of a list that a set does not hold, repeated ones as often as they occur.
QStringList missingIn(const QSet<QString> &known, const QStringList &list) {
    QStringList missing;
    std::copy_if(list.begin(), list.end(), std::back_inserter(missing),
                 [&](const QString &text) { return !known.contains(text); });
    return missing;
}

using TextWithPct = std::pair<QString, float>;

QList<TextWithPct> withPct(const QStringList &texts, const QList<float> &percentages) {
    // Surplus percentages are ignored, but a missing one throws. This happens before the callers
    // touch their output lists.
    if (percentages.size() < texts.size())
        throw RunTimeError(RunTimeError::SubscriptOutOfRange, QStringLiteral("Subscript out of range"));
    QList<TextWithPct> pairs;
    pairs.reserve(texts.size());
    for (qsizetype i = 0; i < texts.size(); ++i)
        pairs.emplaceBack(texts[i], percentages[i]);
    return pairs;
}

} // namespace

int AddUniqueStrToPieces(const QString &item, QStringList &pieces) {
    // A byte has no such exception: 0 is added like any other number.
    return item.isEmpty() ? -1 : positionAfterAppend(item, pieces);
}

int AddUniqueBytToPieces(quint8 item, QList<quint8> &pieces) {
    return positionAfterAppend(item, pieces);
}

void RemoveLastFromStrList(QStringList &pieces) {
    // removeLast requires a list that isn't empty.
    if (!pieces.isEmpty())
        pieces.removeLast();
}

void RemoveItemFromStrList(QStringList &pieces, const QString &item) {
    pieces.removeAll(item);
}

int FindInStrList(const QString &text, const QStringList &list) {
    // The first match counts when several elements differ in letter case only.
    const auto found = std::find_if(list.begin(), list.end(), [&](const QString &element) {
        return element.compare(text, Qt::CaseInsensitive) == 0;
    });
    return found == list.end() ? -1 : int(found - list.begin());
}

// An empty list leaves the index as the caller set it, since nothing is looked at.
bool BSearch(const QStringList &pieces, const QString &id, int &index) {
    const QString key = id.toUpper();
    int low = 0;
    int high = int(pieces.size()) - 1;
    while (low <= high) {
        // Halves go to the even neighbour: callers rely on the index of a search that fails.
        index = int(std::nearbyint((low + high) / 2.0));
        if (pieces[index] == key)
            return true;
        // In A, C, E, G a search for B looks at 2, 0 and 1, and so does a search for D. Both fail
        // with index 1, so a caller who wants to insert must still compare the text with that
        // element.
        if (pieces[index] < key)
            low = index + 1;
        else
            high = index - 1;
    }
    return false;
}

// In capitals, as some windows write them: there "groß" is "GROSS".
bool StrIncludesWords(const QString &text, bool onlyByPrefix, const QStringList &words) {
    const QString found = ChangeRecord::withApostrophes(text.toUpper());
    return std::any_of(words.begin(), words.end(), [&](const QString &typed) {
        const QString word = ChangeRecord::withApostrophes(typed.toUpper());
        // An empty word matches any text, while an empty list of words matches none.
        return onlyByPrefix ? found.startsWith(word) : found.contains(word);
    });
}

QStringList FindRepeatedInStrList(const QStringList &list, int repeatedTimes) {
    // Below 1, the spent counts of 0 would pass the comparison in the loop and repeated texts
    // would be taken again.
    if (repeatedTimes < 1)
        return {};
    QHash<QString, int> counts;
    for (const QString &text : list)
        ++counts[text];
    QStringList repeated;
    for (const QString &text : list) {
        // Taken once: the count is spent with the first occurrence.
        if (!text.isEmpty() && std::exchange(counts[text], 0) >= repeatedTimes)
            repeated.append(text);
    }
    return repeated;
}

void OrderStrList(QStringList &pieces) {
    std::stable_sort(pieces.begin(), pieces.end());
}

void StrPiecesOrderAndUnique(QStringList &pieces) {
    // Empty texts go first, and the sorting must come before std::unique, which drops equal
    // neighbours only.
    pieces.removeAll(QString());
    OrderStrList(pieces);
    pieces.erase(std::unique(pieces.begin(), pieces.end()), pieces.end());
}

void AddToUniqueOrderedStrList(QStringList &list, const QString &text) {
    int position = 0;
    AddToUniqueOrderedStrList2(list, text, position);
}

// Finds the first element that isn't less than the text. In an unordered list this could miss a
// present text and add it twice.
bool AddToUniqueOrderedStrList2(QStringList &list, const QString &text, int &position) {
    const auto place = std::lower_bound(list.cbegin(), list.cend(), text);
    // Computed before the insertion, which invalidates the iterator.
    position = int(place - list.cbegin());
    const bool isThere = place != list.cend() && *place == text;
    if (!isThere)
        list.insert(position, text);
    return isThere;
}

// Duplicates that the list already has stay, while new texts are added once.
void AppendStrList(QStringList &list, const QStringList &added) {
    QSet<QString> known = toSet(list);
    const qsizetype ordered = list.size();
    for (const QString &text : added) {
        if (!known.contains(text)) {
            known.insert(text);
            list.append(text);
        }
    }
    // Sorts the new tail alone and then merges it with the ordered front: b, d with c, a, d added
    // is first b, d, c, a, then b, d, a, c and finally a, b, c, d.
    std::sort(list.begin() + ordered, list.end());
    std::inplace_merge(list.begin(), list.begin() + ordered, list.end());
}

bool StrPiecesIntersection(const QStringList &in, QStringList &out) {
    // The old content of `out` must be in the set before `out` is cleared. Empty texts are taken
    // out, so they never count as common.
    QSet<QString> wanted = toSet(out);
    wanted.remove(QString());
    out.clear();
    for (const QString &text : in) {
        // Removing succeeds once per text, so one that `in` repeats is appended a single time.
        if (wanted.remove(text))
            out.append(text);
    }
    return !out.isEmpty();
}

QStringList StrPiecesDifference(const QStringList &base, const QStringList &removed) {
    // Repeated texts of the base that aren't removed stay repeated.
    return missingIn(toSet(removed), base);
}

bool StrPiecesUnion(const QStringList &in, QStringList &out) {
    QSet<QString> known = toSet(out);
    for (const QString &text : in) {
        if (!known.contains(text)) {
            known.insert(text);
            out.append(text);
        }
    }
    // Tells whether `out` holds anything, not whether something was added.
    return !out.isEmpty();
}

QString IntersectLists(const QString &commaList1, const QString &commaList2) {
    QStringList common = commaList2.split(u',');
    // The result has the order of the first list. Pieces aren't trimmed, so "a, b" and "b" have
    // nothing in common.
    StrPiecesIntersection(commaList1.split(u','), common);
    return common.join(u',');
}

bool CompareStrLists(const QStringList &base, const QStringList &compared, QStringList &added,
                     QStringList &removed) {
    // Kept aside until both differences are known, so a caller may pass the compared lists
    // themselves as outputs.
    const QStringList newTexts = missingIn(toSet(base), compared);
    removed = missingIn(toSet(compared), base);
    added = newTexts;
    return !added.isEmpty() || !removed.isEmpty();
}

bool JustCompareStrLists(const QStringList &base, const QStringList &compared) {
    QStringList added;
    QStringList removed;
    return CompareStrLists(base, compared, added, removed);
}

bool CompareStrListsWithPct(const QStringList &base, const QList<float> &basePct, const QStringList &compared,
                            const QList<float> &comparedPct, QStringList &added, QList<float> &addedPct,
                            QStringList &removed) {
    // The pairs are copies made before the outputs are cleared. Percentages must match exactly: a
    // text going from 50 to 60 is added with 60 and also listed as removed.
    const QList<TextWithPct> before = withPct(base, basePct);
    const QList<TextWithPct> after = withPct(compared, comparedPct);
    const QSet<TextWithPct> known = toSet(before);
    const QSet<TextWithPct> kept = toSet(after);
    added.clear();
    addedPct.clear();
    removed.clear();
    for (const TextWithPct &entry : after) {
        if (!known.contains(entry)) {
            added.append(entry.first);
            addedPct.append(entry.second);
        }
    }
    for (const TextWithPct &entry : before) {
        if (!kept.contains(entry))
            removed.append(entry.first);
    }
    return !added.isEmpty() || !removed.isEmpty();
}

bool SafeSplit(const QString &expression, const QString &delimiter, QStringList &pieces) {
    pieces.clear();
    if (expression.isEmpty() || delimiter.isEmpty())
        return false;
    // Empty pieces are kept, so "a,,b" split at the comma gives three.
    pieces = expression.split(delimiter);
    return true;
}

QStringList SplitOrdered(const QString &text, const QString &delimiter) {
    QStringList pieces;
    // The answer can be ignored, because the list is empty after a failure and sorting it does
    // nothing.
    SafeSplit(text, delimiter, pieces);
    OrderStrList(pieces);
    return pieces;
}

float SngPiecesAverage(const QList<float> &pieces) {
    // The empty list is handled apart, as 0 / 0 would give NaN.
    return pieces.isEmpty() ? 0 : std::accumulate(pieces.begin(), pieces.end(), 0.0f) / float(pieces.size());
}

} // namespace Pieces
