#include "console/company/processIds.h"

#include "core/common/VarnekUtiCommon.h"
#include "core/db/keyRange.h"

using namespace Qt::StringLiterals;

namespace {

using Change = modCommon::ProcessIdChange;

// How a column names a process.
enum Form {
    Whole,
    Beginning,       // of a key: the rest follows after "-"
    BeforeFirstDash, // the same; the rest is what stands behind the first "-"
    AfterDay,        // of an exception: yyyymmdd before it
    BeforeStamp,
    InList,          // separated by commas
    InFormula,       // of an area: in double quotes
    BehindArea,      // and "-", in the key of an element that is drawn
    TopicAndMachine, // of a monitor
    OnlyMachine,
    LastInAddress, // of a favourite of the process: tree=area{process,process}
    WithinAddress,
    InAddress // of any favourite
};

struct Place {
    const char *table;
    const char *column;
    Form form;
    enum Option { Plain = 0, Configuration = 1, Numbered = 2, WithHistory = 4 };
    int options = Plain;
    const char *only = nullptr; // of the table's rows
};

constexpr int copied = Place::Configuration;
constexpr int copiedAndNumbered = Place::Configuration | Place::Numbered;
constexpr int recorded = Place::WithHistory;

constexpr Place catalogue[] = {
    {"CAuE", "DateMach", AfterDay, copied},
    {"CAuF", "Id2", Beginning, copied},
    {"CAuP", "Id_Task", Beginning, copied},
    {"CAut", "Id", Beginning, copied},
    {"CoM1", "Id", Beginning, copied},
    {"CoM2", "Id", Beginning, copied},
    {"CoMp", "Id", Beginning, copied},
    {"CoPc", "Id", Beginning, copied},
    {"CoPi", "Id_Process", Whole, copied},
    {"BigD", "Mach_Id", Whole},
    {"Chan", "Id_Mach", Whole, Place::Numbered},
    {"CtFi", "MachDate", BeforeStamp, recorded},
    {"Ctrl", "MachDate", BeforeStamp, recorded},
    {"Ctrl", "Id_Task", Beginning, recorded},
    {"DeMa", "Id_Mach", Whole, copied},
    {"Envi", "MachDate", BeforeStamp, recorded},
    {"LiMa", "Id_Mach", Whole, copied},
    {"Mach", "Id", Whole, copied},
    {"Macs", "Id", Whole, copied},
    {"MaPr", "Id", Beginning, copied},
    {"Meas", "Id_Mach", Whole, copied},
    {"Moni", "Id_Mach", TopicAndMachine, copiedAndNumbered},
    {"Moni", "Id_Mach", OnlyMachine, copiedAndNumbered},
    {"MTB2", "Id", Whole, copied},
    {"MTBF", "Id", Beginning, copied},
    {"MTP1", "Id", BeforeFirstDash, copied},
    {"MTP2", "Id", BeforeFirstDash, copied},
    {"ProF", "Id2", BeforeFirstDash, copied},
    {"OCEs", "Id", Whole, copied},
    {"OEEs", "Id", Whole, copied},
    {"PeMa", "Id_Mach", Whole, copied},
    {"PrFi", "MachDate", BeforeStamp, recorded},
    {"ReFa", "URL", LastInAddress, copiedAndNumbered},
    {"ReFa", "URL", WithinAddress, copiedAndNumbered},
    {"Sche", "MachDate", BeforeStamp, recorded},
    {"Shie", "DateMach", AfterDay, copied},
    {"Scst", "Id_Mach", Whole, recorded},
    {"SPCD", "Id", Beginning, recorded},
    {"SPCD", "Id2", Beginning, recorded},
    {"TaDe", "Id_Mach", Whole},
    {"TiEx", "DateMach", AfterDay, copied},
    {"TsCo", "MachDate", BeforeStamp, recorded},
    {"TSIO", "MachDate", BeforeStamp, recorded},
    {"TsPe", "MachDate", BeforeStamp, recorded},
    {"TsPF", "MachDate", BeforeStamp, recorded},
    {"TSPR", "MachDate", BeforeStamp, recorded},
    {"TsTc", "MachDate", BeforeStamp, recorded},
    {"TsTe", "MachDate", BeforeStamp, recorded},
    {"TSTF", "MachDate", BeforeStamp, recorded},
    {"TSTU", "MachDate", BeforeStamp, recorded},
    {"Vico_h", "MachDate", BeforeStamp},
};

constexpr Place ofItsOwn[] = {
    {"CAuE", "Id_Task", Beginning},
    {"CAPr", "Id_Caut", Beginning, copied},
    {"Catu", "Id_Caut", Beginning, copied},
    // A product or an area of that name has its own fields.
    {"ProF", "Id2", Whole, copied, "Id2 NOT IN (SELECT Id FROM z9prod UNION ALL SELECT Id FROM z9line)"},
    {"GrLi", "Id", BehindArea},
    {"Gamm", "Id", Whole},
    {"Subs", "Id_Mach", Whole},
    {"SPCa", "Id_Proc", Whole},
    {"Regi", "Id_Mach", Whole, recorded},
    {"ReFa", "Id_Mach", Whole},
    {"Conf", "Var", Beginning, Place::Plain, "Id_Devi='BEGUN INSPECTIONS'"}, // the station's, by task
};
constexpr const char *baselined[] = {"Sche", "TsPF"};

constexpr Place inPassing[] = {
    {"Mach", "MachNext", InList}, {"CoPi", "Id_Process", InList}, {"Pers", "Id_Proc", InList},
    {"Rous", "Id_Mach", InList},  {"Rost", "Id_Mach", InList},    {"Line", "Alg", InFormula},
};

constexpr Place forEver[] = {
    {"Caut_a", "Id", Beginning},
    {"ReFa", "URL", InAddress},
    {"ReTa", "Name", Whole},
    // An empty list would mean all of them.
    {"Conf", "Val", InList, Place::Plain, "Id_Devi='CENTRAL' AND Var='NotifyTUProcesse'"},
    {"Conf", "Val", Beginning, Place::Plain, "Id_Devi='CENTRAL' AND Var='ERPInterfaceDefPSR'"},
};

QString contains(const QString &column, const QString &text) {
    return u"INSTR(%1,%2)>0"_s.arg(column, sqlText(text));
}

// What holds names between separators, with another one in place of the former, or without it.
QString exchanged(const QString &column, QChar separator, const QString &former, const QString &now) {
    const auto between = [&](const QString &name) { return sqlText(separator + name + separator); };
    const QString instead = now.isEmpty() ? sqlText(QString(separator)) : between(now);
    return u"TRIM(BOTH '%1' FROM REPLACE(CONCAT('%1',%2,'%1'),%3,%4))"_s.arg(QString(separator), column,
                                                                             between(former), instead);
}

class Renaming {
public:
    Renaming(const QString &former, const QString &now) : m_former(former), m_now(now) {}

