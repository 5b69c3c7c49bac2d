/*
 * Shows one order in a dialog, to be entered, copied, changed or just read, and clears up after a
 * planner who cancels. ShowIt sets the mode and the owners, fills the boxes, applies the rights
 * and at the end notes what estimate and materials were based on, so that later changes can be
 * told from what was loaded. m_isLoading keeps this filling from counting as an entry. Materials
 * and route may be stored before the order is accepted, under the owner ids m_materials and
 * m_route; cancel deletes those that neither the order nor its waiting change uses. CloseDialog
 * resets what the next opening must not find.
 */
#include "scheduling/frmScheduleEdit.h"

#include "app/linkMenus.h"
#include "app/recordLinks.h"
#include "app/screens.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/formSize.h"
#include "core/ui/forms.h"
#include "data/order/Scst.h"
#include "data/order/linkedRecords.h"
#include "data/order/orderEstimates.h"
#include "data/people/Pers.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

frmScheduleEdit::frmScheduleEdit() : Window(u"frmScheduleEdit"_s) {
    using namespace layout;
    constexpr double groups = 48; // room between them
    const Item foot = row({
        button(cmdCancel, "cmdCancel", IC_Close, 96).height(stretch),
        space(),
        button(cmdAccept, "cmdAccept", IC_Accept, 364).height(stretch).disabled(),
    });
    // The list of fields has its own layer, so that opening it covers the groups instead of moving
    // them.
    build(layers({
        column({row({whatIsMade().spacing(groups).height(stretch),
                     whereAndWhen().spacing(groups).height(stretch), pages().spacing(12).width(364)})
                    .spacing(24),
                Item(foot).height(72)})
            .spacing(12),
        at(0, 232, 294, 264, fieldsList(m_fields)),
    }));
    shaPage->setFilled(false);
    shaPage->setCornerRadius(10);
    lblProduct->setFilled(true);
    lblProduct->setFontSize(11.25);
    lblEstimatedFinishDate->setFontSize(15);
    lblEstimatedFinishDate->setFontWeight(QFont::DemiBold);
    cmdAccept->setDefault(true);
    cdi1 = new ui::FileDialog(this);
    cdi1->setName(u"cdi1"_s);
    // The entries get their boxes only now, because the layout above creates them. connectControls
    // comes last for the same reason: it copies the control pointers into the lists of the two
    // pages.
    m_cycleTime.box = txtCycleT;
    m_setupTime.box = txtSetupTime;
    m_teardownTime.box = txtTeardownTime;
    m_cycleQuantity.box = txtCycleQ;
    m_quantity.box = txtQT;
    m_target.box = txtTarget;
    connectControls();
}

void frmScheduleEdit::plugIn() {
    // The order is read at the moment somebody follows a link, so that a deleted one is noticed
    // and told. It opens in View and without a planner, which is why showMaterials has to test
    // m_planner.
    screens().viewOrder = [](const QString &id, ui::Form *returnTo) {
        sche order;
        if (order.GetRecordById(id))
            the<frmScheduleEdit>().ShowIt({.mode = View,
                                           .order = order,
                                           .line = order.Id_Line,
                                           .machine = order.Id_Mach(),
                                           .returnTo = returnTo});
        else
            modMain::TellLinkNotFound();
    };
}

// --- Description

namespace {

layout::Item group(std::vector<layout::Item> fields) {
    return layout::column(std::move(fields)).spacing(12);
}
// The time has a fixed width and the date takes what is left, so that moments one below the other
// are aligned.
layout::Item moment(const layout::Item &date, layout::Item time) {
    return layout::row({date, time.width(104)}).spacing(4);
}
// The unit keeps 36 even when its text changes, so that the box beside it does not change its
// width.
layout::Item measured(const layout::Item &entry, layout::Item unit) {
    return layout::row({entry, unit.width(36)}).spacing(4);
}
layout::Item icon(layout::Item button) {
    return button.key({}).width(44);
}

} // namespace

