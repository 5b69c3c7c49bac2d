// How long the text of a message or of one change may be: that is what a packet takes.
#pragma once

constexpr int longestText = 2048;
