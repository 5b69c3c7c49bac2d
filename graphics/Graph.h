// The picture of an area: a plan or photo, and on it the machines with what they do and what waits there.
//     Graph graph(picMain);
//     graph.GraphLoadCollection(line, false, 0, machines);
//     if (graph.DownloadFile(name)) graph.GraphDrawImage(line.ImgWidth, line.ImgHeight);
//     graph.GraphDrawCollection(true);
#pragma once
#include "data/area/Line.h"
#include "graphics/GraphObject.h"

class Graph {
public:
    explicit Graph(ui::PictureBox *canvas = nullptr) : Canvas(canvas) {}

    ui::PictureBox *Canvas;
    double SngFontSize = 14;
    QString GraphImage; // file of the plan or photo; empty: none

    // --- Its elements; later ones lie above the others.
    const std::vector<GraphObject> &GraphCollection() const { return m_objects; }
    GraphObject &GraphObj(int index); // throws when there is none
    // What a line's layout shows. For the layout editor machines have names, else what they do and their
    // alerts for a level of responsibility. The machines come with their states.
    void GraphLoadCollection(Line &line, bool forConfiguration, int alertLevel, const QList<Mach> &machines);
    // Its number. Points in pixels of the canvas become fractions of the picture.
    enum Points { Fractions, Pixels };
    int GraphAddObject(GraphObject object, Points points = Fractions);
    void GraphDelObject(const QString &id);
    void GraphFreeCollection() { m_objects.clear(); }

    // --- Choosing them
    QString GraphGetObjectId(double x, double y) const; // machines and lines only; empty: none
    // Selects this one alone; nullptr when there is none.
    GraphObject *GraphSelObject(const QString &id);
    int GraphSelGetIndex() const; // -1: none or several

    // --- Drawing
    void GraphClear();
    // The same, and letters and lines follow the size of the canvas.
    void startDrawing();
    // Fetches an image that is stored on the web server. When that fails the former one stays.
    bool DownloadFile(const QString &storedName);
    // The size is the one that is stored with the picture.
    void GraphDrawImage(int width, int height);
    void GraphDrawImageFromPictureBox(const ui::PictureBox &source, int width, int height);
    void drawImage(const QPixmap &image, int width, int height);
    void GraphDrawCollection(bool outline);

    // Where an image stands that is to fill a place; nothing changes for an empty one.
    static void CalcScaleAndOffSet(int width, int height, float placeWidth, float placeHeight,
                                   GraphArea &area);
    // Where two straight lines without ends meet; nothing when they are parallel.
    static std::optional<QPointF> GraphLinesIntersect(const QLineF &one, const QLineF &other);

private:
    void tellOnce(const QString &id, const RunTimeError &error);
    void placeNewOnes();

    std::vector<GraphObject> m_objects;
    QHash<QString, bool> m_faulty; // elements that can't be drawn
    GraphArea m_area;
    bool m_hasImage = false; // since the canvas was cleared
    bool m_isSeen = false;   // the image is more than a place
};
