// The levels of the tree from which a machine's state is chosen, and what is kept of them.
#include "core/common/modCommon.h"
#include "core/db/requireAnswer.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "data/machine/Mtp1.h"
#include "data/machine/Tius.h"

using namespace Qt::StringLiterals;

namespace {

// Everything that the content of a branch depends on; a new parameter of buildBranch belongs here,
// too. The machine is compared with regard to case here, but without it in sameMachine.
struct BranchKey {
    QString parent;
    int level = 0;
    QString machine;
    bool all = false;
    QString language;
    // Branches hold finished colours, so each theme needs its own.
    int theme = 0; // of the colours

    bool operator==(const BranchKey &) const = default;
};

struct KnownBranch {
    BranchKey key;
    Tius::Branch branch;
};

VarnecPDB::Kept<QList<KnownBranch>>::Now knownBranches() {
    static VarnecPDB::Kept<QList<KnownBranch>> known({u"TiUs"_s, u"MTP1"_s});
    return known.now();
}

bool sameMachine(const KnownBranch &known, const QString &machine) {
    return known.key.machine.compare(machine, Qt::CaseInsensitive) == 0;
}

// The lists of a branch run in parallel: one index is one row in all of them, so each call adds to
// every list.
void addTo(Tius::Branch &branch, const Tius &usage, const QList<Tius> &below, const QString &language) {
    // NoType is above Title and so is treated as a title: white, and without its id in the text.
    const bool title = usage.TUType >= Tius::Title;
    const QString &description = usage.DescByLang(language);
    branch.ids << usage.Id;
    branch.descriptions << (title ? description : description + u" ("_s + usage.Id + u')');
    branch.colors << modCommon::PresentColor(title ? int(modCommon::WHITE)
                                                   : modCommon::TimeUseTypeColorRole(usage.TUType));
    branch.types << usage.TUType;
    branch.below << below;
    branch.show = true;
}

// None when the database gave no answer.
std::optional<Tius::Branch> buildBranch(const BranchKey &key) {
    const QStringList used = key.all ? QStringList() : Mtp1::LoadIds(key.machine);
    // Asked before the next query. An unanswered one would look like a machine with no choice
    // made, which may have every state.
    if (!key.all && !wasAnswered())
        return {};
    const QList<Tius> outline = Tius::Load(false);
    if (!wasAnswered())
        return {};
    auto row = outline.begin();
    if (!key.parent.isEmpty()) {
        // A parent that is gone gives an empty branch, which is a valid answer and may be kept,
        // unlike a failed query.
        row = std::find_if(row, outline.end(), [&](const Tius &usage) { return usage.Id == key.parent; });
        if (row == outline.end())
            return Tius::Branch();
        ++row;
    }
    const auto isUsed = [&](const Tius &usage) {
        // Nobody has chosen yet for a new machine: it may have each.
        return key.all || (used.isEmpty() ? usage.TUType < Tius::Title : used.contains(usage.Id));
    };
    // Collects what is below a title, at any depth. Titles come along even when nothing under them
    // is used, so that the levels between stay complete.
    const auto usedBelow = [&](QList<Tius>::const_iterator title) {
        QList<Tius> below;
        for (auto next = title + 1; next != outline.end() && next->Level > title->Level; ++next) {
            if (next->TUType == Tius::Title || isUsed(*next))
                below << *next;
        }
        return below;
    };
    Tius::Branch branch;
    // The first row above the wanted level ends the branch; deeper rows are passed over. For level
    // 2, rows on levels 2, 3, 2, 1 give the first and the third.
    for (; row != outline.end() && row->Level >= key.level; ++row) {
        if (row->Level > key.level)
            continue;
        const QList<Tius> below = row->TUType == Tius::Title ? usedBelow(row) : QList<Tius>();
        // A title that isn't used itself is shown only if something below it is, and only on
        // levels under 3. Titles in the list don't count unless they are used.
        const bool opens = row->Level < 3 && std::any_of(below.begin(), below.end(), isUsed);
        if (isUsed(*row) || opens)
            addTo(branch, *row, below, key.language);
    }
    return branch;
}

} // namespace

Tius::Branch Tius::AddLevel(const QString &parent, int level, const QString &machine, bool all,
                            const QString &language, bool refresh) {
    const BranchKey key = {parent, level, machine, all, language, program().device.Theme};
    const auto known = knownBranches();
    const auto kept = std::find_if(known->begin(), known->end(),
                                   [&](const KnownBranch &entry) { return entry.key == key; });
    if (kept != known->end() && !refresh)
        return kept->branch;
    // Without an answer from the database nothing kept is changed, but the caller gets an empty
    // branch, also on a refresh.
    const std::optional<Branch> branch = buildBranch(key);
    // A refresh replaces an entry but never adds one; what nobody has opened yet is read when it
    // is asked for.
    if (branch && kept != known->end())
        kept->branch = *branch;
    else if (branch && !refresh)
        known->append({key, *branch});
    return branch.value_or(Branch());
}

bool Tius::TUIsCached(const QString &machine) {
    const auto branches = knownBranches();
    // One entry is enough, whatever its parent, level, language or theme.
    return std::any_of(branches->cbegin(), branches->cend(),
                       [&](const KnownBranch &known) { return sameMachine(known, machine); });
}

void Tius::TUClearCache(const QString &machine) {
    const auto branches = knownBranches();
    branches->removeIf(
        [&](const KnownBranch &known) { return machine.isEmpty() || sameMachine(known, machine); });
}
