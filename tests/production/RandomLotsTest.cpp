// Somebody records pieces and corrects them at random: quantity, product, lot, the lots of the granulate,
// several at once. After each step each record has what was typed for it, once, as if it had been recorded so
// at once, and the next pieces go on with it.
#include "production/frmIO.h"
#include "tests/production/RecordingTest.h"
#include "tests/support/seed.h"

#include <random>

namespace {

// Plays each random step twice, on the windows and on a model of the records that should result.
// Recording appends a Made to the model, which stays sorted by time because later pieces take lot,
// colour and granulate from earlier ones. A correction picks recent records from it, operates the
// forms and applies the expected consequences, also to the scrap and rework that followed good
// pieces. After each step is() reads each record of the model back from the database, and the
// result must equal its text().
struct Granulate {
    QString lot;
    double entered = 0; // by somebody, in kilograms; 0: what the pieces need
};

// What one stored record should contain. A good one must keep at least one granulate, because
// granulateFor() reads the last one of an earlier record without asking whether there is any.
struct Made {
    QString id;
    QString stamp;
    QString product;
    double count = 0;
    QString lot; // of the pieces, also when they are scrap
    QString colour;
    QString weight; // empty: that of the product
    QList<Granulate> granulate;
    QString of; // scrap and rework: the product that the pieces were to be
    // Good pieces that are scrap now: what they had, in case that they are good after all.
    QString formerLot;
    QList<Granulate> formerGranulate;
    bool isGood() const { return product.startsWith(u"HOUS"_s); }
    bool isBefore(const Made &other) const { return std::tie(stamp, id) < std::tie(other.stamp, other.id); }
    double needed() const { return count * (product == u"HOUS150" ? 0.61 : 0.42); }
    // Has to give the same words in the same order as is(). Four HOUS100 of lot L-1 read "HOUS100
    // grey L-1 0.42 with 1.68 L-1", since 4 * 0.42 = 1.68; two pieces of scrap of that lot read
    // "SCRAP of 2 grey L-1".
    QString text() const {
        const QString usual = product == u"HOUS150" ? u"0.61"_s : u"0.42"_s;
        QString text =
            isGood()        ? u"%1 %2 %3 %4"_s.arg(product, colour, lot, weight.isEmpty() ? usual : weight)
            : lot.isEmpty() ? product // the machine doesn't tell
                            : u"%1 of %2 %3 %4"_s.arg(product, QString::number(count), colour, lot);
        for (const Granulate &one : granulate)
            text += u" with %1 %2"_s.arg(QString::number(one.entered == 0 ? needed() : one.entered), one.lot);
        return text;
    }
};

class RandomLotsTest : public RecordingTest {
protected:
    const QStringList lots{u"L-1"_s, u"L-2"_s, u"ß 高1"_s, u"L 4"_s};

    RandomLotsTest() {
        clockwork::freezeAt(clockwork::localNow());
        logOn(u"ADMIN"_s);
        // The materials go first, because the subquery finds them through the pieces that the next
        // statement deletes. Grey is also the colour that recordAtRandom() expects of the first
        // pieces.
        rows(
            u"DELETE FROM z9tsio WHERE MachDate LIKE 'IM04%' AND Id2 IN (SELECT Id FROM z9tspr);"
            "DELETE FROM z9tspr WHERE MachDate LIKE 'IM04%';UPDATE z9prfi SET Val='grey' WHERE Id_Field LIKE '%COLOUR'"_s);
        materials.load();
        caller.showModeless();
    }
    ~RandomLotsTest() override { clockwork::unfreeze(); }

    // Gives 0 to limit - 1. The limit must be above 0, so oneOf() needs a list that isn't empty.
    int below(int limit) { return int(random() % unsigned(limit)); }
    QString oneOf(const QStringList &texts) { return texts[below(int(texts.size()))]; }

