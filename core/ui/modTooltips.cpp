#include "core/ui/modTooltips.h"
#include "controls/button/Balloon.h"
#include "controls/button/TransPictureBox.h"
#include "core/common/modCommon.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "core/ui/Window.h"
#include "platform/ui/Label.h"
#include "platform/ui/fonts.h"

using namespace Qt::StringLiterals;

namespace modTooltips {

std::function<bool(const QString &subject, const ChangeRecord &change)> sendChange;

namespace {

constexpr int KeyPrefix = 4; // "tINI"
constexpr int Inset = 8;     // between the balloon's outline and its buttons

struct Tip {
    QString key;
    QString form;
    QString helpPage;
    bool shown = false;

    QString controlName() const { return key.mid(KeyPrefix); }
    QString text() const { return VarnekLan::TranslateText(key + u'.' + form); }
};

struct Guide {
    QList<Tip> tips;
    qsizetype current = 0;  // where the next search begins
    qsizetype pending = -1; // the first tip of this activation that was not shown yet
    bool off = false;
    QPointer<ui::Form> form;
    ui::Balloon parts;
};

Guide &guide() {
    static Guide guide;
    return guide;
}

bool isBound() {
    return guide().form != nullptr;
}

bool hasCurrentTip() {
    return guide().current >= 0 && guide().current < guide().tips.size();
}

// By name, tag or the text of its own tip; "cmdSelect(0)" is one element of an array.
bool matches(const ui::Control &control, const Tip &tip) {
    QString name = tip.controlName();
    if (const qsizetype bracket = name.indexOf(u'('); bracket >= 0) {
        if (control.index() != name.mid(bracket + 1).chopped(1).toInt())
            return false;
        name.truncate(bracket);
    }
    if (control.name() == name || control.tag() == name)
        return true;
    return !control.toolTipText().isEmpty() &&
           control.toolTipText() == VarnekLan::TranslateText(u"tINI"_s + name + u'.' + tip.form);
}

ui::Widget *controlOf(const Tip &tip) {
    const auto controls = guide().form->controls();
    for (ui::Control *control : controls) {
        auto *widget = dynamic_cast<ui::Widget *>(control);
        if (widget && matches(*control, tip))
            return widget;
    }
    return nullptr;
}

void setText(const Tip &tip) {
    ui::Balloon &parts = guide().parts;
    parts.label->setCaption(tip.text());
    const QSizeF size = fonts::measure(tip.text(), fonts::font(u"Tahoma"_s, 10));
    const int lines = int(size.width()) / parts.balloon->width() + 5;
    parts.balloon->setHeight(lines * std::nearbyint(size.height() * 1.7));
    for (TransPictureBox *cloud : parts.clouds)
        cloud->hide();
}

void paintInScheme(const ui::Balloon &parts) {
    constexpr int paper = 25, text = 27; // roles that follow the brightness of the scheme
    using namespace modCommon;
    const bool day = PresentColor(text) == 0;
    ui::paintBalloon(parts, {PresentColor(paper), PresentColor(text),
                             PresentColor(day ? GREY_LIGHT : GREY_DARK), PresentColor(day ? GREY : BLACK)});
}

// Buttons stand on the balloon's lower edge, which stays inside the window.
void placeParts() {
    const ui::Balloon &parts = guide().parts;
    TransPictureBox &balloon = *parts.balloon;
    const auto inside = [](int from, int size, int room) { return std::max(0, std::min(from, room - size)); };
    balloon.move(inside(balloon.left(), balloon.width(), guide().form->innerWidth()),
                 inside(balloon.top(), balloon.height(), guide().form->innerHeight()));
    const int right = balloon.left() + balloon.width() - Inset;
    const int bottom = balloon.top() + balloon.height() - Inset;
    parts.label->setHeight(balloon.height() - parts.ok->height() - Inset - parts.label->top());
    parts.disable->move(balloon.left() + Inset, bottom - parts.disable->height());
    parts.ok->move(right - parts.ok->width(), bottom - parts.ok->height());
    parts.help->move(parts.ok->left() - 4 - parts.help->width(), bottom - parts.help->height());

    QList<ui::Widget *> shown{parts.balloon, parts.label, parts.disable};
    if (!program().device.HideHelp)
        shown << parts.help;
    shown << parts.ok;
    for (ui::Widget *part : shown) {
        part->show();
        part->bringToFront();
    }
    guide().tips[guide().current].shown = true;
}

// The window may have shown something else at its place.
void keepInFront() {
    const ui::Balloon &parts = guide().parts;
    for (TransPictureBox *cloud : parts.clouds)
        cloud->bringToFront();
    for (ui::Widget *part :
         std::initializer_list<ui::Widget *>{parts.balloon, parts.label, parts.disable, parts.help, parts.ok})
        part->bringToFront();
}

bool showWindowTip(const Tip &tip) {
    if (!guide().form->visible())
        return false;
    setText(tip);
    TransPictureBox &balloon = *guide().parts.balloon;
    balloon.setLeft(guide().form->innerWidth() / 2.0 - balloon.width() / 4.0);
    balloon.setTop(guide().form->innerHeight() / 2.0 - balloon.height() / 2.0);
    return true;
}

// The bubbles lead from the control to the balloon, which lies towards the middle of the window.
bool showControlTip(const Tip &tip) {
    const ui::Widget *control = controlOf(tip);
    if (!control || !control->isVisibleTo(guide().form) || !control->isEnabled())
        return false;
    const QRect box(control->mapTo(guide().form, QPoint(0, 0)), control->size());
    const bool right = box.left() > guide().form->innerWidth() / 2.0;
    const bool lower = box.top() > guide().form->innerHeight() / 2.0;
    TransPictureBox &cloud = *guide().parts.clouds[right ? (lower ? 1 : 0) : (lower ? 2 : 3)];
    TransPictureBox &balloon = *guide().parts.balloon;
    setText(tip);
    cloud.setLeft(right ? box.left() - 0.9 * cloud.width() : box.left() + box.width() - 0.1 * cloud.width());
    cloud.setTop(lower ? box.top() - 0.9 * cloud.height() : box.top() + 0.9 * box.height());
    balloon.setLeft(cloud.left() + (right ? 0 : cloud.width()) - 0.5 * balloon.width());
    balloon.setTop(lower ? cloud.top() - balloon.height() + 0.4 * cloud.height()
                         : cloud.top() + 0.6 * cloud.height());
    cloud.show();
    cloud.bringToFront();
    return true;
}

// The next tip of the bound window that can be shown; those that can't be keep their turn.
void showFromCurrent() {
    for (bool shown = false; hasCurrentTip() && !shown; ++guide().current) {
        const Tip tip = guide().tips.at(guide().current);
        if (tip.form != guide().form->name())
            continue;
        shown = tip.controlName() == tip.form ? showWindowTip(tip) : showControlTip(tip);
        if (shown) {
            guide().parts.help->setTag(tip.helpPage);
            placeParts();
        }
    }
}

// What the shown tip explains has gone since: its balloon would cover what has come.
bool isOutdated() {
    const Tip tip = guide().tips.value(guide().current - 1);
    const ui::Widget *control = controlOf(tip);
    return tip.controlName() != tip.form && !(control && control->isVisibleTo(guide().form));
}

void storeSwitch(bool on) {
    const QString person = program().person.Id;
    const ChangeRecord change =
        ChangeRecord::update(u"Pers"_s).set(u"Tooltips"_s, int(on)).where(u"Id"_s, person);
    if (!sendChange || !sendChange(u"Upd Pers "_s + person, change))
        VarnekLan::ShowMessage(u"3"_s, VarnekLan::TranslateText(u"Update"_s),
                               VarnekLan::TranslateText(u"Personnel"_s).toLower());
}

} // namespace

bool TooltipsOff() {
    return guide().off;
}
void setTooltipsOff(bool off) {
    guide().off = off;
}

void BindTooltipControls(ui::Form *form) {
    if (guide().off)
        return;
    const auto parts = ui::findBalloon(*form);
    if (!parts)
        return;
    HideTooltip();
    guide().form = form;
    guide().parts = *parts;
    paintInScheme(*parts);
    parts->disable->setCaption(VarnekLan::TranslateText(parts->disable->tag()));
    const auto connectOnce = [form](ui::Widget *part, void (*handler)()) {
        QObject::disconnect(part, &ui::Widget::clicked, form, nullptr);
        QObject::connect(part, &ui::Widget::clicked, form, handler);
    };
    connectOnce(parts->ok, ShowNextTooltip);
    connectOnce(parts->label, ShowNextTooltip);
    connectOnce(parts->help, OpenTooltipHelp);
    connectOnce(parts->disable, [] { DisableTooltips(true); });
    guide().pending = -1;
    guide().current = guide().tips.size();
}

void FindFormTooltip(ui::Form *form, const QString &key, const QString &helpPage) {
    if (guide().off)
        return;
    auto &tips = guide().tips;
    const auto known = std::find_if(tips.cbegin(), tips.cend(), [&](const Tip &tip) {
        return tip.key == key && tip.form == form->name();
    });
    if (known == tips.cend())
        tips.append({key, form->name(), helpPage});
    else if (!known->shown && guide().pending < 0)
        guide().pending = known - tips.cbegin();
}

void ResumeTooltips(ui::Form *form) {
    if (guide().off || guide().form != form)
        return;
    if (guide().parts.label->visible() && !isOutdated())
        return keepInFront();
    HideTooltip();
    ShowNextTooltip();
}

void ShowNextTooltip() {
    if (guide().off || !isBound())
        return;
    if (guide().pending >= 0)
        guide().current = std::exchange(guide().pending, -1);
    if (hasCurrentTip() && !guide().tips.at(guide().current).shown)
        showFromCurrent();
    else
        HideTooltip();
}

void HideTooltip() {
    if (guide().off || !isBound())
        return;
    const ui::Balloon &parts = guide().parts;
    for (ui::Widget *part :
         std::initializer_list<ui::Widget *>{parts.label, parts.disable, parts.help, parts.ok, parts.balloon})
        part->hide();
    for (TransPictureBox *cloud : parts.clouds)
        cloud->hide();
}

void MarkTooltipShown(const QString &formName, const QString &key) {
    if (guide().off)
        return;
    for (Tip &tip : guide().tips) {
        if (tip.key == key && tip.form == formName)
            tip.shown = true;
    }
}

void ResetTooltips() {
    for (Tip &tip : guide().tips)
        tip.shown = false;
}

void DisableTooltips(bool ask) {
    HideTooltip();
    guide().off = true;
    // Yes brings the tips back with the next log-on.
    if (!ask || VarnekLan::ShowMessage(u"TooltipsRemove"_s) != VarnekLan::Yes)
        storeSwitch(false);
}

void EnableTooltips() {
    guide().off = false;
    storeSwitch(true);
}

void OpenTooltipHelp() {
    if (isBound() && headerActions().showHelp)
        headerActions().showHelp(guide().parts.help->tag());
}

} // namespace modTooltips
