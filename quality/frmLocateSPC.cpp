/*
 * Builds the window that looks for stored measured values by machine, product, program, measure
 * and period, and shows them as a list or a chart. A new machine or product refills the programs,
 * and a program refills the measures. ShowIt opens the window with whatever choices a caller has,
 * ShowIn with one record by its id; both test the role and call prepare before they touch a
 * control. Signals are blocked where a program is set in code, so that programChosen runs once and
 * with the right measure. Refilling the programs also drops what was found.
 */
#include "quality/frmLocateSPC.h"
#include "app/choices.h"
#include "app/frmSelect.h"
#include "app/productEntries.h"
#include "app/recordLinks.h"
#include "app/screens.h"
#include "core/system/PlantChanges.h"
#include "core/system/ProgramState.h"
#include "core/ui/formSize.h"
#include "core/ui/gridBars.h"
#include "data/people/Pers.h"
#include "data/quality/MeasSet.h"
#include "platform/regional.h"

using namespace Qt::StringLiterals;

frmLocateSPC::frmLocateSPC() : Window(u"frmLocateSPC"_s) {
    describe();
    connectControls();
}

void frmLocateSPC::plugIn() {
    screens().locateMeasures = [](const ShowRequest &request, const QString &product,
                                  const QString &measure) {
        // The measure arrives together with its program: P1-M2 gives program P1 and measure M2,
        // and a text without a hyphen gives a program alone.
        the<frmLocateSPC>().ShowIt({.machine = request.machine,
                                    .product = product,
                                    .program = measure.section(u'-', 0, 0),
                                    .measure = measure.section(u'-', 1, 1),
                                    .from = request.from,
                                    .to = request.to,
                                    .search = request.refresh,
                                    .returnTo = request.returnTo});
    };
    // A null window tells the caller that the record could not be shown; ShowIn has given the
    // message by then.
    screens().openRecord[u"SPCD"_s] = {Pers::SeesMeasures,
                                       [](const QString &id, ui::Form *owner, int) -> ui::Form * {
                                           auto &window = the<frmLocateSPC>();
                                           return window.ShowIn(id, owner) ? &window : nullptr;
                                       }};
}

void frmLocateSPC::describe() {
    using namespace layout;
    const auto beside = [](Item item) { return column({space(), std::move(item)}); };
    const auto tall = [](Item button) { return button.height(stretch); };
    const auto moment = [](ui::TextBox *&date, const char *dateName, ui::TextBox *&time,
                           const char *timeName) {
        return row({text(date, dateName, 112), text(time, timeName, 88)}).spacing(4);
    };

    const Item product =
        row({text(txtProductId, "txtProductId", 104), label(lblProduct, "lblProduct").height(44)});
    const Item what = row({
        field(label(lblMach, "lblMach"), combo(cmbMachine, "cmbMachine")).width(272),
        field(label(lblProd, "lblProd"), product),
        field(label(lblVisType, "lblVisType"), combo(cmbGrdType, "cmbGrdType")).width(144),
        beside(headerIcons(u"qualitywin.html"_s)).width(252),
    });
    const Item when = row({
        field(label(lblProgram, "lblProgram").key(u"Program"_s), combo(cmbProgram, "cmbProgram")),
        field(label(lblMeasure, "lblMeasure"),
              row({list(lstMeasure, "lstMeasure").height(44),
                   button(cmdMeasureMore, "cmdMeasureMore", IC_None, 44).key({})})
                  .spacing(4))
            .width(224),
        field(label(lblSince, "lblSince"), moment(txtStart, "txtStart", txtStartTime, "txtStartTime"))
            .width(204),
        field(label(lblTo, "lblTo"), moment(txtEnd, "txtEnd", txtEndTime, "txtEndTime")).width(204),
        beside(button(cmdShow, "cmdShow", IC_Search)).width(136),
    });
    const Item found = layers({
        withBars(grid(mshSPCData, "mshSPCData"), scrVert, scrHoriz),
        grid(grdSPCData, "grdSPCData").hidden(),
    });
    const Item tools = row({
        tall(button(cmdClose, "cmdClose", IC_Close, 112)),
        space(8),
        tall(button(cmdContext, "cmdContext", IC_Registry, 104)),
        space(24),
        tall(button(cmdDelete, "cmdDelete", IC_Delete, 104)),
        label(lblStatus, "lblStatus").key({}).height(20),
    });
    build(column({Item(what).height(68), Item(when).height(68), Item(found).height(stretch),
                  Item(tools).height(68)})
              .spacing(12));
    lblStatus->setAlignment(ui::TextRight);
    cmdShow->setDefault(true);
    // A control chart compares two measures, so the list allows several; limitMeasures cuts the
    // selection back to what the view takes.
    lstMeasure->setMultiSelect(true);
}

