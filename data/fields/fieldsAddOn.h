// The add-on that a customer may put beside the program: it answers button fields and calculates values.
#pragma once
#include <QString>
#include <optional>

// What the add-on implements. It may change the texts.
class FieldsUDL {
public:
    virtual ~FieldsUDL() = default;
    virtual void setProcess_Id(const QString &machine) = 0;
    virtual void setShift_DateTime(const QString &dateTime) = 0;
    virtual bool Main(QString &text, QString &values) = 0;
};
class FieldsCalculator {
public:
    virtual ~FieldsCalculator() = default;
    virtual void setProcess_Id(const QString &machine) = 0;
    virtual void setShift_Id(const QString &shift) = 0;
    virtual bool Calculate(QString &result, QString &error, QString &proposal, QString &variable) = 0;
};
// What its library tarskZ9Fields exports. The caller deletes the object.
extern "C" {
FieldsUDL *CreateUDL();
FieldsCalculator *CreateCalculator();
}

namespace modFieldsGen {

bool hasAddOn(); // beside the program
// For a press on a button field: the values tell the add-on what to do, the text is its answer, or why there
// is none.
bool FieldButtonClick(const QString &machine, const QString &shiftDateTime, QString values, QString &text);
// The user is told when there is no result.
std::optional<QString> FieldCalculate(const QString &machine, QString variable, QString proposal);

} // namespace modFieldsGen
