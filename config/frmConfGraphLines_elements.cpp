// Drawing, choosing and moving what stands on the picture.
#include "app/frmEnterNumber.h"
#include "comm/CommPort.h"
#include "config/frmConfGraphLines.h"
#include "core/common/leadingNumber.h"
#include "core/common/modCommon.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/colors.h"
#include "core/ui/lists.h"

using namespace Qt::StringLiterals;

// The four position boxes just note that something was typed; the element changes when
// applyPosition runs, on leaving a box or pressing on the picture. Repainting goes through
// showElements, so boxes and ticks are brought up to date along with the drawing.
void frmConfGraphLines::connectElements() {
    connect(picMain, &ui::PictureBox::painted, this, &frmConfGraphLines::showElements);
    connect(picMain, &ui::Widget::mousePressed, this, [this](int, int, double x, double y) {
        canvasPressed({x, y});
    });
    // The index of a button is the value of its Tool, so the two orders have to agree.
    for (TarskButton *button : lblButton)
        connect(button, &TarskButton::clicked, this, [this, button] { chooseTool(Tool(button->index())); });
    connect(cmdDelete, &TarskButton::clicked, this, &frmConfGraphLines::deleteSelected);
    connect(chkTextMiddleShow, &ui::Widget::clicked, this, [this] {
        // With several elements chosen, the tick counts for the first one, the same whose state it
        // shows.
        GraphObject *element = selected();
        if (m_isFilling || !element)
            return;
        element->TextMiddleShow = chkTextMiddleShow->isTicked();
        markChanged();
    });
    for (const auto &[box, name] :
         {std::pair{txtX, u"X"_s}, {txtY, u"Y"_s}, {txtW, u"W"_s}, {txtH, u"H"_s}}) {
        connect(box, &ui::TextBox::changed, this, [this] {
            if (m_isFilling)
                return;
            m_isPositionTyped = true;
            markChanged();
        });
        connect(box, &ui::Widget::gotFocus, this, [box] { VarnekUti::SelectAllText(box); });
        connect(box, &ui::Widget::lostFocus, this, &frmConfGraphLines::applyPosition);
        connect(box, &ui::Widget::clicked, this, [box, name] {
            modGUI_Uti::ShowInputKeyboard(box, {.type = VarnekUtiCommon::DigitsValue, .fieldName = name});
        });
    }
}

// --- On the screen

// A machine takes as much room as in the main window, where it tells its order, times and state, too.
void frmConfGraphLines::draw() {
    // The order is that of the layers: background, elements, and on top the corner that waits for
    // its opposite. Tasks get the background alone.
    m_graph.startDrawing();
    drawBackground();
    if (!isOfArea())
        return;
    constexpr int linesOfMachine = 4;
    for (int i = 0; i < int(m_graph.GraphCollection().size()); ++i) {
        GraphObject &element = m_graph.GraphObj(i);
        if (element.ObjType != GraphObject::Machine)
            continue;
        element.BandLines = linesOfMachine;
        element.Colour = modCommon::PresentColor(modCommon::GREY_DARK);
    }
    m_graph.GraphDrawCollection(true);
    if (m_first)
        drawCross(*m_first);
}

// Green with a dark edge: it is seen on any photo.
void frmConfGraphLines::drawCross(QPointF at) {
    const double length = picMain->em() * 0.7;
    const int usual = picMain->drawWidth();
    // The dark cross must come first, as the green one is laid over it. With a usual width of 1
    // the dark stroke is 5 wide and the green one 2, which leaves an edge of 1.5 on both sides;
    // the dark arms are longer by the same 1.5.
    for (const auto &[width, edge, color] :
         {std::tuple{usual * 5, 1.5 * usual, modCommon::BLACK}, {usual * 2, 0.0, modCommon::GREEN}}) {
        const double arm = length + edge;
        picMain->setDrawWidth(width);
        picMain->drawLine(at.x() - arm, at.y(), at.x() + arm, at.y(), modCommon::PresentColor(color));
        picMain->drawLine(at.x(), at.y() - arm, at.x(), at.y() + arm, modCommon::PresentColor(color));
    }
    // The elements are drawn on the same box, and a width left behind would thicken their lines.
    picMain->setDrawWidth(usual);
}

