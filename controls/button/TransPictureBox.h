// A picture with one colour made transparent: the window behind shows through there, and gets the mouse.
#pragma once
#include "platform/ui/Widget.h"

#include <QPixmap>

class TransPictureBox : public ui::Widget {
    Q_OBJECT
    Q_PROPERTY(QPixmap pictureFile READ pictureFile WRITE setPictureFile)
    Q_PROPERTY(int style READ style WRITE setStyle)
    Q_PROPERTY(int transparentColor READ transparentColor WRITE setTransparentColor)
    Q_PROPERTY(bool syncTransparentColor READ syncTransparentColor WRITE setSyncTransparentColor)
    Q_PROPERTY(int borderStyle READ borderStyle WRITE setBorderStyle)
    Q_PROPERTY(int mousePointer READ mousePointer WRITE setMousePointer)

public:
    enum Styles { Natural = 0, Repeat = 1, Stretch = 2 };

    explicit TransPictureBox(QWidget *parent = nullptr);

    QString className() const override { return QStringLiteral("TransPictureBox"); }

    QPixmap pictureFile() const { return m_picture; }
    // An empty picture clears the shape. In natural style the box takes the picture's size.
    void setPictureFile(const QPixmap &picture);
    int style() const { return m_style; }
    // Throws the run-time error 380 for a value that is none of Styles.
    void setStyle(int style);
    int transparentColor() const { return m_transparentColor; }
    void setTransparentColor(int color);
    // On: the colour of the top left pixel becomes the transparent one.
    bool syncTransparentColor() const { return m_syncTransparentColor; }
    void setSyncTransparentColor(bool on);
    // 0 none, 1 a thin line.
    int borderStyle() const { return m_borderStyle; }
    void setBorderStyle(int style);
    int mousePointer() const { return m_mousePointer; }
    void setMousePointer(int pointer);
    void setMouseIcon(const QPixmap &picture);

    using Properties = QList<std::pair<QString, QVariant>>;
    // All settings by name, in the order in which they are saved.
    Properties savedProperties() const;
    // Missing entries take their defaults; without a size the box keeps its own.
    void readProperties(const QVariantMap &entries);

signals:
    void propertyChanged(const QString &name);

protected:
    void resizeEvent(QResizeEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    void showPicture(const QPixmap &picture, bool resizeBox);
    QImage rendered() const;
    void applyShape();

    QPixmap m_picture;
    QImage m_image; // as it is drawn
    int m_style = Repeat;
    int m_transparentColor = 0;
    int m_borderStyle = 0;
    int m_mousePointer = 0;
    QPixmap m_mouseIcon;
    bool m_syncTransparentColor = true;
};
