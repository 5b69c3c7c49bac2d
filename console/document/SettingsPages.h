// The options of a document from reading to saving: what is stored, what a person has changed, and what
// depends on it. An option that was not read is grey, and saving leaves it alone.
#pragma once
#include "console/document/settings.h"

#include <QObject>

namespace console {

class frmDocument;
struct PhpOutcome;

class SettingsPages : public QObject {
    Q_OBJECT
public:
    explicit SettingsPages(frmDocument &document);

    void connectControls();

    // Reads and shows everything anew; what was changed and not saved is lost.
    void LoadCentralSettings();
    // Asks first, and stores what was changed. True: there was nothing to save, or all of it is saved. For
    // commands that make a program of the server read the settings.
    bool SaveSettings();
    // The first entry that can't be stored comes to the front, with a message. Some entries are corrected.
    // With a name only entries that begin so are looked at.
    bool ValidateSettings(const QString &name = {});
    // Shows what is stored now for these keys, "0" without a row.
    void readAgain(const QStringList &keys);
    // F5.
    void reload();
    // As the supervisor service was last told.
    bool syncsWithNimbra() const;

private:
    void fillLists();
    void showIssueCode(const QString &id);
    void showSession();
    void readServerFiles();
    void showWebServer(const PhpOutcome &outcome);

    void watch(const settings::Option &option);
    void watchSince();
    void watchReference(int number, const QString &table, const QString &what);
    void react(const QString &control);
    void fillDependent(const QString &control);
    void remind(const QString &control);
    bool isReady(const settings::Option &option) const;
    void enableOptions();

    // Saving (SettingsPages_save.cpp)
    using Rows = QHash<QString, QString>; // key and value
    void save();
    settings::Values entered() const;
    QStringList changedByOthers(const settings::Values &values, const Rows &stored) const;
    QString refusalOfRole(const settings::Values &values, const Rows &stored) const;
    settings::Values changes(const settings::Values &values, const Rows &stored) const;
    bool isChangedHere(const std::pair<QString, QString> &value) const;
    QStringList write(const settings::Values &rows);
    QStringList writeOfServer(const settings::Values &rows);
    QStringList saveServerFiles();
    void tellSaved();
    void markChangesForBigData();

    frmDocument &m_document;
    bool m_isLoaded = false; // a load has come to its end
    bool m_isLoading = false;
    bool m_hasWritten = false;    // with the last "Apply"
    bool m_hasSupervisor = false; // these two could be read
    bool m_hasWebServer = false;
    Rows m_stored;                 // as last read or written
    Rows m_shown;                  // the same as the controls give it back
    settings::Values m_supervisor; // empty: the service has no settings yet
    QString m_timeZone;
    QString m_sessionLifetime;
    QStringList m_issueCodes; // of the entries of cmbId_StCI
    QString m_refusal;        // of the entry that was just left: it is read before anything is saved
    bool m_hasWarned = false; // about the date that has the keys
    // What the next save has to do besides.
    bool m_notifyScheduleChanged = false;
    bool m_logDetailChanged = false;
    bool m_bigDataAutoCalcSwitchedOn = false;
};

} // namespace console