// What is made, how much, and what else there is to say.
layout::Item frmScheduleEdit::whatIsMade() {
    using namespace layout;
    const Item code = row({
        field(label(lblOrderActive, "lblOrderActive"), text(txtOrderId, "txtOrderId")),
        field(label(lblOperation, "lblOperation").key(u"Operation"_s), text(txtOperation, "txtOperation"))
            .width(104),
    });
    const Item product =
        row({text(txtProduct, "txtProduct", 120), label(lblProduct, "lblProduct").height(44)});
    // The quantity made starts disabled. showRights opens it if chkUpdQT is ticked, so that nobody
    // overwrites a count by accident.
    const Item quantity = row({
        field(label(lblTarget, "lblTarget"), text(txtTarget, "txtTarget")),
        field(label(lblQt, "lblQt"), text(txtQT, "txtQT").disabled()),
    });
    return column({
        group({code, field(label(lblProd, "lblProd"), product)}),
        group({quantity, check(chkUpdQT, "chkUpdQT"), button(cmdIO, "cmdIO", IC_In_Out)}),
        group({field(label(lblComment, "lblComment"), text(txtComment, "txtComment")),
               fieldsPanel(m_fields, ArrowsBehind).height(68)}),
    });
}

// Where and when it is made, and what has happened.
layout::Item frmScheduleEdit::whereAndWhen() {
    using namespace layout;
    const Item planned = moment(text(txtDate, "txtDate"), text(txtTime, "txtTime"));
    const Item due = moment(text(txtDueDateDate, "txtDueDateDate"), text(txtDueDateTime, "txtDueDateTime"));
    // These four boxes record what has happened and not what is planned. showRights therefore
    // treats them more strictly than the other entries.
    const Item started =
        moment(text(txtStartedDate, "txtStartedDate"), text(txtStartedTime, "txtStartedTime"));
    const Item ended = moment(text(txtEndedDate, "txtEndedDate"), text(txtEndedTime, "txtEndedTime"));
    // The estimated end is a label and not a box, because it is computed by the dialog and shown
    // through showEstimate.
    return column({
        group({field(label(lblLine, "lblLine"), combo(cmbLine, "cmbLine")),
               field(label(lblMach, "lblMach"), combo(cmbMachine, "cmbMachine"))}),
        group({field(label(lblPlannedStart, "lblPlannedStart"), planned),
               field(label(lblEstimatedEnd, "lblEstimatedEnd"),
                     label(lblEstimatedFinishDate, "lblEstimatedFinishDate", 28).key({})),
               field(label(lblDueDate, "lblDueDate"), due)}),
        group({field(label(lblStarted, "lblStarted"), started), field(label(lblEnded, "lblEnded"), ended)}),
    });
}

