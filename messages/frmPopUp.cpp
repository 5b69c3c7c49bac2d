/*
 * Shows waiting messages in a small frameless window over the active screen, where somebody marks
 * them viewed, snoozes, shares or opens them. Other code reaches it through the hooks that plugIn
 * sets, and messages arrive in ShowIt, which merges them with the list on show. The state is
 * m_messages, the ids in m_ticked and the id in m_current; showTicks draws boxes, text and buttons
 * from these. Viewed and snoozed messages leave through takeOut, which hides the window after the
 * last one. For the keypad or a question the window steps aside and comes back later.
 */
#include "messages/frmPopUp.h"
#include "app/frmEnterNumber.h"
#include "app/frmMain.h"
#include "app/gridColors.h"
#include "app/linkMenus.h"
#include "app/recordLinks.h"
#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "core/ui/formSize.h"
#include "core/ui/forms.h"
#include "data/people/Pers.h"
#include "data/record/Subs.h"
#include "data/record/popUpWindow.h"
#include "data/recordChanges.h"
#include "messages/messageGrids.h"
#include "platform/regional.h"
#include "platform/ui/secondPress.h"

#include <QApplication>
#include <QRegularExpression>
#include <QWindow>

using namespace Qt::StringLiterals;
using VarnekUtiCommon::StampToDate;

namespace {

// Positions in the list that columns() returns, counted from 0: a column inserted there moves
// these numbers, too.
enum Column { SubjectColumn = 1, TickColumn = 7 };
// Characters of the font with boxes.
enum Box : char16_t { Empty = 163, Ticked = 82, SomeTicked = 169 };

// Label and length in seconds. The index in cmbPeriods is also the index here: the third entry,
// "15 min", gives 900.
constexpr std::array<std::pair<const char *, int>, 5> periods{
    {{"5 min", 300}, {"10 min", 600}, {"15 min", 900}, {"30 min", 1800}, {"1 h", 3600}}};

// Messages that each person wants to see later, and when; as long as the program runs.
QHash<QString, QString> &snoozed() {
    // The first access makes an empty entry for a person. The reference points into the outer
    // hash, so use it at once and don't keep it while the person may change.
    static QHash<QString, QHash<QString, QString>> until;
    return until[program().person.Id];
}

// Many messages name their machine themselves.
QString withMachine(const Regi &message) {
    // The id must stand alone: "M1" is found in "Fault at M1, door" but not in "M12". It is
    // escaped because it may hold characters that mean something in a pattern.
    const QRegularExpression name(u"(?<!\\w)"_s + QRegularExpression::escape(message.Id_Mach) + u"(?!\\w)"_s,
                                  QRegularExpression::CaseInsensitiveOption |
                                      QRegularExpression::UseUnicodePropertiesOption);
    // Without a machine there is nothing to put in front.
    const bool isNamed = message.Id_Mach.isEmpty() || message.Subject.contains(name);
    return isNamed ? message.Subject : message.Id_Mach + u": "_s + message.Subject;
}

// Only looks for the window and doesn't make one, so callers must expect nullptr.
frmPopUp *ifLoaded() {
    return qobject_cast<frmPopUp *>(ui::findForm(u"frmPopUp"_s));
}

// The window that somebody works in, while a small one over it is active.
ui::Form *screenBelow() {
    // value(0) gives nullptr when no screen is visible; callers have to cope with that.
    ui::Form *active = activeScreen();
    return active ? active : ui::visibleScreens().value(0);
}

// Who answers a question or types on the keypad comes first; afterwards the window comes back.
bool makesWay() {
    auto *keypad = qobject_cast<frmEnterNumber *>(ui::findForm(u"frmEnterNumber"_s));
    // Without a visible keypad any modal window counts as a question. Only the keypad gets a
    // callback here; after a question, event() brings back a window that had been on show.
    if (!keypad || !keypad->visible())
        return QApplication::activeModalWidget() != nullptr;
    keypad->whenFree([] { modPr::ShowPopUpWindow(true); });
    return true;
}

} // namespace

