#include "console/vision/VisionSource.h"

#include "console/shellHelpers.h"
#include "console/vision/SnapShot.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/system/RunTimeError.h"
#include "platform/ui/Dialogs.h"

#include <QScreen>

using namespace Qt::StringLiterals;

namespace console {

namespace {

DetectionArea areaOf(const Viar &row) {
    return {.Id = row.Id,
            .ObjType = row.ObjType,
            .x1 = row.x1,
            .y1 = row.y1,
            .x2 = row.x2,
            .y2 = row.y2,
            .LowGreat = row.LowGreat != 0,
            .Threshold = row.Threshold,
            .AndOr = row.AndOr != 0};
}

Viar rowOf(const DetectionArea &area, int monitor) {
    return {.Id_Moni = monitor,
            .Id = area.Id,
            .ObjType = quint8(area.ObjType),
            .x1 = area.x1,
            .y1 = area.y1,
            .x2 = area.x2,
            .y2 = area.y2,
            .LowGreat = area.LowGreat,
            .Threshold = area.Threshold,
            .AndOr = area.AndOr};
}

} // namespace

void VisionSource::build(const QString &title, QSizeF size, Items source, std::vector<settings::Row> entry) {
    using namespace layout;
    setCaption(title);
    entry.insert(entry.end(), {settings::text("txtCapWidth", "&Width:", "", "160"),
                               settings::text("txtCapHeight", "&Height:", "", "120"),
                               settings::text("txtCapRate", "&Rate (ms):", "", "160")});
    source.push_back(rowsOf(entry));
    ConsoleWindow::build(
        column({settings::framed(widget(Frame1, "Frame1"), "Capture", column(std::move(source)).spacing(6))
                    .height(stretch),
                settings::framed(widget(Frame2, "Frame2"), "Process",
                                 settings::rowsOf({settings::text("txtProcWidth", "W&idth:", "", "160"),
                                                   settings::text("txtProcHeight", "H&eight:", "", "120")}))
                    .height(92),
                row({command(button(cmdCancel, "cmdCancel"), u"Close"_s, 80), space(),
                     command(button(cmdTry, "cmdTry"), u"Preview"_s, 92),
                     command(button(cmdSave, "cmdSave"), u"Accept"_s, 92)})}),
        size, 12);
    cmdSave->setEnabled(false);
    m_sizes = {{{find<ui::TextBox>(u"txtCapWidth"_s), &Visi::CapWidth},
                {find<ui::TextBox>(u"txtCapHeight"_s), &Visi::CapHeight},
                {find<ui::TextBox>(u"txtCapRate"_s), &Visi::CapRate},
                {find<ui::TextBox>(u"txtProcWidth"_s), &Visi::ProWidth},
                {find<ui::TextBox>(u"txtProcHeight"_s), &Visi::ProHeight}}};
    for (const Size &size : m_sizes)
        size.box->setMaxLength(4);
    if (m_session)
        connectControls();
}

void VisionSource::connectControls() {
    for (ui::Control *control : controls()) {
        if (auto *box = dynamic_cast<ui::TextBox *>(control)) {
            SelectTextOnFocus(box);
            connect(box, &ui::TextBox::changed, this, &VisionSource::MarkChanged);
        }
    }
    connect(cmdTry, &TarskButton::clicked, this, &VisionSource::openPreview);
    connect(cmdSave, &TarskButton::clicked, this, &VisionSource::save);
    connect(cmdCancel, &TarskButton::clicked, this, [this] { unload(); });
    connect(this, &ui::Form::loaded, this, &VisionSource::fill);
    connect(this, &ui::Form::queryUnload, this, [this](bool &cancel) {
        cancel = m_isChanged &&
                 ui::messageBox(u"Changes will be lost. Proceed?"_s,
                                ui::YesNoButtons + ui::QuestionIcon + ui::SecondIsDefault) != ui::AnswerYes;
    });
    connect(this, &ui::Form::unloading, this, [this] {
        m_isChanged = false;
        closePreview();
    });
}

QString VisionSource::snapshotFile() const {
    return ImagesPath() + u"/_%1tmp.bmp"_s.arg(m_monitor);
}

// Loading

// False after an error, which the user has seen.
bool VisionSource::perform(const std::function<void()> &work) {
    try {
        const ui::WaitCursor waiting(this);
        const Session::Turn turn(*m_session);
        work();
        return true;
    } catch (const RunTimeError &error) {
        ui::messageBox(QString::fromUtf8(error.what()), ui::StopIcon);
        return false;
    }
}

void VisionSource::fill() {
    setCaption(u"%1 - %2"_s.arg(m_monitor).arg(caption()));
    if (!findSources() || !perform([this] { m_stored = StoredCamera::Load(m_monitor); }))
        return;
    if (const auto &stored = m_stored.camera) {
        for (const Size &size : m_sizes)
            size.box->setText(QString::number((*stored).*size.member));
        perform([&] { showSource(stored->DriverIP); });
    }
    for (const Viar &area : std::as_const(m_stored.areas))
        modGraphWin::AddArea(m_areas, areaOf(area));
    m_isLoading = false;
}

void VisionSource::MarkChanged() {
    if (m_isLoading)
        return;
    m_isChanged = true;
    cmdSave->setEnabled(true);
    cmdSave->setDefault(true);
}

// Entries

bool VisionSource::refuse(ui::Widget *entry, const QString &message) {
    ui::messageBox(message, ui::StopIcon);
    entry->setFocus();
    return false;
}

bool VisionSource::mayAccept() {
    return mayUseSource() && std::ranges::all_of(m_sizes, [this](const Size &size) {
               return VarnekUtiCommon::IsValidValue(size.box->text(), VarnekUtiCommon::DigitsValue) ||
                      refuse(size.box, u"Field is not correct."_s);
           });
}

Visi VisionSource::entered() const {
    Visi row{.Id_Moni = m_monitor, .DriverIP = source()};
    for (const Size &size : m_sizes)
        row.*size.member = size.box->text().toShort();
    return row;
}

void VisionSource::save() {
    if (!mayAccept() ||
        ui::messageBox(u"Save changes?"_s, ui::YesNoButtons + ui::QuestionIcon) != ui::AnswerYes)
        return;
    QList<Viar> areas;
    for (const DetectionArea &area : std::as_const(m_areas))
        areas << rowOf(area, m_monitor);
    QString error;
    bool isStored = false;
    if (!perform([&] { isStored = m_stored.Replace(entered(), areas, error); }))
        return;
    if (!isStored) {
        ui::messageBox(error, ui::StopIcon);
        return;
    }
    m_isChanged = false;
    unload();
}

// The preview

void VisionSource::openPreview() {
    if (!mayAccept() || CheckImagesPath(*m_session))
        return;
    const ui::WaitCursor waiting(this);
    closePreview(); // of a camera that could not be connected
    const Visi values = entered();
    m_preview = makePreview(values);
    lockProcessSize(true);
    connect(m_preview, &ui::Form::unloading, this, &VisionSource::WindowDestroyed);
    showBeside(m_preview, this, frameGeometry().topRight() + QPoint(1, 0));
    if (!startCamera(values) || !m_preview)
        return;
    m_preview->start(values.CapRate);
    cmdTry->setEnabled(false);
}

// What the areas were tried out with is what is stored.
void VisionSource::lockProcessSize(bool on) {
    for (const Size &size : m_sizes) {
        if (size.member == &Visi::ProWidth || size.member == &Visi::ProHeight)
            size.box->setEnabled(!on);
    }
}

SnapShot *VisionSource::preview() const {
    return m_preview;
}

void VisionSource::closePreview() {
    if (m_preview)
        m_preview->unload();
}

void VisionSource::WindowDestroyed() {
    m_preview.clear();
    lockProcessSize(false);
    cmdTry->setEnabled(true);
}

void showBeside(ConsoleWindow *window, QWidget *owner, QPoint corner) {
    // Dialogs stay in front of their owner.
    window->setParent(owner, (window->windowFlags() & ~Qt::WindowType_Mask) | Qt::Dialog);
    window->setFixedSize(window->innerWidth(), window->innerHeight());
    QObject::connect(window, &ui::Form::unloading, window, &QObject::deleteLater);
    const QRect screen = owner->screen()->availableGeometry();
    const QSize frame = owner->frameGeometry().size() - owner->size(); // its own isn't known yet
    const QSize size = QSize(window->innerWidth(), window->innerHeight()) + frame;
    window->move(std::max(screen.left(), std::min(corner.x(), screen.right() + 1 - size.width())),
                 std::max(screen.top(), std::min(corner.y(), screen.bottom() + 1 - size.height())));
    window->showModeless();
}

} // namespace console
