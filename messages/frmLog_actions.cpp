// What is done with messages of the register.
#include "app/frmCommunicate.h"
#include "app/frmMessage.h"
#include "app/linkMenus.h"
#include "app/recordLinks.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/db/requireAnswer.h"
#include "core/lang/VarnekLan.h"
#include "core/lang/confirmDeletion.h"
#include "core/system/ProgramState.h"
#include "data/recordChanges.h"
#include "data/recordTexts.h"
#include "messages/frmLog.h"
#include "platform/ui/secondPress.h"

using namespace Qt::StringLiterals;

constexpr int tableCodeLength = 4;

static void tellRefused() {
    record::tellRefused(VarnekLan::TranslateText(u"cmdRegistry"_s).toLower());
}

// --- Marking as viewed

// All that is asked and told comes first: afterwards the rows stay as they are until all are marked.
void frmLog::markViewed() {
    if (!current()) {
        VarnekLan::ShowMessage(u"PleaseSelectItem"_s);
        return;
    }
    bool isRefused = false;
    const QList<int> rows = rowsToMark(isRefused);
    if (isRefused)
        VarnekLan::ShowMessage(u"NotResponsible"_s);
    if (rows.isEmpty())
        return;

    const ui::WaitCursor wait(this);
    const QString now = VarnekUtiCommon::GetNowStamp();
    QStringList viewed;
    for (const int row : rows) {
        Regi &message = m_messages[row - 1];
        if (!message.SetViewed(now))
            break;
        viewed << message.Id;
        message.Viewed = now;
        message.Id_Pers_Viewed = program().person.Id;
        showRow(row);
    }
    m_viewedCount += int(viewed.size());
    fitColumns();
    if (viewed.size() < rows.size()) {
        showChosen();
        tellRefused();
        return;
    }
    moveOn(viewed);
}

// Those that are chosen and wait. Who has marked several one by one is asked once whether all are meant.
QList<int> frmLog::rowsToMark(bool &isRefused) {
    constexpr int patience = 3;
    QList<int> rows;
    for (const int row : chosenRows()) {
        const Regi &message = m_messages[row - 1];
        if (!message.Viewed.isEmpty())
            continue;
        isRefused |= message.IsForSomebodyElse();
        if (!message.IsForSomebodyElse())
            rows << row;
    }
    QList<int> others;
    for (int row = 1; row <= m_messages.size(); ++row) {
        if (m_messages[row - 1].WaitsForPerson() && !rows.contains(row))
            others << row;
    }
    if (rows.isEmpty() || others.isEmpty() || m_viewedCount < patience ||
        std::exchange(m_hasOfferedAll, true))
        return rows;
    return VarnekLan::ShowMessage(u"ViewAllRecordsOfTable"_s) == VarnekLan::Yes ? rows + others : rows;
}

// To the next message that waits for the person: in the list, else in the whole register.
void frmLog::moveOn(const QStringList &justViewed) {
    if (!chooseWaiting(1)) {
        showChosen();
        // The change may still be on its way there.
        if (!showWaitingBeyond(justViewed) && wasAnswered())
            the<frmMessage>().ShowMessage(u"NoPendingMessages"_s, {}, {.seconds = 5, .holdsCaller = false});
    }
    ui::tellContentReplaced(); // nobody has read it yet
}

// From the current row on, and round the end of the list.
bool frmLog::chooseWaiting(int step) {
    const int count = int(m_messages.size());
    const int start = std::max(mshLog->row(), step > 0 ? 0 : 1);
    for (int distance = 1; distance <= count; ++distance) {
        const int row = ((start - 1 + step * distance) % count + count) % count + 1;
        if (row == mshLog->row() || !m_messages[row - 1].WaitsForPerson())
            continue;
        choose(row);
        return true;
    }
    return false;
}

// The list may show one machine only; others wait all the same. False: there is none, or nobody could ask.
bool frmLog::showWaitingBeyond(const QStringList &known) {
    const QString next = Regi::PendingLogRec(true, known);
    if (!next.isEmpty())
        ShowIn(next, program().person.Id, this);
    return !next.isEmpty();
}

void frmLog::goTo(int step) {
    const QStringList present = current() ? QStringList(current()->Id) : QStringList();
    if (chooseWaiting(step) || showWaitingBeyond(present))
        ui::tellContentReplaced();
    else
        VarnekLan::ShowMessage(wasAnswered() ? u"NoPendingMessages"_s : u"DatabaseAway"_s);
}

// --- Writing

void frmLog::answer() {
    const Regi *message = current();
    if (!message) {
        VarnekLan::ShowMessage(u"SelectInGrid"_s);
        return;
    }
    // Who answers what was sent to him has read it.
    const auto stored = [this, answered = *message](const QString &) {
        if (answered.IsAddressedHere() && !answered.SetViewed(VarnekUtiCommon::GetNowStamp()))
            tellRefused();
        RefreshGrid();
    };
    the<frmCommunicate>().ShowNew({.returnTo = this,
                                   .record = message->Id,
                                   .destination = message->Id_Author,
                                   .machine = message->Id_Mach,
                                   .stored = stored});
}

void frmLog::write() {
    the<frmCommunicate>().ShowNew(
        {.returnTo = this, .machine = filter().machine, .stored = [this](const QString &link) {
             RefreshGrid();
             choose(link.mid(tableCodeLength));
         }});
}

void frmLog::forward() {
    const Regi *message = current();
    if (!message) {
        VarnekLan::ShowMessage(u"PleaseSelectItem"_s);
        return;
    }
    modMain::ShowSharingOptions(message->Id, VarnekUtiCommon::StampToDate(message->DateTime),
                                message->Id_Author, message->Subject,
                                [this](const QString &) { RefreshGrid(); });
}

// --- What messages are about

void frmLog::openLink() {
    const Regi *message = current();
    if (!message)
        VarnekLan::ShowMessage(u"SelectInGrid"_s);
    else if (message->Link.isEmpty())
        answer();
    else
        modMain::OpenLink(u'*' + message->Link, this, message->Level);
}

// --- Deleting

void frmLog::remove() {
    const QList<int> rows = chosenRows();
    if (rows.isEmpty()) {
        VarnekLan::ShowMessage(u"PleaseSelectItem"_s);
        return;
    }
    if (std::ranges::any_of(rows, [this](int row) { return m_messages[row - 1].isOld; })) {
        VarnekLan::ShowMessage(u"RecordArchived"_s);
        return;
    }
    QStringList names;
    for (const int row : rows)
        names << modMain::DateWithMidnight(m_messages[row - 1].DateTime) + u", "_s +
                     m_messages[row - 1].Subject;
    if (!VarnekLan::ConfirmsDeletion(names))
        return;
    const ui::WaitCursor wait(this);
    int row = rows.last();
    while (row >= rows.first() && m_messages[row - 1].Delete()) {
        m_messages.removeAt(row - 1);
        mshLog->removeItem(row--);
    }
    showCount();
    choose(std::min(rows.first(), int(m_messages.size())));
    if (row >= rows.first())
        tellRefused();
    else
        ui::tellContentReplaced();
}
