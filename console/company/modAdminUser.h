// The administrators of a company on one of the supplier's servers: an account of the domain, with which they
// open its remote programs, and accounts of the database that reach their company alone. All are called
// company_user.
#pragma once
#include "platform/odbc.h"

namespace modAdminUser {

struct AdminUser {
    QString company;
    QString user;
    QString password = {};
    QString firstName = {}; // empty: the company
    QString lastName = {};  // empty: the user
    QString email = {};
    int expiryDays = never;

    static constexpr int never = -99999;
    QString account() const { return company + u'_' + user; }
};

// Of another host than this computer the database accounts are made for it, too. The error text stays as it
// was when all went well.
bool AdminUser_New(odbc::Connection &server, const QString &host, const AdminUser &person, QString &error);
// Removes what there is: always true.
bool AdminUser_Delete(odbc::Connection &server, const QString &host, const QString &company,
                      const QString &user, QString &error);

// The two halves
bool AdminWindowsUser_New(const AdminUser &person, QString &error);
bool AdminWindowsUser_Delete(const QString &company, const QString &user, QString &error);
bool AdminMySQLUser_New(odbc::Connection &server, const QString &host, const AdminUser &person,
                        QString &error);
bool AdminMySQLUser_Delete(odbc::Connection &server, const QString &host, const QString &company,
                           const QString &user, QString &error);

} // namespace modAdminUser
