// Sends changes and messages to the central station and to other terminals, and takes in what they send.
#pragma once
#include "core/common/ChangeRecord.h"

#include <QString>
#include <QStringList>
#include <functional>
#include <optional>

namespace VarnekCom {

// Sending (VarnekCom.cpp)
//
// Inside a database transaction every call only promises: the message leaves with the commit and vanishes
// with the rollback. No content and no change may have more than 2048 characters, "~" or "#".

// Takes one message: stores it in a packet for its destinations and, where it concerns this terminal too,
// carries it out at once. True: it is safe, or it leaves with the commit of the transaction that is open.
// destinations: "1" everybody (a change of shared data), "CENTRAL", a terminal's name, or a comma list.
bool SendMessage(const QString &id, const QString &destinations, const QString &content,
                 const QString &change, QString *error = nullptr);

// Many messages to others, stored as one: all or none, and much faster than one by one.
struct Message;
bool SendTogether(const QString &destinations, const QList<Message> &messages, QString *error = nullptr);

// The usual case: a change of shared data, stamped now, for everybody. A record that is not valid is
// refused with its own error text.
bool SendChange(const QString &subject, const ChangeRecord &change, QString *error = nullptr);

// At once over the open link; false without one. Nothing is stored.
bool SendDirectMessage(const QString &id, const QString &destinations, const QString &content,
                       const QString &change = {});
// At once when the link is open, else stored until it is.
bool SendToCentral(const QString &id, const QString &content, const QString &change = {});
// The same; tells the user when neither works. Keep the flag for a run of messages: they are told once.
bool SendToCentralOrWarn(const QString &id, const QString &content, const QString &change, bool &warned);

// Does it now, or after the commit of the transaction that is open; never after a rollback. For what tells
// the user, or reads what was changed.
void AfterTransaction(const std::function<void()> &action);

// Receiving (VarnekCom.cpp). True: done, or kept for later.

struct Message {
    QString id; // the sender's time stamp
    QString sender;
    QString content;
    QString change;
};
bool ReceiveMessage(const Message &message);
// Only what this program made itself may change the shared database, whatever name a received message bears.
// What was received and can't be done now is kept for a later attempt.
enum class Origin { ThisProgram, Received, Kept };
bool DispatchMessage(const Message &message, Origin origin, QString *error = nullptr);
bool ApplyMessage(const Message &message, Origin origin, QString *error = nullptr);

// Packets: the files in which messages wait, one for each list of destinations (VarnekCom_packets.cpp)

struct PacketHeader {
    QString state; // F new, E being sent, R an exchange broke off
    QString reserved;
    QString sender;
    QString destinations;
    int messages = 0;
};
// At start-up: removes packets without messages and scratch files.
void CleanPacketFiles();
QStringList ListPackets(); // in the order in which they leave
// Nothing for a packet that is damaged or belongs to another company.
std::optional<PacketHeader> ReadPacketHeader(const QString &packet);
// False for a packet that nobody needs: damaged, of another company or without messages.
bool KeepsMessages(const QString &packet);
// An empty text leaves its record as it is.
bool SetPacketState(const QString &packet, const QString &state, const QString &reserved = {});
enum PacketStart { CannotOpen = 0, Usable = 1, NoMessages = -1, NoHeader = -2 };
PacketStart StartPacket(const QString &packet);

struct PacketPart {
    QString destinations;
    QString messages; // id, content and change of each, every one followed by "~"
    int count = 0;
};
// The first messages that fit into a frame of that size; one at least, because a long one goes alone. Nothing
// when the packet can't be read.
std::optional<PacketPart> ReadPacketMessages(const QString &packet, int atMost, int frameSize);
// Message records that are left; -1 when the packet can't be opened.
int RemoveSentMessages(const QString &packet, int count);
bool DeletePacket(const QString &packet);
// After an exchange that ended in that state (2: sending, 3: receiving) the packets may take messages again.
void ReleasePackets(const QStringList &packets, int first, int last, int exchangeState);
void ReleaseAllPackets();

// Every other name of the list once; true when this terminal is named too.
bool SplitDestinations(const QString &list, QStringList &others);

// What stands above this folder plugs itself in here; without it nobody sends and nobody is told. Whether the
// link is up stands in program().link.connected.
struct Link {
    // Writes a direct frame. When the connection ends before the station has confirmed it, whenLost is
    // called.
    std::function<bool(const QString &payload, const std::function<void()> &whenLost)> sendDirect;
    std::function<void()> packetsChanged;   // collect the packets again
    std::function<void()> incomingBuffered; // process the incoming buffer soon
    // A received text that begins with a code in brackets; false: not now.
    std::function<bool(const Message &message)> handleReceived;
};
extern Link link;

} // namespace VarnekCom
