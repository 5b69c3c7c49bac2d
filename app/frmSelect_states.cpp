// The states of a machine as choices, group by group, and what administrators change there.
#include "app/frmSelect.h"
#include "core/common/unjustified.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "core/ui/grids.h"
#include "core/ui/lists.h"
#include "data/machine/Mtp1.h"
#include "data/machine/plannedCalendar.h"
#include "data/machine/standardDeletion.h"
#include "data/people/Pers.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

namespace {

// Decides on one state; titles are not judged here but through what lies below them. A filter
// without a case of its own asks for exactly that type, unless its value lies above Unscheduled:
// then it lets any type through.
bool passes(const frmSelect::States &wanted, const QString &id, int type) {
    if (wanted.explains && id == unjustified)
        return false;
    switch (wanted.filter) {
    case Tius::AllButProduction:
        return type != Tius::Production;
    case 6:
        return type != Tius::Unscheduled;
    case 7:
        return type == Tius::LineStop || type == Tius::Unscheduled;
    default:
        return wanted.filter > Tius::Unscheduled || type == wanted.filter;
    }
}

// The names directly below a title behind which there is something to choose. None: the title is not offered.
QStringList namesBelow(const QList<Tius> &below, const frmSelect::States &wanted, const QString &language) {
    QStringList names;
    if (below.isEmpty())
        return names;
    // The first entry sets the level of the groups. With title A on level 2, passing states a1 and
    // a2 on level 3 and a passing state B on level 2, the result is A, B: a1 brings in A, a2 finds
    // no open group, and B names itself.
    const int level = below.first().Level;
    const Tius *group = nullptr; // not named yet
    for (const Tius &state : below) {
        if (state.Level <= level)
            group = &state;
        if (state.TUType == Tius::Title || !group || !passes(wanted, state.Id, state.TUType))
            continue;
        names << group->DescByLang(language);
        group = nullptr;
    }
    return names;
}

std::optional<QString> askForNew(EntryQuestion question, const QString &promptKey) {
    question.prompt = VarnekLan::TranslateText(promptKey);
    question.title = VarnekLan::TranslateText(u"ConfNewTimeUsage"_s);
    question.mandatory = true;
    const EntryAnswer answer = the<frmEnterNumber>().InputForm(question);
    return answer.cancelled ? std::nullopt : std::optional(answer.text);
}

std::optional<int> askForType() {
    if (auto *help = the<frmEnterNumber>().find<TarskButton>(u"graHelp"_s)) {
        help->setTag(u"Whatisastatus.html"_s);
        help->setVisible(!program().device.HideHelp);
    }
    // The list stops before Title, so no group can be created here. The position in it is returned
    // as the type code, which is why the texts have to stay in code order.
    const QStringList types = VarnekUti::textsOfCodes(&Tius::TimeUsageDecodeType).first(Tius::Title);
    const auto type = askForNew(
        {.type = VarnekUtiCommon::ChoiceValue, .values = types, .chosen = {types.first()}}, u"lblType"_s);
    return type ? std::optional(int(types.indexOf(*type))) : std::nullopt;
}

} // namespace

bool frmSelect::ChoicesBuildStatus(const Chooser &chooser, const States &states) {
    // fillStates and its filter read m_states, so it has to be set before the first level is
    // built.
    m_states = states;
    m_chooser = Chooser(chooser);
    begin(StateList, u"TimeUsage"_s);
    if (!fillStates({}, 1)) {
        // An empty level can also come from a database that gave no answer; the message about
        // missing states is kept for the other case.
        if (!VarnekUti::TellUnanswered({}))
            VarnekLan::ShowMessage(u"NoStateToChoose"_s, VarnekLan::TranslateText(u"MEPRelations"_s),
                                   VarnekLan::TranslateText(u"TIUS"_s));
        return false;
    }
    ShowIt(m_chooser, {.option = m_states.option, .machine = m_states.machine, .subject = m_states.since});
    return true;
}

// The data class keeps the levels that were read until the time usages change.
bool frmSelect::fillStates(const QString &group, int number) {
    const QString &language = program().person.Lang;
    const Tius::Branch branch = Tius::AddLevel(group, number, m_states.machine, m_states.all, language);
    ClearChoices();
    for (qsizetype i = 0; i < branch.ids.size(); ++i) {
        const bool isGroup = branch.types[i] == Tius::Title;
        // The names serve twice: as the detail line of a group and as the test whether it is worth
        // opening. A plain state is tested itself.
        const QStringList names = namesBelow(branch.below[i], m_states, language);
        if (isGroup ? names.isEmpty() : !passes(m_states, branch.ids[i], branch.types[i]))
            continue;
        AddToChoices(
            {.id = branch.ids[i],
             .description = branch.descriptions[i],
             .colorRole = isGroup ? int(modCommon::WHITE) : modCommon::TimeUseTypeColorRole(branch.types[i]),
             .detail = names.join(u" · "_s),
             .mayBeRemoved = !isGroup});
    }
    return !level().choices.isEmpty();
}

