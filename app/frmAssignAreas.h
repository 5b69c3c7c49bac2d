// Puts a machine into areas, an area below others, or what an area holds into another one: the user ticks
// them in the tree.
#pragma once
#include "app/screens.h"
#include "data/area/assignments.h"
#include "platform/ui/ImageList.h"
#include "platform/ui/Label.h"
#include "platform/ui/Tree.h"

class frmAssignAreas : public Window {
    Q_OBJECT
public:
    frmAssignAreas();

    // From now on the menus of machines and areas lead here. Once at the start of the program.
    static void plugIn();

    void ShowIt(ui::Form *returnTo, const Screens::AreaChoice &choice);

private:
    void describe();
    QString question() const;
    QStringList unsuitable() const;
    void checked(const ui::TreeNode *node);
    modMain::Choice chosenAreas() const;
    void accept();

    // In a transaction.
    bool AssignProcessToAreas(const modMain::Choice &areas, QString &error) const;
    bool MoveAreaToAreas(const modMain::Choice &areas, QString &error) const;
    bool MoveAreaContentToArea(const QString &area, QString &error) const;

    ui::Label *lblTitle = nullptr;
    ui::Label *lblDescription = nullptr;
    ui::Tree *treMain = nullptr;
    ui::ImageList *iml1 = nullptr;
    TarskButton *cmdCancel = nullptr;
    TarskButton *cmdAccept = nullptr;

    Screens::AreaChoice m_choice;
};
