#pragma once
#include "core/system/ProgramState.h"

// This terminal's options under the names that they are stored by; their defaults stand in the one table of
// options (core/system/options.cpp). modDatabases fills them, from the file when the company is opened and
// whenever the central station sends new ones.
struct OptionState {
    int CommType;
    int MaxWait;            // unanswered questions until the connection counts as dead
    int PortCheckTimeOut;   // seconds
    int CheckMessagesEvery; // milliseconds
    int FreqConn;
    int ConnectionTimeOut; // seconds

    int UpdMax; // days that a synchronisation reaches back
    int DivMin; // minutes of one of its slots
    int MonProd;
    int RealTimeDays; // how far back live records are searched
    int GenAutoMTP;

    int ForceInOut; // not 0: who records must have clocked in
    bool AllowInOutByArea;
    bool AllowPause;
    bool AllowOnWithFAIs;
    int AllowSSO;
    bool RequireOrderOnResults;
    bool RequireProductChangeBeforeInsert;
    bool RequireGoodFromOrder;
    bool RequestTimeForBadResults;
    bool SetQtToZero;
    int LimitProd;
    double LimitProdBelow;
    double LimitProdAbove;
    int SchedulingEstimationMethod;

    QString ERPCharReplaceFrom;
    QString ERPCharReplaceTo;
    int ERPNotifyOnlyLastOper;
    int ERPMessages; // a bit for each kind of request
    bool ERPIgnoreErrors;

    // Only in memory: the central station sends them with every session.
    int Recommendations; // a bit for each kind that the message register computes
    QString ReportsCachePassword;
};