frmPopUp::frmPopUp() : PopUpWindow(u"frmPopUp"_s) {
    describe();
    connect(this, &ui::Form::activated, this, [] {
        if (!program().person.Id.isEmpty())
            modPr::ShowPopUpWindow(true);
    });
    // Queued, so that followScreen runs after the change of focus is through and not in the middle
    // of it.
    connect(qApp, &QGuiApplication::focusWindowChanged, this, &frmPopUp::followScreen, Qt::QueuedConnection);
    mshPopUp->letTakeRows();
    connect(mshPopUp, &ui::Widget::clicked, this,
            [this] { pressed(mshPopUp->mouseRow(), mshPopUp->mouseCol()); });
    // Only for the keys. A click goes through pressed(), where the tick column must not drop the
    // other ticks as chooseOnly does.
    connect(mshPopUp, &ui::FlexGrid::selChanged, this, [this] {
        if (mshPopUp->isMovedByKeys())
            chooseOnly(mshPopUp->row());
    });
    // The header and the boxes don't open anything. With several ticks onlyTicked would merely ask
    // for a choice, so that is left out here.
    connect(mshPopUp, &ui::Widget::doubleClicked, this, [this] {
        if (mshPopUp->mouseRow() > 0 && mshPopUp->mouseCol() != TickColumn && m_ticked.size() == 1)
            openMessage();
    });
    connect(cmdViewed, &TarskButton::clicked, this, &frmPopUp::markViewed);
    connect(cmdSnooze, &TarskButton::clicked, this, &frmPopUp::snooze);
    connect(cmdShare, &TarskButton::clicked, this, &frmPopUp::forward);
    for (TarskButton *open : {cmdGoTo, cmdIcon})
        connect(open, &TarskButton::clicked, this, &frmPopUp::openMessage);
    setKeyPreview(true);
    connect(this, &ui::Widget::keyPressed, this, [this](int &code) {
        if (code != ui::KeyEscape && code != ui::KeyEnter)
            return;
        code == ui::KeyEscape ? leave() : snooze();
        code = 0;
    });
}

void frmPopUp::plugIn() {
    // isVisible and close look the window up on each call instead of keeping a pointer, so they
    // also work while there is none.
    modPr::popUpWindow = {.isVisible =
                              [] {
                                  const frmPopUp *window = ifLoaded();
                                  return window && window->visible();
                              },
                          .show =
                              [](const QList<Regi> &messages) {
                                  if (!makesWay())
                                      the<frmPopUp>().ShowIt(messages);
                              },
                          .close =
                              [] {
                                  if (frmPopUp *window = ifLoaded()) {
                                      window->m_messages.clear(); // the next person has others
                                      window->hide();
                                  }
                              }};
    // Empty when the person hasn't snoozed the message. A stamp whose time has passed stays until
    // the message is viewed or snoozed again, so having one doesn't mean that the message still
    // waits.
    Regi::windows.snoozedUntil = [](const QString &id) { return snoozed().value(id); };
}

void frmPopUp::describe() {
    using namespace layout;
    build(column({
              withBars(grid(mshPopUp, "mshPopUp"), scrVert, scrHoriz),
              row({
                      button(cmdIcon, "cmdIcon", IC_Edit, 52).height(stretch).key({}),
                      text(txtDescription, "txtDescription").height(stretch),
                  })
                  .height(112),
              row({
                      button(cmdViewed, "cmdViewed", IC_Accept, 152).height(stretch).letters(13.5),
                      column({
                                 combo(cmbPeriods, "cmbPeriods"),
                                 button(cmdSnooze, "cmdSnooze", IC_Clock),
                             })
                          .width(136),
                      space(),
                      button(cmdGoTo, "cmdGoTo", IC_Link, 104).height(stretch),
                      button(cmdShare, "cmdShare", IC_Forward, 104).height(stretch),
                  })
                  .height(96),
          }),
          {600, 440}, 16);
    txtDescription->setMultiLine(true);
    txtDescription->setWordWrap(true);
    txtDescription->setScrollBars(ui::VerticalBar);
    txtDescription->setLocked(true);
    txtDescription->setFontSize(13.5);
    cmdSnooze->setDefault(true); // Enter never loses a message
    for (const auto &[name, seconds] : periods)
        cmbPeriods->addItem(QString::fromLatin1(name));
    cmbPeriods->setListIndex(0);
}

// --- Coming and going

