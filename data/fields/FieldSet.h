// The user-defined fields of one record. A field is defined for an owner (a product, a standard, a machine, a
// self-inspection task); its values belong to a record (an order, a production, a movement, a control).
//
//     modFields::PrepareOwnerFields({.owner = product, .record = order, .machine = machine});
//     for (const Field &field : modFields::fields())
//         list << field.Desc + u": "_s + field.firstValue();
//
// Windows show them with FieldsPanel.
#pragma once
#include "data/fields/FieldAnswer.h"
#include "data/fields/ProF.h"

#include <optional>

struct Field : ProF {
    // One entry a stored value; ValueTexts is what people see and edit, and may have more or fewer.
    QStringList ValueIds;
    QStringList ValueMachDates;
    QStringList ValueTexts;
    QString Created;         // of the last stored one
    QString ValueRecord;     // whose stored values they are
    QStringList LoadedTexts; // as they are stored: only what differs is written

    QString firstValue() const { return ValueTexts.value(0); }
    bool hasValue() const { return !firstValue().isEmpty(); }
    bool isChanged() const; // since the values were read; an empty one is none
    bool belongsToStandard() const { return Id2.contains(u'-'); }
    bool isChoice() const {
        return FType == VarnekUtiCommon::ChoiceValue || FType == VarnekUtiCommon::MultipleChoiceValue;
    }
    // A counter has its template as value until it has a number.
    bool hasNoNumber() const {
        return FType == VarnekUtiCommon::AutoNumberValue && (!hasValue() || firstValue() == Values);
    }
};
using FieldSet = QList<Field>;

namespace modFields {

// What a definition applies to, and what is asked for (ProF.IO).
enum FieldKind {
    OrderFields = 0,
    InputFields = 1,
    OutputFields = 2,
    OrderAndOutputFields = 6, // only what both have
    AllKinds = 255
};

// Whose fields they are. The panel and the save reach the owner through it.
struct FieldOwnerContext {
    QString definitions = QStringLiteral("ProF"); // or CAuF
    QString DefOwnerKey;
    QString DefOwnerKey2;
    QString ValueOwnerId;
    int OwnerIO = OrderFields;
    bool StockMode = false; // the choices are what the stock has
};

struct FieldsRequest {
    QString definitions = QStringLiteral("ProF");
    QString values = QStringLiteral("PrFi"); // or CtFi
    QString owner;                           // of the definitions
    QString owner2;                          // its fields come behind those of the first
    QString record;                          // owner of the values
    int kind = OrderFields;
    QString machine; // its definitions of the same fields lend their default values
    bool stockMode = false;
    bool fillDefaults = false; // in place of values that are stored empty
};

// The program works on one set at a time.
struct FieldsState {
    FieldSet set;
    quint64 serial = 0; // another one whenever other definitions are read: a text was typed for one set only
    // The database gave no answer: the set is empty, and nothing is saved until it was read.
    bool isUnread = false;
    FieldsRequest request; // of PrepareOwnerFields
    FieldOwnerContext owner;
    bool ReplaceAllValues = false; // the next save deletes first what is stored
    struct Copy {
        const void *holder;
        FieldSet set;
        quint64 serial;
        bool isUnread;
    };
    QList<Copy> copies;
};
FieldsState &fieldsState();
inline FieldSet &fields() {
    return fieldsState().set;
}
inline const FieldOwnerContext &fieldOwner() {
    return fieldsState().owner;
}

// Puts everything back at the end of a block that works on another record.
class KeepFieldSet {
public:
    KeepFieldSet() : m_kept(fieldsState()) {}
    ~KeepFieldSet() { fieldsState() = std::move(m_kept); }
    KeepFieldSet(const KeepFieldSet &) = delete;
    KeepFieldSet &operator=(const KeepFieldSet &) = delete;

private:
    FieldsState m_kept;
};

// Whose fields these are: the third part of a standard's id, or the second of a relation's; else the owner
// itself.
QString productOf(const QString &owner);

// --- The current set

// Throws where there is none.
Field &field(int index);
// The first field of a class; of generic ones (0) the one with that variable, in any letter case. -1: none.
int FindField(int fieldClass, const QString &variable = {});
// replaceAll: the next save deletes first what is stored.
void SetFieldValues(int index, const QStringList &texts, bool replaceAll = false);
void ClearFieldSet();
// What was answered for a field of the current set, or for the one whose place it has taken. Nothing: nobody
// was asked for it.
std::optional<QStringList> answerFor(const Field &field, const FieldAnswers &answers);
// What somebody has entered in the current set since its values were read.
FieldAnswers enteredAnswers();
// Texts of one field as they can be compared: without empty ones, in any order.
QStringList comparable(QStringList texts);

// Copies for later: PopFieldSet makes the latest the current set again, and a save finds there the
// definitions that a standard's fields are moved to. A holder, such as a window that stays open, has one copy
// at most.
void PushFieldSet(const void *holder = nullptr);
void PopFieldSet();
void ClearFieldSetStack();
FieldSet *pushedFieldSet(); // the latest; nullptr without one

// --- Reading

// The definitions and the values, in two queries. True: one of the values is a link.
bool PrepareOwnerFields(const FieldsRequest &request);
// What PrepareOwnerFields couldn't read is read now, also for the copies of the set. False: no answer again.
bool ReadMissingFields();
void SetFieldOwner(const FieldsRequest &request); // without reading anything

void LoadOwnerFieldDefs(const QString &definitions, const QString &owner, const QString &owner2, int kind,
                        const QString &machine = {});
// For who only reads: the same as a set of its own. Empty without an answer.
FieldSet ownerFieldDefs(const QString &definitions, const QString &owner, const QString &owner2, int kind,
                        const QString &machine = {});
// Each variable of the table once.
void LoadAllFieldDefs(const QString &definitions, int kind, bool withButtons);

struct ValueLoad {
    bool matching = false; // only values of fields that the set has; else a field is added for each other one
    bool keep = false;     // behind the values that are there
    bool fillDefaults = false;
    // A record of another product now has that one's proposals where nobody has entered anything else.
    bool proposesAnew = false;
};
// The values of one record. True: one of them is a link.
bool LoadFieldValues(const QString &definitions, const QString &values, const QString &record,
                     const ValueLoad &load = {});
// Into any set; it is empty without an answer.
bool ReadFieldValuesInto(FieldSet &set, const QString &definitions, const QString &values,
                         const QString &record, const ValueLoad &load = {});
// The same for many records in one query: the set with the values of each. Throws without an answer.
QHash<QString, FieldSet> ReadFieldValuesOf(const QStringList &records, const FieldSet &set,
                                           const QString &definitions, const QString &values);

} // namespace modFields
