// Cards: a task between its neighbours, with its picture and the answers beside it.
#include "app/frmViewImgFullScreen.h"
#include "app/gridColors.h"
#include "core/common/modCommon.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/colors.h"
#include "graphics/Graph.h"
#include "inspections/frmAutoCont.h"

using namespace Qt::StringLiterals;

// Green is done. What is to do has a colour only when it is late.
static int cardColor(const ListedTask &row) {
    // The role counts only while the status is Pending. A pending task with role ORANGE gets that
    // colour, one with a role other than RED or ORANGE gets the button colour, and an answered
    // task shows its state colour however late it was.
    const bool isLate = row.colorRole == modCommon::RED || row.colorRole == modCommon::ORANGE;
    if (row.control.Status == Ctrl::Pending)
        return modCommon::PresentColor(isLate ? row.colorRole : modCommon::BUTTON);
    return modMain::AutocontrolStateColours(row.control.Status, 0).back;
}

// A range test, so it needs the status numbers of the answers to stay together between Done and
// Marked3.
static bool isAnswered(const Ctrl &control) {
    return control.Status >= Ctrl::Done && control.Status <= Ctrl::Marked3;
}

void frmAutoCont::FillTaskCards() {
    const int row = currentRow();
    // Slots 1 to 3 are the rows around the current one: with row 5 they show 4, 5 and 6, while
    // slot 0 shows row 5 itself.
    for (const int slot : {0, 1, 3, 2}) {
        const int shown = slot == 0 ? row : row + slot - 2;
        // The test of row itself is needed: with no task chosen, slot 3 would come to 0 + 3 - 2 =
        // 1 and show the first task as a neighbour.
        row > 0 && shown > 0 && shown <= m_tasks.size() ? fillCard(slot, shown) : clearCard(slot);
    }
    const bool arrows = m_view == SingleView;
    cmdUp->setVisible(arrows && row > 1);
    cmdDown->setVisible(arrows && row > 0 && row < m_tasks.size());
    ShowCardStatus();
}

void frmAutoCont::fillCard(int slot, int row) {
    const ListedTask &task = listed(row);
    const QString name = task.task->DescByLang(program().person.Lang).trimmed();
    const QString comment = task.task->Comment.trimmed();
    const QString due = modCommon::DateToShortText(VarnekUtiCommon::StampToDate(task.due()));
    TaskCard *card = txtDescAndComment(slot);
    // Slot 0 belongs to the list view, slots 1 and 3 to the card view. The visibility of slot 2 is
    // left as it is, here and in clearCard.
    if (slot != 2)
        card->setVisible(m_view == (slot == 0 ? ListView : CardView));
    card->setText(u"(%1/%2) "_s.arg(row).arg(m_tasks.size()) + name +
                  (name.isEmpty() || comment.isEmpty() ? QString() : u"\r\n"_s) + comment);
    // The machine is added only when the filter names none, because the tasks may then belong to
    // different machines.
    card->setState(VarnekLan::TranslateText(u"AutoContSt_%1"_s.arg(task.control.Status)) +
                   (chosenMachine().isEmpty() ? u"   "_s + task.machine() : QString()));
    card->setSign(slot == 1 ? IC_Up : slot == 3 ? IC_Down : IC_None);
    card->setTime(slot == 1 || slot == 3 ? due : QString());
    card->setBackColor(cardColor(task));
    if (slot == 0)
        return;
    if (slot == 2) {
        txtScheduled->setText(due);
        for (ui::Widget *time : std::initializer_list<ui::Widget *>{lblScheduled, txtScheduled})
            time->setVisible(m_view != ListView);
        txtScheduled->setBackColor(cardColor(task));
        // The contrast is worked out from the back colour, so that must be set before; the label
        // then takes over the result.
        modGUI_Uti::SetContrastForeColor(txtScheduled);
        lblScheduled->setForeColor(txtScheduled->foreColor());
    }
    ShowTaskImage(slot, row);
}

