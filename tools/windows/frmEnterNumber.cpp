/*
 * Provides the number entry form in its different shapes: keypads for several value types, one
 * with an earlier entry, one for a key, and two questions. Keypads work on a static text box that
 * outlives the call, while questions go through InputForm and are ended by a timer. The entries
 * are built during static initialisation, and their functions run later with a form.
 */
#include "app/frmEnterNumber.h"
#include "core/lang/VarnekLan.h"
#include "platform/ui/TextBox.h"
#include "tools/windows/AllWindows.h"

using namespace Qt::StringLiterals;

namespace {

// Captures by copy, because the parameters are gone when the function runs. The field name is
// translated in there too, not during static initialisation.
WindowEntry keypad(const char *name, int type, const QString &value, const QString &field) {
    return window<frmEnterNumber>(name, [=](frmEnterNumber &form) {
        // One box serves all entries made by keypad, so its text is set anew each time.
        static ui::TextBox box;
        box.setText(value);
        form.ShowIt(&box, {.type = type, .fieldName = VarnekLan::TranslateText(field)});
    });
}

// The question ends at once, but its window stays.
WindowEntry question(const char *name, const EntryQuestion &question) {
    return window<frmEnterNumber>(name, [=](frmEnterNumber &form) {
        // Queued before InputForm, so that the first turn of the event loop ends the question.
        // With the form as context, the call is dropped if the form goes first.
        QTimer::singleShot(0, &form, &frmEnterNumber::useEnded);
        form.InputForm(question);
    });
}

// Both places of %1 take the same number, so the list runs from M1-Press 1 to M30-Press 30. The
// chosen indexes 1 and 4 below are therefore M2 and M5.
QStringList machines() {
    QStringList names;
    for (int i = 1; i <= 30; ++i)
        names.append(u"M%1-Press %1"_s.arg(i));
    return names;
}

void showHistory(frmEnterNumber &form) {
    static ui::TextBox box;
    box.setText(u"31/12/2024 23:59"_s);
    // The form is shown twice. A-1250 has six characters and is entered, while A-12 has four and
    // stays in the field as if still being typed.
    for (const QString &typed : {u"A-1250"_s, u"A-12"_s}) {
        form.ShowIt(&box, {.fieldName = VarnekLan::TranslateText(u"ProductCode"_s)});
        form.find<ui::TextBox>(u"txtText"_s)->setText(typed);
        if (typed.size() == 6) // an earlier entry
            emit form.find<TarskButton>(u"cmdEnter"_s)->clicked();
    }
}

const Windows windows{
    keypad("frmEnterNumber.number", VarnekUtiCommon::NumberValue, u"125"_s, u"lblQuantity"_s),
    keypad("frmEnterNumber.text", VarnekUtiCommon::TextValue, u"P-100"_s, u"ProductCode"_s),
    keypad("frmEnterNumber.time", VarnekUtiCommon::TimeValue, u"08:30"_s, u"Time"_s),
    keypad("frmEnterNumber.address", VarnekUtiCommon::IpAddressValue, u"192.168.1.2"_s, u"Server"_s),
    window<frmEnterNumber>("frmEnterNumber.history", showHistory),
    window<frmEnterNumber>("frmEnterNumber.key",
                           [](frmEnterNumber &form) {
                               // Static because the form gets its address. This box is separate
                               // from the one in keypad.
                               static ui::TextBox box;
                               form.ShowItForKey(&box);
                           }),
    question("frmEnterNumber.list", {.prompt = u"Machine"_s,
                                     .type = VarnekUtiCommon::MultipleChoiceValue,
                                     .values = machines(),
                                     .chosen = {machines()[1], machines()[4]}}),
    question("frmEnterNumber.lines", {.prompt = u"Comment"_s,
                                      .proposal = u"Tool changed\r\nWaiting for spare part"_s,
                                      .promptBeginning = u"Press 1, order A-10, product P-100 Housing"_s,
                                      .multiLine = true}),
};

} // namespace
