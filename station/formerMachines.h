// What terminals record under an id that the machine had before goes to the machine as it is called now.
#pragma once
#include "station/TerminalSession.h"

#include <QHash>

class FormerMachines {
public:
    FormerMachines(); // as they are now; throws when there is no answer

    // False: the message names none of them.
    bool follow(TerminalMessage &message) const;

private:
    QString present(const QString &table, const QString &column, const QString &value) const;
    QString followed(const QString &text) const;

    QHash<QString, QString> m_present; // by former id
};
