/*
 * Pins down the list helpers of Pieces and the row filter of modDynMultiDimCommon. The helpers
 * differ in small ways that callers depend on: whether case counts, whether an empty text is
 * accepted, whether true means "added" or "was there already", and what happens to a position
 * outside the list. Many of them change the list they are given, so several checks build on what
 * the lines before them left behind. One test uses lists so long that a slow algorithm shows.
 */
#include "core/common/Pieces.h"
#include "core/common/modDynMultiDimCommon.h"
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

// "a b" as the list a, b.
QStringList list(const QString &words) {
    // Empty parts are dropped, so lists with an empty entry have to be written out in the tests.
    return words.split(u' ', Qt::SkipEmptyParts);
}

} // namespace

TEST(Lists, InsertAndRemoveWithinTheirBounds) {
    QStringList texts = list(u"a b c"_s);
    // A position outside the list is moved to its nearest end: 10 appends at index 3, -5 inserts
    // at 0.
    EXPECT_EQ(Pieces::AddToStrListPos(texts, u"d"_s, 10), 3);
    EXPECT_EQ(Pieces::AddToStrListPos(texts, u"0"_s, -5), 0);
    EXPECT_EQ(texts, list(u"0 a b c d"_s));
    EXPECT_EQ(Pieces::AddToStrOrderedList2(texts, u"b"_s), 3) << "behind its equal";

    // Equal numbers at two addresses: the final comparison is of pointers, so it tells which
    // object stands first.
    int one = 1, two = 1;
    QList<int *> objects;
    Pieces::AddToObjList(objects, &one);
    EXPECT_EQ(Pieces::AddToResultSetListPos(objects, &two, -1), 0);
    EXPECT_EQ(objects, QList<int *>({&two, &one}));

    QList<int> numbers = {5, 6, 7};
    // An index past the end removes the last entry, a negative one throws, and an empty list is
    // left as it is.
    Pieces::RemoveFromLngList(numbers, 7);
    EXPECT_EQ(numbers, QList<int>({5, 6}));
    EXPECT_THROW(Pieces::RemoveFromLngList(numbers, -1), RunTimeError);
    numbers.clear();
    Pieces::RemoveFromLngList(numbers, 0);
    // The third argument comes back when the number is not found.
    EXPECT_EQ(Pieces::FindInLngList(3, numbers, 99), 99);
}

TEST(Lists, KeepEntriesUnique) {
    QStringList texts = list(u"a b"_s);
    // An empty text is refused with -1. Case counts: "B" is new and goes to index 2, while "b" is
    // found at 1.
    EXPECT_EQ(Pieces::AddUniqueStrToPieces(u""_s, texts), -1);
    EXPECT_EQ(Pieces::AddUniqueStrToPieces(u"B"_s, texts), 2);
    EXPECT_EQ(Pieces::AddUniqueStrToPieces(u"b"_s, texts), 1);
    EXPECT_FALSE(Pieces::AddToUniqueStrList(texts, u"a"_s));
    // Unlike the function above, this one accepts an empty text; its result tells whether the
    // entry was added.
    EXPECT_TRUE(Pieces::AddToUniqueStrList(texts, u""_s));

    QStringList ordered = list(u"a b c"_s);
    int position = -1;
    // Here true means that the text was there already. The position is set either way: 1 for the
    // "b" found, 2 for the "bb" inserted behind it.
    EXPECT_TRUE(Pieces::AddToUniqueOrderedStrList2(ordered, u"b"_s, position));
    EXPECT_EQ(position, 1);
    EXPECT_FALSE(Pieces::AddToUniqueOrderedStrList2(ordered, u"bb"_s, position));
    EXPECT_EQ(position, 2);
    // The appended entries are sorted in, and those already present or repeated are dropped.
    Pieces::AppendStrList(ordered, list(u"z a aa z"_s));
    EXPECT_EQ(ordered, list(u"a aa b bb c z"_s));

    // The empty entry goes, and capitals sort before small letters.
    QStringList mixed = {u"b"_s, u""_s, u"B"_s, u"a"_s, u"b"_s};
    Pieces::StrPiecesOrderAndUnique(mixed);
    EXPECT_EQ(mixed, list(u"B a b"_s));
}

TEST(Lists, AreSearchedByTheRuleOfEachMember) {
    EXPECT_EQ(Pieces::FindInStrList(u"ABC"_s, list(u"x abc"_s)), 1);
    int index = -1;
    // The text sought is compared in capitals, so the list must hold capitals: "abc" is found in
    // "ABC DEF" but not in a list of "abc".
    EXPECT_TRUE(Pieces::BSearch(list(u"ABC DEF"_s), u"abc"_s, index));
    EXPECT_EQ(index, 0);
    EXPECT_FALSE(Pieces::BSearch(list(u"abc"_s), u"abc"_s, index));
    // With true, the words must make up the whole text, in whatever order; with false, parts of
    // words are enough.
    EXPECT_TRUE(Pieces::StrIncludesWords(u"Press One"_s, true, list(u"one press"_s)));
    EXPECT_FALSE(Pieces::StrIncludesWords(u"Press One"_s, true, list(u"one"_s)));
    // A typographic apostrophe equals a plain one, and ß equals the SS that toUpper makes of it.
    EXPECT_TRUE(Pieces::StrIncludesWords(u"Gießerei dell’olio"_s, false, list(u"DELL'O"_s)));
    EXPECT_TRUE(Pieces::StrIncludesWords(u"Gießerei dell’olio"_s, false, {u"gieß"_s.toUpper()}));
    EXPECT_FALSE(Pieces::StrIncludesWords(u"Press One"_s, false, {}));
    const QStringList repeated = list(u"a b a c a b"_s);
    // The number is the least count: a stands three times, b twice, c once, so 4 finds nothing.
    EXPECT_EQ(Pieces::FindRepeatedInStrList(repeated, 2), list(u"a b"_s));
    EXPECT_EQ(Pieces::FindRepeatedInStrList(repeated, 4), QStringList());
}

