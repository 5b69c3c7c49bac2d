/*
 * Answers questions about the codes from a list kept in memory. The lookups go through outline,
 * which loads the list in its order whenever it is empty. nueva relies on that order, since the
 * codes below a parent are simply those that follow it.
 */
#include "data/quality/Spci.h"

#include "core/localstore/VarnecPDB.h"

using namespace Qt::StringLiterals;

namespace {

QList<Spci> outline() {
    static VarnecPDB::Kept<QList<Spci>> known({u"SPCi"_s});
    const auto codes = known.now();
    if (codes->isEmpty())
        *codes = record::load<Spci>({.table = u"SPCi"_s, .orderBy = u"Order,Id"_s});
    return *codes;
}

} // namespace

bool Spci::GetRecord(const QString &id) {
    const QList<Spci> codes = outline();
    const auto found = std::ranges::find(codes, id, &Spci::Id);
    if (found == codes.end())
        return false;
    *this = *found;
    return true;
}

quint8 Spci::GetType(const QString &id) {
    Spci code;
    return code.GetRecord(id) ? code.iType : quint8(NoType);
}

QList<Spci> Spci::nueva(const QString &parent, int level) {
    const QList<Spci> codes = outline();
    auto next = codes.begin();
    if (!parent.isEmpty()) {
        next = std::ranges::find(codes, parent, &Spci::Id);
        if (next == codes.end())
            return {};
        ++next;
    }
    QList<Spci> found;
    // The first code above the wanted level ends the branch: for level 2, codes of level 3 are
    // passed over and the next level 1 stops the search.
    for (; next != codes.end() && next->Level >= level; ++next) {
        if (next->Level == level)
            found << *next;
    }
    return found;
}

QString Spci::choiceText(const QString &language) const {
    const QString &description = DescByLang(language);
    return iType == Normal ? description + u" ("_s + Id + u')' : description;
}
