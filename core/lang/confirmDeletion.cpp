#include "core/lang/confirmDeletion.h"

#include "core/lang/VarnekLan.h"

using namespace Qt::StringLiterals;

bool VarnekLan::ConfirmsDeletion(const QStringList &names) {
    constexpr qsizetype most = 8, longest = 80; // as people read before they answer
    QStringList lines;
    for (const QString &name : names.first(std::min(names.size(), most))) {
        const QString line = name.simplified();
        lines << (line.size() > longest ? line.first(longest) + u'…' : line);
    }
    if (names.size() > most)
        lines << u"… (+%1)"_s.arg(names.size() - most);
    return ShowMessage(names.size() == 1 ? u"AskConfirmDel"_s : u"AskConfirmDelPlural"_s,
                       lines.join(u'\n')) == Yes;
}
