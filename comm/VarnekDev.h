// This terminal among the others: its options, sessions of the server's web API, and the texts of the
// persons' roles. The received messages that concern windows stand in data/VarnekDev_messages.h.
#pragma once
#include <QString>
#include <array>

namespace VarnekDev {

// The options that the central station sends at the start of a session, as the protocol hands them out.
// Anything but a complete set is ignored.
void StoreDeviceOptions(const QString &payload);

// The id of a new session; empty when the server refuses, and then there is an error text to show.
QString OpenApiSession(const QString &user, const QString &password, const QString &device,
                       const QString &company, QString &error);
// False when no answer came.
bool CloseApiSession(const QString &sessionId, const QString &company, QString &error);

// All roles in the order in which lists show them.
const std::array<quint8, 43> &GetRoleOrder();
// Empty for a role without a text.
QString GetRoleText(int role);

} // namespace VarnekDev
