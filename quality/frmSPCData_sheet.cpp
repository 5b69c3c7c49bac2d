// The sheet of values and the one that is being typed: gauge, issue and comment belong to the chosen cell.
#include "app/frmSelect.h"
#include "core/common/Regional.h"
#include "core/common/capitals.h"
#include "core/db/requireAnswer.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/colors.h"
#include "core/ui/grids.h"
#include "core/ui/typedValues.h"
#include "data/quality/Spci.h"
#include "graphics/measurePainting.h"
#include "platform/regional.h"
#include "platform/ui/secondPress.h"
#include "quality/ValueGauge.h"
#include "quality/frmSPCData.h"

using namespace Qt::StringLiterals;
using modCommon::PresentColor;

namespace {

constexpr quint8 oneMeasure = 1, columnByColumn = 2; // types of programs
// The part of the grid in view: fitColumns shares the height among five rows and lets no column
// become narrower than a fifth of the width.
constexpr int shownRows = 5, shownColumns = 5;

QString limitText(float limit) {
    constexpr int singlePrecision = 7;
    return localform::numberText(limit, singlePrecision);
}

} // namespace

// --- The sheet

void frmSPCData::prepareSheet() {
    // While this is set, samplesChanged and noteCell return at once, so the texts written here
    // aren't taken for a person's input.
    const ScopedValue loading(m_isLoading, true);
    txtNumMeasures->setText(u"1"_s);
    QList<Spcd> stored;
    QList<CapturedValue> captured;
    if (!m_alerts.isEmpty() && !m_lacksSamples) {
        const Answers answers;
        // Without a named sample the alerts themselves say what to load. With one, the part after
        // the first hyphen goes along with it: 12-345-6 gives 345-6.
        stored = m_sample.isEmpty() ? Spcd::LoadDataById2s(m_alerts)
                                    : Spcd::LoadSample(m_alerts.section(u'-', 1), m_sample);
        captured = capturedValues::load(stored);
        if (!answers.areAll()) { // a new sample would stand beside the stored one
            clearSheet();
            VarnekLan::ShowMessage(u"DatabaseAway"_s);
            return;
        }
    }
    // A stored sample has a fixed extent, so the number of samples can be changed only when
    // nothing was loaded.
    txtNumMeasures->setEnabled(stored.isEmpty());
    if (!stored.isEmpty()) {
        showMoment(VarnekUtiCommon::StampOf(stored.first().Id2));
        txtPN->setText(stored.first().PN);
    }
    beginSheet(1, int(stored.size()));
    m_sheet.show(captured);
    // A complete stored sample is locked like one being typed, and only then is it searched for a
    // value that still needs an answer. Otherwise goToNext looks for an empty cell.
    if (m_sheet.isComplete())
        holdSample();
    // Whoever comes to explain a value finds it chosen.
    const SampleSheet::Question question =
        m_sheet.isComplete() ? m_sheet.nextQuestion() : SampleSheet::Question();
    question.kind == SampleSheet::Question::None ? goToNext() : goTo(question.place);
}

// Stored samples may be larger than those that are taken now.
void frmSPCData::beginSheet(int samples, int stored) {
    followVersions();
    const Meas *chosen = chosenMeasure();
    // One column is enough for a program of one measure, and for stored samples that belong to
    // alerts. Otherwise there is a column for each entry of m_measures, and the chosen measure
    // plays no part.
    const bool takesOne = m_programType == oneMeasure || (!m_alerts.isEmpty() && !m_lacksSamples);
    QList<SampleSheet::Column> columns;
    for (const Meas &measure : takesOne ? QList<Meas>{*chosen} : m_measures)
        columns.append({measure, measure.Unit()});
    // Only the first column grows, and only upwards: a size of 5 with 8 stored values becomes 8,
    // with 3 it stays 5. The change is made in this list and leaves m_measures as it was.
    qint16 &size = columns.first().measure.SizeSb;
    size = std::max(size, qint16(stored));
    m_sheet = SampleSheet(columns, samples);
    // The old place may lie outside the new sheet, so no cell is chosen until a caller goes to
    // one.
    m_place = {};
    grtCaptureMeasure->setRows(1);
    // Both grids need the same number of columns, since the upper one holds the captions for the
    // values in the lower one.
    for (ui::ListGrid *grid : std::initializer_list<ui::ListGrid *>{grtCaptureMeasure, grdCaptureMeasure})
        grid->setCols(m_sheet.cols());
    for (int col = 0; col < m_sheet.cols(); ++col)
        grtCaptureMeasure->setCellText(0, col, m_sheet.measure(col).Id_Meas());
    grdCaptureMeasure->setRows(m_sheet.rows());
    fitColumns();
}

