#include "app/screens.h"

#include "core/lang/MessageWindow.h"
#include "core/lang/VarnekLan.h"
#include "data/people/Pers.h"

Screens &screens() {
    static Screens plugged;
    return plugged;
}

void showNewInspections(const QString &machine, ui::Form *returnTo) {
    constexpr int noticeSeconds = 5;
    if (!CurrentPerson().HasRole(Pers::Inspects))
        return;
    screens().showInspections({.machine = machine, .returnTo = returnTo});
    showNotice(VarnekLan::GetMessageText(QStringLiteral("NewAutoctrl")), noticeSeconds);
}
