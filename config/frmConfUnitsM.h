// The units of measure that machines count in, in the order in which lists show them.
#pragma once
#include "config/ConfigurationOf.h"
#include "data/record/Units.h"

class frmConfUnitsM : public ConfigurationOf<Units> {
    Q_OBJECT
public:
    frmConfUnitsM();

protected:
    QString usersOf(const Units &unit) const override;

private:
    ui::Label *lblDesc = nullptr;
    ui::TextBox *txtId = nullptr;
};