// Takes back the values along with what depends on them: the chosen place, the unsaved mark, the
// timer and the number of samples. showCell comes last, so that it finds no cell and empties the
// fields as well.
void frmSPCData::clearSheet() {
    const ScopedValue loading(m_isLoading, true);
    m_sheet = {};
    m_place = {};
    m_isDirty = false;
    tmrMeasures.setEnabled(false);
    txtNumMeasures->setText(u"0"_s);
    txtNumMeasures->setEnabled(false);
    for (ui::ListGrid *grid : std::initializer_list<ui::ListGrid *>{grtCaptureMeasure, grdCaptureMeasure}) {
        grid->setRows(0);
        grid->setCols(0);
    }
    lblDescMeas->hide();
    showCell();
}

void frmSPCData::samplesChanged() {
    constexpr int most = 99;
    // holdSample disables the field with the first value taken. From then on this returns here,
    // and beginSheet can't throw away what was typed.
    if (m_isLoading || !txtNumMeasures->enabled() || m_sheet.cols() == 0)
        return;
    const QString text = txtNumMeasures->text();
    const int samples = text.toInt();
    // With samples of 5 values and 15 rows, a 3 changes nothing. Text that isn't a number gives 0,
    // which doesn't match the 15 rows and so goes on to the check below.
    if (samples * m_sheet.sampleSize() == m_sheet.rows())
        return;
    const bool isNumber = VarnekUtiCommon::IsValidValue(text, VarnekUtiCommon::DigitsValue);
    // 0 and 100 get the message with the range 1 to 99, letters the one about digits. The sheet
    // stays as it was in both cases.
    if (!isNumber || samples < 1 || samples > most) {
        txtNumMeasures->setFocus();
        isNumber ? void(VarnekLan::ShowMessage(u"77"_s, u"1"_s, QString::number(most)))
                 : modMain::GetValueTypeText(VarnekUtiCommon::DigitsValue);
        return;
    }
    beginSheet(samples);
    goToNext();
}

// The values of one sample fit without a bar.
void frmSPCData::fitColumns() {
    if (m_sheet.cols() == 0)
        return;
    const int whole = txtLog->width();
    const int room = whole - (m_sheet.rows() > shownRows ? scrVert->width() : 0);
    // Columns share the room but keep at least a fifth of the whole width. With a width of 500, a
    // bar of 20 and 10 rows, 2 columns get 480 / 2 = 240 each; 8 columns would get 60 and are
    // raised to 100.
    const int width = std::max(room / m_sheet.cols(), whole / shownColumns);
    for (int col = 0; col < m_sheet.cols(); ++col) {
        grtCaptureMeasure->setColWidth(col, width);
        grdCaptureMeasure->setColWidth(col, width);
    }
    // The height of a bar that is showing is added first, and taken off again only if the new
    // widths need one. A grid of 180 with a bar of 20 counts as 200: rows become 36 high with the
    // bar and 40 without it.
    const int height = grdCaptureMeasure->height() + (scrHoriz->visible() ? scrHoriz->height() : 0);
    const bool needsBar = width * m_sheet.cols() > room;
    grdCaptureMeasure->setDefaultRowHeight((height - (needsBar ? scrHoriz->height() : 0)) / shownRows);
}

void frmSPCData::paintCell(ui::Surface &surface, int row, int col) {
    const SampleSheet::Place place{row, col};
    // The last argument marks the chosen cell, which is why goTo has to redraw the grid after it
    // changes m_place. An empty cell passes 0 in place of its value.
    if (m_sheet.has(place))
        return measurePainting::paintValue(surface, m_sheet.measure(col), m_sheet.textAt(place),
                                           m_sheet.at(place).value.value_or(0), place == m_place);
    surface.setBrushColor(ui::fromQColor(ui::mix(ui::look().text, ui::look().window, 0.12))); // closed
    surface.fillCell();
}

// --- The chosen cell

