/*
 * Gives the base window the columns, entries and checks for an outline of codes on levels 1 to 3.
 * A code has a description in several languages but only one box for it, so the descriptions are
 * kept in m_descriptions beside the bound entries. entriesShown takes them from the shown code,
 * mayStore puts them into the typed one, and isEdited compares the two.
 */
#include "config/frmConfSPCIssues.h"
#include "app/choices.h"
#include "data/recordTexts.h"

using namespace Qt::StringLiterals;

frmConfSPCIssues::frmConfSPCIssues()
    : ConfigurationOf(
          u"frmConfSPCIssues"_s,
          {.record = "ESPCi",
           .columns = {"grtSPCIssues",
                       {{"0NL", &Spci::Order},
                        {"3AL", &Spci::Level},
                        {"4AL", &Spci::Id},
                        {"30AL", [](const Spci &code) { return code.DescByLang(program().person.Lang); }},
                        {"8AL", [](const Spci &code) { return modMain::GetSPCItemTypeText(code.iType); }}}},
           .isTitle = [](const Spci &code) { return code.iType == Spci::Title; }}) {
    using namespace layout;
    buildFrame({
        .title = u"SPCi"_s,
        .helpPage = u"confspcissues.html"_s,
        .records = records("mshSPCIssues"),
        .entries = {row({field(label(lblCode, "lblCode"), text(txtId, "txtId")).width(208),
                         field(label(lblLevel, "lblLevel"), text(txtLevel, "txtLevel")).width(96),
                         field(label(lblType, "lblType"), combo(cmbSPCiType, "cmbSPCiType"))}),
                    field(label(lblDesc, "lblDesc"),
                          row({combo(cmbLang, "cmbLang", 76), text(txtDescription, "txtDescription")}))},
        .hasOrder = true,
    });
    constexpr int deepest = 3;
    m_entries.text(txtId, &Spci::Id, "Code", {.mandatory = true, .isId = true})
        .number(txtLevel, &Spci::Level, "Level", {.mandatory = true, .min = 1, .max = deepest})
        .choice(cmbSPCiType, &Spci::iType);
    connectDescription(txtDescription, cmbLang, m_descriptions);
}

QList<Spci> frmConfSPCIssues::readAll() {
    // Stays set to the end of the method, so the codes are read in the filling state as well.
    const ScopedValue filling(m_isFilling, true);
    modGUI_Uti::FillLanguageCombo(cmbLang);
    cmbSPCiType->clear();
    modGUI_Uti::FillSPCItemTypeList(cmbSPCiType);
    return ConfigurationOf::readAll();
}

Spci frmConfSPCIssues::newRecord() const {
    Spci code;
    // The lowest level that the entry accepts.
    code.Level = 1;
    return code;
}

bool frmConfSPCIssues::mayStore(Spci &typed, const Spci *former) const {
    takeInCapitals(typed);
    // Replaces only the descriptions; code, level and type stay as the entries gave them. Without
    // this line, typed descriptions would not reach the record.
    static_cast<Descriptions &>(typed) = m_descriptions;
    // Only for a new code: a changed one keeps the other languages as m_descriptions has them.
    if (!former)
        fillOthers(typed, cmbLang, shown());
    return checkDescriptions(txtDescription, cmbLang, typed, former);
}

void frmConfSPCIssues::entriesShown() {
    m_descriptions = shown();
    showDescription(txtDescription, cmbLang, m_descriptions);
}

bool frmConfSPCIssues::isEdited() const {
    // The base class knows the bound entries only, so a change in a description has to be found
    // here.
    return !record::isSame<Descriptions>(m_descriptions, shown()) || ConfigurationOf::isEdited();
}

QString frmConfSPCIssues::usersOf(const Spci &code) const {
    return usersOf::measureIssue(code.Id);
}
