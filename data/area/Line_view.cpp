// The colour and label of an area, from its figures or from the present states of its machines.
#include "core/common/Regional.h"
#include "core/common/modCommon.h"
#include "data/area/AreaStates.h"
#include "data/machine/indicators.h"

using namespace Qt::StringLiterals;

namespace {

// Takes a fraction, not a percentage: 0.85 becomes 85%.
QString wholePercent(double fraction) {
    return Regional::SafeFormatNumber(fraction * 100, 0, {.groupDigits = true}) + u'%';
}

} // namespace

// Period 0 asks for the present machine states, other periods for stored figures. When oee is
// null, the figures are read from the table here.
void Line::LineColorView(int period, int kind, const OeeL *oee) {
    if (period == 0) {
        show(modCommon::TimeUseTypeColorRole(AreaStates(Scheduled != 0).of(*this)));
        return;
    }
    // Limits as they are now; who may not see the area sees no figures.
    if (!LoadRecord(Id)) {
        show(modCommon::WHITE);
        return;
    }
    OeeL figures;
    if (!oee)
        figures.GetRecord(Id);
    showFigure(period, kind, oee ? *oee : figures);
}

// Unlike LineColorView, this loads nothing for periods other than 0: the caller must have filled
// each area's limits and OEE beforehand.
void Line::ColorLines(QList<Line> &lines, int period, int kind) {
    if (period != 0) {
        for (Line &line : lines)
            line.showFigure(period, kind, line.OEE);
        return;
    }
    // One AreaStates serves the whole list, so its flag is set as soon as a single area is
    // scheduled.
    AreaStates states(
        std::any_of(lines.begin(), lines.end(), [](const Line &line) { return line.Scheduled != 0; }));
    for (Line &line : lines)
        line.show(modCommon::TimeUseTypeColorRole(states.of(line)));
}

void Line::showFigure(int period, int kind, const OeeL &oee) {
    // Costs and failures are told of machines only.
    if (period < 0 || kind < 0 || kind > OeeL::OperativeOEE) {
        show(modCommon::WHITE);
        return;
    }
    // GetOEE sets timeBase by reference. Periods count from 1 here because 0 means the present
    // state, so period 1 asks GetOEE for 0.
    float timeBase = 0;
    const float figure = oee.GetOEE(period - 1, kind, timeBase);
    const float green = kind == OeeL::OEE ? GreenTargetOEE() : GreenTargetEP();
    const float yellow = kind == OeeL::OEE ? YellowTargetOEE() : YellowTargetEP();
    // Without a time base there is nothing to compare, so only the target is shown. With limits
    // 0.85 and 0.6, a figure of 0.7 is yellow, yet its label still compares it with the green
    // limit.
    if (timeBase == 0)
        show(modCommon::GREY_MID, u"N/A<"_s + wholePercent(green));
    else if (figure >= green)
        show(modCommon::GREEN, wholePercent(figure) + u">="_s + wholePercent(green));
    else
        show(figure >= yellow ? modCommon::YELLOW : modCommon::RED,
             modMain::ComparedPercents(figure * 100, u'<', green * 100));
}

void Line::show(int colorRole, const QString &figure) {
    VisColor = modCommon::PresentColor(colorRole);
    VisLabel = Id + u'-' + Desc + (figure.isEmpty() ? QString() : u":\r\n"_s + figure);
}
