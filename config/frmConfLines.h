// Areas and lines: what stands in them, which machine represents a line, what their figures are measured by.
// An area holds areas or lines, a line holds machines; those that no other holds stand at the top of the
// plant.
#pragma once
#include "config/ConfigurationOf.h"
#include "config/TargetBoxes.h"
#include "data/area/Line.h"

struct ConfiguredLine : Renamable<Line> {
    // What the entries show: one of both is what it holds.
    QString Areas;
    QString Machines;

    bool holdsAreas() const { return eType != OfMachines; }
};

class frmConfLines : public ConfigurationOf<ConfiguredLine> {
    Q_OBJECT
public:
    frmConfLines();

protected:
    using Area = ConfiguredLine;
    QList<Area> readAll() override;
    Area newRecord() const override;
    bool isSame(const Area &one, const Area &other) const override;
    void entriesShown() override;
    bool isEdited() const override;
    bool mayStore(Area &typed, const Area *former) const override;
    QHash<QString, QStringList> needs(const Area &area) const override;
    QString usersOf(const Area &area) const override;
    void deleteRecord() override;

    // --- Saving (frmConfLines_store.cpp)
    bool storeRecords(QString &reason) override;
    bool store(const Changes &changes, QString &reason) override;
    bool insert(const Area &added, QString *reason) override;
    bool update(const Change &change, QString *reason) override;
    bool remove(const Area &gone, QString *reason) override;

private:
    void describe();
    void bindEntries();
    void connectEntries();
    void showKind() const; // the entries of an area, or those of a line
    void fillRepresentatives(const QString &chosen) const;
    void openLayout();
    bool takeOver(Area renamed, QString *reason);

    // --- What is wrong with an entry, and what still needs an area (frmConfLines_checks.cpp)
    bool takeMembers(Area &typed, const Area *former) const;
    QString codeOfArea(const QString &id, const QHash<QString, QString> &known, const Area *former) const;
    QHash<QString, QStringList> areasBelow(const Area *former) const; // by the one above, in capitals
    bool checkRepresentative(Area &typed, const Area *former) const;
    static void takeFormula(Area &typed, const Area *before);
    bool tellAreasAbove(const Area &area) const;

    ui::Label *lblCod = nullptr;
    ui::TextBox *txtId = nullptr;
    ui::Label *lblDescription = nullptr;
    ui::TextBox *txtDescription = nullptr;
    ui::CheckBox *chkeType = nullptr;
    ui::CheckBox *chkScheduled = nullptr;
    ui::CheckBox *chkArchived = nullptr;
    ui::Label *lblLines = nullptr;
    ui::TextBox *txtLines = nullptr;
    ui::Label *lblMachines = nullptr;
    ui::TextBox *txtMachines = nullptr;
    ui::Label *lblRepresent = nullptr;
    ui::ComboBox *cmbRepresent = nullptr;
    ui::Label *lblAlg = nullptr;
    ui::TextBox *txtAlgorithm = nullptr;
    TarskButton *cmdGraphLines = nullptr;

    TargetBoxes m_targets;
};
