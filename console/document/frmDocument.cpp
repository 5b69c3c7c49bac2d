#include "console/document/frmDocument.h"

#include "console/document/ActivityPage.h"
#include "console/document/MonitorPage.h"
#include "console/document/ServiceCards.h"
#include "console/document/SettingsPages.h"
#include "console/document/settings.h"
#include "console/frmViewLog.h"
#include "core/db/VarnekLogWin.h"
#include "core/system/RunTimeError.h"
#include "core/system/ScopeGuard.h"
#include "platform/paths.h"
#include "platform/ui/ComboBox.h"
#include "platform/ui/Dialogs.h"

#include <QShortcut>

using namespace Qt::StringLiterals;

namespace console {

frmDocument::frmDocument(std::shared_ptr<ServerSession> session)
    : ConsoleWindow(u"frmDocument"_s), m_session(std::move(session)), m_parts(partsOf(*this)),
      m_settings(std::make_unique<SettingsPages>(*this)) {
    using namespace layout;
    Items pages;
    QList<ui::TabStrip::Tab> tabs;
    for (const settings::Page &page : settings::pages()) {
        const int number = int(pages.size());
        tabs.append(ui::TabStrip::Tab{QString::fromLatin1(page.caption), QString::fromLatin1(page.content)});
        pages.push_back(inside(widget(picPage, number, "picPage"),
                               number == settings::activity  ? part<ActivityPage>().content()
                               : number == settings::monitor ? part<MonitorPage>().content()
                                                             : columnsOf(page)));
    }
    constexpr double twoLines = 32;
    const auto lead = [tabs](ui::Widget &strip) { static_cast<ui::TabStrip &>(strip).setTabs(tabs); };
    build(column({row({widget(sstMain, "sstMain", 204).letters(letters).with(lead), layers(std::move(pages))})
                      .spacing(12),
                  row({command(button(cmdCancel, "cmdCancel"), u"Close"_s, 100), space(12),
                       command(button(cmdViewLogs, 0, "cmdViewLogs"), u"View Logs"_s, 100),
                       command(button(cmdViewLogs, 1, "cmdViewLogs"), u"Clear logs"_s, 100), space(12),
                       worded(label(staBar, "staBar"), {}).height(twoLines),
                       command(button(cmdApply, "cmdApply"), u"Apply"_s, 120).disabled()})
                      .height(twoLines)})
              .spacing(8),
          {984, 664}, 12);
    if (m_session)
        showTitle();
    connectControls();
    bringToFront(settings::activity);
}

frmDocument::~frmDocument() = default;

void frmDocument::connectControls() {
    connect(sstMain, &ui::TabStrip::clicked, this, [this] { showPage(sstMain->tab()); });
    connect(cmdCancel, &TarskButton::clicked, this, [this] { unload(); });
    connect(staBar, &ui::Widget::doubleClicked, this, [this] {
        if (!staBar->caption().isEmpty())
            ui::messageBox(staBar->caption(), ui::InformationIcon);
    });
    connect(cmdViewLogs(0), &TarskButton::clicked, this, &frmDocument::ViewLog);
    connect(cmdViewLogs(1), &TarskButton::clicked, this, &frmDocument::ClearLog);
    m_settings->connectControls();
    connect(cmdApply, &TarskButton::clicked, m_settings.get(), &SettingsPages::SaveSettings);
    for (const auto &part : m_parts)
        part->connectControls();
    // Several documents share a window.
    auto *reload = new QShortcut(QKeySequence(Qt::Key_F5), this);
    reload->setContext(Qt::WidgetWithChildrenShortcut);
    if (m_session) {
        connect(this, &ui::Form::loaded, m_settings.get(), &SettingsPages::LoadCentralSettings);
        connect(&tmrCheck, &ui::Timer::ticked, this, &frmDocument::refreshWhenServed);
        // Asked anew with the next tick.
        connect(
            &m_reader, &ScreenReader::ageChanged, this,
            [this](const QString &age) {
                if (age.isEmpty())
                    return;
                m_reader.cancel();
                m_isUnanswered = true;
                m_refreshError = m_reader.isRefused()
                                     ? u"The database does not accept this user and password any more. "
                                       "Please log in again."_s
                                     : u"The database does not answer: what is shown may be old."_s;
                SetStatusText(m_refreshError);
            },
            Qt::QueuedConnection);
        tmrCheck.setEnabled(true);
        connect(reload, &QShortcut::activated, m_settings.get(), &SettingsPages::reload);
    }
    connect(this, &ui::Form::queryUnload, this, &frmDocument::askBeforeClosing);
    connect(this, &ui::Form::unloading, this, &frmDocument::end);
}

void frmDocument::addCommand(const char *button, const std::function<void()> &work) {
    m_commands.insert(QString::fromLatin1(button));
    connect(&settings::at<TarskButton>(*this, button), &TarskButton::clicked, this, [this, work] {
        if (!m_isBusy)
            perform(work);
    });
}

void frmDocument::enable(ui::Widget &button, bool on) {
    if (!on && hasKeys(button))
        sstMain->setFocus();
    button.setEnabled(on);
}

bool frmDocument::perform(const std::function<void()> &work) {
    if (!m_session)
        return false;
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

void frmDocument::SetStatusProgress(const QString &text, int done, int total) {
    SetStatusText(u"%1 (%2/%3)"_s.arg(text, QString::number(done), QString::number(total)));
}

void frmDocument::bringToFront(int number) {
    sstMain->setTab(number);
    for (const int page : picPage.indexes())
        picPage(page)->setVisible(page == number);
    SetStatusText(QString::fromLatin1(settings::pages()[size_t(number)].status));
}

void frmDocument::showPage(int number) {
    bringToFront(number);
    const QString status = staBar->caption();
    const QString loading = status + u". Loading..."_s;
    SetStatusText(loading);
    tellParts([number](DocumentPart &part) { part.pageShown(number); });
    RefreshActivity();
    if (staBar->caption() == loading) // else something went wrong
        SetStatusText(status);
}

// What goes wrong in one of them doesn't concern the others.
bool frmDocument::tellParts(const std::function<void(DocumentPart &part)> &tell) {
    bool isWell = true;
    return perform([&] {
               for (const auto &part : m_parts)
                   isWell = perform([&] { tell(*part); }) && isWell;
           }) &&
           isWell;
}

void frmDocument::showTitle() {
    setCaption(u"%1 [%2]"_s.arg(m_session->title(), paths::programFolder()));
}

void frmDocument::readRole() {
    m_session->readRole();
    showTitle();
}

void frmDocument::settingsRead() {
    tellParts([](DocumentPart &part) { part.settingsRead(); });
}

// A server that keeps silent would hold up the windows of all companies: first see, beside them, whether it
// answers.
void frmDocument::refreshWhenServed() {
    if (m_isBusy || m_reader.isAsking() || page() != settings::activity)
        return;
    const ScopedValue account(program().account, m_session->account);
    const ScopedValue company(program().company, m_session->company);
    m_reader.ask([] { return edb().CheckOne(u"CONTROL"_s); },
                 [this](int) {
                     if (m_isBusy)
                         return;
                     if (std::exchange(m_isUnanswered, false)) // the other programs there may be back, too
                         part<ServiceCards>().lookAtOnce();
                     RefreshActivity();
                 });
}

// An error of the last time goes once all is well again.
void frmDocument::RefreshActivity() {
    if (page() != settings::activity)
        return;
    const QString before = staBar->caption();
    if (!tellParts([](DocumentPart &part) { part.refreshActivity(); }))
        m_refreshError = staBar->caption();
    else if (const QString error = std::exchange(m_refreshError, {}); !error.isEmpty() && error == before)
        SetStatusText(QString::fromLatin1(settings::pages()[settings::activity].status));
}

void frmDocument::reveal(const settings::Place &entry) {
    auto *control = find<ui::Widget>(entry.name, entry.index);
    for (QWidget *around = control->parentWidget(); around && around != this;
         around = around->parentWidget()) {
        const auto *frame = qobject_cast<ui::Frame *>(around);
        if (frame && frame->name() == "picPage"_L1)
            showPage(frame->index());
        else if (frame && frame->name() == "picMonitorPage"_L1)
            part<MonitorPage>().showPage(frame->index());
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
    enable(*cmdApply, false);
}

// Logs

void frmDocument::openBeside(ConsoleWindow *window, ui::MdiFrame::Kind kind) {
    if (ui::MdiFrame *frame = ui::MdiFrame::around(this))
        frame->add(window, kind);
    else
        window->showModeless();
}

void frmDocument::ViewLog() {
    perform([this] {
        auto *viewer = new frmViewLog(m_session);
        m_logViewers << viewer;
        viewer->ShowIt(find<ui::ComboBox>(u"cmbLogDetail"_s)->listIndex(), m_session->title());
        openBeside(viewer, ui::MdiFrame::Sizable);
    });
}

void frmDocument::ClearLog() {
    if (ui::messageBox(u"Logs will be completely and permanently deleted. Are you sure?"_s,
                       ui::YesNoButtons + ui::QuestionIcon + ui::SecondIsDefault,
                       u"Clear logs confirmation"_s) != ui::AnswerYes)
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

// Of several companies, people see which one is meant.
bool frmDocument::mayGoOn(const QString &question, const QString &title) {
    if (ui::MdiFrame *frame = ui::MdiFrame::around(this))
        frame->activate(this);
    return ui::messageBox(question, ui::YesNoButtons + ui::QuestionIcon + ui::SecondIsDefault, title) ==
           ui::AnswerYes;
}

bool frmDocument::mayLoseChanges() {
    return mayGoOn(u"Changes will be lost. Are you sure?"_s, u"Cancel"_s);
}

void frmDocument::askBeforeClosing(bool &cancel) {
    cancel =
        m_isBusy || ((m_isChanged || part<MonitorPage>().isEdited()) && !mayLoseChanges()) ||
        (settings::isTicked(*this, "chkBehav(13)") && settings::isTicked(*this, "chkBehav(34)") &&
         !mayGoOn(u"If you close this window, reports will not be automatically cached and sent by email. "
                  "Are you sure?"_s,
                  {})) ||
        !std::ranges::all_of(m_parts, [](const auto &part) { return part->mayClose(); });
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
