/*
 * Lets a person edit yellow and green limits and hands the result to a callback. ShowIt keeps the
 * given limits as the state to compare with, and fills the boxes. Each change in an open box runs
 * RecalculateDerived, which works out the locked figures anew and decides whether accepting is
 * possible. Accepting reads the boxes into a copy of the limits and passes it on. The constructor
 * has to lay out the controls before bindEntries, which looks them up by figure.
 */
#include "config/frmConfOEEObjs.h"
#include "core/common/modCommon.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/colors.h"
#include "core/ui/formSize.h"

using namespace Qt::StringLiterals;

frmConfOEEObjs::frmConfOEEObjs() : Window(u"frmConfOEEObjs"_s) {
    describe();
    bindEntries();
    connect(cmdAccept, &TarskButton::clicked, this, &frmConfOEEObjs::accept);
    connect(cmdCancel, &TarskButton::clicked, this, &frmConfOEEObjs::cancel);
}

void frmConfOEEObjs::describe() {
    using namespace layout;
    constexpr double limit = 92;
    // The figure is the index of its label and of both its boxes, so the rows can stand in another
    // order than the enum. The three figures that follow from others are set in bolder letters.
    const auto line = [&](Figure figure, const char *name) {
        const bool follows = figure == OEE || figure == OperativeOEE || figure == OPCE;
        return row({label(lblOEE, figure, "lblOEE")
                        .key(QString::fromLatin1(name))
                        .letters(12, follows ? QFont::DemiBold : QFont::Normal),
                    text(txtY, figure, "txtY").width(limit), text(txtG, figure, "txtG").width(limit)})
            .height(44);
    };
    const auto titles = [&](int block) {
        return row({space(), label(lblYellow, block, "lblYellow").key(u"Yellow"_s).width(limit),
                    label(lblGreen, block, "lblGreen").key(u"Green"_s).width(limit)})
            .height(24);
    };
    const Item first =
        column({titles(0), line(Availability, "lblOEEDisp"), line(Performance, "lblOEEEfic"),
                line(Quality, "lblOEECal"), line(OEE, "lblOEE"), space(24),
                line(OperativeAvailability, "lblOEEDP"), line(OperativeOEE, "lblOEEOperative"), space()});
    const Item second = column({titles(1), line(OCE, "lblOCE"), line(OPCE, "lblOPCE"), space(24),
                                line(Failures, "lblMTBFTargQt"), line(MTBF, "lblMTBFTarget"),
                                line(MTTR, "lblMTTRTarget"), space()});
    build(
        column(
            {row({label(lblTitle, "lblTitle").key(u"OEEObjectives"_s).height(48).letters(18, QFont::DemiBold),
                  headerIcons(u"confratios.html"_s)})
                 .height(48),
             row({first, second}).spacing(64).height(stretch),
             row({button(cmdCancel, "cmdCancel", IC_Close, 96).height(stretch), space(),
                  button(cmdAccept, "cmdAccept", IC_Accept, 304).height(stretch).disabled()})
                 .height(68)})
            .spacing(12));
}

