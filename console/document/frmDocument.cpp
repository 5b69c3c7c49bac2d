#include "console/document/frmDocument.h"

#include "console/document/ActivityPage.h"
#include "console/document/MonitorPage.h"
#include "console/document/SettingsPages.h"
#include "console/document/settings.h"
#include "console/frmViewLog.h"
#include "core/db/VarnekLogWin.h"
#include "core/system/RunTimeError.h"
#include "core/system/ScopeGuard.h"
#include "platform/paths.h"
#include "platform/ui/ComboBox.h"
#include "platform/ui/Dialogs.h"
#include "platform/ui/MdiFrame.h"

#include <QShortcut>

using namespace Qt::StringLiterals;

namespace console {

frmDocument::frmDocument(std::shared_ptr<ServerSession> session)
    : ConsoleWindow(u"frmDocument"_s), m_session(std::move(session)),
      m_activity(std::make_unique<ActivityPage>(*this)), m_monitor(std::make_unique<MonitorPage>(*this)),
      m_settings(std::make_unique<SettingsPages>(*this)) {
    using namespace layout;
    Items pages;
    QList<ui::TabStrip::Tab> tabs;
    for (const settings::Page &page : settings::pages()) {
        const int number = int(pages.size());
        tabs.append(ui::TabStrip::Tab{QString::fromLatin1(page.caption), QString::fromLatin1(page.content)});
        pages.push_back(
            inside(widget(picPage, number, "picPage"), number == settings::activity  ? m_activity->content()
                                                       : number == settings::monitor ? m_monitor->content()
                                                                                     : columnsOf(page)));
    }
    const auto lead = [tabs](ui::Widget &strip) { static_cast<ui::TabStrip &>(strip).setTabs(tabs); };
    build(column({row({widget(sstMain, "sstMain", 204).letters(letters).with(lead), layers(std::move(pages))})
                      .spacing(12),
                  row({command(button(cmdCancel, "cmdCancel"), u"Close"_s, 100), space(12),
                       command(button(cmdViewLogs, 0, "cmdViewLogs"), u"View Logs"_s, 100),
                       command(button(cmdViewLogs, 1, "cmdViewLogs"), u"Clear logs"_s, 100), space(12),
                       worded(label(staBar, "staBar"), {}).height(28),
                       command(button(cmdApply, "cmdApply"), u"Apply"_s, 120).disabled()})
                      .height(28)})
              .spacing(10),
          {984, 664}, 12);
    if (m_session)
        setCaption(u"%1 [%2]"_s.arg(m_session->title(), paths::programFolder()));
    connectControls();
    greyOptions();
    showPage(settings::activity);
}

frmDocument::~frmDocument() = default;

void frmDocument::connectControls() {
    m_monitor->connectControls();
    connect(sstMain, &ui::TabStrip::clicked, this, [this] { showPage(sstMain->tab()); });
    connect(cmdCancel, &TarskButton::clicked, this, [this] { unload(); });
    connect(cmdViewLogs(0), &TarskButton::clicked, this, &frmDocument::ViewLog);
    connect(cmdViewLogs(1), &TarskButton::clicked, this, &frmDocument::ClearLog);
    m_settings->connectControls();
    connect(cmdApply, &TarskButton::clicked, m_settings.get(), &SettingsPages::SaveSettings);
    // Several documents share a window.
    auto *reload = new QShortcut(QKeySequence(Qt::Key_F5), this);
    reload->setContext(Qt::WidgetWithChildrenShortcut);
    if (m_session) {
        connect(this, &ui::Form::loaded, m_settings.get(), &SettingsPages::LoadCentralSettings);
        connect(reload, &QShortcut::activated, m_settings.get(), &SettingsPages::reload);
    }
    connect(this, &ui::Form::queryUnload, this, &frmDocument::askBeforeClosing);
    connect(this, &ui::Form::unloading, this, &frmDocument::end);
}

// Nobody may take standards for settings that have not been read. Loading them makes their controls answer.
void frmDocument::greyOptions() {
    for (const ui::Frame *page : picPage) {
        for (ui::Widget *control : page->findChildren<ui::Widget *>()) {
            if (!qobject_cast<ui::TabStrip *>(control) && !qobject_cast<ui::Frame *>(control))
                control->setEnabled(false);
        }
    }
}

bool frmDocument::perform(const std::function<void()> &work) {
    const Session::Turn turn(*m_session);
    std::optional<ui::WaitCursor> waiting;
    if (!m_isBusy)
        waiting.emplace(this);
    const ScopedValue busy(m_isBusy, true);
    try {
        work();
        return true;
    } catch (const RunTimeError &error) {
        SetStatusText(QString::fromUtf8(error.what()));
        return false;
    }
}

void frmDocument::SetStatusText(const QString &text) {
    staBar->setCaption(text);
    staBar->setToolTipText(text);
    staBar->repaintNow();
}

void frmDocument::showPage(int number) {
    sstMain->setTab(number);
    for (const int page : picPage.indexes())
        picPage(page)->setVisible(page == number);
    SetStatusText(QString::fromLatin1(settings::pages()[size_t(number)].status));
}

void frmDocument::reveal(const settings::Place &entry) {
    auto *control = find<ui::Widget>(entry.name, entry.index);
    for (QWidget *around = control->parentWidget(); around && around != this;
         around = around->parentWidget()) {
        const auto *frame = qobject_cast<ui::Frame *>(around);
        if (frame && frame->name() == "picPage"_L1)
            showPage(frame->index());
        else if (frame && frame->name() == "picMonitorPage"_L1)
            m_monitor->showPage(frame->index());
    }
    control->setFocus();
}

void frmDocument::MarkChanged() {
    m_isChanged = true;
    cmdApply->setEnabled(true);
    cmdApply->setDefault(true);
}

void frmDocument::MarkUnchanged() {
    m_isChanged = false;
    cmdApply->setDefault(false);
    if (focusWidget() == cmdApply) // a grey button would lose the keys, and F5 with them
        sstMain->setFocus();
    cmdApply->setEnabled(false);
}

// Logs

void frmDocument::ViewLog() {
    perform([this] {
        auto *viewer = new frmViewLog(m_session);
        m_logViewers << viewer;
        viewer->ShowIt(find<ui::ComboBox>(u"cmbLogDetail"_s)->listIndex(), m_session->title());
        if (ui::MdiFrame *frame = ui::MdiFrame::around(this))
            frame->add(viewer, ui::MdiFrame::Sizable);
        else
            viewer->showModeless();
    });
}

void frmDocument::ClearLog() {
    if (ui::messageBox(u"Logs will be completely and permanently deleted. Are you sure?"_s,
                       ui::YesNoButtons + ui::QuestionIcon, u"Clear logs confirmation"_s) != ui::AnswerYes)
        return;
    perform([this] {
        QString error;
        if (edb().execute(u"TRUNCATE TABLE z9logs"_s, {}, &error) < 0)
            throw RunTimeError(edb().writeError().number, error);
        const QString text = u"Logs were deleted by user "_s + m_session->account.user;
        SetStatusText(text);
        VarnekLogWin::WriteLogRecord(VarnekLogWin::Normal, u"ClearLog"_s, text);
    });
}

// The end

void frmDocument::askBeforeClosing(bool &cancel) {
    cancel = m_isChanged && ui::messageBox(u"Changes will be lost. Are you sure?"_s,
                                           ui::YesNoButtons + ui::QuestionIcon, u"Cancel"_s) != ui::AnswerYes;
}

void frmDocument::end() {
    for (const QPointer<frmViewLog> &viewer : std::as_const(m_logViewers)) {
        if (viewer)
            viewer->unload();
    }
    if (!m_session)
        return;
    m_session->closeApi();
    m_session->close();
}

} // namespace console
