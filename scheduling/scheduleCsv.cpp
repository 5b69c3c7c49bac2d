#include "scheduling/scheduleCsv.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/lang/VarnekLan.h"
#include "data/order/sche.h"
#include "platform/codepage.h"

#include <QRegularExpression>
#include <QSaveFile>
#include <QStringDecoder>

using namespace Qt::StringLiterals;

namespace {

constexpr QByteArrayView utf8Mark("\xEF\xBB\xBF");

// The mark tells spreadsheets of characters that the plain form has no byte for.
QByteArray bytesOf(const QString &text) {
    const QByteArray plain = codepage::toBytes(text);
    return codepage::toText(plain) == text ? plain : utf8Mark.toByteArray() + text.toUtf8();
}

// Not all programs write the mark; what is no UTF-8 shows by its first accent.
QString textOf(const QByteArray &bytes) {
    QStringDecoder utf8(QStringDecoder::Utf8, QStringDecoder::Flag::Stateless);
    const QString text = utf8(bytes);
    return utf8.hasError() ? codepage::toText(bytes) : text;
}

class CsvReader {
public:
    explicit CsvReader(const QString &text) : m_text(text) {}
    bool atEnd() const { return m_at >= m_text.size(); }

    QString row() {
        QStringList fields;
        do {
            QString field = isQuoted() ? quoted() : QString();
            field += plain();
            fields << field.replace(u'\t', u' ');
        } while (take(u';'));
        take(u'\r');
        take(u'\n');
        return fields.join(u'\t');
    }

private:
    bool take(QChar wanted) {
        const bool isThere = !atEnd() && m_text[m_at] == wanted;
        m_at += isThere ? 1 : 0;
        return isThere;
    }
    // A quote that nothing closes is a part of the text.
    bool isQuoted() const {
        const qsizetype quote = m_at + (m_text.mid(m_at, 2) == "=\""_L1 ? 1 : 0);
        return quote < m_text.size() && m_text[quote] == u'"' && closing(quote + 1) >= 0;
    }
    qsizetype closing(qsizetype from) const {
        for (qsizetype at = m_text.indexOf(u'"', from); at >= 0; at = m_text.indexOf(u'"', at + 2)) {
            if (at + 1 >= m_text.size() || m_text[at + 1] != u'"')
                return at;
        }
        return -1;
    }
    QString quoted() {
        const bool isKept = take(u'=');
        const qsizetype from = m_at + 1, end = closing(from);
        m_at = end + 1;
        const QString text = m_text.mid(from, end - from).replace("\"\""_L1, "\""_L1);
        CsvReader inner(text); // ="..." may stand in quotes itself
        if (isKept || !text.startsWith(u'=') || !inner.isQuoted())
            return text;
        const QString kept = inner.quoted();
        return inner.atEnd() ? kept : text;
    }
    // Up to the end of the field. Single quotes go, doubled ones count as one.
    QString plain() {
        QString field;
        for (; !atEnd() && !u";\r\n"_s.contains(m_text[m_at]); ++m_at) {
            if (m_text[m_at] != u'"')
                field += m_text[m_at];
            else if (m_text.mid(m_at, 2) == "\"\""_L1)
                field += m_text[m_at++];
        }
        return field;
    }

    const QString &m_text;
    qsizetype m_at = 0;
};

QString inQuotes(const QString &text) {
    return u'"' + QString(text).replace(u"\""_s, u"\"\""_s) + u'"';
}

// Spreadsheets change what looks like a number, a date or a formula: 0045, 1.10, 1/2, 3E5. They keep ="0045".
// Other programs don't read that, so 0045300-10 stays as it is: no date has five digits together.
QString keptText(const QString &text) {
    static const QRegularExpression value(uR"(^\s*([-+=@]|[.,\d](\P{L}|[eE])*$))"_s),
        unchanged(uR"(^(0|[1-9]\d{0,14}|(?=.*\d{5})\d+(-\d+)+)$)"_s);
    const bool isChanged = value.match(text).hasMatch() && !unchanged.match(text).hasMatch() &&
                           !VarnekUtiCommon::IsValidValue(text, VarnekUtiCommon::DateTimeWithSecondsValue);
    return isChanged ? u'=' + inQuotes(text) : text;
}

} // namespace

QStringList modGUI_Uti::ScheduleRowsToCsv(const QStringList &rows) {
    const QStringList titles = VarnekLan::TranslateText(u"pgrtSchedule"_s).split(u',');
    const QStringList formats = sche::GridColumns(true).split(u',');
    // Some spreadsheets part fields at commas, too.
    static const QRegularExpression separators(u"[;,\\r\\n]"_s);
    const auto line = [&](const QStringList &cells) {
        QStringList fields;
        for (qsizetype col = 1; col < titles.size(); ++col) {
            const QString format = formats.value(col), cell = cells.value(col);
            const QString field = format.endsWith("NR"_L1) ? cell : keptText(cell);
            const bool isText = format.endsWith("AL"_L1) && field == cell;
            fields << (isText || field.contains(separators) ? inQuotes(field) : field);
        }
        return fields.join(u';');
    };
    QStringList lines{line(titles)};
    for (const QString &row : rows)
        lines << line(row.split(u'\t'));
    return lines;
}

bool modGUI_Uti::WriteLinesToFile(const QString &path, const QStringList &lines, QString *error) {
    QSaveFile file(path); // the former one stays when this one can't be completed
    const QByteArray bytes = bytesOf(lines.isEmpty() ? QString() : lines.join("\r\n"_L1) + "\r\n"_L1);
    if (file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size() && file.flush() &&
        file.commit()) // only flush() notices a full disk
        return true;
    if (error)
        *error = file.errorString();
    return false;
}

bool modGUI_Uti::ReadCsvFile(const QString &path, QStringList &rows, QString *error) {
    QFile file(path);
    const bool isOpen = file.open(QIODevice::ReadOnly);
    const QString text = isOpen ? textOf(file.readAll()) : QString();
    if (file.error() != QFile::NoError) {
        if (error)
            *error = file.errorString();
        return false;
    }
    CsvReader reader(text);
    const qsizetype before = rows.size();
    while (!reader.atEnd())
        rows << reader.row();
    return rows.size() > before;
}
