#include "app/frmCommunicate.h"
#include "app/frmCalendar.h"
#include "app/frmEnterNumber.h"
#include "comm/CommPort.h"
#include "core/common/Regional.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "core/ui/FieldFormat.h"
#include "core/ui/Visited.h"
#include "core/ui/formSize.h"
#include "core/ui/lists.h"
#include "core/ui/typedValues.h"
#include "data/machine/Devi.h"
#include "data/people/Pers.h"
#include "data/realTime.h"
#include "data/record/Even.h"
#include "data/record/Regi.h"
#include "data/record/popUpWindow.h"
#include "data/recordChanges.h"
#include "platform/regional.h"
#include "platform/ui/secondPress.h"

using namespace Qt::StringLiterals;

namespace {

// What somebody else or the program itself wrote can be sent on as it reads.
QString quotable(const QString &text) {
    QString quoted = ChangeRecord::withApostrophes(ChangeRecord::withBlanks(text));
    for (const auto &[forbidden, similar] : {std::pair{u'[', u'('}, {u']', u')'}, {u'>', u'›'}})
        quoted.replace(forbidden, similar);
    return quoted;
}

} // namespace

frmCommunicate::frmCommunicate() : Window(u"frmCommunicate"_s) {
    using namespace layout;
    const Item kinds = row({
        option(rbuDestinationType, 0, "rbuDestinationType").key(u"Resources"_s),
        option(rbuDestinationType, 1, "rbuDestinationType").key(u"Devices"_s),
    });
    const Item moment = row({text(txtDateRef, "txtDateRef"), text(txtTimeRef, "txtTimeRef", 104)});
    build(column({
        row({
            field(label(lblType, "lblType"), combo(cmbLevel, "cmbLevel")).width(360),
            field(label(lblRefDate, "lblRefDate"), moment).width(264),
            space(),
            column({space(24), headerIcons()}).spacing(0).width(252),
        }),
        row({
            field(label(lblDestination, "lblDestination"), combo(cmbDestination, "cmbDestination"))
                .width(360),
            column({space(24), kinds}).spacing(0).width(360),
            space(),
        }),
        field(label(lblMessage, "lblMessage").key(u"OfMessage"_s),
              text(txtMessage, "txtMessage").height(stretch))
            .height(stretch),
        row({
                button(cmdCancel, "cmdCancel", IC_Close, 112).height(stretch), space(8),
                button(cmdSave, "cmdSave", IC_Save, 160).height(stretch),
                button(cmdNew, "cmdNew", IC_Message, 160).height(stretch),
                space(), // the keypad's OK stands at the end
            })
            .height(68),
    }));
    txtMessage->setMultiLine(true);
    txtMessage->setWordWrap(true);
    txtMessage->setMaxLength(Regi::longestMessage);
    txtMessage->setScrollBars(ui::VerticalBar);
    txtMessage->setFontSize(13.5);

    setKeyPreview(true);
    connect(this, &ui::Widget::keyPressed, this, &frmCommunicate::keyDown);
    connect(txtMessage, &ui::TextBox::changed, this, &frmCommunicate::showButtons);
    connect(cmbDestination, &ui::Widget::clicked, this, &frmCommunicate::showButtons);
    for (ui::OptionButton *kind : rbuDestinationType)
        connect(kind, &ui::Widget::clicked, this, &frmCommunicate::fillDestinations);
    connect(txtDateRef, &ui::TextBox::changed, this,
            [this] { FieldFormat::OnChange(*txtDateRef, VarnekUtiCommon::DateValue); });
    connect(txtTimeRef, &ui::TextBox::changed, this,
            [this] { FieldFormat::OnChange(*txtTimeRef, VarnekUtiCommon::TimeWithSecondsValue); });
    const auto offerKeypad = [this](ui::TextBox *box, int type, const char *name) {
        if (box != txtMessage) // the next letter would delete all that was written
            connect(box, &ui::Widget::gotFocus, this, [box] { VarnekUti::SelectAllText(box); });
        connect(box, &ui::Widget::mouseReleased, this, [=] {
            modGUI_Uti::ShowInputKeyboard(
                box, {.type = type, .fieldName = VarnekLan::TranslateText(QString::fromLatin1(name))});
        });
    };
    offerKeypad(txtMessage, VarnekUtiCommon::FreeTextValue, "Comment");
    offerKeypad(txtDateRef, VarnekUtiCommon::DateValue, "RefDate");
    offerKeypad(txtTimeRef, VarnekUtiCommon::TimeWithSecondsValue, "RefHour");
    connect(cmdNew, &TarskButton::clicked, this, [this] { store(true); });
    connect(cmdSave, &TarskButton::clicked, this, [this] { store(false); });
    connect(cmdCancel, &TarskButton::clicked, this, &frmCommunicate::leave);
}

