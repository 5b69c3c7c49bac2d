// The values of user-defined fields when a record is made or finished on the shop floor: what is proposed,
// what the operator is asked for, and how the answers are stored.
#pragma once
#include "data/fields/FieldSet.h"

#include <QHash>

#include <functional>
#include <optional>

namespace modFieldsGen {

using EnteredValues = FieldAnswers;

struct NewValuesRequest : modFields::FieldsRequest {
    QString previousRecord;           // lends its values
    QString machDate;                 // machine and stamp of the new record
    bool reload = true;               // read the definitions; else those of the current set count
    bool inherits = false;            // fields that say so take the value of the generic field
    bool isConfirmed = false;         // what was found or copied needs no question
    bool force = false;               // all fields inherit, and forced ones are asked for, too
    bool skipsOrderFields = false;    // those that are asked for with an order or output
    bool nextNumbers = true;          // counters go on
    bool isPlanned = false;           // for later: no measure watches it yet, and its lot isn't asked for
    bool beginsOrder = false;         // which is the previous record: nobody was asked for its lot
    QString ownerBefore;              // of a material: the pieces that it had its present values with
    bool asksForLots = false;         // whether a material is of the pieces' new lot, too
    QHash<QString, QString> openLots; // by field: asked for at each start of an order, with what is proposed
    QString title;                    // of the questions
    QString subject;                  // begins them, where several records are asked about in a row
    EnteredValues typed;              // by somebody for this record: they come first
    // Values of the record that this one copies: they take the place of defaults. Who is asked all the same
    // finds them proposed.
    EnteredValues copied;
};
// Works on the current set: keep it with KeepFieldSet where it is needed afterwards. False: the operator
// cancelled; the answers before stay.
bool AskFields(const NewValuesRequest &request, EnteredValues &entered);
// Of each field the first value that one of these records has, such as the lot: where nobody is asked.
EnteredValues ValuesOf(const QStringList &records, const NewValuesRequest &request);
// Has a material a value of its own? Else it is the one that the pieces have, or none, and follows theirs.
bool hasOwnValue(const Field &material, const FieldSet &pieces);
// Stores the answers as values of request.record. A field that was not asked for gets its default value.
bool InsertFieldValues(const NewValuesRequest &request, const EnteredValues &entered);
// The same in place of the values that the record has, which stay when one is refused.
bool ReplaceFieldValues(const NewValuesRequest &request, const EnteredValues &entered);

// What a field that is asked for when production ends was answered.
struct FinishAnswer {
    QString record; // the input or output
    QString field;  // its definition
    QString variable;
    QStringList values;
};
// Asks for the inputs and outputs of the production that is active then; with a product for its own alone.
// False: cancelled, or nobody gave a value.
bool AskFieldsOnFinish(const QString &machine, const QString &product, const QString &dateTime,
                       QList<FinishAnswer> &answers, bool &cancelled);

// --- Generic fields: the values of another record, from which fields inherit by their variable

struct GenericField {
    QString variable;
    QStringList values;
    QStringList valueIds;
};
QList<GenericField> &GetGenericLists();
void ResetGenericFields();
void LoadGenericFields(); // from the current set
void AddGenericValue(int index, const QString &value, const QString &valueId, const QString &variable);
QStringList GetGenericValues(const QString &variable);
bool AnyFieldInherits();

QString FieldTypeName(int type); // empty: nobody is asked for such a field

// Gives the owner the definitions of the pushed set whose variables it lacks. The pushed set is the current
// one afterwards.
bool CopyMissingFieldDefs(const QString &owner, const QString &machine);
// Raises the alerts of the measure that watches the field, for a new record of that machine and stamp.
void CheckMeasureValue(const QString &product, const QString &machDate, const QString &variable,
                       const QString &value);

// --- Questions

struct FieldQuestion {
    QString prompt;
    QString title;
    int type = 0;
    QString variable;
    QString proposal;
    QStringList chosen = {}; // of several choices
    QString valueList;
    QStringList choices;
    int maxLength = 0;
    bool mandatory = false;
};
// The keypad, which the windows put in. Nothing comes back when the operator cancels.
using FieldKeypad = std::function<std::optional<QStringList>(const FieldQuestion &question)>;
extern FieldKeypad keypad;

} // namespace modFieldsGen

namespace modGUI_Uti {

// Asks for the values of one field of a product. Locked fields keep the proposal.
std::optional<QStringList> AskFieldValue(const QString &product, const Field &field,
                                         const QStringList &proposal, const QStringList &choices = {},
                                         const QString &title = {}, const QString &subject = {});

} // namespace modGUI_Uti
