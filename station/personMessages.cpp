/*
 * Stores a message from the central station to one person as a Regi record, with its subject in
 * the receiver's language.
 */
#include "station/personMessages.h"

#include "core/common/modCommon.h"
#include "data/people/Pers.h"
#include "data/record/Regi.h"
#include "station/database.h"

using namespace Qt::StringLiterals;

void personMessages::write(const QString &person, const QString &key, const QString &details,
                           const About &about) {
    Pers receiver;
    receiver.LoadById(person);
    Regi message;
    message.Id = modCommon::MakeUniqueName(u"CENTRAL"_s);
    message.Destination = person;
    message.Level = Regi::Comment;
    // When the matter happened, which may be long before the message is created.
    message.DateTime = about.when;
    message.Created = VarnekUtiCommon::GetNowStamp();
    message.Id_Author = u"CENTRAL"_s;
    message.Id_Mach = about.machine;
    QString text = modCommon::LookupLangText(key, receiver.Lang);
    // The details follow after a colon, so a closing full stop, Western or Chinese, must go:
    // "Order changed." with A17 becomes "Order changed: A17".
    if (text.endsWith(u'.') || text.endsWith(u'。'))
        text.chop(1);
    message.Subject = text + u": "_s + details;
    message.Link = about.link;
    message.PopUp = 1;
    database::write(record::insertion(message));
}
