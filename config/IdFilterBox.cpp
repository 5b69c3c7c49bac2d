/*
 * Shows a comma list of ids in a text box: as a caption while the box has no focus, as the ids
 * themselves while it has. show() fills the box and remembers both texts, and whatever differs
 * from both counts as typed. ids() then gives either the stored list untouched or the typed text
 * resolved to ids, and added() and takePlaces() build on it.
 */
#include "config/IdFilterBox.h"
#include "app/frmEnterNumber.h"
#include "app/typedIds.h"
#include "core/common/capitals.h"
#include "core/db/requireAnswer.h"
#include "core/lang/VarnekLan.h"
#include "data/area/assignments.h"
#include "data/area/links.h"

using namespace Qt::StringLiterals;

void IdFilterBox::connectTo(ui::TextBox *box, int kind, const QString &name, std::function<QString()> areas) {
    m_box = box;
    m_kind = kind;
    m_areas = std::move(areas);
    QObject::connect(box, &ui::Widget::gotFocus, box, [this] {
        // Asked before setText, since isEdited() looks at the box. An unedited list goes into
        // m_expanded, so that the ids which now appear don't count as typed.
        const bool wasEdited = isEdited();
        const QString list = ids();
        if (!wasEdited)
            m_expanded = list;
        m_box->setText(list);
    });
    QObject::connect(box, &ui::Widget::lostFocus, box, [this] {
        const bool wasEdited = isEdited();
        const QString typed = isAll(m_box->text()) ? QString() : inCapitals(m_box->text());
        const QString caption = modGUI_Uti::IdFilterCaption(m_kind, this->areas(), wasEdited ? typed : ids(),
                                                            wasEdited || m_isNew);
        if (!wasEdited)
            m_caption = caption;
        m_box->setText(caption);
    });
    modGUI_Uti::ConnectEntry(box, name, {});
}

void IdFilterBox::show(const QString &ids, bool isNew) {
    m_ids = ids;
    m_isNew = isNew;
    m_shownAreas = areas();
    m_caption = m_expanded = modGUI_Uti::IdFilterCaption(m_kind, m_shownAreas, ids, isNew);
    m_box->setText(m_caption);
}

bool IdFilterBox::isAll(const QString &text) const {
    return text.trimmed().isEmpty() ||
           text.trimmed().compare(VarnekLan::TranslateText(u"All"_s), Qt::CaseInsensitive) == 0;
}

QString IdFilterBox::expanded(const QString &text) const {
    const QString list = inCapitals(modGUI_Uti::ResolveIdFilter(m_kind, areas(), text.trimmed()));
    if (!isAll(text) || m_isNew)
        return list;
    // The word for all covers what is offered, and stored ids outside the offer are kept. With
    // A,B,C offered, A,B resolved for the areas and A,C,X stored, the result is A,B,X: C is on
    // offer, so it goes.
    const QStringList offered = inCapitals(modGUI_Uti::ResolveIdFilter(m_kind, {}, {})).split(u',');
    QStringList all = list.split(u',', Qt::SkipEmptyParts);
    for (const QString &id : m_ids.split(u',', Qt::SkipEmptyParts)) {
        if (!offered.contains(id, Qt::CaseInsensitive))
            all << id;
    }
    return all.join(u',');
}

QString IdFilterBox::ids() const {
    // "All" machines follow when the areas change.
    const bool isSettled = !m_isNew && !isEdited() && (!isAll(m_caption) || areas() == m_shownAreas);
    return isSettled ? m_ids : expanded(m_box->text());
}

QStringList IdFilterBox::added() const {
    QStringList added = links::ids(ids());
    const QStringList former = links::ids(m_ids);
    added.removeIf([&](const QString &id) { return former.contains(id, Qt::CaseInsensitive); });
    return added;
}

QString IdFilterBox::idsWithWays() const {
    return !m_isNew && !isEdited() ? m_ids : modMain::WithWays(links::ids(ids())).join(u',');
}

bool IdFilterBox::check() const {
    if (!hasTypedIds())
        return true;
    // The validators answer true when they object, hence the negation.
    return !(m_kind == modGUI_Uti::FilterLines ? modMain::ValidateLineList(m_box)
                                               : modMain::ValidateMachineList(m_box));
}

bool takePlaces(const IdFilterBox &areas, const IdFilterBox &machines, QString &lines, QString &processes) {
    lines = modMain::WithWaysTo(machines.added(), links::ids(areas.idsWithWays())).join(u',');
    processes = machines.ids();
    // Asked after both lists are built, because building them may query the database. On false the
    // two lists are already filled and must not be used.
    if (!wasAnswered())
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
    return wasAnswered();
}
