/*
 * Shows the level of a recommendation as an icon on a button, and records the comment that an
 * operator gives to an alert. The alert's entry is filled in at once, but its text is asked for
 * only when the entry form is free, and the insert follows the answer.
 */
#include "app/opinions.h"
#include "app/frmEnterNumber.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "core/ui/forms.h"
#include "data/people/Pers.h"
#include "data/record/Regi.h"
#include "data/record/presentStamp.h"

using namespace Qt::StringLiterals;

namespace modGUI_Uti {
namespace {

void askForComment(Regi entry, const QString &prompt) {
    const auto ask = [&] {
        return the<frmEnterNumber>()
            .InputForm({.prompt = prompt,
                        .type = VarnekUtiCommon::FreeTextValue,
                        .mandatory = true,
                        .maxLength = Regi::longestMessage})
            .text;
    };
    QString comment = ask();
    // Without the test for quitting, a form that closes empty while the program ends would be
    // asked for again and again.
    while (comment.isEmpty() && !program().isQuitting) {
        VarnekLan::ShowMessage(u"22"_s, VarnekLan::TranslateText(u"Comment"_s),
                               VarnekLan::TranslateText(u"NOTEMPTY"_s));
        comment = ask();
    }
    entry.Subject += comment;
    QString error;
    if (!entry.Insert(nullptr, &error))
        VarnekLan::ShowMessage(u"79"_s, error);
}

} // namespace

void ShowLevelBadge(TarskButton *badge, const QString &link) {
    Regi entry;
    const bool hasBadge = !link.isEmpty() && entry.GetRecommendation(link);
    if (hasBadge)
        badge->setIcon(LevelIconNumber(entry.Level));
    badge->setVisible(hasBadge);
}

void RegisterAlertComment(const QString &machine, const QString &subject, const QString &prompt, int level,
                          const QString &link) {
    Regi entry;
    entry.Level = quint8(level);
    entry.DateTime = modMain::PresentStamp(machine);
    entry.Id_Mach = machine;
    // The comment is appended later: "Width" and "tool worn" become "Width: tool worn".
    entry.Subject = subject + u": "_s;
    entry.Destination = CurrentPerson().SPCGetResp();
    entry.Link = link;
    // Captured by copy, since the form may become free only after this function has returned.
    the<frmEnterNumber>().whenFree([entry, prompt] { askForComment(entry, prompt); });
}

} // namespace modGUI_Uti