void frmSPCData::goTo(SampleSheet::Place place) {
    // A place that the sheet doesn't have is allowed and means that no cell is chosen.
    m_place = m_sheet.has(place) ? place : SampleSheet::Place();
    grdCaptureMeasure->setRow(m_place.row);
    // Without a cell the column in m_place may be negative; the grid then gets 0, while m_place
    // keeps what it has.
    grdCaptureMeasure->setCol(std::max(0, m_place.col));
    if (hasCell()) {
        VarnekUti::KeepGridRowInView(grdCaptureMeasure);
        const int left = grdCaptureMeasure->colLeft(m_place.col);
        // Scrolls sideways only if the cell starts before the first visible column or ends beyond
        // the right edge. At 400 with a width of 100 in a grid of 480 it ends at 500, so its
        // column becomes the first one.
        if (m_place.col < grdCaptureMeasure->leftCol() ||
            left + grdCaptureMeasure->colWidth(m_place.col) > grdCaptureMeasure->width())
            grdCaptureMeasure->setLeftCol(m_place.col);
    }
    grdCaptureMeasure->drawCells();
    // Must come before the focus is set: showState, called from there, decides whether the value
    // field and the Accept button are enabled.
    showCell();
    ui::Widget *next = hasCell() ? static_cast<ui::Widget *>(txtValue) : cmdAccept;
    if (next->enabled())
        next->setFocus();
    VarnekUti::SelectAllText(txtValue);
}

// Only the program type that goes column by column asks for that order. If the place that comes
// back isn't in the sheet, goTo offers the Accept button instead.
void frmSPCData::goToNext() {
    goTo(m_sheet.nextEmpty(m_programType == columnByColumn));
}

void frmSPCData::moveRow(int step) {
    const int rows = m_sheet.rows(), col = std::max(0, m_place.col);
    // With no cell chosen, a step up enters at the last row and a step down at the first.
    int row = hasCell() ? m_place.row + step : step < 0 ? rows - 1 : 0;
    // Closed cells are passed over: from row 4 with row 5 closed, a step of 1 ends in row 6. If
    // the loop runs off the sheet, the choice stays where it was. The step must not be 0, which
    // would never leave a closed cell.
    while (row >= 0 && row < rows && !m_sheet.has({row, col}))
        row += step;
    if (m_sheet.has({row, col}))
        goTo({row, col});
}

void frmSPCData::showCell() {
    {
        // Without this, noteCell could run as soon as the comment is set and write the issue of
        // the previous cell into this one. The block ends before the labels, which don't need it.
        const ScopedValue loading(m_isLoading, true);
        const SampleSheet::Cell cell = hasCell() ? m_sheet.at(m_place) : SampleSheet::Cell();
        txtValue->setText(shownValue());
        txtLog->setText(cell.comment);
        txtIssueId->setText(cell.issue);
        showIssue(cell.issue);
    }
    QString number;
    if (hasCell()) {
        const SampleSheet::Column &column = m_sheet.columns()[m_place.col];
        // The second count is taken at the last row of the column and gives the total, so counts
        // of 3 and 5 read as 3/5 behind the caption.
        number = u" %1/%2"_s.arg(m_sheet.countUntil(m_place))
                     .arg(m_sheet.countUntil({m_sheet.rows() - 1, m_place.col}));
        lblUnitData->setCaption(column.unit);
        lblDescMeas->setCaption(column.measure.Id_Meas() + u'-' + column.measure.Desc);
        lblDescMeas->setBackColor(column.measure.Color);
        lblDescMeas->show();
    }
    lblValue->setCaption(VarnekLan::TranslateText(u"Value"_s) + number + u':');
    showState();
}

// The stored value just as the field shows it, or empty. takeTypedValue compares the field with
// this text to find out whether anything was typed.
QString frmSPCData::shownValue() const {
    const std::optional<float> value = hasCell() ? m_sheet.at(m_place).value : std::nullopt;
    return value ? measuredText(m_sheet.measure(m_place.col), *value) : QString();
}

// Gives nothing without a chosen cell, for an empty field, for text that isn't a number and for
// one too large for a float. A result therefore also proves that there is a cell.
std::optional<float> frmSPCData::typedValue() const {
    const QString text = txtValue->text();
    if (!hasCell() || text.isEmpty() || !VarnekUtiCommon::IsValidValue(text, VarnekUtiCommon::NumberValue))
        return {};
    const double value = Regional::CSafeDbl(text);
    // Compared as a double, because converting a number out of range to float is undefined: 1e39
    // is beyond the limit of about 3.4e38.
    return std::abs(value) > std::numeric_limits<float>::max() ? std::nullopt : std::optional(float(value));
}

// What it belongs to stays, and the next value has its whole time.
void frmSPCData::holdSample() {
    m_minutes = 0;
    // A sample of one value has no next one to wait for.
    tmrMeasures.setEnabled(m_sheet.sampleSize() > 1);
    txtNumMeasures->setEnabled(false);
    lockChoices(true);
}

void frmSPCData::insertValue() {
    // The first check comes before takeTypedValue so that unusable text ends here without a
    // message. An unchanged value passes both and just moves on.
    if (!typedValue() || !takeTypedValue())
        return;
    ui::tellContentReplaced();
    goToNext();
}

