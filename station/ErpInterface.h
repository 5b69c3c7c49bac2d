// Stands in for the plant's ERP system: takes what the programs report, knows the stock, and plans orders.
// Everything but planned orders is forgotten when the station ends.
// Whoever gets no answer sends the same again, maybe days later and from another terminal. Each request names
// the plant's record, so the second one is known as a repeat; an interface that counts it anew has pieces
// twice.
#pragma once
#include "station/HttpServer.h"

class ErpInterface {
public:
    ErpInterface();
    static bool isFor(const HttpRequest &request) { return request.path == QLatin1String("/erp"); }
    HttpReply answer(const HttpRequest &request);

private:
    struct Answer {
        QString data;
        QString refusal; // empty: accepted
    };
    using Operation = Answer (ErpInterface::*)(const HttpRequest &request);

    Answer takeStatus(const HttpRequest &request);
    Answer takeMove(const HttpRequest &request);
    Answer takeReport(const HttpRequest &request);
    Answer cancelReport(const HttpRequest &request);
    Answer tellStock(const HttpRequest &request);
    Answer planOrder(const HttpRequest &request);

    struct Report {
        QHash<QString, QString> told; // that a repeat would say, too
        QString material;
        double quantity = 0; // that the stock has more
    };
    QHash<QString, Report> m_reports; // by the id that they got
    QString m_series;                 // ids of this run begin with it
    int m_lastId = 0;
};
