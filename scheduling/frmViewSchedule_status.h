// Starts, pauses, prefinishes, ends and cancels the marked orders. What is wrong with one of them before the
// first change stops all; later only that order is left out.
#pragma once
#include "app/orderSteps.h"
#include "data/machine/Mach.h"
#include "data/order/orderFollowUps.h"
#include "data/order/orderStatus.h"
#include "data/people/checkIn.h"
#include "scheduling/frmViewSchedule.h"

class frmViewSchedule::StatusChange {
public:
    StatusChange(frmViewSchedule &window, int status, const QString &caption)
        : m_window(window), m_status(status), m_caption(caption.toLower()) {}

    void run();
    const QStringList &changed() const { return m_changed; } // ids

private:
    struct Changing {
        sche order; // as it is now, not as the list shows it
        QString machine;
        bool isOwn = true; // of the person's machine
        std::optional<modMain::PersonsInOut> checkIn;
        QStringList stopping;    // orders that stop for it, as the person was asked
        QStringList stopped;     // those that have done so
        QString dueDate;         // stamp
        bool beginsAnew = false; // a recurring order that is complete
        Mach settings;
        bool tellsErp = false;
        QString stamp;          // of its change
        QString counted;        // until then the machine's own counts are recorded
        int standardResult = 0; // as modMain::CreateProductionRecord told
    };

    bool mayTrustClock() const;
    bool check(int row);
    bool askNextDueDate(Changing &one) const;
    bool mayStartTogether() const;
    bool mayStillChange(const Changing &one) const;

    void change(Changing &one);
    bool mayChange(Changing &one) const;
    bool mayStop(const Changing &one) const;
    QString otherMachine(const Changing &one) const;
    struct StartNames {
        QString starting;
        QStringList stopping;
    };
    static StartNames namesOf(const sche &order, const QList<modScheOperations::OtherOrder> &stopping);
    modScheOperations::StatusAnswer ask(const Changing &one) const;
    void takeCounts(const Changing &one) const;
    void cancel(const Changing &one);
    bool prepare(Changing &one);
    void tellRefusal(const Changing &one, const modScheOperations::StatusAnswer &answer) const;

    bool askAboutOthers(const Changing &one, const modScheOperations::StatusAnswer &answer,
                        modGUI_Uti::StopAnswers &answers) const;
    bool stopOthers(Changing &one, const modGUI_Uti::StopAnswers &answers);
    bool findStandard(Changing &one) const;
    bool begin(Changing &one, const modGUI_Uti::StopAnswers *others);
    void tellNotStarted(const Changing &one, const QString &reason) const;

    bool finish(Changing &one, modScheOperations::NextAction action);
    bool recordStop(Changing &one);
    void tellStateWithoutOrder(const Changing &one) const;
    void tellResponsibles(const Changing &one) const;
    void tellDifference(const Changing &one) const;

    void notify(const Changing &one, const QList<modFieldsGen::FinishAnswer> &answers,
                const modScheOperations::LaunchedTasks &tasks);
    void changeToGroup(const Changing &one);
    void trace(const Changing &one, int step, const QString &value = {}) const;
    static QString word(bool on) { return on ? QStringLiteral("True") : QStringLiteral("False"); }

    frmViewSchedule &m_window;
    const int m_status;
    const QString m_caption;
    std::vector<Changing> m_orders;
    QStringList m_machines;
    QStringList m_changed;
    QHash<QString, int> m_started; // orders by machine
    bool m_isStopped = false;      // no further orders
    bool m_hasLaunched = false;
};
