/*
 * Builds the program's state with the standard values of the options, and begins link and options
 * anew when another company is entered.
 */
#include "core/system/ProgramState.h"

#include "core/system/OptionState.h"
#include "core/system/options.h"
#include "core/system/sides.h"

Options::Options() : m_all(new OptionState{}) {}
Options::Options(const Options &other) : m_all(new OptionState(*other)) {}
Options &Options::operator=(const Options &other) {
    *m_all = *other;
    return *this;
}
// Defined here because unique_ptr can delete OptionState only where its full type is known.
Options::~Options() = default;

ProgramState::ProgramState() {
    for (const Option &option : companyOptions()) {
        if (option.reader && option.form != Option::InMemoryOnly)
            option.reader(*this, QLatin1String(option.standard));
    }
}

void ProgramState::enterCompany(const QString &id) {
    company.CurrentCompanyId = id;
    company.LocalFolder = id;
    // Entering the same company again keeps its link and options.
    if (link.companyId == id)
        return;
    const ProgramState fresh;
    const LinkState former = std::exchange(link, fresh.link);
    link.companyId = id;
    // These two belong to the running program, not to the company.
    link.lostAt = former.lostAt;
    link.MainWindowShown = former.MainWindowShown;
    options = fresh.options;
}

ProgramState &program() {
    static sides::Copied<ProgramState> state;
    return *state;
}

void resetProgram() {
    program() = ProgramState();
}