void frmAutoCont::clearCard(int slot) {
    TaskCard *card = txtDescAndComment(slot);
    if (slot != 2)
        card->hide(); // there is no task before the first one, and none behind the last
    // The middle card is not hidden, so it is the one that tells why an empty list is empty.
    card->setText(slot == 2 && m_tasks.isEmpty() ? mshAuto->emptyText() : QString());
    card->setState({});
    card->setTime({});
    card->setBackColor(modCommon::PresentColor(modCommon::GREY_DARK));
    // There are picture boxes for slots 1 to 3 only.
    if (slot != 0)
        picRow(slot)->hide();
    if (slot != 2)
        return;
    txtScheduled->setText({});
    for (ui::Widget *time : std::initializer_list<ui::Widget *>{lblScheduled, txtScheduled})
        time->hide();
}

void frmAutoCont::ClearAllCards() {
    for (const int slot : {0, 1, 2, 3})
        clearCard(slot);
    for (TarskButton *arrow : {cmdUp, cmdDown})
        arrow->hide();
    ShowCardStatus();
}

// --- Pictures

QString frmAutoCont::pictureOf(const Caut &task) const {
    return task.Img.isEmpty() ? QString() : modCommon::JoinKeyParts(u"CAut"_s, task.Id, task.Img);
}

void frmAutoCont::ShowTaskImage(int slot, int row) {
    ui::PictureBox *box = picRow(slot);
    const QString name = row > 0 && row <= m_tasks.size() ? pictureOf(*listed(row).task) : QString();
    box->setVisible(!name.isEmpty());
    txtDescAndComment(slot)->update(); // its text takes the room
    // Asking for visibility is not enough while a parent is hidden, so the box is asked again
    // before anything is drawn.
    if (name.isEmpty() || !box->isVisible())
        return;
    const Caut &task = *listed(row).task;
    box->setBackColor(
        modCommon::PresentColor(slot == 2 ? modCommon::BUTTON : modCommon::PAPER)); // as the card
    Graph graph(box);
    graph.GraphClear();
    const QPixmap *picture = m_pictures.find(name);
    // No pointer means there is nothing to draw yet and the box stays blank; a null picture means
    // that the file is missing, and its name is shown instead.
    if (!picture)
        return;
    if (picture->isNull())
        box->drawText(0, 0, VarnekLan::TranslateText(u"FileNotFound"_s) + u"\r\n"_s + task.Img);
    else
        graph.drawImage(*picture, task.ImgWidth > 0 ? task.ImgWidth : picture->width(),
                        task.ImgHeight > 0 ? task.ImgHeight : picture->height());
}

void frmAutoCont::showFullScreen(int row) {
    if (row < 1 || row > m_tasks.size())
        return;
    const Caut &task = *listed(row).task;
    const QPixmap *picture = m_pictures.find(pictureOf(task));
    if (picture && !picture->isNull())
        the<frmViewImgFullScreen>().showPicture(*picture, task.ImgWidth, task.ImgHeight);
}

// --- Answers

// A task to do offers all of them; an answered one shows its own.
void frmAutoCont::ShowCardStatus() {
    // Setting the ticks below can raise the same event as a press; answerPressed returns at once
    // while this flag is set.
    const ScopedValue showing(m_isShowing, true);
    const bool hasTask = currentRow() > 0 && currentRow() <= m_tasks.size();
    const Ctrl control = hasTask ? listed(currentRow()).control : Ctrl();
    for (AnswerBox *answer : chkStatus) {
        const bool isGiven = hasTask && control.Status == answer->index();
        // This decides the colour only. With status 3, box 3 is ticked and coloured and boxes 1
        // and 2 are plain, yet all stay enabled so that the answer can still be changed.
        const bool isOffered = hasTask && (isGiven || !isAnswered(control));
        answer->setValue(isGiven ? ui::CheckTicked : ui::CheckClear);
        answer->setBackColor(isOffered ? modMain::AutocontrolStateColours(answer->index(), 0).back
                                       : modCommon::PresentColor(modCommon::BUTTON));
        answer->setEnabled(hasTask);
    }
}
