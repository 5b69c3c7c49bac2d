#include "scheduling/scheduleCsv.h"
#include "core/lang/VarnekLan.h"
#include "data/order/sche.h"
#include "platform/codepage.h"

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
    explicit CsvReader(const QString &text) : m_text(text) {
        // Spreadsheets may also part at commas what they have read with semicolons.
        const QString titles = text.section(u'\n', 0, 0);
        m_separator = titles.contains(u',') && !titles.contains(u';') ? u',' : u';';
    }
    bool atEnd() const { return m_at >= m_text.size(); }

    QString row() {
        QStringList fields;
        do {
            QString field = isQuoted() ? quoted() : QString();
            field += plain();
            fields << field.replace(u'\t', u' ');
        } while (take(m_separator));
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
        take(u'=');
        const qsizetype from = m_at + 1, end = closing(from);
        m_at = end + 1;
        return m_text.mid(from, end - from).replace("\"\""_L1, "\""_L1);
    }
    // Up to the end of the field. Single quotes go, doubled ones count as one.
    QString plain() {
        QString field;
        for (; !atEnd() && m_text[m_at] != m_separator && m_text[m_at] != u'\r' && m_text[m_at] != u'\n';
             ++m_at) {
            if (m_text[m_at] != u'"')
                field += m_text[m_at];
            else if (m_text.mid(m_at, 2) == "\"\""_L1)
                field += m_text[m_at++];
        }
        return field;
    }

    const QString &m_text;
    QChar m_separator;
    qsizetype m_at = 0;
};

} // namespace

QStringList modGUI_Uti::ScheduleRowsToCsv(const QStringList &rows) {
    const QStringList titles = VarnekLan::TranslateText(u"pgrtSchedule"_s).split(u',');
    const QStringList formats = sche::GridColumns(true).split(u',');
    const auto line = [&](const QStringList &cells) {
        QStringList fields;
        for (qsizetype col = 1; col < titles.size(); ++col) {
            QString cell = cells.value(col);
            // Some spreadsheets part fields at commas, too.
            const bool isQuoted =
                formats.value(col).right(2).startsWith(u'A') || cell.contains(u',') || cell.contains(u';');
            fields << (isQuoted ? u'"' + cell.replace("\""_L1, "\"\""_L1) + u'"' : cell);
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
