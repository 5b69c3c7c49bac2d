/*
 * Lets a person edit the six limits of a measure and hands the result to a callback. ShowIt keeps
 * the measure and writes its limits into the boxes; accept works on a copy, which ValidateLimits
 * fills from the boxes and checks, and calls the taker only if that succeeds. The list m_limits
 * drives the filling, the reading and the comparison, so its order from lowest to highest is part
 * of the check.
 */
#include "config/frmConfSPCLimits.h"
#include "app/frmEnterNumber.h"
#include "core/common/Regional.h"
#include "core/lang/VarnekLan.h"
#include "core/ui/formSize.h"
#include "core/ui/gridBars.h"
#include "core/ui/typedValues.h"

using namespace Qt::StringLiterals;

namespace {

// Three decimals; small limits have more of them, as long as they say something.
QString limitText(float limit) {
    constexpr int fewest = 3;
    const QString digits = VarnekUtiCommon::FieldToText(limit);
    // What follows the decimal symbol; a whole number has none and gives 0.
    const int decimals = int(digits.section(Regional::LocalDecimalSymbol(), 1).size());
    // Leaves small limits three significant digits: 0.01234 has the exponent -2, so 4 decimals are
    // useful and it shows as 0.0123. For 12.5 only 1 is useful, and the minimum makes it 12.500.
    // Zero is handled apart because it has no logarithm.
    const int useful = limit == 0 ? fewest : 2 - int(std::floor(std::log10(std::abs(limit))));
    return Regional::SafeFormatNumber(limit, std::max(fewest, std::min(decimals, useful)));
}

} // namespace

frmConfSPCLimits::frmConfSPCLimits() : Window(u"frmConfSPCLimits"_s) {
    describe();
    // Has to follow describe: the list copies the pointers to the boxes, which are null until the
    // window is built.
    m_limits = {{txtLAL, &Meas::LAL, "LAL"}, {txtLL, &Meas::LL, "LL"}, {txtLCL, &Meas::LCL, "LCL"},
                {txtUCL, &Meas::UCL, "UCL"}, {txtUL, &Meas::UL, "UL"}, {txtUAL, &Meas::UAL, "UAL"}};
    for (const Limit &limit : std::as_const(m_limits))
        modGUI_Uti::ConnectEntry(limit.box, QLatin1StringView(limit.name),
                                 {.type = VarnekUtiCommon::NumberValue});
    connect(cmdAccept, &TarskButton::clicked, this, &frmConfSPCLimits::accept);
    connect(cmdCancel, &TarskButton::clicked, this, [this] { goBack(); });
}

void frmConfSPCLimits::describe() {
    using namespace layout;
    const auto limit = [](ui::Label *&name, const char *labelName, ui::TextBox *&box, const char *boxName) {
        return row({space(), label(name, labelName, 96), text(box, boxName, 176), space()})
            .spacing(16)
            .height(44);
    };
    // Each pair encloses the next: from top to bottom the values fall.
    const auto pair = [&](int index, Item heading, Item upper, Item inner, Item lower) {
        return layers({shape(shaFrame, index, "shaFrame"),
                       column({std::move(heading), space()}).margins(20, 20),
                       column({std::move(upper), inner.height(stretch), std::move(lower)})
                           .spacing(20)
                           .margins(20, 20)});
    };
    const auto heading = [](ui::Label *&made, const char *name) {
        return label(made, name).width(264).height(44).letters(12, QFont::DemiBold);
    };
    // Built from the inside out: the control limits become the middle of the specification, and
    // that the middle of the alarm limits.
    const Item control = pair(2, heading(lblControlLim, "lblControlLim"),
                              limit(lblControlLimUp, "lblControlLimUp", txtUCL, "txtUCL"),
                              column({space(), label(lblLimitsEqual, "lblLimitsEqual").height(44), space()}),
                              limit(lblControlLimLow, "lblControlLimLow", txtLCL, "txtLCL"));
    const Item specification = pair(1, heading(lblClientLim, "lblClientLim"),
                                    limit(lblClientLimUp, "lblClientLimUp", txtUL, "txtUL"), control,
                                    limit(lblClientLimLow, "lblClientLimLow", txtLL, "txtLL"));
    const Item alarm = pair(0, heading(lblLimEntrada, "lblLimEntrada"),
                            limit(lblAbsurdLimUp, "lblAbsurdLimUp", txtUAL, "txtUAL"), specification,
                            limit(lblAbsurdLimLow, "lblAbsurdLimLow", txtLAL, "txtLAL"));
    build(column({row({label(lblTitle, "lblTitle").key({}).height(48).letters(18, QFont::DemiBold),
                       headerIcons(u"confspclmits.html"_s)})
                      .height(48),
                  Item(alarm).height(stretch),
                  row({button(cmdCancel, "cmdCancel", IC_Close, 96).height(stretch), space(),
                       button(cmdAccept, "cmdAccept", IC_Accept, 304).height(stretch)})
                      .height(68)})
              .spacing(12));
}

void frmConfSPCLimits::ShowIt(ui::Form *returnTo, const QString &name, const Meas &measure,
                              const Taker &take) {
    setCaption(modGUI_Uti::WindowCaption(name));
    lblTitle->setCaption(name);
    // Kept because ValidateLimits compares the boxes with it later; it must be the measure they
    // are filled from below.
    m_measure = measure;
    m_take = take;
    for (const Limit &limit : std::as_const(m_limits))
        limit.box->setText(limitText(measure.*limit.member));
    openFrom(returnTo);
    modGUI_Uti::SafeSetFocus(txtUAL);
}

// What is only shown rounded keeps its digits.
bool frmConfSPCLimits::ValidateLimits(Meas &typed) const {
    for (const Limit &limit : m_limits) {
        const QString text = limit.box->text().trimmed();
        // An untouched box is recognised by its text. With 0.01234 shown as 0.0123, typed keeps
        // the 0.01234 it was copied with; reading the box would cut it.
        if (text == limitText(m_measure.*limit.member))
            continue;
        const double value = Regional::CSafeDbl(text);
        // The value is read as a double, so one beyond the range of float, such as 1e39, is
        // refused before it is narrowed.
        if (!VarnekUtiCommon::IsValidValue(text, VarnekUtiCommon::NumberValue) ||
            std::abs(value) > std::numeric_limits<float>::max()) {
            modGUI_Uti::SafeSetFocus(limit.box);
            modMain::GetValueTypeText(VarnekUtiCommon::NumberValue);
            return false;
        }
        typed.*limit.member = float(value);
    }
    // Compares each limit with all above it, so the focus goes to the lowest one that is too high.
    // With 0, 1, 5, 6, 3, 7 from LAL to UAL that is LCL, as 5 is above the 3 of UL. Equal limits
    // pass.
    for (qsizetype i = 0; i + 1 < m_limits.size(); ++i) {
        const bool isLowest = std::all_of(m_limits.begin() + i + 1, m_limits.end(), [&](const Limit &above) {
            return typed.*m_limits[i].member <= typed.*above.member;
        });
        if (isLowest)
            continue;
        modGUI_Uti::SafeSetFocus(m_limits[i].box);
        VarnekLan::ShowMessage(u"WarnLimitLower"_s);
        return false;
    }
    return true;
}

void frmConfSPCLimits::accept() {
    // A copy, so a refused entry leaves m_measure as it was, and everything but the limits goes
    // back unchanged.
    Meas typed = m_measure;
    if (!ValidateLimits(typed))
        return;
    // The window is left before the taker runs, so the taker can go on in the window that opened
    // it.
    goBack();
    m_take(typed);
}
