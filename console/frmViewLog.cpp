#include "console/frmViewLog.h"

#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/system/RunTimeError.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/FieldFormat.h"
#include "core/ui/gridBars.h"
#include "platform/clock.h"
#include "platform/regional.h"
#include "platform/ui/Dialogs.h"

using namespace Qt::StringLiterals;

namespace console {

namespace {

constexpr int widthOfTexts = 320; // of the last column; it grows with the window
constexpr int keyF3 = 114;
constexpr int keyF5 = 116;

QString dateTimeText(const QDateTime &time) {
    return localform::shortDate(time) + u' ' + localform::longTime(time);
}

QString levelText(int type) {
    static const char *const names[] = {"VeryHigh", "High", "Normal", "Warning", "Error"};
    return type < 0 || type >= int(std::size(names))
               ? QString()
               : u"%1-%2"_s.arg(type).arg(QLatin1StringView(names[type]));
}

QStringList wordsOf(QString text) {
    return text.replace(u'%', u' ').split(u' ');
}

} // namespace

frmViewLog::frmViewLog(std::shared_ptr<ServerSession> session)
    : ConsoleWindow(u"frmViewLog"_s), m_session(std::move(session)) {
    using namespace layout;
    const Item filter = settings::rowsOf(
        {{settings::text("txtStart", "&From:").wide(140), settings::text("txtEnd", "&To:").wide(140),
          settings::list("cmbDevices", "&Device:"),
          settings::list("cmbLogDetail", "&Log detail:")
              .items("Normal|High detail|Very high detail|Warning|Error")
              .wide(140),
          settings::button("cmdSearch", "&Refresh (F5)").wide(120)},
         {settings::list("cmbProcedure", "&Proc.:"), settings::text("txtContains", "&Contains"),
          settings::button("cmdLocate", "&Locate (F3)").wide(120)}});
    const auto manyLines = [](ui::Widget &made) {
        auto &box = static_cast<ui::TextBox &>(made);
        box.setMultiLine(true);
        box.setLocked(true);
    };
    build(layers({column({filter, withBars(listView(lstLog, "lstLog"), scrVert, scrHoriz),
                          widget(txtText, "txtText").letters(letters).height(62).with(manyLines)}),
                  at(52, 30, 240, 200, widget(cal1, "cal1").hidden())}),
          {984, 340}, 12);
    m_designedSize = size();
    setMinimumSize(m_designedSize);
    setKeyPreview(true);
    txtStart = find<ui::TextBox>(u"txtStart"_s);
    txtEnd = find<ui::TextBox>(u"txtEnd"_s);
    txtContains = find<ui::TextBox>(u"txtContains"_s);
    cmbDevices = find<ui::ComboBox>(u"cmbDevices"_s);
    cmbLogDetail = find<ui::ComboBox>(u"cmbLogDetail"_s);
    cmbProcedure = find<ui::ComboBox>(u"cmbProcedure"_s);
    cmdSearch = find<TarskButton>(u"cmdSearch"_s);
    cmbProcedure->setEditable(true);
    for (ui::Control *control : controls()) {
        if (auto *widget = dynamic_cast<ui::Widget *>(control))
            m_designed.insert(widget, widget->geometry());
    }
    setColumns();
    connectControls();
}

void frmViewLog::setColumns() {
    const auto row = [this](int record) -> const LogRow & { return m_rows[size_t(record)]; };
    const auto column = [=](const char *caption, int width, auto member) {
        return ui::ListView::Column{QLatin1StringView(caption), width,
                                    [=](int record) { return row(record).*member; }};
    };
    const auto isEarlier = [=](int a, int b) {
        return std::tie(row(a).stamp, row(a).id) < std::tie(row(b).stamp, row(b).id);
    };
    lstLog->setColumns(
        {column("Host", 70, &LogRow::host),
         {u"PID"_s, 56, [=](int i) { return QString::number(row(i).pid); },
          [=](int a, int b) { return row(a).pid < row(b).pid; }},
         column("Device", 70, &LogRow::device),
         column("Procedure", 190, &LogRow::procedure),
         {u"Date Time"_s, 140,
          [=](int i) { return dateTimeText(VarnekUtiCommon::StampToDate(row(i).stamp)); }, isEarlier},
         {u"Type"_s, 86, [=](int i) { return levelText(row(i).type); },
          [=](int a, int b) { return row(a).type < row(b).type; }},
         column("Text", widthOfTexts, &LogRow::text)});
    lstLog->setLook([=](int record, int column) {
        constexpr int typeColumn = 5, yellow = 0x4DFFFF, red = 0x4D4DFF;
        const int type = row(record).type;
        return ui::ListView::Look{.mark = column != typeColumn ? -1
                                          : type == 3          ? yellow
                                          : type == 4          ? red
                                                               : -1};
    });
}

void frmViewLog::connectControls() {
    m_next.setSingleShot(true);
    connect(&m_next, &QTimer::timeout, this, &frmViewLog::readOn);
    connect(cmdSearch, &TarskButton::clicked, this, &frmViewLog::search);
    connect(find<TarskButton>(u"cmdLocate"_s), &TarskButton::clicked, this, &frmViewLog::locate);
    connect(lstLog, &ui::FlexGrid::selChanged, this, &frmViewLog::showText);
    connect(lstLog, &ui::Widget::clicked, this, &frmViewLog::showText);
    connect(txtContains, &ui::TextBox::changed, this, [this] {
        setCaption(txtContains->text().isEmpty() ? u"Log"_s : u"Log - "_s + txtContains->text());
    });
    SelectTextOnFocus(txtContains);
    for (ui::TextBox *box : {txtStart, txtEnd}) {
        SelectTextOnFocus(box);
        connect(box, &ui::Widget::gotFocus, this, [this, box] { showCalendar(box); });
        connect(box, &ui::TextBox::changed, this,
                [box] { FieldFormat::OnChange(*box, VarnekUtiCommon::DateTimeWithSecondsValue); });
    }
    for (ui::Widget *other :
         std::initializer_list<ui::Widget *>{cmbDevices, cmbLogDetail, cmbProcedure, txtContains, lstLog})
        connect(other, &ui::Widget::gotFocus, cal1, [this] { cal1->setVisible(false); });
    connect(cal1, &ui::MonthView::dayClicked, this, &frmViewLog::takeDay);
    connect(this, &ui::Widget::keyPressed, this, [this](int &code) { handleKey(code); });
    connect(this, &ui::Form::resized, this, &frmViewLog::grow);
    connect(this, &ui::Form::unloading, this, [this] {
        m_next.stop();
        m_search.reset();
    });
}

void frmViewLog::handleKey(int &code) {
    FieldFormat::OnKeyDown(activeControl(), code);
    if (code == ui::KeyEnter || code == keyF5)
        search();
    else if (code == keyF3)
        locate();
    else
        return;
    code = 0;
}

// What the window has more than its designed size goes to the list, and to the entries of long texts.
void frmViewLog::grow() {
    struct Share {
        const char *control;
        double left, width; // of the additional width
        double top = 0, height = 0;
    };
    static constexpr Share shares[] = {
        {"cmbDevices", 0, 1},     {"lblLogDetail", 1, 0},  {"cmbLogDetail", 1, 0},    {"cmdSearch", 1, 0},
        {"cmbProcedure", 0, 0.5}, {"lblContains", 0.5, 0}, {"txtContains", 0.5, 0.5}, {"cmdLocate", 1, 0},
        {"lstLog", 0, 1, 0, 1},   {"scrVert", 1, 0, 0, 1}, {"scrHoriz", 0, 1, 1, 0},  {"txtText", 0, 1, 1, 0},
    };
    const QSize more = size() - m_designedSize;
    if (m_designed.isEmpty() || more.width() < 0 || more.height() < 0)
        return;
    modGUI_Uti::ReleaseBars(lstLog);
    lstLog->setColWidth(lstLog->cols() - 1, widthOfTexts + more.width());
    for (const Share &share : shares) {
        auto *control = find<ui::Widget>(QLatin1StringView(share.control));
        const QRect place = m_designed[control];
        control->moveTo(place.x() + share.left * more.width(), place.y() + share.top * more.height(),
                        place.width() + share.width * more.width(),
                        place.height() + share.height * more.height());
    }
}

void frmViewLog::ShowIt(int level, const QString &title) {
    setCaption(u"View logs of "_s + title);
    cmbLogDetail->setListIndex(std::max(0, level));
    txtStart->setText(dateTimeText(Regional::SafeNow().addSecs(-30)));
    fillLists();
    lstLog->setFocus(); // a date would open the calendar
    QMetaObject::invokeMethod(this, &frmViewLog::search, Qt::QueuedConnection);
}

void frmViewLog::fillLists() {
    const Session::Turn turn(*m_session);
    cmbDevices->clear();
    cmbDevices->addItems(QStringList{QString(), u"CENTRAL"_s} +
                         columnTexts({.table = u"Devi"_s, .orderBy = u"Id"_s}));
    cmbProcedure->clear();
    cmbProcedure->addItems({QString()});
    if (const auto procedures = edb().query(u"SELECT DISTINCT Proc FROM z9logs ORDER BY Proc"_s))
        cmbProcedure->addItems(procedures->texts(0));
    else
        txtText->setText(u"%1-The log could not be read."_s.arg(edb().GetLastError(0)));
}

// Searching

std::optional<QString> frmViewLog::stampIn(ui::TextBox *box) {
    const QString text = box->text().trimmed();
    if (text.isEmpty())
        return QString();
    if (const auto date = localform::toDate(text); date && date->date() != clockwork::emptyDate().date())
        return VarnekUtiCommon::DateToStamp(*date);
    box->setFocus();
    ui::messageBox(u"Date time is incorrect."_s, ui::ExclamationIcon);
    return {};
}

std::optional<LogFilter> frmViewLog::filter() {
    const auto from = stampIn(txtStart);
    const auto until = from ? stampIn(txtEnd) : std::nullopt;
    if (!until)
        return {};
    if (!from->isEmpty() && !until->isEmpty() && *from > *until) {
        ui::messageBox(u"Date time from must be previous to date time to."_s, ui::ExclamationIcon);
        txtEnd->setFocus();
        return {};
    }
    return LogFilter{*from,
                     *until,
                     cmbDevices->text(),
                     cmbProcedure->text(),
                     txtContains->text(),
                     cmbLogDetail->listIndex()};
}

void frmViewLog::search() {
    const auto wanted = filter();
    if (!wanted)
        return;
    if (m_search)
        return endSearch();
    cal1->setVisible(false);
    txtText->setText({});
    m_rows.clear();
    lstLog->showRecords(0);
    m_search = std::make_unique<LogSearch>(*wanted);
    cmdSearch->setCaption(u"Stop"_s);
    setCursor(Qt::BusyCursor);
    readOn();
}

void frmViewLog::add(std::vector<LogRow> rows) {
    m_rows.insert(m_rows.end(), std::make_move_iterator(rows.begin()), std::make_move_iterator(rows.end()));
    lstLog->appendRecords(int(rows.size()));
}

void frmViewLog::readOn() {
    try {
        const Session::Turn turn(*m_session);
        add(m_search->next());
    } catch (const RunTimeError &error) {
        txtText->setText(QString::fromUtf8(error.what()));
        return endSearch();
    }
    if (m_search->isAtEnd())
        endSearch();
    else
        m_next.start(0);
}

void frmViewLog::endSearch() {
    m_next.stop();
    m_search.reset();
    cmdSearch->setCaption(u"Refresh (F5)"_s);
    unsetCursor();
    if (lstLog->sortColumn() >= 0)
        lstLog->sortBy(lstLog->sortColumn(), lstLog->sortAscending());
    // Once the bars know of the new rows. Who has begun to read stays there.
    const auto showNewest = [this] {
        if (lstLog->record() < 0)
            lstLog->setTopRow(lstLog->lastTopRow());
    };
    QMetaObject::invokeMethod(lstLog, showNewest, Qt::QueuedConnection);
}

void frmViewLog::showText() {
    const int record = lstLog->record();
    txtText->setText(record < 0 ? QString() : m_rows[size_t(record)].text);
}

// From the row behind the selected one to the last, then once more from the first.
void frmViewLog::locate() {
    if (txtContains->text().isEmpty())
        return;
    const ui::WaitCursor waiting(this);
    const QStringList words = wordsOf(txtContains->text());
    const QStringList procedureWords = wordsOf(cmbProcedure->text());
    const int count = lstLog->recordCount();
    const int start = lstLog->row();
    for (int step = 1; step <= count; ++step) {
        const int row = (start + step - 1) % count + 1;
        const int record = lstLog->recordAt(row);
        const LogRow &found = m_rows[size_t(record)];
        if (!VarnekUtiCommon::ContainsAllWords(found.text, false, words) ||
            !VarnekUtiCommon::ContainsAllWords(found.procedure, false, procedureWords))
            continue;
        lstLog->selectRecord(record);
        lstLog->setFocus();
        return showText();
    }
}

// The calendar

void frmViewLog::showCalendar(ui::TextBox *box) {
    if (m_takesDay)
        return;
    m_dateBox = box;
    const auto date = localform::toDate(box->text());
    cal1->setValue(date ? date->date() : Regional::SafeNow().date());
    const QPoint corner = box->mapTo(this, QPoint(4, box->height() + 5));
    cal1->move(corner);
    cal1->setVisible(true);
    cal1->bringToFront();
}

void frmViewLog::takeDay(const QDate &day) {
    if (!m_dateBox)
        return;
    const ScopedValue taking(m_takesDay, true);
    const QString time = m_dateBox->text().section(u' ', 1);
    const QString date = localform::shortDate(QDateTime(day, QTime(0, 0), Qt::UTC));
    m_dateBox->setText(time.isEmpty() ? date : date + u' ' + time);
    m_dateBox->setFocus();
    cal1->setVisible(false);
}

} // namespace console
