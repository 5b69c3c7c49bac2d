/*
 * Edits the user-defined fields of one owner, or of several tasks as if they were one, and keeps
 * the other entries in line with the type of the field. ShowIt() settles the table and the owners
 * first, because the lists, the reading and new records depend on them. A row stands for one
 * definition per owner: its ids and owners run in parallel, and insert(), update() and remove()
 * take it apart again. applyType() runs whenever entries are shown and after clicks on the type or
 * on the boxes a type can force. Deleting a field goes through mayTouchValues(), which asks if
 * values are recorded.
 */
#include "config/frmConfFields.h"
#include "config/frmConfComb.h"
#include "config/frmConfFiFi.h"
#include "data/fields/Calcs.h"
#include "data/fields/Comb.h"
#include "data/fields/fieldChanges.h"

using namespace Qt::StringLiterals;

namespace {

// Upper limit for the typed maximum length, and the length a new field starts with.
constexpr int longestValue = 341;
// Positions in the constructor's columns, counted from 0: useText is the seventh, classText the
// ninth. A column inserted before them shifts both numbers.
enum Column { UseColumn = 6, ClassColumn = 8 };
// Id_Comb_Update() adds the entries in this order, so real lists start at position 2.
enum ValueList { NoList, NewList, FirstValueList }; // in cmbId_Comb

// Also takes positions of cmbFType, since they are the codes of the value types.
bool isNumber(int type) {
    using enum VarnekUtiCommon::ValueType;
    return type == NumberValue || type == DigitsValue || type == PercentValue;
}

// Builds one key per code, filled up with zeros: code 7 with width 3 gives "VAL_TYPE007", code 4
// with width 1 gives "MandatMTP4".
QStringList numberedTexts(const QString &key, int width) {
    return VarnekUti::textsOfCodes([&](int code) {
        return VarnekLan::TranslateText(key + QString::number(code).rightJustified(width, u'0'));
    });
}

// One task on several machines.
QString nameOfTasks(const QStringList &ids) {
    // The part before the first hyphen is the machine, the rest the task: "M1-T7" and "M2-T7"
    // become "T7: M1, M2". The task is read from the first id only, so the list must not be empty
    // and the ids have to share it.
    QStringList machines;
    for (const QString &id : ids)
        machines << id.section(u'-', 0, 0);
    return ids.first().section(u'-', 1) + u": "_s + machines.join(u", "_s);
}

} // namespace

frmConfFields::frmConfFields()
    : ConfigurationOf(u"frmConfFields"_s, {.record = "eField",
                                           .columns = {"grtFields",
                                                       {{"10AL", &OwnedField::Var},
                                                        {"15AL", &OwnedField::Desc},
                                                        {"15AL", &OwnedField::Values},
                                                        {"8AL", &OwnedField::typeText},
                                                        {"6AL", &OwnedField::mandatoryText},
                                                        {"18AL", &OwnedField::Id_Comb},
                                                        {"8AL", &OwnedField::useText},
                                                        {"10AL", &OwnedField::Id_Calc},
                                                        {"10AL", &OwnedField::classText},
                                                        {"8NL", &OwnedField::MaxLength},
                                                        {"2AL", &OwnedField::Calculated, &asTick},
                                                        {"2AL", &OwnedField::Locked, &asTick},
                                                        {"2AL", &OwnedField::Inherits, &asTick}}}}) {
    // Makes the controls, which are null until then; the entries and the connections below need
    // them.
    describe();
    bindEntries();
    connect(cmbFType, &ui::Widget::clicked, this, &frmConfFields::applyType);
    // What the type demands stays ticked.
    connect(chkCalculated, &ui::Widget::clicked, this, &frmConfFields::applyType);
    connect(chkLocked, &ui::Widget::clicked, this, &frmConfFields::applyType);
    connect(cmbId_Comb, &ui::Widget::clicked, this, [this] {
        // While the program fills the box, m_isFilling keeps the entry for a new list from opening
        // the other window. The box returns to blank first, so that this entry does not stay
        // chosen as if it were a list.
        const int choice = cmbId_Comb->listIndex();
        cmdEdit->setEnabled(choice >= FirstValueList);
        if (!m_isFilling && choice == NewList) {
            cmbId_Comb->setListIndex(NoList);
            editValueList({});
        }
    });
    connect(cmdEdit, &TarskButton::clicked, this, [this] { editValueList(cmbId_Comb->text()); });
    connect(cmdRelations, &TarskButton::clicked, this, &frmConfFields::showRelations);
}

