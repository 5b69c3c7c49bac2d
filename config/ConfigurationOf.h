// A window that keeps a list of records, in the frame of ConfigurationWindow. It tells its columns and
// entries, and what is special about its records:
//
//     frmConfUnits::frmConfUnits()
//         : ConfigurationOf(u"frmConfUnits"_s, {.record = "AUnit",
//                                               .columns = {"grtUnits", {{"30AL", &Units::Id}}}}) {
//         buildFrame({.title = u"UnitMeas"_s,
//                     .records = records("grtUnits", "grdUnits"),
//                     .entries = {field(label(lblCod, "lblCod"), text(txtId, "txtId")).width(208)},
//                     .hasOrder = true});
//         m_entries.text(txtId, &Units::Id, "Code", {.mandatory = true, .isId = true});
//     }
//
// The records that were read and those in the list are compared when they are stored: what has gone is
// deleted, what is new is inserted, of the others the columns that changed are written, all or nothing.
#pragma once
#include "config/ConfigurationWindow.h"
#include "core/common/capitals.h"
#include "core/common/modCommon.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/system/ProgramState.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/RecordColumns.h"
#include "core/ui/RecordForm.h"
#include "data/fields/fieldChanges.h"
#include "data/recordChanges.h"
#include "data/usersOf.h"

// A record that may get another id. ConfigurationOf keeps the one that the database knows; empty: not yet.
template <typename Record>
struct Renamable : Record {
    QString storedId;
    bool isRenamed() const { return !storedId.isEmpty() && storedId != this->Id; }
};

template <typename Record>
class ConfigurationOf : public ConfigurationWindow {
protected:
    struct Kind {
        const char *record; // text key of one of them
        RecordColumns<Record> columns;
        // Where a record stands, unless the user orders them.
        std::function<bool(const Record &, const Record &)> isBefore = {};
        // What the message about one that is still used calls it, if not the same.
        const char *used = nullptr;
        // Of an outline: people choose a title first, then what stands below it one level deeper.
        std::function<bool(const Record &)> isTitle = {};
    };
    ConfigurationOf(const QString &name, Kind kind) : ConfigurationWindow(name), m_kind(std::move(kind)) {}

    struct Change {
        Record former;
        Record now;
    };
    struct Changes {
        QList<Record> removed;
        QList<Record> added;
        QList<Change> changed;
        bool any() const { return !removed.isEmpty() || !added.isEmpty() || !changed.isEmpty(); }
    };

    // --- What a window may say about its records
    virtual QList<Record> readAll() { return record::load<Record>({.table = tableName()}); }
    virtual Record newRecord() const { return {}; } // what the entries show while none is chosen
    // Is what was typed right? Whoever says no tells the user. Without a former record it is a new one.
    virtual bool mayStore(Record &, const Record *) const { return true; }
    // The ids of what still uses a record, as a comma list: it can't be deleted or get another id. Throws
    // when the database doesn't answer.
    virtual QString usersOf(const Record &) const { return {}; }
    // They are told of another id: only deleting is refused.
    virtual bool doUsersFollow() const { return false; }
    // Those that are not.
    virtual QString usersOfId(const Record &record) const {
        return doUsersFollow() ? QString() : usersOf(record);
    }
    // The records that one names, by their tables. Somebody else may have deleted them since they were
    // chosen.
    virtual QHash<QString, QStringList> needs(const Record &) const { return {}; }
    // Can a new record take the id that another one gives up in the same save?
    virtual bool isFormerIdFree() const { return false; }
    // After the grid's columns have been laid out, and after the entries have been filled; -1 is a new
    // record.
    virtual void columnsLaidOut() {}
    virtual void entriesShown() {}
    // After the rows have been written into the grid.
    virtual void rowsShown() {}
    // What the list of a new plant begins with, to be stored with Accept.
    virtual QList<Record> firstRecords() const { return {}; }
    // Is a new id known beyond this list? Records whose id only tells them apart here say no.
    virtual bool isInTable(const QString &id) const { return edb().ExistsRecordById(tableName(), id); }
    // For records whose id nobody types.
    virtual QString newId() const { return modCommon::MakeUniqueName(program().device.CurrentDeviceId); }
    virtual QString tableName() const { return record::tableOf(Record()); }
    // For records that have more than their columns.
    virtual bool isSame(const Record &one, const Record &other) const { return record::isSame(one, other); }
    // The row for what was typed; the list is without its former row then, which is -1 for a new record.
    virtual int placeOf(const Record &typed, int former) const {
        if (m_kind.isBefore)
            return int(std::lower_bound(m_records.begin(), m_records.end(), typed, m_kind.isBefore) -
                       m_records.begin());
        return former >= 0 ? former : m_shownRow < 0 ? int(m_records.size()) : m_shownRow + 1;
    }
    // In one transaction; the reason of a failure if there is one to tell.
    virtual bool remove(const Record &gone, QString *reason) {
        return record::sendRemoval(tableName(), gone.Id, reason);
    }
    virtual bool insert(const Record &added, QString *reason) { return record::sendNew(added, reason); }
    // Somebody else may have deleted it meanwhile: then it comes back as it is here, unless it only stands in
    // another place.
    virtual bool update(const Change &change, QString *reason) {
        if (edb().ExistsRecordById(tableName(), change.now.Id))
            return record::isSame(change.former, change.now) || // only what stands elsewhere has changed
                   record::sendUpdate(tableName(), change.now.Id,
                                      record::changedAssignments(change.former, change.now), reason);
        return hasOnlyMoved(change) || insert(change.now, reason);
    }

