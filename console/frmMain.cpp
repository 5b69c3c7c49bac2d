#include "console/frmMain.h"

#include "console/document/frmDocument.h"
#include "console/frmAbout.h"
#include "core/system/RunTimeError.h"
#include "core/system/VarnekProcWin.h"
#include "core/ui/formSize.h"
#include "platform/ui/Dialogs.h"

#include <QMenu>
#include <QMenuBar>
#include <QShortcut>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace console {

frmMain::frmMain(const frmLogin::Entries &entries)
    : ConsoleWindow(u"frmMain"_s), m_entries(entries),
      m_frame(new ui::MdiFrame(u"No server is open.\nServers, Open... (Ctrl+O)"_s)), m_bar(new QMenuBar) {
    setBorderStyle(ui::BorderSizable);
    setCaption(u"tarsk Z9 Console"_s);
    addServerMenu();
    addWindowMenu();
    addHelpMenu();
    auto *content = new QVBoxLayout(this);
    content->setContentsMargins(0, 0, 0, 0);
    content->setSpacing(0);
    content->addWidget(m_bar);
    content->addWidget(m_frame);
    setInnerSize(1024, 768);
    connect(this, &ui::Form::loaded, this, [this] { modGUI_Uti::CenterFormOnScreen(this); });
    connect(new QShortcut(QKeySequence::Open, this), &QShortcut::activated, this, &frmMain::OpenServer);
    connect(this, &ui::Form::queryUnload, this, [this](bool &cancel) { cancel = !m_frame->closeAll(); });
    connect(this, &ui::Form::unloading, qApp, &QCoreApplication::quit, Qt::QueuedConnection);
}

// Menus

// Its entries are put in anew each time it opens.
ui::Menu *frmMain::addMenu(const char *name, const char *caption) {
    auto *menu = new ui::Menu(this, QString::fromLatin1(name), QString::fromLatin1(caption));
    QMenu *shown = m_bar->addMenu(menu->caption());
    connect(shown, &QMenu::aboutToShow, this, [this, menu, shown] {
        shown->clear();
        menu->fill(*shown);
        if (menu == mnuWindow)
            listWindows(*shown);
    });
    return menu;
}

void frmMain::addServerMenu() {
    mnuServers = addMenu("mnuServers", "&Servers");
    const auto activeDocument = [this] { return qobject_cast<frmDocument *>(m_frame->activeForm()); };
    connect(mnuServers->addEntry(u"mnuServerOpen"_s, u"O&pen...\tCtrl+O"_s), &ui::MenuEntry::clicked, this,
            &frmMain::OpenServer);
    ui::MenuEntry *close = mnuServers->addEntry(u"mnuServerClose"_s, u"&Close"_s);
    connect(close, &ui::MenuEntry::clicked, this, [activeDocument] {
        if (frmDocument *document = activeDocument())
            document->unload();
    });
    const auto enableClose = [activeDocument, close] { close->setEnabled(activeDocument() != nullptr); };
    connect(m_frame, &QMdiArea::subWindowActivated, this, enableClose);
    enableClose();
    mnuServers->addEntry(u"mnuFileBar1"_s, u"-"_s);
    connect(mnuServers->addEntry(u"mnuFileExit"_s, u"&Exit Console"_s), &ui::MenuEntry::clicked, this,
            [this] { unload(); });
}

void frmMain::addWindowMenu() {
    mnuWindow = addMenu("mnuWindow", "&Window");
    struct Entry {
        const char *name;
        const char *caption;
        ui::MdiFrame::Arrangement arrangement;
    };
    static constexpr Entry entries[] = {
        {"mnuWindowCascade", "&Tile", ui::MdiFrame::Cascade},
        {"mnuWindowTileHorizontal", "&Horizontal mosaic", ui::MdiFrame::TileHorizontally},
        {"mnuWindowTileVertical", "&Vertical Mosaic", ui::MdiFrame::TileVertically},
        {"mnuWindowArrangeIcons", "&Organize icons", ui::MdiFrame::ArrangeIcons}};
    for (const Entry &entry : entries)
        connect(mnuWindow->addEntry(QString::fromLatin1(entry.name), QString::fromLatin1(entry.caption)),
                &ui::MenuEntry::clicked, m_frame,
                [this, arrangement = entry.arrangement] { m_frame->arrange(arrangement); });
}

void frmMain::listWindows(QMenu &menu) {
    const QList<ui::Form *> forms = m_frame->forms();
    if (!forms.isEmpty())
        menu.addSeparator();
    for (ui::Form *form : forms) {
        QAction *action = menu.addAction(QString(form->caption()).replace(u'&', u"&&"_s));
        action->setCheckable(true);
        action->setChecked(form == m_frame->activeForm());
        connect(action, &QAction::triggered, form, [this, form] { m_frame->activate(form); });
    }
}

// That of the company in front; without one the web server of this installation.
QString frmMain::webServer() const {
    const auto *document = qobject_cast<frmDocument *>(m_frame->activeForm());
    const QString address = document ? document->session().webServer() : QString();
    return address.isEmpty() ? program().company.WebServerUrl : address;
}

void frmMain::addHelpMenu() {
    mnuHelp = addMenu("mnuHelp", "&Help");
    struct Page {
        const char *name;
        const char *caption;
        const char *path;
    };
    static constexpr Page pages[] = {
        {"mnuHelpSearchForManual", "&Manual", "/tarskZ9/help/en/ConsoleServer.html"},
        {"mnuHelpSearchForHelpOn", "&Academy", "/tarsk-academy/?lang=en"},
        {"mnuOnlineSupport", "&Online Support", "/support/"},
        {"mnuHomePage", "&Home page", "/"}};
    for (const Page &page : pages)
        connect(mnuHelp->addEntry(QString::fromLatin1(page.name), QString::fromLatin1(page.caption)),
                &ui::MenuEntry::clicked, this, [this, path = QString::fromLatin1(page.path)] {
                    try {
                        VarnekProcWin::ShellExecuteFile(webServer() + path);
                    } catch (const RunTimeError &error) {
                        ui::messageBox(QString::fromUtf8(error.what()), ui::ExclamationIcon);
                    }
                });
    mnuHelp->addEntry(u"mnuHelpBar0"_s, u"-"_s);
    connect(mnuHelp->addEntry(u"mnuHelpAbout"_s, u"&About"_s), &ui::MenuEntry::clicked, this,
            [this] { frmAbout().showModal(this); });
}

// Documents

void frmMain::OpenServer() {
    frmLogin login;
    login.load(); // with what was remembered
    login.fill(m_entries);
    connect(&login, &frmLogin::connected, this, &frmMain::openDocument);
    login.showModal(this);
}

void frmMain::openDocument(const std::shared_ptr<ServerSession> &session) {
    auto *document = new frmDocument(session);
    m_frame->add(document, ui::MdiFrame::Fixed);
}

} // namespace console