void frmConfFields::describe() {
    using namespace layout;
    const Item valueList = row({
        combo(cmbId_Comb, "cmbId_Comb"),
        button(cmdEdit, "cmdEdit", IC_Edit, 44).key({}).tip(u"cmdEdit"_s).disabled(),
    });
    buildFrame({
        .title = u"Fields"_s,
        .helpPage = u"conffields.html"_s,
        .owner = {column({label(lblParentTable, "lblParentTable").key({}),
                          label(lblFieldParent, "lblFieldParent", 26).key({}).letters(15, QFont::DemiBold)})
                      .spacing(2)},
        .records = records("mshFields"),
        .entries =
            {row({
                 field(label(lblVariable, "lblVariable"), text(txtVar, "txtVar")).width(160),
                 field(label(lblDescription, "lblDescription").key(u"lblDesc"_s), text(txtDesc, "txtDesc")),
                 field(label(lblType, "lblType"), combo(cmbFType, "cmbFType")),
                 field(label(lblMaxLength, "lblMaxLength"), text(txtMaxLength, "txtMaxLength")).width(136),
             }),
             row({
                 field(label(lblValue, "lblValue"), text(txtValues, "txtValues")),
                 field(label(lblComb, "lblComb"), valueList),
                 field(label(lblCalculation, "lblCalculation"), combo(cmbId_Calc, "cmbId_Calc")),
                 field(label(lblClass, "lblClass").key(u"lblTUClass"_s), combo(cmbFClass, "cmbFClass")),
             }),
             row({
                 field(label(lblMandat, "lblMandat").key(u"chkMandat"_s), combo(cmbMandat, "cmbMandat")),
                 field(label(lblIO, "lblIO"), combo(cmbIO, "cmbIO")),
             }),
             row({
                 check(chkCalculated, "chkCalculated"),
                 check(chkLocked, "chkLocked"),
                 check(chkInherits, "chkInherits", 192),
                 check(chkStock, "chkStock"),
             })},
        .others = {more(cmdRelations, "cmdRelations", IC_Relations)},
        .hasOrder = true,
    });
}

void frmConfFields::bindEntries() {
    // The variable and the length are mandatory, and the length has to lie between 1 and 341.
    m_entries.text(txtVar, &OwnedField::Var, "lblVariable", {.mandatory = true})
        .text(txtDesc, &OwnedField::Desc, "lblDescription", neededText)
        .number(txtMaxLength, &OwnedField::MaxLength, "lblMaxLength",
                {.mandatory = true, .min = 1, .max = longestValue})
        .text(txtValues, &OwnedField::Values, "lblValue")
        .choice(cmbFType, &OwnedField::FType)
        .choice(cmbMandat, &OwnedField::Mandat)
        .choice(cmbIO, &OwnedField::IO)
        .choice(cmbFClass, &OwnedField::FClass)
        .item(cmbId_Comb, &OwnedField::Id_Comb)
        .item(cmbId_Calc, &OwnedField::Id_Calc)
        .check(chkCalculated, &OwnedField::Calculated)
        .check(chkLocked, &OwnedField::Locked)
        .check(chkInherits, &OwnedField::Inherits)
        .check(chkStock, &OwnedField::Stock);
}

// --- Opening

void frmConfFields::ShowIt(ui::Form *returnTo, OwnerKind kind, const QStringList &owners) {
    m_owners = owners;
    m_table = kind == Tasks ? u"CAuF"_s : u"ProF"_s;
    // The kind is the position in this list and in the one of the captions below. Both follow the
    // order of OwnerKind, so a new kind needs an entry in each.
    m_ownerTable = QStringList{u"Prod"_s, u"MTP2"_s, u"Mach"_s, u"CAut"_s}[kind];
    lblParentTable->setCaption(VarnekLan::TranslateText(
        QStringList{u"Product"_s, u"MEPRelation"_s, u"Machine"_s, u"AutoCTaskOne"_s}[kind]));
    // nameOfTasks() needs at least one id; value(0) gives an empty caption if there is no owner.
    lblFieldParent->setCaption(owners.size() > 1 ? nameOfTasks(owners) : owners.value(0));
    m_flex->setEmptyText(kind == Machine ? VarnekLan::TranslateText(u"MachineFieldsLend"_s) : QString());
    cmbIO->setVisible(kind != Tasks);
    lblIO->setVisible(kind != Tasks);
    {
        // The flag covers only the filling and is restored before the base class opens the window.
        const ScopedValue filling(m_isFilling, true);
        fillLists();
    }
    ConfigurationWindow::ShowIt(returnTo);
    // Only the first warning is told, so that several fields with one do not bring up message
    // after message.
    for (const OwnedField &one : list()) {
        if (const QString warning = one.warning(); !warning.isEmpty()) {
            VarnekLan::ShowMessage(warning, one.Var);
            return;
        }
    }
}

