// Where measured values come from: gauges, with the unit and resolution of what they give.
#pragma once
#include "config/ConfigurationOf.h"
#include "data/quality/Sour.h"

// The base class runs the window; the overrides supply the records, a new record, the checks and
// the relations to other tables.
class frmConfSPCDataSource : public ConfigurationOf<Sour> {
    Q_OBJECT
public:
    frmConfSPCDataSource();

protected:
    QList<Sour> readAll() override;
    Sour newRecord() const override;
    bool mayStore(Sour &typed, const Sour *former) const override;
    // What a source refers to, as ids by table: one measured in "MM" gives Unit with "MM".
    QHash<QString, QStringList> needs(const Sour &source) const override {
        return {{QStringLiteral("Unit"), {source.Id_Unit}}};
    }
    // The opposite direction to needs: what refers to this source.
    QString usersOf(const Sour &source) const override;

private:
    ui::Label *lblCod = nullptr;
    ui::TextBox *txtId = nullptr;
    ui::Label *lblDesc = nullptr;
    ui::TextBox *txtDescription = nullptr;
    ui::Label *lblUnits = nullptr;
    ui::ComboBox *cmbUnit = nullptr;
    ui::Label *lblResolutions = nullptr;
    ui::TextBox *txtResolution = nullptr;
};
