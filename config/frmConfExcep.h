// Dates on which a shift, a time usage or an inspection task applies, or doesn't: holidays, for instance.
#pragma once
#include "config/ConfigurationOf.h"
#include "data/record/Shie.h"

// All three kinds of owners have the same columns.
struct DateException : Shie {
    QString Id; // tells it from the owner's others
    QString Day = QStringLiteral("00");
    QString Month = QStringLiteral("00");
    QString Year = QStringLiteral("0000");
    QString Id_Mach; // empty: all machines

    bool operator<(const DateException &other) const { return Id < other.Id; }
};

class frmConfExcep : public ConfigurationOf<DateException> {
    Q_OBJECT
public:
    frmConfExcep();

    struct Opening {
        enum OwnerKind { TimeUsage, Task, Shift };
        OwnerKind kind = Shift;
        // One, or an inspection task on each of its machines ("machine-task"): these get the same dates.
        QStringList owners;
        QString name;     // of the owner, for the title
        QString machines; // of a task
    };
    void ShowIt(ui::Form *returnTo, const Opening &opening);

protected:
    QString tableName() const override;
    QList<DateException> readAll() override;
    void columnsLaidOut() override;
    DateException newRecord() const override;
    bool mayStore(DateException &typed, const DateException *former) const override;
    QHash<QString, QStringList> needs(const DateException &exception) const override;
    bool isInTable(const QString &) const override { return false; } // the list has all of the owner's
    bool isOneRow() const override { return false; }

    bool store(const Changes &changes, QString &reason) override;
    bool remove(const DateException &gone, QString *reason) override;
    bool insert(const DateException &added, QString *reason) override;
    bool update(const Change &change, QString *reason) override;

private:
    void fillLists();
    bool isOfTask() const { return m_opening.kind == Opening::Task; }
    QString dateAndMachine(const DateException &exception, const QString &owner) const;

    ui::Label *lblOwner = nullptr;
    ui::Label *lblDateFormat = nullptr;
    ui::TextBox *txtDD = nullptr;
    ui::TextBox *txtMM = nullptr;
    ui::TextBox *txtYYYY = nullptr;
    ui::CheckBox *chkInclude = nullptr;
    ui::Label *lblOrderActive = nullptr;
    ui::ComboBox *cmbOrderActive = nullptr;
    ui::Label *lblTimeUsage = nullptr;
    ui::ComboBox *cmbId_TU = nullptr;
    ui::Label *lblMach = nullptr;
    ui::ComboBox *cmbId_Mach = nullptr;
    ui::TextBox *txtId_Mach = nullptr;

    Opening m_opening;
};
