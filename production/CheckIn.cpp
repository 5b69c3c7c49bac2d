/*
 * Finds out whether a person has to clock in at a machine, keeps the change that comes of it in
 * m_change, and writes it stamped for that same machine; ask has to come before apply.
 */
#include "production/CheckIn.h"

#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "data/people/Pers.h"
#include "data/people/checkIn.h"
#include "data/record/presentStamp.h"

using namespace Qt::StringLiterals;

bool CheckIn::ask(const QString &machine) {
    const PersonState &person = program().person;
    if (!Pers::CheckIfUserMustBeIn(machine, person.Id, person.Roles))
        return true;
    m_change = modGUI_Uti::CheckIfIn_GUI(machine, person.Id);
    return m_change.has_value();
}

bool CheckIn::apply() {
    // Nothing to write counts as done.
    if (!m_change)
        return true;
    QString error;
    const bool isIn = modMain::ApplyPersonsInOut(*m_change, modMain::PresentStamp(m_change->machine), error);
    if (!isIn && !error.isEmpty())
        VarnekLan::ShowMessage(u"79"_s, error);
    return isIn;
}