// Two pages share the frame on the right; cmdMore turns them.
layout::Item frmScheduleEdit::pages() {
    using namespace layout;
    const Item route = row({combo(cmbRoute, "cmbRoute"), icon(button(cmdRoute, "cmdRoute", IC_Routes))});
    const Item links = row({
        text(txtURL, "txtURL"),
        icon(button(cmdSel, "cmdSel", IC_Search_Doc)).tip(u"cmdSel"_s),
        icon(button(cmdURL, "cmdURL", IC_Link)).tip(u"cmdURL"_s),
    });
    const Item firstPage = group({
        field(label(lblStatus, "lblStatus"), combo(cmbStatus, "cmbStatus")),
        field(label(lblWBS, "lblWBS"), text(txtWBS, "txtWBS")),
        field(label(lblTimeUsage, "lblTimeUsage"), combo(cmbTimeUsage, "cmbTimeUsage")),
        field(label(lblRoute, "lblRoute"), route),
        field(label(lblRef, "lblRef"), text(txtRef, "txtRef")),
        field(label(lblURL, "lblURL"), links),
    });
    // The index tells whose unit it is: 0 setup, 1 teardown, 2 cycle, 3 duration. The labels get
    // no text key, as their text is not fixed by their name.
    const auto unit = [this](int index) { return label(lblSecs, index, "lblSecs").key({}); };
    const Item setUp = measured(text(txtSetupTime, "txtSetupTime"), unit(0));
    const Item tearDown = measured(text(txtTeardownTime, "txtTeardownTime"), unit(1));
    const Item cycle = measured(text(txtCycleT, "txtCycleT"), unit(2));
    const Item perCycle =
        measured(text(txtCycleQ, "txtCycleQ"), label(lblCycleQUnit, "lblCycleQUnit").key({}));
    const Item secondPage = column({
        row({check(chkDuration, "chkDuration"),
             measured(text(txtDuration, "txtDuration"), unit(3)).width(136)}),
        row({field(label(lblSetupTime, "lblSetupTime"), setUp).width(144),
             field(label(lblTeardownTime, "lblTeardownTime"), tearDown)}),
        row({field(label(lblCycleT, "lblCycleT"), cycle).width(144),
             field(label(lblCycleQ, "lblCycleQ"), perCycle)}),
        row({field(label(lblTimeUnit, "lblTimeUnit"), combo(cmbTimeUnit, "cmbTimeUnit")),
             field(label(lblPlanning, "lblPlanning"), combo(cmbPlanning, "cmbPlanning"))}),
        field(label(lblEstiMethod, "lblEstiMethod"), combo(cmbEstiMethod, "cmbEstiMethod")),
        column({check(chkDueDateCalc, "chkDueDateCalc"), check(chkRecurring, "chkRecurring"),
                check(chkDisableNotif, "chkDisableNotif")})
            .spacing(2),
    });
    // The button lies outside both pages but inside the frame, so that it stays when they are
    // turned.
    const Item more = button(cmdMore, "cmdMore", IC_Move_Last).key(u"cmdMoreTU"_s);
    return column({
        row({space(), headerIcons(u"schedule.html"_s)}),
        layers({shape(shaPage, "shaPage"), column({layers({firstPage, secondPage}), more}).margins(16)}),
    });
}

// --- Controls

void frmScheduleEdit::connectControls() {
    // The pages lie on top of each other, so each control of a page has to be in its list. One
    // that is left out would stay visible on both and cover what lies there. A label goes with its
    // box for the same reason.
    m_firstPage = {lblRef, txtRef, lblStatus, cmbStatus,    lblRoute,     cmbRoute, cmdRoute, lblURL,
                   txtURL, cmdURL, cmdSel,    lblTimeUsage, cmbTimeUsage, lblWBS,   txtWBS};
    m_secondPage = {lblSetupTime,  txtSetupTime,    lblCycleT,       txtCycleT,    lblPlanning,
                    cmbPlanning,   lblTeardownTime, txtTeardownTime, lblCycleQ,    txtCycleQ,
                    lblCycleQUnit, chkDisableNotif, chkDueDateCalc,  chkRecurring, lblEstiMethod,
                    cmbEstiMethod, lblTimeUnit,     cmbTimeUnit,     chkDuration,  txtDuration};
    // The units are a control array and are added by a loop, so that another one is turned with
    // the page without a change here.
    for (ui::Label *unit : lblSecs)
        m_secondPage << unit;
    connectEntries();
    connectChoices();
    connectCommands();
    connect(this, &ui::Form::loaded, this, [this] {
        // Showing the page must not count as a change. The flag gets its former value back when
        // the handler ends.
        const ScopedValue loading(m_isLoading, true);
        ShowPage(0);
    });
}

