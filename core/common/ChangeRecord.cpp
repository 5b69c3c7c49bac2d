/*
 * Collects the values and conditions of one change and joins them into a text whose separators
 * can't be mistaken for content. Free text, keys and addresses are treated differently on the way
 * in: separators become blanks, make the record invalid, or are percent-encoded. Values keep the
 * order of the calls. Problems don't interrupt the chain of calls; error reports them at the end,
 * and text returns nothing while there is one.
 */
#include "core/common/ChangeRecord.h"

#include "core/lang/VarnekLan.h"
#include "platform/plainDigits.h"

#include <cmath>

using namespace Qt::StringLiterals;

namespace {

// Tab and bar part the fields of a record, "~" and "#" the frames that carry it.
constexpr QStringView separators = u"\t|~#";

// At least two digits: a tab becomes "%09", a bar "%7C".
QString percentCode(QChar c) {
    return u'%' + QString::number(c.unicode(), 16).toUpper().rightJustified(2, u'0');
}

// Infinity and NaN have no digits to send, so they become 0.
template <typename Number>
QString shortest(Number number) {
    return std::isfinite(number) ? QString::fromLatin1(plainDigits(number)) : u"0"_s;
}

} // namespace

bool ChangeRecord::hasSeparator(const QString &text) {
    return std::any_of(text.begin(), text.end(),
                       [](QChar c) { return separators.contains(c) || c.isNull(); });
}

QString ChangeRecord::withApostrophes(QString text) {
    return text.replace(u'\'', u'’');
}

QString ChangeRecord::withBlanks(QString text) {
    if (!text.isValidUtf16()) // half a character, whose other half was cut off, becomes "?"
        text = QString::fromUtf8(text.toUtf8());
    for (QChar &c : text) {
        if (separators.contains(c) || c.isNull())
            c = u' ';
    }
    return text;
}

QString ChangeRecord::numberText(double number) {
    return shortest(number);
}
QString ChangeRecord::numberText(float number) {
    return shortest(number);
}

// A "%" stays as it is, so codes that the address already contains aren't encoded twice. Line ends
// are encoded as "%0D" and "%0A".
QString ChangeRecord::percentEncoded(const QString &text) {
    QString encoded;
    for (const QChar c : text) {
        if (separators.contains(c) || c == u'\r' || c == u'\n')
            encoded += percentCode(c);
        else if (!c.isNull()) // would end the record for whoever reads it
            encoded += c;
    }
    return encoded;
}

// Line ends stay encoded: mails need them so.
QString ChangeRecord::percentDecoded(QString address) {
    // Finds only the upper-case codes that percentCode writes; "%7c" stays.
    for (const QChar c : separators)
        address.replace(percentCode(c), QString(c));
    return address;
}

// Keeps the first error only and returns the id unchanged. A blank in place of the separator would
// make it the key of another row, so the whole record is refused instead.
QString ChangeRecord::checkedKey(const QString &id) {
    if (m_error.isEmpty() && hasSeparator(id))
        m_error = VarnekLan::GetMessageText(u"22"_s, u"%1 \"%2\""_s.arg(m_table, id),
                                            VarnekLan::TranslateText(u"IncorrectCharacter"_s) + u"# | ~"_s);
    return id;
}

ChangeRecord &ChangeRecord::value(const QString &freeText) {
    return addValue(withBlanks(freeText));
}
ChangeRecord &ChangeRecord::key(const QString &id) {
    return addValue(checkedKey(id));
}
ChangeRecord &ChangeRecord::address(const QString &address) {
    return addValue(percentEncoded(address));
}

ChangeRecord &ChangeRecord::set(const QString &column, const QString &freeText) {
    return addValue(column + u'=' + withBlanks(freeText));
}

ChangeRecord &ChangeRecord::setKey(const QString &column, const QString &id) {
    return addValue(column + u'=' + checkedKey(id));
}

ChangeRecord &ChangeRecord::setAddress(const QString &column, const QString &address) {
    return addValue(column + u'=' + percentEncoded(address));
}

ChangeRecord &ChangeRecord::where(const QString &column, const QString &id, const QString &operation) {
    m_conditions << column + operation + checkedKey(id);
    return *this;
}

QString ChangeRecord::error() const {
    if (!m_error.isEmpty())
        return m_error;
    // Covers "I" and "IU", which add rows and need no condition. Anything else must have one or
    // have been marked by wholeTable.
    const bool insertion = m_operation.startsWith(u'I');
    if (!insertion && m_conditions.isEmpty() && !m_wholeTable)
        return m_table + u": "_s + m_operation + u" without a condition"_s;
    return {};
}

// Each part repeats table, operation and conditions. A record without values gives an empty list.
QList<ChangeRecord> ChangeRecord::parts(qsizetype longest) const {
    ChangeRecord empty = *this;
    empty.m_values.clear();
    QList<ChangeRecord> parts;
    for (const QString &value : m_values) {
        // The 1 is for the bar before the value. With a part of 40 characters and a limit of 50, a
        // value of 9 still fits and one of 10 starts a new part. A new part takes its first value
        // unchecked, so a single long value can exceed the limit.
        if (parts.isEmpty() || parts.last().text().size() + 1 + value.size() > longest)
            parts << empty;
        parts.last().m_values << value;
    }
    return parts;
}

QString ChangeRecord::text() const {
    if (!isValid())
        return {};
    // The fourth field is there even without conditions, because Change accepts exactly four.
    return QStringList{m_table, m_operation, m_values.join(u'|'), m_conditions.join(u'|')}.join(u'\t');
}
