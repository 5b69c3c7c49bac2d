// Notes in the central log what a program is doing.
#pragma once
#include <QString>

namespace VarnekCom {

enum TraceLevel { TraceProgress = 1, TraceError = 4 };
void SendTrace(const QString &procedure, const QString &text, TraceLevel level = TraceProgress);

// Notes that a procedure was entered, and that it was left.
class ProcedureTrace {
public:
    explicit ProcedureTrace(const QString &procedure);
    ~ProcedureTrace();
    ProcedureTrace(const ProcedureTrace &) = delete;
    ProcedureTrace &operator=(const ProcedureTrace &) = delete;

private:
    QString m_procedure;
};

} // namespace VarnekCom
