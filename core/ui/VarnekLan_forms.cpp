#include "core/ui/VarnekLan_forms.h"
#include "core/db/VarnekLogWin.h"
#include "core/lang/VarnekLan.h"
#include "core/ui/gridFonts.h"
#include "platform/ui/Application.h"
#include "platform/ui/CheckBox.h"
#include "platform/ui/Dialogs.h"
#include "platform/ui/Label.h"

#include <QFontMetrics>

using namespace Qt::StringLiterals;

namespace VarnekLan {

namespace {

// What has room for several lines shows them all.
bool fitsInLines(const QFont &font, const QSize &room, const QString &text) {
    const QRect endless(0, 0, room.width(), 0xFFFF);
    const QRect needed = QFontMetrics(font).boundingRect(endless, Qt::TextWordWrap, text);
    return needed.height() <= room.height() && needed.width() <= room.width();
}

QString fitted(ui::Widget *control, const QString &text) {
    const auto *marked = qobject_cast<ui::MarkedCaption *>(control);
    const auto *label = qobject_cast<ui::Label *>(control);
    const QSize room = marked  ? marked->captionBox().size()
                       : label ? label->captionBox().size()
                               : control->size();
    if (fitsInLines(control->font(), room, text))
        return text;
    return modMain::FitTextToWidth(control, text, control->fontName(), control->fontSize(), room.width());
}

QString captionKey(const ui::Control *control) {
    static const QStringList byTag{u"rbu"_s, u"cmd"_s, u"chk"_s, u"lbl"_s};
    const QString prefix = control->name().left(3);
    // The entries of an array have one name.
    if (prefix == "mnu"_L1)
        return control->index() < 0 ? control->name() : control->tag();
    return byTag.contains(prefix) ? control->tag() : QString();
}

void translateCaption(ui::Control *control) {
    const QString text = TranslateText(captionKey(control));
    if (text.isEmpty())
        return;
    auto *widget = dynamic_cast<ui::Widget *>(control);
    const bool isCut = control->name().startsWith("chk"_L1) || control->name().startsWith("lbl"_L1);
    ui::setByName(*control, u"Caption"_s, isCut && widget ? fitted(widget, text) : text);
}

// A tool tip is its own key until it is translated, so the key is kept beside the text that it gave.
void translateToolTip(ui::Control *control) {
    constexpr auto keyProperty = "toolTipKey";
    constexpr auto shownProperty = "toolTipShown";
    QObject *object = control->object();
    const bool isKnown = object->property(shownProperty).isValid() &&
                         object->property(shownProperty).toString() == control->toolTipText();
    if (!isKnown) {
        if (control->toolTipText().isEmpty())
            return;
        object->setProperty(keyProperty, control->toolTipText());
    }
    control->setToolTipText(TranslateText(object->property(keyProperty).toString()));
    object->setProperty(shownProperty, control->toolTipText());
}

// A notice of what goes on would lie under the question and look like a part of it.
int askWithoutNotice(const QString &text, int style) {
    const QPointer<ui::Form> notice = ui::findForm(u"frmMessage"_s);
    const bool wasShown = notice && notice->visible();
    if (wasShown)
        notice->hide();
    const int answer = ui::messageBox(text, style);
    if (wasShown && notice && notice->frmParent()) // not closed meanwhile
        notice->showModeless();
    return answer;
}

} // namespace

void TranslateForm(ui::Form *form) {
    const auto controls = form->controls();
    for (ui::Control *control : controls) {
        translateCaption(control);
        translateToolTip(control);
    }
}

void useMessageBoxes() {
    messageBox = [](const QString &text, int style) {
        ui::ButtonTexts captions;
        for (auto [key, caption] :
             {std::pair(u"cmdOk"_s, &captions.ok), std::pair(u"cmdCancel"_s, &captions.cancel),
              std::pair(u"cmdYes"_s, &captions.yes), std::pair(u"cmdNo"_s, &captions.no)}) {
            if (const QString translated = TranslateText(key); !translated.isEmpty())
                *caption = translated;
        }
        ui::setButtonTexts(captions);
        return askWithoutNotice(text, style);
    };
    ui::tellFailedEvent = [](const QString &error) {
        VarnekLogWin::WriteLogRecord(VarnekLogWin::Error, u"notify"_s, error);
        ShowMessage(u"79"_s, error);
    };
}

} // namespace VarnekLan