// Who reads goes on reading: what was listed keeps its place and its tick, and new messages stand below.
void frmPopUp::ShowIt(const QList<Regi> &messages) {
    QHash<QString, qsizetype> places;
    for (qsizetype place = 0; visible() && place < m_messages.size(); ++place)
        places.insert(m_messages[place].Id, place);
    // A new message gets the number behind all known places, and the stable sort keeps new ones in
    // the order they came. With A, B on show, the arrival of C, B, A gives A, B, C.
    const auto placeOf = [&](const Regi &message) { return places.value(message.Id, places.size()); };
    // A hidden window starts afresh: without old ticks fill() chooses the first message.
    if (!visible()) {
        m_current.clear();
        m_ticked.clear();
    }
    m_messages = messages;
    std::stable_sort(m_messages.begin(), m_messages.end(),
                     [&](const Regi &a, const Regi &b) { return placeOf(a) < placeOf(b); });
    fill();
    if (!visible())
        appear();
}

void frmPopUp::appear() {
    setCaption(modGUI_Uti::WindowCaption(VarnekLan::TranslateText(u"Messages"_s)));
    // This and the flags must be set before standOver shows the window; Qt hides a window whose
    // flags change.
    setAttribute(Qt::WA_ShowWithoutActivating);
    setWindowFlags(Qt::Tool | Qt::FramelessWindowHint | Qt::WindowStaysOnTopHint);
    modGUI_Uti::CenterFormOnScreen(this);
    cmbPeriods->setListIndex(0);
    standOver(screenBelow());
}

// A window that fills the screen covers everything that doesn't belong to it.
void frmPopUp::standOver(ui::Form *screen) {
    // The parent changes while the window is hidden, so that show() puts it up as belonging to the
    // new screen.
    Window::setVisible(false);
    setFrmParent(screen);
    winId(); // makes the handle
    // windowHandle() is nullptr until a native window exists, hence winId() before it. Without a
    // screen the window stands alone.
    windowHandle()->setTransientParent(screen ? screen->windowHandle() : nullptr);
    show();
    raise();
    ui::tellUnasked(this);
}

void frmPopUp::followScreen() {
    ui::Form *screen = activeScreen();
    // Showing the window can move the focus and lead here again; the comparison with the parent
    // ends that round.
    if (!visible() || !screen || screen == frmParent())
        return;
    if (makesWay())
        Window::setVisible(false);
    else
        standOver(screen);
}

// A question that appears below would hold the program, and nobody could answer it.
bool frmPopUp::event(QEvent *event) {
    const QWidget *question = QApplication::activeModalWidget();
    const bool isOwn = question && question->parentWidget() == this; // stands above
    // A question whose parent is this window stays above it and can be answered, so the window
    // needn't go.
    if (event->type() == QEvent::WindowBlocked && visible() && !isOwn) {
        m_gaveWay = true;
        // m_gaveWay remembers that the window was on show. The exchange below clears it, so one
        // question brings the window back once, and not at all if close has emptied the list
        // meanwhile.
        Window::setVisible(false); // the question has the keyboard
    } else if (event->type() == QEvent::WindowUnblocked && std::exchange(m_gaveWay, false) &&
               !m_messages.isEmpty()) {
        show();
        ui::tellUnasked(this);
    }
    return PopUpWindow::event(event);
}

void frmPopUp::leave() {
    hide();
    // With no other screen visible, the main window comes up if it has been made.
    if (!screenBelow() && frmMain::ifLoaded())
        the<frmMain>().showModeless();
}

// --- The list

RecordColumns<Regi> frmPopUp::columns() const {
    // The order must fit Column. simplified() turns line breaks into blanks, which keeps a subject
    // on one line; the last column has no text because showTicks draws its boxes.
    return {"grtpopup",
            {{"0NL", &Regi::Id},
             {"25AL", [](const Regi &message) { return message.Subject.simplified(); }},
             {"0NL", [](const Regi &message) { return message.SubjectExternal.simplified(); }},
             {"0NL", &Regi::Level},
             {"5AL", &Regi::Id_Author},
             {"11AL", [](const Regi &message) { return localform::dateText(StampToDate(message.Created)); }},
             {"0AL", &Regi::Link},
             {"3AC", [](const Regi &) { return QString(); }}}};
}

