// The way to all configuration windows, in cards by theme. Its foot belongs to everybody: the login, this
// terminal, the program.
#pragma once
#include "core/ui/Window.h"
#include "platform/ui/Label.h"
#include "platform/ui/Shape.h"

class frmConf : public Window {
    Q_OBJECT
public:
    frmConf();

    // The main window opens it from now on. Once at the start of the program.
    static void plugIn();

    // Offers what the person who is logged on may configure.
    void ShowIt(ui::Form *returnTo);

    // --- The screens, by their numbers, which begin with 1
    struct Screen {
        const char *name; // a text key; the screen's title shows the same
        int icon;
        int role; // who may open it
        void (*open)(ui::Form *returnTo);
    };
    static const Screen &screen(int number);
    static void open(int number, ui::Form *returnTo);

private:
    void describe();
    void connectCommands();
    void applyRights();
    void activate();

    void findByName();
    void openSync();
    void switchSingleSignOn();
    void exitProgram();

    ui::Label *lblTitle = nullptr;
    ui::Label *lblStatus = nullptr;
    ui::ControlArray<ui::Shape> shaGroup;
    ui::ControlArray<ui::Label> lblGroup;
    ui::ControlArray<TarskButton> cmdScreen; // by the numbers of the screens
    TarskButton *cmdConfigure = nullptr;
    TarskButton *cmdConfWizard = nullptr;
    TarskButton *cmdClose = nullptr;
    TarskButton *cmdChangePass = nullptr;
    TarskButton *cmdSSO = nullptr;
    TarskButton *cmdConfOptions = nullptr;
    TarskButton *cmdSync = nullptr;
    TarskButton *cmdAbout = nullptr;
    TarskButton *cmdExit = nullptr;
};