    // Can a record be compared with its row of the table?
    virtual bool isOneRow() const { return true; }
    // Would a change in that column be lost that somebody else has made meanwhile? Then the user is asked.
    virtual bool isOverwritten(const char *column) const { return qstrcmp(column, "Order") != 0; }
    // What the user calls it.
    virtual QString nameOf(const Record &record) const { return record.Id; }

    const QList<Record> &list() const { return m_records; }
    const Record *chosen() const { return chosenRow() < 0 ? nullptr : &m_records[chosenRow()]; }
    bool isStored(const Record &wanted) const { return positionOf(wanted.Id, m_stored) >= 0; }
    const Record &shown() const { return m_shown; } // as the entries were filled

    Changes changes() const {
        Changes found;
        QHash<QString, const Record *> former;
        for (const Record &stored : m_stored)
            former.insert(stored.Id, &stored);
        for (const Record &now : m_records) {
            const Record *before = former.take(now.Id);
            if (!before)
                found.added << now;
            else if (!isSame(*before, now))
                found.changed << Change{*before, now};
        }
        for (const Record &stored : m_stored) {
            if (former.contains(stored.Id))
                found.removed << stored;
        }
        return found;
    }

    bool readRecords() override {
        m_flex ? m_kind.columns.setUp(m_flex) : m_kind.columns.setUp(m_list, m_titles);
        columnsLaidOut();
        m_records = readAll();
        const bool isKnown = wasAnswered();
        sort();
        showList(-1);
        // What the grid can't show stays as it is.
        m_records.resize(std::min<qsizetype>(m_records.size(), grid()->rows() - firstRow()));
        noteStored();
        m_hasChanges = false;
        if (isKnown && m_records.isEmpty()) {
            m_records = firstRecords();
            m_hasChanges = !m_records.isEmpty();
            showList(-1);
        }
        showEntries(-1);
        return isKnown;
    }

    // Another window has changed something of the chosen record, which stays chosen.
    void readAgain(const std::function<bool(const Record &)> &isChosen) {
        if (!readRecords())
            VarnekLan::ShowMessage(QStringLiteral("DatabaseAway"));
        const auto shown = std::find_if(m_records.begin(), m_records.end(), isChosen);
        if (shown == m_records.end())
            return;
        chooseRow(int(shown - m_records.begin()));
        showChosen();
    }

    void showChosen() override { showEntries(chosenRow()); }

    void insertRecord() override {
        Record typed = newRecord();
        if (!take(typed, nullptr))
            return;
        const int place = placeOf(typed, -1);
        m_records.insert(place, typed);
        afterChange(place, Inserted);
    }

    void modifyRecord() override {
        const int row = chosenRow();
        const Record former = m_records[row];
        Record typed = former;
        if (!take(typed, &former) || (typed.Id != former.Id && tellUsers(former, true)))
            return;
        m_records.removeAt(row);
        const int place = placeOf(typed, row);
        m_records.insert(place, typed);
        afterChange(place, Modified);
    }

