// The picture of a picture box and what can be done with it. Its pixels are in SharedImageBits from loading
// until the next one loads.
#pragma once
#include "console/vision/imaging/MSGrphFilter.h"
#include "console/vision/imaging/cFilter.h"
#include "console/vision/imaging/cHistogram.h"
#include "console/vision/imaging/cImgProcess.h"
#include "console/vision/imaging/mGDI.h"

#include <QPointer>

namespace console {

// Forwards the progress of its operations.
class cPictureEx : public PictureWork {
public:
    cPictureEx();
    ~cPictureEx() override;

    void setBoundPictureBox(ui::PictureBox *box) { m_box = box; }
    QPixmap picture() const { return box().picture(); }
    void setPicture(const QPixmap &picture);

    // These answer with the number of the error, 0 for none. An empty path becomes the name of the last file.
    int LoadFromFile(QString &path);
    int SaveToFile(QString &path);
    // Through the filters of other programs; -1 without a path.
    int LoadFromFileMSF(const QString &path);
    int SaveToFileMSF(QString &path);
    bool MSF_ImportSupported() const { return m_formats.IsImportSupported(); }
    bool MSF_ExportSupported() const { return m_formats.IsExportSupported(); }
    // 1 bitmap or other, 2 JPEG, 3 GIF.
    int fileType() const { return m_fileType; }

    // In pixels, for ProcessImage; a width of 0 is the whole picture.
    void SetSelectedArea(int left, int top, int width, int height);

    enum Balances { Brightness = 0, Contrast = 1, Gamma = 2 };
    // Shows a change without making it: see cImgProcess::ChangeBrightness.
    void Balance(int type, int amount, int channel);
    // Keeps what the box shows, or goes back to its picture.
    void UpdateChanges(bool update);

    // 0 and 1 even out, 2 and 7 to 9 sharpen, 3 finds edges, 4 to 6 rank. Settings of 0 stay as they are.
    void ApplyFilter(int filter, int kernelSize, int power, int spread);

    // The box keeps its size.
    void Crop(int x, int y, int width, int height);
    // Box and picture. Pixels are chosen, never mixed, unless resampling is on.
    void ResizeImage(int width, int height);
    bool useResampling() const { return m_useResampling; }
    void setUseResampling(bool on) { m_useResampling = on; }

    enum Operations {
        AddNoise = 0,
        Equalize = 1,
        BathRoom = 2,
        Caricature = 3,
        Fade = 5,
        FishEye = 6,
        Swirle = 7,
        Melt = 8,
        Negative = 9,
        Pixelize = 10,
        Relief = 11,
        Flip = 12,
        Rotate = 13,
        BlackWhite = 14,
        GrayScale = 15,
        ReduceColors = 16,
        Colourise = 17
    };
    void ProcessImage(int operation, int amount = 0, int flipDirection = 0, int rotateDirection = 0);

private:
    ui::PictureBox &box() const;
    void forward(const PictureWork &work);
    void remember(const QString &path, int type);
    // What is drawn becomes the box's picture.
    void keepDrawing();
    void process(ImageBits &picture, int operation, int amount, int flipDirection, int rotateDirection);

    QPointer<ui::PictureBox> m_box;
    bool m_useResampling = false;
    QString m_lastFile;
    int m_fileType = 1;
    QRect m_selection;
    MSGrphFilter m_formats;
    cFilter m_filter;
    cHistogram m_histogram;
    cImgProcess m_imgProcess;
};

} // namespace console
