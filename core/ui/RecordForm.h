// Binds the entries of a window to the members of a record, each once:
//
//     RecordForm<Mach> m_entries;
//     m_entries.text(txtId, &Mach::Id, "Code", {.mandatory = true, .isId = true})
//         .text(txtDesc, &Mach::Desc, "lblDesc")
//         .number(txtCycle, &Mach::CycleT, "lblCycle")
//         .check(chkAuto, &Mach::Auto);
//     m_entries.show(machine);
//     if (m_entries.take(machine)) ...
//
// Text boxes select their text when they get the focus, offer the keypad of touch terminals and put in the
// separators of dates and times.
#pragma once
#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/ui/lists.h"
#include "platform/ui/CheckBox.h"
#include "platform/ui/ComboBox.h"
#include "platform/ui/TextBox.h"

#include <functional>
#include <limits>

struct EntryRule {
    int type = VarnekUtiCommon::TextValue;
    bool mandatory = false;
    bool isId = false;         // letters without accents, digits and . \ / _
    bool dotForbidden = false; // in an id
    double min = 0;            // equal limits are none
    double max = 0;
    int operation = 0; // of the keypad, when the window does more with a new value
};

// What people write freely: names, descriptions, comments.
inline constexpr EntryRule freeText{.type = VarnekUtiCommon::FreeTextValue};
inline constexpr EntryRule neededText{.type = VarnekUtiCommon::FreeTextValue, .mandatory = true};

// Offers what a touch terminal has for typing; the program puts it in.
using KeypadOpener = std::function<void(ui::TextBox *box, const QString &name, const EntryRule &rule)>;
KeypadOpener &entryKeypad();

// The entries without their record: what they hold, and whether it is right.
class EntryList {
public:
    // All boxes empty, combos without a choice.
    void clear() const;
    // True when every entry is right. The first wrong one gets the focus, and a message tells what it needs.
    // An id that nobody has changed may be any.
    bool check(const std::function<bool(qsizetype entry)> &isUnchanged = {}) const;
    struct Box {
        ui::TextBox *box;
        const char *name; // text key
    };
    QList<Box> boxes() const;
    // Brings a wrong entry into sight, in windows that don't show all of them at once.
    std::function<void(ui::Widget *entry)> reveal;

protected:
    void addBox(ui::TextBox *box, const char *name, const EntryRule &rule);
    void addWidget(ui::Widget *control, const char *property, const QVariant &empty);

    QVariant value(qsizetype entry) const;
    void setValue(qsizetype entry, const QVariant &value) const;
    bool holds(qsizetype entry, const QVariant &value) const;

private:
    struct Entry {
        ui::Widget *control;
        const char *property; // that holds its value
        QVariant empty;
        const char *name = nullptr; // text key; only boxes with one are checked
        EntryRule rule;
    };
    static bool mayTake(const Entry &entry, bool isNew);

    QList<Entry> m_entries;
};