void frmConfGraphLines::showElements() {
    draw();
    if (!isOfArea())
        return;
    showPosition();
    showTextMiddle();
    QSet<QString> drawn;
    for (const GraphObject &object : m_graph.GraphCollection())
        drawn.insert(object.Id.toUpper());
    // Goes through all machines and not just those drawn, so that a deleted one loses its tick.
    // Machine "M07" in area "HALL" is looked for as "HALL-M07", in capitals on both sides.
    for (const QString &machine : std::as_const(m_machines))
        cmbMachine->setTicked(machine, drawn.contains((m_opening.ids.first() + u'-' + machine).toUpper()));
}

// A corner that is set already is completed with the new tool.
void frmConfGraphLines::chooseTool(Tool tool) {
    m_tool = tool;
    for (TarskButton *button : lblButton) {
        button->setBackColor(modCommon::PresentColor(modCommon::BUTTON));
        modGUI_Uti::SetContrastForeColor(button);
        button->setChosen(button->index() == tool);
    }
}

// --- Drawing new ones

void frmConfGraphLines::canvasPressed(QPointF at) {
    if (!isOfArea())
        return;
    // What was typed belongs to the element chosen until now, so it has to be applied before this
    // press chooses another.
    applyPosition();
    // An open corner comes first: the opposite one may then lie on an existing element without
    // choosing it. Next comes the element under the press, whatever the tool, and a press on free
    // ground starts something new.
    if (m_first)
        finishBox(at);
    else if (const QString id = m_graph.GraphGetObjectId(at.x(), at.y()); !id.isEmpty())
        m_graph.GraphSelObject(id);
    else if (m_tool == TextWriting)
        writeText(at);
    else
        m_first = QPointF(ui::rounded(at.x()), ui::rounded(at.y()));
    showElements();
}

void frmConfGraphLines::finishBox(QPointF at) {
    // A copy, because m_first is emptied below while its value is still needed.
    const QPointF first = *m_first;
    // Normalized, so that a box can be drawn from any of its corners.
    const QRectF box = QRectF(first, QPointF(ui::rounded(at.x()), ui::rounded(at.y()))).normalized();
    // Gloves press twice, and a flat box would show nothing: the other corner is still to come.
    if ((at - first).manhattanLength() < picMain->em() / 2 ||
        (m_tool == MachineBox && !hasRoom(GraphObject::Machine, box.width(), box.height())))
        return;
    // Not earlier: a press refused above leaves the first corner open. With an em of 16, a second
    // press 3 to the right and 4 down is 7 away, less than 8, and is ignored.
    m_first.reset();
    switch (m_tool) {
    case MachineBox:
        addMachine(box);
        break;
    case StraightLine: {
        GraphObject line;
        line.Id = modCommon::MakeUniqueName(program().device.CurrentDeviceId);
        line.ObjType = GraphObject::DrawnLine;
        line.GraType = GraphObject::Straight;
        // A line takes the points as they were pressed and not the box. From (10,50) to (60,20) it
        // rises; the corners of the box, (10,20) and (60,50), would make it fall.
        add(std::move(line), first, at);
        break;
    }
    case Selection:
        selectWithin(box);
        break;
    case TextWriting:
        // Reached when a corner was set with another tool and text was chosen after that. This
        // press just drops the corner.
        break;
    }
}

void frmConfGraphLines::addMachine(const QRectF &box) {
    // m_machines and the list have the same order, so one index serves for both.
    const int chosen = cmbMachine->listIndex();
    if (chosen < 0 || chosen >= m_machines.size())
        return;
    GraphObject machine;
    machine.Id = m_opening.ids.first() + u'-' + m_machines[chosen];
    // A machine stands on a picture once. Elements are chosen and deleted by their Id, and two
    // with the same one couldn't be told apart.
    const bool isThere = std::ranges::any_of(m_graph.GraphCollection(), [&](const GraphObject &object) {
        return object.Id.compare(machine.Id, Qt::CaseInsensitive) == 0;
    });
    if (isThere) {
        VarnekLan::ShowMessage(u"REPE"_s, VarnekLan::TranslateText(u"AMachineLine"_s));
        return;
    }
    machine.ObjType = GraphObject::Machine;
    machine.GraType = GraphObject::Tile;
    machine.TextTop = cmbMachine->list(chosen);
    add(std::move(machine), box.topLeft(), box.bottomRight());
}

