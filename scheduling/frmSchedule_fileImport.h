// Each row becomes a new order, or takes the place of one that has its number.
#pragma once
#include "data/order/Scsc.h"
#include "scheduling/OrderImport.h"
#include "scheduling/frmSchedule.h"

#include <QSettings>

class frmSchedule::FileImport {
public:
    FileImport(frmSchedule &form, const QStringList &rows, bool replaces);
    ~FileImport() { remember(); }
    FileImport(const FileImport &) = delete;
    FileImport &operator=(const FileImport &) = delete;
    void findDeleted();
    void findRenumbered();
    bool take(const QString &text, const QString &place, QStringList &faults); // false: the planner stops
    void removeMissing();
    void link(QStringList &faults);
    QStringList notes() const; // what the planner may not expect

private:
    // The orders of one number.
    struct Former {
        QList<sche> left = {};   // in whose place no row has come yet
        QList<sche> locked = {}; // they have begun, or are somebody else's
        QString latest = {};     // that of the last row of one's own
        QString place = {};      // of that row
    };
    Former &formerOf(const QString &orderId);
    void findReplaced(const QString &orderId, Former &former) const;
    const sche *lockedFor(const Former &former, const ImportedOrder &row) const;
    bool isAsImported(const sche &order) const;
    QStringList givenEarlier(const QString &name) const {
        return m_earlier.value(name).toStringList().mid(1);
    }
    void remember();
    bool isThere(const QString &id) const;
    sche::Row originalOf(const QString &id) const;
    void followMachine(ImportedOrder &row) const;
    void takeStandard(ImportedOrder &row);
    void checkStandard(const sche &order, const sche &former);
    void standForAll(Former &former, const QString &id, const QString &place);
    std::optional<sche> takePlace(Former &former, const ImportedOrder &row) const;
    bool import(ImportedOrder &row, const std::optional<sche> &replaced);
    void dropOtherLinks(const ImportedOrder &row, const QList<Scsc> &stored);
    void addLinks(const ImportedOrder &row, QStringList &faults);

    frmSchedule &f;
    const bool m_replaces;
    const QMultiHash<QString, QString> m_named; // orders that have a row of their own, with its numbers
    const QHash<QString, sche> m_originals;     // the same, as they are stored
    const QHash<QString, QList<Scsc>> m_links;  // for which they wait
    OrderImport m_reader;
    QSet<QString> m_shown;                            // numbers
    QSet<QString> m_deleted;                          // orders that are not to come back
    QHash<QString, QString> m_renumbered;             // the former numbers of orders
    QHash<QString, Former> m_formers;                 // by number
    QHash<QString, QString> m_newIds;                 // by the keys of the file
    QMap<QString, QMap<QString, bool>> m_hasStandard; // by machine and product
    QList<ImportedOrder> m_linked;
    // People import a file again, also tomorrow: the orders as it has given them, and machine, product and
    // cycle of rows where the cycle is the former machine's. Each behind the day.
    QSettings m_earlier;
    QHash<QString, QStringList> m_given; // by this file; stored at once
    QStringList m_unread;                // times that nobody understands
    QStringList m_undone;                // orders that the planner has changed since the list was exported
    bool m_isReadable = true;
};

// The names of its area and machine, as the list shows them.
void describePlace(PlannedOrder &planned);
