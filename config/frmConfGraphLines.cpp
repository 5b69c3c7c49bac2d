/*
 * Shows a plan with its background picture and, for an area, lets the user place machines, lines
 * and texts on it. ShowIt() keeps the background, the rows and the drawing as they were read;
 * changes() and isContradicted() measure everything against them. accept() asks, compares with the
 * database, sends the image and stores drawing and background in one transaction. Former images go
 * only after that has succeeded. leave() frees the drawing, and the next ShowIt() reads it again.
 */
#include "config/frmConfGraphLines.h"
#include "core/common/modCommon.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/formSize.h"
#include "data/listCaches.h"
#include "data/machine/Mach.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

// describe() has to come first: it makes picMain, which the drawing takes as its canvas, and the
// controls that are connected afterwards.
frmConfGraphLines::frmConfGraphLines() : Window(u"frmConfGraphLines"_s) {
    describe();
    m_graph.Canvas = picMain;
    cdi1 = new ui::FileDialog(this);
    cdi1->setName(u"cdi1"_s);
    connectControls();
    connectElements();
    connectBackground();
}

// The picture has the proportions and letters of the one in the main window: what fits here fits there.
void frmConfGraphLines::describe() {
    using namespace layout;
    // Shared by the column of tools and the button below it, so that their edges line up.
    constexpr double side = 252;
    const auto tall = [](Item item) { return item.height(stretch); };
    const auto unlabelled = [](Item item) { return column({space(), std::move(item)}); };
    const auto pair = [](Item one, Item other) { return row({std::move(one), std::move(other)}).spacing(4); };
    // The buttons take no focus, so a click on a tool leaves the keyboard where it was.
    const auto tool = [&](Tool index, int icon, const char *key) {
        return button(lblButton, index, "lblButton", icon, stretch)
            .key(QString::fromLatin1(key))
            .height(stretch)
            .with([](ui::Widget &made) { made.setFocusPolicy(Qt::NoFocus); });
    };
    const Item drawing = column({
        row({tool(MachineBox, IC_Process, "lblMach"), tool(Selection, IC_Maximize, "Select")}).height(56),
        row({tool(StraightLine, IC_Ruler, "lblDrawLine"), tool(TextWriting, IC_Comment, "lblDrawText")})
            .height(56),
        widget(cmbMachine, "cmbMachine", stretch),
        check(chkTextMiddleShow, "chkTextMiddleShow").height(36),
        row({field(label(lblX, "lblX").key({}), pair(text(txtX, "txtX"), text(txtW, "txtW"))),
             field(label(lblY, "lblY").key({}), pair(text(txtY, "txtY"), text(txtH, "txtH")))})
            .height(68),
        button(cmdDelete, "cmdDelete", IC_Delete).height(44),
    });
    // The text box and the two driver controls share one place, as do the two buttons. At first
    // only the text box and the upload button are visible.
    const Item background = row({
        field(label(lblBackImg, "lblBackImg"), combo(cmbBackground, "cmbBackground")).width(168),
        unlabelled(layers({text(txtBackImg, "txtBackImg"), combo(cmbDrivers, "cmbDrivers").hidden(),
                           text(txtDriverIP, "txtDriverIP").hidden()})),
        unlabelled(layers({button(cmdUpload, "cmdUpload", IC_Add_Doc),
                           button(cmdConnect, "cmdConnect", IC_Connect).hidden()}))
            .width(152),
    });
    build(column({
                     row({label(lblTitle, "lblTitle")
                              .key(u"CapChartLine"_s)
                              .height(48)
                              .letters(18, QFont::DemiBold),
                          headerIcons(u"confareas.html"_s)})
                         .height(48),
                     row({layers({picture(picVideo, "picVideo").hidden(),
                                  picture(picMain, "picMain").letters(13)}),
                          Item(drawing).width(side)})
                         .spacing(16)
                         .height(stretch),
                     row({row({tall(button(cmdCancel, "cmdCancel", IC_Close, 96)), space(8), background}),
                          tall(button(cmdAccept, "cmdAccept", IC_Accept, side)).disabled()})
                         .spacing(16)
                         .height(68),
                 })
              .spacing(12));
    // Set by hand, since both labels are described with an empty key.
    lblX->setCaption(u"X / W"_s);
    lblY->setCaption(u"Y / H"_s);
    cmbMachine->setCardHeight(36, 36);
}