    QList<Change> in(const Place &place) const {
        Change change = of(place);
        if (place.only)
            change.condition += u" AND "_s + QLatin1StringView(place.only);
        change.table = QLatin1StringView(place.table);
        change.SkipIdColumn = place.options & Place::Numbered;
        QList<Change> changes{change};
        if (place.options & Place::WithHistory) {
            change.table += "_h"_L1;
            changes << change;
        }
        return changes;
    }

private:
    Change of(const Place &place) const {
        const QString column = QLatin1StringView(place.column);
        const QString same = column + u'=' + sqlText(m_former);
        const QString now = sqlText(m_now);
        const auto to = [&](const QString &condition, const QString &expression) {
            return Change{{}, condition, {{column, expression}}};
        };
        constexpr int dayLength = 8;
        switch (place.form) {
        case Whole:
            return to(same, now);
        case Beginning:
            return to(keyBegins(m_former + u'-', column), behindDash(column, QString::number(length() + 1)));
        case BeforeFirstDash:
            return to(keyBegins(m_former + u'-', column), behindDash(column, u"INSTR(%1,'-')"_s.arg(column)));
        case AfterDay:
            return to(u"SUBSTRING(%1,%2)=%3"_s.arg(column).arg(dayLength + 1).arg(sqlText(m_former)),
                      u"CONCAT(LEFT(%1,%2),%3)"_s.arg(column).arg(dayLength).arg(now));
        case BeforeStamp:
            return to(keyBegins(m_former, column) + u" AND CHAR_LENGTH(%1)=%2"_s.arg(column).arg(
                                                        length() + VarnekUtiCommon::stampLength),
                      u"CONCAT(%1,RIGHT(%2,%3))"_s.arg(now, column).arg(VarnekUtiCommon::stampLength));
        case InList: {
            const QString list = u"REPLACE(%1,', ',',')"_s.arg(column); // as people type it
            return to(u"INSTR(CONCAT(',',%1,','),%2)>0"_s.arg(list, sqlText(u',' + m_former + u',')),
                      exchanged(list, u',', m_former, m_now));
        }
        case InFormula:
            return to(contains(column, quoted(m_former)), formula(column));
        case BehindArea:
            return to(u"ObjType=0 AND %1=CONCAT(Id_Line,'-',%2)"_s.arg(column, sqlText(m_former)),
                      u"CONCAT(Id_Line,'-',%1)"_s.arg(now));
        case TopicAndMachine:
            return {{}, u"Topic=%1 AND "_s.arg(sqlText(m_former)) + same, {{u"Topic"_s, now}, {column, now}}};
        case OnlyMachine:
            return to(u"NOT Topic<=>%1 AND "_s.arg(sqlText(m_former)) + same, now);
        case LastInAddress:
            return ofFavourite(isBefore(u'}'));
        case WithinAddress:
            return ofFavourite(isBefore(u',') + u" AND NOT "_s + isBefore(u'}'));
        case InAddress:
            return to(u'(' + isBefore(u'}') + u" OR "_s + isBefore(u',') + u')', address());
        }
        return {};
    }

