// Holds texts.tsv together: a fault here is a text that some user would not understand or not see.
#include "tests/support/projectFile.h"
#include "texts/TextSource.h"
#include <QDirIterator>
#include <QRegularExpression>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

// Read at the first call and then shared by all tests of this program.
static const TextSource &source() {
    static const TextSource read = readTextSource(projectFile(u"texts/texts.tsv"_s));
    return read;
}

// "@2 of @1" gives 1 and 2. Sorting lets every language have its own word order, while a
// placeholder used twice stays in the list twice.
static QStringList sortedPlaceholders(const QString &text) {
    static const QRegularExpression placeholder(u"@."_s);
    QStringList found;
    for (auto matches = placeholder.globalMatch(text); matches.hasNext();)
        found.append(matches.next().captured().mid(1));
    found.sort();
    return found;
}

// Runs a check on every text and names the row that fails it.
static void forEachText(const std::function<bool(const TextRow &, const QString &)> &isGood) {
    // EXPECT doesn't end the walk, so one run names every text that fails.
    for (const TextRow &row : source().rows) {
        for (const QString &text : row.texts)
            EXPECT_TRUE(isGood(row, text)) << qPrintable(row.key) << ": " << qPrintable(text);
    }
}

// Comparing neighbours with "less than" checks both rules at once: "Ok" and "OK" become equal in
// capitals, and equal is not less.
TEST(Texts, RowsAreSortedAndKeysUniqueWithoutRegardToCase) {
    for (qsizetype i = 1; i < source().rows.size(); ++i)
        EXPECT_LT(source().rows[i - 1].key.toUpper(), source().rows[i].key.toUpper());
}

TEST(Texts, KeysCanBeLookedUp) {
    // All entries of a menu array would get the text of its name.
    const QStringList menuArrays{u"MNULIST"_s, u"MNUGANTTLIST"_s, u"MNULINKLIST"_s};
    for (const TextRow &row : source().rows) {
        EXPECT_FALSE(row.key.isEmpty() || row.key.contains(u'\'')) << qPrintable(row.key);
        EXPECT_FALSE(menuArrays.contains(row.key.toUpper())) << qPrintable(row.key);
    }
}

TEST(Texts, EveryLanguageHasEveryTextWithTheSamePlaceholders) {
    EXPECT_EQ(source().languages.size(), 7);
    // Takes a digit at the start or after a comma and a space, if a space follows: "1 name, 2
    // count" gives 1 and 2.
    static const QRegularExpression argument(u"(?:^|, )(\\d) "_s);
    forEachText([](const TextRow &row, const QString &text) {
        QStringList described;
        for (auto matches = argument.globalMatch(row.arguments); matches.hasNext();)
            described.append(matches.next().captured(1));
        // The digits of the description are not sorted, so they have to be listed in ascending
        // order. Each placeholder has to occur exactly once in every language: a text with @1
        // twice doesn't match a description with a single 1.
        return !text.trimmed().isEmpty() && sortedPlaceholders(text) == described;
    });
}

// Titles are separated by commas, so two commas mean three columns. The first language sets the
// number for the others; keys that don't match the pattern pass unchecked.
TEST(Texts, ColumnTitlesAreAsManyInEveryLanguage) {
    static const QRegularExpression titles(u"^\\d?p?(grt|msh)"_s);
    forEachText([](const TextRow &row, const QString &text) {
        return !titles.match(row.key).hasMatch() || text.count(u',') == row.texts[0].count(u',');
    });
}

// The list is closed: a row with another style fails until its number is added here.
TEST(Texts, MessageBoxesHaveKnownStyles) {
    for (const TextRow &row : source().rows)
        EXPECT_TRUE(QList<int>({0, 16, 35, 36, 48, 49, 64, 291, 292, 305}).contains(row.style))
            << qPrintable(row.key);
}

// Code cuts the colon of these labels in some places, and shows all others as they are.
TEST(Texts, OnlyTheLabelsThatAreCutEndWithAColon) {
    const QStringList cut{u"lblName"_s,       u"lblDescription"_s, u"lblPassword"_s, u"lblScrWait"_s,
                          u"lblScrPresent"_s, u"lblValues"_s,      u"PrShortSecs"_s, u"lblOrder"_s,
                          u"lblCompany"_s,    u"lblUser"_s};
    // The rule works both ways: a label in the list must end with a colon, and any other label
    // must not. The list is also asked in isLabel because PrShortSecs doesn't begin with "lbl".
    forEachText([&](const TextRow &row, const QString &text) {
        const bool isLabel = row.key.startsWith("lbl"_L1) || cut.contains(row.key);
        return !isLabel || text.endsWith(u':') == cut.contains(row.key);
    });
}