void frmCommunicate::ShowNew(const NewMessage &message) {
    const ui::WaitCursor wait(this);
    if (isBegun(message))
        m_waiting << draft();
    m_message = message;
    m_isOpen = true;
    setCaption(modGUI_Uti::WindowCaption(VarnekLan::TranslateText(u"Comment"_s)));
    fillLevels();
    rbuDestinationType(0)->setValue(true);
    fillDestinations();
    if (const qsizetype person = m_destinations.indexOf(message.destination); person >= 0)
        cmbDestination->setListIndex(int(person) + 1);
    const QDateTime moment =
        message.dateTime.isEmpty() ? Regional::SafeNow() : VarnekUtiCommon::StampToDate(message.dateTime);
    txtDateRef->setText(localform::shortDate(moment));
    txtTimeRef->setText(localform::longTime(moment));
    m_message.text = quotable(message.text);
    txtMessage->setText(m_message.text);
    showButtons();
    showModeless();
    if (message.returnTo)
        message.returnTo->hide();
    txtMessage->setFocus();
    txtMessage->setSelStart(int(message.text.size()));
}

void frmCommunicate::fillLevels() {
    m_levels.clear();
    QStringList items;
    for (const QString &event : Even::Load(true, true)) {
        m_levels << quint8(event.section(u'\t', 0, 0).toInt());
        items << event.section(u'\t', 0, 1).replace(u'\t', u'-');
    }
    cmbLevel->clear();
    cmbLevel->addItems(items);
    cmbLevel->setListIndex(items.isEmpty() ? -1 : 0);
}

void frmCommunicate::fillDestinations() {
    const bool arePersons = rbuDestinationType(0)->value();
    const QStringList items = arePersons ? CurrentPerson().LoadId_NameAndLastName(true) : Devi::LoadId();
    m_destinations = items;
    for (QString &id : m_destinations)
        id = arePersons ? id.section(u'-', 0, 0) : id;
    cmbDestination->clear();
    cmbDestination->addItems(QStringList(VarnekLan::TranslateText(u"CLICTOSELECT"_s)) + items);
    cmbDestination->setListIndex(0);
    showButtons();
}

QString frmCommunicate::destination() const {
    return m_destinations.value(cmbDestination->listIndex() - 1);
}

void frmCommunicate::showButtons() {
    const bool hasText = !txtMessage->text().trimmed().isEmpty();
    cmdSave->setEnabled(hasText);
    cmdNew->setEnabled(hasText && !destination().isEmpty());
}

void frmCommunicate::keyDown(int &code) {
    FieldFormat::OnKeyDown(activeControl(), code);
    if (code == ui::KeyEscape)
        leave();
}

bool frmCommunicate::maySend() {
    const QString text = ChangeRecord::withApostrophes(txtMessage->text().trimmed());
    if (text.isEmpty())
        return false;
    const auto refuse = [](ui::TextBox *box, const QString &field, const QString &reason = {}) {
        VarnekLan::ShowMessage(u"22"_s, VarnekLan::TranslateText(field), reason);
        box->setFocus();
        return false;
    };
    if (CommPort::ForbiddenChars(text) || text.contains(u'[') || text.contains(u'>'))
        return refuse(txtMessage, u"OfMessage"_s,
                      VarnekLan::TranslateText(u"IncorrectCharacter"_s) + CommPort::ForbiddenChars_String() +
                          u" [ >"_s);
    const QDateTime now = Regional::SafeNow();
    if (txtDateRef->text().isEmpty())
        txtDateRef->setText(localform::shortDate(now));
    if (txtTimeRef->text().isEmpty())
        txtTimeRef->setText(localform::longTime(now));
    for (const auto &[box, field, type] :
         {std::tuple(txtDateRef, u"Date"_s, VarnekUtiCommon::DateValue),
          {txtTimeRef, u"FormatDateSecs"_s, VarnekUtiCommon::TimeWithSecondsValue}}) {
        if (!VarnekUtiCommon::IsValidValue(box->text(), type))
            return refuse(box, field, VarnekLan::GetMessageText(u"VALTYPE"_s, modMain::valueTypeName(type)));
    }
    return reachesAddressee();
}