    void deleteRecord() override {
        const int row = chosenRow();
        if (const QStringList below = idsBelow(row); !below.isEmpty()) {
            constexpr bool isRenamable = true;
            tellUsed(QLatin1StringView(m_kind.record), below.join(u','), isRenamable);
            return;
        }
        if (tellUsers(m_records[row]))
            return;
        m_records.removeAt(row);
        afterChange(row, Deleted);
    }

    // Both records stay whole: what was typed meanwhile must be right, but isn't taken.
    void moveRecord(int step) override {
        const int row = chosenRow();
        Record typed = row < 0 ? newRecord() : m_records[row];
        if (!m_entries.take(typed) || row < 0 || row + step < 0 || row + step >= m_records.size())
            return;
        m_records.swapItemsAt(row, row + step);
        afterChange(row + step, Moved);
    }

    bool isEdited() const override { return m_entries.differsFrom(m_shown); }
    bool hasChanges() const override { return m_hasChanges; }

    bool settleWithOthers() override {
        const QList<Change> changed = changesOfStored(changes());
        QHash<QString, Record> present;
        if (changed.isEmpty() || !isOneRow())
            return true;
        try {
            present = presentOf(changed);
        } catch (const RunTimeError &) {
            return false;
        }
        const QString chosenId = chosen() ? chosen()->Id : QString();
        const QString shownId = m_shownRow < 0 ? QString() : m_records[m_shownRow].Id;
        const bool wasEdited = isEdited();
        for (const Change &change : changed)
            settle(change, present);
        m_hasChanges = changes().any();
        showList(-1);
        chooseRow(chosenId.isEmpty() ? -1 : positionOf(chosenId, m_records));
        m_shownRow = shownId.isEmpty() ? -1 : positionOf(shownId, m_records);
        if (!shownId.isEmpty() && (m_shownRow < 0 || !wasEdited))
            showEntries(m_shownRow);
        return true;
    }

    // For a window that opens more about the chosen record: it must be stored before. Nothing when the user
    // has chosen none or doesn't save, or when somebody else has deleted it.
    const Record *chosenAndStored() {
        if (!chosen())
            VarnekLan::ShowMessage(QStringLiteral("SelectInGrid"));
        else if (hasChanges() && !save())
            return nullptr;
        return chosen();
    }

    bool storeRecords(QString &reason) override {
        const Changes changes = this->changes();
        QString refused;
        QString failure;
        const bool isStored = runInTransaction(
            [&] {
                if (isOneRow() && hasNewContradiction(changesOfStored(changes))) {
                    refused = VarnekLan::GetMessageText(QStringLiteral("ChangedElsewhere"));
                    return false;
                }
                return store(changes, refused) && namesWhatIsThere(changes, refused);
            },
            &failure);
        if (isStored) {
            noteStored();
            m_hasChanges = false;
            // Rows are moved one by one, so only the whole outline can be wrong.
            if (const QStringList hidden = neverOffered(); !hidden.isEmpty())
                VarnekLan::ShowMessage(QStringLiteral("NeverOffered"), hidden.join(QStringLiteral(", ")));
        }
        reason = refused.isEmpty() ? failure : refused;
        return isStored;
    }
    // Deletions first: their ids may be free for others then. But a record with another id takes over what
    // the former one leaves.
    virtual bool store(const Changes &changes, QString &reason) {
        const auto all = [](const auto &records, const auto &step) {
            return std::all_of(records.begin(), records.end(), step);
        };
        const auto removeAll = [&] {
            return all(changes.removed, [&](const Record &gone) {
                return !isNeededNow(gone, reason) && remove(gone, &reason);
            });
        };
        return (isRenamable || removeAll()) &&
               all(changes.added,
                   [&](const Record &added) { return insert(withChangesOfOthers(added), &reason); }) &&
               (!isRenamable || removeAll()) &&
               all(changes.changed, [&](const Change &change) { return update(change, &reason); });
    }
    // Both have changed it, and not to the same.
    template <typename Column>
    bool isContradicted(const Column &column, const Change &change, const Record &present) const {
        const auto member = column.member;
        return isOverwritten(column.name) && change.now.*member != change.former.*member &&
               present.*member != change.former.*member && present.*member != change.now.*member;
    }
    bool isContradicted(const Change &change, const Record &present) const {
        bool isAny = false;
        record::forEachColumn<Record>(
            [&](const auto &column) { isAny |= isContradicted(column, change, present); });
        return isAny;
    }

