// The message register (table Regi): what the system tells persons and terminals, and what happened.
#pragma once
#include "core/db/Record.h"

#include <functional>

struct Regi {
    // Levels with a behaviour of their own; their texts come from Even.
    enum Event : quint8 {
        Comment = 1,
        LogOn = 2,
        SpcMissingData = 9,
        SpcContext = 11,
        StillRunning = 20, // recommendations: how long it took before,
        Shorter = 21,      // and this time
        Longer = 22,
        FirstOrderEvent = 23, // these and comments are also told to the central station
        LastOrderEvent = 27,
    };
    enum Receiver : quint8 { Person = 0, Terminal = 1 };

    QString Id;
    quint8 DestinationType = Person;
    QString Destination;
    QString DateTime; // the moment it speaks about
    QString Created;
    quint8 Level = 0;
    QString Id_Devi;
    QString Id_Author;
    QString Id_Mach; // decides who may read it
    QString Subject;
    QString SubjectExternal;
    QString Link; // table code and id of the record that it is about
    quint8 PopUp = 0;
    QString Viewed; // stamp; empty: unattended
    QString Id_Pers_Viewed;

    bool isOld = false; // no column: it has gone to history
    QString code() const { return isOld ? QStringLiteral("Regi_h") : QStringLiteral("Regi"); }

    static constexpr const char *table = "Regi";
    static constexpr int longestMessage = 1700; // with all else that belongs to it it can be sent
    static constexpr auto columns() {
        return record::columns<Regi>({{"Id", &Regi::Id},
                                      {"DestinationType", &Regi::DestinationType},
                                      {"Destination", &Regi::Destination},
                                      {"DateTime", &Regi::DateTime},
                                      {"Created", &Regi::Created},
                                      {"Level", &Regi::Level},
                                      {"Id_Devi", &Regi::Id_Devi},
                                      {"Id_Author", &Regi::Id_Author},
                                      {"Id_Mach", &Regi::Id_Mach},
                                      {"Subject", &Regi::Subject},
                                      {"SubjectExternal", &Regi::SubjectExternal},
                                      {"Link", &Regi::Link, nullptr, ColumnKind::Key},
                                      {"PopUp", &Regi::PopUp},
                                      {"Viewed", &Regi::Viewed},
                                      {"Id_Pers_Viewed", &Regi::Id_Pers_Viewed}});
    }

    bool operator==(const Regi &) const = default;

    bool IsAddressedHere() const; // to the current person or this terminal
    // Is it for the current person, who has not seen it yet?
    bool WaitsForPerson() const;
    bool IsForSomebodyElse() const; // by name: only that person marks it as viewed

    // --- What the current person may read
    // The oldest unattended message for this terminal, and if wanted for the person; empty when there is
    // none but those to leave out.
    static QString PendingLogRec(bool alsoForUsers, const QStringList &except = {});
    struct Filter { // what is empty or 0 doesn't narrow
        QString start;
        QString end;
        quint8 level = 0;
        QString machine;
        QString destination; // a person, who also gets what is for everybody
        bool onlyUnattended = false;
        QString text;
        bool onlyLastOfEachLevel = false; // latest first
        int most = 32767;                 // that a grid shows
    };
    // By their moment. Of too many the latest, and the user is told.
    static QList<Regi> GetRecords(const Filter &filter);
    // Latest first; not those that somebody wants to see later.
    static QList<Regi> GetPopUpRecords(bool alsoForUsers);

    // --- Single messages
    bool GetRecord(const QString &id);
    bool GetRecordByLink(const QString &link); // the latest
    bool GetRecommendation(const QString &link);
    static bool LoadIdsByLink(const QString &link, QStringList &ids, QStringList &subjects);
    // Opens the latest SPC context message of the machine up to that moment. False when there is none.
    static bool SPCContextJump(const QString &stamp, const QString &machine);
    // The messages of a period that tell why a characteristic has no data, by their moment: their subjects
    // begin with the text. Id, DateTime and Subject are filled. Then the id of the first one.
    static QList<Regi> SPCNoDataJusts(const QString &machine, const QString &beginning, const QString &from,
                                      const QString &to);
    static QString SPCSearchNoDataJust(const QString &machine, const QString &beginning, const QString &from,
                                       const QString &to);

    // --- Changes
    // Fills Id, Created, Id_Devi and, when it is empty, Id_Author. Who is in Id_Pers_Viewed has seen it
    // already. Texts that are too long lose their end: an ERP system may answer with a whole page.
    // The link leads to the new message.
    bool Insert(QString *link = nullptr, QString *error = nullptr);
    static bool DeleteByLink(const QString &link);
    static bool DeleteRecommendations(const QString &link); // what people wrote about the record stays
    // Who has seen it first stays the one who did.
    bool SetViewed(const QString &stamp, QString *error = nullptr) const;
    // A record that leads to this message leads to another one about it then, if there is any.
    bool Delete(QString *error = nullptr) const;
    // Do the records of this table lead to a message about them (column Link)?
    static bool IsLedToFrom(const QString &table);

    // The windows of the register plug themselves in here.
    struct Windows {
        std::function<bool(const QString &id)> openViewer;
        std::function<QString(const QString &id)> snoozedUntil; // stamp; empty: not snoozed
        std::function<bool(const QString &id)> isBeingRead;     // in the register, which no pop-up covers
    };
    static Windows windows;
};
