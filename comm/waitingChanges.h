// A terminal that works off-line shows the shared tables as they will be when its waiting messages have
// arrived. Two things break this: a power cut between a message and its change of the local copies, and
// changes of others that come later than its own but were made before them. Then the changes that wait are
// made in the copies once more.
#pragma once

namespace waitingChanges {

// Lives while a change goes into its packet first and into the copies then. Its mark on the disk tells the
// next start when the program did not get to the end.
class Unfinished {
public:
    Unfinished();
    ~Unfinished();
    Unfinished(const Unfinished &) = delete;
    Unfinished &operator=(const Unfinished &) = delete;
};

// Others' changes came into the copies.
void overtaken();

// At the start and between two exchanges with the central station. Costs nothing while all is well.
void repeat();

} // namespace waitingChanges
