/*
 * Opens records and messages from links, gathers the documents of a record for a menu, and checks
 * periods. OpenLink and openMessage both end in openRecord, which finds the screen for a table
 * code, checks the person's role and shows the window; openMessage also turns a RunTimeError into
 * a message. A menu choice may run after the function that built the menu has returned, so its
 * callbacks hold copies.
 */
#include "app/recordLinks.h"
#include "app/frmCommunicate.h"
#include "app/frmMessage.h"
#include "app/screens.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "core/db/requireAnswer.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "core/system/RunTimeError.h"
#include "core/ui/lists.h"
#include "data/fields/FieldSet.h"
#include "data/order/productTypes.h"
#include "data/people/Pers.h"
#include "data/people/Shif.h"
#include "data/record/Regi.h"
#include "data/record/popUpWindow.h"
#include "platform/regional.h"
#include "platform/ui/Dialogs.h"

using namespace Qt::StringLiterals;

namespace modMain {
namespace {

QString shownDate(const QString &stamp) {
    const QDateTime date = VarnekUtiCommon::StampToDate(stamp);
    return localform::shortDate(date) + u' ' + localform::longTime(date);
}

bool openRecord(const QString &table, const QString &id, ui::Form *owner, int callerKind) {
    const auto found = screens().openRecord.constFind(table);
    if (found == screens().openRecord.cend()) {
        VarnekLan::ShowMessage(u"ReducedLink"_s);
        return false;
    }
    if (!CurrentPerson().HasRole(found->role)) {
        VarnekLan::ShowMessage(u"NeedRole"_s);
        return false;
    }
    // A screen may give no window; the caller gets false then, as for an unknown table or a
    // missing role.
    ui::Form *screen = found->open(id, owner, callerKind);
    if (screen)
        screen->showModeless();
    return screen != nullptr;
}

void openMessage(const QString &id, ui::Form *owner) {
    const ui::WaitCursor wait(owner);
    try {
        if (!id.isEmpty())
            openRecord(u"REGI"_s, id, owner, 0);
    } catch (const RunTimeError &failure) {
        VarnekLan::ShowMessage(u"79"_s, QString::fromUtf8(failure.what()));
    }
}

// From the comma before the cursor to the one behind it.
void selectEntryAtCursor(ui::TextBox *list) {
    const QString text = list->text();
    // A start position of -1 would make lastIndexOf search from the end of the text, so a cursor
    // at 0 is treated apart. In "a=1,b=2" with the cursor at 5 the comma is found at 3 and start
    // becomes 4; no comma follows, so the end is the text size 7 and "b=2" gets selected.
    const qsizetype start = list->selStart() > 0 ? text.lastIndexOf(u',', list->selStart() - 1) + 1 : 0;
    const qsizetype end = text.indexOf(u',', list->selStart());
    list->setSelStart(int(start));
    list->setSelLength(int((end < 0 ? text.size() : end) - start));
}

} // namespace

void TellLinkNotFound() {
    VarnekLan::ShowMessage(wasAnswered() ? u"LINKNOTFOUND"_s : u"DatabaseAway"_s);
}

bool OpenLink(const QString &link, ui::Form *owner, int callerKind) {
    if (link.isEmpty())
        return false;
    const ui::WaitCursor wait(owner);
    // A digit in the second place marks a message: "57" and "*57" both open id 57 in REGI.
    // Otherwise "*REGI57" splits into the code REGI, the four characters behind the star, and the
    // id 57; a link without the star gets an empty code.
    const bool isMessage = link.size() > 1 && link[1].isDigit();
    if (isMessage)
        return openRecord(u"REGI"_s, link.startsWith(u'*') ? link.mid(1) : link, owner, callerKind);
    return openRecord(link.startsWith(u'*') ? link.mid(1, 4).toUpper() : QString(), link.mid(5), owner,
                      callerKind);
}

void ShowPendingLog(ui::Form *owner) {
    const QString waiting = Regi::PendingLogRec(true);
    // An empty result means that nothing waits only if the database did answer. openMessage
    // ignores the empty id below.
    if (waiting.isEmpty() && wasAnswered())
        VarnekLan::ShowMessage(u"NoPendingMessages"_s);
    if (!waiting.isEmpty() && !CurrentPerson().HasRole(Pers::ReadsRegister)) {
        modPr::ShowPopUpWindow(true); // it is for everybody
        if (modPr::popUpWindow.isVisible && modPr::popUpWindow.isVisible())
            return;
    }
    openMessage(waiting, owner);
}

void ShowLogForLink(ui::Form *owner, const QString &link) {
    Regi message;
    if (message.GetRecommendation(link))
        openMessage(message.Id, owner);
}

void ShowLinkedRegisters(const QString &link, const LinkedRecord &record, ui::Form *owner,
                         ui::Widget *anchor) {
    // Holds the record by value and the owner by a QPointer, which turns null when the form is
    // destroyed, because the menu can call this after the function has returned.
    const auto write = [record, owner = QPointer(owner)] {
        the<frmCommunicate>().ShowNew({.returnTo = owner,
                                       .table = record.table,
                                       .record = record.id,
                                       .dateTime = record.dateTime,
                                       .destination = record.destination,
                                       .machine = record.machine,
                                       .stored = record.linked});
    };
    QStringList ids, subjects;
    if (link.isEmpty() || !Regi::LoadIdsByLink(record.table + record.id, ids, subjects)) {
        if (!OpenLink(link, owner))
            write();
        return;
    }
    // The entry for a new message has an empty action, and the callback below tells it from the
    // ids by that.
    QList<frmMessage::Option> options{{{}, VarnekLan::TranslateText(u"CommentNew"_s), IC_Edit}};
    for (qsizetype i = 0; i < ids.size(); ++i)
        options.append({ids[i], subjects.value(i), IC_Link});
    the<frmMessage>().ShowOptions(options, anchor, [write, owner = QPointer(owner)](const auto &option) {
        option.action.isEmpty() ? write() : openMessage(option.action, owner);
        return true;
    });
}

QStringList GetRecordLinks(const QString &table, const QString &id, bool withFields) {
    QStringList links{VarnecPDB::LookupFieldValue(table, u"Id="_s + id, u"URL"_s)};
    if (withFields) {
        for (const Field &field : std::as_const(modFields::fields())) {
            if (field.FType == VarnekUtiCommon::PairListValue)
                links += field.ValueTexts;
        }
    }
    // The column and the fields can hold several entries each, so everything is joined and split
    // again: "a=1,b=2" and "c=3" give three links. An empty column leaves no empty link behind.
    return links.join(u',').split(u',', Qt::SkipEmptyParts);
}

void ShowRecordLinks(const QString &table, const QString &id, ui::Widget *anchor, bool withFields,
                     const LinkIds &ids) {
    const QStringList links = GetRecordLinks(table, id, withFields);
    if (!links.isEmpty())
        ShowURLs(links.join(u','), ids.record.isEmpty() ? LinkIds{id, ids.machine, ids.product} : ids,
                 anchor);
}

void SelectDocumentURL(ui::TextBox *list, ui::FileDialog *dialog) {
    const QString text = list->text();
    // A cursor at the very end asks for a new entry; anywhere before it, the entry around the
    // cursor gets another file.
    const bool replaces = list->selStart() < text.size();
    if (replaces && list->selLength() == 0)
        selectEntryAtCursor(list);
    const QString entry = list->selText();
    if (replaces && (!entry.contains(u'=') || entry.contains(u','))) {
        VarnekLan::ShowMessage(u"SelectOneURL"_s);
        return;
    }
    dialog->setFilter(u"(*.*)|*.*"_s);
    dialog->setFileName({});
    dialog->showOpen();
    const QString file = dialog->fileName();
    if (file.isEmpty())
        return;
    if (file.contains(u',')) { // would be two entries
        VarnekLan::ShowMessage(u"79"_s, file + u": \",\""_s);
        return;
    }
    // Keeps the label: "old.pdf=Plan" and the file new.pdf become "new.pdf=Plan". The last equals
    // sign counts, since a file name may hold one too.
    if (replaces)
        list->setSelText(file + entry.mid(entry.lastIndexOf(u'=')));
    else
        list->setText(text + (text.isEmpty() ? u""_s : u","_s) + file + u'=' +
                      VarnekLan::TranslateText(u"Document"_s));
    list->setFocus();
}

void FillProdTypeCombo(ui::ComboBox *combo) {
    combo->clear();
    combo->addItems(VarnekUti::textsOfCodes(&GetProdTypeText));
}

bool ValidatePeriod(const PeriodCheck &check, ui::Shape *shape) {
    // Stamps have a fixed width with the year first, so comparing them as text gives their order
    // in time. A stamp equal to either end of the window is inside.
    const auto isOutside = [&](const QString &stamp) {
        return stamp > check.windowEnd || stamp < check.windowStart;
    };
    if (!check.end.isEmpty() && check.start > check.end) {
        if (!check.quiet)
            VarnekLan::ShowMessage(u"GreaterEnd"_s);
        return true;
    }
    const bool invalid = (!check.end.isEmpty() && isOutside(check.end)) ||
                         (!check.skipStart && !Shif::Holds(check.windowStart, check.windowEnd, check.start));
    if (invalid && !check.quiet) {
        // The shape is coloured only while the message is open; colour and visibility are saved
        // first, so that it ends as it was.
        const int usual = shape->backColor();
        const bool wasShown = shape->visible();
        shape->setBackColor(modCommon::PresentColor(modCommon::YELLOW));
        shape->show();
        VarnekLan::ShowMessage(u"OutOfWindow"_s, shownDate(check.windowStart), shownDate(check.windowEnd));
        shape->setBackColor(usual);
        shape->setVisible(wasShown);
    }
    return invalid;
}

} // namespace modMain