void frmConfGraphLines::connectControls() {
    connect(cmdAccept, &TarskButton::clicked, this, &frmConfGraphLines::accept);
    connect(cmdCancel, &TarskButton::clicked, this, &frmConfGraphLines::cancel);
    setKeyPreview(true);
    connect(this, &ui::Widget::keyPressed, this, &frmConfGraphLines::keyDown);
}

// --- Opening

void frmConfGraphLines::ShowIt(ui::Form *returnTo, const Opening &opening) {
    const ui::WaitCursor wait(this);
    m_opening = opening;
    const QString title = VarnekLan::TranslateText(isOfArea() ? u"CapChartLine"_s : u"cmdGraphic"_s);
    setCaption(modGUI_Uti::WindowCaption(title));
    lblTitle->setCaption(title);
    try {
        // Both start out equal. Later m_background follows the user, while m_stored remains what
        // the database held at opening.
        m_stored = m_background = readBackground();
        // Everything is read before the window opens. If the database fails, the user gets a
        // message and stays where he was.
        if (isOfArea()) {
            fillMachines();
            readElements();
        }
    } catch (const RunTimeError &) {
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
        return;
    }
    for (ui::Widget *control : std::initializer_list<ui::Widget *>{cmbMachine, chkTextMiddleShow, lblX, txtX,
                                                                   txtW, lblY, txtY, txtH, cmdDelete})
        control->setVisible(isOfArea());
    for (TarskButton *button : lblButton)
        button->setVisible(isOfArea());
    // The same window can be opened again, so nothing of the previous plan may remain: no
    // half-drawn element, no new image, no mark of a change.
    m_first.reset();
    m_frame = {};
    m_newImage.clear();
    m_isChanged = m_isPositionTyped = false;
    cmdAccept->setEnabled(false);
    chooseTool(Selection);
    fillSources();
    openFrom(returnTo);
    loadPlan();
    takeFrame();
    showElements();
}

void frmConfGraphLines::fillMachines() {
    const QString &area = m_opening.ids.first();
    // Makes the two loads below ask for the present machines instead of using a kept list.
    modMain::ClearMachineListCache(area);
    const Answers answers;
    m_machines = Mach::LoadFiltered(area, {});
    const QStringList described = Mach::LoadFiltered(area, {.addDescription = true});
    // Checked after both loads and before the box is touched, so that a failed answer does not
    // pass for an area without machines.
    answers.require();
    const ScopedValue filling(m_isFilling, true);
    cmbMachine->clear();
    cmbMachine->addItems(described);
    cmbMachine->setListIndex(described.isEmpty() ? -1 : 0);
}

// Machines that have left the area still stand on its picture, and still have a name.
void frmConfGraphLines::readElements() {
    Line area;
    area.Id = m_opening.ids.first();
    area.LoadGraphic();
    requireAnswer();
    // The rows as the database has them. They go along with each change, so that it can be
    // compared with what is stored by then.
    m_storedRows = area.Graphic.GrLi;
    const QStringList ids = Mach::LoadFiltered({}, {.ignoreLineAndLoadAll = true});
    const QStringList described =
        Mach::LoadFiltered({}, {.addDescription = true, .ignoreLineAndLoadAll = true});
    QList<Mach> machines(ids.size());
    for (qsizetype i = 0; i < ids.size(); ++i) {
        machines[i].Id = ids[i];
        // The description follows the id and one separating character: for the id "M1", "M1 Lathe"
        // gives "Lathe". If there is no text for this machine, the result is empty.
        machines[i].Desc = described.value(i).mid(ids[i].size() + 1);
    }
    m_graph.GraphLoadCollection(area, true, 0, machines);
    // Taken from the loaded drawing and not from the rows: what the loading itself alters in an
    // element then does not count as a change by the user.
    m_storedDrawing = elements();
}

// Turns the drawing back into rows of the area, in the same form as m_storedDrawing, so that
// changes() can compare them one by one.
QList<GrLi> frmConfGraphLines::elements() const {
    QList<GrLi> list;
    for (const GraphObject &object : m_graph.GraphCollection())
        list << GrLi{.Id = object.Id,
                     .Id_Line = m_opening.ids.first(),
                     .ObjType = object.ObjType,
                     .GraType = object.GraType,
                     .Text = object.TextTop,
                     .Coords = object.Coords(),
                     .TextMiddleShow = object.TextMiddleShow != 0};
    return list;
}

