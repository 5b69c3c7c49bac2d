// A database with the fields that a test defines.
#pragma once
#include "core/system/ProgramState.h"
#include "data/fields/FieldSet.h"
#include "data/fields/PrFi.h"
#include "data/recordChanges.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/Texts.h"

#include <gmock/gmock.h>

// Field set, person and device are shared by the whole program, so each test starts them anew. The
// helpers write records and give them back as short texts that can be compared at once.
class FieldsTest : public DatabaseTest {
protected:
    FieldsTest() {
        useTexts();
        modFields::fieldsState() = {};
        program().person.Id = QStringLiteral("ANN");
        program().person.Lang = QStringLiteral("en");
        program().device.CurrentDeviceId = QStringLiteral("T01");
    }

    // Its id is the owner's, a point and the variable.
    static void define(ProF definition) {
        definition.Id = definition.Id2 + u'.' + definition.Var;
        // A failure ends this helper but not the test, which goes on without the definition.
        ASSERT_TRUE(record::sendNew(definition));
    }
    // machDate is the machine, M1, followed by the time in 14 digits.
    static void store(const QString &id, const QString &record, const QString &definition,
                      const QString &text, const QString &machDate = QStringLiteral("M120240301080000")) {
        ASSERT_TRUE(record::sendNew(PrFi{id, machDate, record, definition, text}));
    }
    // What is stored for a record, by definition and text.
    static QStringList stored(const QString &record) {
        QStringList texts;
        // Sorted by definition and text, not by time, so the expected list doesn't depend on the
        // order of storing.
        for (const PrFi &value : record::load<PrFi>({.table = QStringLiteral("PrFi"),
                                 .where = QStringLiteral("Id2=") + sqlText(record),
                                 .orderBy = QStringLiteral("Id_Field,Val")}))
            texts << value.Id_Field + u'=' + value.Val;
        return texts;
    }
    // "LOT=L7", with several values "LOT=L7;L8".
    static QStringList texts(const FieldAnswers &answers) {
        QStringList all;
        for (const FieldAnswer &answer : answers)
            all << answer.variable + u'=' + answer.values.join(u';');
        return all;
    }
    static QStringList variables() {
        QStringList names;
        for (const Field &field : modFields::fields())
            names << field.Var;
        return names;
    }

    // Holds what the program would tell the operator, so a test can check that it was told.
    ShownMessages messages;
};
