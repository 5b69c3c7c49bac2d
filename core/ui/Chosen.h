// The record that a window has chosen from a list, as it was read: what its entries show and what its buttons
// change.
//
//     Chosen<tstc> m_issue;
//     m_issue.entries.text(txtCode, &tstc::Id_ComI, "Code").moment(txtTimeTo, &tstc::EndTime, "ToHour", ...);
//     m_issue.choose(issue);                  // its row was pressed
//     m_issue.follow(issues);                 // the list was read again
//     m_issue.showAgain();                    // the panel with the entries opens
//     const auto issue = m_issue.needed();    // else, and when an entry is wrong, the person was told
//     if (tstc now; issue && m_issue.entries.take(now = *issue))
//         store(*issue, now);
//
// The entries differ from the record only where this person has typed, and only that is written. Whoever
// writes looks under a lock whether the row is still as it was read (record::holdAsRead).
#pragma once
#include "core/lang/VarnekLan.h"
#include "core/ui/RecordForm.h"
#include "core/ui/ShownTexts.h"

#include <algorithm>
#include <optional>

template <typename Record>
class Chosen {
public:
    RecordForm<Record> entries;

    // Nothing while no record is chosen.
    const Record *record() const { return m_record ? &*m_record : nullptr; }
    QString id() const { return m_record ? m_record->Id : QString(); }
    // For a command: a copy, since questions let events run. Nothing, and the person was told, while no
    // record is chosen.
    std::optional<Record> needed() const {
        if (!m_record)
            VarnekLan::ShowMessage(QStringLiteral("SelectInGrid"));
        return m_record;
    }

    void choose(const Record &record) {
        m_record = record;
        m_isByPerson = true;
        entries.show(record);
    }
    // The window has chosen it by itself, or the person has changed what was to be changed.
    void release() { m_isByPerson = false; }
    // Does a typed time belong to something else? Beside a record that a person has chosen it never does.
    bool isLeftBy(const ui::TextBox *time) const {
        return !m_record || (!m_isByPerson && ShownTexts::isTyped(time));
    }
    void clear() {
        m_record.reset();
        entries.clear();
    }
    // As it was read: what was typed and never stored goes.
    void showAgain() const { m_record ? entries.show(*m_record) : entries.clear(); }
    // What others have changed shows; what this person has typed elsewhere stays. A record that is gone is no
    // longer chosen.
    void follow(const QList<Record> &records) {
        if (!m_record)
            return;
        const auto found = std::ranges::find(records, m_record->Id, &Record::Id);
        if (found == records.end())
            return clear();
        entries.follow(*m_record, *found);
        m_record = *found;
    }

private:
    std::optional<Record> m_record;
    bool m_isByPerson = false;
};
