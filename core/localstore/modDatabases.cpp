/*
 * Keeps options as pairs of name and content in a record file, "Opti" for the company and "Opt0"
 * for the installation, and looks after the folders of the companies. The lists of Option give
 * each one its name, its standard value, its place in a sent message and the reader that puts it
 * into the program's state. CheckOptions has to come before LoadOptions, which hands a reader an
 * empty text for a name that the opened file lacks.
 */
#include "core/localstore/modDatabases.h"

#include "core/common/Regional.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/ServerOptions.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/RunTimeError.h"
#include "core/system/ScopeGuard.h"
#include "core/system/options.h"
#include "platform/paths.h"

using namespace Qt::StringLiterals;

namespace modDatabases {
namespace {

// The addresses of the servers are written when the program is installed.
constexpr Option installationOptions[] = {
    {"MainDBIP", ""},          {"MainDBPort", "10000"}, {"CompanyId_Last", ""},   {"CompanyName_Last", ""},
    {"LanguageDefault", "en"}, {"SrvToUpdateApp", ""},  {"LanguagesUpdate", "1"}, {"AppBuildPrevious", ""},
    {"AddressInFile", ""}, // of the main server, when database.ini was read last
    {"ShippedTexts", ""},  // which came with the program at the last start
};

// A name that stands twice counts with its last content.
QHash<QString, QString> storedValues(RecordFile &file) {
    QHash<QString, QString> values;
    for (file.first(); !file.atEnd(); file.next())
        values.insert(file.text(0), file.text(1));
    return values;
}

// A value that was sent, as it stands in the file.
QString stored(const QString &text, Option::Form form) {
    switch (form) {
    case Option::WholeNumber:
        return QString::number(Regional::CSafeLng(Regional::CSafeDbl(text)));
    case Option::Number:
        // The shortest digits that read back as the same number, so 0.1 stays "0.1".
        return QString::number(Regional::CSafeDbl(text), 'g', QLocale::FloatingPointShortest);
    case Option::Address:
        // "Plant%20A%231" becomes "Plant A#1"; other escapes stay as they are.
        return QString(text).replace(u"%20"_s, u" "_s).replace(u"%23"_s, u"#"_s);
    default:
        return text;
    }
}

} // namespace

void CheckOptions(bool ofCompany) {
    const QString table = ofCompany ? u"Opti"_s : u"Opt0"_s;
    const std::span<const Option> options =
        ofCompany ? companyOptions() : std::span<const Option>(installationOptions);
    RecordFile file;
    // A new file is made only when mayBeReplaced() agrees. Any other failure throws, so that
    // defaults don't overwrite options that are merely out of reach.
    const bool ready =
        VarnecPDB::OpenPdbTable(file, table, false, RecordFile::ReadWrite) ||
        (file.mayBeReplaced() && VarnecPDB::CreatePdbTable(file, table, u"Id String, Content String"_s));
    if (!ready)
        throw RunTimeError(RunTimeError::PathAccess, file.path() + u": "_s + file.error());
    const QHash<QString, QString> stored = storedValues(file);
    QList<QStringList> missing;
    for (const Option &option : options) {
        const QString name = QLatin1String(option.name);
        if (option.form != Option::InMemoryOnly && !stored.contains(name))
            missing.append({name, QLatin1String(option.standard)});
    }
    if (missing.isEmpty())
        return;
    // All missing names go in with one commit. A failure here is logged and doesn't throw, unlike
    // a file that can't be opened.
    bool good = file.begin();
    for (const QStringList &record : missing)
        good = good && file.append(record);
    if (!good || !file.commit())
        qWarning().noquote() << file.path() << file.error();
}

void LoadOptions() {
    RecordFile file;
    const bool opened = VarnecPDB::OpenPdbTable(file, u"Opti"_s, false, RecordFile::Read);
    const QHash<QString, QString> stored = opened ? storedValues(file) : QHash<QString, QString>();
    for (const Option &option : companyOptions()) {
        // An option that lives only in memory is reset with an empty text at each load. It must
        // have a reader, for this branch doesn't ask.
        if (option.form == Option::InMemoryOnly)
            option.reader(program(), {});
        else if (option.reader)
            option.reader(program(),
                          opened ? stored.value(QLatin1String(option.name)) : QLatin1String(option.standard));
    }
}

void StoreSentOptions(const QStringList &fields) {
    RecordFile file;
    const bool good = VarnecPDB::OpenPdbTable(file, u"Opti"_s, false, RecordFile::ReadWrite) && file.begin();
    // Host and port must both match for the recovery server to be the main one; another port on
    // the same host is a different server.
    const modGUI_Uti::MainServer main = modGUI_Uti::mainServer();
    // Without an address the old recovery server stays. After the servers have changed places theirs may be
    // the one that this terminal works with.
    const bool keepsRecovery = fields[RecoveryIP].isEmpty() ||
                               (fields[RecoveryIP] == main.host && fields[RecoveryPort].toInt() == main.port);
    for (const Option &option : companyOptions()) {
        const bool ofRecovery = option.place == RecoveryIP || option.place == RecoveryPort;
        if (option.place == 0 || (ofRecovery && keepsRecovery))
            continue;
        const QString value = stored(fields[option.place], option.form);
        // The state takes the value even when the file couldn't be opened. In StoreOptions the
        // file comes first, and a failure leaves the state as it was.
        if (option.reader)
            option.reader(program(), value);
        if (good && option.form != Option::InMemoryOnly)
            VarnecPDB::PdbStoreValue(file, QLatin1String(option.name), value);
    }
    if (!good || !file.commit())
        qWarning().noquote() << file.path() << file.error();
}

bool StoreOptions(const QHash<QString, QString> &values) {
    RecordFile file;
    if (!VarnecPDB::OpenPdbTable(file, u"Opti"_s, false, RecordFile::ReadWrite) || !file.begin())
        return false;
    for (const auto &[name, value] : values.asKeyValueRange())
        VarnecPDB::PdbStoreValue(file, name, value);
    if (!file.commit()) {
        qWarning().noquote() << file.path() << file.error();
        return false;
    }
    for (const Option &option : companyOptions()) {
        const auto value = values.constFind(QLatin1String(option.name));
        if (option.reader && value != values.cend())
            option.reader(program(), *value);
    }
    return true;
}

bool CreateLocalDirectory(const QString &companyId, QString &error) {
    // An empty LocalFolder makes PdbFolder() give the common folder, even while a company is open.
    // The former value returns at the end of the function.
    const ScopedValue<QString> common(program().company.LocalFolder, QString());
    const QString source = VarnecPDB::PdbFolder();
    const QString folder = source + u'/' + companyId;
    if (!paths::isSafeName(companyId) || !paths::makePrivateFolder(folder)) {
        error = VarnekLan::GetMessageText(u"FolderNotMade"_s, folder);
        return false;
    }
    VarnekLan::CopyLanguageFiles(source, folder);
    return true;
}

// The folder in use is named after the company's id, and its file "database" tells whose it is.
// Say "7" belongs to "plant" and "example" is opened: "7" becomes "7-plant", then "7-example"
// becomes "7" if it exists, with its own mark inside; else a new "7" is made and marked. A folder
// without a mark stays where it is and just gets one.
bool KeepApart(const QString &companyId, const QString &database, QString &error) {
    const ScopedValue<QString> common(program().company.LocalFolder, QString());
    const QString folder = VarnecPDB::PdbFolder() + u'/' + companyId;
    QFile mark(folder + u"/database"_s);
    const QString former = mark.open(QIODevice::ReadOnly) ? QString::fromUtf8(mark.readAll()) : QString();
    // On Windows an open file inside could keep the folder from being renamed.
    mark.close();
    if (database.isEmpty() || former == database)
        return true;
    const QString aside = folder + u'-';
    if (!former.isEmpty()) {
        if (!QDir().rename(folder, aside + former)) {
            error = VarnekLan::GetMessageText(u"FolderNotMade"_s, aside + former);
            return false;
        }
        if (QDir().rename(aside + database, folder))
            return true;
        if (!CreateLocalDirectory(companyId, error))
            return false;
    }
    return paths::write(mark.fileName(), database.toUtf8());
}

} // namespace modDatabases