    // --- What people do
    void open() { EXPECT_TRUE(window.ShowIt({.machine = u"IM04"_s, .refresh = true})); }
    // The button switches to and fro, so it is pressed only when cmdModify, which is visible while
    // editing, shows the other state.
    void edit(bool isWanted) const {
        if (control(u"cmdModify"_s).visible() != isWanted)
            press(u"cmdEditProd"_s);
    }
    void select(const QList<Made *> &records) {
        if (records.size() > 1)
            open(); // the fields that are shown for several are those of the first one
        edit(true);
        control<ui::CheckBox>(u"chkMultiselect"_s)
            .setValue(records.size() > 1 ? ui::CheckTicked : ui::CheckClear);
        for (int row = 1; row < grid().rows(); ++row) {
            const bool isMeant = std::ranges::any_of(
                records, [&](const Made *one) { return one->id == grid().cellText(row, 16); });
            // The row is scrolled into view before its rectangle is taken for the click. Where
            // column 22 already shows the wanted mark there is no click, as it could undo the
            // choice.
            grid().ensureRowVisible(row);
            if (isMeant != (grid().cellText(row, 22) == u"1"))
                hand::click(grid(), grid().cellRect(row, 1).center());
        }
    }
    // Setting a text doesn't move the focus, so the signal for leaving the field is sent by hand.
    void write(const QString &name, const QString &text, int index = -1) const {
        enter(name, text, index);
        emit control<ui::TextBox>(name, index).lostFocus();
    }
    enum Place { Lot = 0, Colour = 1, Weight = 4, Last = 6 }; // in the panel
    // Goes to the far left first, whatever field was shown, so that the steps to the right count
    // from a known place: for Weight six presses left, then four right.
    void showField(Place place) const {
        for (int i = 0; i < Last; ++i)
            press(u"cmdLeft"_s);
        for (int i = 0; i < place; ++i)
            press(u"cmdRight"_s);
    }
    void chooseColour(const QString &colour) const {
        showField(Colour);
        auto &choices = control<ui::ListBox>(u"lstF"_s);
        for (int i = 0; i < choices.listCount(); ++i) {
            if (choices.list(i).startsWith(colour))
                choices.setListIndex(i);
        }
        emit choices.picked();
    }
    void record(const QString &what, double count, const QString &lot) {
        open(); // else scrap is of the chosen record's moment
        edit(false);
        // The answers must be waiting before the button is pressed, in the order of the questions:
        // quantity, then lot.
        willType({QString::number(count), lot});
        press(what == u"good" ? u"cmdIns1Prod"_s : what == u"scrap" ? u"cmdIns1Scra"_s : u"cmdIns1Rewo"_s);
        choose(
            rows(u"SELECT Desc_%1 FROM z9prod WHERE Id='%2'"_s.arg(program().person.Lang, what.toUpper())));
        watch.stop();
    }
    // What the machine makes from now on; none yet.
    void changeProduct(const QString &product, const QString &lot) {
        open();
        edit(false);
        // An order is asked for only if one is shown and the product isn't the ordered one. The
        // answers are used in turn, so one too many or too few would put the lot into the wrong
        // question.
        const bool asksForOrder = product != ordered && !control<ui::TextBox>(u"txtPN"_s).text().isEmpty();
        willType(asksForOrder ? QStringList{u" "_s, lot} : QStringList(lot)); // it is for none
        press(u"cmdProdChange"_s);
        choose(rows(u"SELECT Desc_%1 FROM z9prod WHERE Id='%2'"_s.arg(program().person.Lang, product)));
        watch.stop();
    }
    void countScrap() {
        // Written straight into the table, without lot or material. recordAtRandom() expects the
        // same quantity of 2.
        rows(
            u"INSERT INTO z9tspr (Id,MachDate,PN,Id_Prod,QA,QT,Id_Author) VALUES "
            "('%1','IM04%2',(SELECT PN FROM z9macs WHERE Id='IM04'),'SCRAP',2,2,'CENTRAL')"_s.arg(
                modCommon::MakeUniqueName(program().device.CurrentDeviceId), VarnekUtiCommon::GetNowStamp()));
        open();
    }
    void openMaterials(const Made &owner) {
        const Tspr stored =
            record::load<Tspr>({.table = u"TSPR"_s, .where = u"Id="_s + sqlText(owner.id)}).value(0);
        materials.ShowIt({.product = stored.Id_Prod,
                          .owner = stored.Id,
                          .orderId = stored.PN,
                          .machDate = stored.MachDate,
                          .edit = true,
                          .returnTo = &caller});
        // With no row chosen, Key_Down leads to the first material and Key_Up to the last, which
        // correctMaterial() relies on.
        hand::control<ui::DrawGrid>(materials, u"grdInputs"_s).setRow(-1);
    }
    void pressInMaterials(const QString &command) const {
        emit hand::control<TarskButton>(materials, command).clicked();
    }
    void enterInMaterials(const QString &name, const QString &text) const {
        hand::control<ui::TextBox>(materials, name).setText(text);
        emit hand::control<ui::TextBox>(materials, name).lostFocus();
    }
    void correctMaterial(const Made &owner, const QString &lot, Qt::Key key = Qt::Key_Down) {
        openMaterials(owner);
        hand::key(materials, key); // the first or last one
        enterInMaterials(u"txtF"_s, lot);
        pressInMaterials(u"cmdMod"_s);
        pressInMaterials(u"cmdAccept"_s);
        open();
    }
    void enterGranulate(const Made &owner, double amount, const QString &lot) {
        openMaterials(owner);
        enterInMaterials(u"txtProductId2"_s, u"PA66"_s);
        enterInMaterials(u"txtQT"_s, QString::number(amount));
        pressInMaterials(u"cmdIns"_s);
        pressInMaterials(u"cmdAccept"_s);
        open();
        // The new material stands last, hence Key_Up. Without a lot the proposed one remains.
        if (!lot.isEmpty())
            correctMaterial(owner, lot, Qt::Key_Up);
    }
    // The row counts from 0 like the granulate in the model, so both must be in the same order.
    void deleteGranulate(const Made &owner, int row) {
        openMaterials(owner);
        auto &list = hand::control<ui::DrawGrid>(materials, u"grdInputs"_s);
        hand::click(list, list.cellRect(row, 5).center());
        pressInMaterials(u"cmdDel"_s);
        pressInMaterials(u"cmdAccept"_s);
        open();
    }