void frmScheduleEdit::connectCommands() {
    // Keeps the wait cursor until the action has returned. The action is captured as a copy, since
    // the parameter is gone when the button is clicked.
    const auto command = [this](TarskButton *button, const std::function<void()> &action) {
        connect(button, &TarskButton::clicked, this, [this, action] {
            const ui::WaitCursor wait(this);
            action();
        });
    };
    command(cmdAccept, [this] { accept(); });
    command(cmdCancel, [this] { cancel(); });
    command(cmdIO, [this] { showMaterials(); });
    command(cmdRoute, [this] { showRoute(); });
    command(cmdSel, [this] { modMain::SelectDocumentURL(txtURL, cdi1); });
    // Takes link, number and product from the boxes and not from m_order, so that it follows
    // entries that are not accepted yet.
    command(cmdURL, [this] {
        if (!txtURL->text().isEmpty())
            modMain::ShowURLs(txtURL->text(), {txtOrderId->text(), m_machine, txtProduct->text()}, cmdURL);
    });
    // The icon is the memory of which page is shown: IC_Move_Last means the first page, so the
    // click leads to 1, and any other icon leads back to 0. Changing the icon elsewhere would
    // upset the turning.
    connect(cmdMore, &TarskButton::clicked, this,
            [this] { ShowPage(cmdMore->icon() == IC_Move_Last ? 1 : 0); });
    connect(lblProduct, &ui::Widget::clicked, this, &frmScheduleEdit::PickProduct);
    connect(&m_fields, &FieldsPanel::changed, this, &frmScheduleEdit::markChanged);
    connect(&m_fields, &FieldsPanel::buttonPressed, this,
            [this] { m_fields.RunFieldButton(m_machine, plannedStart()); });
}

// 0: what is changed often; 1: times, planning and notices.
void frmScheduleEdit::ShowPage(int page) {
    cmdMore->setIcon(page == 0 ? IC_Move_Last : IC_Move_First);
    // as_const keeps Qt from detaching the list, which a loop over a list that is not const may
    // do.
    for (ui::Widget *control : std::as_const(m_firstPage))
        control->setVisible(page == 0);
    for (ui::Widget *control : std::as_const(m_secondPage))
        control->setVisible(page != 0);
}

// An enabled cmdAccept tells that something has changed.
void frmScheduleEdit::markChanged() {
    // While reading, the unit of time and the method of estimating can still be changed and may
    // lead here. cmdAccept stays disabled then, so that cancel has nothing to ask.
    if (!m_isLoading)
        cmdAccept->setEnabled(m_mode != View);
}

// Gives the id under which changed materials or a changed route are to be stored. What the order
// or its waiting change uses must stay as it is until the planner accepts, so it is not written
// over. With order "A" and present "A" a new name results, say "B"; at the next call "B" is
// neither "A" nor handed over, so it is used again. A new order has nothing to protect and keeps
// its id.
QString frmScheduleEdit::ownerOfNew(const QString &present, const QString &handedOver) const {
    const bool isOwn = isNewOrder() || (present != m_id && present != handedOver);
    return isOwn ? present : modCommon::MakeUniqueName(program().device.CurrentDeviceId);
}

void frmScheduleEdit::cancel() {
    // Asks only if something was changed. Any answer but Yes leads back to the dialog with
    // everything still there.
    if (cmdAccept->enabled() && VarnekLan::ShowMessage(u"6"_s) != VarnekLan::Yes)
        return;
    // Materials, route and fields may be stored already.
    QStringList stored{m_materials, m_route};
    // A new order keeps all its records under its own id, as ownerOfNew does not give it another.
    // Of an existing order just the owners made in this dialog are left: with order "A", materials
    // under "A" and route under "B", only "B" is deleted, unless a waiting change uses it.
    if (isNewOrder())
        stored = {m_id};
    else
        stored.removeIf(
            [&](const QString &owner) { return owner == m_id || m_belongings.owners().contains(owner); });
    // Empty if an existing order got no records of its own here, for instance after just reading
    // it.
    if (!stored.isEmpty()) {
        const ui::WaitCursor wait(this);
        modMain::DeleteLinkedRecords(stored.join(u','));
    }
    CloseDialog();
}

// Undoes what would reach into the next opening: the product looked up, the marks of changed
// fields and the enabled cmdAccept. m_planner is dropped because another window may open the
// dialog next. goBack comes last, when nothing of this order is left.
void frmScheduleEdit::CloseDialog() {
    m_product.clear();
    m_isProductKnown = false;
    m_fields.ClearFieldsModified();
    modFields::ClearFieldSetStack();
    cmdAccept->setEnabled(false);
    m_planner = nullptr;
    goBack();
}

