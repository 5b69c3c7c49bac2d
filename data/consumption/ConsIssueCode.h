// Why a machine consumed too much (table CoMi): an outline of codes under titles, and the machines that each
// of them is for (table CoPi).
#pragma once
#include "core/db/Record.h"

struct ConsIssueCodeRow {
    enum Type : quint8 { Normal, Issue, Title, NoType = 255 };

    QString Id;       // upper case
    qint16 Order = 0; // place in the outline, from 0
    quint8 Level = 1; // 1 to 3
    QString Desc;
    quint8 iType = Normal;

    static constexpr const char *table = "CoMi";
    static constexpr auto columns() {
        return record::columns<ConsIssueCodeRow>({{"Id", &ConsIssueCodeRow::Id},
                                                  {"Order", &ConsIssueCodeRow::Order},
                                                  {"Level", &ConsIssueCodeRow::Level},
                                                  {"Desc", &ConsIssueCodeRow::Desc},
                                                  {"iType", &ConsIssueCodeRow::iType}});
    }
};

struct IssueProcessRow {
    QString Id;         // issue code
    QString Id_Process; // comma list of machines

    static constexpr const char *table = "CoPi";
    static constexpr auto columns() {
        return record::columns<IssueProcessRow>(
            {{"Id", &IssueProcessRow::Id}, {"Id_Process", &IssueProcessRow::Id_Process}});
    }
};

namespace ModConsData {

// In the order of the outline.
QList<ConsIssueCodeRow> ConsIssueCodes();
// Those of the outline that are for the machine.
QList<ConsIssueCodeRow> ConsIssueCodesOf(const QString &machine);
// Letter case doesn't count. An empty record when there is none.
ConsIssueCodeRow GetConsIssueCode(const QString &id);
// "0" is normal; what nobody has justified yet has no type, and neither has a code that isn't there.
quint8 GetConsIssueType(const QString &id);
QString GetConsIssueTypeText(int type); // empty behind the last one
int ConsIssueColorRole(quint8 type);

} // namespace ModConsData