void frmConfOEEObjs::bindEntries() {
    // Both rules outlive the loop below, whose entries just refer to them.
    const EntryRule percentage{.min = 0, .max = 100};
    const EntryRule number{.min = 0, .max = 99999};
    struct Entry {
        Figure figure;
        float Targets::*yellow;
        float Targets::*green;
        const char *name;
        const EntryRule &rule;
    };
    // The numbers in the member names do not follow the rows: OCE belongs to Y7 and G7, while
    // Failures has Y4 and G4. A wrong pair here would put a limit under another figure. The names
    // are the same keys that the labels use.
    for (const Entry &entry : {Entry{Availability, &Targets::Y0, &Targets::G0, "lblOEEDisp", percentage},
                               {Performance, &Targets::y1, &Targets::G1, "lblOEEEfic", percentage},
                               {Quality, &Targets::y2, &Targets::G2, "lblOEECal", percentage},
                               {OperativeAvailability, &Targets::Y3, &Targets::G3, "lblOEEDP", percentage},
                               {OCE, &Targets::Y7, &Targets::G7, "lblOCE", percentage},
                               {Failures, &Targets::Y4, &Targets::G4, "lblMTBFTargQt", number},
                               {MTBF, &Targets::Y5, &Targets::G5, "lblMTBFTarget", number},
                               {MTTR, &Targets::Y6, &Targets::G6, "lblMTTRTarget", number}})
        m_entries.number(txtY(entry.figure), entry.yellow, entry.name, entry.rule)
            .number(txtG(entry.figure), entry.green, entry.name, entry.rule);
    // The derived figures have no entry above, so they are not read back from their boxes. They
    // must be locked before the next loop, which leaves locked boxes unconnected; otherwise
    // writing a result could start the calculation again.
    for (const int figure : {OEE, OperativeOEE, OPCE}) {
        for (ui::TextBox *box : {txtY(figure), txtG(figure)})
            box->setLocked(true);
    }
    for (const auto *boxes : {&txtY, &txtG}) {
        for (ui::TextBox *box : *boxes) {
            // Five characters are just enough for 99999, the largest number allowed.
            box->setMaxLength(5);
            if (!box->locked())
                connect(box, &ui::TextBox::changed, this, &frmConfOEEObjs::RecalculateDerived);
        }
    }
}

void frmConfOEEObjs::ShowIt(ui::Form *returnTo, const Targets &targets, const Taker &take) {
    setCaption(modGUI_Uti::WindowCaption(VarnekLan::TranslateText(u"OEEObjectives"_s)));
    m_targets = targets;
    m_take = take;
    for (const auto &[boxes, color] : {std::pair{&txtY, modCommon::YELLOW}, {&txtG, modCommon::GREEN}}) {
        for (ui::TextBox *box : *boxes) {
            // The letters get their colour after the background, because they have to contrast
            // with it.
            box->setBackColor(modCommon::PresentColor(color));
            modGUI_Uti::SetContrastForeColor(box);
        }
    }
    m_entries.show(targets);
    // Called outright, since filling the boxes need not change any text, and a calculation started
    // halfway would have seen only part of the limits.
    RecalculateDerived();
    openFrom(returnTo);
}

// From what is typed now, right or not.
void frmConfOEEObjs::RecalculateDerived() {
    // Works on one column at a time. The typed values go into the yellow members whichever column
    // it is, so that one calculation serves both: a green availability of 95 is put in Y0 here and
    // its results go back to the green boxes.
    const auto show = [](const ui::ControlArray<ui::TextBox> &boxes) {
        const auto typed = [&](Figure figure) { return Regional::CSafeSng(boxes(figure)->text()); };
        Targets targets;
        targets.Y0 = typed(Availability);
        targets.y1 = typed(Performance);
        targets.y2 = typed(Quality);
        targets.Y3 = typed(OperativeAvailability);
        targets.Y7 = typed(OCE);
        const Targets::Together made = targets.yellow();
        boxes(OEE)->setText(Regional::SafeFormatNumber(made.OEE, 2));
        boxes(OperativeOEE)->setText(Regional::SafeFormatNumber(made.operativeOEE, 2));
        boxes(OPCE)->setText(Regional::SafeFormatNumber(made.OPCE, 2));
    };
    show(txtY);
    show(txtG);
    // Compared with the limits at opening, so typing a value and then putting the old one back
    // turns accepting off again.
    const bool isEdited = m_entries.differsFrom(m_targets);
    cmdAccept->setEnabled(isEdited);
    cmdAccept->setDefault(isEdited);
}

void frmConfOEEObjs::accept() {
    // Starting from the limits at opening keeps whatever has no box of its own. When an entry is
    // refused, the window stays open and the taker is not called.
    Targets typed = m_targets;
    if (!m_entries.take(typed))
        return;
    goBack();
    m_take(typed);
}

// Without changes it closes unasked. With changes it takes a clear Yes; any other answer keeps the
// window open.
void frmConfOEEObjs::cancel() {
    if (!m_entries.differsFrom(m_targets) || VarnekLan::ShowMessage(u"6"_s) == VarnekLan::Yes)
        goBack();
}