    // As a renamed record was read or written last.
    const Record *formerOf(const Record &renamed) const {
        const int known = positionOf(renamed.storedId, m_stored);
        return known < 0 ? nullptr : &m_stored[known];
    }
    // Gives what belongs to a renamed record its new id.
    static bool moveLinks(const QString &table, const QString &column, const Record &renamed,
                          QString *reason) {
        return VarnekCom::SendChange(
            QStringLiteral("Upd %1 %2").arg(table, renamed.Id),
            ChangeRecord::update(table).setKey(column, renamed.Id).where(column, renamed.storedId), reason);
    }
    bool moveFields(const Record &renamed, QString *reason) const {
        return modFields::MoveOwnerFieldDefs(renamed.storedId, renamed.Id, tableName(), reason);
    }

    // Ids in capitals; one that is there already stays as it is stored.
    void takeInCapitals(Record &typed) const {
        const int known = positionOf(typed.Id, m_stored);
        typed.Id = known < 0 ? inCapitals(typed.Id) : m_stored[known].Id;
    }

    // What was typed as a record. False, and the user is told, when anything is wrong.
    bool take(Record &typed, const Record *former) const {
        if (!m_entries.take(typed) || !checkSeparators(m_entries) || !mayStore(typed, former))
            return false;
        if (typed.Id.isEmpty()) { // nobody types it
            typed.Id = newId();
            return true;
        }
        return (former && former->Id == typed.Id) || mayUseId(typed.Id, former);
    }

    enum Step { Inserted, Modified, Deleted, Moved };
    // What the user sees after a change of the record in that row: the record that the list marks.
    virtual void choose(int row, Step step) {
        const int chosen = step == Modified || step == Moved ? row : -1;
        chooseRow(chosen);
        showEntries(chosen);
    }
    // -1: those of a new record.
    void showEntries(int row) {
        m_shownRow = row;
        m_shown = row < 0 ? newRecord() : m_records[row];
        {
            const ScopedValue filling(m_isFilling, true);
            m_entries.show(m_shown);
            entriesShown();
        }
        showNextStep();
    }

    bool tellUsers(const Record &wanted, bool isToBeRenamed = false) const {
        try {
            Record known = wanted; // its users know it by the id that is stored
            if constexpr (isRenamable) {
                if (!wanted.storedId.isEmpty())
                    known.Id = wanted.storedId;
            }
            const QString ids = !isStored(known) ? QString()
                                : isToBeRenamed  ? usersOfId(known)
                                                 : usersOf(known);
            if (!ids.isEmpty())
                tellUsed(QLatin1StringView(m_kind.used ? m_kind.used : m_kind.record), ids,
                         !isToBeRenamed && usersOfId(known).isEmpty());
            return !ids.isEmpty();
        } catch (const RunTimeError &) { // nobody knows
            VarnekLan::ShowMessage(QStringLiteral("DatabaseAway"));
            return true;
        }
    }

    void replace(int row, const Record &record) { m_records[row] = record; }
    // Others in the list may follow from a record that was inserted, modified or deleted.
    virtual void adjustOthers() {}
    // After each change of the list.
    void afterChange(int row, Step step) {
        if (step != Moved)
            adjustOthers();
        if constexpr (requires(Record one) { one.Order = one.Order; }) {
            using Number = decltype(Record::Order);
            for (int i = 0; !m_kind.isBefore && i < m_records.size(); ++i)
                m_records[i].Order = Number(i + firstRow());
        }
        m_hasChanges = changes().any();
        showList(row);
        choose(row, step);
    }

    RecordForm<Record> m_entries;

private:
    static constexpr bool isRenamable = requires(Record one) { one.storedId; };

    void noteStored() {
        if constexpr (isRenamable) {
            for (Record &record : m_records)
                record.storedId = record.Id;
        }
        m_stored = m_records;
    }

