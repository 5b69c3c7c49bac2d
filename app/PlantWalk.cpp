#include "app/PlantWalk.h"

using namespace Qt::StringLiterals;

QString PlantWalk::caption(int level) const {
    const Crumb crumb = m_crumbs.value(level);
    if (level == 0)
        return crumb.id;
    return crumb.caption.isEmpty() ? u' ' + crumb.id + u' ' : u" %1-%2 "_s.arg(crumb.id, crumb.caption);
}

void PlantWalk::begin(const QString &company) {
    clear();
    m_crumbs.append({company, {}});
}

void PlantWalk::clear() {
    m_crumbs.clear();
    m_items.clear();
    m_areMachines = false;
}

void PlantWalk::enter(const QString &id, const QString &caption) {
    m_crumbs.append({id, caption});
    m_items.clear();
}

void PlantWalk::enterNamed(const QString &text) {
    const QString line = text.section(u"\r\n"_s, 0, 0);
    enter(line.section(u'-', 0, 0), line.section(u'-', 1).section(u':', 0, 0));
}

bool PlantWalk::leave() {
    if (!isBelowTop())
        return false;
    m_crumbs.removeLast();
    m_items.clear();
    return true;
}

void PlantWalk::cutBehind(int level) {
    if (m_crumbs.isEmpty())
        return;
    if (level + 1 < m_crumbs.size())
        m_items.clear();
    m_crumbs.resize(std::clamp<qsizetype>(level + 1, 1, m_crumbs.size()));
    turnTo(0);
}

void PlantWalk::follow(const QStringList &names) {
    cutBehind(0);
    for (auto name = names.rbegin(); name != names.rend(); ++name)
        enterNamed(*name);
}

void PlantWalk::renameLast(const QString &caption) {
    m_crumbs.last().caption = caption;
}

void PlantWalk::setItems(const QList<Item> &items, bool areMachines) {
    m_items = items;
    m_areMachines = areMachines;
    // The page that was shown may be gone.
    if (!m_crumbs.isEmpty() && !m_items.isEmpty())
        turnTo(std::min<int>(first(), int(m_items.size() - 1) / pageSize * pageSize));
}

const PlantWalk::Item *PlantWalk::onTile(int tile) const {
    const int place = first() + tile;
    return tile >= 0 && tile < pageSize && place < m_items.size() ? &m_items[place] : nullptr;
}

bool PlantWalk::nextPage() {
    if (!hasNextPage())
        return false;
    turnTo(first() + pageSize);
    return true;
}

bool PlantWalk::previousPage() {
    if (!hasPreviousPage())
        return false;
    turnTo(std::max(0, first() - pageSize));
    return true;
}