// --- Storing

void frmConfGraphLines::markChanged() {
    m_isChanged = true;
    cmdAccept->setEnabled(true);
}

QList<LayoutChange> frmConfGraphLines::changes() const {
    if (!isOfArea())
        return {};
    // Finds the row as it was read, whatever the case of its id. An element that is new has none.
    const auto rowOf = [this](const QString &id) -> std::optional<GrLi> {
        const auto row = std::ranges::find_if(
            m_storedRows, [&](const GrLi &one) { return one.Id.compare(id, Qt::CaseInsensitive) == 0; });
        return row == m_storedRows.end() ? std::nullopt : std::optional(*row);
    };
    // The pointers lead into m_storedDrawing, which must not change while they are in use.
    QHash<QString, const GrLi *> former;
    for (const GrLi &element : m_storedDrawing)
        former.insert(element.Id, &element);
    QList<LayoutChange> changes;
    for (const GrLi &now : elements()) {
        // take() also removes the element from the hash, so what is left at the end has been
        // deleted. With A, B and C stored, an unchanged A, a moved B and a new D give three
        // changes: B, D and the loss of C.
        const GrLi *before = former.take(now.Id);
        if (!before || !record::isSame(*before, now))
            changes << LayoutChange{rowOf(now.Id), now};
    }
    for (const QString &gone : former.keys())
        changes << LayoutChange{rowOf(gone), {}};
    return changes;
}

bool frmConfGraphLines::isContradicted(const QList<LayoutChange> &changes) const {
    if (layoutChanges::areContradicted(changes))
        return true;
    // The database is asked only if the background was changed here. It contradicts if it holds
    // neither the former nor the new one: with A read and B chosen, a C found there does, while A
    // or B does not.
    const Background present = m_background == m_stored ? m_stored : readBackground();
    return present != m_stored && present != m_background;
}

void frmConfGraphLines::accept() {
    // Takes over a typed position first; otherwise it would be missing from the changes gathered
    // below.
    applyPosition();
    if (VarnekLan::ShowMessage(u"7"_s) != VarnekLan::Yes)
        return;
    // Gathered once, so that the check and the storing work on the same list.
    const QList<LayoutChange> changes = this->changes();
    bool overwrites = false;
    try {
        overwrites = isContradicted(changes);
    } catch (const RunTimeError &) {
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
        return;
    }
    if (overwrites &&
        VarnekLan::ShowMessage(u"ChangedMeanwhile"_s, m_opening.ids.join(u", "_s)) != VarnekLan::Yes)
        return;
    // Sent before anything is stored: if it fails, the database remains as it was and the window
    // stays open.
    if (!sendImage())
        return;
    QString reason;
    bool isStored = false;
    {
        const ui::WaitCursor wait(this);
        isStored = store(changes, overwrites, reason);
    }
    if (!isStored)
        return record::tellRefused(VarnekLan::TranslateText(u"ChartLines"_s), reason);
    // Only now, since the stored background may name the former images until the transaction has
    // succeeded.
    deleteFormerImages();
    if (m_opening.stored)
        m_opening.stored();
    leave();
}

bool frmConfGraphLines::store(const QList<LayoutChange> &changes, bool overwrites, QString &reason) const {
    QString failure;
    const bool isStored = runInTransaction(
        [&] {
            reason.clear();
            // Checked once more inside the transaction, as others may have stored something since
            // accept() looked, for example during the upload. Who has agreed to overwrite skips
            // this.
            if (!overwrites && isContradicted(changes)) {
                reason = VarnekLan::GetMessageText(u"ChangedElsewhere"_s);
                return false;
            }
            // The background follows only if the drawing was stored; a false from either makes the
            // whole attempt fail.
            return layoutChanges::store(changes, &reason) && storeBackground(&reason);
        },
        &failure);
    // The steps give the more exact reason; the one of the transaction fills in if they gave none.
    if (reason.isEmpty())
        reason = failure;
    return isStored;
}

// --- Leaving

void frmConfGraphLines::cancel() {
    // Asks only if something was changed.
    if (!m_isChanged || VarnekLan::ShowMessage(u"6"_s) == VarnekLan::Yes)
        leave();
}

void frmConfGraphLines::leave() {
    goBack();
    m_graph.GraphFreeCollection();
    m_plan = m_fittedPlan = m_frame = {};
}