template <typename Record>
class RecordForm : public EntryList {
public:
    // The name is the text key of what the box holds, for messages and the keypad.
    template <typename Base>
    RecordForm &text(ui::TextBox *box, QString Base::*member, const char *name, const EntryRule &rule = {}) {
        addBox(box, name, rule);
        return bind([=](const Record &record) { return QVariant(record.*member); },
                    [=](Record &record, const QVariant &value) { record.*member = value.toString(); });
    }
    // What people read and type is stored in another way; the members bound before have their new values
    // already.
    RecordForm &text(ui::TextBox *box, const char *name, const EntryRule &rule,
                     const std::function<QString(const Record &)> &textOf,
                     const std::function<void(Record &, const QString &)> &write) {
        addBox(box, name, rule);
        return bind([=](const Record &record) { return QVariant(textOf(record)); },
                    [=](Record &record, const QVariant &value) { write(record, value.toString()); });
    }
    template <typename Base, typename Number>
    RecordForm &number(ui::TextBox *box, Number Base::*member, const char *name, EntryRule rule = {}) {
        if (std::is_integral_v<Number> && rule.min == rule.max) {
            rule.min = double(std::numeric_limits<Number>::min());
            rule.max = double(std::numeric_limits<Number>::max());
        }
        rule.type = std::is_integral_v<Number> && rule.min >= 0 ? VarnekUtiCommon::DigitsValue
                                                                : VarnekUtiCommon::NumberValue;
        addBox(box, name, rule);
        return bind(
            [=](const Record &record) { return QVariant(VarnekUtiCommon::FieldToText(record.*member)); },
            [=](Record &record, const QVariant &value) {
                record.*member = Number(Regional::CSafeDbl(value.toString()));
            });
    }
    // A stamp that people read and type as a date, with its time when the rule's type is
    // DateTimeWithSecondsValue.
    template <typename Base>
    RecordForm &date(ui::TextBox *box, QString Base::*member, const char *name, EntryRule rule = {}) {
        const bool isDay = rule.type != VarnekUtiCommon::DateTimeWithSecondsValue;
        if (isDay)
            rule.type = VarnekUtiCommon::DateValue;
        addBox(box, name, rule);
        return bind(
            [=](const Record &record) { return QVariant(Regional::ToDateStd(record.*member, isDay)); },
            [=](Record &record, const QVariant &value) {
                record.*member = Regional::StdDateToYYYYMMDDhhmmss(value.toString());
            });
    }
    template <typename Base, typename Number>
    RecordForm &check(ui::CheckBox *box, Number Base::*member) {
        addWidget(box, "Value", int(ui::CheckClear));
        return bind([=](const Record &record) { return QVariant(record.*member != 0 ? 1 : 0); },
                    [=](Record &record, const QVariant &value) { record.*member = Number(value.toInt()); });
    }
    using EntryList::check;
    // One bit of the value.
    template <typename Base, typename Number>
    RecordForm &bit(ui::CheckBox *box, Number Base::*member, int bit) {
        addWidget(box, "Value", int(ui::CheckClear));
        const int weight = 1 << bit;
        return bind([=](const Record &record) { return QVariant((record.*member & weight) != 0 ? 1 : 0); },
                    [=](Record &record, const QVariant &value) {
                        record.*member =
                            Number(value.toInt() ? record.*member | weight : record.*member & ~weight);
                    });
    }
    // A time of day that is stored without its colon.
    template <typename Base>
    RecordForm &time(ui::TextBox *box, QString Base::*member, const char *name, EntryRule rule = {}) {
        rule.type = VarnekUtiCommon::TimeValue;
        addBox(box, name, rule);
        return bind(
            [=](const Record &record) {
                const QString &stored = record.*member;
                return QVariant(stored.isEmpty() ? QString() : stored.left(2) + u':' + stored.mid(2, 2));
            },
            [=](Record &record, const QVariant &value) {
                const QString digits = value.toString().remove(u':');
                record.*member = digits.isEmpty() ? QString() : digits.rightJustified(4, u'0');
            });
    }
    // A moment that people read and type as a time of day. Which one they mean near that of the record, and
    // how it is stored, `momentOf` says; the members bound before have their new values there already.
    template <typename Base>
    RecordForm &moment(ui::TextBox *box, QString Base::*member, const char *name,
                       const std::function<QString(const QString &time, const Record &record)> &momentOf,
                       EntryRule rule = {}) {
        rule.type = VarnekUtiCommon::TimeWithSecondsValue;
        addBox(box, name, rule);
        return bind(
            [=](const Record &record) {
                const QString &stored = record.*member;
                return QVariant(stored.isEmpty()
                                    ? QString()
                                    : VarnekUtiCommon::StampToTimeText(VarnekUtiCommon::StampOf(stored)));
            },
            [=](Record &record, const QVariant &value) {
                const QString time = value.toString();
                record.*member = time.isEmpty() ? QString() : momentOf(time, record);
            });
    }
    // The position in the list, counted from `first`, is the value.
    template <typename Base, typename Number>
    RecordForm &choice(ui::ComboBox *box, Number Base::*member, int first = 0) {
        addWidget(box, "ListIndex", -1);
        return bind(
            [=](const Record &record) {
                const int place = int(record.*member) - first;
                return QVariant(place < box->listCount() ? place : -1);
            },
            [=](Record &record, const QVariant &value) {
                if (value.toInt() >= 0)
                    record.*member = Number(value.toInt() + first);
            });
    }
    // The items stand in another order than their values.
    template <typename Base, typename Number>
    RecordForm &choice(ui::ComboBox *box, Number Base::*member, const std::function<int(int)> &placeOf,
                       const std::function<int(int)> &valueAt) {
        addWidget(box, "ListIndex", -1);
        return bind(
            [=](const Record &record) { return QVariant(placeOf(int(record.*member))); },
            [=](Record &record, const QVariant &value) { record.*member = Number(valueAt(value.toInt())); });
    }
    // Each item stands for the code at its place.
    template <typename Base>
    RecordForm &choice(ui::ComboBox *box, QString Base::*member, const QStringList &codes) {
        addWidget(box, "ListIndex", -1);
        return bind(
            [=](const Record &record) { return QVariant(int(codes.indexOf(record.*member))); },
            [=](Record &record, const QVariant &value) { record.*member = codes.value(value.toInt()); });
    }
    // The items are "code-description", the member holds the code.
    template <typename Base>
    RecordForm &code(ui::ComboBox *box, QString Base::*member) {
        addWidget(box, "ListIndex", -1);
        return bind(
            [=](const Record &record) {
                return QVariant(VarnekUti::FindCodeItem(record.*member, box, false));
            },
            [=](Record &record, const QVariant &value) {
                record.*member = box->list(value.toInt()).section(u'-', 0, 0);
            });
    }

