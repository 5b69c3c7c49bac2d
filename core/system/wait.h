// Waiting on the window thread.
#pragma once

namespace VarnekUti {

// With events the windows go on answering, so a form may be gone afterwards; the wait ends early when the
// program does. Without them everything stands still.
void WaitSeconds(double seconds, bool letEvents);

} // namespace VarnekUti
