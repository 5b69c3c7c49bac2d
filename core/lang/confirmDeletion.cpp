/*
 * Puts a shortened list of names into a yes-or-no question; an answer other than Yes leaves things
 * undeleted.
 */
#include "core/lang/confirmDeletion.h"

#include "core/lang/VarnekLan.h"

using namespace Qt::StringLiterals;

QString VarnekLan::FirstNames(const QStringList &names) {
    constexpr qsizetype most = 8, longest = 80;
    QStringList lines;
    // first() may not be asked for more names than there are, hence the minimum.
    for (const QString &name : names.first(std::min(names.size(), most))) {
        const QString line = name.simplified();
        lines << (line.size() > longest ? line.first(longest) + u'…' : line);
    }
    // Eleven names give eight lines and then "… (+3)".
    if (names.size() > most)
        lines << u"… (+%1)"_s.arg(names.size() - most);
    return lines.join(u'\n');
}

bool VarnekLan::ConfirmsDeletion(const QStringList &names) {
    return ShowMessage(names.size() == 1 ? u"AskConfirmDel"_s : u"AskConfirmDelPlural"_s,
                       FirstNames(names)) == Yes;
}
