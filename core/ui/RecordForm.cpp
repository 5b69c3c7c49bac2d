#include "core/ui/RecordForm.h"
#include "core/common/modCommon.h"
#include "core/lang/VarnekLan.h"
#include "core/ui/FieldFormat.h"
#include "core/ui/ShownTexts.h"
#include "core/ui/gridBars.h"
#include "core/ui/typedValues.h"
#include "platform/regional.h"

using namespace Qt::StringLiterals;

KeypadOpener &entryKeypad() {
    static KeypadOpener opener;
    return opener;
}

void EntryList::addWidget(ui::Widget *control, const char *property, const QVariant &empty) {
    m_entries.append({.control = control, .property = property, .empty = empty});
}

void EntryList::addBox(ui::TextBox *box, const char *name, const EntryRule &rule) {
    m_entries.append({.control = box, .property = "Text", .empty = QString(), .name = name, .rule = rule});
    QObject::connect(box, &ui::Widget::gotFocus, box, [box] { VarnekUti::SelectAllText(box); });
    QObject::connect(box, &ui::TextBox::changed, box, [=] { FieldFormat::OnChange(*box, rule.type); });
    QObject::connect(box, &ui::Widget::keyPressed, box,
                     [box](int &code) { FieldFormat::OnKeyDown(box, code); });
    QObject::connect(box, &ui::Widget::mouseReleased, box, [=](int button) {
        if (button == ui::LeftButton && entryKeypad())
            entryKeypad()(box, VarnekLan::TranslateText(QLatin1StringView(name)), rule);
    });
}

QVariant EntryList::value(qsizetype entry) const {
    const Entry &wanted = m_entries[entry];
    const QVariant value = ui::getByName(*wanted.control, QLatin1StringView(wanted.property));
    return wanted.name ? value.toString().trimmed() : value;
}

void EntryList::setValue(qsizetype entry, const QVariant &value) const {
    FieldFormat::FormatDisable(true);
    ui::setByName(*m_entries[entry].control, QLatin1StringView(m_entries[entry].property), value);
    FieldFormat::FormatDisable(false);
    if (auto *box = dynamic_cast<ui::TextBox *>(m_entries[entry].control))
        ShownTexts::remember(box);
}

bool EntryList::holds(qsizetype entry, const QVariant &value) const {
    const QVariant held = this->value(entry);
    return m_entries[entry].name ? held.toString().remove(u'\r') == value.toString().remove(u'\r').trimmed()
                                 : held == value;
}

void EntryList::clear() const {
    for (qsizetype i = 0; i < m_entries.size(); ++i)
        setValue(i, m_entries[i].empty);
}

// Tells the person what is wrong.
bool EntryList::mayTake(const Entry &entry, bool isNew) {
    const EntryRule &rule = entry.rule;
    const QString text = ui::getByName(*entry.control, u"Text"_s).toString().trimmed();
    const QString name = VarnekLan::TranslateText(QLatin1StringView(entry.name));
    const auto refuse = [&](const QString &reason) {
        VarnekLan::ShowMessage(u"22"_s, name, reason);
        return false;
    };
    if (text.isEmpty())
        return !rule.mandatory || refuse(VarnekLan::TranslateText(u"NOTEMPTY"_s));
    if (rule.isId && isNew && modCommon::HasInvalidNameChars(text))
        return refuse(VarnekLan::TranslateText(u"CharactersForCertainIds"_s));
    if (rule.dotForbidden && isNew && text.contains(u'.'))
        return refuse(VarnekLan::TranslateText(u"IncorrectCharacter"_s) + u'.');
    if (!VarnekUtiCommon::IsValidValue(text, rule.type))
        return refuse(VarnekLan::GetMessageText(u"VALTYPE"_s, modMain::valueTypeName(rule.type)));
    const double number = rule.min == rule.max ? 0 : Regional::CSafeDbl(text);
    if (rule.min != rule.max && (number < rule.min || number > rule.max))
        return refuse(VarnekLan::GetMessageText(u"77"_s, localform::numberText(rule.min),
                                                localform::numberText(rule.max)));
    return true;
}

bool EntryList::check(const std::function<bool(qsizetype)> &isUnchanged) const {
    for (qsizetype i = 0; i < m_entries.size(); ++i) {
        const Entry &entry = m_entries[i];
        if (!entry.name || mayTake(entry, !isUnchanged || !isUnchanged(i)))
            continue;
        if (reveal)
            reveal(entry.control);
        modGUI_Uti::SafeSetFocus(entry.control);
        return false;
    }
    return true;
}

QList<EntryList::Box> EntryList::boxes() const {
    QList<Box> boxes;
    for (const Entry &entry : m_entries) {
        if (entry.name)
            boxes.append({static_cast<ui::TextBox *>(entry.control), entry.name});
    }
    return boxes;
}