    // --- What must come of it
    const Made *goodBefore(const Made *made) const {
        // Searches backwards from the newest, which needs the model sorted by time. With null
        // instead of a record it finds the last good pieces of all.
        const auto last = std::find_if(model.rbegin(), model.rend(), [&](const Made &one) {
            return one.isGood() && (!made || one.isBefore(*made));
        });
        return last == model.rend() ? nullptr : &*last;
    }
    // The granulate goes on with the lot that was chosen for it last, else it has that of its pieces.
    QList<Granulate> granulateFor(const Made &made) const {
        const auto last = std::find_if(model.rbegin(), model.rend(), [&](const Made &other) {
            return other.product == made.product && other.isBefore(made);
        });
        // If the pieces before had L-1 with granulate L-2, new pieces of lot L 4 still get
        // granulate L-2. If both were L-1, the granulate had no lot of its own and becomes L 4
        // with the pieces.
        const QString lot = last == model.rend() ? made.lot : last->granulate.last().lot;
        return {{last == model.rend() || lot == last->lot ? made.lot : lot}};
    }
    // The next container was opened for the last of the pieces before.
    static QString lotAfter(const Made &last) {
        // Pieces of L-1 with granulate L-1 and then L-2 are followed by pieces of L-2. If the
        // granulate was L-2 alone, it was chosen apart from the pieces, and these go on with L-1.
        return std::ranges::find(last.granulate, last.lot, &Granulate::lot) == last.granulate.end()
                   ? last.lot
                   : last.granulate.last().lot;
    }
    void become(Made &made, const QString &product) {
        const bool wasGood = made.isGood();
        // Scrap that the machine counted has no lot. Once its product is corrected, it takes lot,
        // colour and origin from the last good pieces before it.
        if (const Made *last = made.lot.isEmpty() && product != made.product ? goodBefore(&made) : nullptr)
            std::tie(made.lot, made.colour, made.of) = std::tie(last->lot, last->colour, last->product);
        const QString former = std::exchange(made.product, product);
        const auto isUsual = [](const Granulate &one) { return one.entered == 0; };
        if (wasGood && made.isGood()) {
            // These pieces still name the former product as their origin, while made.product is
            // already the new one.
            for (Made *bad : badPiecesOf(made, former)) {
                if (bad->lot == made.lot && bad->colour == made.colour)
                    bad->of = product;
            }
        } else if (wasGood) { // what somebody has entered stays
            // The whole granulate is remembered before the usual part is removed, so that the way
            // back to good pieces can restore it.
            std::tie(made.of, made.formerLot) = std::tie(former, made.lot);
            made.formerGranulate = made.granulate;
            made.granulate.removeIf(isUsual);
        } else if (made.isGood()) {
            // The lot may have been corrected while the pieces were scrap. Good pieces of L-1 with
            // granulate L-1, corrected as scrap to L-2, come back with granulate L-2; an entered
            // amount or another lot stays as it was.
            for (Granulate &one : made.formerGranulate) {
                if (isUsual(one) && one.lot == made.formerLot)
                    one.lot = made.lot;
            }
            if (!made.formerGranulate.isEmpty()) // in its former order
                made.granulate = std::exchange(made.formerGranulate, {});
            // Pieces first recorded as scrap have nothing to restore, so they get what newly
            // recorded good ones would get.
            if (made.granulate.isEmpty())
                made.granulate = granulateFor(made);
        }
    }
    // Recorded after them, and before the next good ones.
    QList<Made *> badPiecesOf(const Made &good, const QString &product) {
        // Needs the model sorted by time, as the search ends at the next good pieces. The pointers
        // lead into the model and hold only until it is changed.
        QList<Made *> bad;
        for (Made &one : model) {
            if (good.isBefore(one) && one.isGood())
                break;
            if (good.isBefore(one) && one.of == product && one.formerLot.isEmpty()) // else it was good itself
                bad << &one;
        }
        return bad;
    }
    static void follow(QList<Granulate> &granulate, const QString &former, const QString &lot) {
        for (Granulate &one : granulate) {
            if (one.lot == former)
                one.lot = lot;
        }
    }
    // The old lot decides what follows, so it is replaced last. Pieces of L-1 with granulate L-1
    // and L-2 that become L 4 then have granulate L 4 and L-2, and their scrap of L-1 becomes L 4
    // too.
    void takeLot(Made &made, const QString &lot) {
        follow(made.granulate, made.lot, lot);
        for (Made *bad : badPiecesOf(made, made.product)) {
            if (bad->lot == made.lot)
                bad->lot = lot;
        }
        made.lot = lot;
    }
    void takeColour(Made &made, const QString &colour) {
        for (Made *bad : badPiecesOf(made, made.product)) {
            if (bad->colour == made.colour)
                bad->colour = colour;
        }
        made.colour = colour;
    }
    // Sorting by variable gives COLOUR, LOT, WEIGHT, as in text(). Sorting the inputs by product
    // puts the HOUS pieces of scrap before PA66, so "of" comes before "with".
    QString is(const Made &made) const {
        const auto values = [](const QString &owner, const QString &variables) {
            return rows(u"SELECT IFNULL(GROUP_CONCAT(v.Val ORDER BY d.Var SEPARATOR ' '),'') FROM z9prfi v "
                        "JOIN z9prof d ON d.Id=v.Id_Field WHERE v.Id2='%1' AND d.Var IN (%2)"_s.arg(
                            owner, variables));
        };
        QString text = rows(u"SELECT Id_Prod FROM z9tspr WHERE Id='%1'"_s.arg(made.id));
        if (made.isGood())
            text += u' ' + values(made.id, u"'LOT','COLOUR','WEIGHT'"_s);
        // Adding 0e0 turns the decimal into a floating-point number without trailing zeros:
        // 1.680000 becomes 1.68, as QString::number() writes it.
        const QString inputs = rows(
            u"SELECT Id,IF(Id_Prod='PA66','with','of'),ROUND(QT,6)+0e0 FROM z9tsio WHERE Id2='%1' ORDER BY Id_Prod,Id"_s
                .arg(made.id));
        for (const QString &input : inputs.split(u'\n', Qt::SkipEmptyParts))
            text += u" %1 %2 "_s.arg(input.section(u'\t', 1, 1), input.section(u'\t', 2)) +
                    values(input.section(u'\t', 0, 0), u"'LOT','COLOUR'"_s);
        return text;
    }