void frmPopUp::fill() {
    const ui::RedrawOff quiet(*mshPopUp);
    columns().setUp(mshPopUp);
    columns().show(m_messages, mshPopUp);
    messageGrids::fitColumns(mshPopUp, scrVert, SubjectColumn, TickColumn);
    QSet<QString> ids;
    for (const Regi &message : std::as_const(m_messages))
        ids << message.Id;
    // Ticks of messages that are no longer listed must go, since showTicks compares the number of
    // ticks with the number of messages.
    m_ticked.intersect(ids);
    // Row 1, or 0 for an empty list, with which chooseOnly clears everything.
    if (!ids.contains(m_current) && m_ticked.isEmpty())
        return chooseOnly(std::min(1, int(m_messages.size())));
    // constFirst() needs an entry: there is one, as m_ticked isn't empty here and holds listed ids
    // only.
    if (!ids.contains(m_current)) // the others that are ticked are still meant
        m_current = ticked().constFirst().Id;
    showTicks();
}

// What follows from the ticks: boxes, rows, buttons. The message that was pressed last can be read.
void frmPopUp::showTicks() {
    const ui::RedrawOff quiet(*mshPopUp);
    const auto showBox = [this](int row, Box box) {
        mshPopUp->setCellText(row, TickColumn, QChar(box));
        mshPopUp->setCellFont(row, TickColumn, u"Wingdings 2"_s, 14);
    };
    const qsizetype count = m_ticked.size();
    // Of three messages, none ticked gives Empty, three Ticked, one or two SomeTicked. Zero is
    // asked first, so an empty list doesn't count as all ticked.
    showBox(0, count == 0 ? Empty : count == m_messages.size() ? Ticked : SomeTicked);
    const Regi *current = nullptr;
    int currentRow = 0;
    for (int row = 1; row <= m_messages.size(); ++row) {
        const Regi &message = m_messages[row - 1];
        const bool isTicked = m_ticked.contains(message.Id);
        showBox(row, isTicked ? Ticked : Empty);
        modMain::ColourRow(mshPopUp, row, isTicked);
        if (message.Id != m_current)
            continue;
        current = &message;
        // A message whose tick was just removed keeps its text on show, but the grid's row goes to
        // the header.
        currentRow = isTicked ? row : 0; // only ticked rows are marked
    }
    mshPopUp->setRow(currentRow);
    const int icon = current ? modGUI_Uti::LevelIconNumber(current->Level) : int(IC_None);
    cmdIcon->setIcon(icon == IC_None ? int(IC_Edit) : icon);
    txtDescription->setText(current ? withMachine(*current) : QString());
    const bool isLoggedOn = !program().person.Id.isEmpty();
    // Viewing and snoozing take any number of messages; sharing and opening need exactly one.
    for (TarskButton *button : {cmdViewed, cmdSnooze})
        button->setEnabled(isLoggedOn && count > 0);
    for (TarskButton *button : {cmdShare, cmdGoTo})
        button->setEnabled(isLoggedOn && count == 1);
    // After the loop, which would otherwise enable the button again.
    if (!CurrentPerson().HasRole(Pers::ReadsRegister))
        cmdGoTo->setEnabled(false);
    cmdViewed->setBackColor(cmdViewed->enabled() ? modCommon::PresentColor(modCommon::GREEN)
                                                 : cmdShare->backColor());
}

void frmPopUp::pressed(int row, int column) {
    // A press outside the boxes chooses that message alone; on the header or below the rows it
    // does nothing.
    if (column != TickColumn)
        return row > 0 ? chooseOnly(row) : void();
    if (row == 0)
        tickAll();
    else if (row > 0)
        tick(std::min(mshPopUp->row(), mshPopUp->rowSel()), std::max(mshPopUp->row(), mshPopUp->rowSel()));
}

// A row outside the list, 0 included, leaves nothing chosen and empties the description.
void frmPopUp::chooseOnly(int row) {
    m_ticked.clear();
    m_current = row > 0 && row <= m_messages.size() ? m_messages[row - 1].Id : QString();
    if (!m_current.isEmpty())
        m_ticked << m_current;
    showTicks();
}

// Turns each box in the range over: rows 2 to 4 with only 3 ticked end with 2 and 4 ticked. The
// last row of the range becomes the one that can be read.
void frmPopUp::tick(int firstRow, int lastRow) {
    for (int row = std::max(1, firstRow); row <= lastRow && row <= m_messages.size(); ++row) {
        m_current = m_messages[row - 1].Id;
        if (!m_ticked.remove(m_current))
            m_ticked << m_current;
    }
    showTicks();
}

