// What is wrong with the entries of a field.
#include "comm/CommPort.h"
#include "config/frmConfFields.h"
#include "core/ui/gridBars.h"
#include "core/ui/typedValues.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

// MTP: asked for when a production ends.
constexpr int onFinish = 4;
// Positions in cmbIO, as far as the check of the finish setting names them.
enum Use { OrderUse = 0, InputUse = 1, OutputUse = 2, OrderAndOutputUse = 6 };

} // namespace

// The checks run in this order and stop at the first that fails, so the user gets one problem at a
// time. The question about recorded values comes after them, so nobody has to answer it for an
// entry that is refused anyway.
bool frmConfFields::mayStore(OwnedField &typed, const OwnedField *former) const {
    if (!checkTexts(typed) || !checkMandatory(typed) || !checkValues(typed) ||
        !mayUseVariable(typed.Var, former) || !mayRename(typed, former))
        return false;
    // Who types over the chosen field may want another one.
    if (former && typed.Desc != former->Desc && !mayTouchValues(*former, u"FieldIsRenamed"_s))
        return false;
    // Done last, because it changes the ids and owners of the typed field; a refused entry keeps
    // its own.
    if (!former)
        takeFormerIds(typed);
    return true;
}

// What names the variable would not find the field any more.
bool frmConfFields::mayRename(const OwnedField &typed, const OwnedField *former) const {
    // New fields, unchanged names and fields that are not stored yet need no search for users.
    if (!former || former->Var == typed.Var || !isStored(*former))
        return true;
    try {
        const QString users = usersOf::variable(m_table, former->Var, typed.Id_Comb);
        if (users.isEmpty())
            return true;
        VarnekLan::ShowMessage(u"DELREFERENCE"_s, VarnekLan::TranslateText(u"eField"_s) + u' ' + former->Var,
                               users);
    } catch (const RunTimeError &) { // nobody knows
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
    }
    // Reached if the variable is in use and also if the database could not tell; both refuse the
    // new name.
    modGUI_Uti::SafeSetFocus(txtVar);
    return false;
}

bool frmConfFields::checkTexts(const OwnedField &typed) const {
    // Upper and lower case make no difference: "created" is refused too.
    if (typed.Var.compare(u"CREATED"_s, Qt::CaseInsensitive) == 0)
        return refuse(txtVar, u"CodReserved"_s);
    // Formulas have variables in double quotes.
    if (typed.Var.contains(u'"'))
        return refuse(txtVar, u"CodOrDescrition"_s,
                      VarnekLan::TranslateText(u"IncorrectCharacter"_s) + CommPort::ForbiddenChars_String() +
                          u" \""_s);
    return checkCharacters(txtVar, u"CodOrDescrition"_s) && checkCharacters(txtDesc, u"CodOrDescrition"_s) &&
           checkCharacters(txtValues, u"CodOrDescrition"_s);
}

bool frmConfFields::checkMandatory(const OwnedField &typed) const {
    // Only fields of "ProF" that are asked for at the finish and are not plain inputs get past
    // this line.
    if (typed.isOfTasks() || typed.Mandat != onFinish || typed.IO == InputUse)
        return true;
    modGUI_Uti::SafeSetFocus(cmbMandat);
    VarnekLan::ShowMessage(u"OnFinishOnlyForInputs"_s);
    // Those three uses are refused. Any other use gets the message too, but is accepted.
    return typed.IO != OrderUse && typed.IO != OutputUse && typed.IO != OrderAndOutputUse;
}

bool frmConfFields::checkValues(const OwnedField &typed) const {
    using enum VarnekUtiCommon::ValueType;
    if (typed.Values.isEmpty() && typed.FType == ButtonValue)
        return refuseMissing(txtValues);
    if (!typed.Values.isEmpty()) {
        // A number template may begin or end with another field: "(LOT)000".
        static const QRegularExpression bracketed(u"\\([^()]*\\)"_s);
        // Only the text outside the brackets has to suit the type: of "(LOT)000" that is "000".
        // The copy keeps remove() from changing the typed value.
        const QString literal =
            typed.FType == AutoNumberValue ? QString(typed.Values).remove(bracketed) : typed.Values;
        if (!VarnekUtiCommon::IsValidValue(literal, typed.FType)) {
            modGUI_Uti::SafeSetFocus(txtValues);
            modMain::GetValueTypeText(typed.FType);
            return false;
        }
        if (!CheckValuesSyntax(typed.Values, typed.Var)) {
            modGUI_Uti::SafeSetFocus(txtValues);
            VarnekLan::ShowMessage(u"FieldSyntaxError"_s, VarnekLan::TranslateText(u"lblValue"_s));
            return false;
        }
    }
    // Both choice types need a value list; other types may go without one.
    const bool needsList = typed.FType == ChoiceValue || typed.FType == MultipleChoiceValue;
    return !needsList || !typed.Id_Comb.isEmpty() || refuseMissing(cmbId_Comb);
}

// Brackets name another field of the owner, before or behind a text.
bool frmConfFields::CheckValuesSyntax(const QString &values, const QString &variable) const {
    const qsizetype open = values.indexOf(u'(');
    const qsizetype close = values.indexOf(u')');
    if (open < 0 && close < 0)
        return true;
    if (values.indexOf(u')', close + 1) > close || values.indexOf(u'(', open + 1) > open)
        return close == open + 1;
    // "(LOT)000" begins with a field: open is 0 and close 4, before the last position 7.
    // "000(LOT)" ends with one: open is 3 and close 7. "(LOT)" alone is neither and is refused.
    const bool begins = open == 0 && close < values.size() - 1;
    const bool ends = open > 0 && close == values.size() - 1;
    if (open < 0 || open > close || !(begins || ends))
        return false;
    // For "(LOT)000" this takes 3 characters from position 1, "LOT". It has to be the variable of
    // a field in the list, and a field can't refer to itself.
    const QString name = values.sliced(open + 1, close - open - 1);
    return name != variable && std::any_of(list().begin(), list().end(),
                                           [&](const OwnedField &field) { return field.Var == name; });
}

// Also for owners whose other fields are not listed here. A field deleted here frees its name.
bool frmConfFields::mayUseVariable(const QString &variable, const OwnedField *former) const {
    if (former && former->Var == variable)
        return true;
    bool isFree = std::none_of(list().begin(), list().end(), [&](const OwnedField &field) {
        return field.Var == variable && !(former && field.Id == former->Id);
    });
    if (isFree && m_table == u"CAuF") {
        // Reads the table again to find names that the list does not show. A definition that
        // isStored() knows does not block the name, as the list has already been searched for
        // those still present.
        for (const OwnedField &stored : OwnedField::MyLoadFields(m_table, m_owners))
            isFree = isFree && (stored.Var != variable || isStored(stored));
    }
    if (!isFree)
        VarnekLan::ShowMessage(u"REPE"_s, VarnekLan::TranslateText(u"eField"_s));
    return isFree;
}