    qsizetype length() const { return m_former.toUcs4().size(); } // as the server counts
    static QString quoted(const QString &id) { return u'"' + id + u'"'; }

    QString behindDash(const QString &column, const QString &skipped) const {
        return u"CONCAT(%1,RIGHT(%2,CHAR_LENGTH(%2)-%3))"_s.arg(sqlText(m_now + u'-'), column, skipped);
    }

    // Without the process a sum has a term less, and any other formula a nought.
    QString formula(const QString &column) const {
        if (!m_now.isEmpty())
            return u"REPLACE(%1,%2,%3)"_s.arg(column, sqlText(quoted(m_former)), sqlText(quoted(m_now)));
        return u"IF(%1 REGEXP '^\"[^\"]+\"([+]\"[^\"]+\")*$',%2,REPLACE(%1,%3,'0'))"_s.arg(
            column, exchanged(column, u'+', quoted(m_former), {}), sqlText(quoted(m_former)));
    }

    QString isBefore(QChar end) const {
        return u'(' + contains(u"URL"_s, u'{' + m_former + end) + u" OR "_s +
               contains(u"URL"_s, u',' + m_former + end) + u')';
    }
    QString address() const {
        QString expression = u"URL"_s;
        for (const QChar before : {u'{', u','}) {
            for (const QChar behind : {u'}', u','})
                expression = u"REPLACE(%1,%2,%3)"_s.arg(expression, sqlText(before + m_former + behind),
                                                        sqlText(before + m_now + behind));
        }
        return expression;
    }
    Change ofFavourite(const QString &names) const {
        return {{},
                u"Id_Mach=%1 AND "_s.arg(sqlText(m_former)) + names,
                {{u"URL"_s, address()}, {u"Id_Mach"_s, sqlText(m_now)}}};
    }

    QString m_former;
    QString m_now;
};

} // namespace

QList<Change> modCommon::BuildProcessIdChanges(const QString &OldId, const QString &NewId,
                                               bool ConfigurationOnly) {
    const Renaming renaming(OldId, NewId);
    QList<Change> changes;
    for (const Place &place : catalogue) {
        if (!ConfigurationOnly || place.options & Place::Configuration)
            changes << renaming.in(place);
    }
    return changes;
}

QList<Change> modCommon::processMentions(const QString &former, const QString &now, Mention kind) {
    const Renaming renaming(former, now);
    QList<Change> changes;
    const auto add = [&](const auto &places) {
        for (const Place &place : places)
            changes << renaming.in(place);
    };
    if (kind == Mention::InPassing)
        add(inPassing);
    else if (kind == Mention::ForEver)
        add(forEver);
    else
        add(ofItsOwn);
    if (kind != Mention::OfItsOwn)
        return changes;
    constexpr int baselines = 10;
    for (const char *table : baselined) {
        for (int baseline = 0; baseline < baselines; ++baseline) {
            Change change = renaming.in({table, "MachDate", BeforeStamp}).first();
            change.table += u'_' + QString::number(baseline);
            changes << change;
        }
    }
    return changes;
}

QList<Change> modCommon::copiedMentions(const QString &former, const QString &now) {
    const Renaming renaming(former, now);
    QList<Change> changes;
    for (const Place &place : ofItsOwn) {
        if (place.options & Place::Configuration)
            changes << renaming.in(place);
    }
    return changes;
}
