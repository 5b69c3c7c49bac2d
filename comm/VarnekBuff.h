// The incoming buffer: received messages that must come in their turn, or that could not be applied yet. And
// the list of packets that wait for the central station.
#pragma once
#include "comm/VarnekCom.h"

namespace VarnekBuff {

bool BufferMessage(const VarnekCom::Message &message);
// Hands on what waits, some messages a call. True while there is more to do.
bool ProcessBuffer();
// Makes the buffer's file where it is missing, damaged or of another form; emptied when asked.
bool PrepareBuffer(bool empty = false);

// The packets with messages, oldest first; worthless ones are deleted. While there are any, as
// program().link.packetsWaiting then tells, this terminal knows more than the central station.
QStringList CollectOutgoing();

} // namespace VarnekBuff