    // Who has got another id here keeps what others have changed meanwhile.
    Record withChangesOfOthers(Record renamed) const {
        if constexpr (isRenamable) {
            const Record *former = renamed.isRenamed() ? formerOf(renamed) : nullptr;
            Record present;
            if (former && record::loadById(former->Id, present))
                record::keepChangesOfOthers(renamed, *former, present);
            requireAnswer();
        }
        return renamed;
    }

    // --- An outline

    // What a title heads. Without it nobody could choose them.
    QStringList idsBelow(int title) const {
        QStringList ids;
        if constexpr (requires(Record one) { one.Level; }) {
            if (!m_kind.isTitle || !m_kind.isTitle(m_records[title]))
                return ids;
            for (int i = title + 1; i < m_records.size() && m_records[i].Level > m_records[title].Level; ++i)
                ids << m_records[i].Id;
        }
        return ids;
    }

    // Those that no titles lead to.
    QStringList neverOffered() const {
        QStringList ids;
        if constexpr (requires(Record one) { one.Level; }) {
            int deepest = 1; // that can be reached here
            for (const Record &record : m_kind.isTitle ? m_records : QList<Record>()) {
                const bool isTitle = m_kind.isTitle(record);
                if (record.Level <= deepest)
                    deepest = isTitle ? record.Level + 1 : record.Level;
                else if (!isTitle)
                    ids << record.Id;
            }
        }
        return ids;
    }

    void colorTitles() {
        for (int i = 0; m_kind.isTitle && i < m_records.size(); ++i) {
            for (int column = 0; m_kind.isTitle(m_records[i]) && column < m_flex->cols(); ++column)
                m_flex->setCellColors(i + firstRow(), column, modCommon::PresentColor(modCommon::PAPER), -1);
        }
    }

    // --- What others have changed since the list was read

    // Also of records that have another id here.
    QList<Change> changesOfStored(const Changes &changes) const {
        QList<Change> all = changes.changed;
        if constexpr (isRenamable) {
            for (const Record &added : changes.added) {
                if (const Record *former = added.isRenamed() ? formerOf(added) : nullptr)
                    all << Change{*former, added};
            }
        }
        return all;
    }

    // By their stored ids in capitals. Nobody changes them before the transaction ends, if there is one.
    QHash<QString, Record> presentOf(const QList<Change> &changed) const {
        QStringList ids;
        for (const Change &change : changed)
            ids << change.former.Id;
        const QString condition = QStringLiteral("Id IN (%1)").arg(sqlTextList(ids));
        if (edb().inTransaction()) {
            edb().query(
                QStringLiteral("SELECT Id FROM %1 WHERE %2 FOR UPDATE").arg(sqlTable(tableName()), condition),
                {});
            requireAnswer();
        }
        QHash<QString, Record> present;
        for (const Record &record : record::load<Record>({.table = tableName(), .where = condition}))
            present.insert(record.Id.toUpper(), record);
        requireAnswer();
        return present;
    }

    bool hasNewContradiction(const QList<Change> &changed) const {
        if (changed.isEmpty())
            return false;
        const QHash<QString, Record> present = presentOf(changed);
        return std::any_of(changed.begin(), changed.end(), [&](const Change &change) {
            const auto there = present.constFind(change.former.Id.toUpper());
            return there == present.constEnd() ? !hasOnlyMoved(change) : isContradicted(change, *there);
        });
    }

    void settle(const Change &change, const QHash<QString, Record> &present) {
        const int row = positionOf(change.now.Id, m_records);
        const int stored = positionOf(change.former.Id, m_stored);
        const auto there = present.constFind(change.former.Id.toUpper());
        const auto mayOverrule = [&](const char *question) {
            return VarnekLan::ShowMessage(QLatin1StringView(question), nameOf(change.former)) ==
                   VarnekLan::Yes;
        };
        if (there == present.constEnd()) {
            m_stored.removeAt(stored); // a new record, if it is to come back
            if (hasOnlyMoved(change) || !mayOverrule("DeletedMeanwhile"))
                m_records.removeAt(row);
            else if constexpr (isRenamable)
                m_records[row].storedId.clear();
            return;
        }
        const bool overwrites = isContradicted(change, *there) && mayOverrule("ChangedMeanwhile");
        record::forEachColumn<Record>([&](const auto &column) {
            if (!isOverwritten(column.name))
                return;
            const auto member = column.member;
            const bool isOwn = change.now.*member != change.former.*member;
            if (!isOwn || (!overwrites && isContradicted(column, change, *there)))
                m_records[row].*member = (*there).*member;
            m_stored[stored].*member = (*there).*member;
        });
    }

