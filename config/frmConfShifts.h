// Shifts: from when to when one works, and who answers for it. A check walks through a time of all machines
// and finds the first moment without a shift.
#pragma once
#include "config/ConfigurationOf.h"
#include "data/people/Shif.h"

// The overrides are the steps of reading, checking and storing that differ from the general
// configuration form. Records are Renamable, so that a shift with a new code still knows its
// stored one.
class frmConfShifts : public ConfigurationOf<Renamable<Shif>> {
    Q_OBJECT
public:
    frmConfShifts();

protected:
    using Shift = Renamable<Shif>;
    QList<Shift> readAll() override;
    Shift newRecord() const override;
    bool mayStore(Shift &typed, const Shift *former) const override;
    // A shift refers to one person, the one who answers for it.
    QHash<QString, QStringList> needs(const Shift &shift) const override {
        return {{QStringLiteral("Pers"), {shift.Id_Resp}}};
    }
    QString usersOf(const Shift &shift) const override;
    // This fits insert, which moves teams and intervals to the new code.
    bool doUsersFollow() const override { return true; }
    QStringList saveQuestions() const override;
    bool store(const Changes &changes, QString &reason) override;
    bool insert(const Shift &added, QString *reason) override;
    bool remove(const Shift &gone, QString *reason) override;

private:
    // Static, since it works on the given changes alone; saveQuestions and store both decide by
    // it.
    static std::pair<QStringList, QStringList> otherTimes(const Changes &changes);
    void openExceptions();
    void checkTime();
    void findGap(const QDateTime &from, const QDateTime &to);

    // The constructor's frame description fills these pointers, so they can't be used before it.
    ui::Label *lblShift = nullptr;
    ui::TextBox *txtId = nullptr;
    ui::Label *lblDesc = nullptr;
    ui::TextBox *txtDescription = nullptr;
    ui::Label *lblStart = nullptr;
    ui::TextBox *txtTimeStart = nullptr;
    ui::Label *lblEnd = nullptr;
    ui::TextBox *txtTimeEnd = nullptr;
    ui::Label *lblResponsible = nullptr;
    ui::ComboBox *cmbResponsible = nullptr;
    TarskButton *cmdExceptions = nullptr;
    TarskButton *cmdShiftsCheck = nullptr;
};
