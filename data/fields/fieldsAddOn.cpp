/*
 * Calls a library that may be installed beside the program to answer button fields and to
 * calculate values. Both calls go the same way: create finds the library and makes the object, the
 * setters tell it about the machine, and then its main function runs. Exceptions derived from
 * std::exception end here as a text that names the step reached, so callers see only a result or a
 * failure.
 */
#include "data/fields/fieldsAddOn.h"

#include "core/lang/VarnekLan.h"
#include "core/system/RunTimeError.h"
#include "data/people/Shif.h"
#include "platform/addons.h"

#include <memory>

using namespace Qt::StringLiterals;

namespace modFieldsGen {
namespace {

const QString addOnName = u"tarskZ9Fields"_s;

template <typename Object>
std::unique_ptr<Object> create(const char *function) {
    // Goes into the RunTimeError as its number, whether the library or only the function is
    // missing.
    constexpr int cannotCreate = 429;
    QString reason = u"tarskZ9Fields is not installed"_s;
    const QString library = addons::find(addOnName);
    const QFunctionPointer make = library.isEmpty() ? nullptr : addons::resolve(library, function, reason);
    if (!make)
        throw RunTimeError(cannotCreate, reason);
    // The cast can't be checked: the function named must return exactly the Object type of the
    // template, as CreateUDL does for FieldsUDL. From here on the unique_ptr owns the object and
    // deletes it, also when a later call throws.
    return std::unique_ptr<Object>(reinterpret_cast<Object *(*)()>(make)());
}

QString failure(const QString &operation, int step, const std::exception &error) {
    return u"Error in %1 in line %2:%3"_s.arg(operation).arg(step).arg(QString::fromUtf8(error.what()));
}

} // namespace

bool hasAddOn() {
    return !addons::find(addOnName).isEmpty();
}

bool FieldButtonClick(const QString &machine, const QString &shiftDateTime, QString values, QString &text) {
    // Values that are empty or begin with a blank have no first word. The add-on isn't loaded
    // then, and the text stays as it was.
    if (values.section(u' ', 0, 0).isEmpty())
        return false;
    // The step is raised before each call, so that the failure text names the call that threw: 50
    // is the creation, 60 the machine.
    int step = 50;
    try {
        const auto addOn = create<FieldsUDL>("CreateUDL");
        step = 60;
        addOn->setProcess_Id(machine);
        step = 70;
        addOn->setShift_DateTime(shiftDateTime);
        step = 80;
        return addOn->Main(text, values);
    } catch (const std::exception &error) {
        text = failure(u"FieldButtonClick"_s, step, error);
        return false;
    }
}

std::optional<QString> FieldCalculate(const QString &machine, QString variable, QString proposal) {
    QString result;
    QString reason;
    int step = 10;
    try {
        const auto addOn = create<FieldsCalculator>("CreateCalculator");
        if (!machine.isEmpty()) {
            step = 40;
            addOn->setProcess_Id(machine);
            step = 50;
            const QString shift = Shif::PresentPeriod(machine).shift;
            // The add-on hears of a shift only when there is one at present.
            if (!shift.isEmpty())
                addOn->setShift_Id(shift);
        }
        step = 60;
        // When the add-on declines, its own reason goes to the user; after an exception the
        // failure text takes its place. Both ways end without a result.
        if (addOn->Calculate(result, reason, proposal, variable))
            return result;
    } catch (const std::exception &error) {
        reason = failure(u"FieldCalculate"_s, step, error);
    }
    VarnekLan::ShowMessage(u"79"_s, reason);
    return std::nullopt;
}

} // namespace modFieldsGen
