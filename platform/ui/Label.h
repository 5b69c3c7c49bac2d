// A text, wrapped at words.
#pragma once
#include "platform/ui/Widget.h"

namespace ui {

// As texts stand in their box; the numbers are those of labels and text boxes.
enum TextAlignment { TextLeft = 0, TextRight = 1, TextCentre = 2 };

class Label : public Widget {
    Q_OBJECT
    Q_PROPERTY(QString caption READ caption WRITE setCaption)
    Q_PROPERTY(bool wordWrap READ wordWrap WRITE setWordWrap)
    Q_PROPERTY(int alignment READ alignment WRITE setAlignment)

public:
    explicit Label(QWidget *parent = nullptr);

    QString caption() const { return m_caption; }
    void setCaption(const QString &caption) { assign(m_caption, caption); }
    bool wordWrap() const { return m_wordWrap; }
    void setWordWrap(bool on) { assign(m_wordWrap, on); }
    int alignment() const { return m_alignment; }
    void setAlignment(int alignment) { assign(m_alignment, alignment); }
    // Transparent until somebody gives it a colour. Then the text stands on a plate: a grey one in that
    // colour, while the colour of a state is a small square before the text.
    void setBackColor(int color) override;
    // The whole plate in the back colour, whatever it is: for what has to be seen from afar.
    void setFilled(bool on);
    // Without what the plate takes.
    QRect captionBox() const;
    // What lies behind it does not show through, as long as it is open over its neighbours.
    void setCovering(bool on) { assign(m_isCovering, on); }

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    enum PlateKind { NoPlate, Plate, FullPlate };

    bool showsMark() const;
    int markSize() const { return rounded(em() * 0.7); }
    QColor face() const; // what the text stands on

    QString m_caption;
    bool m_wordWrap = true;
    int m_alignment = TextLeft;
    PlateKind m_plate = NoPlate;
    bool m_isCovering = false;
};

} // namespace ui
