// The server API for terminals and the console: sessions, and what a valid session may ask.
#pragma once
#include "comm/JsonBag.h"
#include "station/HttpServer.h"

class ServerApi {
public:
    HttpReply answer(const HttpRequest &request) const;

private:
    // What a request brings: the data of the reply. An error is thrown as ApiError.
    using Function = JsonValue (ServerApi::*)(const HttpRequest &request) const;

    JsonValue openSession(const HttpRequest &request) const;
    JsonValue closeSession(const HttpRequest &request) const;
    JsonValue tree(const HttpRequest &request) const;
};
