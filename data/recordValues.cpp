/*
 * Fetches single values for screens. The lookups in tables all go through GetFieldValueById to the
 * local store; LookupByKey only searches the two lists it is given.
 */
#include "data/recordValues.h"

#include "core/localstore/VarnecPDB.h"

using namespace Qt::StringLiterals;

QString modMain::GetFieldValueById(const QString &id, const QString &table, const QString &keyField,
                                   const QString &valueField) {
    return VarnecPDB::LookupFieldValue(table, keyField + u'=' + id, valueField);
}

int modMain::GetProgramType(const QString &product, const QString &program) {
    // The Id joins both parts: "A" and "2" make "A-2". An empty answer turns into 0.
    return GetFieldValueById(product + u'-' + program, u"PrPg"_s, u"Id"_s, u"PrPgType"_s).toInt();
}

QString modMain::GetRecordSubject(const QString &link) {
    // Only messages have subjects; no other table is asked, whatever the stored link says.
    const QString message = u"Regi"_s;
    return link.startsWith(message, Qt::CaseInsensitive)
               ? GetFieldValueById(link.mid(message.size()), message, u"Id"_s, u"Subject"_s)
               : QString();
}

QString modMain::LookupByKey(const QString &key, const QStringList &values, const QStringList &keys) {
    // A blank key and an unknown one both give -1, for which value() returns an empty text, as it
    // does when values is shorter than keys.
    const qsizetype place = key.trimmed().isEmpty() ? -1 : keys.indexOf(key);
    return values.value(place);
}
