/*
 * Turns field sets into the flat texts and lists that other places store, send or search. The list
 * functions run through itemsOfFields, which selects the fields and joins whatever a small
 * callback adds for each. SplitFieldsByClass sorts first values by field class instead, and
 * MatchFieldValues hands whole rows to a common filter. Nothing here changes a field; functions
 * without a set parameter read the current set.
 */
#include "data/fields/fieldTexts.h"

#include "core/common/Regional.h"
#include "core/common/modDynMultiDimCommon.h"
#include "platform/regional.h"

using namespace Qt::StringLiterals;

namespace modFields {

QString GetFieldClassName(int fieldClass) {
    // The position in the list is the class number, so a name can't be inserted or moved without
    // shifting the others. Numbers outside the list give an empty text.
    static const QStringList names =
        u"Generic|UnitOfMeasure|CycleT|CycleQ|Lot|Enterprise|Site|Area|ProcessCell|Unit|ProductionLine|"
        "WorkCell|ProductionUnit|StorageZone|StorageUnit|WorkCenter|WorkUnit|EquipmentModule|ControlModule"_s
            .split(u'|');
    return names.value(fieldClass);
}

QString AppendBracketNumber(const QString &text, double number) {
    return text + u" ["_s + localform::numberText(number) + u']';
}

QString GetFieldValuePairsText() {
    QString pairs;
    for (const Field &field : std::as_const(fields())) {
        // A field with several values repeats its variable, as in "COLOR;red;COLOR;blue;". One
        // without values leaves no trace.
        for (const QString &text : field.ValueTexts)
            pairs += field.Var + u';' + text + u';';
    }
    return pairs;
}

VarsAndValues GetFieldVarsAndFirstValues(int count, bool skipOrderFields) {
    VarsAndValues found;
    // The count is an exclusive limit: with 3, the fields 0 to 2 are read. Both lists grow
    // together, so a variable and its value share their position even when order fields are left
    // out.
    for (int i = 0; i < count; ++i) {
        const Field &each = field(i);
        if (skipOrderFields && each.IO == OrderFields)
            continue;
        found.variables << each.Var;
        found.values << each.firstValue();
    }
    return found;
}

// Takes the items exactly as they come: a receiver reads them by their places.
template <typename Item>
static QString itemsOfFields(const FieldSet &set, bool onlyStock, Item item) {
    QStringList items;
    for (const Field &field : set) {
        if (!onlyStock || field.Stock == 1)
            item(field, items);
    }
    return items.join(u'\t');
}

QString GetFieldDescsText(bool onlyStock) {
    return itemsOfFields(fields(), onlyStock,
                         [](const Field &field, QStringList &items) { items << field.Desc; });
}

QString GetFieldClassesText(bool onlyStock) {
    return itemsOfFields(fields(), onlyStock, [](const Field &field, QStringList &items) {
        items << QString::number(field.FClass);
    });
}

QString GetFieldValuesByTypeText(bool onlyStock, int type, const FieldSet &set) {
    return itemsOfFields(set, onlyStock, [type](const Field &field, QStringList &items) {
        // A field of another type adds nothing, not even an empty item. With a given type the
        // places therefore count matching fields only and don't line up with those of
        // GetFieldDescsText.
        if (type == AnyType || field.FType == type)
            items << field.ValueTexts.join(u',');
    });
}

FieldsByClass SplitFieldsByClass(const FieldSet &set) {
    FieldsByClass found;
    QStringList equipment, locations, generic;
    for (const Field &field : set) {
        // Fields without values must not touch the result, so the defaults stay, such as a factor
        // of 1.
        if (field.ValueTexts.isEmpty())
            continue;
        const QString value = field.firstValue();
        switch (field.FClass) {
        case Generic:
            // One generic variable has a place of its own, whatever the case of its letters; the
            // others are listed with their names.
            if (field.Var.compare("MaterialUse"_L1, Qt::CaseInsensitive) == 0)
                found.materialUse = value;
            else
                generic << field.Var + u'|' + value;
            break;
        case UnitOfMeasure:
            found.unitOfMeasure = value;
            break;
        // These classes are deliberately left out of the result; without the cases they would
        // reach the default branch.
        case CycleT:
        case CycleQ:
        case EquivalenceFactor:
            break;
        case Lot:
            found.lot = value;
            break;
        case NumericFactor:
            found.factor = Regional::CSafeDbl(value);
            // A factor of zero is replaced by 1, the same as when no such field exists.
            if (found.factor == 0)
                found.factor = 1;
            break;
        default:
            // Generic and the measures have cases of their own, so here "up to Area" means the
            // classes 5 to 7. A value "Hall 2" of class 7 goes to the locations as "Hall 2|Area",
            // one of class 9 to the equipment with "Unit".
            const bool isPlace =
                field.FClass <= Area || field.FClass == StorageZone || field.FClass == StorageUnit;
            if (field.FClass <= ControlModule && !value.trimmed().isEmpty())
                (isPlace ? locations : equipment) << value + u'|' + GetFieldClassName(field.FClass);
        }
    }
    found.equipment = equipment.join(u'\t');
    found.locations = locations.join(u'\t');
    found.generic = generic.join(u'\t');
    return found;
}

bool MatchFieldValues(const QString &searched, const QString &description, const FieldSet &set) {
    modDynMultiDimCommon::ListRows ids, texts;
    QStringList descriptions;
    // The three lists must stay parallel, one row for each field, because the filter matches a
    // description with its values by position.
    for (const Field &field : set) {
        ids << field.ValueIds;
        texts << field.ValueTexts;
        descriptions << field.Desc;
    }
    return modDynMultiDimCommon::RowsMatchFilter(searched, description, ids, descriptions, texts);
}

} // namespace modFields
