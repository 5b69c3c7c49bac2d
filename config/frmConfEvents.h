// The plant's own kinds of events: what entries of the message register are about.
#pragma once
#include "config/ConfigurationOf.h"

// A row of the table, whose number is a text as all ids of lists.
struct EventType {
    QString Id;
    QString Desc;
    quint8 AvailableForUsers = 0;

    static constexpr const char *table = "Even";
    static constexpr auto columns() {
        return record::columns<EventType>({{"Id", &EventType::Id},
                                           {"Desc", &EventType::Desc},
                                           {"AvailableForUsers", &EventType::AvailableForUsers}});
    }
};

class frmConfEvents : public ConfigurationOf<EventType> {
    Q_OBJECT
public:
    frmConfEvents();

protected:
    EventType newRecord() const override;
    bool isEdited() const override;
    bool mayStore(EventType &, const EventType *) const override;
    QString usersOf(const EventType &) const override;

private:
    ui::Label *lblCod = nullptr;
    ui::ComboBox *cmbId = nullptr;
    ui::Label *lblDesc = nullptr;
    ui::TextBox *txtDesc = nullptr;
    ui::CheckBox *chkAvailableForUsers = nullptr;
};
