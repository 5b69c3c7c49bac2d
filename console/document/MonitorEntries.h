// The entries of one monitor, and what each of them means for the others. They know no database: what there
// is to choose from, they are given.
#pragma once
#include "console/document/monitorRows.h"
#include "platform/ui/CheckBox.h"
#include "platform/ui/ComboBox.h"
#include "platform/ui/TextBox.h"

#include <QObject>

namespace console {

class frmDocument;

class MonitorEntries : public QObject {
    Q_OBJECT
public:
    explicit MonitorEntries(frmDocument &document);

    // The choices stay, also of what is there no more.
    void offerPlaces(const QStringList &devices, const QStringList &machines);
    // For another machine: the first ones are chosen.
    void offerSubjects(const MonitorSubjects &subjects);
    QString machine() const { return cmbId_Mach->text(); }
    Moni::Vendor vendor() const;
    bool hasCamera() const;

    // With what its machine offers.
    void show(const Moni &monitor, const MonitorSubjects &subjects);
    // What was not entered stays.
    Moni entered(Moni monitor) const;
    // Ready for the next one, which has much in common with the last.
    void ClearMonitorFields();
    // Greys what has no meaning for this driver, kind of signal and indicator.
    void follow();

signals:
    void machineChosen();
    void changed();

private:
    void connectControls();
    void fillSubjects(const MonitorSubjects &subjects);
    void takeSignalType();
    void chooseIndicator(int number);
    void allow(const char *control, bool on);

    template <typename Control, typename Member>
    struct Binding {
        Control *control;
        Member Moni::*member;
    };
    frmDocument &m_document;
    QList<Binding<ui::TextBox, QString>> m_texts;
    QList<Binding<ui::TextBox, double>> m_numbers;
    QList<Binding<ui::TextBox, qint64>> m_counts;
    QList<Binding<ui::CheckBox, quint8>> m_flags;
    ui::ComboBox *cmbId_Devi, *cmbId_Vendor, *cmbSType;
    ui::ComboBox *cmbId_Mach, *cmbPType, *cmbQn, *cmbConsType;
    ui::ComboBox *cmbProgram, *cmbMeasure; // cmbGeneric(2) and (3)
    ui::ComboBox *cmbId_Even;
    ui::CheckBox *chkStoreDb;
    bool m_isShowing = false;
};

} // namespace console
