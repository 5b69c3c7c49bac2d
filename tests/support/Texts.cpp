/*
 * Gives tests the program's texts from texts.tsv and a replacement for its message box. The
 * replacement is one global function that the destructor sets to null, so two ShownMessages must
 * not overlap.
 */
#include "tests/support/Texts.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "tests/support/projectFile.h"
#include "texts/TextSource.h"

using namespace Qt::StringLiterals;

void useTexts(const QString &language) {
    static const TextSource source = readTextSource(projectFile(u"texts/texts.tsv"_s));
    // The language must be one of the file's columns, as at() accepts no -1.
    const qsizetype column = source.languages.indexOf(language);
    LanguageState &state = program().language;
    state.CurrentLanguage = language;
    state.texts.clear();
    for (const TextRow &row : source.rows)
        state.texts.insert(row.key.toUpper(), {row.texts.at(column), row.style});
}

ShownMessages::ShownMessages() {
    VarnekLan::messageBox = [this](const QString &text, int style) {
        texts.append(text);
        styles.append(style);
        // The low four bits choose the default answer: 0x31 leaves 1 and gives Ok, 0x24 leaves 4
        // and gives Yes.
        const int buttons = style & 0x0F;
        return !answers.isEmpty() ? answers.takeFirst() : buttons < 2 ? VarnekLan::Ok : VarnekLan::Yes;
    };
}

ShownMessages::~ShownMessages() {
    VarnekLan::messageBox = nullptr;
}
