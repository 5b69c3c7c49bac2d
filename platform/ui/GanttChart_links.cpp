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

int GanttChart::linkFrom(const QString &key) const {
    const Link *link = linkOf(key);
    return link ? link->from : 0;
}

int GanttChart::linkTo(const QString &key) const {
    const Link *link = linkOf(key);
    return link ? link->to : 0;
}

void GanttChart::removeLink(int from, int to) {
    if (!std::erase_if(m_links, [=](const Link &link) { return link.from == from && link.to == to; }))
        return;
    std::erase(rowOf(to)->predecessors, from);
    if (!linkOf(m_selectedLink))
        m_selectedLink.clear();
    changed();
}

void GanttChart::removeSelected() {
    removeLink(linkFrom(m_selectedLink), linkTo(m_selectedLink));
}

int GanttChart::arrangeFrom(int row, const std::function<bool(int, int)> &takeTurns,
                            const std::function<qint64(int, qint64)> &endOf) {
    if (!barOf(row))
        return 0;
    std::vector<std::vector<const Link *>> leaving(m_rows.size());
    for (const Link &link : m_links) {
        if (barOf(link.from) && barOf(link.to))
            leaving[size_t(link.from)].push_back(&link);
    }
    // Everything that follows, each one behind all that lead to it.
    enum State : char { Unseen, Open, Done };
    std::vector<State> states(m_rows.size(), Unseen);
    std::vector<std::pair<int, size_t>> path{{row, 0}};
    std::vector<int> order;
    states[size_t(row)] = Open;
    while (!path.empty()) {
        auto &[at, next] = path.back();
        if (next == leaving[size_t(at)].size()) {
            states[size_t(at)] = Done;
            order.push_back(at);
            path.pop_back();
            continue;
        }
        const int follower = leaving[size_t(at)][next++]->to;
        if (states[size_t(follower)] == Open)
            return -1;
        if (states[size_t(follower)] == Unseen) {
            states[size_t(follower)] = Open;
            path.emplace_back(follower, 0);
        }
    }
    const auto earliestOf = [this](const Link &link) {
        const Bar *from = barOf(link.from);
        return !from ? 0 : link.leaves == StartEdge ? from->start : from->end;
    };
    int moved = 0;
    for (auto at = order.rbegin(); at != order.rend(); ++at) {
        const Bar &from = *barOf(*at);
        for (const Link *link : leaving[size_t(*at)]) {
            Bar &to = *barOf(link->to);
            qint64 missing = earliestOf(*link) - (link->enters == StartEdge ? to.start : to.end);
            if (missing <= 0 || to.type != TaskBar)
                continue;
            const bool areTogether = to.start + missing < from.end && from.start < to.end + missing;
            if (areTogether && takeTurns(*at, link->to))
                missing = from.end - to.start;
            to.start += missing;
            to.end = endOf(link->to, to.start);
            for (const Link &other : m_links) {
                if (other.to == link->to && other.enters == EndEdge)
                    to.end = std::max(to.end, earliestOf(other));
            }
            ++moved;
        }
    }
    barsChanged();
    return moved;
}

} // namespace ui