void frmConfGraphLines::writeText(QPointF at) {
    const QString title = VarnekLan::TranslateText(u"lblDrawText"_s);
    QString written =
        the<frmEnterNumber>()
            .InputForm({.prompt = title + u':', .title = title, .type = VarnekUtiCommon::FreeTextValue})
            .text;
    if (written.isEmpty())
        return;
    // A tab is refused here as well, besides the characters that CommPort forbids.
    if (CommPort::ForbiddenChars(written) || written.contains(u'\t')) {
        VarnekLan::ShowMessage(u"22"_s, title,
                               VarnekLan::TranslateText(u"IncorrectCharacter"_s) +
                                   CommPort::ForbiddenChars_String());
        return;
    }
    constexpr int longest = 99;
    if (written.size() > longest)
        written = written.left(longest - 2) + u"..."_s;
    GraphObject text;
    text.Id = modCommon::MakeUniqueName(program().device.CurrentDeviceId);
    text.ObjType = GraphObject::FreeText;
    text.GraType = GraphObject::TextsOnly;
    text.TextTop = written;
    // A text is written one line below its corner, and takes nine tenths of its box.
    constexpr double room = 0.88;
    // The corner is raised by one line so that the text comes out where the press was. A text 176
    // pixels wide gets a box of 200, and nine tenths of that are 180, enough for it.
    const QPointF corner = at - QPointF(0, picMain->textHeight(u"0"_s));
    add(std::move(text), corner, at + QPointF(picMain->textWidth(written) / room, 0));
}

void frmConfGraphLines::add(GraphObject element, QPointF first, QPointF second) {
    // Kept apart because the element is moved away before its Id is needed for choosing it. The
    // coordinates given here are pixels, whereas those read from the collection are shares of the
    // picture's width and height.
    const QString id = element.Id;
    element.setCoord(0, {first.x(), first.y()});
    element.setCoord(1, {second.x(), second.y()});
    m_graph.GraphAddObject(std::move(element), Graph::Pixels);
    m_graph.GraphSelObject(id);
    markChanged();
}

// --- Those that are chosen

void frmConfGraphLines::selectWithin(const QRectF &box) {
    for (int i = 0; i < int(m_graph.GraphCollection().size()); ++i) {
        GraphObject &object = m_graph.GraphObj(i);
        const double line = object.ObjType == GraphObject::FreeText ? picMain->textHeight(u"0"_s) : 0;
        // Sets the mark for each element, so those outside the box lose it. For a text the box is
        // shifted up rather than the text down: with lines of 20, a box from 100 to 200 is
        // compared as 80 to 180, and a corner at 90, whose text is seen at 110, lies within.
        object.Selected = object.SelectByRect(box.left(), box.top() - line, box.right(), box.bottom() - line);
    }
}

// First means first in the collection. Position boxes and tick go by this one, while deleting and
// the arrows take all that are chosen. Get the pointer anew after adding or deleting an element.
GraphObject *frmConfGraphLines::selected() {
    const auto &objects = m_graph.GraphCollection();
    const auto first =
        std::ranges::find_if(objects, [](const GraphObject &object) { return object.Selected; });
    return first == objects.end() ? nullptr : &m_graph.GraphObj(int(first - objects.begin()));
}

void frmConfGraphLines::deleteSelected() {
    while (const GraphObject *element = selected()) {
        // The Id is copied, since the element that holds it goes away during the call. Searching
        // again each time avoids indexes that shift with every deletion.
        m_graph.GraphDelObject(QString(element->Id));
        markChanged();
    }
    showElements();
}

// By whole pixels.
void frmConfGraphLines::moveSelected(int right, int down) {
    // Rounds first and then moves: on a picture 800 wide, 0.503 is 402.4, becomes 402, and one
    // step to the right gives 403, stored as 0.50375.
    const auto moved = [&](const GraphPoint &point) {
        return GraphPoint{(ui::rounded(point.X * picMain->width()) + right) / double(picMain->width()),
                          (ui::rounded(point.Y * picMain->height()) + down) / double(picMain->height())};
    };
    for (int i = 0; i < int(m_graph.GraphCollection().size()); ++i) {
        GraphObject &object = m_graph.GraphObj(i);
        // Ends at the first corner the element doesn't have.
        for (int corner = 0; object.Selected && object.Coord(corner); ++corner) {
            object.setCoord(corner, moved(*object.Coord(corner)));
            markChanged();
        }
    }
    showElements();
}

