/*
 * Shows a question in a frameless window that slides out from the task bar and back. One animated
 * share between 0 and 1 gives the window its size and place; m_isOut tells which way it is going,
 * and the end of the way back hides it. A timer flips m_isLit, which makes the letters blink in
 * their colours. Presses on the labels are handed to the window, which answers with the kind of
 * question shown now.
 */
#include "restarter/frmToolTip.h"

#include "controls/button/Icons.h"
#include "platform/ui/colors.h"
#include "platform/ui/fonts.h"

#include <QGuiApplication>
#include <QPainter>
#include <QScreen>

using namespace Qt::StringLiterals;

namespace restarter {
namespace {

const QColor green(165, 194, 38);
constexpr QSize fullSize(308, 45);
constexpr int buttonFace = int(0x8000000F);

struct Letter {
    const char *name;
    const char *text;
};
// The order is that of the colours handed in: the first colour belongs to S, the last to Q.
constexpr Letter letters[] = {{"lblNotiSche", "S"}, {"lblNotiProd", "R"}, {"lblNotiTime", "T"},
                              {"lblNotiCons", "C"}, {"lblNotiAut", "A"},  {"lblNotiSPC", "Q"}};

} // namespace

// The sides are tried in turn and the first with space taken away wins: a screen 1080 high with
// 1040 available ends at 1039 instead of 1079, so Bottom. Bottom is also the answer when nothing
// is taken, as with a task bar that hides itself.
Edge taskBarEdge(const QRect &screen, const QRect &available) {
    if (available.bottom() < screen.bottom())
        return Edge::Bottom;
    if (available.right() < screen.right())
        return Edge::Right;
    if (available.top() > screen.top())
        return Edge::Top;
    return available.left() > screen.left() ? Edge::Left : Edge::Bottom;
}

frmToolTip::frmToolTip() : ui::Form(u"frmToolTip"_s) {
    // On top of all windows, and never in the way of somebody who types.
    setWindowFlags(Qt::Tool | Qt::FramelessWindowHint | Qt::WindowStaysOnTopHint |
                   Qt::WindowDoesNotAcceptFocus);
    setAttribute(Qt::WA_ShowWithoutActivating);
    resize(fullSize);
    lblInfo = new ui::Label(this);
    lblInfo->setName(u"lblInfo"_s);
    lblInfo->setFontSize(12.75);
    lblInfo->setFontWeight(QFont::Medium);
    lblInfo->setGeometry(50, 10, 250, 26);
    connect(lblInfo, &ui::Widget::clicked, this, &ui::Widget::clicked);
    for (const Letter &letter : letters) {
        auto *label = new ui::Label(this);
        label->setName(QLatin1String(letter.name));
        label->setCaption(QLatin1String(letter.text));
        label->setAlignment(ui::TextCentre);
        label->setFontSize(8.25);
        label->setFontWeight(QFont::Bold);
        label->setBackColor(buttonFace);
        label->setFilled(true);
        // The count before the append is the letter's place: the first stands at 166, the sixth at
        // 276 and ends at 296, inside the width of 308.
        label->setGeometry(166 + 22 * int(m_letters.size()), 12, 20, 21);
        connect(label, &ui::Widget::clicked, this, &ui::Widget::clicked);
        m_letters.append(label);
    }
    connect(this, &ui::Widget::clicked, this, [this] { emit pressed(m_forRestart); });

    tmrFlash = new ui::Timer(this, u"tmrFlash"_s, 500);
    connect(tmrFlash, &ui::Timer::ticked, this, &frmToolTip::flash);

    m_slide.setDuration(250);
    connect(&m_slide, &QVariantAnimation::valueChanged, this,
            [this](const QVariant &share) { slideTo(share.toDouble()); });
    // Comes at the end of both ways, so m_isOut has to tell whether the window is now to vanish.
    connect(&m_slide, &QVariantAnimation::finished, this, [this] {
        if (!m_isOut)
            hide();
    });
}

void frmToolTip::showFace(bool forRestart, const QList<int> &colours) {
    m_forRestart = forRestart;
    showText(forRestart ? u"Restart tarsk Z9 ?"_s : u"View alerts ?"_s);
    setColours(colours);
    // Beside letters the text has to end before 166, where the first one starts: 50 + 112 = 162.
    lblInfo->resize(forRestart ? 250 : 112, 26);
    for (ui::Label *letter : std::as_const(m_letters))
        letter->setVisible(!forRestart);
    // Applies the new colours now instead of at the next tick.
    flash();
    update();
}

void frmToolTip::ShowToolTip(bool forRestart, const QList<int> &colours) {
    showFace(forRestart, colours);
    // When it is out already, only the face changes; the slide doesn't start again.
    if (std::exchange(m_isOut, true))
        return;
    m_slide.stop();
    m_slide.setStartValue(0.0);
    m_slide.setEndValue(1.0);
    // Makes the window thin before it is shown, or it would appear for a moment in its former
    // size.
    slideTo(0);
    show();
    m_slide.start();
}

void frmToolTip::HideToolTip() {
    if (!std::exchange(m_isOut, false))
        return;
    m_slide.stop();
    m_slide.setStartValue(1.0);
    m_slide.setEndValue(0.0);
    m_slide.start();
}

void frmToolTip::showText(const QString &text) {
    lblInfo->setCaption(text);
}

void frmToolTip::setColours(const QList<int> &colours) {
    m_colours = colours;
}

// From the edge where the task bar is, in the corner where its clock stands.
void frmToolTip::slideTo(double share) {
    const QScreen *screen = QGuiApplication::primaryScreen();
    const QRect free = screen->availableGeometry();
    const Edge edge = taskBarEdge(screen->geometry(), free);
    const bool upright = edge == Edge::Bottom || edge == Edge::Top;
    // Only the measure across the task bar grows, and it is at least 1 so that the window is never
    // empty. At the bottom a share of 0.5 gives 308 by 22.
    const QSize size(upright ? fullSize.width() : std::max(1, int(fullSize.width() * share)),
                     upright ? std::max(1, int(fullSize.height() * share)) : fullSize.height());
    const int left = edge == Edge::Left ? free.left() + 1 : free.right() - size.width();
    const int top = edge == Edge::Top ? free.top() + 1 : free.bottom() - size.height();
    setGeometry(left, top, size.width(), size.height());
}

void frmToolTip::flash() {
    m_isLit = !m_isLit;
    for (qsizetype kind = 0; kind < m_letters.size(); ++kind) {
        // A kind beyond the end of the list has colour 0 and stays plain in both phases.
        const int colour = m_colours.value(kind);
        m_letters[kind]->setBackColor(m_isLit && colour != 0 ? colour : buttonFace);
    }
}

void frmToolTip::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    // Runs over the full height, not the present one, so the colours don't stretch while the
    // window slides.
    QLinearGradient ground(0, 0, 0, fullSize.height());
    ground.setColorAt(0, Qt::white);
    ground.setColorAt(1, green);
    painter.fillRect(rect(), ground);
    painter.setPen(QPen(green, 2));
    // The pen is 2 wide and lies half on each side of its line; one pixel inwards keeps the frame
    // inside the window.
    painter.drawRect(rect().adjusted(1, 1, -1, -1));
    fonts::drawIcon(painter, {8, 6, 32, 32}, IC_Plant, QColor(0, 120, 215));
}

} // namespace restarter
