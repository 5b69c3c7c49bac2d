// Every option of the settings document, page by page.
#include "console/document/settings.h"

namespace console::settings {

using enum Form;

// Built on the first call and shared from then on. A page is a title, a short line, a longer
// description and its groups of frames; a frame is a name, a caption and its rows, where inner
// braces put several options into one row. Activity has no frames and the second group of Tools is
// empty, so whoever walks through the table must cope with both. The three frames of Interfaces
// also name chkERPInterface(0), a box that itself stands in the first of them.
const std::vector<Page> &pages() {
    // An option names its control, caption, setting and default, the last as text even for
    // numbers. Options may share a setting: both optTeamRotDir name TeamRotDir, and five boxes
    // marked Bits name ERPMessages, so their defaults must agree. A list with items and no form
    // has one of its words as default, such as "es"; with FromLast, FromOne or Position the
    // default is a number, and an item inserted in the middle would change what stored numbers
    // mean. Where the setting is empty or left out, as for txtDBPort or the boxes of Tools, no
    // setting is named here.
    static const std::vector<Page> all{
        {"Activity",
         "Services, ports, devices, tasks",
         "Tracks activity of services, Central, Ports and Tasks",
         {}},

        {"General",
         "Ports, teams, log, database",
         "Configures general configuration",
         {{{"Frame7",
            "Communications",
            {list("cmbCheckMessagesEvery", "Check messages every:", "CheckMessagesEvery", "2000")
                 .unit("ms.")
                 .wide(90),
             text("txtMaxPorts", "Max. # of simult. devices:", "MaxPorts", "255").wide(90),
             list("cmbPortCheckTimeOut", "Max go and return time:", "PortCheckTimeOut", "15")
                 .unit("s.")
                 .wide(90),
             text("txtMsgBunch", "Initial message size:", "MsgBunch", "2048").unit("b.").wide(90),
             text("txtMaxWait", "# of retries:", "MaxWait", "2").as(Trimmed).wide(90),
             text("txtPortBase", "Base port number:", "PortBase", "1001")
                 .as(Trimmed)
                 .wide(90)
                 .tip("Terminals on line follow when it is changed. One that works off line has to be "
                      "started on "
                      "line once."),
             text("txtDivMin", "Divide data in periods of", "DivMin", "480").unit("min.").wide(90),
             {note("lblUpdWhen", "Update when more than").wide(152),
              text("txtUpdWhen", "", "UpdWhen", "1").unit("days disconnected.").wide(36)},
             note("lblUpdMax", "And then do not send information older than"),
             text("txtUpdMax", "", "UpdMax", "1").unit("days.").wide(36),
             flag("chkGeneric(0)", "Check devs. every connec.", "CheckSync", "0"),
             {flag("chkGeneric(1)", "Bind to only one IP:", "Activate", "0"),
              text("txtBindIP", "", "BindIP").needs("chkGeneric(1)")}}},
           {"Frame13",
            "Log",
            {list("cmbLogDetail", "&Log detail:", "LogDetail", "2")
                 .as(FromLast)
                 .items("Normal|High detail|Very high detail")}}},
          {{"Frame8",
            "Team rotation",
            {flag("chkGeneric(2)", "Team Auto Rotation", "TeamAutoRot", "0"),
             text("txtTeamNextRot", "Perform next rotation at", "TeamNextRot", "20/12/2006 07:00:00")
                 .label("lblTeamRotPerform")
                 .under("chkGeneric(2)"),
             text("txtTeamRotEvery", "Then rotate every", "TeamRotEvery", "15")
                 .label("lblTeamRotEvery")
                 .unit("days.", "lblTeamRotDays")
                 .under("chkGeneric(2)"),
             {choice("optTeamRotDir(0)", "Up", "TeamRotDir", "0").under("chkGeneric(2)"),
              choice("optTeamRotDir(1)", "Down", "TeamRotDir", "0").needs("chkGeneric(2)")},
             list("cmbFirstDayOfWeek", "First day of week:", "FirstDayOfWeek", "2")
                 .as(FromOne)
                 .items("Sunday|Monday|Tuesday|Wednesday|Thursday|Friday|Saturday")}},
           {"Frame21",
            "Database configuration",
            {text("txtRealTimeDays", "Real time oldest record:", "RealTimeDays", "90").unit("days."),
             text("txtDBPort", "&TCP/IP port:", "", "3306").as(Special).wide(60),
             text("txtUpdateUserInfo(0)", "&Update user:", "AutoUpdateDBUser", "root").as(Encoded),
             text("txtUpdateUserInfo(1)", "&Password:", "AutoUpdateDBUserPassword").as(Encoded).secret(),
             {text("txtServer(0)", "&Multi database IP address:", "MultiServerIP", "127.0.0.1"),
              text("txtPort(0)", "&Port:", "MultiServerPort", "10000").wide(54)},
             button("cmdDBUserClientReCreate", "Update client")}}}}},

        {"Notifications",
         "E-mail, events, summary of alerts",
         "Configures notifications",
         {{{"Frame18",
            "Email configuration",
            {{text("txtNotEmailServer", "SMTP Server:", "NotEmailServer"),
              text("txtServer(7)", "&Port:", "NotEmailSMTPPort", "25").wide(48)},
             text("txtNotEmailUsername", "Username:", "NotEmailUsername"),
             text("txtNotEmailPassword", "Password:", "NotEmailPassword").secret(),
             flag("chkGeneric(11)", "Require POP Auth.", "NotEmailPopLogin", "0"),
             text("txtNotEmailPopServer", "POP3 Server", "NotEmailPopServer")
                 .label("lblGeneric(32)")
                 .under("chkGeneric(11)"),
             text("txtNotEmailFromName", "Sender Name:", "NotEmailFromName"),
             text("txtNotEmailFrom", "Sender Email:", "NotEmailFrom"),
             text("txtNotEmailCcName", "Cc: Name:", "NotEmailCcName"),
             text("txtNotEmailCc", "Cc: Email:", "NotEmailCc"),
             {flag("chkGeneric(12)", "Include responsibles", "NotifyResps", "0"),
              flag("chkGeneric(14)", "Use DedideVore", "SenderType", "0").as(NonZero)},
             button("cmdNotEmailTest", "Test")}},
           {"Frame17",
            "Summary of alerts to responsibles",
            {flag("chkNotifyEvent(7)", "Send summary of alerts (email1)", "NotifyAlerts", "1"),
             days("chkNotifyWeekDay(0)", "NotifyAlertsWeekDays", "1").needs("chkNotifyEvent(7)"),
             {choice("optGeneric(0)", "At", "NotifyAlertsType", "0").needs("chkNotifyEvent(7)"),
              text("txtNotifyAt", "", "NotifyAlertsAt", "09:00").needs("chkNotifyEvent(7)").wide(60),
              choice("optGeneric(1)", "At start of shift", "NotifyAlertsType", "0")
                  .needs("chkNotifyEvent(7)")}}}},
          {{"Frame19",
            "Events",
            {flag("chkNotifyEvent(0)", "Notify pending autocontrol tasks (email 1)", "NotifyPendAutoCtrl",
                  "1"),
             flag("chkNotifyEvent(1)", "Notify not done autocontrol tasks (email 2)", "NotifyNotDoneAutoCtrl",
                  "1"),
             flag("chkNotifyEvent(6)", "Notify pending not justified TU (email 1)", "NotifyNotJustifiedTU",
                  "1"),
             flag("chkNotifyEvent(5)", "Send all comments (email 1)", "NotifyAllComments", "1"),
             flag("chkNotifyEvent(8)", "Notify SPC alerts (email 2)", "NotifySPCAlerts", "1"),
             flag("chkNotifyEvent(3)", "Notify need of results (flashing button)", "NotifyNeedProducts", "0"),
             flag("chkNotifyEvent(2)", "Notify long stops (email 2)", "NotifyLongStops", "0"),
             text("txtNotifyTUMin", "&Longer than:", "NotifyTUMin", "0")
                 .label("lblLongerThan")
                 .unit("min.", "lblSecs")
                 .under("chkNotifyEvent(2)"),
             text("txtNotifyTUProcesses", "&In processes:", "NotifyTUProcesse")
                 .label("lblInProcesses")
                 .under("chkNotifyEvent(2)"),
             text("txtNotifyTUs", "&For Statuses: ", "NotifyTUs")
                 .label("lblForTimeUsages")
                 .under("chkNotifyEvent(2)")
                 .tip("Specify (FAILURE) for all failures, (IDLE), (UNSCHEDULED) or (DEPENDENCE). Separate "
                      "with "
                      "commas."),
             note("lblBlank4All(0)", "Blank for all proc. or Statuses").under("chkNotifyEvent(2)"),
             flag("chkNotifyEvent(4)", "Control limits of production (to Log)", "LimitProd", "0"),
             text("txtLimitProdBelow", "Below theoretical:", "LimitProdBelow", "0")
                 .label("lblLimitProd(0)")
                 .unit("%", "lblLimitProd(1)")
                 .under("chkNotifyEvent(4)"),
             {text("txtLimitProdAbove", "Above theoretical:", "LimitProdAbove", "0")
                  .label("lblLimitProd(2)")
                  .unit("%", "lblLimitProd(3)")
                  .under("chkNotifyEvent(4)"),
              note("lblLimitProd(4)", "Leave 0 to ignore.").needs("chkNotifyEvent(4)")},
             text("txtAlertsUpdateEvery", "Update alerts every:", "AlertsUpdateEvery", "1")
                 .unit("seconds")}}}}},

        {"Calculations",
         "OEE, OCE, MTBF, SPC, Big Data",
         "Configures periodic calculations",
         {{{"Frame2",
            "OEE",
            {{flag("chkGeneric(3)", "Autocalc.", "CalcOEE", "1"),
              flag("chkGeneric(9)", "Quick", "CalcOEEQuick", "0"),
              flag("chkGeneric(18)", "Allow speed > 100%", "AllowRatiosHigherThan100", "0").as(Ratio)},
             text("txtCalcOEEEvery", "Update every:", "CalcOEEEvery", "5").unit("min."),
             text("txtCalcOEEDelay", "Delay:", "CalcOEEDelay", "0").unit("mils.")}},
           {"Frame3",
            "MTBF",
            {flag("chkGeneric(7)", "Autocalc.", "CalcMTBF", "1"),
             text("txtCalcMTBFEvery", "Update every:", "CalcMTBFEvery", "60").unit("min."),
             text("txtCalcMTBFDelay", "Delay:", "CalcMTBFDelay", "0").unit("mils."),
             text("txtCalcMTBFLimit", "Limit period to:", "CalcMTBFLimit", "10080").unit("minutes.")}},
           {"Frame27",
            "Big Data",
            {flag("chkGeneric(15)", "Autocalc.", "AutoCalcBigData", "1"),
             text("txtEnviVeriStart(1)", "Since:", "BigDataReadySince"),
             text("txtServer(27)", "&Statistical eng.:", "PathToR",
                  "C:\\Program Files\\R\\R-3.6.0\\bin\\x64")}}},
          {{"Frame23",
            "OCE",
            {{flag("chkGeneric(4)", "Autocalc.", "CalcOCE", "1"),
              flag("chkGeneric(10)", "Quick", "CalcOCEQuick", "0")},
             text("txtCalcOCEEvery", "Update every:", "CalcOCEEvery", "5").unit("min."),
             text("txtCalcOCEDelay", "Delay:", "CalcOCEDelay", "0").unit("mils.")}},
           {"Frame4",
            "SPC Control Limits",
            {flag("chkGeneric(8)", "Autocalc.", "CalcSPCLimits", "0"),
             text("txtCalcSPCLimitsEvery", "Update every:", "CalcSPCLimitsEvery", "60").unit("min."),
             text("txtCalcSPCLimitsDelay", "Delay:", "CalcSPCLimitsDelay", "0").unit("mils."),
             text("txtCalcSPCLimitsData", "Consider:", "CalcSPCLimitsData", "30").unit("data.")}},
           {"Frame28",
            "Scheduling",
            {flag("chkGeneric(20)", "Autocalc.", "SchedulingEstimationActive", "1"),
             list("cmbAutoChanges(0)", "Estimated finish method:", "SchedulingEstimationMethod", "1")
                 .as(Position)
                 .items("Nominal Capacity|OEE"),
             flag("chkGeneric(19)", "Calculate only on new shift", "SchedulingEstimationNewShift", "0")}}}}},

        // The list of monitors stands between both; frmDocument places them.
        {"Monitor",
         "Signals of the machines",
         "Configures Monitors to sensors",
         {{{"sstMonitor(0)",
            "Common",
            {{text("txtMonCheckStatusEv", "Check counters every:", "MonCheckStatusEv", "10000")
                  .unit("mls.")
                  .tip("Request to read counters every this quantity of milliseconds."),
              text("txtMonCheckSignalsEv", "And signals:", "MonCheckSignalsEv", "0")
                  .unit("times.")
                  .tip("Request to read signals every this number of reads of counters. Set 0 to ignore."),
              text("txtDriverTimeOut", "Timeout:", "DriverTimeOut", "30")
                  .unit("secs.")
                  .tip("Consider that the driver is dead if there is no activity for more than this number "
                       "of seconds.")},
             {text("txtMonProd(4)", "Update signals rate:", "MonSignalsUpdateRate", "0")
                  .unit("mls.")
                  .tip("Take changes of signals with this maximum frequency and ignore the intermediate "
                       "changes. Set 0 to ignore this parameter."),
              text("txtMonProd(5)", "Deadband:", "MonSignalsDeadband", "0")
                  .unit("%")
                  .tip("Ignore changes in signals which value stays close to the previous value in equal or "
                       "less than this %."),
              text("txtMoniRemotePass", "Password:", "MoniRemotePass")
                  .secret()
                  .tip("Password required to accept monitorization data from web services.")},
             {flag("chkTHIPAutomaticUpdate", "Update on process change", "MoniAutomaticUpdate", "1")
                  .tip("Create automatic default signals when processes are configured."),
              flag("chkRestartDeadCounters", "Restart \"dead\" counters", "RestartDeadCounters", "0")}}},
           {"sstMonitor(1)",
            "Results",
            {{text("txtMonProd(0)", "Results every:", "MonProd", "900")
                  .unit("secs.")
                  .tip("Results records are generated every this number of seconds."),
              flag("chkDumpProdOnStop", "Dump on stop", "DumpProdOnStop", "1")
                  .tip("Dumps results every time a stop occurs."),
              flag("chkAddCycleTime", "Add cycle time", "AddCycleTime", "1")
                  .tip("Add the cycle time to consider productive time every time a result is found.")},
             {text("txtMonProd(11)", "Increase ignore:", "ResultsIgnoreWhenIncreasedIn", "0").unit("%"),
              flag("chkBehav(27)", "Dump at o clock", "DumpAtOClock", "1"),
              flag("chkBehav(30)", "Add threshold", "AddThresholdToCycleTime", "1")
                  .needs("chkAddCycleTime")
                  .tip("Adds the cycle time but multiplied by the effect of the threshold")},
             {flag("chkConsNotSched", "Consider unscheduled", "ConsNotSched", "0")
                  .tip("Consider unscheduled time in between 2 consecutive results."),
              flag("chkBehav(25)", "Dump more totals-goods", "DumpGoodsAndTotals", "0"),
              flag("chkBehav(24)", "Interpolate", "InterpolateAfterReconnecting", "0")}}},
           {"sstMonitor(2)",
            "Consumption",
            {{text("txtMonProd(1)", "Generate consumption records every:", "MonCons", "900").unit("secs."),
              list("cmbId_StCI", "Justify short excesses:", "Cons_Id_StCI")
                  .as(Special)
                  .tip(
                      "Automatic justification for short excesses. Equivalent to microstops in production.")},
             {text("txtMonProd(2)", "Minimum time to require justification:", "Cons_StShort", "30")
                  .unit("secs.")
                  .tip("Minimum time that consumption must be above limit to require justification."),
              text("txtMonProd(3)", "Minimum time to consider normal:", "Cons_PrShort", "1")
                  .unit("secs.")
                  .tip("Minimum time that consumption must be inside limits to be consider normal "
                       "consumption.")}}}}}},

        {"Supervisor",
         "Restart, e-mail, recovery",
         "Configures high availability Supervisor Service",
         {{{"Frame16",
            "Restart",
            {text("txtRstProc(0)", "Restart them and monitor after:", "RstProcAfter", "3601")
                 .unit("secs.")
                 .as(Registry)
                 .tip("Seconds of inactivity"),
             text("txtRstProc(1)", "OPC to restart (name.exe):", "RstProcOPCServer")
                 .as(Registry)
                 .tip("Several are separated with ;"),
             text("txtRstProc(2)", "Full path to exes to restart:", "RstProcServer")
                 .as(Registry)
                 .tip("Several are separated with ;"),
             flag("chkTurnOnWOL",
                  "Turn on supervised terminals (WOL* required, with additional configuration in BIOS and in "
                  "OS).",
                  "TurnOnWol", "0")
                 .as(Registry)
                 .over(2),
             note("Label47",
                  "Warning: due to the criticity of tarskZ9_Supervisor, this information can only be "
                  "configured on the local computer executing tarskZ9_Supervisor.")
                 .over(2)}},
           {"Frame26",
            "Recovery",
            {{flag("chkRecoveryActive", "Act&ivate", "RecoveryActive", "0"),
              note("lblRecovery(0)", "Role (this):").needs("chkRecoveryActive").wide(76),
              choice("optRecovery(0)", "Master", "RecoveryRole", "0").needs("chkRecoveryActive"),
              choice("optRecovery(1)", "Slave", "RecoveryRole", "0").needs("chkRecoveryActive")},
             text("txtRecovery(0)", "Host name:", "RecoveryHost")
                 .label("lblRecovery(1)")
                 .needs("chkRecoveryActive")
                 .tip("Remote host name"),
             {text("txtRecovery(1)", "Host IP:", "RecoveryIP")
                  .label("lblRecovery(2)")
                  .needs("chkRecoveryActive")
                  .tip("Remote host database IP address"),
              text("txtRecovery(2)", "Port:", "RecoveryPort")
                  .label("lblRecovery(3)")
                  .needs("chkRecoveryActive")
                  .wide(54)
                  .tip("Remote host database port")},
             {button("cmdRecovery(0)", "Test").needs("chkRecoveryActive"),
              button("cmdRecovery(1)", "Apply").needs("chkRecoveryActive")}}},
           {"Frame25",
            "Nimbra Sync",
            {flag("chkBehav(11)", "Act&ivate", "NimbraSyncActivated", "0").as(Registry)}}},
          {{"Frame12",
            "Notifications",
            {flag("chkNotOp(0)", "Notify", "Notify", "0").as(Registry),
             {text("txtServer(1)", "SMTP Server:", "Server")
                  .label("lblSuper(0)")
                  .as(Registry)
                  .needs("chkNotOp(0)"),
              text("txtServer(6)", "&SMTP port:", "SMTPPort", "25")
                  .label("lblGeneric(70)")
                  .as(Registry)
                  .needs("chkNotOp(0)")
                  .wide(40)},
             text("txtServer(20)", "Username:", "SuperUsername")
                 .label("lblSuper(5)")
                 .as(Registry)
                 .needs("chkNotOp(0)"),
             text("txtServer(21)", "Password:", "SuperPassword")
                 .label("lblSuper(6)")
                 .as(Registry)
                 .needs("chkNotOp(0)")
                 .secret(),
             flag("chkNotOp(1)", "Require POP Auth.", "PopLogi", "0").as(Registry).needs("chkNotOp(0)"),
             text("txtServer(13)", "POP3 Server", "PopServer")
                 .label("lblSuper(9)")
                 .as(Registry)
                 .under("chkNotOp(1)"),
             text("txtServer(14)", "Sender Name:", "FromName")
                 .label("lblSuper(7)")
                 .as(Registry)
                 .needs("chkNotOp(0)"),
             text("txtServer(15)", "Email:", "From").label("lblSuper(8)").as(Registry).needs("chkNotOp(0)"),
             text("txtServer(16)", "Recipient Name:", "ToName")
                 .label("lblSuper(1)")
                 .as(Registry)
                 .needs("chkNotOp(0)"),
             text("txtServer(17)", "Email:", "To").label("lblSuper(2)").as(Registry).needs("chkNotOp(0)"),
             text("txtServer(18)", "Cc: Name:", "CcName")
                 .label("lblSuper(3)")
                 .as(Registry)
                 .needs("chkNotOp(0)"),
             text("txtServer(19)", "Email:", "Cc").label("lblSuper(4)").as(Registry).needs("chkNotOp(0)"),
             {flag("chkNotOp(2)", "Errors in log", "NotifyErrors", "0").as(Registry).needs("chkNotOp(0)"),
              flag("chkNotOp(3)", "Warnings in log", "NotifyWarnings", "0")
                  .as(Registry)
                  .needs("chkNotOp(0)")},
             text("txtServer(22)", "Contains in log:", "NotifyLogContains")
                 .label("lblSuper(18)")
                 .as(Registry)
                 .needs("chkNotOp(0)"),
             {flag("chkNotOp(4)", "Use DedideVore", "SenderType", "0").as(Registry).needs("chkNotOp(0)"),
              button("cmdTest", "Test")}}}}}},

        {"Interfaces",
         "ERP: connection, messages",
         "Configures interfaces",
         {{{"Frame20",
            "Integration",
            {{flag("chkERPInterface(0)", "Active", "ERPInterfaceActive", "0"),
              flag("chkERPInterface(9)", "Ignore integration errors", "ERPIgnoreErrors", "0")},
             list("cmbERPInterfaceCmb(0)", "Interface Method:", "ERPInterfaceMethod", "B2MML")
                 .items("B2MML|JSON|SOAP"),
             text("txtERPInterface(0)", "Interface URL:", "ERPInterfaceURL"),
             list("cmbERPRequestContentType", "Conten-Type:", "ERPRequestContentType",
                  "application/x-www-form-urlencoded")
                 .label("lblRequestContentType")
                 .items("application/x-www-form-urlencoded|application/xml|application/json"),
             text("txtERPInterface(1)", "URL for clients:", "ERPInterfaceURLForClients"),
             text("txtERPInterfaceShortDateFormat", "Short date format:", "ERPInterfaceShortDateFormat",
                  "DD/MM/YYYY"),
             text("txtERPInterfaceDecimalSymbol", "Decimal symbol:", "ERPInterfaceDecimalSymbol", ",")
                 .wide(32),
             {text("txtERPInterface(10)", "Replace chars:", "ERPCharReplaceFrom").wide(32),
              text("txtERPInterface(11)", "<=>", "ERPCharReplaceTo").wide(32)},
             {flag("chkERPInterface(1)", "Block", "ERPBlock", "0"),
              text("txtERPInterface(7)", "Since:", "ERPBlockDateTime")
                  .label("lblERPInterface(12)")
                  .needs("chkERPInterface(1)")
                  .as(Stamp)},
             text("txtERPInterface(8)", "Sync prod every:", "ERPProdSync", "10").unit("minutes"),
             text("txtERPInterface(9)", "Repeat Sync:", "ERPProdSyncNumber", "5").unit("times"),
             list("cmbERPInterfaceCmb(4)", "Predecessor value:", "ERPPredecessorValue", "1")
                 .as(Position)
                 .items("Finish-Finish|Finish-Start|Start-Finish|Start-Start|None"),
             {flag("chkERPInterface(2)", "Scrap", "ERPAutoScrap", "0").wide(70),
              text("txtERPInterface(12)", "Sufix:", "ERPAutoScrapSufix")
                  .label("lblERPInterface(19)")
                  .needs("chkERPInterface(2)")
                  .wide(36),
              flag("chkERPInterface(3)", "Rework", "ERPAutoRework", "0").wide(82),
              text("txtERPInterface(13)", "Sufix:", "ERPAutoReworkSufix")
                  .label("lblERPInterface(20)")
                  .needs("chkERPInterface(3)")
                  .wide(36)}},
            "chkERPInterface(0)"}},
          {{"Frame20(1)",
            "Messages",
            {{flag("chkERPMessages(0)", "Send Time Usages", "ERPMessages", "0").as(Bits).wide(154),
              flag("chkERPMessages(3)", "Prodution Schedule", "ERPMessages", "0").as(Bits)},
             {flag("chkERPMessages(1)", "Send Notifications", "ERPMessages", "0").as(Bits).wide(154),
              flag("chkERPMessages(2)", "Cancel Notifications", "ERPMessages", "0")
                  .as(Bits)
                  .needs("chkERPMessages(1)")},
             flag("chkERPMessages(4)", "Material Information && Stock", "ERPMessages", "0").as(Bits),
             flag("chkERPInterface(4)", "Notify Only on Last Operation", "ERPNotifyOnlyLastOper", "0"),
             flag("chkERPInterface(5)", "Send Notifications Grouped", "ERPGrouped", "0"),
             flag("chkERPInterface(10)", "Send Notifications on Shift Change", "ERPGroupedOnShiftChange", "0")
                 .under("chkERPInterface(5)")
                 .alone(),
             flag("chkERPInterface(6)", "Send Labour by Operator", "ERPLabourByOper", "0"),
             flag("chkERPInterface(7)", "Send Actual Equipment", "ERPSendEquipmentActual", "0"),
             flag("chkERPInterface(8)", "Notify Time Usage Id", "ERPNotifyOnStatusChange", "0")},
            "chkERPInterface(0)"},
           {"Frame20(2)",
            "Defaults",
            {{text("txtERPInterface(2)", "Enterprise:", "ERPDefaultEnterprise").wide(74),
              text("txtERPInterface(3)", "Site:", "ERPDefaultSite")},
             {text("txtERPInterface(4)", "Area:", "ERPDefaultArea").wide(74),
              text("txtERPInterface(5)", "Storage Zone:", "ERPDefaultStorageZone")},
             {text("txtERPInterface(6)", "Unit:", "ERPDefaultStorageUnit").wide(74),
              text("txtERPInterface(15)", "Time Usage:", "ERPDefaultTimeUsage")},
             {text("txtERPInterface(17)", "Default Result:", "ERPInterfaceDefResult").wide(74),
              text("txtERPInterface(18)", "Default PSR:", "ERPInterfaceDefPSR")},
             {list("cmbERPInterfaceCmb(3)", "Time Unit:", "ERPTimeUnit", "HUR")
                  .items("SEC|MIN|HUR|DAY|WEE|MON|ANN")
                  .wide(74),
              text("txtERPInterface(16)", "Maximum CycleT:", "InterfaceMaxCycleT", "0")},
             {text("txtERPInterface(14)", "Time conversion:", "", "1").as(Special).wide(40),
              list("cmbERPInterfaceCmb(1)", "", "ERPInterfaceTimeId_Calc")},
             list("cmbERPInterfaceCmb(2)", "Fields PSR calc:", "ERPInterfacePTPId_Calc")},
            "chkERPInterface(0)"}}}},

        {"Behavior/Optimizations",
         "Terminals, backups, updates",
         "Configures behaviour and optimizations",
         {{{"Frame9(0)",
            "Behavior",
            {flag("chkBehav(0)", "Generate new TU when justified", "GenDif", "0"),
             flag("chkBehav(1)", "Break on new shift", "BreakShift", "1"),
             flag("chkBehav(2)", "Auto change team", "AutoChangeTeam", "0"),
             flag("chkBehav(3)", "Check time usages", "CheckTUs", "1"),
             flag("chkBehav(4)", "Auto insert bad results", "AutoInsBadProd", "0"),
             flag("chkBehav(5)", "Dump task ID to PN", "DumpOItoPN", "0"),
             flag("chkBehav(6)", "Allow pausing results", "AllowPause", "0"),
             flag("chkBehav(7)", "Operators continue after shift", "OpersContShift", "1"),
             flag("chkBehav(8)", "Force using IN and OUT", "ForceInOut", "0"),
             flag("chkBehav(14)", "Allow IN and OUT by areas", "AllowInOutByArea", "1"),
             flag("chkBehav(9)", "Macro buttons in statuses", "MacroTU", "1"),
             flag("chkBehav(10)", "Generate automatic PSR", "GenAutoMTP", "0"),
             flag("chkBehav(15)", "Set Qt=0 in I/O for new results", "SetQtToZero", "0"),
             flag("chkBehav(16)", "Ignore FAIs in manual processes", "AllowOnWithFAIs", "1"),
             flag("chkBehav(17)", "Require work order on results", "RequireOrderOnResults", "0"),
             flag("chkBehav(18)", "Require change and insert result", "RequireProductChangeBeforeInsert",
                  "1"),
             flag("chkBehav(20)", "Request good quantity on task", "RequireGoodFromOrder", "0"),
             flag("chkBehav(22)", "Request time for results", "RequestTimeForBadResults", "0"),
             flag("chkBehav(23)", "Allow Single Sign On (SSO)", "AllowSSO", "1")}}},
          {{"Frame22",
            "Database Optimization and Backups Management",
            {{flag("chkDbOptimize(0)", "Automatic", "AutoDbOptimization", "1").as(UnlessZero),
              text("txtDbOptimizationAt(0)", "&At:", "AutoDbOptimizationAt", "00:00")
                  .label("lblSuper(14)")
                  .needs("chkDbOptimize(0)")
                  .wide(54),
              button("cmdOptimizeNow", "Optimize now")},
             days("chkDbOptimize(1)", "AutoDbOptimizationWeekDays", "2").needs("chkDbOptimize(0)"),
             text("txtLogDays", "&Logs oldest record:", "LogDays", "7")
                 .label("lblGeneric(18)")
                 .unit("days.", "lblGeneric(20)")
                 .needs("chkDbOptimize(0)"),
             text("txtServer(30)", "Backups source:", "BackupsPathSource")
                 .label("lblSuper(16)")
                 .needs("chkDbOptimize(0)")
                 .tip("Complete path to where the backups will be generated."),
             text("txtServer(32)", "Destination path:", "BackupsPathDestination")
                 .label("lblSuper(20)")
                 .needs("chkDbOptimize(0)")
                 .tip("Complete path to where the backups will be copied."),
             {text("txtServer(31)", "Delete older than:", "BackupsDeleteOlderThan", "30")
                  .label("lblSuper(19)")
                  .unit("days.", "lblGeneric(26)")
                  .needs("chkDbOptimize(0)")
                  .wide(36)
                  .tip("Backup files which names finish with YYYYMMDDhhmm will be purged when older than "
                       "these days."),
              text("txtServer(33)", "Password:", "BackupsCompressionPassword")
                  .label("lblSuper(21)")
                  .needs("chkDbOptimize(0)")
                  .as(Encoded)
                  .secret()
                  .tip("Password that will be used to compress.")}}},
           {"Frame24",
            "Updates",
            {{flag("chkDbOptimize(15)", "Automatic", "AutoUpdate", "1").as(UnlessZero),
              text("txtDbOptimizationAt(1)", "&At:", "AutoUpdateAt", "00:00")
                  .label("lblSuper(11)")
                  .needs("chkDbOptimize(15)")
                  .wide(54),
              button("cmdUpdateNow", "Update now")},
             days("chkDbOptimize(8)", "AutoUpdateWeekDays", "128").needs("chkDbOptimize(15)"),
             {flag("chkDbOptimize(16)", "Only database", "AutoUpdateOnlyDB", "0")
                  .as(UnlessZero)
                  .needs("chkDbOptimize(15)"),
              flag("chkDbOptimize(17)", "Terminate processes", "AutoUpdateTerminateProcesses", "1")
                  .as(UnlessZero)
                  .needs("chkDbOptimize(15)")}}},
           {"Frame1",
            "Auto Calendar",
            {{flag("chkDbOptimize(20)", "Automatic", "AutoCalendarUpdate", "1").as(UnlessZero),
              text("txtDbOptimizationAt(2)", "&At:", "AutoCalendarUpdateAt", "08:00")
                  .label("lblSuper(12)")
                  .needs("chkDbOptimize(20)")
                  .wide(54),
              button("cmdAutoCalendarNow", "Update now")},
             days("chkDbOptimize(21)", "AutoCalendarUpdateWeekDays", "2").needs("chkDbOptimize(20)"),
             flag("chkDbOptimize(18)", "Generate setups from work orders",
                  "AutoCalendarGenerateSetupsFromWorkOrders", "0")
                 .as(UnlessZero)
                 .needs("chkDbOptimize(20)")}}}}},

        {"Reports",
         "Web server, cache of favorites",
         "Configures reporting",
         {{{"Frame9(1)",
            "Server",
            {{text("txtServer(2)", "&Web server IP:", "WebServerIP", "127.0.0.1"),
              text("txtPort(1)", "&Port:", "WebServerPort", "80").wide(48)},
             text("txtServer(11)", "&Web Server path:", "ReportsServerRoot",
                  "C:\\Program Files\\tarsk\\tarskZ9\\Server")
                 .tip("Path similar to C:\\Program Files\\tarsk\\tarskZ9\\Server"),
             text("txtServer(5)", "&Document path:", "ReportsDocumentRoot")
                 .tip("Path similar to C:\\Program Files "
                      "(x86)\\tarsk\\tarskZ9\\Server\\websrv\\Apache\\htdocs"),
             list("cmbGeneric(0)", "&Time zone:").as(Special),
             text("txtServer(8)", "&Session lifetime:", "", "1440").as(Special).unit("secs."),
             note("lblGeneric(68)", "* Accessing php.ini...").over(2),
             text("txtServer(12)", "Decimals for quant.:", "VisualPrecForQuantities", "2")
                 .wide(60)
                 .tip("Number of decimals when showing quantities"),
             flag("chkBehav(19)", "Keep in memory", "ReportsKeepInMemory", "0"),
             flag("chkBehav(29)", "Show configuration wizard", "ReportsWizardConfiguration_Show", "0"),
             flag("chkBehav(35)", "Allow registration/invitation of new users", "AllowUsersSelfRegistration",
                  "0")}},
           {"Frame9(4)",
            "Report Parameters",
            {flag("chkBehav(26)",
                  "Indicates if incentives are calulated by Difference (unchecked) Time or Presence Time "
                  "(checked)",
                  "IncentivesByPresence", "0")
                 .over(2)}},
           {"Frame9(5)",
            "Remote Apps",
            {text("txtServer(29)", "URL:", "RemoteAppsURL").tip("URL to the Remote Apps server")}}},
          {{"Frame9(2)",
            "Cache of favorites",
            {{flag("chkBehav(13)", "Activate", "ReportsCacheFavorites", "0"),
              flag("chkBehav(12)", "Debug", "ReportsCacheDebug", "0").needs("chkBehav(13)")},
             text("txtServer(3)", "&UserName:", "ReportsCacheUserName", "ZREPORTS_CACHE")
                 .label("lblGeneric(62)")
                 .needs("chkBehav(13)"),
             text("txtServer(4)", "&Password:", "ReportsCachePassword")
                 .label("lblGeneric(63)")
                 .needs("chkBehav(13)")
                 .secret(),
             text("txtDays(0)", "&Delete after:", "ReportsCacheMaxNumberOfDays", "30")
                 .label("lblGeneric(60)")
                 .unit("days.", "lblGeneric(61)")
                 .needs("chkBehav(13)"),
             note("lblGeneric(85)", "Export reports and optionally send by email:").needs("chkBehav(13)"),
             {flag("chkBehav(28)", "In CSV format", "ReportsCacheSendTo", "0")
                  .needs("chkBehav(13)")
                  .tip("Allows users to receive data in CSV format of certain reports by email"),
              flag("chkBehav(34)", "In PNG format", "ReportsCacheExportToPNG", "0")
                  .needs("chkBehav(13)")
                  .tip("Allows users to receive images in PNG format of certain reports by email")},
             text("txtServer(24)", "Folder path:", "ReportsCacheSendToDownloadFolder")
                 .label("lblGeneric(80)")
                 .needs("chkBehav(34)")
                 .tip("Path to the deafult downloads folder of your default web browser"),
             text("txtServer(25)", "Default browser exe name:", "ReportsCacheDefaultBrowserExe", "msedge.exe")
                 .label("lblGeneric(81)")
                 .needs("chkBehav(34)")
                 .tip("Name of your default web browser"),
             note("lblGeneric(27)", "* Export path: ").needs("chkBehav(13)"),
             button("cmdTaskSchedule(0)", "Schedule task in this computer").needs("chkBehav(13)"),
             note("lblGeneric(66)",
                  "* A windows task tarskZ9_ReportsCache.exe must be programmed with parameters: DBIP DBPort")
                 .over(2)
                 .needs("chkBehav(13)")}}}}},

        {"Company",
         "Name, address, contact, language",
         "Configures company information",
         {{{"Frame10",
            "Company information",
            {text("txtCompanyIdentifier", "Company identifier:", "").as(Special),
             text("txtClientInfo(0)", "&Name:", "ClientInfo_Name"),
             text("txtClientInfo(12)", "&Legal Name:", "ClientInfo_LegalName"),
             text("txtClientInfo(1)", "&Fiscal Id:", "ClientInfo_FiscalId"),
             text("txtClientInfo(5)", "&Address:", "ClientInfo_Address"),
             text("txtClientInfo(6)", "&City:", "ClientInfo_City"),
             text("txtClientInfo(8)", "&Postal ZIP:", "ClientInfo_PostalZIP").wide(90),
             text("txtClientInfo(7)", "&Region:", "ClientInfo_Province"),
             text("txtClientInfo(9)", "&Country:", "ClientInfo_State"),
             text("txtClientInfo(3)", "&Telephone:", "ClientInfo_Telephone"),
             text("txtClientInfo(4)", "&Fax:", "ClientInfo_FAX"),
             text("txtClientInfo(2)", "&General email:", "ClientInfo_GeneralEmail"),
             text("txtClientInfo(10)", "&Contact person:", "ClientInfo_ContactPerson"),
             text("txtClientInfo(11)", "&Contact email:", "ClientInfo_ContactEmail")}}},
          {{"FrameLanguage",
            "Language",
            {list("cmbGeneric(1)", "Default language:", "DefaultLanguageSuffix", "es")
                 .label("lblGeneric(65)")
                 .items("de|en|es|it|pt|sk|zh")}}}}},

        {"AI",
         "Failures, recommendations",
         "Configures Envision (AI) and Recommendations",
         {{{"Frame15",
            "Failure prediction (beta)",
            {{flag("chkGeneric(5)", "Autocalc.", "Envision", "0"),
              flag("chkGeneric(6)", "Notify", "EnviNotify", "0").needs("chkGeneric(5)")},
             text("txtEnvisionEvery", "Update every:", "EnvisionEvery", "15")
                 .label("lblGeneric(53)")
                 .unit("min.", "lblGeneric(86)")
                 .needs("chkGeneric(5)"),
             text("txtEnvisionDelay", "Delay:", "EnvisionDelay", "0")
                 .label("lblGeneric(87)")
                 .unit("mils.", "lblGeneric(88)")
                 .needs("chkGeneric(5)"),
             text("txtEnvisionLimit", "Consider:", "EnvisionLimit", "180")
                 .label("lblGeneric(89)")
                 .unit("days.", "lblGeneric(90)")
                 .needs("chkGeneric(5)"),
             {flag("chkGeneric(16)", "Inc. Idle", "EnviIncludeIdle", "1").needs("chkGeneric(5)"),
              flag("chkGeneric(17)", "Inc. Results", "EnviIncludeResults", "1").needs("chkGeneric(5)")},
             text("txtServer(26)", "Exclude status:", "EnvisionExcludeTUs")
                 .label("lblGeneric(82)")
                 .needs("chkGeneric(5)")
                 .tip("Indicate IDs of failures, separated by commas, to be excluded from predictions"),
             text("txtServer(34)", "Predictions over failures:", "EnviPredictionsOverFailures", "25")
                 .label("lblGeneric(93)")
                 .unit("%")
                 .needs("chkGeneric(5)"),
             text("txtServer(35)", "Successes over predictions:", "EnviSuccessesOverPredictions", "80")
                 .label("lblGeneric(94)")
                 .unit("%")
                 .needs("chkGeneric(5)"),
             text("txtServer(36)", "Max. number of threads:", "EnviMaxNumberOfThreads", "1")
                 .label("lblGeneric(95)")
                 .needs("chkGeneric(5)")
                 .wide(60),
             text("txtServer(37)", "Predictions are valid for:", "EnviPredictionsAreValidFor", "240")
                 .label("lblGeneric(96)")
                 .unit("minutes", "lblGeneric(97)")
                 .needs("chkGeneric(5)"),
             {note("lblGeneric(29)", "Retrain on:").needs("chkGeneric(5)").wide(76),
              text("txtDbOptimizationAt(3)", "&At:", "EnviRetrainAt", "00:00")
                  .label("lblSuper(22)")
                  .needs("chkGeneric(5)")
                  .wide(54)},
             days("chkDbOptimize(28)", "EnviRetrainWeekDays", "1").needs("chkGeneric(5)"),
             text("txtEnviVeriStart(0)", "From:").label("lblGeneric(91)").needs("chkGeneric(5)"),
             text("txtEnviVeriEnd", "to").label("lblGeneric(92)").needs("chkGeneric(5)"),
             {button("cmdEnvisionVerify(0)", "Verify predictions"), button("cmdEnvisionVerify(1)", "Prepare"),
              button("cmdEnvisionVerify(2)", "Test")}}}},
          {{"Subcription",
            "Recommendations",
            {flag("chkBehav(31)", "Recommendations", "RecommendationsOptions", "7").as(Bits),
             flag("chkBehav(32)", "Congratulations", "RecommendationsOptions", "7").as(Bits),
             flag("chkBehav(33)", "Need to improve", "RecommendationsOptions", "7").as(Bits),
             {text("txtServer(28)", "External help URL:", "ExternalHelpURL"),
              button("cmdServer(0)", "Select")}}}}}},

        {"Tools",
         "Rename, copy, delete a process",
         "Provides useful tools",
         {{{"Frame9(3)",
            "Massive Process Management",
            {text("txtServer(9)", "Current process id:"),
             text("txtServer(10)", "New process id:"),
             text("txtServer(23)", "Inside area id:"),
             {button("cmdRenameProcessId", "Rename"), button("cmdProcessCopyAndPaste", "Copy&&Paste"),
              button("cmdProcessDelete", "Delete")},
             note("lblTools",
                  "* It is recommended to stop all services before using these functionalities.")}}},
          {}}},
    };
    // Handed out by reference, so the entries keep their addresses until the program ends. The
    // names given to needs() and under() are plain text that nothing here compares with the
    // controls: after renaming a box, search for its old name. Such dependencies can form chains,
    // as when txtServer(24) needs chkBehav(34), which in turn needs chkBehav(13). The rules for a
    // monitor also look up controls of the Monitor page by name, among them txtMonCheckStatusEv,
    // txtMonProd(4) and txtDriverTimeOut.
    return all;
}

// The entries of a single monitor, in six rows of four. Unlike most options of pages() they name
// neither a setting nor a default, since their values belong to the row of a monitor.
// ValidateMonitor finds many of them by name, so a renamed control has to be renamed in its rules
// as well. The index in names such as txtMonProd(6) continues a series that began on the Monitor
// page, where 0 to 5 and 11 are in use; a new entry needs a free number.
const std::vector<Row> &monitorFields() {
    // The lists come without items, and whoever fills them must keep the order the rules count on.
    // The place in cmbId_Vendor goes through vendorAt, so it has to follow vendorNames(). The
    // place in cmbPType is taken as the signal type itself: place 3 of signalTypes() is
    // Consumption, and with it cmbConsType becomes mandatory. txtDCOM serves several drivers with
    // different contents, but is required only for OPCDA; for the others it may stay blank.
    static const std::vector<Row> fields{
        {text("txtMonHost", "Host:")
             .tip("Name of the computer monitoring this signal, as shown in the Activity tab"),
         list("cmbId_Devi", "Device:").tip("Device Id for traceability of signals"),
         list("cmbId_Vendor", "Method:").tip("Method for monitoring (Vendor)"), list("cmbSType", "Type:")},
        {text("txtOpcServer", "Server:")
             .tip("IP address of the OPC Server (OPC DA) or Name of the computer providing data (in case of "
                  "tarskHIP or tarskBOX_1)"),
         text("txtMonProd(10)", "URL:").tip("URL to monitor for OPCUA or IP Address:Port for tarsk_BOX_1 "),
         text("txtMonProd(7)", "User:").label("Label73(4)").tip("User to access data (OPC UA)"),
         text("txtMonProd(8)", "Pass.:")
             .label("Label73(5)")
             .secret()
             .tip("Password to access data (OPC UA)")},
        {text("txtDCOM", "EndPoint:")
             .tip("Endpoint (OPC UA), DCOM (Distributed COM for OPC DA) or JSON Template (MQTT)"),
         text("txtTopic", "Topic:").tip("Topic to group related items"),
         text("txtItem", "Item:").tip("Item or Tag (OPC) or Topic (MQTT)"),
         text("txtDesc", "Descr.:").tip("Description of the item or tag")},
        {list("cmbId_Mach", "Proc.:"), list("cmbPType", "PType:"), list("cmbQn", "Qn:"),
         list("cmbConsType", "Cons.:")},
        {list("cmbGeneric(2)", "Prog.:").label("Label73(10)"),
         list("cmbGeneric(3)", "Measure:").label("Label73(11)"),
         text("txtResSuff", "Indic.:").tip("Suffix of result or Id of status"),
         list("cmbId_Even", "Event:").tip("Event number")},
        {text("txtMonProd(6)", "Dead.(%):")
             .label("Label73(3)")
             .tip("Ignore changes in signals which value stays close to the previous value in equal or less "
                  "than this %."),
         text("txtMonProd(9)", "Delay:")
             .label("Label73(6)")
             .unit("sec.", "Label73(7)")
             .tip("Delay when considering signals"),
         text("txtMinSpeed", "Threshold:")
             .unit("%")
             .tip("Threshold (in %) of the nominal speed to consider that the process is working"),
         text("txtMinCycle", "Min. Cycle:")
             .unit("%")
             .tip("Minimum cycle time (in %) to consider the cycle as valid")},
    };
    return fields;
}

// A single row instead of a list of rows, as these boxes stand beside each other. Like the fields
// above they name no setting, because each monitor has its own values.
const Row &monitorSwitches() {
    // txtResetEv is the one text among the boxes and the only entry of a monitor with a default
    // here. Its setting is given as empty merely to reach the default behind it. The rules require
    // digits in it even while it is disabled, so code that switches it off shouldn't leave other
    // text in it.
    static const Row switches{
        flag("chkTrace", "Active").tip("Signal is active or ignore it"),
        flag("chkStoreDb", "DB").tip("Update database on changes"),
        flag("chkUDL", "To UDL").tip("Signal is sent to UDL"),
        flag("chkSendDesc", "Send desc.").tip("Description is sent to users"),
        flag("chkReset", "Reset on").tip("Write on signal and reset it on"),
        text("txtResetEv", "Every:", "", "0").wide(60).tip("Counter resets on this count")};
    return switches;
}

} // namespace console::settings
