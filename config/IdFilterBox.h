// An entry for the areas or machines that belong to a record: a comma list of ids, or the word for all that
// the user may give. Whoever enters it sees each id and can take some away.
#pragma once
#include "data/area/idFilters.h"
#include "platform/ui/TextBox.h"

#include <functional>

class IdFilterBox {
public:
    // Machines are chosen among those of the areas, a comma list.
    void connectTo(ui::TextBox *box, int kind, const QString &name, std::function<QString()> areas = {});

    // Of a new record an empty list stands for all.
    void show(const QString &ids, bool isNew);
    bool isEdited() const { return m_box->text() != m_caption && m_box->text() != m_expanded; }
    // Every id. All that the user may give: the record keeps what this user doesn't see.
    QString ids() const;
    QStringList added() const; // which the record didn't have
    // Areas with the ways there: whoever has an area gets to it. Those that were not changed stay as they
    // are.
    QString idsWithWays() const;
    // In place of the former ones, and not the word for all.
    bool hasTypedIds() const { return isEdited() && !isAll(m_box->text()); }
    // False after telling of an id that there isn't.
    bool check() const;

private:
    QString areas() const { return m_areas ? m_areas() : QString(); }
    bool isAll(const QString &text) const;
    QString expanded(const QString &text) const;

    ui::TextBox *m_box = nullptr;
    int m_kind = modGUI_Uti::FilterLines;
    std::function<QString()> m_areas;
    // As they were shown.
    QString m_ids;
    QString m_shownAreas;
    QString m_caption;
    QString m_expanded; // the same with every id
    bool m_isNew = false;
};

// What a person or terminal has from now on: areas and machines as comma lists, and the ways to machines that
// were added. False after telling that the database doesn't answer.
bool takePlaces(const IdFilterBox &areas, const IdFilterBox &machines, QString &lines, QString &processes);