    // --- One step
    void recordAtRandom(const QString &step, const QString &lot, double count) {
        const Made *last = goodBefore({});
        if (!last && step != u"good")
            return;
        // The first pieces need a lot, as there is nothing to go on with. Later the field stays
        // empty half of the time, which tests the proposal.
        const QString typed = !last || below(2) == 0 ? lot : QString();
        Made made = last ? *last : Made{.product = ordered, .colour = u"grey"_s};
        const bool isOther = step == u"change" && below(2) == 0;
        if (isOther)
            made.product = made.product == u"HOUS100" ? u"HOUS150"_s : u"HOUS100"_s;
        const int answer =
            below(2) == 0 ? VarnekLan::Yes : VarnekLan::No; // is the granulate of that lot, too?
        answers = {answer};
        told.clear();
        asked.clear();
        step == u"counted"  ? countScrap()
        : step == u"change" ? changeProduct(made.product, typed)
                            : record(step, count, typed);
        // An answer that is left over means that the question wasn't asked. Only a Yes that was
        // used makes the granulate take the new lot.
        const bool isOfNewLot = answers.isEmpty() && answer == VarnekLan::Yes;
        answers.clear();
        // Relies on the newest record having the greatest Id. The clock is frozen, so the stamp
        // taken next is that of the record.
        made.id = rows(u"SELECT MAX(Id) FROM z9tspr WHERE MachDate LIKE 'IM04%'"_s);
        made.stamp = VarnekUtiCommon::GetNowStamp();
        made.count = step == u"counted" ? 2 : step == u"change" ? 0 : count;
        made.weight.clear();
        made.granulate.clear();
        made.formerLot.clear();
        if (step == u"good" || step == u"change") {
            // With nothing typed, the same product goes on with lotAfter(); after a change to the
            // other product the lot copied from the last pieces remains.
            made.lot = !typed.isEmpty() ? typed : last && !isOther ? lotAfter(*last) : made.lot;
            made.granulate = isOfNewLot || isOther ? QList<Granulate>{{made.lot}} : granulateFor(made);
            // A message is accepted only where the granulate would go on with another lot than
            // that of the pieces.
            EXPECT_TRUE(told.isEmpty() || granulateFor(made).first().lot != made.lot)
                << history() << typed.toStdString() << made.text().toStdString();
        } else {
            made.of = std::exchange(made.product, step == u"rework" ? u"REWORK"_s : u"SCRAP"_s);
        }
        if (step == u"counted")
            made.colour = made.lot = made.of = QString();
        // Appending keeps the order by time, because no correction moves a record into the future.
        // From here on the pointer to the last good pieces may be invalid.
        model << made;
        done.last() += u' ' + typed;
    }
    void correctAtRandom(const QString &step, const QString &lot, const QString &product, double count) {
        const bool isOfTwo = step.endsWith(u"two");
        QList<Made *> chosen;
        // Picks among the five newest records, or takes the oldest if there are fewer. For two,
        // both picks may hit the same record, and then only that one is corrected.
        for (const int back : {below(5), isOfTwo ? below(5) : 0}) {
            Made *made = &model[std::max(0, int(model.size()) - 1 - back)];
            if (!chosen.contains(made) && (chosen.isEmpty() || isOfTwo))
                chosen << made;
        }
        // The pointers lead into one contiguous list sorted by time, so sorting by address puts
        // the earliest first.
        std::ranges::sort(chosen);
        Made &made = *chosen.first();
        done.last() += u" %1 %2 %3"_s.arg(made.id.mid(8, 9), product, lot);
        // Counted scrap takes its lot from good pieces before it; without these there is nothing
        // to expect.
        if (std::ranges::any_of(chosen,
                                [&](const Made *one) { return one->lot.isEmpty() && !goodBefore(one); }))
            return;
        if (step == u"granulate") {
            // Goes on only with good pieces that have granulate, or with scrap that has none. The
            // first material is then the granulate of the former, or the pieces that the latter
            // was made of.
            if (made.lot.isEmpty() || made.isGood() == made.granulate.isEmpty())
                return;
            correctMaterial(made, lot);
            (made.isGood() ? made.granulate.first().lot : made.lot) = lot;
        } else if (step == u"another lot" || step.startsWith(u"entered")) {
            if (made.isGood())
                enterGranulateAtRandom(step, made, lot);
        } else {
            correctPieces(step, chosen, lot, product, count);
        }
    }
    void enterGranulateAtRandom(const QString &step, Made &made, const QString &lot) {
        const int former = below(int(made.granulate.size()));
        // In place of what it has deleted or will, it is what the pieces need; else more for them alone.
        const bool isUsual =
            step != u"another lot" && made.count != 0 && made.granulate[former].entered == 0 && below(2) == 0;
        const auto remove = [&] {
            deleteGranulate(made, former);
            made.granulate.removeAt(former);
        };
        // Deleting before or after the entry matters for the proposed lot: it is that of the last
        // granulate still there, or that of the pieces if none is left. The new one is added at
        // the end, so the index stays valid for the later deletion.
        if (step == u"entered anew")
            remove();
        const QString typed = below(2) == 0 ? lot : QString();
        const QString usual = made.granulate.isEmpty() ? made.lot : made.granulate.last().lot;
        // Small, but it survives the rounding to six places in is().
        constexpr double more = 0.0003;
        enterGranulate(made, isUsual ? made.needed() : more, typed);
        made.granulate << Granulate{typed.isEmpty() ? usual : typed, isUsual ? 0 : more};
        if (step == u"entered before")
            remove();
        done.last() += typed.isEmpty() ? u" (none)"_s : QString();
    }
    void correctPieces(const QString &step, const QList<Made *> &chosen, const QString &lot,
                       const QString &product, double count) {
        Made &made = *chosen.first();
        const bool areGood = std::ranges::all_of(chosen, &Made::isGood);
        const auto isIt = [&](const Made *one) { return one->product == product; };
        // Of several, the order that is shown would be all that is left to take over.
        const bool changesNothing = step.startsWith(u"lot") ? !areGood : std::ranges::all_of(chosen, isIt);
        if (step.endsWith(u"two") && changesNothing)
            return;
        if (step == u"typed again" && made.count == 0) // it was no quantity
            return;
        select(chosen);
        if (step == u"typed again")
            return typeAgain(made, count);
        if (step == u"time") {
            // Moves the record by -200 to 99 seconds. A stamp that is taken, its own included, or
            // that lies in the future is given up, because typeAgain() finds a record by its
            // stamp.
            const QString stamp = VarnekUtiCommon::StampAfter(made.stamp, below(300) - 200);
            const bool isFree = std::ranges::find(model, stamp, &Made::stamp) == model.end();
            if (!isFree || stamp > VarnekUtiCommon::GetNowStamp())
                return;
            write(u"txtTime"_s, VarnekUtiCommon::StampToTimeText(made.stamp = stamp));
        }
        if (step == u"quantity")
            write(u"txtQ"_s, QString::number(made.count = count), 0);
        if (step.startsWith(u"lot") && areGood) {
            showField(Lot);
            write(u"txtF"_s, lot);
            for (Made *one : chosen)
                takeLot(*one, lot);
        }
        if (step == u"colour" && areGood) {
            // The model changes first, and the window is then given the colour that was drawn for
            // it.
            takeColour(made, oneOf({u"black"_s, u"blue"_s, u"grey"_s}));
            chooseColour(made.colour);
        }
        if (step == u"weight" && areGood) {
            showField(Weight);
            write(u"txtF"_s, made.weight = u"0.5"_s);
        }
        // For "lot and product" this has to come after the lot, since takeLot() looks for scrap of
        // the product that the pieces still have.
        if (step.contains(u"product")) {
            write(u"txtProductId"_s, product);
            for (Made *one : chosen)
                become(*one, product);
        }
        press(step == u"deletion" ? u"cmdDelete"_s : u"cmdModify"_s);
        // The id is copied, because made refers to an element of the list that is being changed.
        if (step == u"deletion")
            model.removeIf([id = made.id](const Made &one) { return one.id == id; });
        // A new time may have changed the order that goodBefore() and badPiecesOf() rely on.
        std::ranges::sort(model, &Made::isBefore);
    }
    // As people do who may not change a quantity. It stays what it was.
    void typeAgain(Made &made, double count) {
        if (const Made *last = made.lot.isEmpty() ? goodBefore(&made) : nullptr)
            std::tie(made.lot, made.colour, made.of) = std::tie(last->lot, last->colour, last->product);
        press(u"cmdDelete"_s);
        write(u"txtQ"_s, QString::number(made.count = count), 0);
        willType(QStringList(3)); // what is proposed
        press(u"cmdInsert"_s);
        watch.stop();
        // The Id is read anew by the stamp, which has stayed the same. The new record has never
        // been good, so nothing of a former state may come back later.
        made.id = rows(u"SELECT Id FROM z9tspr WHERE MachDate='IM04%1'"_s.arg(made.stamp));
        made.formerLot.clear();
        made.formerGranulate.clear();
        if (!made.isGood()) // what they weighed as good ones is gone
            made.weight.clear();
    }
    std::string history() const {
        return (done.join(u", "_s) + u'\n' + told.join(u'|').right(500)).toStdString();
    }

