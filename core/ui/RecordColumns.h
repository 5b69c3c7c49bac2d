// The columns of a grid of records, each once with its title, width and value:
//
//     const RecordColumns<Mach> columns{
//         {"Machine", "12AL", &Mach::Id},
//         {"ProductionOrder", "16AL", [](const Mach &machine) { return machine.State.PN; }},
//     };
//     columns.setUp(mshMachines);
//     columns.show(machines, mshMachines);
//
// A number may be shown as a tick (&asTick) or in words, and a colour may stand before the text:
//
//     {"1AL", &Devi::KI, &asTick}, {"5AL", &Prod::Id, [](const Prod &product) { return colourOf(product); }}
//
// Where one text holds the captions of the whole grid, its key stands first and the columns have no titles:
//
//     const RecordColumns<Units> columns{"grtUnits", {{"0NL", &Units::Order}, {"30AL", &Units::Id}}};
#pragma once
#include "core/common/VarnekUtiCommon.h"
#include "core/lang/VarnekLan.h"
#include "core/ui/grids.h"
#include "platform/ui/FlexGrid.h"

inline QStringList asTick() {
    return {{}, QStringLiteral("✓")};
}

template <typename Record>
class RecordColumns {
public:
    class Column {
    public:
        // The title is a text key; the form is an entry of VarnekUti::SetupGridColumns. The value is a member
        // or a function of the record.
        template <typename Value>
        Column(const char *title, const char *form, Value value) : m_title(title), m_form(form) {
            if constexpr (std::is_member_object_pointer_v<Value>)
                m_text = [value](const Record &record) {
                    return VarnekUtiCommon::FieldToText(record.*value);
                };
            else
                m_text = value;
        }
        template <typename Value>
        Column(const char *form, Value value) : Column(nullptr, form, value) {}
        // The look is a function: of nothing, for the words of the numbers from 0 on, or of the record, for a
        // colour (-1: none).
        template <typename Value, typename Look>
        Column(const char *title, const char *form, Value value, Look look) : Column(title, form, value) {
            if constexpr (std::is_invocable_v<Look>)
                m_words = look;
            else
                m_colour = look;
        }
        template <typename Value, typename Look>
        requires(!std::is_convertible_v<Value, const char *>) Column(const char *form, Value value, Look look)
            : Column(nullptr, form, value, look) {}

    private:
        friend class RecordColumns;
        const char *m_title;
        const char *m_form;
        std::function<QString(const Record &)> m_text;
        std::function<QStringList()> m_words;
        std::function<int(const Record &)> m_colour;
    };

    RecordColumns(std::initializer_list<Column> columns) : m_columns(columns) {}
    RecordColumns(const char *captions, std::initializer_list<Column> columns)
        : m_captions(captions), m_columns(columns) {}

    // Lays the columns out; the grid is empty afterwards.
    void setUp(ui::FlexGrid *grid) const { VarnekUti::SetupGridColumns(grid, forms(), captions()); }
    void setUp(ui::ListGrid *grid, ui::TitleGrid *titles) const {
        VarnekUti::SetupHeaderAndGridColumns(grid, forms(), titles, captions());
        grid->clear();
    }

    // In place of all rows.
    void show(const QList<Record> &records, ui::GridBase *grid) const {
        const ui::RedrawOff quiet(*grid);
        grid->clear();
        QStringList rows;
        for (const Record &record : records)
            rows << row(record);
        VarnekUti::FillGridFromRows(rows, grid);
        auto *marked = qobject_cast<ui::FlexGrid *>(grid);
        for (int column = 0; column < m_columns.size(); ++column) {
            if (m_columns[column].m_words)
                grid->setColWords(column, m_columns[column].m_words());
            for (int i = 0; marked && m_columns[column].m_colour && i < records.size(); ++i)
                marked->setCellMark(i + 1, column, m_columns[column].m_colour(records[i]));
        }
    }
    // For a row of its own: its cells, parted by tabs.
    QString row(const Record &record) const {
        QStringList cells;
        for (const Column &column : m_columns)
            cells << column.m_text(record).replace(u'\t', u' ');
        return cells.join(u'\t');
    }

private:
    QString forms() const {
        QStringList forms;
        for (const Column &column : m_columns)
            forms << QLatin1StringView(column.m_form);
        return forms.join(u',');
    }
    QString captions() const {
        if (m_captions)
            return VarnekLan::TranslateText(QLatin1StringView(m_captions));
        QStringList titles;
        for (const Column &column : m_columns)
            titles << VarnekLan::TranslateText(QLatin1StringView(column.m_title)).replace(u',', u' ');
        return titles.join(u',');
    }

    const char *m_captions = nullptr;
    QList<Column> m_columns;
};
