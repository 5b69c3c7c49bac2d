// The way back: which forms the user came from, so that closing one shows the one that opened it.
#pragma once
#include "platform/ui/Form.h"

// Does not own the forms; those that are gone are left out. Forms are told apart by name.
class Visited {
public:
    // Remembers `returnTo` as the newest; a former entry of that name goes. True when `caller` is that form
    // itself, and nothing changes.
    bool HistoryAdd(const ui::Form *caller, ui::Form *returnTo);
    // Hides the newest form.
    void BackHide();
    // Shows the newest form and takes it out; the main window when there is none.
    void BackGo();
    ui::Form *BackFrm(); // nullptr when the history is empty
    QString BackName();
    bool leadsTo(const ui::Form *form) const { return m_forms.contains(form); }
    void BackRemove(const ui::Form *form);
    void HistoryReplace(ui::Form *form);
    void HistoryClear(bool unload);

private:
    void removeNamed(const QString &name);
    QList<QPointer<ui::Form>> m_forms; // the newest last
};

// The program's one history; it unloads its forms when the program ends.
Visited &visited();