void frmLocateSPC::connectControls() {
    connect(&plantChanges(), &PlantChanges::changed, this, [this](PlantChanges::Kind kind) {
        if (kind == PlantChanges::Measures && !m_values.isEmpty())
            listValues(); // a message about one is gone
    });
    const auto command = [this](ui::Widget *control, void (frmLocateSPC::*action)()) {
        connect(control, &ui::Widget::clicked, this, action);
    };
    command(cmbMachine, &frmLocateSPC::machineChosen);
    // programChosen has a parameter and does not fit command; a click leaves it empty, which
    // selects the first measure.
    connect(cmbProgram, &ui::Widget::clicked, this, [this] { programChosen(); });
    command(cmbGrdType, &frmLocateSPC::viewChosen);
    command(lstMeasure, &frmLocateSPC::limitMeasures);
    command(lblProduct, &frmLocateSPC::chooseProduct);
    command(cmdShow, &frmLocateSPC::search);
    command(cmdClose, &frmLocateSPC::closeBoxPressed);
    command(cmdContext, &frmLocateSPC::showContext);
    command(cmdDelete, &frmLocateSPC::deleteMarked);
    command(mshSPCData, &frmLocateSPC::markRow);
    connect(cmdMeasureMore, &ui::Widget::clicked, this, [this] {
        m_isMeasureListOpen = !m_isMeasureListOpen;
        placeMeasureList();
    });
    mshSPCData->showMarks(mshSPCData, MarkColumn);
    connect(mshSPCData, &ui::Widget::doubleClicked, this, &frmLocateSPC::showMessages);
    connect(grdSPCData, &ui::DrawGrid::drawCell, this,
            [this](ui::Surface &surface, int, int, int, int, int width, int height) {
                paintChart(surface, width, height);
            });
    connect(this, &ui::Form::resized, this, [this] {
        placeMeasureList();
        fitChart();
    });

    const EntryRule date{.type = VarnekUtiCommon::DateValue};
    const EntryRule time{.type = VarnekUtiCommon::TimeWithSecondsValue};
    m_entries.text(txtStart, &Entries::fromDate, "lblSince", date)
        .text(txtStartTime, &Entries::fromTime, "FromHour", time)
        .text(txtEnd, &Entries::toDate, "lblTo", date)
        .text(txtEndTime, &Entries::toTime, "ToHour", time);
    modGUI_Uti::ConnectEntry(txtProductId, u"ProductCode"_s, {.operation = ProductToLocate});
    connect(txtProductId, &ui::Widget::lostFocus, this, &frmLocateSPC::productEntered);
    // Escape closes and Enter searches wherever the focus is, except that Enter on a button is
    // left to the button.
    setKeyPreview(true);
    connect(this, &ui::Widget::keyPressed, this, [this](int &code) {
        if (code == ui::KeyEscape)
            closeBoxPressed();
        else if (code == ui::KeyEnter && !dynamic_cast<TarskButton *>(activeControl()))
            search();
    });
}

void frmLocateSPC::entryTaken(int operation, const QString &) {
    if (operation != ProductToLocate)
        return;
    productEntered();
    // An empty opening names no machine, product, program or period, so the present choices stay
    // and the window comes up with them.
    ShowIt({});
}

// --- Opening and leaving

bool frmLocateSPC::mayRead() {
    const bool may = CurrentPerson().HasRole(Pers::SeesMeasures);
    if (!may)
        VarnekLan::ShowMessage(u"NeedRole"_s);
    return may;
}

