/*
 * Builds layout items from the described options. In bareControlOf() the first three letters of a
 * control's name choose what is made; controlOf() adds the access key and the tip. rowsOf() and
 * gridOf() then join captions, controls and units into lines, the one with a common caption width
 * for the first entries, the other with a width for each column. The controls of the options and
 * their labels go through named(), which parts the name from the index and sets the size of the
 * letters.
 */
#include "console/Option.h"

#include "platform/ui/CheckBox.h"
#include "platform/ui/ComboBox.h"
#include "platform/ui/Form.h"
#include "platform/ui/Frame.h"
#include "platform/ui/Label.h"
#include "platform/ui/TextBox.h"
#include "platform/ui/accessKey.h"
#include "platform/ui/fonts.h"

#include <QShortcut>

using namespace Qt::StringLiterals;

namespace console::settings {

namespace {

constexpr double rowHeight = 24;
constexpr double rowGap = 3;
constexpr double letters = 9.75; // points
constexpr double mark = 28;      // a box to tick and the room behind it
constexpr double inset = 20;     // what belongs to the box above

struct Caption {
    QString text;
    qsizetype accessKey; // place of its letter; -1: none
};

// A doubled "&" stands for a plain one and is parked as "\a" while the mark is sought. "R&&D
// &list" becomes "R&D list" with the access key at 4, the place of the "l" once the mark is gone.
Caption captionOf(const char *described) {
    QString text = QString::fromUtf8(described).replace(u"&&"_s, u"\a"_s);
    const qsizetype key = text.indexOf(u'&');
    return {text.remove(u'&').replace(u'\a', u'&'), key};
}

QString plain(const char *caption) {
    return captionOf(caption).text;
}

// Measured without the marks and at the size of letters that named() sets; both must use the same
// size, or captions get cut.
double widthOf(const char *caption) {
    return std::ceil(fonts::measure(plain(caption), fonts::font(u"Tahoma"_s, letters)).width()) + 6;
}

// The prefix of the name, such as "txt" or "cmb", is all that tells the kinds apart, so a control
// that is named differently becomes a label.
QString kindOf(const Option &option) {
    return QString::fromLatin1(option.control).left(3);
}

// Alt and the letter behind the "&" lead to the control, as long as it can be seen.
void addAccessKey(ui::Widget &control, const char *caption) {
    const QKeySequence key = QKeySequence::mnemonic(QString::fromUtf8(caption));
    if (key.isEmpty())
        return;
    auto *shortcut = new QShortcut(key, &control);
    // A button is also clicked, as the focus alone would not press it.
    const auto lead = [&control] {
        control.setFocus(Qt::ShortcutFocusReason);
        if (auto *button = qobject_cast<TarskButton *>(&control))
            emit button->clicked();
    };
    QObject::connect(shortcut, &QShortcut::activated, &control, lead);
    // When several controls share a letter, Qt sends this signal instead of activated, to one
    // after the other, so that repeated keys walk through them.
    QObject::connect(shortcut, &QShortcut::activatedAmbiguously, &control, lead);
}

template <typename T>
layout::Item captioned(QLatin1StringView name, const char *described) {
    return named(name, [caption = captionOf(described)](QWidget *parent) {
        auto *made = new T(parent);
        made->setCaption(caption.text);
        if (caption.accessKey >= 0)
            ui::setAccessKey(*made, int(caption.accessKey));
        return made;
    });
}

// The view holds only until the end of this statement. That is enough, because named() copies the
// name into a QString at once.
layout::Item labelOf(const QString &name, const char *caption, double width) {
    return captioned<ui::Label>(QLatin1StringView(name.toLatin1()), caption).width(width);
}

// Other kinds show their caption themselves. An empty caption gets no label.
bool hasCaptionBefore(const Option &option) {
    return (kindOf(option) == "txt"_L1 || kindOf(option) == "cmb"_L1) && *option.caption;
}

// Numbers the boxes from the index in the first name: "chkDay(3)" gives chkDay(3) for Sunday up to
// chkDay(9) for Saturday.
layout::Item daysOf(const Option &option) {
    static const char *names[] = {"Sunday",   "Monday", "Tuesday", "Wednesday",
                                  "Thursday", "Friday", "Saturday"};
    static constexpr double widths[] = {86, 81, 83, 98}; // Sunday above Thursday, and so on
    const Place first = placeOf(QLatin1StringView(option.control));
    const auto day = [&](int number) {
        const QByteArray name = u"%1(%2)"_s.arg(first.name).arg(first.index + number).toLatin1();
        return captioned<ui::CheckBox>(QLatin1StringView(name), names[number]).width(widths[number % 4]);
    };
    return layout::column({layout::row({day(0), day(1), day(2), day(3)}).spacing(0),
                           layout::row({day(4), day(5), day(6)}).spacing(0)})
        .spacing(0);
}

layout::Item textOf(const Option &option) {
    // The maker keeps a copy of the option, but that copy holds bare pointers: the texts behind
    // them must live as long as the maker, as literals do.
    return named(QLatin1StringView(option.control), [option](QWidget *parent) {
        auto *box = new ui::TextBox(parent);
        if (option.isSecret)
            box->setPasswordChar(u"*"_s);
        // An option with a key stays empty here; only one without a key shows its standard from
        // the beginning.
        if (!*option.key)
            box->setText(QString::fromUtf8(option.standard));
        return box;
    });
}

layout::Item listOf(const Option &option) {
    return named(QLatin1StringView(option.control), [option](QWidget *parent) {
        auto *box = new ui::ComboBox(parent);
        box->addItems(QString::fromUtf8(option.choices).split(u'|', Qt::SkipEmptyParts));
        return box;
    });
}

layout::Item flagOf(const Option &option) {
    const bool isOn = !*option.key && option.standard == "1"_L1;
    // A set width wins; a caption of several rows takes the room that is left, and a single one
    // just its text and the box.
    return captioned<ui::CheckBox>(QLatin1StringView(option.control), option.caption)
        .width(option.width > 0    ? option.width
               : option.height > 1 ? double(layout::stretch)
                                   : widthOf(option.caption) + mark)
        .height(option.height * rowHeight)
        .with([isOn](ui::Widget &made) { static_cast<ui::CheckBox &>(made).setValue(isOn); });
}

layout::Item bareControlOf(const Option &option) {
    const QLatin1StringView name(option.control);
    const QString kind = kindOf(option);
    // Without a width of its own, a control with a unit gets 60, so that the unit stands close
    // behind it.
    const double width = option.width != 0 ? option.width : *option.behind ? 60 : double(layout::stretch);
    if (kind == "txt"_L1)
        return textOf(option).width(width);
    if (kind == "cmb"_L1)
        return listOf(option).width(width);
    if (kind == "chk"_L1)
        return flagOf(option);
    if (kind == "opt"_L1)
        return captioned<ui::OptionButton>(name, option.caption).width(widthOf(option.caption) + mark);
    if (kind == "cmd"_L1)
        return captioned<TarskButton>(name, option.caption)
            .width(option.width > 0 ? option.width : widthOf(option.caption) + 28)
            .with([](ui::Widget &made) { made.setEnabled(true); });
    return labelOf(QString::fromLatin1(option.control), option.caption,
                   option.width > 0 ? option.width : double(layout::stretch))
        .height(option.height * rowHeight);
}

layout::Item controlOf(const Option &option) {
    layout::Item item = bareControlOf(option);
    item.with([caption = option.caption](ui::Widget &made) { addAccessKey(made, caption); });
    return *option.toolTip ? item.tip(QString::fromUtf8(option.toolTip)) : item;
}

// Entries of a group begin under each other.
double widestCaption(const std::vector<Row> &rows) {
    // Only the first option of each row counts. Its inset is added, because lineOf() takes it off
    // again.
    double widest = 0;
    for (const Row &row : rows) {
        if (hasCaptionBefore(row.front()))
            widest = std::max(widest, widthOf(row.front().caption) + (row.front().indented ? inset : 0));
    }
    return widest;
}

// Days need two lines, as daysOf() makes two. Otherwise the first option sets the height for the
// whole row.
int linesOf(const Row &row) {
    return row.front().form == Form::Days ? 2 : row.front().height;
}

// Swaps the prefix and keeps the index: "txtServer(7)" gets "lblServer(7)", and its unit
// "lblUnitServer(7)".
QString labelNameOf(const Option &option) {
    return *option.captionName ? QString::fromLatin1(option.captionName)
                               : u"lbl"_s + QString::fromLatin1(option.control).sliced(3);
}

QString unitNameOf(const Option &option) {
    return *option.behindName ? QString::fromLatin1(option.behindName)
                              : u"lblUnit"_s + QString::fromLatin1(option.control).sliced(3);
}

void addUnit(std::vector<layout::Item> &parts, const Option &option) {
    if (*option.behind)
        parts.push_back(labelOf(unitNameOf(option), option.behind, widthOf(option.behind)));
}

layout::Item cellOf(Option option, double captionWidth) {
    const bool isFlag = kindOf(option) == "chk"_L1;
    // Set before bareControlOf() could choose 60 for an entry with a unit, so that the entries
    // fill their cells. A flag keeps its own width and has a space behind it.
    if (option.width == 0 && !isFlag)
        option.width = layout::stretch;
    std::vector<layout::Item> parts;
    if (hasCaptionBefore(option))
        parts.push_back(labelOf(labelNameOf(option), option.caption, captionWidth));
    parts.push_back(controlOf(option));
    addUnit(parts, option);
    if (isFlag)
        parts.push_back(layout::space());
    return layout::row(std::move(parts)).spacing(6).width(layout::stretch);
}

layout::Item lineOf(const Row &row, double captionWidth) {
    std::vector<layout::Item> parts;
    const Option &first = row.front();
    // The spacing of 6 between parts follows, which makes up the full inset.
    if (first.indented)
        parts.push_back(layout::space(inset - 6));
    for (const Option &option : row) {
        // An indented caption is narrower by its inset, so that the controls still begin in one
        // column. With a caption width of 120, 14 + 6 + 100 + 6 and 120 + 6 both lead to 126.
        // Captions further on in the row take just their own width.
        const double leading = captionWidth - (option.indented ? inset : 0);
        if (hasCaptionBefore(option))
            parts.push_back(labelOf(labelNameOf(option), option.caption,
                                    &option == &first ? leading : widthOf(option.caption)));
        parts.push_back(option.form == Form::Days ? daysOf(option) : controlOf(option));
        addUnit(parts, option);
    }
    return layout::row(std::move(parts)).spacing(6).height(linesOf(row) * rowHeight);
}

} // namespace

// Without a bracket the index stays -1. Otherwise the closing bracket is cut off before the number
// is read.
Place placeOf(QLatin1StringView control) {
    const QString name = control;
    const qsizetype bracket = name.indexOf(u'(');
    return bracket < 0 ? Place{name} : Place{name.left(bracket), name.mid(bracket + 1).chopped(1).toInt()};
}

layout::Item named(QLatin1StringView control, std::function<ui::Widget *(QWidget *)> make) {
    const Place place = placeOf(control);
    return layout::Item(place.name.toLatin1().constData(), layout::usual, std::move(make))
        .key({})
        .letters(letters)
        .height(rowHeight)
        .with([index = place.index](ui::Widget &made) { made.setIndex(index); });
}

// Follows the same conditions and names as lineOf() and cellOf(). When these change, this must
// change with them, or it names labels that nobody has made.
std::vector<Place> companionsOf(const Option &option) {
    std::vector<Place> places;
    if (hasCaptionBefore(option))
        places.push_back(placeOf(QLatin1StringView(labelNameOf(option).toLatin1())));
    if (*option.behind)
        places.push_back(placeOf(QLatin1StringView(unitNameOf(option).toLatin1())));
    return places;
}

layout::Item gridOf(const std::vector<Row> &rows) {
    std::vector<double> captions;
    for (const Row &row : rows) {
        // The longest row decides how many columns there are; new ones begin with a width of 0.
        captions.resize(std::max(captions.size(), row.size()));
        for (size_t column = 0; column < row.size(); ++column) {
            if (hasCaptionBefore(row[column]))
                captions[column] = std::max(captions[column], widthOf(row[column].caption));
        }
    }
    std::vector<layout::Item> lines;
    for (const Row &row : rows) {
        std::vector<layout::Item> cells;
        // Shorter rows are filled up with spaces, so that their cells keep the width of the
        // others.
        for (size_t column = 0; column < captions.size(); ++column)
            cells.push_back(column < row.size() ? cellOf(row[column], captions[column]) : layout::space());
        lines.push_back(layout::row(std::move(cells)).spacing(14).height(rowHeight));
    }
    return layout::column(std::move(lines)).spacing(rowGap);
}

layout::Item rowsOf(const std::vector<Row> &rows) {
    const double captions = widestCaption(rows);
    std::vector<layout::Item> lines;
    for (const Row &row : rows)
        lines.push_back(lineOf(row, captions));
    return layout::column(std::move(lines)).spacing(rowGap);
}

// Must add up as rowsOf() lays out: a row of one line and one of two give 24 + 3 + 48 = 75, with
// no gap after the last.
double heightOf(const std::vector<Row> &rows) {
    double height = 0;
    for (const Row &row : rows)
        height += linesOf(row) * rowHeight + rowGap;
    return height - rowGap;
}

// The frame's item must make a ui::Frame, as the cast relies on it. The content begins below the
// title, and the caption loses its marks.
layout::Item framed(layout::Item frame, const char *caption, layout::Item content) {
    return layout::inside(
        frame.letters(letters).with([caption = plain(caption)](ui::Widget &made) {
            static_cast<ui::Frame &>(made).setCaption(caption);
        }),
        layout::column({layout::space(ui::Frame::titleHeight), std::move(content), layout::space(8)})
            .spacing(0)
            .margins(10, 0));
}

} // namespace console::settings