void frmConfFields::fillLists() {
    const auto fill = [](ui::ComboBox *box, const QStringList &items) {
        box->clear();
        box->addItems(items);
    };
    fill(cmbFType, numberedTexts(u"VAL_TYPE"_s, 3));
    fill(cmbIO, numberedTexts(u"FieldUse_"_s, 3));
    fill(cmbFClass, numberedTexts(u"FClass_"_s, 3));
    // Tasks have texts of their own here, so m_table has to be set before the lists are filled.
    fill(cmbMandat, numberedTexts(m_table == u"CAuF" ? u"MandatAutoCtrl"_s : u"MandatMTP"_s, 1));
    Id_Comb_Update({});
    // Position 0 stays blank and means no calculation; applyType() falls back on it. Of each
    // loaded line only the part before the first tab is shown.
    QStringList calculations{QString()};
    for (const QString &calculation : Calcs::Load())
        calculations << calculation.section(u'\t', 0, 0);
    fill(cmbId_Calc, calculations);
}

void frmConfFields::columnsLaidOut() {
    // Width 0 hides both columns for tasks without moving the positions of the others.
    if (m_table == u"CAuF") {
        m_flex->setColWidth(UseColumn, 0);
        m_flex->setColWidth(ClassColumn, 0);
    }
}

// --- Value lists and relations

void frmConfFields::Id_Comb_Update(const QString &list) {
    const ui::WaitCursor wait(this);
    cmbId_Comb->clear();
    cmbId_Comb->addItem({});
    cmbId_Comb->addItem(VarnekLan::TranslateText(u"NewItem"_s));
    cmbId_Comb->addItems(Comb::Load());
    // Looked up after the refilling, since added or deleted lists shift the positions. If the list
    // is not found, max() turns the negative result into 0, the blank entry.
    cmbId_Comb->setListIndex(std::max(0, VarnekUti::FindListItem(list, cmbId_Comb, true)));
}

// Of a number the values are conditions on its variable. Who gives a new list up keeps the former one.
void frmConfFields::editValueList(const QString &list) {
    the<frmConfComb>().ShowIt(
        this, {.list = list,
               .variable = isNumber(cmbFType->listIndex()) ? txtVar->text().trimmed() : QString(),
               .edited = [this](const QString &edited) {
                   // An empty name means that no list was edited. The list of the shown record is
                   // then chosen again, because choosing a new list had set the box to blank.
                   Id_Comb_Update(edited.isEmpty() ? shown().Id_Comb : edited);
               }});
}

void frmConfFields::showRelations() {
    // The other window is given only the name of the table, so changes made here are stored first.
    // If that fails, it does not open.
    if (!hasChanges() || save())
        the<frmConfFiFi>().ShowIt(this, m_table);
}

// --- One field

OwnedField frmConfFields::newRecord() const {
    OwnedField field;
    field.Table = m_table;
    field.Owners = m_owners;
    // max() covers a box without a choice, whose -1 would turn into 255 as a quint8.
    field.Mandat = quint8(std::max(0, cmbMandat->listIndex())); // stays for the next one
    field.MaxLength = longestValue;
    field.Inherits = 1;
    return field;
}

QString frmConfFields::newId() const {
    // One id per owner, in the order of m_owners, which newRecord() gives to the field as well.
    // Two owners give "id1,id2".
    QStringList ids;
    for (qsizetype i = 0; i < m_owners.size(); ++i)
        ids << ConfigurationOf::newId();
    return ids.join(u',');
}

int frmConfFields::placeOf(const OwnedField &, int former) const {
    // A changed field keeps its row. A new one goes right below the shown row: with row 3 shown it
    // becomes row 4.
    return former >= 0 ? former : m_shownRow + 1;
}

