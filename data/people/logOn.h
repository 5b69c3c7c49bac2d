// Who works on this terminal: log-on and log-off.
#pragma once
#include <QString>
#include <functional>

namespace VarnekUti {

struct SessionOptions {
    bool quitAfterLogOff = false;
    bool updateSingleSignOn = false;   // binds the person to the operating system's account
    bool withdrawSingleSignOn = false; // else: takes that back
};
// Logs a person on whose password was checked; an empty id logs off. While somebody else is logged on this
// only logs off. The current person's own id reads the person anew. False when there is no such person.
bool ChangeSessionPerson(const QString &person, const QString &password, const SessionOptions &options = {});

// The person's session of the web API; empty when there is none.
QString GetSessionHash(const QString &person);
QString NewSessionHash();
// Begins the sessions of the console's users, who are accounts of the database.
constexpr QLatin1StringView accountSession("account-");

// The windows plug themselves in here.
struct SessionWindows {
    std::function<void()> updateSingleSignOn;
    std::function<void()> withdrawSingleSignOn;
    // Announces the session, changes to the person's language, shows who it is and what waits for them.
    std::function<void()> loggedOn;
    // The person's own record has changed: rights and language count at once.
    std::function<void()> changed;
    std::function<void()> quit;
};
extern SessionWindows sessionWindows;

} // namespace VarnekUti
