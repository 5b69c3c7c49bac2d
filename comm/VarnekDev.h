// Sessions of the server's web API, and the texts of the persons' roles.
#pragma once
#include <QString>
#include <array>

namespace VarnekDev {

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