void frmLocateSPC::ShowIt(const Opening &opening) {
    if (!mayRead())
        return;
    const ui::WaitCursor wait(this);
    prepare();
    // Place 0 stands for no particular machine and -1 for an unknown one; both leave the choice as
    // it is.
    if (const qsizetype place = m_machines.indexOf(opening.machine); !opening.machine.isEmpty() && place > 0)
        cmbMachine->setListIndex(int(place));
    if (!opening.product.isEmpty()) {
        // Without this, productEntered would return at once for the same product and keep the old
        // list of programs.
        m_product.clear(); // it may have other programs now
        txtProductId->setText(opening.product);
        productEntered();
    }
    if (const qsizetype place = m_programs.indexOf(opening.program);
        !opening.program.isEmpty() && place > 0) {
        // Otherwise the new index would run programChosen without the measure first.
        const QSignalBlocker silent(cmbProgram);
        cmbProgram->setListIndex(int(place));
        programChosen(opening.measure);
    }
    if (!opening.from.isEmpty())
        showPeriod(opening.from, opening.to);
    if (opening.search)
        search();
    openFrom(opening.returnTo);
}

bool frmLocateSPC::ShowIn(const QString &id, ui::Form *returnTo) {
    if (!mayRead())
        return false;
    const ui::WaitCursor wait(this);
    // SampleSheet::records joins such a key. A hyphen inside one of its parts would give more than
    // five and end as not found.
    const QStringList key = Spcd::GetId2(id).split(u'-');
    enum Part { Machine, Product, Program, Measure, Moment, Parts };
    bool isThere = key.size() == Parts;
    if (isThere) {
        prepare();
        // The programs are filled for the machine and the product, so both come first. An unknown
        // name gives -1, which the test before the search catches.
        cmbMachine->setListIndex(int(m_machines.indexOf(key[Machine])));
        txtProductId->setText(key[Product]);
        m_product.clear();
        productEntered();
        {
            const QSignalBlocker silent(cmbProgram);
            cmbProgram->setListIndex(int(m_programs.indexOf(key[Program])));
        }
        programChosen(key[Measure]);
        cmbGrdType->setListIndex(Data);
        // The last part of the key is the moment of the record, so the period starts there and
        // stays short.
        showPeriod(key[Moment], VarnekUtiCommon::StampAfter(key[Moment], 60));
        // Place 0 of either list means no particular choice, which cannot lead to one record.
        isThere = cmbMachine->listIndex() > 0 && !m_product.isEmpty() && cmbProgram->listIndex() > 0;
        if (isThere)
            search();
        // The search must also have brought the record itself. If it has not, the window is not
        // opened, though its choices have changed.
        isThere = isThere && choose(id);
    }
    if (!isThere) {
        modMain::TellLinkNotFound();
        return false;
    }
    openFrom(returnTo);
    return true;
}

void frmLocateSPC::closeBoxPressed() {
    forgetFound();
    goBack();
}

// --- What to look for

// What was looked for stays until somebody else comes.
void frmLocateSPC::prepare() {
    // Stands before the early return, so the right to delete is looked up at each opening, not
    // just for a new person.
    cmdDelete->setEnabled(CurrentPerson().HasRole(Pers::SpcResponsible));
    // The language counts as well, because the texts filled in below are translated. ::program()
    // is the state of the whole program; the member program() is the one chosen in the list.
    const QString preparedFor = ::program().person.Id + u'\t' + ::program().language.CurrentLanguage;
    if (std::exchange(m_preparedFor, preparedFor) == preparedFor)
        return;
    setCaption(modGUI_Uti::WindowCaption(VarnekLan::TranslateText(u"ViewMeasures"_s)));
    cmbGrdType->clear();
    // The order has to follow the values of the view: Data serves as an index into this list.
    for (const char *view : {"Data", "VisType7", "Grd_Type_Hist"})
        cmbGrdType->addItem(VarnekLan::TranslateText(QString::fromLatin1(view)));
    cmbGrdType->setListIndex(Data);
    m_machines = modGUI_Uti::FillMachineSelector(cmbMachine);
    cmbMachine->setListIndex(0);
    const QString today = localform::shortDate(Regional::SafeNow());
    m_entries.show({today, {}, today, {}});
    columns().setUp(mshSPCData);
    showResult(true);
    forgetFound();
}

void frmLocateSPC::showPeriod(const QString &from, const QString &to) {
    const QDateTime first = VarnekUtiCommon::StampToDate(from), last = VarnekUtiCommon::StampToDate(to);
    m_entries.show({localform::shortDate(first), localform::longTime(first), localform::shortDate(last),
                    localform::longTime(last)});
}

