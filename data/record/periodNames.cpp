/*
 * Builds the texts by which people recognise a machine's periods. periodName joins time usage and
 * start, periodNameWithAuthor adds who recorded it, and commentsOn fetches the comments of many
 * periods at once.
 */
#include "data/record/periodNames.h"

#include "core/db/requireAnswer.h"
#include "core/lang/VarnekLan.h"
#include "data/machine/Tius.h"
#include "data/people/Pers.h"
#include "data/record/Regi.h"
#include "data/recordTexts.h"

using namespace Qt::StringLiterals;

namespace modMain {

QString periodName(const Tstu::Place &period, const QString &comment) {
    const QString name = u"%1-%2, %3"_s.arg(period.timeUsage, Tius::GetDescription(period.timeUsage),
                                            DateWithMidnight(period.start));
    return comment.isEmpty() ? name : name + u": "_s + comment;
}

QString periodNameWithAuthor(const Tstu::Place &period) {
    Pers author;
    author.Id = period.author;
    // CENTRAL isn't looked up among the persons; it is shown as a machine.
    if (period.author == u"CENTRAL")
        author.Name = VarnekLan::TranslateText(u"Machine"_s);
    else
        record::loadById(period.author, author);
    return u"%1 (%2)"_s.arg(periodName(period), author.PublicName());
}

QHash<QString, QString> commentsOn(const QList<Tstu> &periods) {
    QStringList links;
    for (const Tstu &period : periods)
        links << QLatin1String(Tstu::Recorded) + period.Id;
    QHash<QString, QString> comments;
    // Without periods the query would have an empty list, which SQL doesn't accept.
    if (links.isEmpty())
        return comments;
    const auto messages = record::load<Regi>(
        {.table = u"Regi"_s,
         .fields = u"Link,Subject"_s,
         .where = u"Level=%1 AND Link IN (%2)"_s.arg(QString::number(Regi::Comment), sqlTextList(links))});
    requireAnswer();
    // The prefix of the link is cut off again to get the period's id. Of several comments on one
    // period, the last one read stays.
    for (const Regi &message : messages)
        comments.insert(message.Link.mid(QLatin1String(Tstu::Recorded).size()), message.Subject);
    return comments;
}

} // namespace modMain