// The next field often resembles the one before.
void frmConfFields::choose(int row, Step) {
    // A row behind the end falls back on the last field: with 5 fields, row 5 becomes 4. An empty
    // list gives -1.
    const int chosen = std::min(row, int(list().size()) - 1);
    chooseRow(chosen);
    showEntries(chosen);
}

// What a type needs and what it can't have.
void frmConfFields::applyType() {
    using enum VarnekUtiCommon::ValueType;
    // What a type can't have is set to blank as well as disabled, so that no list or calculation
    // of a former type stays in the record. Ticks that a type forces are not taken back when
    // another type is chosen.
    const int type = cmbFType->listIndex();
    const bool isCalculable = isNumber(type);
    const bool hasList =
        isCalculable || type == ChoiceValue || type == MultipleChoiceValue || type == AutoNumberValue;
    cmbId_Calc->setEnabled(isCalculable);
    cmbId_Comb->setEnabled(hasList);
    cmbMandat->setEnabled(type != ButtonValue);
    if (!isCalculable)
        cmbId_Calc->setListIndex(0);
    if (!hasList)
        cmbId_Comb->setListIndex(0);
    // Comes after the lines that may blank the box, so that it follows the final choice.
    cmdEdit->setEnabled(hasList && cmbId_Comb->listIndex() >= FirstValueList);
    if (type == ButtonValue) {
        chkCalculated->setValue(ui::CheckTicked);
        cmbMandat->setListIndex(0);
    }
    if (type == AutoNumberValue)
        chkLocked->setValue(ui::CheckTicked);
}

// --- Recorded values belong to their definition

// Without it nobody could read them any more.
void frmConfFields::deleteRecord() {
    // A row has to be chosen, as chosen() is dereferenced here.
    if (mayTouchValues(*chosen(), u"FieldHasValues"_s))
        ConfigurationOf::deleteRecord();
}

bool frmConfFields::mayTouchValues(const OwnedField &field, const QString &question) const {
    // A field that is not stored yet keeps the count at 0 and passes without a question. If the
    // count can't be read, the answer is no, because values might be affected unnoticed.
    int values = 0;
    try {
        if (isStored(field))
            values = modFields::CountRecordedValues(m_table, field.ids());
    } catch (const RunTimeError &) { // nobody knows
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
        return false;
    }
    return values == 0 ||
           VarnekLan::ShowMessage(question, field.Desc, QString::number(values)) == VarnekLan::Yes;
}

// A field that was deleted here and is entered again is the same one.
void frmConfFields::takeFormerIds(OwnedField &added) const {
    // Ids and owners grow in step, so that each id stays with its owner. If the removed field had
    // ids "7,8" for owners A and B and the new one is for A, B and C, it gets "7,8" and a fresh id
    // for C. Owners that only the removed field had are kept too.
    QStringList ids, owners;
    for (const OwnedField &removed : changes().removed) {
        if (removed.Var != added.Var)
            continue;
        ids += removed.ids();
        owners += removed.Owners;
    }
    if (ids.isEmpty())
        return;
    for (const QString &owner : std::as_const(added.Owners)) {
        if (owners.contains(owner))
            continue;
        // Calls the base class by name: newId() of this class would return an id for every owner
        // at once.
        ids << ConfigurationOf::newId();
        owners << owner;
    }
    added.Id = ids.join(u',');
    added.Owners = owners;
}

// --- One definition for each owner

bool frmConfFields::remove(const OwnedField &gone, QString *reason) {
    const QStringList ids = gone.ids();
    // Stops at the first definition that is refused and leaves its reason to the caller.
    return std::all_of(ids.begin(), ids.end(),
                       [&](const QString &id) { return record::sendRemoval(m_table, id, reason); });
}

bool frmConfFields::insert(const OwnedField &added, QString *reason) {
    for (qsizetype i = 0; i < added.Owners.size(); ++i) {
        if (!record::sendNew(added.definition(i), reason))
            return false;
    }
    return true;
}

bool frmConfFields::update(const Change &change, QString *reason) {
    // Former and present definitions are paired by position, so both must list the same owners in
    // the same order.
    for (qsizetype i = 0; i < change.now.Owners.size(); ++i) {
        const OwnedField now = change.now.definition(i);
        if (!ConfigurationOf::update({change.former.definition(i), now}, reason))
            return false;
    }
    return true;
}
