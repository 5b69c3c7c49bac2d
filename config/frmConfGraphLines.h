// The picture of an area: a plan, photo or camera, and on it the machines, lines and texts that the main
// window shows there. For inspections it chooses the picture alone.
#pragma once
#include "core/ui/CardBox.h"
#include "core/ui/Window.h"
#include "data/area/layoutChanges.h"
#include "data/area/pictureKind.h"
#include "graphics/Graph.h"
#include "platform/ui/CheckBox.h"
#include "platform/ui/ComboBox.h"
#include "platform/ui/Dialogs.h"
#include "platform/ui/Label.h"
#include "platform/ui/TextBox.h"

class frmConfGraphLines : public Window {
    Q_OBJECT
public:
    frmConfGraphLines();

    struct Opening {
        enum Owner { Area, Tasks };
        Owner owner = Area;
        QStringList ids;                   // an area, or tasks that share their picture
        std::function<void()> stored = {}; // the picture has been changed
    };
    void ShowIt(ui::Form *returnTo, const Opening &opening);

protected:
    void closeBoxPressed() override { cancel(); }

private:
    enum Tool { MachineBox, StraightLine, Selection, TextWriting };
    // What the elements stand on, as the record has it.
    struct Background {
        QString Img;
        qint16 ImgWidth = 0;
        qint16 ImgHeight = 0;
        QString DriverIP; // of areas
        bool operator==(const Background &) const = default;
    };

    // --- Opening, storing and leaving (frmConfGraphLines.cpp)
    void describe();
    void connectControls();
    bool isOfArea() const { return m_opening.owner == Opening::Area; }
    QString table() const { return isOfArea() ? QStringLiteral("Line") : QStringLiteral("CAut"); }
    void fillMachines();
    void readElements();
    QList<GrLi> elements() const;
    QList<LayoutChange> changes() const;
    bool isContradicted(const QList<LayoutChange> &changes) const;
    void markChanged();
    void accept();
    bool store(const QList<LayoutChange> &changes, bool overwrites, QString &reason) const;
    void cancel();
    void leave();

    // --- The elements (frmConfGraphLines_elements.cpp)
    void connectElements();
    void draw();
    void drawCross(QPointF at);
    void showElements(); // and what the controls say about the chosen one
    void chooseTool(Tool tool);
    void canvasPressed(QPointF at);
    void finishBox(QPointF at);
    void addMachine(const QRectF &box);
    void writeText(QPointF at);
    void add(GraphObject element, QPointF first, QPointF second);
    void selectWithin(const QRectF &box);
    GraphObject *selected(); // the first one; nullptr: none
    void deleteSelected();
    void moveSelected(int right, int down);
    void showPosition();
    void applyPosition();
    bool hasRoom(int kind, double width, double height) const;
    void showTextMiddle();
    void keyDown(int &code);

    // --- The background (frmConfGraphLines_background.cpp)
    void connectBackground();
    Background readBackground() const;
    bool storeBackground(QString *reason) const;
    void deleteFormerImages() const;
    void fillSources();
    void showSource();
    void sourceChosen();
    void fillDrivers();
    void driverChosen();
    void takeFrame();
    void loadPlan();
    void takeSizeOfPlan();
    void upload();
    bool sendImage();
    void removeImage();
    void drawBackground();

    ui::Label *lblTitle = nullptr;
    ui::PictureBox *picMain = nullptr;
    ui::PictureBox *picVideo = nullptr;
    ui::ControlArray<TarskButton> lblButton; // by Tool
    CardBox *cmbMachine = nullptr;           // a tick: it stands on the picture
    ui::CheckBox *chkTextMiddleShow = nullptr;
    ui::Label *lblX = nullptr;
    ui::TextBox *txtX = nullptr;
    ui::TextBox *txtW = nullptr;
    ui::Label *lblY = nullptr;
    ui::TextBox *txtY = nullptr;
    ui::TextBox *txtH = nullptr;
    TarskButton *cmdDelete = nullptr;
    ui::Label *lblBackImg = nullptr;
    ui::ComboBox *cmbBackground = nullptr; // by PictureKind
    ui::TextBox *txtBackImg = nullptr;
    ui::ComboBox *cmbDrivers = nullptr;
    ui::TextBox *txtDriverIP = nullptr;
    TarskButton *cmdUpload = nullptr;
    TarskButton *cmdConnect = nullptr;
    TarskButton *cmdCancel = nullptr;
    TarskButton *cmdAccept = nullptr;
    ui::FileDialog *cdi1 = nullptr;

    Opening m_opening;
    Graph m_graph;
    QStringList m_machines;      // ids, as cmbMachine has them
    QList<GrLi> m_storedRows;    // as they were read, also what this person doesn't see
    QList<GrLi> m_storedDrawing; // what is shown of them
    Tool m_tool = Selection;
    std::optional<QPointF> m_first; // corner of what is being drawn
    Background m_stored;
    Background m_background;
    QString m_newImage; // the file that was chosen; it is sent when this is stored
    QPixmap m_plan;
    QPixmap m_fittedPlan; // at the size in which it is shown
    QPixmap m_frame;      // of a camera
    QString m_imageFolder;
    bool m_isFilling = false;
    bool m_isPositionTyped = false; // since the boxes were filled
    bool m_isChanged = false;
};
