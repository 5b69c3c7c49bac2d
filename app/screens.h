// Screens that the log-in and the main window open, and that stand in other folders: each folder plugs its
// own in at the start of the program.
#pragma once
#include "core/ui/Window.h"

#include <functional>

// What a screen does until it is plugged in.
template <typename Result = void>
constexpr auto doNothing = [](const auto &...) { return Result(); };

struct Screens {
    std::function<void(ui::Form *returnTo)> showTerminalOptions = doNothing<>;
    // The configuration is not complete, and the person who is logged on may complete it.
    std::function<bool()> isConfigurationNeeded = doNothing<bool>;

    // Finds records of a time: those of a machine (a comma list for several) and an order; both may be empty.
    // With an order, or refresh, production is there at once.
    std::function<void(const ShowRequest &request, const QString &orderId)> showLocate = doNothing<>;

    // Opens a record on its screen, by table code ("TSPR").
    struct RecordScreen {
        int role = 0; // Pers::Role without which nobody gets there, as by the screen's button
        // The screen, or nullptr when there is no such record.
        std::function<ui::Form *(const QString &id, ui::Form *owner, int callerKind)> open;
    };
    QHash<QString, RecordScreen> openRecord;

    // --- Screens for a machine and a time; false when the person may not use them.
    // Production recording. With a quantity it stands there ready to be confirmed, and `readyQuantity` tells
    // what became of it.
    struct ReadyQuantity {
        enum Kind { Scrap = 1, Rework = 2, Good = 3 };
        int kind = Good;
        double quantity = 0; // base units
        QString explanation;
        QString stamp;
        QString product; // that was made; empty: what the machine made then
        QString orderId; // of its order
    };
    enum class EntryState { Open, Entered, Cancelled };
    std::function<bool(const ShowRequest &request, const std::optional<ReadyQuantity> &quantity)>
        showProduction = doNothing<bool>;
    std::function<EntryState()> readyQuantity = [] { return EntryState::Cancelled; };
    std::function<bool(const ShowRequest &request)> showTimeSheet = doNothing<bool>;
    // The self-inspections to do.
    struct InspectionsRequest {
        QString machine;
        bool ofOwnTeam = false; // for persons in one team, where the terminal wants that
        ui::Form *returnTo = nullptr;
    };
    std::function<bool(const InspectionsRequest &request)> showInspections = doNothing<bool>;

    // --- Screens about work orders
    // All of it, to read.
    std::function<void(const QString &order, ui::Form *returnTo)> viewOrder = doNothing<>;
    struct PlanRequest {
        QString line; // the same with the machine: empty for all
        QString machine;
        QString order;
        QString from; // stamp
        QString filter;
        int status = 8; // 8: pending
        bool asChart = false;
        ui::Form *returnTo = nullptr;
    };
    std::function<void(const PlanRequest &request)> showPlan = doNothing<>;
    struct MaterialsRequest {
        QString product;
        QString owner; // order or production record
        QString orderId;
        QString machDate;
        bool edit = false;
        bool changeReference = false;
        ui::Form *returnTo = nullptr;
    };
    std::function<void(const MaterialsRequest &request)> showMaterials = doNothing<>;
    struct RouteRequest {
        QString order;         // who owns the steps
        QString keeper = {};   // who gets them when they are others; empty: the same
        QString route = {};    // of its product, which is chosen; empty: none
        bool isCustom = false; // the order has steps of its own
        ui::Form *returnTo = nullptr;
        std::function<void()> stored = {}; // the order has steps of its own now
    };
    std::function<void(const RouteRequest &request)> editRoute = doNothing<>; // the steps of an order
    // The plant's stock of a material, to record from which of it an input was taken.
    struct StockRequest {
        QString movement; // the input
        QString product;
        QString orderId;
        double target = 0;
        QString owner; // production record
        QString machine;
        double weight = 1;
        double equivalence = 1;
        bool inKilograms = false;
        QString lot;
        QString location;
        QString unit;
        ui::Form *returnTo = nullptr;
        std::function<void()> closed = {}; // the input may be another one now
    };
    std::function<void(const StockRequest &request)> showStock = doNothing<>;
    // The planned states of a machine, or of an area's.
    std::function<void(const ShowRequest &request, const QString &line)> showShiftPlan = doNothing<>;

    // Straight into choosing a new time usage of one kind. Whoever leaves without one when the machine is to
    // stop lets it stop without a cause; one that is to start stays as it is.
    std::function<bool(const ShowRequest &request, int timeUsageFilter)> enterTimeUsage = doNothing<bool>;
    // Work orders of a machine, else of an area.
    std::function<bool(const ShowRequest &request, const QString &area)> showOrders = doNothing<bool>;
    std::function<bool(const ShowRequest &request)> showConsumption = doNothing<bool>;
    // Entering those of quality.
    std::function<bool(const ShowRequest &request)> showMeasures = doNothing<bool>;
    // Who works on a machine of the area, now or in the plan.
    std::function<bool(const ShowRequest &request, const QString &area, bool plan)> assignPersons =
        doNothing<bool>;
    // To areas: a machine, else an area or what stands in it.
    struct AreaChoice {
        QString machine;
        QString area;
        bool onlyContents = false;
        QStringList assigned; // to which it belongs now
    };
    std::function<bool(ui::Form *returnTo, const AreaChoice &choice)> assignToAreas = doNothing<bool>;
    std::function<bool(const ShowRequest &request)> showRegister = doNothing<bool>;
    // To read them; one measure of the product ("program-code"), or all.
    std::function<void(const ShowRequest &request, const QString &product, const QString &measure)>
        locateMeasures = doNothing<>;
    // To say why a sample (Spcd::Id2 and SubGroup) lies outside its limits.
    std::function<void(const ShowRequest &request, const QString &sample, const QString &subGroup)>
        justifyMeasure = doNothing<>;
    // Where the measures are entered that an alert (Spca::GetId2) is about; with its text.
    std::function<void(const QString &alert, const QString &text)> showAlert = doNothing<>;
    std::function<bool(ui::Form *returnTo)> showConfiguration = doNothing<bool>;
    std::function<void(ui::Form *returnTo)> showConfigurationWizard = doNothing<>;

    // The screen saver with its reports.
    std::function<bool()> isScreenSaverShown = doNothing<bool>;
    std::function<void()> showScreenSaver = doNothing<>;
    std::function<void()> closeScreenSaver = doNothing<>;
};
Screens &screens();

// Inspections have just begun at the machine. Who does them sees them at once; others go on.
void showNewInspections(const QString &machine, ui::Form *returnTo);