void frmPopUp::tickAll() {
    // Read before the ticks are cleared. From a partly ticked list the header ticks all; only a
    // full one is cleared.
    const bool areAll = m_ticked.size() == m_messages.size();
    m_ticked.clear();
    for (const Regi &message : std::as_const(m_messages)) {
        if (!areAll)
            m_ticked << message.Id;
    }
    showTicks();
}

// Copies in the order of the list, so callers may change m_messages while they go through them.
QList<Regi> frmPopUp::ticked() const {
    QList<Regi> messages = m_messages;
    messages.removeIf([this](const Regi &message) { return !m_ticked.contains(message.Id); });
    return messages;
}

// The pointer reaches into m_messages and holds only until that list changes.
const Regi *frmPopUp::onlyTicked() const {
    const auto only = std::find_if(m_messages.begin(), m_messages.end(),
                                   [this](const Regi &message) { return m_ticked.contains(message.Id); });
    if (m_ticked.size() == 1 && only != m_messages.end())
        return &*only;
    VarnekLan::ShowMessage(u"PleaseSelectItem"_s);
    return nullptr;
}

// The next message takes the place of the first one that goes. Without any the window goes, too.
void frmPopUp::takeOut(const QStringList &ids) {
    const auto goes = [&](const Regi &message) { return ids.contains(message.Id); };
    // After the removal this index names the follower: without B and C, the list A, B, C, D has D
    // at place 1. If the last one goes, the minimum below falls back to the new last one.
    const qsizetype place = std::find_if(m_messages.cbegin(), m_messages.cend(), goes) - m_messages.cbegin();
    m_messages.removeIf(goes);
    m_ticked.subtract(QSet<QString>(ids.begin(), ids.end()));
    if (m_messages.isEmpty())
        return leave();
    // Messages that were refused are still ticked and stay chosen; only without any tick is
    // another one picked.
    if (m_ticked.isEmpty()) {
        m_current = m_messages[std::min(place, m_messages.size() - 1)].Id;
        m_ticked << m_current;
    }
    fill();
    ui::tellContentReplaced(); // nobody has read it yet
}

// --- What is done with messages

void frmPopUp::markViewed() {
    QStringList viewed;
    bool isRefused = false;
    bool isNotAttended = false;
    {
        // The block ends the wait cursor before the messages below appear.
        const ui::WaitCursor wait(this);
        const QString now = VarnekUtiCommon::GetNowStamp();
        for (const Regi &message : ticked()) {
            if (!message.SetViewed(now)) {
                isRefused = true;
                continue;
            }
            // The rest of the link after its first four letters goes to Attend: "Subs17" gives
            // "17". The |= calls it for each such message, even after a failure.
            if (message.Link.startsWith("Subs"_L1, Qt::CaseInsensitive))
                isNotAttended |= !Subs::Attend(message.Link.mid(4));
            snoozed().remove(message.Id);
            viewed << message.Id;
        }
    }
    if (!viewed.isEmpty())
        takeOut(viewed);
    if (isRefused)
        record::tellRefused(VarnekLan::TranslateText(u"cmdRegistry"_s).toLower());
    if (isNotAttended)
        record::tellRefused(VarnekLan::TranslateText(u"Subscription"_s));
}

void frmPopUp::snooze() {
    const int period = cmbPeriods->listIndex();
    // Enter comes here without the button, so an empty choice has to be caught here, too.
    if (period < 0 || m_ticked.isEmpty())
        return;
    const QString until =
        VarnekUtiCommon::DateToStamp(Regional::SafeNow().addSecs(periods[size_t(period)].second));
    QStringList later;
    for (const Regi &message : ticked()) {
        // Replaces an earlier stamp of the same message.
        snoozed().insert(message.Id, until);
        later << message.Id;
    }
    takeOut(later);
}

void frmPopUp::forward() {
    const Regi *message = onlyTicked();
    if (!message)
        return;
    modMain::ShowSharingOptions(message->Id, StampToDate(message->Created), message->Id_Author,
                                message->Subject);
    hide();
}

// In the register, which takes the place of the window below.
void frmPopUp::openMessage() {
    const Regi *message = onlyTicked();
    if (!message)
        return;
    // Copied, since the list that the pointer reaches into may be replaced once other code runs.
    const QString id = message->Id;
    hide();
    modMain::OpenLink(id, screenBelow());
}
