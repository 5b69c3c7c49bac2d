/*
 * Loads the fields of one or several owners and merges equal definitions into one entry.
 * MyLoadFields adds to Id and Owners in step, so one index means the same definition in both, and
 * definition() uses that to take a single one out again. The text methods turn the stored numbers
 * into translated words.
 */
#include "config/OwnedField.h"
#include "core/lang/VarnekLan.h"

#include <QHash>

using namespace Qt::StringLiterals;

namespace {

QString numbered(const QString &key, int number) {
    // The number is padded to three digits: VAL_TYPE with 7 looks up VAL_TYPE007.
    return VarnekLan::TranslateText(key + QString::number(number).rightJustified(3, u'0'));
}

// Everything but the place and the ids.
QString comparisonKey(OwnedField field) {
    field.Id.clear();
    field.Id2.clear();
    field.Order = 0;
    // In lower case, so fields whose texts differ only in their capitals become one.
    return record::texts(field, record::Numbers::Plain).join(u'\t').toLower();
}

} // namespace

QList<OwnedField> OwnedField::MyLoadFields(const QString &table, const QStringList &owners) {
    QList<OwnedField> fields;
    QHash<QString, qsizetype> known;
    QStringList values;
    for (const QString &owner : owners)
        values << sqlText(owner);
    // Without owners the condition would read IN (), which isn't valid SQL.
    if (values.isEmpty())
        return fields;
    const QList<ProF> definitions = record::load<ProF>(
        {.table = table, .where = u"Id2 IN (%1)"_s.arg(values.join(u',')), .orderBy = u"`Order`,Id"_s});
    for (const ProF &definition : definitions) {
        if (!owners.contains(definition.Id2)) // other letter case
            continue;
        OwnedField field{definition};
        field.Table = table;
        field.Owners = {definition.Id2};
        field.Id2.clear();
        // With one owner the key is the id, so two equal fields of that owner stay apart. With
        // several, the content decides.
        const QString key = owners.size() > 1 ? comparisonKey(field) : field.Id;
        if (const auto same = known.constFind(key); same != known.constEnd()) {
            OwnedField &first = fields[*same];
            first.Id += u',' + definition.Id;
            first.Owners << definition.Id2;
            continue;
        }
        known.insert(key, fields.size());
        fields << field;
    }
    return fields;
}

OwnedField OwnedField::definition(qsizetype owner) const {
    OwnedField one = *this;
    // value() gives an empty text for an index out of range instead of failing.
    one.Id = ids().value(owner);
    one.Id2 = Owners.value(owner);
    one.Owners = {one.Id2};
    return one;
}

QString OwnedField::typeText() const {
    return numbered(u"VAL_TYPE"_s, FType);
}
QString OwnedField::mandatoryText() const {
    return VarnekLan::TranslateText((isOfTasks() ? u"MandatAutoCtrl"_s : u"MandatMTP"_s) +
                                    QString::number(Mandat));
}
QString OwnedField::useText() const {
    return numbered(u"FieldUse_"_s, IO);
}
QString OwnedField::classText() const {
    return numbered(u"FClass_"_s, FClass);
}

QString OwnedField::warning() const {
    if (FType == VarnekUtiCommon::ButtonValue && Calculated == 0)
        return u"FieldTypeButtonWarning"_s;
    if (FType == VarnekUtiCommon::AutoNumberValue && Locked == 0)
        return u"FieldTypeAutoincrementWarning"_s;
    return {};
}
