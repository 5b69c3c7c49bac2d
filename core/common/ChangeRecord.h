// Builds the text of one change of shared data: table code, operation, values and condition, joined by tabs.
// Every write of shared data goes through here, so that no value can shift a column or widen a condition.
#pragma once
#include <QString>
#include <QStringList>
#include <type_traits>

class ChangeRecord {
public:
    static ChangeRecord insert(const QString &table) { return ChangeRecord(table, QStringLiteral("I")); }
    static ChangeRecord insertOrReplace(const QString &table) {
        return ChangeRecord(table, QStringLiteral("IU"));
    }
    static ChangeRecord update(const QString &table) { return ChangeRecord(table, QStringLiteral("UO")); }
    static ChangeRecord remove(const QString &table) { return ChangeRecord(table, QStringLiteral("DO")); }
    // Empties the copies that terminals keep of the table; the shared database stays as it is.
    static ChangeRecord clearCopies(const QString &table) {
        return ChangeRecord(table, QStringLiteral("X")).wholeTable();
    }

    // --- Inserts: the values in table order.
    ChangeRecord &value(const QString &freeText);  // separators become blanks
    ChangeRecord &key(const QString &id);          // separators refuse the record
    ChangeRecord &address(const QString &address); // separators are percent-encoded
    template <typename Number, std::enable_if_t<std::is_arithmetic_v<Number>, int> = 0>
    ChangeRecord &value(Number number) {
        return addValue(numberText(number));
    }

    // --- Updates: assignments by column name.
    ChangeRecord &set(const QString &column, const QString &freeText);
    ChangeRecord &set(const QString &column, const char *text) {
        return set(column, QString::fromUtf8(text));
    }
    ChangeRecord &setKey(const QString &column, const QString &id);
    ChangeRecord &setAddress(const QString &column, const QString &address);
    template <typename Number, std::enable_if_t<std::is_arithmetic_v<Number>, int> = 0>
    ChangeRecord &set(const QString &column, Number number) {
        return addValue(column + u'=' + numberText(number));
    }

    // --- Which rows an update or removal touches. The operator is one of = <= >= < > (RG) (RL) (R8) (S1).
    ChangeRecord &where(const QString &column, const QString &id,
                        const QString &operation = QStringLiteral("="));
    template <typename Number, std::enable_if_t<std::is_arithmetic_v<Number>, int> = 0>
    ChangeRecord &where(const QString &column, Number number,
                        const QString &operation = QStringLiteral("=")) {
        return where(column, numberText(number), operation);
    }
    // Says that an update or removal without a condition is meant.
    ChangeRecord &wholeTable() {
        m_wholeTable = true;
        return *this;
    }

    // Empty when the record may be sent; else what is wrong, for the caller to show.
    QString error() const;
    bool isValid() const { return error().isEmpty(); }
    // The four fields; empty when the record is not valid.
    QString text() const;
    // An update in several, of which none is longer unless a single value is.
    QList<ChangeRecord> parts(qsizetype longest) const;

    // Plain digits with a point, shortest form that reads back the same; true is 1.
    static QString numberText(double number);
    static QString numberText(float number);
    template <typename Number, std::enable_if_t<std::is_integral_v<Number>, int> = 0>
    static QString numberText(Number number) {
        return QString::number(qint64(number));
    }

    static bool hasSeparator(const QString &text);
    static QString withBlanks(QString text);      // in place of separators and what is no character
    static QString withApostrophes(QString text); // what people write freely: a straight one can't travel
    static QString percentEncoded(const QString &address);
    static QString percentDecoded(QString address); // as it was typed

private:
    ChangeRecord(const QString &table, const QString &operation) : m_table(table), m_operation(operation) {}
    ChangeRecord &addValue(const QString &value) {
        m_values << value;
        return *this;
    }
    QString checkedKey(const QString &id);

    QString m_table;
    QString m_operation;
    QStringList m_values;
    QStringList m_conditions;
    QString m_error;
    bool m_wholeTable = false;
};
