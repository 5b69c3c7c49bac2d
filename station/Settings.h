// The installation's settings: rows of the table Conf for the device "CENTRAL".
#pragma once
#include <QHash>
#include <QString>

class Settings {
public:
    // False when the database doesn't answer; everything stays as it was then.
    bool read();

    // Without a row, or for an empty one, the standard.
    QString text(const QString &name) const;
    int number(const QString &name) const;
    bool isOn(const QString &name) const { return number(name) != 0; }

    // What every terminal gets at the start of a session: 56 fields, joined by "~".
    QString deviceOptions() const;

private:
    QHash<QString, QString> m_values;
};

// Those that the whole station works with.
Settings &settings();
