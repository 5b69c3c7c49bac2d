/*
 * Keeps the plugged-in window in step with the register's messages, and shows it again only when
 * they have changed or it is hidden.
 */
#include "data/record/popUpWindow.h"

#include "core/db/requireAnswer.h"

namespace modPr {

PopUpWindow popUpWindow;

void ShowPopUpWindow(bool alsoForUsers) {
    static QList<Regi> shownLast;
    const QList<Regi> messages = Regi::GetPopUpRecords(alsoForUsers);
    // An empty list counts only if the database answered; otherwise the window and shownLast stay
    // as they are.
    if (!popUpWindow.isVisible || (messages.isEmpty() && !wasAnswered()))
        return;
    const bool haveChanged = std::exchange(shownLast, messages) != messages;
    const bool isVisible = popUpWindow.isVisible();
    if (messages.isEmpty() && isVisible)
        popUpWindow.close();
    else if (!messages.isEmpty() && (haveChanged || !isVisible))
        popUpWindow.show(messages);
}

} // namespace modPr