    const QString ordered = rows(u"SELECT Id_Prod FROM z9macs WHERE Id='IM04'"_s);
    std::mt19937 random{seedOr(1)};
    QList<Made> model; // by time
    QStringList done;
    frmIO materials;
    ui::Form caller{u"frmTimeProduct"_s};
};

} // namespace

TEST_F(RandomLotsTest, CorrectedPiecesAreAsIfRecordedSoAtOnce) {
    const QStringList records = u"good,good,good,scrap,rework,counted,change"_s.split(u',');
    // "product" stands here twice and so is drawn twice as often.
    const QStringList corrections =
        u"lot,time,lot of two,colour,weight,quantity,product,product,granulate,lot and product,deletion,"
        "product of two,another lot,entered anew,entered before,typed again"_s.split(u',');
    for (int i = 0; i < 40 && !HasFailure(); ++i) {
        // At least two seconds pass, so no two steps record at the same stamp.
        clockwork::step((2 + below(60)) * 1000);
        const QString step = model.isEmpty() ? u"good"_s : oneOf(records + corrections);
        // The entry shows the lot of one of the two: only another one is a change.
        const QString lot = step == u"lot of two" ? u"T-%1"_s.arg(i) : oneOf(lots);
        const QString product = oneOf({u"HOUS150"_s, u"HOUS100"_s, u"SCRAP"_s, u"REWORK"_s});
        const double count = 1 + below(9);
        // Must come before the step is played, which appends its details to the last entry.
        done << step;
        if (records.contains(step))
            recordAtRandom(step, lot, count);
        else
            correctAtRandom(step, lot, product, count);
        // Compares all records and not just the corrected one, so that an unwanted change to
        // another one is found too.
        for (const Made &one : std::as_const(model))
            EXPECT_EQ(is(one), one.text()) << one.id.toStdString() << ": " << history();
    }
}