    // Somebody may have begun to use it since it was deleted here.
    bool isNeededNow(const Record &gone, QString &reason) const {
        const QString users = usersOf(gone);
        if (!users.isEmpty())
            reason = usersOf::refusal(QLatin1StringView(m_kind.used ? m_kind.used : m_kind.record), gone.Id,
                                      users);
        return !users.isEmpty();
    }

    bool namesWhatIsThere(const Changes &changes, QString &reason) const {
        QHash<QString, QStringList> ids; // named anew
        const auto note = [&](const Record &now, const Record *former) {
            const auto before = former ? needs(*former) : QHash<QString, QStringList>();
            for (const auto &[table, wanted] : needs(now).asKeyValueRange()) {
                for (const QString &id : wanted) {
                    if (!before.value(table).contains(id))
                        ids[table] << id;
                }
            }
        };
        for (const Record &added : changes.added) {
            if constexpr (isRenamable)
                note(added, formerOf(added));
            else
                note(added, nullptr);
        }
        for (const Change &change : changes.changed)
            note(change.now, &change.former);
        return std::all_of(ids.keyValueBegin(), ids.keyValueEnd(), [&](const auto &wanted) {
            return usersOf::areThere(wanted.first, wanted.second, reason);
        });
    }

    int firstRow() const { return m_flex ? 1 : 0; }

    static bool hasOnlyMoved(Change change) {
        if constexpr (requires { change.now.Order = change.former.Order; })
            change.now.Order = change.former.Order;
        return record::isSame(change.former, change.now);
    }

    // For the database letter case doesn't tell ids apart.
    static int positionOf(const QString &id, const QList<Record> &records) {
        for (int i = 0; i < records.size(); ++i) {
            if (records[i].Id.compare(id, Qt::CaseInsensitive) == 0)
                return i;
        }
        return -1;
    }

    // What belongs to an id that was deleted or changed here is still there until this is saved: a record
    // with belongings of its own can't take it before, and nobody while another one takes them along.
    bool isHeld(const QString &id, const Record *former) const {
        if constexpr (isRenamable) {
            const auto had = [&](const Record &record) {
                return record.storedId.compare(id, Qt::CaseInsensitive) == 0;
            };
            if (former && !former->storedId.isEmpty())
                return !had(*former);
            return !isFormerIdFree() && std::any_of(m_records.begin(), m_records.end(), had);
        }
        return false;
    }

    // The list may not hold all records: the table is asked, too. Those deleted here are still in it.
    bool mayUseId(const QString &id, const Record *former) const {
        const int known = positionOf(id, m_records);
        const bool isListed = known >= 0 && !(former && m_records[known].Id == former->Id);
        const bool isFree = positionOf(id, m_stored) >= 0 ? !isHeld(id, former) : !isInTable(id);
        if (!isListed && isFree)
            return true;
        VarnekLan::ShowMessage(QStringLiteral("REPE"),
                               VarnekLan::TranslateText(QLatin1StringView(m_kind.record)));
        return false;
    }

    void sort() {
        if (m_kind.isBefore)
            std::stable_sort(m_records.begin(), m_records.end(), m_kind.isBefore);
        else if constexpr (requires(Record one) { one.Order = one.Order; })
            std::stable_sort(m_records.begin(), m_records.end(),
                             [](const Record &a, const Record &b) { return a.Order < b.Order; });
    }

    void showList(int place) {
        const ui::RedrawOff quiet(*grid());
        const int top = grid()->topRow();
        m_kind.columns.show(m_records, grid());
        colorTitles();
        rowsShown();
        fitColumns();
        grid()->setTopRow(top);
        if (place >= 0)
            grid()->ensureRowVisible(place + firstRow());
    }

    const Kind m_kind;
    QList<Record> m_records;
    QList<Record> m_stored; // as they were read, or written last
    Record m_shown;
    bool m_hasChanges = false;
};