    // The item's text is the value.
    template <typename Base>
    RecordForm &item(ui::ComboBox *box, QString Base::*member) {
        addWidget(box, "ListIndex", -1);
        return bind(
            [=](const Record &record) {
                return QVariant(VarnekUti::FindListItem(record.*member, box, true));
            },
            [=](Record &record, const QVariant &value) { record.*member = box->list(value.toInt()); });
    }

    void show(const Record &record) const {
        for (qsizetype i = 0; i < m_bindings.size(); ++i)
            setValue(i, m_bindings[i].read(record));
    }
    // The record was read again: entries whose value is another one now show it, the others stay as typed.
    void follow(const Record &former, const Record &now) const {
        for (qsizetype i = 0; i < m_bindings.size(); ++i) {
            const QVariant value = m_bindings[i].read(now);
            if (value != m_bindings[i].read(former))
                setValue(i, value);
        }
    }
    // False, and the record stays as it is, when an entry is wrong.
    bool take(Record &record) const {
        if (!check([&](qsizetype entry) { return holds(entry, m_bindings[entry].read(record)); }))
            return false;
        for (qsizetype i = 0; i < m_bindings.size(); ++i) {
            // What only looks rounded keeps its digits.
            if (!holds(i, m_bindings[i].read(record)))
                m_bindings[i].write(record, value(i));
        }
        return true;
    }
    // Has somebody typed anything that the record does not hold?
    bool differsFrom(const Record &record) const {
        for (qsizetype i = 0; i < m_bindings.size(); ++i) {
            if (!holds(i, m_bindings[i].read(record)))
                return true;
        }
        return false;
    }

private:
    struct Binding {
        std::function<QVariant(const Record &)> read;
        std::function<void(Record &, const QVariant &)> write;
    };
    RecordForm &bind(std::function<QVariant(const Record &)> read,
                     std::function<void(Record &, const QVariant &)> write) {
        m_bindings.append({std::move(read), std::move(write)});
        return *this;
    }

    QList<Binding> m_bindings; // one for each entry
};
