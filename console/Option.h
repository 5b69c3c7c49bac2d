// The words that describe the entries of the console's windows, each entry once:
//
//     text("txtServer(7)", "&Port:", "NotEmailSMTPPort", "25"),
//     text("txtNotifyTUMin", "&Longer than:", "NotifyTUMin", "0").unit("min.").needs("chkNotifyEvent(2)"),
//
// The control's name, what stands before it ("&" marks the letter that leads there with Alt), and for options
// of the settings document the key under which the value is kept, and the value without a row. Controls,
// their places, loading, saving and enabling all follow from these lines.
#pragma once
#include "core/ui/Layout.h"

#include <vector>

namespace console::settings {

// How a value is kept; the usual form of each kind of control needs no word.
enum class Form {
    Usual,      // text as typed; "1" or "0"; text of the chosen item
    Trimmed,    // text without the blanks around it
    Position,   // of the chosen item, from 0
    FromOne,    // the same from 1
    FromLast,   // the same from the end of the list
    UnlessZero, // ticked by everything but "0"
    NonZero,    // ticked by every number but 0
    Ratio,      // the same, kept as "4"
    Encoded,    // two hexadecimal digits for each scrambled character
    Stamp,      // 14 digits, shown as date and time
    Bits,       // the ticks of several boxes are one number
    Days,       // the same for the days of a week: Sunday is bit 1
    Registry,   // a value of the supervisor service, not a row of the table
    Special     // its own function reads and writes it
};

class Option {
public:
    Option(const char *control, const char *caption, const char *key = "", const char *standard = "")
        : control(control), caption(caption), key(key), standard(standard) {}

    Option &unit(const char *text, const char *name = "") { return behind = text, behindName = name, *this; }
    Option &as(Form value) { return form = value, *this; }
    Option &needs(const char *check) { return governor = check, *this; } // enabled while that box is ticked
    Option &alone() { return isAlone = true, *this; } // whatever governs that box and the group
    Option &under(const char *check) { return indented = true, needs(check); }
    Option &label(const char *name) { return captionName = name, *this; }
    Option &tip(const char *text) { return toolTip = text, *this; }
    Option &wide(double pixels) { return width = pixels, *this; }
    Option &secret() { return isSecret = true, *this; }
    Option &over(int rows) { return height = rows, *this; }             // a text of several lines
    Option &items(const char *texts) { return choices = texts, *this; } // parted by "|"

    const char *control;
    const char *caption;
    const char *key;
    const char *standard;
    const char *behind = "";
    const char *behindName = "";
    const char *captionName = "";
    const char *governor = "";
    const char *toolTip = "";
    const char *choices = "";
    double width = 0; // 0: numbers with a unit are short, all else takes the room that is left
    int height = 1;   // in rows
    Form form = Form::Usual;
    bool isAlone = false;
    bool indented = false;
    bool isSecret = false;
};

// All of them make an option; the word tells the reader what it is.
using text = Option;
using flag = Option;
using list = Option;
using choice = Option;
using button = Option;
using note = Option;
// Seven boxes of an array from that number on.
inline Option days(const char *firstBox, const char *key, const char *standard) {
    return Option(firstBox, "", key, standard).as(Form::Days);
}

struct Row : std::vector<Option> {
    Row(Option only) : std::vector<Option>{std::move(only)} {}
    Row(std::initializer_list<Option> options) : std::vector<Option>(options) {}
};

// The controls of single rows. The entries begin under each other.
layout::Item rowsOf(const std::vector<Row> &rows);
// Equal cells under each other, one an entry.
layout::Item gridOf(const std::vector<Row> &rows);
// Inside a ui::Frame, under its caption.
layout::Item framed(layout::Item frame, const char *caption, layout::Item content);
double heightOf(const std::vector<Row> &rows);

// "txtServer(7)" is number 7 of txtServer.
struct Place {
    QString name;
    int index = -1; // in its array
};
Place placeOf(QLatin1StringView control);
layout::Item named(QLatin1StringView control, std::function<ui::Widget *(QWidget *)> make);
// What stands beside the control and goes with it: its caption and its unit, where it has them.
std::vector<Place> companionsOf(const Option &option);

} // namespace console::settings
