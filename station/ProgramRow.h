// A program of the server in the list of those that run (table Stat), which the console shows: there somebody
// may ask it to end.
#pragma once
#include "station/Interval.h"

#include <QString>

class ProgramRow {
public:
    explicit ProgramRow(QString type, QString name, QString parameters = {})
        : m_type(std::move(type)), m_name(std::move(name)), m_parameters(std::move(parameters)) {}

    // The list is only for looking at: none of these fails when there is no answer.
    void begin();
    // False when somebody has asked it to end.
    bool isWanted() const;
    // To be called each second. All rows of the program show that it lives.
    void renew(int percentDone = 0);
    void end();

    static QString host();

private:
    void write(const QString &verb);

    QString m_type;
    QString m_name;
    QString m_parameters;
    Interval m_sign; // of life
    int m_percentDone = 0;
};