TEST(Lists, AreComparedAsSets) {
    // out is the second list and the result at once. The result follows the order of the first
    // list and drops its repeated b, whereas the difference below keeps both a.
    QStringList out = list(u"b c d"_s);
    EXPECT_TRUE(Pieces::StrPiecesIntersection(list(u"a c b b"_s), out));
    EXPECT_EQ(out, list(u"c b"_s));
    EXPECT_EQ(Pieces::IntersectLists(u"a,b"_s, u"c"_s), u"");
    EXPECT_EQ(Pieces::StrPiecesDifference(list(u"a b a c"_s), list(u"b"_s)), list(u"a a c"_s));

    QStringList added;
    QStringList removed;
    // Added is what only the second list has, removed what only the first has. Order makes no
    // difference, and the call below must also empty both results.
    EXPECT_TRUE(Pieces::CompareStrLists(list(u"a b"_s), list(u"b c"_s), added, removed));
    EXPECT_EQ(added + removed, list(u"c a"_s));
    EXPECT_FALSE(Pieces::CompareStrLists(list(u"a b"_s), list(u"b a"_s), added, removed));
    EXPECT_TRUE(added.isEmpty() && removed.isEmpty());

    QList<float> addedPct;
    // A changed percentage counts as the old entry removed and the new one added.
    EXPECT_TRUE(Pieces::CompareStrListsWithPct({u"a"_s}, {50}, {u"a"_s}, {60}, added, addedPct, removed));
    EXPECT_EQ(added + removed, list(u"a a"_s));
    EXPECT_EQ(addedPct, QList<float>({60}));
}

TEST(Lists, SplitAndAverage) {
    // The old entry shows that the pieces are cleared even when there is nothing to split.
    QStringList pieces = {u"old"_s};
    EXPECT_FALSE(Pieces::SafeSplit({}, u","_s, pieces));
    EXPECT_TRUE(pieces.isEmpty());
    EXPECT_TRUE(Pieces::SafeSplit(u"a"_s, u","_s, pieces));
    EXPECT_EQ(pieces, list(u"a"_s));
    // The empty part between the commas stays and sorts first.
    EXPECT_EQ(Pieces::SplitOrdered(u"b,,a"_s, u","_s), QStringList({u""_s, u"a"_s, u"b"_s}));
    EXPECT_EQ(Pieces::SngPiecesAverage({}), 0);
    EXPECT_EQ(Pieces::SngPiecesAverage({1, 2}), 1.5);
}

// A quadratic member would need minutes here and end in the test's time limit.
TEST(Lists, Of100000EntriesAreHandledInOneGo) {
    QStringList first;
    QStringList second;
    for (int i = 0; i < 100'000; ++i) {
        // 7919 shares no factor with 100,000, so this yields each number below 100,000 once, but
        // out of order. The largest product, about 792 million, still fits an int.
        first.append(QString::number(i * 7919 % 100'000));
        second.append(QString::number(i + 50'000));
    }
    QStringList added;
    QStringList removed;
    EXPECT_TRUE(Pieces::CompareStrLists(first, second, added, removed));
    // The second list runs from 50,000 to 149,999, so half of each list is in the other.
    EXPECT_EQ(added.size(), 50'000);
    EXPECT_EQ(Pieces::StrPiecesDifference(first, second).size(), 50'000);
    QStringList united = first;
    Pieces::StrPiecesUnion(second, united);
    EXPECT_EQ(united.size(), 150'000);
    Pieces::OrderStrList(first);
    Pieces::AppendStrList(first, second);
    EXPECT_EQ(first.size(), 150'000);
    EXPECT_TRUE(Pieces::FindRepeatedInStrList(united, 2).isEmpty());
}

TEST(FieldFilter, FindsTextsAndTheMarkerForAnyValue) {
    using namespace modDynMultiDimCommon;
    const ListRows fields = {{u"Colour"_s}, {u"Name"_s}, {}};
    const QStringList keys = {u"c"_s, u"n"_s, u"x"_s};
    const ListRows values = {{}, {u"Susanna"_s, u"Cab"_s}, {u"hidden"_s}};
    struct Case {
        QString filter;
        QString key;
        bool matches;
    };
    // Without a key, the texts of all named fields are searched, ignoring case; "hidden" belongs
    // to a row without a field name and is not found. With key n, "cab" finds nothing although n
    // holds it. There NN asks whether the key has any value: n has two, c has none, and words
    // behind the marker change neither answer.
    const Case cases[] = {{u" "_s, {}, true},          {u"cab"_s, {}, true},
                          {u"cab"_s, u"n"_s, false},   {u"anna"_s, {}, true},
                          {u"cannon"_s, {}, false},    {u"hidden"_s, {}, false},
                          {u"nn"_s, {}, true},         {u"NN"_s, u"n"_s, true},
                          {u"NN"_s, u"c"_s, false},    {u"NN more"_s, u"c"_s, false},
                          {u"NN more"_s, u"n"_s, true}};
    for (const Case &one : cases)
        EXPECT_EQ(RowsMatchFilter(one.filter, one.key, fields, keys, values), one.matches)
            << one.filter.toStdString() << " " << one.key.toStdString();
}
