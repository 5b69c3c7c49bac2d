// Lists: appending, inserting, removing, searching and comparing. Texts are equal and ordered by their
// character codes, except where a member says that letter case doesn't count.
//
// Ordered members expect an ascending list. Searching a list costs its length: who looks up many entries in a
// long list builds a QHash first.
#pragma once
#include "core/system/RunTimeError.h"
#include <QDateTime>
#include <QStringList>
#include <algorithm>
#include <type_traits>

namespace Pieces {

// The families; the established names of their members follow below.

template <typename T>
void append(QList<T> &list, const T &item) {
    list.append(item);
}

// Returns the position taken: a position beyond either end becomes that end.
template <typename T>
int insertAt(QList<T> &list, const T &item, int position) {
    const int used = std::clamp(position, 0, int(list.size()));
    list.insert(used, item);
    return used;
}

// Behind its equals; returns the position.
template <typename T>
int insertOrdered(QList<T> &list, const T &item) {
    return insertAt(list, item, int(std::upper_bound(list.begin(), list.end(), item) - list.begin()));
}

// An index past the end removes the last element.
template <typename T>
void removeAt(QList<T> &list, int index) {
    if (index < 0)
        throw RunTimeError(RunTimeError::SubscriptOutOfRange, QStringLiteral("Subscript out of range"));
    if (!list.isEmpty())
        list.removeAt(std::min<qsizetype>(index, list.size() - 1));
}

template <typename T>
int find(const T &item, const QList<T> &list, int notFound) {
    const qsizetype index = list.indexOf(item);
    return index < 0 ? notFound : int(index);
}

// True when the item was not there yet.
template <typename T>
bool appendUnique(QList<T> &list, const T &item) {
    if (list.contains(item))
        return false;
    list.append(item);
    return true;
}

inline constexpr auto &AddToStrList = append<QString>;
inline constexpr auto &AddToBolList = append<bool>;
inline constexpr auto &AddToDatList = append<QDateTime>;
inline constexpr auto &AddToLngList = append<int>;
inline constexpr auto &AddToIntList = append<qint16>;
inline constexpr auto &AddToBytList = append<quint8>;
inline constexpr auto &AddToSngList = append<float>;
inline constexpr auto &AddToDblList = append<double>;

// Lists of pointers: the new element refers to the same object.
template <typename Object>
void AddToObjList(QList<Object> &list, const Object &item) {
    append(list, item);
}
template <typename ResultSet>
int AddToResultSetListPos(QList<ResultSet> &list, const ResultSet &item, int position) {
    return insertAt(list, item, position);
}

inline constexpr auto &AddToStrListPos = insertAt<QString>;
inline constexpr auto &AddToDatListPos = insertAt<QDateTime>;
inline constexpr auto &AddToLngListPos = insertAt<int>;
inline constexpr auto &AddToBytListPos = insertAt<quint8>;
inline constexpr auto &AddToSngListPos = insertAt<float>;
inline constexpr auto &AddToDblListPos = insertAt<double>;

inline constexpr auto &AddToStrOrderedList = insertOrdered<QString>;
inline constexpr auto &AddToStrOrderedList2 = insertOrdered<QString>;
inline constexpr auto &AddToLngOrderedList2 = insertOrdered<int>;
inline constexpr auto &AddToDblOrderedList = insertOrdered<double>;

inline constexpr auto &RemoveFromStrList = removeAt<QString>;
inline constexpr auto &RemoveFromBolList = removeAt<bool>;
inline constexpr auto &RemoveFromDatList = removeAt<QDateTime>;
inline constexpr auto &RemoveFromLngList = removeAt<int>;
inline constexpr auto &RemoveFromIntList = removeAt<qint16>;
inline constexpr auto &RemoveFromBytList = removeAt<quint8>;
inline constexpr auto &RemoveFromSngList = removeAt<float>;
inline constexpr auto &RemoveFromDblList = removeAt<double>;

inline constexpr auto &FindInBytList = find<quint8>;
inline constexpr auto &FindInLngList = find<int>;

inline constexpr auto &AddToUniqueStrList = appendUnique<QString>; // an empty text counts like any other
inline constexpr auto &AddToUniqueLngList = appendUnique<int>;

// Position of the item, new or old; -1 for an empty text, which is not added.
int AddUniqueStrToPieces(const QString &item, QStringList &pieces);
int AddUniqueBytToPieces(quint8 item, QList<quint8> &pieces);
void RemoveLastFromStrList(QStringList &pieces);
void RemoveItemFromStrList(QStringList &pieces, const QString &item);

// Searching

int FindInStrList(const QString &text, const QStringList &list); // without case; -1 when there is none
// Looks for the upper-cased text in an ascending list of upper-case texts. The index is the last one looked
// at.
bool BSearch(const QStringList &pieces, const QString &id, int &index);
// One of the words occurs in the text, or begins it: in any letter case, with any apostrophe.
bool StrIncludesWords(const QString &text, bool onlyByPrefix, const QStringList &words);
// The texts that occur at least so many times, in order of their first occurrence.
QStringList FindRepeatedInStrList(const QStringList &list, int repeatedTimes);

// Ordered lists of texts

void OrderStrList(QStringList &pieces);
void StrPiecesOrderAndUnique(QStringList &pieces); // drops empty texts too
void AddToUniqueOrderedStrList(QStringList &list, const QString &text);
// True when the text was there already. The position is where it stands now.
bool AddToUniqueOrderedStrList2(QStringList &list, const QString &text, int &position);
// Merges new texts into an ordered list.
void AppendStrList(QStringList &list, const QStringList &added);

// Sets of texts

// Leaves in `out` what both lists hold, in the order of `in`; false when that is nothing.
bool StrPiecesIntersection(const QStringList &in, QStringList &out);
QStringList StrPiecesDifference(const QStringList &base, const QStringList &removed);
// Adds to `out` what it lacks; false when it stays empty.
bool StrPiecesUnion(const QStringList &in, QStringList &out);
QString IntersectLists(const QString &commaList1, const QString &commaList2);

// True when the lists differ in what they hold; the order doesn't count.
bool CompareStrLists(const QStringList &base, const QStringList &compared, QStringList &added,
                     QStringList &removed);
bool JustCompareStrLists(const QStringList &base, const QStringList &compared);
// A text whose percentage changed is both removed and added.
bool CompareStrListsWithPct(const QStringList &base, const QList<float> &basePct, const QStringList &compared,
                            const QList<float> &comparedPct, QStringList &added, QList<float> &addedPct,
                            QStringList &removed);

// Texts and lists

// False, with an empty list, for an empty text or delimiter.
bool SafeSplit(const QString &expression, const QString &delimiter, QStringList &pieces);
QStringList SplitOrdered(const QString &text, const QString &delimiter);

float SngPiecesAverage(const QList<float> &pieces);

} // namespace Pieces
