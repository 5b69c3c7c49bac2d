#include "comm/trace.h"

#include "comm/VarnekCom.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/system/ProgramState.h"

using namespace Qt::StringLiterals;

namespace VarnekCom {

void SendTrace(const QString &procedure, const QString &text, TraceLevel level) {
    SendMessage(
        VarnekUtiCommon::GetNowStamp(), u"CENTRAL"_s,
        QStringList{u"[T2]"_s, program().person.Id, QString::number(level), procedure, text}.join(u'|'), {});
}

ProcedureTrace::ProcedureTrace(const QString &procedure) : m_procedure(procedure) {
    SendTrace(m_procedure, u"Enters "_s + m_procedure);
}

ProcedureTrace::~ProcedureTrace() {
    SendTrace(m_procedure, u"Exits "_s + m_procedure);
}

} // namespace VarnekCom
