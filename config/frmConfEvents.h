// The plant's own kinds of events: what entries of the message register are about.
#pragma once
#include "config/ConfigurationOf.h"
#include "data/record/Even.h"

// The list knows its records by texts.
struct EventType : Even {
    QString Id; // the number
};

class frmConfEvents : public ConfigurationOf<EventType> {
    Q_OBJECT
public:
    frmConfEvents();

protected:
    QList<EventType> readAll() override;
    void columnsLaidOut() override;
    EventType newRecord() const override;
    bool isEdited() const override;
    bool isRight(EventType &typed, const EventType *former) const override;

private:
    ui::Label *lblCod = nullptr;
    ui::ComboBox *cmbId = nullptr;
    ui::Label *lblDesc = nullptr;
    ui::TextBox *txtDesc = nullptr;
    ui::CheckBox *chkAvailableForUsers = nullptr;
};