// What somebody has typed stays until it is applied.
void frmConfGraphLines::showPosition() {
    if (m_isPositionTyped)
        return;
    const ScopedValue filling(m_isFilling, true);
    const GraphObject *element = selected();
    const GraphPoint first = element && element->Coord(0) ? *element->Coord(0) : GraphPoint();
    // An element with a single corner shows a width and height of 0. A line drawn to the left or
    // upwards shows negative ones.
    const GraphPoint second = element && element->Coord(1) ? *element->Coord(1) : first;
    const auto show = [](ui::TextBox *box, double pixels) {
        box->setText(QString::number(ui::rounded(pixels)));
    };
    show(txtX, first.X * picMain->width());
    show(txtY, first.Y * picMain->height());
    show(txtW, (second.X - first.X) * picMain->width());
    show(txtH, (second.Y - first.Y) * picMain->height());
}

// Only what was typed: the boxes show whole pixels, and the element may stand between them.
void frmConfGraphLines::applyPosition() {
    // The mark is cleared before showElements, as showPosition leaves the boxes alone while it is
    // set. That way refused values give way to the real ones.
    if (!std::exchange(m_isPositionTyped, false))
        return;
    const auto typed = [](const ui::TextBox *box, double size) { return leadingNumber(box->text()) / size; };
    GraphObject *element = selected();
    if (element && hasRoom(element->ObjType, leadingNumber(txtW->text()), leadingNumber(txtH->text()))) {
        // Once something was typed, all four boxes count. The second corner is reckoned from the
        // new first one: X 100 and W 50 on a width of 800 give 0.125 and 0.1875, so changing X
        // alone moves the element without stretching it.
        const GraphPoint first{typed(txtX, picMain->width()), typed(txtY, picMain->height())};
        element->setCoord(0, first);
        if (element->Coord(1))
            element->setCoord(
                1, {first.X + typed(txtW, picMain->width()), first.Y + typed(txtH, picMain->height())});
    }
    showElements();
}

// A text stands above its box, which has no height.
bool frmConfGraphLines::hasRoom(int kind, double width, double height) const {
    // Holds for drawn machines and for typed sizes alike. With an em of 16 a machine needs 8 by 8,
    // a text a width of 8, and a line nothing, so its negative sizes pass.
    const double least = picMain->em() / 2;
    return kind == GraphObject::DrawnLine ||
           (width >= least && (kind == GraphObject::FreeText || height >= least));
}

void frmConfGraphLines::showTextMiddle() {
    const ScopedValue filling(m_isFilling, true);
    const GraphObject *element = selected();
    const bool isMachine = element && element->ObjType == GraphObject::Machine;
    chkTextMiddleShow->setEnabled(isMachine);
    chkTextMiddleShow->setValue(isMachine && element->TextMiddleShow ? ui::CheckTicked : ui::CheckClear);
}

// --- Keys

// Arrows move the chosen elements, unless somebody types.
void frmConfGraphLines::keyDown(int &code) {
    const auto command = VarnekUti::KeyCodeToCommand(code);
    const bool moves = isOfArea() && selected() && !dynamic_cast<ui::TextBox *>(activeControl());
    switch (command) {
    case VarnekUti::CommandF5:
        m_first.reset();
        showElements();
        break;
    case VarnekUti::CommandLeft:
    case VarnekUti::CommandRight:
    case VarnekUti::CommandUp:
    case VarnekUti::CommandDown:
        // Leaves without clearing the code, so that the arrow still moves the cursor in a text
        // box.
        if (!moves)
            return;
        // Each difference is 1, 0 or -1: right and down count up, since Y grows downwards.
        moveSelected((command == VarnekUti::CommandRight) - (command == VarnekUti::CommandLeft),
                     (command == VarnekUti::CommandDown) - (command == VarnekUti::CommandUp));
        break;
    case VarnekUti::CommandF1:
        if (headerActions().showHelp)
            headerActions().showHelp(find<TarskButton>(u"graHelp"_s)->tag());
        break;
    case VarnekUti::CommandEscape:
        cancel();
        break;
    default:
        return;
    }
    // Tells the caller that the key is used up. Keys not handled here have returned before and
    // keep their code.
    code = 0;
}
