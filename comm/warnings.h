// Failures that no window tells: messages dropped, files that can't be written. They go to the technical log.
#pragma once

namespace VarnekCom {

// From now on every warning of the program stands there, too.
void logWarnings();

} // namespace VarnekCom
