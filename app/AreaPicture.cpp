#include "app/AreaPicture.h"

#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "core/system/ProgramState.h"
#include "data/machine/Mach.h"
#include "data/people/Pers.h"
#include "platform/paths.h"
#include "platform/ui/Camera.h"

using namespace Qt::StringLiterals;

AreaPicture::AreaPicture(const ui::ControlArray<ui::PictureBox> &pictures, ui::PictureBox *video,
                         ui::Timer *timer)
    : m_pictures(pictures), m_video(video), m_timer(timer) {
    connect(timer, &ui::Timer::ticked, this, &AreaPicture::tick);
    connect(&m_plans, &PictureLoader::arrived, this, &AreaPicture::draw);
    for (ui::PictureBox *picture : pictures)
        connect(picture, &ui::PictureBox::painted, this, [this] {
            m_isPlanOld = true;
            draw();
        });
}

// --- What is drawn

// Behind the picture nobody would find what has come into the area since it was drawn.
static void addUnplaced(Line &area, const QList<PlantWalk::Item> &inside, const QList<Mach> &machines) {
    QList<GrLi> &elements = area.Graphic.GrLi;
    const auto first = std::ranges::find_if(
        elements, [](const GrLi &element) { return element.ObjType <= GraphObject::ProductionLine; });
    const quint8 form = first == elements.end() ? quint8(GraphObject::Tile) : first->GraType;
    const auto add = [&](const QString &id, quint8 type) {
        const QString name = area.Id + u'-' + id;
        const bool isThere = std::ranges::any_of(elements, [&](const GrLi &element) {
            return element.Id.compare(name, Qt::CaseInsensitive) == 0;
        });
        if (!isThere)
            elements << GrLi{.Id = name, .Id_Line = area.Id, .ObjType = type, .GraType = form};
    };
    for (const Mach &machine : machines)
        add(machine.Id, GraphObject::Machine);
    for (const PlantWalk::Item &item : inside) // areas, or the same machines
        add(item.id, GraphObject::ProductionLine);
}

void AreaPicture::load(const Line &area, const QList<PlantWalk::Item> &inside, const QList<Mach> &machines) {
    const Pers &person = CurrentPerson();
    const int level = int(person.HasRole(Pers::WorksOutsideShift)) + int(person.HasRole(Pers::Supervisor));
    Line drawn = area;
    addUnplaced(drawn, inside, machines);
    m_graph.GraphLoadCollection(drawn, false, level, machines);
    labelAreas(inside);
    if (area.Id.isEmpty() || std::ranges::none_of(m_graph.GraphCollection(), &GraphObject::hasPlace)) {
        clear();
        return;
    }
    if (std::exchange(m_isPlanOld, false) || m_area.Id != area.Id)
        m_plans.clear();
    else
        m_plans.retryMissing();
    m_area = area;
    m_kind = pictureKind(area.DriverIP);
    show();
}

void AreaPicture::labelAreas(const QList<PlantWalk::Item> &inside) {
    for (int i = 0; i < int(m_graph.GraphCollection().size()); ++i) {
        GraphObject &object = m_graph.GraphObj(i);
        if (object.ObjType != GraphObject::ProductionLine)
            continue;
        const QString id = object.TextTop.section(u'-', 0, 0);
        const auto found = std::ranges::find(inside, id, &PlantWalk::Item::id);
        if (found == inside.end())
            continue;
        object.TextTop = found->id + u'-' + found->name;
        object.Colour = found->color;
        object.isUnexplained = found->isUnexplained;
    }
}

QString AreaPicture::planName() const {
    return modCommon::JoinKeyParts(u"Line"_s, m_area.Id, m_area.Img);
}

// --- On the screen

void AreaPicture::show() {
    const bool wasShown = std::exchange(m_isShown, true);
    for (ui::PictureBox *picture : m_pictures)
        picture->setVisible(picture == canvas());
    m_video->setVisible(m_kind != Kind::Still);
    m_video->bringToFront();
    canvas()->bringToFront();
    draw();
    if (m_kind == Kind::Still)
        stopVideo();
    else
        m_timer->setEnabled(true);
    if (m_kind == Kind::StateVideo)
        playStateVideo();
    if (!wasShown)
        emit appeared();
}

