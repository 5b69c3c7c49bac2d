#include "config/frmConfCalc.h"
#include "core/common/Evaluator.h"
#include "core/ui/gridBars.h"

using namespace Qt::StringLiterals;

namespace {

// A comma list without blanks around its elements.
void tidy(QString &list) {
    QStringList elements = list.split(u',');
    for (QString &element : elements)
        element = element.trimmed();
    list = elements.join(u',');
}

} // namespace

frmConfCalc::frmConfCalc()
    : ConfigurationOf(u"frmConfCalc"_s,
                      {.record = "ecalc",
                       .columns = {"grtCalcs",
                                   {{"10AL", &Calcs::Id},
                                    {"30AL", &Calcs::Vars},
                                    {"30AL", &Calcs::Units},
                                    {"50AL", &Calcs::Alg}}},
                       .isBefore = [](const Calcs &a, const Calcs &b) { return a.Id < b.Id; }}) {
    using namespace layout;
    buildFrame({
        .title = u"CalcsTypes"_s,
        .helpPage = u"confcalc.html"_s,
        .records = records("mshCalcs"),
        .entries = {row({
                        field(label(lblName, "lblName").key(u"lblCod"_s), text(txtId, "txtId")).width(208),
                        field(label(lblVariables, "lblVariables"), text(txtVars, "txtVars")),
                        field(label(lblUnits, "lblUnits"), text(txtUnits, "txtUnits")),
                    }),
                    field(label(lblAlg, "lblAlg"), text(txtAlg, "txtAlg"))},
    });
    m_entries.text(txtId, &Calcs::Id, "lblCod", {.mandatory = true, .isId = true})
        .text(txtVars, &Calcs::Vars, "lblVariables", {.mandatory = true})
        .text(txtUnits, &Calcs::Units, "lblUnits", {.mandatory = true})
        .text(txtAlg, &Calcs::Alg, "lblAlg", {.mandatory = true});
}

bool frmConfCalc::mayStore(Calcs &typed, const Calcs *) const {
    tidy(typed.Vars);
    tidy(typed.Units);
    if (typed.Units.count(u',') != typed.Vars.count(u','))
        return refuse(txtUnits, u"UnitsNumberWrong"_s);
    for (ui::TextBox *box : {txtVars, txtUnits, txtAlg}) {
        if (!checkCharacters(box, u"CodAlgorit"_s))
            return false;
    }
    return checkFormula(typed);
}

// Tried with 1 for each variable. A division by zero then says nothing about other values.
bool frmConfCalc::checkFormula(const Calcs &typed) const {
    const QStringList ones(typed.Vars.count(u',') + 1, u"1"_s);
    double result = 0;
    QString error;
    const int code =
        Evaluator().Evaluate(modCommon::FillQuotedNames(typed.Alg, typed.Vars, ones), result, error);
    if (!typed.Alg.contains(u'=') && (code == Evaluator::NoError || code == Evaluator::DivisionByZero))
        return true;
    modGUI_Uti::SafeSetFocus(txtAlg);
    VarnekLan::ShowMessage(u"ALG_SYNTAXERROR"_s, typed.Vars.section(u',', 0, 0));
    return false;
}

QString frmConfCalc::usersOf(const Calcs &calculation) const {
    return usersOf::calculation(calculation.Id);
}
