// Menus of links under a button: those of a record, help, and colours and tips on the way.
#pragma once
#include "platform/ui/Widget.h"

namespace modMain {

// What stands for the places "(Id)", "(MachId)" and "(ProdId)" of a link.
struct LinkIds {
    QString record;
    QString machine;
    QString product;
};
// An address or a document, or behind "!" a program with its arguments. False: that was not started, and the
// person knows.
bool OpenURL(const QString &link, const LinkIds &ids);
// A list of them ("link=caption,..."). Without an anchor the menu opens under the button `cmdURL` of the
// active window.
void ShowURLs(const QString &links, const LinkIds &ids, ui::Widget *anchor = nullptr);

// The help of a window: its page, the support, tips, colours, and the installation's own links.
void ShowHelp(const QString &page);

// A new message that passes one of the register on; `stored` hears of it.
void ShowSharingOptions(const QString &message, const QDateTime &written, const QString &author,
                        const QString &subject, const std::function<void(const QString &link)> &stored = {});

} // namespace modMain
