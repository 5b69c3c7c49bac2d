// The program's texts and message boxes in tests.
#pragma once
#include <QStringList>

// Loads the texts of a language, as the start-up does from its language file.
void useTexts(const QString &language = QStringLiteral("en"));

// Stands in for the message boxes as long as it lives: keeps their texts and gives the answers.
class ShownMessages {
public:
    ShownMessages();
    ~ShownMessages();
    ShownMessages(const ShownMessages &) = delete;
    ShownMessages &operator=(const ShownMessages &) = delete;

    QStringList texts;
    QList<int> styles;
    QList<int> answers; // for the next boxes; when used up: OK, or Yes where it is asked
};
