// Writes a message for a person or a terminal into the register, or a comment on a record.
#pragma once
#include "core/ui/Window.h"
#include "platform/ui/CheckBox.h"
#include "platform/ui/ComboBox.h"
#include "platform/ui/Label.h"
#include "platform/ui/TextBox.h"

struct NewMessage {
    ui::Form *returnTo = nullptr;
    QString table = QStringLiteral("Regi"); // and id of the record that it is about
    QString record = {};                    // empty: about none
    QString dateTime = {};                  // the moment it speaks about; empty: now
    QString destination = {};               // a person
    QString machine = {};
    QString text = {};
    std::function<void(const QString &link)> stored = {}; // to mark the record, or to show the new message
};

class frmCommunicate : public Window {
    Q_OBJECT
public:
    frmCommunicate();

    void ShowNew(const NewMessage &message);
    void forget(); // whatever was begun

protected:
    void closeBoxPressed() override { leave(); }

private:
    void fillLevels();
    void fillDestinations();
    void showButtons();
    void keyDown(int &code);
    bool maySend();
    QString destination() const;
    void store(bool popUp);
    bool markRecord(const QString &link);
    void leave();

    // A message that waits while another one is written: messages from others stand above all windows, and
    // can be answered and forwarded there.
    struct Draft {
        NewMessage message;
        int level = 0;
        int destinationType = 0;
        QString destination;
        QString date, time, text;
    };
    bool reachesAddressee() const; // or the person sends it all the same
    bool isBegun(const NewMessage &next) const;
    Draft draft() const;
    void goOnWith(const Draft &draft);

    ui::Label *lblMessage = nullptr;
    ui::Label *lblType = nullptr;
    ui::Label *lblDestination = nullptr;
    ui::Label *lblRefDate = nullptr;
    ui::TextBox *txtMessage = nullptr;
    ui::ComboBox *cmbLevel = nullptr;
    ui::ControlArray<ui::OptionButton> rbuDestinationType;
    ui::ComboBox *cmbDestination = nullptr;
    ui::TextBox *txtDateRef = nullptr;
    ui::TextBox *txtTimeRef = nullptr;
    TarskButton *cmdNew = nullptr;
    TarskButton *cmdSave = nullptr;
    TarskButton *cmdCancel = nullptr;

    NewMessage m_message;
    bool m_isOpen = false; // also while a window stands in its place that leads back
    QList<Draft> m_waiting;
    QList<quint8> m_levels;     // of the items in cmbLevel
    QStringList m_destinations; // of those in cmbDestination behind the first one
};