void AreaPicture::draw() {
    if (!m_isShown)
        return;
    m_graph.Canvas = canvas();
    m_graph.startDrawing();
    if (m_kind == Kind::Still && !m_area.Img.isEmpty()) {
        const QPixmap *plan = m_plans.find(planName());
        m_graph.drawImage(plan ? *plan : QPixmap(), m_area.ImgWidth, m_area.ImgHeight);
    }
    m_graph.GraphDrawCollection(true);
    // The video is seen between the machines.
    if (m_kind != Kind::Still)
        canvas()->clipToDrawing();
}

void AreaPicture::clear() {
    m_plans.clear();
    m_isShown = false;
    m_area = {};
    for (ui::PictureBox *picture : m_pictures)
        picture->setVisible(false);
    m_video->setVisible(false);
    stopVideo();
}

const GraphObject *AreaPicture::objectAt(double x, double y) const {
    const QString id = m_isShown ? m_graph.GraphGetObjectId(x, y) : QString();
    const auto &objects = m_graph.GraphCollection();
    const auto found = std::find_if(objects.begin(), objects.end(), [&](const GraphObject &object) {
        return object.Id == id && !object.TextTop.isEmpty() && object.ObjType <= GraphObject::ProductionLine;
    });
    return id.isEmpty() || found == objects.end() ? nullptr : &*found;
}

// --- Moving pictures

void AreaPicture::stopVideo() {
    m_timer->setEnabled(false);
    m_camera.abort();
    m_player.reset();
    m_playing.clear();
}

// The area's live state names it. It goes on where it would be since the state began.
void AreaPicture::playStateVideo() {
    const Lins &state = m_area.State;
    const QString video = m_area.Id + u'/' + state.Video;
    if (state.Video.isEmpty() || !paths::isSafeName(m_area.Id) || !paths::isSafeName(state.Video)) {
        m_player.reset(); // that of the state before
        m_playing.clear();
        return m_video->clear();
    }
    if (std::exchange(m_playing, video) == video)
        return;
    const QString file = paths::programFolder() + u"/resources/videos/"_s + video + u".avi"_s;
    const qint64 seconds =
        state.Since.isEmpty() ? 0 : VarnekUtiCommon::StampToDate(state.Since).secsTo(Regional::SafeNow());
    m_player = std::make_unique<ui::VideoPlayer>(m_video);
    connect(m_player.get(), &ui::VideoPlayer::failed, this, &AreaPicture::videoFailed);
    m_player->play(paths::toOpen(file), seconds);
}

void AreaPicture::tick() {
    if (!m_video->isVisible()) {
        stopVideo();
        return;
    }
    if (m_kind == Kind::LocalCamera && m_playing.isEmpty()) {
        m_playing = m_area.DriverIP;
        m_player = std::make_unique<ui::VideoPlayer>(m_video);
        m_player->showCamera(m_area.DriverIP.toInt());
    }
    if (m_kind == Kind::NetworkCamera)
        showNetworkCamera();
}

// Each time the answer to the last question comes on the screen, and the next one is asked: a slow camera
// shows fewer pictures.
void AreaPicture::showNetworkCamera() {
    constexpr int patience = 15;
    if (m_camera.state() == http::BackgroundGet::UnderWay)
        return;
    const QImage image = m_camera.status() == 200 ? ui::wholePicture(m_camera.body()) : QImage();
    if (!image.isNull())
        m_video->drawPicture(QPixmap::fromImage(image), {}, QRectF(m_video->rect()));
    m_camera.send(u"http://%1/axis-cgi/jpg/image.cgi?resolution=%2x%3"_s.arg(
                      m_area.DriverIP, QString::number(m_video->width()), QString::number(m_video->height())),
                  patience);
}