// Lists are read up to the first missing number.
TEST(Texts, NumberedFamiliesHaveNoGap) {
    static const QRegularExpression numbered(u"^(ROLE|TUClass_|Login|Keyboard|VALIDATION|LogType|VAL_TYPE|"
                                             u"FClass_|IO_|TType|CmbURL|cmbEvent|cmbOrderActive|"
                                             "cmbBlocks|cmbPropagate|Theme_|ScheduleAtStart|Sche_Issue_|Sche_"
                                             "Status_|AutoContSt_|VisType|PrPgType|MachOper|"
                                             "MachAllowConf|MachRequireNotify|MachTrace|MandatAutoCtrl|"
                                             "MandatMTP|Time_Unit_|Esti_Method_|Planning_Type_|"
                                             "LogDetail|DataType)(\\d+)$"_s);
    QMap<QString, QList<int>> numbers;
    for (const TextRow &row : source().rows) {
        if (const auto match = numbered.match(row.key); match.hasMatch())
            numbers[match.captured(1)].append(match.captured(2).toInt());
    }
    // A family may start at any number. 0, 1 and 3 span 3 - 0 + 1 = 4 places but are only three
    // rows, so the gap shows. This relies on keys being unique, which another test checks: 1, 1
    // and 3 would pass. No family is empty, as each is created by its first number.
    for (auto family = numbers.begin(); family != numbers.end(); ++family) {
        const auto [first, last] = std::minmax_element(family->begin(), family->end());
        EXPECT_EQ(*last - *first + 1, family->size()) << qPrintable(family.key());
    }
}

// All source files of the programs, by their path in the project, with their code.
static QMap<QString, QString> programCode() {
    const QDir project(projectFile({}));
    // Matched against the path relative to the project, so only these folders at the top are left
    // out, not ones of the same name deeper down.
    static const QRegularExpression otherFolders(u"^(tests|build|bench)/"_s);
    QMap<QString, QString> code;
    for (QDirIterator files(project.path(), {u"*.cpp"_s, u"*.h"_s}, QDir::Files,
                            QDirIterator::Subdirectories);
         files.hasNext();) {
        QFile file(files.next());
        const QString path = project.relativeFilePath(file.fileName());
        if (!otherFolders.match(path).hasMatch() && file.open(QIODevice::ReadOnly))
            code.insert(path, QString::fromUtf8(file.readAll()));
    }
    return code;
}

TEST(Texts, KeysInTheCodeHaveATextAndAreShownWithItsArguments) {
    // Keys are compared in capitals here, so the code may write them in another case than the
    // table.
    QHash<QString, bool> takesArguments;
    for (const TextRow &row : source().rows)
        takesArguments.insert(row.key.toUpper(), !row.arguments.isEmpty());
    // The third group tells whether the call ends after the key or goes on with arguments. Only a
    // key that is one plain literal is found: those with a percent sign, or joined with something
    // else, are not checked.
    static const QRegularExpression call(
        u"(TranslateText|GetMessageText|ShowMessage|FindMessage)\\(\\s*u\"([^\"%]+)\"_s\\s*([,)])"_s);
    const QMap<QString, QString> sources = programCode();
    for (auto file = sources.begin(); file != sources.end(); ++file) {
        for (auto calls = call.globalMatch(*file); calls.hasNext();) {
            const auto match = calls.next();
            const QString key = match.captured(2).toUpper();
            // For a key with arguments, ShowMessage(u"X"_s) fails because nothing would fill its
            // placeholders, while ShowMessage(u"X"_s, ...) passes. TranslateText may stand without
            // them, as its result can still be filled in afterwards.
            const bool showsBareText = match.captured(1) != "TranslateText"_L1 && match.captured(3) == ")"_L1;
            // contains() has to come first: the index operator would insert an unknown key into
            // the hash.
            EXPECT_TRUE(takesArguments.contains(key) && !(showsBareText && takesArguments[key]))
                << qPrintable(file.key()) << ": " << qPrintable(match.captured());
        }
    }
}
