#include "console/company/databaseTemplate.h"

#include "core/system/RunTimeError.h"
#include "platform/paths.h"

#include <QFile>
#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace console {
namespace {

// "tarskz9_" and ten digits
QString databaseIn(const QString &statement) {
    constexpr int identifierLength = 10;
    if (!statement.contains(u'_'))
        throw RunTimeError(RunTimeError::SubscriptOutOfRange, u"The template's database has no identifier"_s);
    return u"tarskz9_"_s + statement.section(u'_', 1, 1).left(identifierLength);
}

// Texts of the programs may hold what ends a statement.
bool isLineOfTexts(const QString &line) {
    return line.contains(u"insert"_s) && line.contains(u"into"_s) && line.contains(u"`z9lang`"_s);
}

} // namespace

QString readTemplate(const QString &name) {
    QFile file(paths::toOpen(paths::programFolder() + u"/_template/"_s + name + u".sql"_s));
    return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
}

bool forEachStatement(const QString &sql, const QString &schema,
                      const std::function<void(const TemplateStatement &)> &run) {
    QString delimiter = u";"_s;
    QString pending, table, ownDatabase;
    const auto finish = [&] {
        const bool createsDatabase =
            ownDatabase.isEmpty() && pending.contains(u"CREATE DATABASE "_s, Qt::CaseInsensitive);
        if (createsDatabase)
            ownDatabase = databaseIn(pending);
        if (!ownDatabase.isEmpty())
            pending.replace(ownDatabase, schema, Qt::CaseInsensitive);
        if (!pending.trimmed().isEmpty())
            run({pending, table, createsDatabase});
        pending.clear();
    };
    static const QRegularExpression lineEnd(u"\r?\n"_s);
    static const QRegularExpression byteOrderMark(u"\uFEFF|\u00EF\u00BB\u00BF"_s);
    for (QString line : sql.split(lineEnd, Qt::SkipEmptyParts)) {
        line.remove(byteOrderMark);
        if (line.trimmed().startsWith(u"DELIMITER "_s, Qt::CaseInsensitive)) {
            delimiter = line.trimmed().section(u' ', 1, 1, QString::SectionSkipEmpty);
            continue;
        }
        if (line.contains(u"CREATE TABLE "_s, Qt::CaseInsensitive) && line.count(u'`') >= 2)
            table = line.section(u'`', 1, 1);
        if (!line.contains(delimiter)) {
            pending += line + u' ';
            continue;
        }
        const QStringList parts = isLineOfTexts(line) ? QStringList{line, {}} : line.split(delimiter);
        for (const QString &part : parts.first(parts.size() - 1)) {
            pending += part;
            finish();
        }
        pending = parts.last();
    }
    return !ownDatabase.isEmpty();
}

} // namespace console
