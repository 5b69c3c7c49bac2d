// Requests to devices and programs: rows of the table Msgs, which the central station sends on.
#pragma once
#include <QString>

namespace VarnekComWin {

struct MessageRow {
    QString stamp;
    QString stampToProcess = {}; // from when on it is to be sent; empty: at once
    QString sender = QStringLiteral("CENTRAL");
    QString destination;
    QString subject; // a code in brackets, and its arguments, each behind a bar
    QString databaseOperation = {};
    int priority = 0;
};

// For the company whose turn it is. False, with the reason, when it could not be stored; the log has it too.
bool InsertMessageRow(const MessageRow &row, QString *error = nullptr);

} // namespace VarnekComWin
