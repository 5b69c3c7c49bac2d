// Reading a server reply of 5 MB into a JSON document, and writing it, against Qt's own JSON classes.
#include "bench/measure.h"
#include "comm/JsonBag.h"

#include <QJsonDocument>

using namespace Qt::StringLiterals;

namespace {

constexpr int replySize = 5'000'000;
constexpr int rounds = 9;

// Like the reply to a tree request: many machines, each with its figures.
QByteArray treeReply() {
    QString reply = uR"({"status":0,"data":{"processes":[)"_s;
    for (int machine = 0; reply.size() < replySize; ++machine) {
        if (machine > 0)
            reply += u',';
        reply +=
            uR"({"id":"M%1","desc":"M\u00e1quina %1","cyclet":2.5,"order":%1,"imgurl":"","since":"20240105080000",)"
            uR"("oee":{"tt":28800,"a":0.9375,"p":%2,"q":0.998},"active":true})"_s.arg(machine)
                .arg(machine * 0.37);
    }
    return (reply + uR"(]},"message":""})"_s).toUtf8();
}

} // namespace

int main() {
    const QByteArray reply = treeReply();
    const bool readsFast = bench::compare(
        "read a JSON reply of 5 MB", 1, rounds, [&] { JsonBag().setJSON(QString::fromUtf8(reply)); },
        [&] { QJsonDocument::fromJson(reply); });

    JsonBag bag;
    bag.setJSON(QString::fromUtf8(reply));
    const QJsonDocument document = QJsonDocument::fromJson(reply);
    const bool writesFast = bench::compare(
        "write a JSON text of 5 MB", 1, rounds, [&] { bag.JSON(); },
        [&] { document.toJson(QJsonDocument::Compact); });
    return readsFast && writesFast ? 0 : 1;
}
