// Self-inspections to do, and those that were done (table Ctrl).
#pragma once
#include "core/db/Record.h"
#include "data/fields/newFieldValues.h"

#include <functional>

struct Ctrl {
    QString Id;
    QString MachDate; // machine and due stamp
    quint8 Status = Pending;
    QString Id_Task; // Caut
    QString Started; // empty: not yet
    QString Ended;
    QString Id_Perf; // who did it
    QString Id_Author;
    QString Created;
    QString Id_Mod;
    QString Modified;
    QString Link;    // message about it
    QString Approvs; // comma list of persons
    QString Notified;
    QString PN; // order number at its creation

    static constexpr const char *table = "Ctrl";
    static constexpr auto columns() {
        return record::columns<Ctrl>({{"Id", &Ctrl::Id},
                                      {"MachDate", &Ctrl::MachDate},
                                      {"Status", &Ctrl::Status},
                                      {"Id_Task", &Ctrl::Id_Task},
                                      {"Started", &Ctrl::Started},
                                      {"Ended", &Ctrl::Ended},
                                      {"Id_Perf", &Ctrl::Id_Perf},
                                      {"Id_Author", &Ctrl::Id_Author},
                                      {"Created", &Ctrl::Created},
                                      {"Id_Mod", &Ctrl::Id_Mod},
                                      {"Modified", &Ctrl::Modified},
                                      {"Link", &Ctrl::Link, nullptr, ColumnKind::Key},
                                      {"Approvs", &Ctrl::Approvs, nullptr, ColumnKind::Key},
                                      {"Notified", &Ctrl::Notified},
                                      {"PN", &Ctrl::PN}});
    }

    enum State : quint8 { Pending = 0, Done = 1, Marked2 = 2, Marked3 = 3, Attention = 4, Lapsed = 5 };

    static QString LoadMachDate(const QString &id); // empty: there is none
    // When the task was last done on a machine between two stamps, or was due if nobody has done it; empty:
    // never. What is in history counts.
    static QString LoadLastDateTime(const QString &machine, const QString &from, const QString &to,
                                    const QString &task);
    // That people have answered, of these tasks. Throws when the database doesn't answer.
    static int CountAnswered(const QStringList &tasks);
    // Those inspections of a task in whose result fields a text is found; with a label only in that field.
    // The values stand in CtFi or its history.
    static QSet<QString> TextIsInFields(const QString &task, const QStringList &ids, const QString &searched,
                                        const QString &label, const QString &values);

    // --- What people do with one (Ctrl_changes.cpp)
    // Pending takes the answer back. closed: when it was really done, if somebody was asked for it.
    void Answer(quint8 status, const QString &now, const QString &person, const QString &closed = {});
    void Begin(const QString &when, const QString &person);
    void MoveTo(const QString &due); // stamp; it is pending again
    void Approve(const QString &person);
    bool IsApprovedBy(const QString &person) const { return Approvs.split(u',').contains(person); }

    bool IsAnswered() const { return Status == Done || Status == Marked2 || Status == Marked3; }

    enum class Stored { Yes, Refused, ChangedElsewhere };
    // Writes one of these changes, and only what it changes, together with the results that were entered in
    // the current field set if they are its own. The record becomes the one that is stored now, also when
    // somebody else has answered, moved or deleted (then it has no id) it since it was read; then nothing is
    // written, neither when somebody else has entered one of the results. Other results take approvals back,
    // and who answers or approves has read all of them.
    Stored Store(const std::function<void(Ctrl &present)> &change, QString *error = nullptr);
    Stored Delete(QString *error = nullptr) const; // with its values

    struct NewTask {
        QString id;
        QString machine;
        QString task;
        QString due; // stamp
        QString orderId;
        bool lapsePending = false; // earlier ones of the task that nobody has begun
    };
    // Creates one with its fields. Earlier ones of the task that ask for attention lapse.
    static bool TaskGen(const NewTask &task, const modFieldsGen::EnteredValues &fields,
                        QString *error = nullptr);
};
