#include "console/document/settings.h"
#include "platform/ui/CheckBox.h"
#include "platform/ui/ComboBox.h"
#include "platform/ui/Form.h"
#include "platform/ui/Frame.h"
#include "platform/ui/TextBox.h"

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

namespace {

template <typename T = ui::Widget>
T *find(ui::Form *form, const Place &place) {
    return form->find<T>(place.name, place.index);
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

bool isKept(const Option &option) {
    return *option.key && option.form != Form::Registry && option.form != Form::Special;
}

bool isTicked(Form form, const QString &value) {
    return form == Form::UnlessZero                       ? value != "0"_L1
           : form == Form::NonZero || form == Form::Ratio ? atof(value.toLatin1()) != 0
                                                          : value == "1"_L1;
}

} // namespace

void showValues(ui::Form *form, const QHash<QString, QString> &stored) {
    QHash<QString, int> bits; // of each key that several boxes share
    forEach([&](const Option &option, const Group &) {
        const QString key = QString::fromLatin1(option.key);
        const QString value = stored.value(key, QString::fromUtf8(option.standard));
        Place place = placeOf(QLatin1StringView(option.control));
        if (option.form == Form::Days || option.form == Form::Bits) {
            int &bit = bits[key];
            for (int box = 0; box < (option.form == Form::Days ? 7 : 1); ++box, ++place.index) {
                const int weight = 1 << (option.form == Form::Days ? box + 1 : bit++);
                find<ui::CheckBox>(form, place)->setValue(value.toInt() & weight ? 1 : 0);
            }
        } else if (auto *text = find<ui::TextBox>(form, place)) {
            text->setText(value);
        } else if (auto *check = find<ui::CheckBox>(form, place)) {
            check->setValue(isTicked(option.form, value));
        } else if (auto *choice = find<ui::OptionButton>(form, place)) {
            choice->setValue(value.toInt() == place.index);
        } else if (auto *list = find<ui::ComboBox>(form, place)) {
            option.form == Form::Position   ? list->setListIndex(value.toInt())
            : option.form == Form::FromOne  ? list->setListIndex(value.toInt() - 1)
            : option.form == Form::FromLast ? list->setListIndex(list->listCount() - 1 - value.toInt())
                                            : list->setText(value);
        }
    });
}

Values enteredValues(ui::Form *form) {
    Values values;
    QHash<QString, int> bits;
    forEach([&](const Option &option, const Group &) {
        if (!isKept(option))
            return;
        const QString key = QString::fromLatin1(option.key);
        Place place = placeOf(QLatin1StringView(option.control));
        QString value;
        if (option.form == Form::Days || option.form == Form::Bits) {
            int &bit = bits[key];
            int sum = bit > 0 ? values.last().second.toInt() : 0;
            for (int box = 0; box < (option.form == Form::Days ? 7 : 1); ++box, ++place.index) {
                const int weight = 1 << (option.form == Form::Days ? box + 1 : bit++);
                sum += find<ui::CheckBox>(form, place)->isTicked() ? weight : 0;
            }
            value = QString::number(sum);
        } else if (const auto *text = find<ui::TextBox>(form, place)) {
            value = option.form == Form::Trimmed ? text->text().trimmed() : text->text();
        } else if (const auto *check = find<ui::CheckBox>(form, place)) {
            value = !check->isTicked() ? u"0"_s : option.form == Form::Ratio ? u"4"_s : u"1"_s;
        } else if (const auto *choice = find<ui::OptionButton>(form, place)) {
            if (!choice->value())
                return;
            value = QString::number(place.index);
        } else if (const auto *list = find<ui::ComboBox>(form, place)) {
            const int position = list->listIndex();
            value = option.form == Form::Position   ? QString::number(position)
                    : option.form == Form::FromOne  ? QString::number(position + 1)
                    : option.form == Form::FromLast ? QString::number(list->listCount() - 1 - position)
                                                    : list->text();
        }
        if (!values.isEmpty() && values.last().first == key)
            values.last().second = value;
        else
            values.append({key, value});
    });
    return values;
}

// A caption and a unit go with their control.
void followBoxes(ui::Form *form) {
    const auto isOn = [form](const char *name) {
        const auto *box = *name ? find<ui::CheckBox>(form, placeOf(QLatin1StringView(name))) : nullptr;
        return !box || (box->isTicked() && box->enabled());
    };
    const auto enable = [form](Place place, bool on) {
        if (ui::Widget *control = find(form, place))
            control->setEnabled(on);
    };
    forEach([&](const Option &option, const Group &group) {
        const bool isGovernor = QLatin1StringView(option.control) == QLatin1StringView(group.governor);
        if (isGovernor || (!*option.governor && !*group.governor))
            return;
        const bool on =
            option.isAlone ? find<ui::CheckBox>(form, placeOf(QLatin1StringView(option.governor)))->isTicked()
                           : isOn(option.governor) && isOn(group.governor);
        Place place = placeOf(QLatin1StringView(option.control));
        for (int box = 0; box < (option.form == Form::Days ? 7 : 1); ++box, ++place.index)
            enable(place, on);
        for (const Place &companion : companionsOf(option))
            enable(companion, on);
    });
}

} // namespace console::settings
