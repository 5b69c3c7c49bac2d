/*
 * Edits the detection areas of a vision source on top of its last snapshot. Two presses on free
 * ground draw an area, and one press on an area selects it. The controls then show that area's
 * values, and changing them writes straight back into it. The set of areas belongs to the source,
 * so each edit takes effect there at once and is reported with MarkChanged. RefreshAreas brings
 * the count, drawing, entries and measured value in line with that set after a change.
 */
#include "console/vision/frmProcVision.h"

#include "core/common/VarnekUtiCommon.h"
#include "core/common/leadingNumber.h"
#include "core/system/RunTimeError.h"
#include "core/system/ScopeGuard.h"
#include "platform/plainDigits.h"
#include "platform/ui/Dialogs.h"

using namespace Qt::StringLiterals;

namespace console {

// The caption of cmdLowGreat is itself the state: "<" stands for LowGreat being true, ">" for
// false. There is no other variable for it.
static const QString below = u"<"_s, above = u">"_s;

static QString numberText(double number) {
    return QString::fromLatin1(plainDigits(number));
}

frmProcVision::frmProcVision(VisionSource &source, QSize processing)
    : ConsoleWindow(u"frmProcVision"_s), m_source(source), m_areas(source.areas()), m_picture(processing) {
    using namespace layout;
    setCaption(u"Process"_s);
    const auto entry = [](Item item) { return item.letters(letters).height(24); };
    build(row({picture(picProc, "picProc", 480),
               column({worded(label(lblAreas, "lblAreas"), u"Areas: 0"_s)
                           .letters(letters, QFont::DemiBold)
                           .height(24),
                       worded(label(lblFirm, "lblFirm"), u"Firm:"_s).height(18),
                       entry(text(txtFirm, "txtFirm")),
                       worded(label(lblThreshold, "lblThreshold"), u"Threshold:"_s).height(18),
                       row({command(button(cmdLowGreat, "cmdLowGreat"), above, 32, 24),
                            entry(text(txtThreshold, "txtThreshold"))})
                           .spacing(4)
                           .height(24),
                       worded(check(chkAndOr, "chkAndOr"), u"And"_s).height(24),
                       command(button(cmdDel, "cmdDel"), u"Delete"_s, stretch).height(28), space(),
                       worded(check(chkPulse, "chkPulse"), u"Pulse"_s).height(24),
                       command(button(cmdRefresh, "cmdRefresh"), u"Refresh"_s, stretch).height(28), space(),
                       command(button(cmdDelAll, "cmdDelAll"), u"Delete all"_s, stretch).height(28)})
                   .spacing(6)})
              .spacing(12),
          {672, 384}, 12);
    picProc->setDrawWidth(3);
    txtFirm->setLocked(true);
    txtFirm->setFocusPolicy(Qt::NoFocus);
    chkPulse->setLocked(true);
    connectControls();
}

void frmProcVision::connectControls() {
    // The snapshot is loaded once, while each activation only refreshes the areas, because the
    // source's other windows work on the same set.
    connect(this, &ui::Form::loaded, this, &frmProcVision::showSnapshot);
    connect(this, &ui::Form::activated, this, &frmProcVision::RefreshAreas);
    connect(picProc, &ui::PictureBox::painted, this, [this] { modGraphWin::DrawAreas(m_areas, *picProc); });
    connect(picProc, &ui::Widget::mousePressed, this, [this](int, int, double x, double y) { press(x, y); });
    connect(cmdRefresh, &TarskButton::clicked, this, &frmProcVision::RefreshAreas);
    connect(txtThreshold, &ui::TextBox::changed, this, &frmProcVision::ApplyToSelectedArea);
    connect(chkAndOr, &ui::CheckBox::clicked, this, &frmProcVision::ApplyToSelectedArea);
    connect(cmdLowGreat, &TarskButton::clicked, this, [this] {
        cmdLowGreat->setCaption(cmdLowGreat->caption() == above ? below : above);
        ApplyToSelectedArea();
    });
    connect(cmdDel, &TarskButton::clicked, this, &frmProcVision::remove);
    connect(cmdDelAll, &TarskButton::clicked, this, &frmProcVision::removeAll);
}

// Told once: later messages would come again with each activation.
void frmProcVision::showSnapshot() {
    int error = 0;
    try {
        // A failure comes either as a returned number or as an exception; both end in the same
        // variable, and 0 means success.
        error = m_picture.load(m_source.snapshotFile());
        showFitted(*picProc, picProc->geometry(), m_picture.picture(), Fit::Pixels);
    } catch (const RunTimeError &failure) {
        error = failure.number();
    }
    // Runs even without a picture, so that the controls are filled before the message appears.
    RefreshAreas();
    if (error != 0)
        ui::messageBox(u"%1-There is no picture of the camera yet."_s.arg(error), ui::StopIcon);
}

void frmProcVision::RefreshAreas() {
    lblAreas->setCaption(u"Areas: %1"_s.arg(m_areas.size()));
    modGraphWin::DrawAreas(m_areas, *picProc);
    const int selected = modGraphWin::SelectedAreaIndex(m_areas);
    double value = 0;
    bool isPulse = false;
    try {
        // If this throws, value stays 0 and isPulse stays false, as the next line is skipped. If
        // only the next one throws, the value is kept.
        value = selected < 0 ? 0 : m_picture.valueOf(m_areas, selected);
        isPulse = m_picture.isPulse(m_areas);
    } catch (const RunTimeError &) { // an area reaches beyond the picture
    }
    // With nothing selected, the direction the user has set is kept for the next area, and the
    // other entries go back to the defaults of DetectionArea.
    showValues(selected < 0 ? DetectionArea{.LowGreat = cmdLowGreat->caption() == below} : m_areas[selected]);
    txtFirm->setText(numberText(value));
    chkPulse->setValue(isPulse ? ui::CheckTicked : ui::CheckClear);
}

void frmProcVision::showValues(const DetectionArea &area) {
    // Setting the threshold text can signal a change while chkAndOr still shows the area before.
    // Without this flag ApplyToSelectedArea would write that mixture into the selected area and
    // mark the source as changed.
    const ScopedValue updating(m_isUpdating, true);
    cmdLowGreat->setCaption(area.LowGreat ? below : above);
    txtThreshold->setText(numberText(area.Threshold));
    chkAndOr->setValue(area.AndOr ? ui::CheckTicked : ui::CheckClear);
}

void frmProcVision::takeEntries(DetectionArea &area) const {
    area.LowGreat = cmdLowGreat->caption() == below;
    area.Threshold = leadingNumber(txtThreshold->text());
    area.AndOr = chkAndOr->isTicked();
}

void frmProcVision::ApplyToSelectedArea() {
    const int selected = modGraphWin::SelectedAreaIndex(m_areas);
    if (m_isUpdating || selected < 0)
        return;
    takeEntries(m_areas[selected]);
    m_source.MarkChanged();
}

void frmProcVision::press(double x, double y) {
    // A waiting corner comes first, so the second press may lie on an existing area without
    // selecting it. The corner is cleared before addArea runs, so a pair that is refused there
    // also ends, and the next press starts anew.
    if (m_firstCorner)
        return addArea(*std::exchange(m_firstCorner, std::nullopt), {x, y});
    const QString id = modGraphWin::AreaAtPoint(m_areas, *picProc, ui::rounded(x), ui::rounded(y));
    if (id.isEmpty()) {
        m_firstCorner = QPointF(x, y);
        return;
    }
    modGraphWin::SelectArea(m_areas, id);
    RefreshAreas();
}

// Not after a double press: nobody could see or choose an area without a pixel in it, but it would count.
void frmProcVision::addArea(QPointF first, QPointF second) {
    // The size of one picture pixel in units of the box: a box 480 wide over a picture 160 wide
    // gives 3, so corners only 2 apart are dropped. Counting a size of 0 as 1 avoids a division by
    // zero.
    const QSizeF pixel(double(picProc->width()) / std::max(1, m_picture.size().width()),
                       double(picProc->height()) / std::max(1, m_picture.size().height()));
    const QPointF across = second - first;
    if (std::abs(across.x()) < pixel.width() || std::abs(across.y()) < pixel.height())
        return;
    // Selecting and removing go by the Id, so no two areas may share one.
    DetectionArea area{.Id = VarnekUtiCommon::GetNowStamp() + VarnekUtiCommon::NextLetterCode(),
                       .x1 = first.x(),
                       .y1 = first.y(),
                       .x2 = second.x(),
                       .y2 = second.y()};
    takeEntries(area);
    // The corners are in coordinates of the box, so its size goes along with them.
    modGraphWin::AddArea(m_areas, area, picProc->size());
    // Selected before the refresh, which then shows the value of the new area.
    modGraphWin::SelectArea(m_areas, area.Id);
    m_source.MarkChanged();
    RefreshAreas();
}

void frmProcVision::remove() {
    const int selected = modGraphWin::SelectedAreaIndex(m_areas);
    if (selected < 0)
        return;
    // A copy of the id, so that it doesn't depend on the entry being removed.
    modGraphWin::RemoveArea(m_areas, QString(m_areas[selected].Id));
    m_source.MarkChanged();
    RefreshAreas();
}

void frmProcVision::removeAll() {
    // The second button is the default, so a hasty Enter deletes nothing.
    if (ui::messageBox(u"All defined areas will be deleted. Proceed?"_s,
                       ui::YesNoButtons + ui::QuestionIcon + ui::SecondIsDefault) != ui::AnswerYes)
        return;
    modGraphWin::ClearAreas(m_areas);
    m_source.MarkChanged();
    RefreshAreas();
}

} // namespace console
