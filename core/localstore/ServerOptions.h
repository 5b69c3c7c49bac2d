// Which servers this terminal turns to: the installation's options tell, and the machine's settings stand in
// for what they lack.
#pragma once
#include <QString>

namespace modGUI_Uti {

// The server whose central directory tells where companies have their databases.
struct MainServer {
    QString host;
    int port = 0;
    QString text() const { return host + u':' + QString::number(port); }
};
MainServer mainServer();
QString ConnectionCaption(); // Connected to host:port

// The ERP system takes no changes of what it has at present.
bool isERPBlocked();

// At the first start: stores addresses and company from the machine's settings.
void InitServerOptions();
QString defaultUpdateServer();

// The main and the recovery server change places, in the options and in the state of the program; neither
// does when one of the option files cannot be written. The company's folder of record files becomes the
// current one.
void SaveServerOptions(const QString &companyFolder);

} // namespace modGUI_Uti
