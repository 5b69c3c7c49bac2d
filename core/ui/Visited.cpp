/*
 * Keeps a stack of visited forms, the newest last. HistoryAdd puts the opener on it and BackGo
 * shows and removes it; BackFrm drops destroyed forms from the end before it answers.
 */
#include "core/ui/Visited.h"

using namespace Qt::StringLiterals;

bool Visited::HistoryAdd(const ui::Form *caller, ui::Form *returnTo) {
    if (caller->name() == returnTo->name())
        return true;
    // Taking out the former entry first moves a known form to the end instead of listing it twice.
    removeNamed(returnTo->name());
    m_forms.append(returnTo);
    return false;
}

void Visited::removeNamed(const QString &name) {
    m_forms.removeIf([&name](const QPointer<ui::Form> &form) { return !form || form->name() == name; });
}

ui::Form *Visited::BackFrm() {
    while (!m_forms.isEmpty() && !m_forms.last())
        m_forms.removeLast();
    return m_forms.isEmpty() ? nullptr : m_forms.last().data();
}

QString Visited::BackName() {
    const ui::Form *form = BackFrm();
    return form ? form->name() : QString();
}

void Visited::BackHide() {
    if (ui::Form *form = BackFrm())
        form->hide();
}

void Visited::BackGo() {
    ui::Form *form = BackFrm();
    ui::Form *shown = form ? form : ui::findForm(u"frmMain"_s);
    if (shown)
        shown->showModeless();
    // When the history was empty `form` is null and the list has nothing to remove.
    m_forms.removeOne(form);
}

void Visited::BackRemove(const ui::Form *form) {
    removeNamed(form->name());
}

void Visited::HistoryReplace(ui::Form *form) {
    if (!m_forms.isEmpty())
        m_forms.last() = form;
}

void Visited::HistoryClear(bool unload) {
    // Emptied before the unloading, so that handlers running meanwhile find no half-cleared
    // history.
    const QList<QPointer<ui::Form>> forms = std::exchange(m_forms, {});
    for (const QPointer<ui::Form> &form : forms) {
        if (unload && form)
            form->unload();
    }
}

Visited &visited() {
    static Visited history;
    // Static, so that it is connected once; qApp must exist by the first call.
    static const QMetaObject::Connection atEnd =
        QObject::connect(qApp, &QCoreApplication::aboutToQuit, qApp, [] { history.HistoryClear(true); });
    return history;
}