// Checks nothing itself: the caller must have a chosen cell and a possible value, as
// takeTypedValue makes sure of.
void frmSPCData::takeValue(float value) {
    m_sheet.insert(m_place, value);
    m_isDirty = true;
    holdSample();
}

// What was typed over a value counts, also without a press on Insert.
bool frmSPCData::takeTypedValue() {
    // Text that equals the stored value needs no work, and neither does an empty field over an
    // empty cell, so true means that nothing is left to take.
    if (!hasCell() || txtValue->text() == shownValue())
        return true;
    const std::optional<float> value = typedValue();
    // Emptying the field over a stored value ends here too: a value can be replaced this way but
    // not removed.
    if (!value) {
        txtValue->setFocus();
        modMain::GetValueTypeText(VarnekUtiCommon::NumberValue);
        return false;
    }
    if (m_sheet.measure(m_place.col).isImpossible(*value)) {
        tellImpossible();
        return false;
    }
    takeValue(*value);
    grdCaptureMeasure->drawCells();
    return true;
}

// The next value takes the place of the present one, also when a gauge types it.
void frmSPCData::expectValue() {
    txtValue->setFocus();
    VarnekUti::SelectAllText(txtValue);
}

void frmSPCData::tellImpossible() {
    const Meas &measure = m_sheet.measure(m_place.col);
    VarnekLan::ShowMessage(u"NumberOutOfRange"_s, limitText(measure.LAL) + u" - "_s + limitText(measure.UAL));
    expectValue();
}

// --- What the window offers now

void frmSPCData::showState() {
    // Judges the text in the field, not the stored value, so the issue fields follow a value that
    // isn't inserted yet.
    const std::optional<float> value = typedValue();
    const Meas measure = hasCell() ? m_sheet.measure(m_place.col) : Meas();
    const bool isPossible = value && !measure.isImpossible(*value);
    // A value is marked if it is out of control, or if its cell is already marked and the field
    // still holds that value. The cell is read only when there is a value, and so a chosen cell.
    const bool isMarked =
        isPossible && (measure.isOutOfControl(*value) ||
                       (m_sheet.at(m_place).isMarked && m_sheet.at(m_place).value == value));
    txtValue->setEnabled(hasCell());
    for (ui::Widget *note : std::initializer_list<ui::Widget *>{lblComment, txtLog, lblUnitData})
        note->setVisible(hasCell());
    for (ui::Widget *part : std::initializer_list<ui::Widget *>{lblOutOfLimits, lblIssueLabel, txtIssueId,
                                                                lblIssueDesc, cmdJustify})
        part->setVisible(isMarked);
    cmdInsert->setEnabled(value.has_value());
    cmdAccept->setEnabled(m_sheet.isComplete());
    lblAlerts->setVisible(!lblAlerts->caption().isEmpty());
    showGauge();
    // Has to stay last, since it reads the visibility of Justify and the state of Accept set
    // above.
    showCalls();
}

void frmSPCData::showGauge() {
    const Meas measure = hasCell() ? m_sheet.measure(m_place.col) : Meas();
    const bool hasScale = measure.hasAlarmLimits();
    const ValueGauge gauge{measure, double(shaShowData->top()), double(shaShowData->height())};
    // Without alarm limits there is no scale, and the bar fills the whole height in the colour for
    // nothing.
    const ValueGauge::Bar bar =
        hasScale ? gauge.barOf(typedValue()) : ValueGauge::Bar{gauge.top, gauge.height, ValueGauge::Nothing};
    // Indexed by the kind of the bar, so the order must match the kinds in ValueGauge.
    constexpr int roles[]{22, modCommon::TARSK, modCommon::RED};
    shaShowDataBlue->setBackColor(PresentColor(roles[bar.kind]));
    shaShowDataBlue->setTop(bar.top);
    shaShowDataBlue->setHeight(bar.height);

    // One row for each limit with its marker and label: tolerance in red, control in green. A
    // limit shows only if the measure has both a scale and limits of that sort.
    const struct {
        float value;
        bool isSet;
        ui::Shape *marker;
        ui::Label *label;
        int role;
    } limits[]{{measure.UL, measure.hasTolerance(), shaEspUp, lblValueUL, modCommon::RED},
               {measure.LL, measure.hasTolerance(), shaEspDown, lblValueLL, modCommon::RED},
               {measure.UCL, measure.hasControlLimits(), shaControlUp, lblValueUCL, modCommon::GREEN},
               {measure.LCL, measure.hasControlLimits(), shaControlDown, lblValueLCL, modCommon::GREEN}};
    for (const auto &limit : limits) {
        limit.marker->setVisible(hasScale && limit.isSet);
        limit.label->setVisible(hasScale && limit.isSet);
        if (!hasScale)
            continue;
        const double place = gauge.placeOf(limit.value);
        limit.marker->setBackColor(PresentColor(limit.role));
        // Half its own height is taken off so that each part is centred on the limit: at 100, a
        // marker of 4 starts at 98 and a label of 20 at 90.
        limit.marker->setTop(place - limit.marker->height() / 2.0);
        limit.label->setTop(place - limit.label->height() / 2.0);
        limit.label->setCaption(limitText(limit.value));
    }
    lblUAL->setCaption(hasScale ? limitText(measure.UAL) : QString());
    lblLAL->setCaption(hasScale ? limitText(measure.LAL) : QString());
}

