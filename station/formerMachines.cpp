/*
 * Rewrites messages that name a machine by a former id, both in their arguments and in the change
 * they carry. The former ids are read once, when the object is made, and a later renaming needs a
 * new object. Column by column it is decided whether a value holds a machine; the rest of the
 * value stays as it is.
 */
#include "station/formerMachines.h"

#include "core/common/Change.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/localstore/modDatabases.h"
#include "core/system/RunTimeError.h"
#include "data/machine/formerIds.h"

using namespace Qt::StringLiterals;

namespace {

// Columns that hold the id, or a key that begins with it. In any other table "Id_Mach" does so as well, and
// "MachDate" holds it before a stamp.
bool isKey(const QString &table, const QString &column) {
    // Table and column are compared without regard to case, whereas Id_Mach has to be written
    // exactly so.
    static const QStringList places{u"Macs.Id"_s, u"MTP2.Id"_s, u"Ctrl.Id_Task"_s, u"SPCD.Id2"_s,
                                    u"SPCa.Id_Proc"_s};
    return column == u"Id_Mach" || places.contains(table + u'.' + column, Qt::CaseInsensitive);
}

// Which argument of a message is the machine, behind its code.
int machineIn(const QString &content) {
    static const QHash<QString, int> places{{u"[OS]"_s, 1}, {u"[UL]"_s, 1}, {u"[SU]"_s, 1}, {u"[AP]"_s, 1},
                                            {u"[AS]"_s, 1}, {u"[SR]"_s, 2}, {u"[IC]"_s, 2}};
    // Split at the bars, the code itself is element 0, so the first argument is 1. An unknown code
    // gives 0, which means that there is no machine to replace.
    return places.value(content.left(4));
}

} // namespace

FormerMachines::FormerMachines() : m_present(formerIds::present()) {}

bool FormerMachines::follow(TerminalMessage &message) const {
    if (m_present.isEmpty())
        return false;
    const VarnekCom::Message before = message;
    QStringList arguments = message.content.split(u'|');
    // A message may be shorter than its code promises; then there is nothing to replace.
    if (const int place = machineIn(message.content); place > 0 && place < arguments.size()) {
        arguments[place] = m_present.value(arguments[place], arguments[place]);
        message.content = arguments.join(u'|');
    }
    try {
        message.change = followed(message.change);
    } catch (const RunTimeError &) {
        return false; // malformed: whoever carries it out says so
    }
    return message.content != before.content || message.change != before.change;
}

// If M1 is now M9, M1-P7 in a key becomes M9-P7, and in MachDate the stamp stays behind the new
// id. In other columns the machine is empty and the value passes unchanged. The machine has to be
// the beginning of the value, because its length is what is cut off.
QString FormerMachines::present(const QString &table, const QString &column, const QString &value) const {
    const QString machine = column == u"MachDate"  ? VarnekUtiCommon::WithoutStamp(value)
                            : isKey(table, column) ? value.section(u'-', 0, 0)
                                                   : QString();
    return m_present.value(machine, machine) + value.sliced(machine.size());
}

QString FormerMachines::followed(const QString &text) const {
    Change change(text);
    if (change.operation.isEmpty())
        return text;
    // Assignments and conditions have the same form, column, operator and value, joined by bars.
    const auto follow = [&](QString &list) {
        QStringList elements = list.split(u'|', Qt::SkipEmptyParts);
        for (QString &element : elements) {
            const auto [column, operation, value] = VarnekUtiCommon::SplitCondition(element);
            element = column + operation + present(change.table, column, value);
        }
        list = elements.join(u'|');
    };
    if (change.isInsertion()) {
        // An insertion names no columns, so the position tells which one a value belongs to. Empty
        // values are kept in the split, or those behind them would move to wrong columns. Values
        // beyond the known columns stay as they are.
        QStringList values = change.values.split(u'|');
        const auto columns = modDatabases::LocalColumns(change.table);
        for (qsizetype i = 0; i < std::min(values.size(), qsizetype(columns.size())); ++i)
            values[i] = present(change.table, columns[size_t(i)].name, values[i]);
        change.values = values.join(u'|');
    } else {
        follow(change.values);
    }
    // The conditions have to follow as well, or a correction would look for its row under the
    // former id.
    follow(change.conditions);
    return change.text();
}