void frmScheduleEdit::showMaterials() {
    // With a planner behind it, the order has to be valid before its materials are worked out. Who
    // only reads cannot correct anything and is let through.
    if (m_planner) {
        settleEntries();
        if (m_mode != View && !ValidateOrder())
            return;
    }
    // Materials are made anew if what they follow from has changed since they were made. A copy
    // starts without a basis, so the two differ and it gets its own at the first visit.
    if (materialsBasis() != m_materialsBasis && !RegenerateInputsOutputs())
        return;
    // Counting may store something, so it is left out while reading. If it fails, the materials
    // are not opened.
    if (m_mode != View && !countMaterials())
        return record::tellRefused(VarnekLan::TranslateText(u"TheIO"_s).toLower());
    m_hasSeenMaterials = true;
    // The owner is m_materials and not the id of the order, because materials changed here are
    // kept apart until the order is accepted.
    screens().showMaterials({.product = txtProduct->text(),
                             .owner = m_materials,
                             .orderId = txtOrderId->text(),
                             .machDate = m_machine + plannedStart(),
                             .edit = m_mode != View,
                             .returnTo = this});
}

void frmScheduleEdit::showRoute() {
    constexpr int custom = 1;
    const int index = cmbRoute->listIndex();
    // Fixed before the editor opens, so that the editor and the function below mean the same
    // owner. The present route is passed as order, the place for the changed one as keeper.
    const QString keeper = ownerOfNew(m_route, m_belongings.route);
    screens().editRoute({.order = m_route,
                         .keeper = keeper,
                         .route = m_routes.value(index - custom - 1),
                         .isCustom = index == custom,
                         .returnTo = this,
                         .stored = [this, keeper] {
                             // Runs when the editor has stored a route; if it is left without
                             // storing, m_route stays as it was. From here on cancel finds the new
                             // owner and can delete it. cmdAccept is enabled directly, because a
                             // stored route is a change in any case.
                             m_route = keeper;
                             m_hasOtherRoute = true;
                             cmbRoute->setListIndex(custom);
                             cmdAccept->setEnabled(true);
                         }});
}

// --- Opening

void frmScheduleEdit::ShowIt(const Opening &opening) {
    const ui::WaitCursor wait(this);
    // Holds until the end of ShowIt, so that the handlers set off by the filling do not enable
    // cmdAccept.
    const ScopedValue loading(m_isLoading, true);
    m_mode = opening.mode;
    m_planner = opening.planner;
    m_order = opening.mode == New ? sche() : opening.order;
    // Done before anything is filled or estimated, as both go by m_order.
    if (m_mode == Copy)
        forgetWork(m_order);
    // A copy gets an id of its own, so that storing it cannot replace the order it came from. When
    // changing or reading, the id stays.
    m_id = isNewOrder() ? modCommon::MakeUniqueName(program().device.CurrentDeviceId) : opening.order.Id;
    m_hasSeenMaterials = false;
    m_belongings = opening.belongings;
    if (isNewOrder()) // those of the other order stay with it
        m_belongings.materials = m_belongings.route = {};
    // If no change waits with an owner of its own, the records are those stored under the id of
    // the order. For a new or copied order both owners are thus its new id.
    m_materials = m_belongings.materials.isEmpty() ? m_id : m_belongings.materials;
    m_materialsFor = isNewOrder() ? std::nullopt : m_belongings.materialsFor;
    m_route = m_belongings.route.isEmpty() ? m_id : m_belongings.route;
    m_hasOtherRoute = false;
    m_inPercent = false;
    m_loadedFields.clear();
    cmdAccept->setEnabled(false);
    ShowPage(0);
    // Everything is enabled first, because the last opening may have been for reading. showRights
    // then takes away what this one does not allow. cmdAccept and cmdURL are left out, as they
    // depend on changes and on the link.
    modGUI_Uti::SetControlsEnabled(this, true, {u"cmdAccept"_s, u"cmdURL"_s});
    fillChoices(opening);
    if (m_mode == New)
        ClearForNew();
    else
        fillFrom(m_order);
    showRights();
    // Noted after the filling, as the state with which later entries are compared.
    m_shownStartAndEnd = startAndEnd();
    openFrom(opening.returnTo);
    // For an order that has ended there is no new one.
    showEstimate(isNewOrder() ? QString() : m_order.EstiDateTime, isNewOrder() ? 0 : m_order.Esti);
    RefreshEstimate(true);
    // The later end counts: if 14:00 is stored but the order would end at 16:00 reckoned from now,
    // 16:00 is shown. This comes after RefreshEstimate, whose result it replaces. If no end from
    // now is known for the order, the stored one remains.
    if (!isNewOrder()) // as the lists show it, until somebody changes what it follows from
        showEstimate(std::max(m_order.EstiDateTime, modScheOperations::EndsFromNow({m_order}).value(m_id)),
                     m_plannedSeconds);
    if (m_mode != New)
        MyFieldsRefresh();
    // Taken last, when boxes and fields have their values. Taken earlier, the filling itself would
    // look like a change.
    m_shownEstimateBasis = estimateBasis();
    m_materialsBasis.reset(); // a copy gets its own
    if (m_mode != Copy)
        m_materialsBasis = materialsBasis();
    if (isNewOrder()) // the first thing that nobody can propose
        txtOrderId->setFocus();
}

