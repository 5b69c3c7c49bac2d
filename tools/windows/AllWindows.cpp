#include "tools/windows/AllWindows.h"
#include "app/frmCalendar.h"
#include "app/frmConfWhoAmI0.h"
#include "app/frmConfWhoAmI1.h"
#include "app/frmEnterNumber.h"
#include "app/frmLanguageSel.h"
#include "app/frmMain.h"
#include "app/frmMessage.h"
#include "app/frmSplash.h"
#include "app/frmSync.h"
#include "core/lang/VarnekLan.h"
#include "platform/ui/TextBox.h"

using namespace Qt::StringLiterals;

namespace {

template <typename Form>
WindowEntry entry(const QString &name, const std::function<void(Form &)> &prepare) {
    return {name, [prepare] {
                auto form = std::make_unique<Form>();
                form->load();
                prepare(*form);
                return form;
            }};
}

QList<frmMessage::Option> options(int count) {
    QList<frmMessage::Option> list;
    for (int i = 1; i <= count; ++i)
        list.append({{}, VarnekLan::TranslateText(u"LogType%1"_s.arg(i, 3, 10, QChar(u'0'))), IC_Link});
    return list;
}

WindowEntry keypad(const QString &name, int type, const QString &value, const QString &field) {
    return entry<frmEnterNumber>(u"frmEnterNumber."_s + name, [=](frmEnterNumber &form) {
        static ui::TextBox box;
        box.setText(value);
        form.ShowIt(&box, {.type = type, .fieldName = VarnekLan::TranslateText(field)});
    });
}

// The question ends at once, but its window stays.
WindowEntry question(const QString &name, const EntryQuestion &question) {
    return entry<frmEnterNumber>(u"frmEnterNumber."_s + name, [=](frmEnterNumber &form) {
        QTimer::singleShot(0, &form, &frmEnterNumber::useEnded);
        form.InputForm(question);
    });
}

QStringList machines() {
    QStringList names;
    for (int i = 1; i <= 30; ++i)
        names.append(u"M%1-%2 %1"_s.arg(i).arg(VarnekLan::TranslateText(u"Machine"_s)));
    return names;
}

ui::TextBox *dateBox() {
    static ui::TextBox box;
    box.setText(u"31/12/2024 23:59"_s);
    return &box;
}

} // namespace

const QList<WindowEntry> &allWindows() {
    static const QList<WindowEntry> windows{
        {u"frmLanguageSel"_s,
         [] {
             return std::make_unique<frmLanguageSel>(QList<VarnekLan::LanguageFile>{
                 {u"Z9Lang_en"_s, u"English"_s, u"1.0"_s}, {u"Z9Lang_de"_s, u"Deutsch"_s, u"1.0"_s}});
         }},
        entry<frmMessage>(u"frmMessage"_s,
                          [](frmMessage &form) {
                              form.ShowMessage(u"SavingChanges"_s, {}, {.showProgress = true});
                              form.ShowProgress(0.4);
                          }),
        entry<frmMessage>(u"frmMessage.text"_s,
                          [](frmMessage &form) { form.ShowMessage(u"DateTimeIncorrectAsNotConnected"_s); }),
        entry<frmMessage>(u"frmMessage.progress"_s,
                          [](frmMessage &form) {
                              form.ShowProgress_Prepare();
                              form.ShowProgress(0.6);
                          }),
        entry<frmMessage>(u"frmMessage.options"_s,
                          [](frmMessage &form) { form.ShowOptions(options(6), nullptr, {}); }),
        entry<frmCalendar>(u"frmCalendar"_s,
                           [](frmCalendar &form) { form.open(dateBox(), frmCalendar::NoTime, false); }),
        entry<frmCalendar>(u"frmCalendar.time"_s,
                           [](frmCalendar &form) { form.open(dateBox(), frmCalendar::WithSeconds, false); }),
        keypad(u"number"_s, VarnekUtiCommon::NumberValue, u"125"_s, u"lblQuantity"_s),
        keypad(u"text"_s, VarnekUtiCommon::TextValue, u"P-100"_s, u"ProductCode"_s),
        keypad(u"time"_s, VarnekUtiCommon::TimeValue, u"08:30"_s, u"Time"_s),
        keypad(u"address"_s, VarnekUtiCommon::IpAddressValue, u"192.168.1.2"_s, u"Server"_s),
        entry<frmEnterNumber>(u"frmEnterNumber.history"_s,
                              [](frmEnterNumber &form) {
                                  for (const QString &typed : {u"A-1250"_s, u"A-12"_s}) {
                                      form.ShowIt(dateBox(),
                                                  {.fieldName = VarnekLan::TranslateText(u"ProductCode"_s)});
                                      form.find<ui::TextBox>(u"txtText"_s)->setText(typed);
                                      if (typed.size() == 6) // an earlier entry
                                          emit form.find<TarskButton>(u"cmdEnter"_s)->clicked();
                                  }
                              }),
        entry<frmEnterNumber>(u"frmEnterNumber.key"_s,
                              [](frmEnterNumber &form) { form.ShowItForKey(dateBox()); }),
        question(u"list"_s, {.prompt = u"Machine"_s,
                             .type = VarnekUtiCommon::MultipleChoiceValue,
                             .values = machines(),
                             .chosen = {machines()[1], machines()[4]}}),
        question(u"lines"_s, {.prompt = u"Comment"_s,
                              .proposal = u"Tool changed\r\nWaiting for spare part"_s,
                              .promptBeginning = u"Press 1, order A-10, product P-100 Housing"_s,
                              .multiLine = true}),
        entry<frmSplash>(u"frmSplash"_s, [](frmSplash &form) { form.ShowSplash(); }),
        entry<frmSplash>(u"frmSplash.about"_s, [](frmSplash &form) { form.ShowAbout(); }),
        entry<frmConfWhoAmI0>(u"frmConfWhoAmI0"_s, [](frmConfWhoAmI0 &form) { form.ShowIt({}); }),
        entry<frmConfWhoAmI0>(
            u"frmConfWhoAmI0.approval"_s,
            [](frmConfWhoAmI0 &form) { form.AutoCtrlAuthenticate(&the<frmMessage>(), {}, {}, 0); }),
        entry<frmConfWhoAmI1>(u"frmConfWhoAmI1"_s, [](frmConfWhoAmI1 &form) { form.ShowIt({}); }),
        entry<frmConfWhoAmI1>(
            u"frmConfWhoAmI1.approval"_s,
            [](frmConfWhoAmI1 &form) { form.AutoCtrlAuthenticate(&the<frmMessage>(), {}, {}, 0); }),
        entry<frmMain>(u"frmMain"_s, [](frmMain &form) { form.ShowInit(nullptr, false, false); }),
        entry<frmSync>(u"frmSync"_s, [](frmSync &form) { form.ShowIt(nullptr); }),
        entry<frmSync>(u"frmSync.receiving"_s,
                       [](frmSync &form) {
                           form.ShowForm({.origin = u"CENTRAL"_s,
                                          .destinations = u"T01"_s,
                                          .group = 21,
                                          .from = u"20240103000000"_s,
                                          .to = u"20240105000000"_s,
                                          .statusKey = u"ReceivingSync"_s,
                                          .total = 120,
                                          .received = 30,
                                          .progressBar = true});
                       }),
    };
    return windows;
}
