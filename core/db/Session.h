// One of several companies that a program has open at the same time: where its database is, who logged in,
// and the connections. While it has its turn, everything below works for it:
//
//     const Session::Turn turn(m_session);
//     const QStringList devices = columnTexts({.table = "Devi"});
//
// Turns nest. Without one there is no database.
#pragma once
#include "core/db/EDB.h"
#include "core/db/sessionParts.h"
#include "core/system/ProgramState.h"

class Session {
public:
    Session() = default;
    Session(const Session &) = delete;
    Session &operator=(const Session &) = delete;

    // To be filled before `open`: as whom, and where the company is.
    DatabaseAccount account;
    CompanyState company;
    EDB database;
    QString version; // of the database, once it is open
    QString refusal; // why nothing may be changed or logged there; empty: it may

    // Without an error number the database is open; from then on each turn makes sure that it stays so.
    odbc::Error open();
    void close();

    class Turn {
    public:
        explicit Turn(Session &session);
        ~Turn();
        Turn(const Turn &) = delete;
        Turn &operator=(const Turn &) = delete;

    private:
        Session &m_session;
        EDB *m_database; // what all worked for before
        VarnekLogWin::WaitingText *m_log;
        const QString *m_refusal;
        DatabaseAccount m_account;
        CompanyState m_company;
    };

private:
    void comeBack();

    VarnekLogWin::WaitingText m_log;
    bool m_isOpen = false;
    qint64 m_nextAttempt = 0; // no attempt to connect anew before this tick count
};