// After everything is filled: what this person may do with an order of that kind.
void frmScheduleEdit::showRights() {
    const Pers &person = CurrentPerson();
    const QString title = VarnekLan::TranslateText(u"Schedule"_s);
    setCaption(modGUI_Uti::WindowCaption(title) +
               (m_mode == View ? u" - "_s + VarnekLan::TranslateText(u"ReadOnly"_s) : QString()));
    const bool isRead = m_mode == View;
    cmdCancel->setCaption(VarnekLan::TranslateText(isRead ? u"cmdClose"_s : u"cmdCancel"_s));
    // setByName tells whether the control has such a property, and that decides what an entry is.
    // Labels and buttons without Locked are passed over and keep their state.
    for (ui::Control *control : controls()) {
        // Who reads an order still looks at it in other units of time, and by the other method.
        const bool mayEnter = !isRead || control == cmbTimeUnit || control == cmbEstiMethod;
        const bool isEntry = ui::setByName(*control, u"Locked"_s, !mayEnter);
        // It looks so, too, unless people move in a long text to read it.
        if (isEntry && control != txtComment && control != txtURL)
            ui::setByName(*control, u"Enabled"_s, mayEnter);
    }
    // The loop does not reach these buttons, although both would change the order. cmdIO and
    // cmdURL are not among them, since they also serve for looking.
    if (isRead) {
        for (ui::Widget *button : std::initializer_list<ui::Widget *>{cmdSel, cmdRoute})
            button->setEnabled(false);
    } else {
        // The loop has just enabled every entry, so what depends on ticks and rights has to be
        // disabled after it. With chkDueDateCalc ticked, the due date is calculated and cannot be
        // typed.
        txtQT->setEnabled(chkUpdQT->isTicked());
        cmbStatus->setEnabled(mayChangeStatus());
        txtDueDateDate->setEnabled(!chkDueDateCalc->isTicked());
        txtDueDateTime->setEnabled(!chkDueDateCalc->isTicked());
        enableTimes();
    }
    // When and how long work was done may be entered freely for a new or copied order. In an
    // existing one an administrator alone corrects it, and while reading nobody does.
    const bool mayCorrect = !isRead && (m_mode != Change || person.IsAdmin());
    for (ui::TextBox *box : {txtStartedDate, txtStartedTime, txtEndedDate, txtEndedTime})
        box->setEnabled(mayCorrect);
    // A text without "=" counts as holding no link to open. This goes for reading, too, and so
    // stands after both branches.
    cmdURL->setEnabled(txtURL->text().contains(u'='));
    // One of the two roles is enough, whatever the mode.
    cmdIO->setEnabled(person.HasRole(Pers::SeesInputs) || person.HasRole(Pers::SeesOutputs));
}
