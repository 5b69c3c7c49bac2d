// The database of the company that the program is logged in to.
#pragma once
#include <QString>

class EDB;

// Opens it, also anew after it was away. The answer tells why it doesn't open; it is empty when it does.
QString openCompanyDatabase(EDB &database);
