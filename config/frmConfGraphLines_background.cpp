// What the elements stand on: a plan or photo, or what a camera sees.
#include "app/frmEnterNumber.h"
#include "config/frmConfGraphLines.h"
#include "core/common/modCommon.h"
#include "core/db/requireAnswer.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/modCamera.h"
#include "core/ui/pictures.h"
#include "data/recordChanges.h"
#include "platform/paths.h"
#include "platform/ui/VideoPlayer.h"

using namespace Qt::StringLiterals;

// Typing into the name box has no lasting effect: whatever is entered is set back to the known
// name, and emptying the box is the one entry that counts. The connect button runs the same slot
// as the list of drivers.
void frmConfGraphLines::connectBackground() {
    txtDriverIP->setLocked(true);
    connect(cmbBackground, &ui::ComboBox::changed, this, &frmConfGraphLines::sourceChosen);
    connect(cmbDrivers, &ui::ComboBox::changed, this, &frmConfGraphLines::driverChosen);
    connect(cmdConnect, &TarskButton::clicked, this, &frmConfGraphLines::driverChosen);
    connect(cmdUpload, &TarskButton::clicked, this, &frmConfGraphLines::upload);
    // The name follows from the image. Who empties the box and leaves it, or does so with the keypad, takes
    // the image away.
    modGUI_Uti::ConnectEntry(txtBackImg, u"lblBackImg"_s, {});
    // One emptying can get here twice, by the change and by leaving the box. The second time Img
    // is empty already and nothing happens.
    const auto take = [this] {
        if (txtBackImg->text().isEmpty() && !m_background.Img.isEmpty())
            removeImage();
    };
    connect(txtBackImg, &ui::Widget::lostFocus, this, take);
    connect(txtBackImg, &ui::TextBox::changed, this, [this, take] {
        if (m_isFilling)
            return;
        // While the box has the focus, emptying it does nothing yet: a letter typed after that
        // brings the name back. Without the focus nobody is going to leave the box, so the image
        // goes at once.
        if (!txtBackImg->text().isEmpty())
            txtBackImg->setText(m_background.Img);
        else if (!txtBackImg->hasFocus())
            take();
    });
}

// --- The record

frmConfGraphLines::Background frmConfGraphLines::readBackground() const {
    // Tasks opened together share their picture, so the first id speaks for all of them. CAut
    // isn't asked for DriverIP, which stays empty for tasks.
    const EdbRows record(
        {.table = table(),
         .fields = isOfArea() ? u"Img,ImgWidth,ImgHeight,DriverIP"_s : u"Img,ImgWidth,ImgHeight"_s,
         .where = u"Id="_s + sqlText(m_opening.ids.first())});
    requireAnswer();
    if (!record)
        return {};
    return {.Img = record.text("Img"),
            .ImgWidth = qint16(record.integer("ImgWidth")),
            .ImgHeight = qint16(record.integer("ImgHeight")),
            .DriverIP = isOfArea() ? record.text("DriverIP") : QString()};
}

bool frmConfGraphLines::storeBackground(QString *reason) const {
    // A chosen file is reason enough to write: a jpg of 1920 by 1080 in place of another jpg of
    // that size leaves all fields of the background equal.
    if (m_background == m_stored && m_newImage.isEmpty())
        return true;
    // The first refusal ends this: ids before it have the new values by then, and those after it
    // are not sent.
    return std::ranges::all_of(m_opening.ids, [&](const QString &id) {
        ChangeRecord change = ChangeRecord::update(table());
        change.set(u"Img"_s, m_background.Img)
            .set(u"ImgWidth"_s, m_background.ImgWidth)
            .set(u"ImgHeight"_s, m_background.ImgHeight);
        if (m_background.DriverIP != m_stored.DriverIP)
            change.setAddress(u"DriverIP"_s, m_background.DriverIP);
        return record::sendUpdate(table(), id, change, reason);
    });
}

// The new one may have replaced it on the server already.
void frmConfGraphLines::deleteFormerImages() const {
    // Needs m_stored as it was before storing. From jpg to png the former file of each id is
    // deleted; from JPG to jpg it stays.
    if (m_stored.Img.isEmpty() || m_stored.Img.compare(m_background.Img, Qt::CaseInsensitive) == 0)
        return;
    QString error;
    for (const QString &id : m_opening.ids)
        modGUI_Uti::DeleteImage(table(), id, m_stored.Img, error);
}

// --- Where it comes from

