/*
 * Edits the periods that can be shown, in order of their minutes, and keeps terminals on the
 * period they had when the list changes. The base class runs the list and the saving; the
 * functions here add what is special to periods. A period is either rolling or tied to a shift,
 * and the tick for this decides whether the shift can be chosen. Storing compares the list of
 * codes before and after, because terminals refer to places in it.
 */
#include "config/frmConfPeri.h"
#include "data/machine/Devi.h"
#include "data/people/Shif.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int mostPeriods = 5; // that the main window offers

} // namespace

frmConfPeri::frmConfPeri()
    : ConfigurationOf(u"frmConfPeri"_s,
                      {.record = "EInterval",
                       .columns = {"grtPeriods",
                                   {{"8AL", &Peri::Id},
                                    {"12NR", &Peri::Min},
                                    {"2NL", &Peri::Nat, &asTick},
                                    {"5AL", &Peri::Id_Shift}}},
                       .isBefore = [](const Peri &a, const Peri &b) { return a.Min < b.Min; }}) {
    using namespace layout;
    buildFrame({
        .title = u"Intervals"_s,
        .helpPage = u"confperi.html"_s,
        .records = records("grtPeriods", "grdPeriods"),
        .entries = {row({field(label(lblCod, "lblCod"), text(txtId, "txtId")).width(144),
                         field(label(lblMin, "lblMin"), text(txtMin, "txtMin")).width(144),
                         unlabelled(check(chkNat, "chkNat"))}),
                    field(label(lblShift, "lblShift"), combo(cmbShift, "cmbShift")).width(296)},
    });
    txtId->setMaxLength(8);
    // Ten characters hold 2147483647, the largest number allowed below.
    txtMin->setMaxLength(10);
    m_entries.text(txtId, &Peri::Id, "lblCod", {.mandatory = true, .isId = true})
        .number(txtMin, &Peri::Min, "lblMin",
                {.mandatory = true, .min = 0, .max = std::numeric_limits<qint32>::max()})
        .check(chkNat, &Peri::Nat)
        .code(cmbShift, &Peri::Id_Shift);
    connect(chkNat, &ui::Widget::clicked, this, &frmConfPeri::applyNature);
}

void frmConfPeri::ShowIt(ui::Form *returnTo) {
    const QList<Shif> shifts = record::load<Shif>({.table = u"Shif"_s, .orderBy = u"Id"_s});
    // An empty list counts as having no shifts only if the query was answered.
    if (wasAnswered() && shifts.isEmpty()) {
        VarnekLan::ShowMessage(u"WarnFirstShifts"_s);
        return;
    }
    {
        const ScopedValue filling(m_isFilling, true);
        cmbShift->clear();
        for (const Shif &shift : shifts)
            cmbShift->addItem(shift.Id + u'-' + shift.Desc);
        cmbShift->setListIndex(0);
    }
    ConfigurationWindow::ShowIt(returnTo);
}

// The next one often resembles the one before.
Renamable<Peri> frmConfPeri::newRecord() const {
    Period period;
    period.Nat = chkNat->isTicked() ? Peri::Rolling : 0;
    // The list shows code, dash and description, so the code is what stands before the first dash:
    // N-Night gives N.
    period.Id_Shift = cmbShift->text().section(u'-', 0, 0);
    return period;
}

void frmConfPeri::entriesShown() {
    // A negative row means a new record, whose minutes begin blank instead of showing 0.
    if (m_shownRow < 0)
        txtMin->setText({});
    applyNature();
}

// Tick and shift are carried over to a new record, so they alone do not make it edited; a code or
// minutes must be typed.
bool frmConfPeri::isEdited() const {
    return ConfigurationOf::isEdited() &&
           !(m_shownRow < 0 && txtId->text().isEmpty() && txtMin->text().isEmpty());
}

void frmConfPeri::applyNature() {
    lblShift->setEnabled(!chkNat->isTicked());
    cmbShift->setEnabled(!chkNat->isTicked());
}

bool frmConfPeri::mayStore(Period &typed, const Period *) const {
    takeInCapitals(typed);
    // A rolling period needs no shift; any other is refused without one.
    return typed.Nat == Peri::Rolling || !typed.Id_Shift.isEmpty() || refuseMissing(cmbShift);
}

void frmConfPeri::insertRecord() {
    Period typed = newRecord();
    // With five periods in the list a sixth is refused, but its entries are checked first, so that
    // their own errors are told before the limit.
    if (list().size() < mostPeriods)
        ConfigurationOf::insertRecord();
    else if (take(typed, nullptr))
        VarnekLan::ShowMessage(u"OnlyPeriods"_s, QString::number(mostPeriods));
}

// Terminals begin with the period at a place of the list: they keep theirs, or show the shift when it is
// gone.
bool frmConfPeri::store(const Changes &changes, QString &reason) {
    QStringList before = Peri::LoadId();
    requireAnswer();
    for (const Period &added : changes.added) {
        // Puts the new code in the former place, so that a renamed period is found again below.
        if (added.isRenamed())
            std::ranges::replace(before, added.storedId, added.Id);
    }
    if (!ConfigurationOf::store(changes, reason))
        return false;
    const QStringList now = Peri::LoadId();
    // An unanswered list must not pass for an empty one: that would turn these terminals to the
    // shift.
    requireAnswer();
    constexpr int first = 2;
    const QList<Devi> terminals = record::load<Devi>({.table = u"Devi"_s, .where = u"PeriodToShow>=2"_s});
    requireAnswer();
    return std::ranges::all_of(terminals, [&](const Devi &terminal) {
        Devi moved = terminal;
        // Value 2 stands for the first place. If A, B, C becomes A, C, a terminal with 4 showed C,
        // now at index 1, and gets 3. One with 3 showed B, which is not found: 2 - 1 gives 1.
        moved.PeriodToShow = quint8(first + now.indexOf(before.value(terminal.PeriodToShow - first)));
        return moved.PeriodToShow == terminal.PeriodToShow ||
               record::sendUpdate<Devi>(terminal.Id, record::changedAssignments(terminal, moved), &reason);
    });
}
