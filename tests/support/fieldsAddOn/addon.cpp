// The add-on for user-defined fields as a customer would deliver it: tells what it was given.
#include "data/fields/fieldsAddOn.h"

#include <stdexcept>

using namespace Qt::StringLiterals;

namespace {

// Collects its input in the order of the calls, so the answer shows that order too: machine "M1",
// time "T" and values "v" give "M1 T v".
struct UDL : FieldsUDL {
    void setProcess_Id(const QString &machine) override { m_given += machine; }
    void setShift_DateTime(const QString &dateTime) override { m_given += u' ' + dateTime; }
    bool Main(QString &text, QString &values) override {
        if (values == "fail"_L1)
            throw std::runtime_error("broken");
        text = m_given + u' ' + values;
        return true;
    }
    QString m_given;
};

struct Calculator : FieldsCalculator {
    void setProcess_Id(const QString &machine) override { m_machine = machine; }
    void setShift_Id(const QString &) override {}
    // Fills result and error in both cases, so the return value alone tells whether it worked. It
    // is false just for the variable "SCALE".
    bool Calculate(QString &result, QString &error, QString &proposal, QString &variable) override {
        result = m_machine + u' ' + variable + u' ' + proposal;
        error = u"no scale"_s;
        return variable != "SCALE"_L1;
    }
    QString m_machine;
};

} // namespace

// C linkage keeps the name unmangled, so that it can be looked up in the library. Nothing here
// deletes the object; that is left to the caller.
extern "C" Q_DECL_EXPORT FieldsUDL *CreateUDL() {
    return new UDL;
}
extern "C" Q_DECL_EXPORT FieldsCalculator *CreateCalculator() {
    return new Calculator;
}
