// The picture of the area that the main window shows in place of its tiles: machines on a plan or photo, or
// above what a camera sees or a video that tells how the area does.
#pragma once
#include "app/PlantWalk.h"
#include "data/area/pictureKind.h"
#include "graphics/Graph.h"
#include "graphics/PictureLoader.h"
#include "platform/http.h"
#include "platform/ui/Timer.h"
#include "platform/ui/VideoPlayer.h"

class AreaPicture : public QObject {
    Q_OBJECT
public:
    using Kind = PictureKind;

    // One picture box for each kind; they share a place with that of the videos.
    AreaPicture(const ui::ControlArray<ui::PictureBox> &pictures, ui::PictureBox *video, ui::Timer *timer);

    // What is drawn on it; nothing: there is no picture. It appears at once, so that nothing moves under a
    // finger; its plan comes when the web server answers.
    void load(const Line &area, const QList<PlantWalk::Item> &inside, const QList<Mach> &machines);
    bool isShown() const { return m_isShown; }
    void clear();
    void stopVideo();
    // A machine or area; nullptr where there is none.
    const GraphObject *objectAt(double x, double y) const;

signals:
    void appeared();
    void videoFailed(const QString &reason);

private:
    void labelAreas(const QList<PlantWalk::Item> &inside);
    QString planName() const;
    void show();
    void draw();
    ui::PictureBox *canvas() const { return m_pictures(int(m_kind)); }
    void playStateVideo();
    void tick();
    void showNetworkCamera();

    const ui::ControlArray<ui::PictureBox> &m_pictures;
    ui::PictureBox *m_video;
    ui::Timer *m_timer;
    Graph m_graph;
    Line m_area;
    Kind m_kind = Kind::Still;
    bool m_isShown = false;
    bool m_isPlanOld = false; // the window was away: somebody may have given the area another one
    PictureLoader m_plans;
    http::BackgroundGet m_camera;
    std::unique_ptr<ui::VideoPlayer> m_player;
    QString m_playing; // camera or video
};