// The button that waits for the person is yellow, now and then.
void frmSPCData::showCalls() {
    // A marked value needs a code of the normal type; a title doesn't count.
    const bool lacksIssue = cmdJustify->visible() && Spci::GetType(txtIssueId->text()) != Spci::Normal;
    const bool waits = lacksIssue || cmdAccept->enabled();
    // Touched only when the need changes, so that a running flash keeps its rhythm. A new one
    // begins lit.
    if (tmrFlash.enabled() != waits) {
        tmrFlash.setEnabled(waits);
        m_isLit = true;
    }
    const auto show = [this](TarskButton *button, bool calls) {
        button->setBackColor(calls && m_isLit ? PresentColor(modCommon::YELLOW)
                                              : ui::fromQColor(ui::look().button));
    };
    show(cmdJustify, lacksIssue);
    // One button calls at a time: while an issue is lacking Accept stays grey, even if it can be
    // pressed.
    show(cmdAccept, !lacksIssue && cmdAccept->enabled());
}

// --- Issue and comment

void frmSPCData::noteCell() {
    if (m_isLoading || !hasCell())
        return;
    // A reference into the sheet: comment and issue are stored at once, without a press on Insert.
    SampleSheet::Cell &cell = m_sheet.at(m_place);
    cell.comment = txtLog->text();
    cell.issue = txtIssueId->text();
}

// Codes below another one, level by level.
bool frmSPCData::offerIssues(const QString &parent, int level) {
    const ui::WaitCursor wait(this);
    auto &dialog = the<frmSelect>();
    const QList<Spci> codes = Spci::nueva(parent, level);
    // Tells the dialog, through openGroup, that there is nothing below this code to open.
    if (codes.isEmpty())
        return false;
    if (level == 1)
        dialog.ClearHistory();
    const QString language = program().person.Lang;
    for (const Spci &code : codes) {
        frmSelect::Choice choice{.id = code.Id, .description = code.choiceText(language)};
        // A title shows the descriptions of the codes one level below it as its detail, which
        // takes another lookup for each title.
        if (code.iType == Spci::Title) {
            QStringList behind;
            for (const Spci &next : Spci::nueva(code.Id, level + 1))
                behind << next.DescByLang(language);
            choice.colorRole = modCommon::WHITE;
            choice.detail = behind.join(u" · "_s);
        }
        dialog.AddToChoices(choice);
    }
    dialog.SaveState(level);
    // Deeper levels only add their choices to the dialog that level 1 has opened, through its
    // openGroup.
    if (level > 1)
        return true;
    dialog.ShowIt(
        {.window = this,
         .take =
             [this](const QString &code, int) {
                 takeIssue(code);
                 (cmdAccept->enabled() ? static_cast<ui::Widget *>(cmdAccept) : txtValue)->setFocus();
             },
         .openGroup = [this](const QString &code, int below,
                             int) { return Spci::GetType(code) == Spci::Title && offerIssues(code, below); }},
        {.machine = machine(), .takeOnlyOne = true});
    return true;
}

void frmSPCData::takeIssue(const QString &code) {
    txtIssueId->setText(inCapitals(code));
    showIssue(txtIssueId->text());
    // Justify stops calling once the code is a normal one, and Accept may take over.
    showCalls();
}

// A title is no reason.
void frmSPCData::showIssue(const QString &code) {
    Spci issue;
    // GetRecord fills the issue, so it has to run before the type is read. An unknown code and a
    // title both lead to the red invitation to choose.
    const bool isIssue = issue.GetRecord(code) && issue.iType == Spci::Normal;
    lblIssueDesc->setCaption(isIssue ? issue.DescByLang(program().person.Lang)
                                     : VarnekLan::TranslateText(u"CLICTOSELECT"_s));
    lblIssueDesc->setBackColor(PresentColor(isIssue ? 21 : int(modCommon::RED)));
}