// Each one has its own programs.
void frmLocateSPC::machineChosen() {
    // The product stays, and so do program and measure if the new machine has them. Both are read
    // before fillPrograms empties the lists.
    if (cmbMachine->listIndex() > 0)
        return fillPrograms(program(), chosenMeasures().value(0));
    txtProductId->setText({});
    productEntered();
}

void frmLocateSPC::productEntered() {
    const modMain::ProductEntry entry{txtProductId, lblProduct};
    // Leaving the field calls this each time; the same product must not throw away the chosen
    // program and the found values. After a product that failed, m_product is empty and the text
    // is checked again.
    if (!m_product.isEmpty() && txtProductId->text() == m_product)
        return;
    const ui::WaitCursor wait(this);
    m_product =
        modMain::isProduct(modMain::ValidateProductInput(entry, {})) ? txtProductId->text() : QString();
    fillPrograms();
}

void frmLocateSPC::chooseProduct() {
    const ui::WaitCursor wait(this);
    the<frmSelect>().ChoicesBuildProd({.window = this,
                                       .take =
                                           [this](const QString &product, int) {
                                               txtProductId->setText(product);
                                               productEntered();
                                           }},
                                      {.machine = machine(),
                                       .dateTime = VarnekUtiCommon::GetNowStamp(),
                                       .text = txtProductId->text(),
                                       .filter = true});
}

void frmLocateSPC::fillPrograms(const QString &chosen, const QString &measure) {
    forgetFound();
    int place = 0;
    {
        const QSignalBlocker silent(cmbProgram);
        m_programs = modGUI_Uti::FillProgramCombo(m_product, machine(), cmbProgram);
        place = std::max(0, int(m_programs.indexOf(chosen)));
        // If P9 was chosen and the list holds only the general entry and P1, looking for P9 gives
        // -1, place becomes 0 and P1 is taken at once. As place is still 0, programChosen gets no
        // measure, which would have belonged to P9.
        cmbProgram->setListIndex(place == 0 && m_programs.size() == 2 ? 1 : place);
    }
    showFirstProgram();
    programChosen(place > 0 ? measure : QString());
}

// A list may have the values of all programs; a chart needs one.
void frmLocateSPC::showFirstProgram() {
    cmbProgram->setList(0, VarnekLan::TranslateText(view() == Data ? u"All"_s : u"CLICTOSELECT"_s));
}

void frmLocateSPC::programChosen(const QString &measure) {
    lstMeasure->clear();
    m_measureStamps.clear();
    if (cmbProgram->listIndex() > 0) {
        // No wish selects the first measure; a wish that is not in the list stays at -1 and
        // selects none.
        int wanted = measure.isEmpty() ? 0 : -1;
        for (const Meas &each : MeasSet::LoadByProdProgForCombos(m_product, program(), machine(), {})) {
            if (each.Id_Meas() == measure)
                wanted = lstMeasure->listCount();
            lstMeasure->addItem(each.Id_Meas() + u'-' + each.Desc);
        }
        if (wanted >= 0)
            lstMeasure->setSelected(wanted, true);
        limitMeasures();
    }
    placeMeasureList();
}

QStringList frmLocateSPC::chosenMeasures() const {
    QStringList codes;
    // The items read code, hyphen, description, as programChosen writes them, so M1-Bore-left
    // gives M1. A code must not have a hyphen itself.
    for (const QString &item : modGUI_Uti::SelectedListTexts(lstMeasure, 2))
        codes << item.section(u'-', 0, 0);
    return codes;
}

// Two can be compared on a control chart. Those that were touched last stay.
void frmLocateSPC::limitMeasures() {
    modGUI_Uti::LimitListSelection(lstMeasure, view() == ControlChart ? 2 : 1, m_measureStamps);
}

void frmLocateSPC::viewChosen() {
    showFirstProgram();
    // Going to the control chart needs no cut, since it allows the most measures. The other views
    // take one, so the selection is cut and the open list folds up.
    if (view() != ControlChart) {
        limitMeasures();
        m_isMeasureListOpen = false;
        placeMeasureList();
    }
}

void frmLocateSPC::placeMeasureList() {
    // The top of cmdClose is handed over as the edge below. The place depends on the window, so
    // this runs again after each resize, each change of program and each click on cmdMeasureMore.
    modGUI_Uti::PlaceFoldingList(lstMeasure, cmdMeasureMore, cmbProgram, cmdClose->top(),
                                 m_isMeasureListOpen);
}
