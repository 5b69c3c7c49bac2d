/*
 * Edits two percentage targets for each consumption type of one owner. ShowIt stores the owner
 * before the base class opens the window, since the table name, the record keys and the captions
 * all depend on it. readAll refills the list of types and loads the rows whose key begins with the
 * owner's id, and mayStore composes that key again from owner and type.
 */
#include "consumption/frmConfConsAssign.h"
#include "core/db/keyRange.h"
#include "core/ui/gridBars.h"

using namespace Qt::StringLiterals;

frmConfConsAssign::frmConfConsAssign()
    : ConfigurationOf(
          u"frmConfConsAssign"_s,
          {.record = "EConsumption",
           .columns = {"grtConsTarget",
                       {{"10AL", &Target::type}, {"8NR", &Target::Target1}, {"8NR", &Target::Target2}}},
           .isBefore = [](const Target &a, const Target &b) { return a.type < b.type; }}) {
    using namespace layout;
    // The unit label gets an empty key, so its text has to be set after buildFrame.
    const auto percent = [](Item entry, Item unit) {
        return row({std::move(entry), unit.key({}).width(24).height(44).letters(12)}).spacing(6);
    };
    buildFrame({
        .title = u"ConsTarget"_s,
        .helpPage = u"ConsTargetConf.html"_s,
        .owner = {column({label(lblOwner, "lblOwner").key({}),
                          label(lblOwnerId, "lblOwnerId", 26).key({}).letters(15, QFont::DemiBold)})
                      .spacing(2)},
        .records = records("grtConsTarget", "grdConsTarget"),
        .entries =
            {row({
                 field(label(lblCons, "lblCons"), combo(cmbConsumptions, "cmbConsumptions")).width(208),
                 field(label(lblTarget1, "lblTarget1"),
                       percent(text(txtTarget1, "txtTarget1"), label(lblPercent, "lblPercent"))),
                 field(label(lblTarget2, "lblTarget2"),
                       percent(text(txtTarget2, "txtTarget2"), label(lblPercent2, "lblPercent2"))),
             }),
             label(lblHint, "lblHint").key(u"ConsTargetHint"_s)},
    });
    // The label pointers are null before buildFrame, so this can't move above it.
    for (ui::Label *unit : {lblPercent, lblPercent2})
        unit->setCaption(u"%"_s);
    m_entries.item(cmbConsumptions, &Target::type)
        .number(txtTarget1, &Target::Target1, "lblTarget1", {.mandatory = true})
        .number(txtTarget2, &Target::Target2, "lblTarget2", {.mandatory = true});
}

void frmConfConsAssign::ShowIt(ui::Form *returnTo, const ConsumptionOwner &owner) {
    // Must come before the base class's ShowIt, because tableName and readAll work with m_owner.
    m_owner = owner;
    lblOwner->setCaption(owner.kindName());
    lblOwnerId->setCaption(owner.id);
    ConfigurationOf::ShowIt(returnTo);
}

QList<InTableOf<ConsAssign>> frmConfConsAssign::readAll() {
    {
        // The flag is raised for this block alone, so that refilling the list doesn't count as a
        // choice by the user.
        const ScopedValue filling(m_isFilling, true);
        cmbConsumptions->clear();
        cmbConsumptions->addItems(columnTexts({.table = u"CoTy"_s, .fields = u"Id"_s}));
    }
    if (!wasAnswered())
        return {};
    // The dash belongs to the prefix: "M1-" finds "M1-GAS" but not "M12-GAS".
    QList<Target> targets =
        record::load<Target>({.table = tableName(), .where = keyBegins(m_owner.id + u'-')});
    for (Target &target : targets) {
        target.tableCode = tableName();
        // The type is cut out of the key: section 1 of "M1-GAS" is "GAS".
        target.type = target.Id.section(u'-', 1, 1);
    }
    return targets;
}

InTableOf<ConsAssign> frmConfConsAssign::newRecord() const {
    Target target;
    target.tableCode = tableName();
    return target;
}

bool frmConfConsAssign::mayStore(Target &typed, const Target *) const {
    // The inverse of the split in readAll: owner "M1" and type "GAS" give "M1-GAS". With no type
    // chosen, refuseMissing decides the result.
    typed.Id = m_owner.id + u'-' + typed.type;
    return !typed.type.isEmpty() || refuseMissing(cmbConsumptions);
}
