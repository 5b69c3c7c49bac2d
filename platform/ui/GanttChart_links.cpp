/*
 * Keeps the links between rows, each held in m_links and mirrored in the predecessors of the row
 * it enters, so adding and removing change both.
 */
#include "platform/ui/GanttChartParts.h"

using namespace Qt::StringLiterals;

namespace ui {

// The last one first: a link just added is asked for next.
const GanttChart::Link *GanttChart::linkOf(const QString &key) const {
    for (auto link = m_links.rbegin(); link != m_links.rend(); ++link) {
        if (link->key == key)
            return &*link;
    }
    return nullptr;
}

void GanttChart::addLink(const QString &key, int from, int to) {
    if (from <= 0 || to <= 0 || !rowOf(from) || !rowOf(to))
        return;
    m_links.push_back({.key = key, .from = from, .to = to});
    rowOf(to)->predecessors.push_back(from);
    changed();
}

void GanttChart::setLinkEnds(const QString &key, int leaves, int enters) {
    if (auto *link = const_cast<Link *>(linkOf(key))) {
        link->leaves = leaves;
        link->enters = enters;
        changed();
    }
}

// 0 stands for no link, which is unambiguous because addLink takes only ends above 0.
int GanttChart::linkFrom(const QString &key) const {
    const Link *link = linkOf(key);
    return link ? link->from : 0;
}

int GanttChart::linkTo(const QString &key) const {
    const Link *link = linkOf(key);
    return link ? link->to : 0;
}

void GanttChart::removeLink(int from, int to) {
    // Takes every link between the two rows, whatever its key; std::erase below likewise drops all
    // equal predecessors.
    if (!std::erase_if(m_links, [=](const Link &link) { return link.from == from && link.to == to; }))
        return;
    std::erase(rowOf(to)->predecessors, from);
    if (!linkOf(m_selectedLink))
        m_selectedLink.clear();
    changed();
}

void GanttChart::removeSelected() {
    // Without a selected link both ends are 0, and nothing is removed.
    removeLink(linkFrom(m_selectedLink), linkTo(m_selectedLink));
}

} // namespace ui