void frmConfGraphLines::fillSources() {
    const ScopedValue filling(m_isFilling, true);
    const PictureKind kind = pictureKind(m_background.DriverIP);
    // The index in this list is the value of PictureKind, here and wherever the choice is read, so
    // the order must match that type. A network camera comes last because its entry exists just
    // when the area has one.
    QStringList sources{VarnekLan::TranslateText(u"cmbBackground001"_s)};
    if (isOfArea())
        sources << VarnekLan::TranslateText(u"cmbBackground002"_s)
                << VarnekLan::TranslateText(u"cmbBackground003"_s);
    if (kind == PictureKind::NetworkCamera)
        sources << m_background.DriverIP;
    cmbBackground->clear();
    cmbBackground->addItems(sources);
    cmbBackground->setListIndex(int(kind));
    txtBackImg->setText(m_background.Img);
    showSource();
}

// Goes by the chosen entry and not by DriverIP, which is still empty right after somebody turns to
// the local camera.
void frmConfGraphLines::showSource() {
    const auto kind = PictureKind(cmbBackground->listIndex());
    txtBackImg->setVisible(kind == PictureKind::Still);
    cmdUpload->setVisible(kind == PictureKind::Still);
    cmbDrivers->setVisible(kind == PictureKind::LocalCamera);
    cmdConnect->setVisible(kind == PictureKind::LocalCamera);
    txtDriverIP->setVisible(kind == PictureKind::StateVideo || kind == PictureKind::NetworkCamera);
    txtDriverIP->setText(m_background.DriverIP);
    if (kind == PictureKind::LocalCamera)
        fillDrivers();
}

void frmConfGraphLines::sourceChosen() {
    if (m_isFilling || cmbBackground->listIndex() < 0)
        return;
    const auto kind = PictureKind(cmbBackground->listIndex());
    // Choosing the same kind again keeps the address. That of a network camera is taken from
    // m_stored, since another choice in between has overwritten it in m_background. For the local
    // camera it is emptied here, and driverChosen puts the number in.
    if (kind != pictureKind(m_background.DriverIP))
        m_background.DriverIP = kind == PictureKind::StateVideo      ? stateVideo.toString()
                                : kind == PictureKind::NetworkCamera ? m_stored.DriverIP
                                                                     : QString();
    // drawBackground shows the frame for whatever isn't a still, so that of the former camera has
    // to go.
    m_frame = {};
    showSource();
    markChanged();
    // A loaded plan outlasts a turn to the camera and back. This saves a transfer, and a file that
    // was just chosen isn't on the server yet.
    if (m_plan.isNull())
        loadPlan();
    showElements();
}

// --- A camera

void frmConfGraphLines::fillDrivers() {
    const ScopedValue filling(m_isFilling, true);
    cmbDrivers->clear();
    cmbDrivers->addItem(VarnekLan::TranslateText(u"Any"_s));
    cmbDrivers->addItems(modCamera::ListCaptureDrivers());
    // Entry 0 is "Any", so driver "0" is entry 1. With two cameras listed there are three entries:
    // driver "2" would be entry 3, and nothing is chosen. DriverIP keeps its number then.
    const int entry = m_background.DriverIP.isEmpty() ? 0 : m_background.DriverIP.toInt() + 1;
    cmbDrivers->setListIndex(entry < cmbDrivers->listCount() ? entry : -1);
}

// Also to take another picture with the same one.
void frmConfGraphLines::driverChosen() {
    const int driver = cmbDrivers->listIndex() - 1;
    if (m_isFilling || cmbDrivers->listIndex() < 0)
        return;
    const QString chosen = driver < 0 ? QString() : QString::number(driver);
    // Connecting to the same driver again takes a new frame but doesn't count as a change.
    if (std::exchange(m_background.DriverIP, chosen) != chosen)
        markChanged();
    takeFrame();
    showElements();
}

void frmConfGraphLines::takeFrame() {
    m_frame = {};
    // "Any" names no driver that could be opened, so it gives no frame.
    if (pictureKind(m_background.DriverIP) != PictureKind::LocalCamera || cmbDrivers->listIndex() < 1)
        return;
    const ui::WaitCursor wait(this);
    ui::Camera camera;
    if (modCamera::StartWebcamCapture(camera, cmbDrivers->listIndex() - 1, picVideo))
        m_frame = modCamera::TakeSnapshot(camera, paths::clientFolder() + u"/tmp.jpg"_s);
}

