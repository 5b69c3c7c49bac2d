// Codes that tell why a measured value lies outside its control limits, as an outline with titles.
#pragma once
#include "config/ConfigurationOf.h"
#include "data/quality/Spci.h"

class frmConfSPCIssues : public ConfigurationOf<Spci> {
    Q_OBJECT
public:
    frmConfSPCIssues();

protected:
    QList<Spci> readAll() override;
    Spci newRecord() const override;
    bool mayStore(Spci &typed, const Spci *former) const override;
    void entriesShown() override;
    bool isEdited() const override;
    QString usersOf(const Spci &code) const override;

private:
    ui::Label *lblCode = nullptr;
    ui::TextBox *txtId = nullptr;
    ui::Label *lblLevel = nullptr;
    ui::TextBox *txtLevel = nullptr;
    ui::Label *lblType = nullptr;
    ui::ComboBox *cmbSPCiType = nullptr;
    ui::Label *lblDesc = nullptr;
    ui::ComboBox *cmbLang = nullptr;
    ui::TextBox *txtDescription = nullptr;

    Descriptions m_descriptions; // of the code in the entries, in all languages
};
