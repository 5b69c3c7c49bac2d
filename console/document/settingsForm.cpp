#include "console/document/settings.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "core/system/RunTimeError.h"
#include "platform/clock.h"
#include "platform/regional.h"
#include "platform/ui/CheckBox.h"
#include "platform/ui/ComboBox.h"
#include "platform/ui/Form.h"
#include "platform/ui/Frame.h"
#include "platform/ui/TextBox.h"

#include <cmath>

using namespace Qt::StringLiterals;

namespace console::settings {

static layout::Item frameOf(const Group &group) {
    const double height = ui::Frame::titleHeight + heightOf(group.rows) + 8;
    return framed(named(QLatin1StringView(group.name), [](QWidget *parent) { return new ui::Frame(parent); })
                      .height(height),
                  group.caption, rowsOf(group.rows));
}

layout::Item columnsOf(const Page &page) {
    std::vector<layout::Item> columns;
    for (const std::vector<Group> &groups : page.columns) {
        std::vector<layout::Item> frames;
        for (const Group &group : groups)
            frames.push_back(frameOf(group));
        frames.push_back(layout::space());
        columns.push_back(layout::column(std::move(frames)).spacing(8));
    }
    return layout::row(std::move(columns)).spacing(8);
}

QString textIn(const ui::Form &form, const char *entry) {
    return at<ui::TextBox>(form, entry).text();
}

bool isTicked(const ui::Form &form, const char *box) {
    return at<ui::CheckBox>(form, box).isTicked();
}

void forEach(const std::function<void(const Option &option, const Group &group)> &visit) {
    for (const Page &page : pages()) {
        for (const auto &groups : page.columns) {
            for (const Group &group : groups) {
                for (const Row &row : group.rows) {
                    for (const Option &option : row)
                        visit(option, group);
                }
            }
        }
    }
}

int boxesOf(const Option &option) {
    return option.form == Form::Days ? 7 : 1;
}

namespace {

template <typename T = ui::Widget>
T *find(ui::Form *form, const Place &place) {
    return form->find<T>(place.name, place.index);
}

Store storeOf(const Option &option) {
    return option.form == Form::Registry ? Store::Supervisor : Store::Table;
}

bool isKept(const Option &option) {
    return *option.key && option.form != Form::Special;
}

bool ticks(Form form, const QString &value) {
    return form == Form::UnlessZero                       ? value != "0"_L1
           : form == Form::NonZero || form == Form::Ratio ? atof(value.toLatin1()) != 0
                                                          : value == "1"_L1;
}

void select(ui::ComboBox &list, int index) {
    if (index < 0 || index >= list.listCount())
        throw RunTimeError(RunTimeError::InvalidPropertyValue, u"Not in the list"_s);
    list.setListIndex(index);
}

void showInList(const Option &option, ui::ComboBox &list, const QString &value) {
    const QString shown = value.isEmpty() ? QString::fromUtf8(option.standard) : value;
    if (option.form == Form::Position)
        select(list, wholeNumber(shown));
    else if (option.form == Form::FromOne)
        select(list, wholeNumber(shown) - 1);
    else if (option.form == Form::FromLast)
        select(list, list.listCount() - 1 - wholeNumber(shown));
    else
        showEntry(list, shown);
}

QString readable(const Option &option, const QString &stored) {
    if (option.form == Form::Encoded)
        return modCommon::DecryptText(stored, {});
    if (option.form != Form::Stamp || stored.trimmed().isEmpty())
        return stored;
    const QDateTime date = VarnekUtiCommon::StampToDate(stored.trimmed());
    if (date == clockwork::emptyDate())
        throw RunTimeError(RunTimeError::TypeMismatch, u"Type mismatch"_s);
    return withSeconds(date);
}

QString storable(const Option &option, const QString &typed) {
    switch (option.form) {
    case Form::Trimmed:
        return typed.trimmed();
    case Form::Encoded:
        return modCommon::EncryptText(typed, {});
    case Form::Stamp:
        return typed.trimmed().isEmpty()
                   ? QString()
                   : VarnekUtiCommon::DateToStamp(VarnekUtiCommon::ParseDateText(typed, true));
    default:
        return typed;
    }
}

QString entryOf(const Option &option, const ui::ComboBox &list) {
    const int position = list.listIndex();
    return option.form == Form::Position   ? QString::number(position)
           : option.form == Form::FromOne  ? QString::number(position + 1)
           : option.form == Form::FromLast ? QString::number(list.listCount() - 1 - position)
                                           : list.text();
}

// What each box adds to the number that several of them share. The first one in the description has the
// lowest number in its array.
class Weights {
public:
    int of(const Option &option, const Place &place) {
        const QString key = QString::fromLatin1(option.key);
        if (!m_first.contains(key))
            m_first.insert(key, place.index);
        return 1 << (place.index - m_first[key] + (option.form == Form::Days ? 1 : 0));
    }

private:
    QHash<QString, int> m_first;
};

void show(ui::Form *form, const Option &option, const QString &value, bool isStored, Weights &weights) {
    Place place = placeOf(QLatin1StringView(option.control));
    if (option.form == Form::Days || option.form == Form::Bits) {
        const int mask = wholeNumber(value);
        for (int box = 0; box < boxesOf(option); ++box, ++place.index) {
            const bool isOn = mask & weights.of(option, place);
            find<ui::CheckBox>(form, place)->setValue(isOn ? ui::CheckTicked : ui::CheckClear);
        }
    } else if (auto *text = find<ui::TextBox>(form, place)) {
        text->setText(isStored ? readable(option, value) : value);
    } else if (auto *check = find<ui::CheckBox>(form, place)) {
        check->setValue(option.form == Form::Registry ? std::clamp(atoi(value.toLatin1()), 0, 2)
                                                      : int(ticks(option.form, value)));
    } else if (auto *choice = find<ui::OptionButton>(form, place)) {
        if ((atof(value.toLatin1()) == 1) == (place.index == 1))
            choice->setValue(true);
    } else if (auto *list = find<ui::ComboBox>(form, place)) {
        showInList(option, *list, value);
    }
}

} // namespace

int wholeNumber(const QString &text) {
    const auto number = localform::toNumber(text.trimmed());
    if (!number)
        throw RunTimeError(RunTimeError::TypeMismatch, u"Type mismatch"_s);
    const double whole = std::nearbyint(*number);
    if (std::abs(whole) > std::numeric_limits<int>::max())
        throw RunTimeError(RunTimeError::Overflow, u"Overflow"_s);
    return int(whole);
}

QString withSeconds(const QDateTime &date) {
    return localform::shortDate(date) + u' ' + localform::longTime(date);
}

void showEntry(ui::ComboBox &list, const QString &text) {
    for (int index = 0; index < list.listCount(); ++index) {
        if (list.list(index) == text)
            return list.setListIndex(index);
    }
    list.addItem(text);
    list.setListIndex(list.listCount() - 1);
}

QStringList showValues(ui::Form *form, const QHash<QString, QString> &stored, Store store) {
    QStringList unusable;
    Weights weights;
    forEach([&](const Option &option, const Group &) {
        if (store != storeOf(option) || !isKept(option))
            return;
        const QString key = QString::fromLatin1(option.key);
        const auto found = stored.constFind(key);
        const bool isStored = found != stored.cend();
        const QString standard = QString::fromUtf8(option.standard);
        try {
            show(form, option, isStored ? *found : standard, isStored, weights);
        } catch (const RunTimeError &) {
            show(form, option, standard, false, weights);
            if (!unusable.contains(key))
                unusable << key;
        }
    });
    return unusable;
}

void showValue(ui::Form *form, const QString &key, const QString &value) {
    Weights weights;
    forEach([&](const Option &option, const Group &) {
        if (QLatin1StringView(option.key) == key)
            show(form, option, value, true, weights);
    });
}

Values enteredValues(ui::Form *form, Store store) {
    Values values;
    Weights weights;
    forEach([&](const Option &option, const Group &) {
        if (store != storeOf(option) || !isKept(option))
            return;
        const QString key = QString::fromLatin1(option.key);
        Place place = placeOf(QLatin1StringView(option.control));
        QString value;
        if (option.form == Form::Days || option.form == Form::Bits) {
            int sum = !values.isEmpty() && values.last().first == key ? values.last().second.toInt() : 0;
            for (int box = 0; box < boxesOf(option); ++box, ++place.index) {
                const int weight = weights.of(option, place);
                sum += find<ui::CheckBox>(form, place)->isTicked() ? weight : 0;
            }
            value = QString::number(sum);
        } else if (const auto *text = find<ui::TextBox>(form, place)) {
            value = storable(option, text->text());
        } else if (const auto *check = find<ui::CheckBox>(form, place)) {
            value = option.form == Form::Registry ? QString::number(check->value())
                    : !check->isTicked()          ? u"0"_s
                    : option.form == Form::Ratio  ? u"4"_s
                                                  : u"1"_s;
        } else if (const auto *choice = find<ui::OptionButton>(form, place)) {
            if (!choice->value())
                return;
            value = QString::number(place.index);
        } else if (const auto *list = find<ui::ComboBox>(form, place)) {
            value = entryOf(option, *list);
        }
        if (!values.isEmpty() && values.last().first == key)
            values.last().second = value;
        else
            values.append({key, value});
    });
    return values;
}

// A caption and a unit go with their control. What nobody governs answers as soon as it is ready.
void followBoxes(ui::Form *form, const std::function<bool(const Option &option)> &isReady) {
    const auto isOn = [form](const char *name) {
        const auto *box = *name ? find<ui::CheckBox>(form, placeOf(QLatin1StringView(name))) : nullptr;
        return !box || (box->isTicked() && box->enabled());
    };
    const auto enable = [form](const Place &place, bool on) {
        if (ui::Widget *control = find(form, place))
            control->setEnabled(on);
    };
    forEach([&](const Option &option, const Group &group) {
        const bool isGovernor = QLatin1StringView(option.control) == QLatin1StringView(group.governor);
        const bool isGoverned = option.isAlone
                                    ? isTicked(*form, option.governor)
                                    : isOn(option.governor) && (isGovernor || isOn(group.governor));
        const bool on = isReady(option) && isGoverned;
        Place place = placeOf(QLatin1StringView(option.control));
        for (int box = 0; box < boxesOf(option); ++box, ++place.index)
            enable(place, on);
        for (const Place &companion : companionsOf(option))
            enable(companion, on);
    });
}

} // namespace console::settings
