// Teams: who belongs to them, who answers for them, and the shift that they work in.
#pragma once
#include "config/ConfigurationOf.h"
#include "data/people/Team.h"
#include "platform/ui/ListBox.h"

struct ConfiguredTeam : Renamable<Team> {
    QString Members; // comma list
};

class frmConfTeams : public ConfigurationOf<ConfiguredTeam> {
    Q_OBJECT
public:
    frmConfTeams();

protected:
    using Crew = ConfiguredTeam;
    QList<Crew> readAll() override;
    bool isSame(const Crew &one, const Crew &other) const override;
    void entriesShown() override;
    bool isEdited() const override;
    bool mayStore(Crew &typed, const Crew *former) const override;
    QHash<QString, QStringList> needs(const Crew &team) const override;
    QString usersOf(const Crew &team) const override;
    bool doUsersFollow() const override { return true; }
    bool insert(const Crew &added, QString *reason) override;
    bool update(const Change &change, QString *reason) override;
    bool remove(const Crew &gone, QString *reason) override;

private:
    ui::Label *lblTeam = nullptr;
    ui::TextBox *txtId = nullptr;
    ui::Label *lblDesc = nullptr;
    ui::TextBox *txtDescription = nullptr;
    ui::Label *lblResponsible = nullptr;
    ui::ComboBox *cmbResponsible = nullptr;
    ui::Label *lblShift = nullptr;
    ui::ComboBox *cmbShift = nullptr;
    ui::Label *lblMembers = nullptr;
    ui::ListBox *lstMembers = nullptr;
    QString m_shownMembers; // as they were selected when the entries were filled
};
