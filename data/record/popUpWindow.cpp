#include "data/record/popUpWindow.h"

#include "core/common/Pieces.h"
#include "core/db/requireAnswer.h"
#include "data/record/Regi.h"

namespace modPr {

PopUpWindow popUpWindow;

void ShowPopUpWindow(bool alsoForUsers) {
    static QStringList shownLast;
    const QStringList messages = Regi::GetPopUpRecords(alsoForUsers);
    if (!popUpWindow.isVisible || (messages.isEmpty() && !wasAnswered()))
        return;
    const bool haveChanged = Pieces::JustCompareStrLists(shownLast, messages);
    shownLast = messages;
    const bool isVisible = popUpWindow.isVisible();
    if (messages.isEmpty() && isVisible)
        popUpWindow.close();
    else if (!messages.isEmpty() && (haveChanged || !isVisible))
        popUpWindow.show(messages);
}

} // namespace modPr
