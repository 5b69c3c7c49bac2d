#include "config/frmConfComb.h"
#include "core/common/Evaluator.h"
#include "core/lang/confirmDeletion.h"
#include "core/ui/gridBars.h"

using namespace Qt::StringLiterals;

frmConfComb::frmConfComb()
    : ConfigurationOf(u"frmConfComb"_s, {.record = "Value",
                                         .columns = {{"lblValue", "50AL", &Comv::Val}},
                                         .isBefore = std::less<ListValue>()}) {
    using namespace layout;
    buildFrame({
        .title = u"lblComb"_s,
        .helpPage = u"comboconf.html"_s,
        .records = records("mshComv"),
        .entries = {row({field(label(lblName, "lblName").key(u"lblCod"_s), text(txtId, "txtId")).width(208),
                         field(label(lblDesc, "lblDesc"), text(txtDesc, "txtDesc"))}),
                    field(label(lblValue, "lblValue"), text(txtVal, "txtVal"))},
        .others = {more(cmdDelItem, "cmdDelItem", IC_Delete_Doc, 152)},
    });
    txtId->setMaxLength(32);
    txtDesc->setMaxLength(255);
    txtVal->setMaxLength(255);
    m_listEntries.text(txtId, &Comb::Id, "lblCod", {.mandatory = true, .isId = true})
        .text(txtDesc, &Comb::Desc, "lblDescription", freeText);
    m_entries.text(txtVal, &Comv::Val, "lblValue");
    connect(cmdDelItem, &TarskButton::clicked, this, &frmConfComb::deleteList);
}

void frmConfComb::ShowIt(ui::Form *returnTo, const Opening &opening) {
    m_opening = opening;
    m_stored = {};
    if (!opening.list.isEmpty() && !record::loadById(opening.list, m_stored)) {
        VarnekLan::ShowMessage(wasAnswered() ? u"RecordNotFound"_s : u"DatabaseAway"_s);
        return;
    }
    {
        const ScopedValue filling(m_isFilling, true);
        m_listEntries.show(m_stored);
    }
    txtId->setEnabled(m_stored.Id.isEmpty());
    cmdDelItem->setEnabled(!m_stored.Id.isEmpty());
    ConfigurationWindow::ShowIt(returnTo);
}

static QString idOf(const Comv &value) {
    return u'=' + QString::fromLatin1(value.Val.toUtf8().toHex());
}

QList<ListValue> frmConfComb::readAll() {
    QList<ListValue> values;
    for (const QString &text : Comv::Load(m_stored.Id)) {
        ListValue value;
        value.Val = text;
        value.Id = idOf(value);
        if (values.isEmpty() || values.last().Id != value.Id)
            values << value;
    }
    return values;
}

// --- What was typed

bool frmConfComb::takeList(Comb &typed) const {
    return m_listEntries.take(typed) && checkSeparators(m_listEntries) &&
           checkCharacters(txtDesc, u"CodAlgorit"_s);
}

bool frmConfComb::mayStore(ListValue &typed, const ListValue *) const {
    Comb list = m_stored;
    if (!takeList(list) || !checkCharacters(txtVal, u"CodAlgorit"_s) ||
        (!m_opening.variable.isEmpty() && !checkCondition(typed.Val)))
        return false;
    typed.Id = idOf(typed);
    return true;
}

// Tried with 1. A division by zero then says nothing about other numbers.
bool frmConfComb::checkCondition(const QString &condition) const {
    const QString &variable = m_opening.variable;
    if (!condition.contains(u'"' + variable + u'"', Qt::CaseInsensitive)) {
        modGUI_Uti::SafeSetFocus(txtVal);
        VarnekLan::ShowMessage(u"ExpressionFieldName"_s, variable);
        return false;
    }
    double result = 0;
    QString error;
    const int code =
        Evaluator().Evaluate(modCommon::FillQuotedNames(condition, variable, {u"1"_s}), result, error);
    return code == Evaluator::NoError || code == Evaluator::DivisionByZero ||
           refuse(txtVal, u"ExpressionSyntaxError"_s);
}

bool frmConfComb::hasChanges() const {
    return ConfigurationOf::hasChanges() || m_listEntries.differsFrom(m_stored);
}

// --- Saving

void frmConfComb::accept() {
    m_typed = m_stored;
    if (!takeList(m_typed))
        return;
    if (m_stored.Id.isEmpty() && edb().ExistsRecordById(u"Comb"_s, m_typed.Id)) {
        modGUI_Uti::SafeSetFocus(txtId);
        VarnekLan::ShowMessage(u"REPE"_s, VarnekLan::TranslateText(u"lblComb"_s));
        return;
    }
    if (!mayDropEntries() || !save())
        return;
    m_stored = m_typed;
    leave();
}

// For the database letter case doesn't tell values apart: all are written anew, with those that others have
// added meanwhile.
bool frmConfComb::store(const Changes &changes, QString &reason) {
    const QString &id = m_typed.Id;
    const bool isThere = !m_stored.Id.isEmpty() && edb().ExistsRecordById(u"Comb"_s, id);
    if (!(isThere ? Comb::Modify(id, m_typed.Desc, &reason) : Comb::Insert(id, m_typed.Desc, &reason)))
        return false;
    QStringList values = Comv::Load(id);
    requireAnswer();
    for (const ListValue &gone : changes.removed)
        values.removeAll(gone.Val);
    for (const ListValue &added : changes.added)
        values << added.Val;
    values.removeDuplicates();
    values.sort();
    return Comv::Delete(id, &reason) && std::ranges::all_of(values, [&](const QString &value) {
               return Comv::Insert(id, value, &reason);
           });
}

// Without it nobody could fill in the fields that offer it.
void frmConfComb::deleteList() {
    const QString id = m_stored.Id;
    try {
        if (const QString users = usersOf::valueList(id); !users.isEmpty())
            return tellUsed(u"lblComb"_s, users);
    } catch (const RunTimeError &) {
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
        return;
    }
    if (!VarnekLan::ConfirmsDeletion({id}))
        return;
    QString reason;
    if (!runInTransaction([&] { return Comv::Delete(id, &reason) && Comb::Delete(id, &reason); }, &reason)) {
        record::tellRefused(VarnekLan::TranslateText(u"lblComb"_s), reason);
        return;
    }
    m_stored = {};
    leave();
}

void frmConfComb::leave() {
    ConfigurationOf::leave();
    if (m_opening.edited)
        m_opening.edited(m_stored.Id);
}
