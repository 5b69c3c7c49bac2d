// Pages of the web server, and the dashboard of a machine.
#include "app/frmMain.h"

using namespace Qt::StringLiterals;

void frmMain::ShowDashboard() {}
void frmMain::hideDashboard() {}
void frmMain::showWebTab(int) {}
void frmMain::pagePressed() {}
