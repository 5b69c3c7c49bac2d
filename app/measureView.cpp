/*
 * Builds in one call what is drawn of a machine's measures: the product first, then the measures
 * offered for it, then those chosen, then a loaded series for each. Each step feeds the next, so
 * without a product the view comes back with the machine alone.
 */
#include "app/measureView.h"

#include "data/quality/MeasSet.h"
#include "data/record/activeProduction.h"
#include "data/record/presentStamp.h"
#include "graphics/spcDraw.h"

using namespace Qt::StringLiterals;

static QString productOf(const MeasureView::Question &question) {
    // Stamps compare as text. A period that has ended is asked for at its end, any other at the
    // machine's present stamp.
    const bool isPast = question.to < VarnekUtiCommon::GetNowStamp();
    const QString moment = isPast ? question.to : modMain::PresentStamp(question.machine);
    return modMain::GetMachineActiveProduction(question.machine, moment).Id_Prod;
}

// The samples may be older than the period: charts need some to tell anything.
MeasureView MeasureView::read(const Question &question) {
    MeasureView view{.machine = question.machine, .product = productOf(question)};
    if (view.product.isEmpty())
        return view;
    view.offered = MeasSet::LoadByProductAndProcess(view.product, view.machine);
    for (const QString &measure : question.chosen) {
        if (view.offered.contains(measure))
            view.chosen << measure;
    }
    // Only when no earlier choice is still offered. An empty preference is tested apart, because
    // any text starts with an empty one.
    if (view.chosen.isEmpty() && !view.offered.isEmpty()) {
        const auto preferred =
            std::find_if(view.offered.begin(), view.offered.end(), [&](const QString &measure) {
                return !question.preferred.isEmpty() && measure.startsWith(question.preferred);
            });
        view.chosen << (preferred == view.offered.end() ? view.offered.first() : *preferred);
    }
    for (const QString &measure : std::as_const(view.chosen)) {
        // A measure "10-20-Width" gives program "10" and code "20".
        MeasureSeries series{.machine = view.machine,
                             .product = view.product,
                             .program = measure.section(u'-', 0, 0),
                             .code = measure.section(u'-', 1, 1)};
        series.load({}, question.to, spcDraw::histogramSamples);
        view.series << series;
    }
    return view;
}
