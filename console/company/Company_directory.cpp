// The company's row in the central directory.
#include "console/company/Company.h"

#include "core/system/RunTimeError.h"
#include "platform/identity.h"

#include <QRandomGenerator>

using namespace Qt::StringLiterals;

namespace console {
namespace {

QString randomIdentifier() {
    return u"%1"_s.arg(QRandomGenerator::global()->bounded(qint64(9'999'999'999)) + 1, 10, 10, QChar(u'0'));
}

// Somebody else has just taken it. A name that is taken stays so.
bool isIdentifierTaken(const odbc::Error &error) {
    return error.duplicateKey() && error.text.contains(u"for key 'PRIMARY'"_s);
}

QString withSlash(const QString &address) {
    return address.endsWith(u'/') ? address : address + u'/';
}

// False: the identifier is taken. Without an answer the server may have the row or not: `isSent`.
bool insert(ServerConnection &directory, const QString &identifier, const NewCompany &wanted, bool &isSent) {
    isSent = false;
    if (directory.query(u"SELECT Name FROM comp WHERE Id=?"_s, {identifier})->rowCount() > 0)
        return false;
    const std::pair<const char *, QVariant> values[] = {
        {"Id", identifier},
        {"Resp_email", wanted.email},
        {"DBIP", wanted.database.host},
        {"DBPort", wanted.database.port},
        {"SrvIP", wanted.central.host},
        {"SrvPort", wanted.central.port},
        {"WebIP", Company::HostResolve(wanted.web.host)},
        {"WebPort", wanted.web.port},
        {"APIHost", withSlash(wanted.apiHost)},
        {"APIHostClient", withSlash(wanted.apiHostClient)},
        {"Name", wanted.name},
        {"DomainName", identity::domainName()},
        {"Subdomain", wanted.subdomain},
        {"DBSlaveIP", u"127.0.0.1"_s},
        {"DBSlavePort", wanted.database.port},
    };
    QStringList columns, places;
    QVariantList bound;
    for (const auto &[column, value] : values) {
        columns << QLatin1StringView(column);
        places << u"?"_s;
        bound << value;
    }
    const QString statement =
        u"INSERT INTO comp (%1) VALUES (%2)"_s.arg(columns.join(u','), places.join(u','));
    odbc::Connection &connection = directory.plain();
    isSent = true;
    if (connection.execute(statement, bound) == 1)
        return true;
    if (wanted.identifier.isEmpty() && isIdentifierTaken(connection.lastError()))
        return false;
    throw RunTimeError(connection.lastError().number, connection.lastError().text);
}

} // namespace

QString Company::CreateInCompDirectory(const ServerAddress &directory, const NewCompany &wanted,
                                       int *companies) {
    const QString member = u"CreateInCompDirectory"_s;
    const QString where = u"(main server %1)"_s.arg(directory.text());
    const int mostAttempts = wanted.identifier.isEmpty() ? 101 : 1; // a wanted one that is taken stays so
    QString doing = u" trying to connect "_s;
    QString identifier;
    bool isSent = false;
    try {
        ServerConnection connection(directory, directorySchema());
        doing = u" trying to create company "_s;
        for (int attempt = 0; attempt < mostAttempts; ++attempt) {
            identifier = wanted.identifier.isEmpty() ? randomIdentifier() : wanted.identifier;
            if (!insert(connection, identifier, wanted, isSent))
                continue;
            const auto others = connection.plain().query(u"SELECT COUNT(*) FROM comp WHERE DBSlaveIP=?"_s,
                                                         {wanted.database.host});
            if (companies && others)
                *companies = others->text(0, 0).toInt();
            return identifier;
        }
        m_result = u"Error in Company.%1%2%3: number of attempts"_s.arg(member, doing, where);
    } catch (const RunTimeError &error) {
        if (error.number() == odbc::Error::ConnectionLost && isSent)
            insist([&] { return DeleteFromCompDirectory(directory, identifier); });
        fail(member, error, doing + where);
    }
    return {};
}

bool Company::DeleteFromCompDirectory(const ServerAddress &directory, const QString &identifier) {
    return attempt(
        u"DeleteFromCompDirectory"_s,
        [&] {
            ServerConnection(directory, directorySchema())
                .execute(u"DELETE FROM comp WHERE Id=?"_s, {identifier});
        },
        u" (main server %1)"_s.arg(directory.text()));
}

int Company::SrvPortMax(const ServerAddress &directory) {
    int highest = 1001;
    attempt(u"SrvPortMax"_s, [&] {
        ServerConnection connection(directory, directorySchema());
        highest = connection.value(u"SELECT MAX(SrvPort) FROM comp"_s).toInt();
    });
    return highest;
}

} // namespace console
