/*
 * Turns the exceptions of one time usage into tab-separated texts, cutting each DateMach into its
 * date parts and machine.
 */
#include "data/machine/Tiex.h"

using namespace Qt::StringLiterals;

QStringList Tiex::Load(const QString &timeUsage, bool blankToSpace) {
    constexpr int dayLength = 8;
    QStringList rows;
    for (const Tiex &exception :
         record::load<Tiex>({.table = u"TiEx"_s, .where = u"Id_TU="_s + sqlText(timeUsage)})) {
        // The database may compare ids more loosely than QString does, for instance without regard
        // to case; only exact matches stay.
        if (exception.Id_TU != timeUsage)
            continue;
        // 20240315M7 gives 15, 03, 2024 and M7; without a machine the last is empty.
        const QString &day = exception.DateMach;
        QString key = day;
        // Exactly eight characters means no machine. With blanks asked for and no second time
        // usage, 20240315 becomes a key that ends in two blanks.
        if (blankToSpace && day.size() == dayLength)
            key += u' ';
        key += blankToSpace && exception.Id_TU2.isEmpty() ? u" "_s : exception.Id_TU2;
        const QStringList fields = {day.mid(6, 2),
                                    day.mid(4, 2),
                                    day.left(4),
                                    exception.Id_TU2,
                                    day.mid(dayLength),
                                    QString::number(exception.OrderActive),
                                    QString::number(exception.Include),
                                    key};
        rows << fields.join(u'\t') + u'\t';
    }
    return rows;
}
