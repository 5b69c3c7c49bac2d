// Changes and deletes productions that are stored, with all that hangs on them: materials and their fields,
// consumption, the quantities of orders, and what the ERP system knows. Each record is changed as a whole or
// not at all. The person is told of what fails.
#pragma once
#include "data/fields/Calcs.h"
#include "data/fields/fieldTexts.h"
#include "data/fields/newFieldValues.h"
#include "data/record/Tspr.h"

#include <functional>
#include <optional>

struct ListedProduction;

// Reads the record behind a row of a list. Whatever is then changed or deleted is what the person has seen,
// or the person was told.
enum class Present { AsListed, Changed, Unknown };
Present readPresent(const ListedProduction &listed, Tspr &stored);

// The order of pieces that are corrected to another product: those without one go to the order that was
// making it then. Throws when that can't be asked.
QString OrderAsCorrected(const Tspr &before, const QString &product, const QString &stamp);

// New values of a record's fields.
struct ChangedFields {
    std::function<bool()> store;
    modFields::FieldsByClass forErp;
};
// Asks for them in place of those that the record has. Nothing: the person has left.
std::optional<ChangedFields> EnterFieldsAnew(const modFieldsGen::NewValuesRequest &request);
// The current set, as it is entered for the record. Another product has its own definitions, and proposes its
// own values in place of those that the former one did; what people have entered stays. Throws when they
// can't be read.
ChangedFields CurrentFieldsFor(const Tspr &after, const Tspr &before, const QString &standard = {});
// The calculation reads the fields as they are stored: the new ones are stored for a moment and taken back.
// False: one of both steps failed, and the person was told.
bool CalculateWith(const std::optional<ChangedFields> &fields, const std::function<bool()> &calculate);

struct ChangedProduction {
    Tspr before; // as it is stored
    Tspr after;
    int prodTypeBefore = 0;
    int prodType = 0;
    std::optional<ChangedFields> fields; // else they stay
    bool isReported = false;             // the ERP system hears of it
    bool evenIfRefused = true;           // by the ERP system: the person is told
};
// Sets the total of `after`. Formula and factors may be others than when it was recorded: other quantities,
// another product or other fields change the total as far as today's calculation differs between both. False:
// it can't be calculated, and the person was told.
bool CountAnew(ChangedProduction &change, const Calcs &calculation, bool hasOtherFields);
// The same for another product alone, whose fields are stored on the way: the calculation reads them.
// Nothing: it can't be calculated.
std::optional<double> CountedAs(const Tspr &record, const QString &product, const Calcs &calculation,
                                const std::function<bool()> &storeFields);

// Who, when, the message about a refusal and the id of the ERP system are added to `after`.
enum class ChangeResult { Changed, NotChanged, RefusedByErp };
ChangeResult RewriteProduction(ChangedProduction &change);

// A change of product went on to the linked machines. What was a mistake here was one there, too, and what
// began at another time: without a time it is deleted. Where they have made something since, it stays.
void CorrectLinkedMachines(const Tspr &mistaken, const QString &stamp);

enum class DeleteResult {
    Deleted,
    Kept, // the ERP system blocks changes of what it knows
    Failed
};
DeleteResult DeleteProduction(const Tspr &record, int prodType, bool isReported);