// The same level again after a change. From here on a choice counts as one to go on with.
void frmSelect::refreshStates() {
    // Without this, AddLevel would answer from the levels read before the change.
    Tius::TUClearCache();
    m_option = 1;
    fillStates(level().group, level().number);
    drawPage();
}

void frmSelect::createState() {
    const auto code = askForNew({.maxLength = 4, .isId = true}, u"Code"_s);
    if (!code)
        return;
    Tius state;
    // No record can mean an unknown code or a failed read. Taking the second for the first would
    // lead to a new record for a code that may exist.
    const bool isKnown = state.GetRecord(*code);
    if (!isKnown && !wasAnswered())
        return record::tellRefused(u"TiUs"_s);
    if (!isKnown) {
        // A known code skips these questions and keeps its stored data. Cancelling either question
        // ends here, before anything is written.
        const auto description =
            askForNew({.type = VarnekUtiCommon::FreeTextValue, .maxLength = 100}, u"lblDescription"_s);
        const auto type = description ? askForType() : std::nullopt;
        if (!type)
            return;
        state = {};
        state.Id = *code;
        state.Level = quint8(level().number);
        state.setDescription(program().person.Lang, *description);
        state.TUType = quint8(*type);
        state.ActPct = 100;
    }
    const ui::WaitCursor wait(this);
    // A machine for which nobody has chosen any state has all of them; its first one would take the others.
    const bool hasAll = Mtp1::LoadIds(m_states.machine).isEmpty();
    // A failed read could also look like an empty list and make hasAll true, so the answer is
    // checked before that is used.
    if (!wasAnswered())
        return record::tellRefused(u"MTP1"_s);
    if (isKnown && Mtp1::MayHave(m_states.machine, state.Id)) {
        VarnekLan::ShowMessage(u"REPE"_s, VarnekLan::TranslateText(u"ETIUS"_s));
        return refreshStates();
    }
    Mtp1 use;
    use.SetKey(m_states.machine, state.Id);
    use.TakeOver(state);
    const bool done = runInTransaction([&] {
        if (!isKnown) {
            state.Order = qint16(Tius::OrderGetNext(level().group));
            if (!Tius::OrderRecalculate(state.Order, 0, 1) || !state.Insert())
                return false;
        }
        // When hasAll is true the rest is not evaluated, so the machine gets no entry and keeps
        // all its states. Otherwise the entry and the renewed calendar belong to the same
        // transaction as a new state.
        return hasAll || (use.Create() && plannedCalendar::renew(nullptr, {m_states.machine}));
    });
    done ? refreshStates() : record::tellRefused(isKnown ? u"MTP1"_s : VarnekLan::TranslateText(u"ETIUS"_s));
}

void frmSelect::removeState(const QString &state) {
    if (!modGUI_Uti::DeleteProcessTimeUsage(m_states.machine, state))
        return;
    plannedCalendar::renew(nullptr, {m_states.machine});
    refreshStates();
}

// --- Order

void frmSelect::openMoveMenu(int slot) {
    if (m_kind != StateList || !CurrentPerson().HasRole(Pers::Administrator))
        return;
    mnuMove->setTag(QString::number(slot));
    mnuMoveLeft->setEnabled(slot > 0);
    mnuMoveRight->setEnabled(choiceAt(slot + 1));
    popupMenu(mnuMove);
}

// Puts a choice, with all that is below it, before the one that is shown before it.
void frmSelect::moveState(int slotOfLater) {
    // One call serves both directions: slot 2 goes left with 2 and right with 3, since then its
    // right neighbour is put before it.
    const Choice *later = choiceAt(slotOfLater);
    const Choice *earlier = choiceAt(slotOfLater - 1);
    if (!later || !earlier)
        return;
    const ui::WaitCursor wait(this);
    const bool done = runInTransaction([&] {
        Tius moved, passed;
        if (!moved.GetRecord(later->id) || !passed.GetRecord(earlier->id))
            return false;
        // The state heads its own block and its children follow. wasAnswered guards the read of
        // the children: with an incomplete list some would be left behind their group.
        const QStringList block = QStringList(moved.Id) + Tius::GetChildren(moved.Id, false, Tius::NoType);
        if (!wasAnswered() || !Tius::OrderRecalculate(passed.Order, moved.Order, int(block.size())))
            return false;
        // The block takes the places from the passed one's order upwards. If that is 5 and a group
        // with two children moves, the three records get 5, 6 and 7; OrderRecalculate has to run
        // before, with the block's size of 3.
        for (qsizetype i = 0; i < block.size(); ++i) {
            if (!record::sendUpdate<Tius>(block[i],
                                          ChangeRecord::update(u"TiUs"_s).set(u"Order"_s, passed.Order + i)))
                return false;
        }
        return true;
    });
    done ? refreshStates() : record::tellRefused(VarnekLan::TranslateText(u"ETIUS"_s));
}
