// Messages that don't wait to be looked for: a small window over the others, until somebody has seen them. It
// never takes the keyboard from somebody who types.
#pragma once
#include "core/ui/RecordColumns.h"
#include "core/ui/Window.h"
#include "data/record/Regi.h"
#include "platform/ui/ComboBox.h"
#include "platform/ui/FlexGrid.h"
#include "platform/ui/ScrollBar.h"
#include "platform/ui/TextBox.h"

class frmPopUp : public PopUpWindow {
    Q_OBJECT
public:
    frmPopUp();
    static void plugIn(); // once at the start of the program

    void ShowIt(const QList<Regi> &messages);

protected:
    void closeBoxPressed() override { leave(); }
    bool event(QEvent *event) override;

private:
    void describe();
    void appear();
    void standOver(ui::Form *screen);
    void followScreen();
    void leave();

    RecordColumns<Regi> columns() const;
    void fill();
    void showTicks();
    void pressed(int row, int column);
    void chooseOnly(int row);
    void tick(int firstRow, int lastRow);
    void tickAll();
    QList<Regi> ticked() const;
    const Regi *onlyTicked() const; // nullptr after telling to choose one
    void takeOut(const QStringList &ids);

    void markViewed();
    void snooze();
    void forward();
    void openMessage();

    ui::FlexGrid *mshPopUp; // the last column holds the ticks
    ui::ScrollBar *scrVert, *scrHoriz;
    ui::TextBox *txtDescription;
    ui::ComboBox *cmbPeriods;
    TarskButton *cmdIcon, *cmdViewed, *cmdSnooze, *cmdGoTo, *cmdShare;

    QList<Regi> m_messages; // row 1 shows the first one
    QSet<QString> m_ticked; // ids
    QString m_current;      // the one that can be read
    bool m_gaveWay = false; // to a question
};
