// What the text of a ChangeRecord says.
#pragma once
#include <QStringList>

struct Change {
    // What is none has no operation.
    explicit Change(const QString &text);
    QString text() const;

    bool isInsertion() const { return operation.startsWith(u'I'); }
    bool isUpdate() const { return operation.startsWith(u'U'); }
    bool isRemoval() const { return operation.startsWith(u'D'); }
    // The row that it is about; nothing when there may be several.
    QString id() const;
    // By an update.
    QStringList assignedColumns() const;
    QString assigned(const QString &column) const;

    QString table;
    QString operation;  // I, IU, U, UO, D, DO, X
    QString values;     // of an insertion in table order, of an update assignments
    QString conditions; // of the rows that it touches
};
