// What all screens that show records share: opening a linked record, links to addresses and documents,
// messages about a record, and the check of a period.
#pragma once
#include "app/linkMenus.h"
#include "platform/ui/ComboBox.h"
#include "platform/ui/Dialogs.h"
#include "platform/ui/Form.h"
#include "platform/ui/Shape.h"
#include "platform/ui/TextBox.h"

namespace modMain {

// Opens what a link names: "*", a table code and an id, or the number of a message in the register. False
// when there is nothing to open.
bool OpenLink(const QString &link, ui::Form *owner, int callerKind = 0);
void TellLinkNotFound();              // for who opens a record: it isn't there, or nobody could ask for it
void ShowPendingLog(ui::Form *owner); // the oldest message that waits for the person
void ShowLogForLink(ui::Form *owner, const QString &link); // what was recommended about the record

struct LinkedRecord {
    QString table;
    QString id;
    QString dateTime;
    QString destination;
    QString machine;
    std::function<void(const QString &link)> linked = {}; // a new message about it was stored
};
// A menu of the messages about a record, and of a new one. Without any the link opens, and when there is
// nothing to open a new message begins.
void ShowLinkedRegisters(const QString &link, const LinkedRecord &record, ui::Form *owner,
                         ui::Widget *anchor);

// The addresses in the column URL of a record ("address=label"); withFields: also those that the current set
// of user-defined fields holds.
QStringList GetRecordLinks(const QString &table, const QString &id, bool withFields = false);
// The same as a menu under the anchor. Not while nobody is logged on.
void ShowRecordLinks(const QString &table, const QString &id, ui::Widget *anchor, bool withFields = false,
                     const LinkIds &ids = {});
// Lets the user choose a file for a list of documents ("file=label,..."): a new entry at the end, or another
// file for the entry that the cursor stands in.
void SelectDocumentURL(ui::TextBox *list, ui::FileDialog *dialog);

void FillProdTypeCombo(ui::ComboBox *combo);

// True when a period is not valid: it must begin in the window, end there at the latest, and not before its
// start. Unless quiet, the user is told and the shape behind the entry shows it meanwhile.
struct PeriodCheck {
    QString start;
    QString end; // may be empty
    QString windowStart;
    QString windowEnd;
    bool quiet = false;
    bool skipStart = false;
};
bool ValidatePeriod(const PeriodCheck &check, ui::Shape *shape);

} // namespace modMain
