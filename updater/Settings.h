// How the updater signs in: "Z9Updater.ini" beside the program, where only those who install programs can
// write.
#pragma once
#include <QString>

namespace updater {

struct Settings {
    struct Account {
        QString user;
        QString password;
    };

    QString port = QStringLiteral("21");
    bool tls = true;      // off only for a server that speaks plain FTP
    QString certificates; // a file with a certificate of the plant's own
    Account accounts[2];  // tried in this order; the second one has no password

    // What somebody has written there in plain view is scrambled at once, when the file can be written.
    static Settings read(const QString &folder);
};

// Takes accounts out of plain view, and back. It is no encryption.
QString UnscrambleText(const QString &text);

} // namespace updater
