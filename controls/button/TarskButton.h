// The push button of all windows: a rounded face with an icon or a picture and a caption.
#pragma once
#include "controls/button/Icons.h"
#include "platform/ui/Widget.h"

#include <QPixmap>

enum IC_Alignment { IC_Left = 1, IC_Center = 2, IC_Right = 3 };

class TarskButton : public ui::Widget {
    Q_OBJECT
    Q_PROPERTY(QString caption READ caption WRITE setCaption)
    Q_PROPERTY(bool multiLine READ multiLine WRITE setMultiLine)
    Q_PROPERTY(int icon READ icon WRITE setIcon)
    Q_PROPERTY(int alignment READ alignment WRITE setAlignment)
    Q_PROPERTY(int strokeColor READ strokeColor WRITE setStrokeColor)
    Q_PROPERTY(int fontStyle READ fontStyle WRITE setFontStyle)
    Q_PROPERTY(bool fontResize READ fontResize WRITE setFontResize)
    Q_PROPERTY(bool squared READ squared WRITE setSquared)
    Q_PROPERTY(bool clickable READ clickable WRITE setClickable)
    Q_PROPERTY(int position READ position WRITE setPosition)
    Q_PROPERTY(bool autoSize READ autoSize WRITE setAutoSize)
    Q_PROPERTY(QString image READ image WRITE setImage)
    Q_PROPERTY(bool alert READ alert WRITE setAlert)

public:
    // Starts with the settings of a saved button that lacks every entry.
    explicit TarskButton(QWidget *parent = nullptr);

    QString className() const override { return QStringLiteral("tarskButton"); }

    QString caption() const { return m_caption; }
    void setCaption(const QString &caption);
    // On: the caption wraps.
    bool multiLine() const { return m_multiLine; }
    void setMultiLine(bool on);
    // One of IC_Icon.
    int icon() const { return m_icon; }
    void setIcon(int icon);
    // Of the caption. Unless it was set: left beside an icon or picture, else centred.
    int alignment() const;
    void setAlignment(int alignment);
    // A new fill sets the fore colour to black or white: write that one after it.
    void setBackColor(int color) override;
    void setForeColor(int color) override;
    int strokeColor() const { return m_strokeColor; }
    void setStrokeColor(int color);
    void setFontName(const QString &name) override;
    // 0 counts as 8.
    void setFontSize(double size) override;
    // Kept, without effect on the drawing.
    int fontStyle() const { return m_fontStyle; }
    void setFontStyle(int style);
    // The caption's size follows the room for it.
    bool fontResize() const { return m_fontResize; }
    void setFontResize(bool on);
    // As wide as high, with the icon alone.
    bool squared() const { return m_squared; }
    void setSquared(bool on);
    bool clickable() const { return m_clickable; }
    void setClickable(bool on);
    // Slot at the window's left (below 0) or right edge; 0 stands free.
    int position() const { return m_position; }
    void setPosition(int slot);
    // As wide as the caption needs.
    bool autoSize() const { return m_autoSize; }
    void setAutoSize(bool on);
    // Picture file, shown when there is no icon.
    QString image() const { return m_image; }
    void setImage(const QString &file);
    void setPicture(const QPixmap &picture); // of no file

    // A small sign over the icon: its colour tells of a fault, which not everyone can see.
    bool alert() const { return m_alert; }
    void setAlert(bool on) { assign(m_alert, on); }

    // The button that Enter presses has the outline of the focus.
    void setDefault(bool on) { assign(m_isDefault, on); }
    // The page, view or tool that is shown or used now: filled.
    void setChosen(bool on);
    // A line of a menu: without a face until it is pressed or has the focus.
    void setFlat(bool on) { assign(m_isFlat, on); }

    using Properties = QList<std::pair<QString, QVariant>>;
    // All settings by name, in the order in which they are saved.
    Properties savedProperties() const;
    // Missing entries take their defaults; errors in single ones are passed over.
    void readProperties(const QVariantMap &entries);
    // The settings of another button, as elements made at run time begin.
    void copySettings(const TarskButton &other);

    // Where icon (or picture) and caption stand; empty for what is not shown.
    QRect iconBox() const;
    QRect captionBox() const;
    QColor face() const;

    bool meansBoth(QPointF, QPointF) const override { return isPressedInSeries(); }

signals:
    // At once, long before `clicked`: for the keys of a keyboard, which must keep up with quick fingers.
    void pressBegan();
    // A host may refuse a change of a property; changed ones are told.
    void propertyChanging(const QString &name, bool &allowed);
    void propertyChanged(const QString &name);

protected:
    bool event(QEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void refreshLook() override;
    void resizeEvent(QResizeEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

    bool showsFocus() const { return (hasFocus() || m_isDefault) && m_clickable && enabled(); }

private:
    template <typename T>
    bool change(const char *name, T &member, const T &value);
    bool mayChange(const char *name);
    bool isMarked() const { return m_icon != IC_None || hasPicture(); }
    bool hasPicture() const { return !m_image.isEmpty() || !m_picture.isNull(); }
    bool isStacked() const;
    bool isTight() const;
    // A name shows the colour of its state as grids do, in a small square before it.
    bool showsStateMark() const;
    int markSize() const { return ui::rounded(em() * 0.7); }
    void paintStateMark(QPainter &painter, const QColor &ink);
    bool showsCaption() const { return !m_caption.isEmpty() && !(m_squared && m_icon != IC_None); }
    void layOut();
    const QFont &captionFont();
    void updateFace();
    void writeInContrast();
    void paintAlert(QPainter &painter, const QRect &glyph) const;
    // As keys that type or step; a command is meant once.
    bool isPressedInSeries() const;
    void beginPress(quint64 time);
    void endPress(quint64 time, int button, int shift, QPointF at);
    void tellRelease(int button, int shift, QPointF at);

    QString m_caption;
    QString m_image;
    QPixmap m_picture;
    int m_icon = IC_None;
    int m_alignment = 0; // 0: by content
    int m_strokeColor = ui::ButtonFace;
    int m_fontStyle = 0;
    int m_position = 0;
    bool m_multiLine = true;
    bool m_fontResize = false;
    bool m_squared = false;
    bool m_clickable = true;
    bool m_autoSize = false;
    bool m_isDefault = false;
    bool m_isChosen = false;
    bool m_isFlat = false;
    bool m_alert = false;

    int m_fill = -1;
    QFont m_captionFont;
    bool m_fontFits = false; // m_captionFont is that of the present settings
    mutable std::optional<bool> m_isTight;
    bool m_isDown = false;  // a press has begun, and its release has not come
    bool m_wasHeld = false; // so long that it counts as a press of the right button
    bool m_pressed = false; // and looks so
    bool m_wasVisible = false;
    bool m_releasing = false;
    qint64 m_pressTicks = 0;
    quint64 m_pressTime = 0; // by ui::inputTime(), as the next
    quint64 m_doneTime = 0;  // when what it had started last had ended
};