// --- An image

void frmConfGraphLines::loadPlan() {
    m_plan = m_fittedPlan = {};
    if (m_background.Img.isEmpty() || pictureKind(m_background.DriverIP) != PictureKind::Still)
        return;
    const ui::WaitCursor wait(this);
    if (m_graph.DownloadFile(modCommon::JoinKeyParts(table(), m_opening.ids.first(), m_background.Img)))
        m_plan = ui::loadPixmap(m_graph.GraphImage);
    // The message also comes when the file arrived but can't be read as an image. A record without
    // a size gets it from the image, because drawBackground shows nothing without one; this isn't
    // marked as a change.
    if (m_plan.isNull())
        VarnekLan::ShowMessage(u"FileNotTransferred"_s);
    else if (m_background.ImgWidth == 0 || m_background.ImgHeight == 0)
        takeSizeOfPlan();
}

// In pixels; the columns hold no more.
void frmConfGraphLines::takeSizeOfPlan() {
    constexpr int longest = std::numeric_limits<qint16>::max();
    // A qint16 ends at 32767. An image of 40000 by 20000 is noted as 32767 by 16383, which keeps
    // its proportions.
    const QSize size = m_plan.width() > longest || m_plan.height() > longest
                           ? m_plan.size().scaled(longest, longest, Qt::KeepAspectRatio)
                           : m_plan.size();
    m_background.ImgWidth = qint16(size.width());
    m_background.ImgHeight = qint16(size.height());
}

void frmConfGraphLines::upload() {
    const QString path = modGUI_Uti::ChooseImageFile(cdi1, m_imageFolder);
    if (path.isEmpty())
        return;
    m_newImage = path;
    m_plan = ui::loadPixmap(path);
    // drawBackground scales again when the size differs. A new image that fits to the same size
    // would otherwise leave the old one on the screen.
    m_fittedPlan = {};
    takeSizeOfPlan();
    // The name is what follows the last dot: "hall.v2.png" gives "png". The file itself waits in
    // m_newImage until sendImage.
    m_background.Img = path.section(u'.', -1);
    const ScopedValue filling(m_isFilling, true);
    txtBackImg->setText(m_background.Img);
    markChanged();
    showElements();
}

// It may take the name of the former one: who leaves without saving keeps that. When the server refuses it,
// the former one shows again.
bool frmConfGraphLines::sendImage() {
    const ui::WaitCursor wait(this);
    if (m_newImage.isEmpty() || modGUI_Uti::StoreImageFile(m_newImage, table(), m_opening.ids.join(u',')))
        return true;
    m_newImage.clear();
    // The stored values must be back before fillSources and loadPlan, which read them from
    // m_background. DriverIP isn't touched.
    m_background.Img = m_stored.Img;
    m_background.ImgWidth = m_stored.ImgWidth;
    m_background.ImgHeight = m_stored.ImgHeight;
    fillSources();
    loadPlan();
    showElements();
    return false;
}

void frmConfGraphLines::removeImage() {
    // Without this the file chosen before would still be sent on storing. The one on the server is
    // left alone here; deleteFormerImages sees to it.
    m_newImage.clear();
    m_background.Img.clear();
    m_background.ImgWidth = m_background.ImgHeight = 0;
    m_plan = m_fittedPlan = {};
    markChanged();
    showElements();
}

// As the main window does. Elements keep their places when the image can't be fetched just now.
void frmConfGraphLines::drawBackground() {
    const Background &shown = m_background;
    if (pictureKind(shown.DriverIP) != PictureKind::Still) {
        if (!m_frame.isNull())
            picMain->drawPicture(m_frame, {}, ui::VideoPlayer::fitted(m_frame.size(), picMain->size()));
        return;
    }
    if (shown.Img.isEmpty() || shown.ImgWidth == 0 || shown.ImgHeight == 0)
        return;
    GraphArea place;
    Graph::CalcScaleAndOffSet(shown.ImgWidth, shown.ImgHeight, picMain->width(), picMain->height(), place);
    const QSize size(qRound(place.ScaleWidth), qRound(place.ScaleHeight));
    // This runs at each repaint, so the smooth scaling is done once per size and kept. The size
    // has the right proportions already, hence no second fitting.
    if (m_fittedPlan.size() != size && !m_plan.isNull())
        m_fittedPlan = m_plan.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    m_graph.drawImage(m_fittedPlan, shown.ImgWidth, shown.ImgHeight);
}
