// A list of values that user-defined fields offer to choose from. Of numbers the values are conditions.
#pragma once
#include "config/ConfigurationOf.h"
#include "data/fields/Comb.h"
#include "data/fields/Comv.h"

struct ListValue : Comv {
    QString Id; // the value in a form that knows small from capital letters

    bool operator<(const ListValue &other) const { return Val < other.Val; }
};

class frmConfComb : public ConfigurationOf<ListValue> {
    Q_OBJECT
public:
    frmConfComb();

    struct Opening {
        QString list;     // empty: a new one
        QString variable; // how the conditions call the number; empty: they are plain values
        // The window has closed: the list, or nothing when there is none (any more).
        std::function<void(const QString &list)> edited;
    };
    void ShowIt(ui::Form *returnTo, const Opening &opening);

protected:
    QList<ListValue> readAll() override;
    bool mayStore(ListValue &typed, const ListValue *former) const override;
    bool isInTable(const QString &) const override { return false; } // all values are here
    bool isOneRow() const override { return false; }
    bool hasChanges() const override;
    bool store(const Changes &changes, QString &reason) override;
    void accept() override;
    void leave() override;

private:
    bool takeList(Comb &typed) const;
    bool checkCondition(const QString &condition) const;
    void deleteList();

    ui::Label *lblName = nullptr;
    ui::TextBox *txtId = nullptr;
    ui::Label *lblDesc = nullptr;
    ui::TextBox *txtDesc = nullptr;
    ui::Label *lblValue = nullptr;
    ui::TextBox *txtVal = nullptr;
    TarskButton *cmdDelItem = nullptr;

    RecordForm<Comb> m_listEntries;
    Opening m_opening;
    Comb m_stored;
    Comb m_typed; // to be stored
};
