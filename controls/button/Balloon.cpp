/*
 * Builds the balloon that explains a control: a round-cornered box with a label, four little
 * clouds for the four directions, and three buttons. addBalloon creates all parts hidden and
 * paints them once with the default colours; paintBalloon can be called again with others. The
 * parts are tied together by their names, which findBalloon uses to gather them from a form, so a
 * name changed in one function must be changed in the other. The pictures are drawn in memory, and
 * the box draws its own anew when its size changes.
 */
#include "controls/button/Balloon.h"
#include "controls/button/TarskButton.h"
#include "controls/button/TransPictureBox.h"
#include "platform/ui/Label.h"

#include <QPainter>

using namespace Qt::StringLiterals;

namespace ui {

namespace {

constexpr int BalloonWidth = 240;
constexpr int Margin = 12;
constexpr int CloudSize = 64;
constexpr int ButtonHeight = 44; // for a finger with a glove
const QColor Outline(0, 120, 215);

QPixmap emptyPicture(const QSize &size) {
    QPixmap picture(size);
    // A new pixmap has undefined content, so it is filled before anything is drawn.
    picture.fill(Qt::transparent);
    return picture;
}

QPixmap balloonPicture(const QSize &size, const QColor &paper) {
    QPixmap picture = emptyPicture(size);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setBrush(paper);
    painter.setPen(QPen(Outline, 2));
    // The pen is 2 wide and lies half outside its line, so the rectangle is drawn in by 1 on each
    // side. For 240 by 120 it runs from 1, 1 to 239, 119, and the outline is not cut off.
    painter.drawRoundedRect(QRectF(QPointF(), size).adjusted(1, 1, -1, -1), 10, 10);
    return picture;
}

// Draws its outline anew for each size, so that the corners stay round.
class BalloonBox : public TransPictureBox {
public:
    using TransPictureBox::TransPictureBox;

protected:
    void resizeEvent(QResizeEvent *event) override {
        // An empty size cannot be painted, and a picture that already fits need not be drawn
        // again.
        if (size().isEmpty() || pictureFile().size() == size())
            return TransPictureBox::resizeEvent(event);
        // Takes the paper from the back colour, which paintBalloon therefore has to set.
        setPictureFile(balloonPicture(size(), toQColor(backColor())));
    }
};

// Three bubbles that grow from the control towards the balloon. The small one lies in the corner that the
// control is at: right of the picture for the clouds 1 and 2, at the top for 1 and 4.
QPixmap cloudPicture(int number, const QColor &paper) {
    QPixmap picture = emptyPicture({CloudSize, CloudSize});
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setBrush(paper);
    painter.setPen(QPen(Outline, 2));
    // Cloud 1 is right and top, 2 right and bottom, 3 left and bottom, 4 left and top. For cloud 1
    // the small bubble is centred at 55, 9 and the large one at 21, 43; for cloud 3 the small one
    // is at 9, 55.
    const bool right = number <= 2;
    const bool top = number == 1 || number == 4;
    const std::pair<double, double> bubbles[] = {{9, 5}, {23, 7.5}, {43, 11}}; // distance, radius
    for (const auto &[distance, radius] : bubbles)
        painter.drawEllipse(
            QPointF(right ? CloudSize - distance : distance, top ? distance : CloudSize - distance), radius,
            radius);
    return picture;
}

template <typename T>
T *hidden(T *control, const QString &name) {
    // The name is what findBalloon searches for later.
    control->setName(name);
    control->hide();
    return control;
}

TarskButton *addButton(Form *form, const QString &name, int icon, int width) {
    auto *button = hidden(new TarskButton(form), name);
    button->setIcon(icon);
    button->resize(width, ButtonHeight);
    return button;
}

} // namespace

Balloon addBalloon(Form *form) {
    Balloon parts;
    parts.balloon = hidden(new BalloonBox(form), u"tonshaTooltip"_s);
    parts.balloon->setStyle(TransPictureBox::Stretch);
    parts.balloon->resize(BalloonWidth, BalloonWidth / 2);
    for (int i = 0; i < 4; ++i) {
        // Names count from 1 and the array from 0: clouds[0] is tonshaCloud1 and gets
        // cloudPicture(1).
        parts.clouds[size_t(i)] = hidden(new TransPictureBox(form), u"tonshaCloud%1"_s.arg(i + 1));
        parts.clouds[size_t(i)]->setStyle(TransPictureBox::Natural);
    }
    parts.label = hidden(new Label(parts.balloon), u"tonlblToolTip"_s);
    parts.label->setFontSize(11.25);
    // Measured inside the balloon, which is the label's parent. The width is 240 less two margins
    // of 12, so 216.
    parts.label->moveTo(Margin, Margin, BalloonWidth - 2 * Margin, BalloonWidth / 2);
    parts.ok = addButton(form, u"toncmdTooltipOk"_s, IC_Move_Next, ButtonHeight);
    parts.help = addButton(form, u"toncmdTooltipHelp"_s, IC_Help, ButtonHeight);
    parts.disable = addButton(form, u"toncmdDisableTooltips"_s, IC_Close, 128);
    parts.disable->setTag(u"chkTooltipsNo"_s);
    paintBalloon(parts, {});
    return parts;
}

void paintBalloon(const Balloon &parts, const BalloonColors &colors) {
    const QColor paper = toQColor(colors.paper);
    // Set before the picture, since BalloonBox reads it whenever it is resized.
    parts.balloon->setBackColor(colors.paper); // for the sizes to come
    parts.balloon->setPictureFile(balloonPicture(parts.balloon->size(), paper));
    for (int i = 0; i < 4; ++i)
        parts.clouds[size_t(i)]->setPictureFile(cloudPicture(i + 1, paper));
    parts.label->setForeColor(colors.text);
    for (TarskButton *button : {parts.ok, parts.help, parts.disable}) {
        button->setBackColor(colors.button);
        button->setStrokeColor(colors.stroke);
        button->setForeColor(colors.text);
    }
}

std::optional<Balloon> findBalloon(const Form &form) {
    Balloon parts;
    parts.balloon = form.find<TransPictureBox>(u"tonshaTooltip"_s);
    for (int i = 0; i < 4; ++i)
        parts.clouds[size_t(i)] = form.find<TransPictureBox>(u"tonshaCloud%1"_s.arg(i + 1));
    parts.label = form.find<Label>(u"tonlblToolTip"_s);
    parts.ok = form.find<TarskButton>(u"toncmdTooltipOk"_s);
    parts.help = form.find<TarskButton>(u"toncmdTooltipHelp"_s);
    parts.disable = form.find<TarskButton>(u"toncmdDisableTooltips"_s);
    // The box alone decides whether there is a balloon. The other parts are not tested, as
    // addBalloon makes them all together.
    return parts.balloon ? std::optional(parts) : std::nullopt;
}

} // namespace ui