// Nobody reads messages about machines out of their sight.
bool frmCommunicate::reachesAddressee() const {
    const QString person = rbuDestinationType(0)->value() ? destination() : QString();
    if (person.isEmpty() || m_message.machine.isEmpty() || person == program().person.Id)
        return true;
    Pers addressee;
    if (!addressee.LoadById(person) || addressee.HasRole(Pers::SuperAdministrator))
        return true;
    const EdbRows inSight(
        {.table = u"PeMa"_s,
         .where = u"Id_Pers=%1 AND Id_Mach=%2"_s.arg(sqlText(person), sqlText(m_message.machine)),
         .limit = 1});
    return inSight || inSight.failed() ||
           VarnekLan::ShowMessage(u"AddresseeDoesNotSeeMachine"_s, person, m_message.machine) ==
               VarnekLan::Yes;
}

void frmCommunicate::store(bool popUp) {
    if (!maySend())
        return;
    const ui::WaitCursor wait(this);
    const auto moment = localform::toDate(txtDateRef->text() + u' ' + txtTimeRef->text());
    Regi entry;
    entry.DateTime = VarnekUtiCommon::DateToStamp(moment.value_or(Regional::SafeNow()));
    entry.Level = m_levels.value(cmbLevel->listIndex(), Regi::Comment);
    entry.Id_Mach = m_message.machine;
    entry.Subject = ChangeRecord::withApostrophes(txtMessage->text().trimmed());
    entry.DestinationType = rbuDestinationType(0)->value() ? Regi::Person : Regi::Terminal;
    entry.Destination = destination();
    const bool isForMe = entry.DestinationType == Regi::Person && entry.Destination == program().person.Id;
    entry.Id_Pers_Viewed = isForMe ? entry.Destination : QString();
    entry.Link = m_message.record.isEmpty() ? QString() : m_message.table + m_message.record;
    entry.PopUp = popUp;
    QString link;
    if (!entry.Insert(&link))
        return record::tellRefused(u"Regi"_s);
    const NewMessage message = m_message;
    const bool isMarked = markRecord(link);
    leave();
    if (!isMarked)
        return record::tellRefused(message.table);
    if (message.stored)
        message.stored(link);
    else if (message.record.isEmpty() || message.table == u"Regi")
        modPr::ShowPopUpWindow(true);
}

// The record leads to the message from now on. A consumption keeps the record that caused it.
bool frmCommunicate::markRecord(const QString &link) {
    if (m_message.record.isEmpty() || !Regi::IsLedToFrom(m_message.table))
        return true;
    const QString table = realTime::tableWith(m_message.table, m_message.record);
    if (m_message.table.compare(u"TsCo"_s, Qt::CaseInsensitive) == 0 &&
        !VarnecPDB::LookupFieldValue(table, u"Id="_s + m_message.record, u"Link"_s).isEmpty())
        return true;
    return record::sendUpdate(table, m_message.record, ChangeRecord::update(table).setKey(u"Link"_s, link));
}

void frmCommunicate::forget() {
    m_waiting.clear();
    m_message = {};
    m_isOpen = false;
    txtMessage->setText({});
    hide();
}

void frmCommunicate::leave() {
    ui::Form *caller = std::exchange(m_message.returnTo, nullptr);
    if (caller)
        caller->showModeless();
    m_isOpen = !m_waiting.isEmpty();
    if (m_isOpen)
        goOnWith(m_waiting.takeLast());
    if (caller || !m_isOpen)
        hide();
}

// --- Another message in between

bool frmCommunicate::isBegun(const NewMessage &next) const {
    const bool isSame = next.returnTo == m_message.returnTo && next.record == m_message.record &&
                        txtMessage->text() == m_message.text;
    return m_isOpen && !isSame && (visible() || visited().leadsTo(this));
}

frmCommunicate::Draft frmCommunicate::draft() const {
    return {.message = m_message,
            .level = cmbLevel->listIndex(),
            .destinationType = rbuDestinationType(0)->value() ? 0 : 1,
            .destination = destination(),
            .date = txtDateRef->text(),
            .time = txtTimeRef->text(),
            .text = txtMessage->text()};
}

void frmCommunicate::goOnWith(const Draft &draft) {
    m_message = draft.message;
    cmbLevel->setListIndex(draft.level);
    rbuDestinationType(draft.destinationType)->setValue(true);
    fillDestinations();
    cmbDestination->setListIndex(int(m_destinations.indexOf(draft.destination)) + 1);
    txtDateRef->setText(draft.date);
    txtTimeRef->setText(draft.time);
    txtMessage->setText(draft.text);
    showButtons();
    txtMessage->setFocus();
    ui::tellContentReplaced(); // a second press was meant for the other message
}
