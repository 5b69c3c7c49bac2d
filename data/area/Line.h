// An area of the plant (table Line): it holds machines or other areas.
#pragma once
#include "data/area/GrLiSet.h"
#include "data/area/Lins.h"
#include "data/area/OeeL.h"
#include "data/machine/Targets.h"

struct Mach;

struct Line : Targets {
    enum Type { OfMachines, OfAreas };

    QString Id;
    QString Desc;
    QString Alg; // formula of its figures: ids in double quotes, joined by "+"
    QString Img; // its picture
    qint16 ImgWidth = 0;
    qint16 ImgHeight = 0;
    quint8 eType = OfMachines;
    QString WBS;          // work breakdown code
    QString DriverIP;     // where its video comes from
    quint8 Scheduled = 0; // works on orders as a whole
    quint8 Archived = 0;  // hidden from normal lists

    // No columns.
    QString Elements;    // comma list of its machines or areas, as far as the current person may use them
    QString Represent;   // the machine that stands for it
    qint32 VisColor = 0; // what LineColorView found out
    QString VisLabel;
    OeeL OEE;
    Lins State;
    GrLiSet Graphic;

    static constexpr const char *table = "Line";
    static constexpr auto columns() {
        return record::joined<Line>(
            record::columns<Line>(
                {{"Id", &Line::Id}, {"Desc", &Line::Desc, "description"}, {"Alg", &Line::Alg, "formula"}}),
            Targets::columns(),
            record::columns<Line>({{"Img", &Line::Img, "background"},
                                   {"ImgWidth", &Line::ImgWidth, "width"},
                                   {"ImgHeight", &Line::ImgHeight, "height"},
                                   {"eType", &Line::eType, "type"},
                                   {"WBS", &Line::WBS},
                                   {"DriverIP", &Line::DriverIP, nullptr, ColumnKind::Address},
                                   {"Scheduled", &Line::Scheduled},
                                   {"Archived", &Line::Archived}}));
    }

    // Fractions of 1.
    float GreenTargetOEE() const { return G0 * G1 * G2 / 1000000; }
    float YellowTargetOEE() const { return Y0 * y1 * y2 / 1000000; }
    float GreenTargetEP() const { return G1 * G2 * G3 / 1000000; }
    float YellowTargetEP() const { return y1 * y2 * Y3 / 1000000; }

    // --- Reading (Line.cpp). Only areas that the current person is assigned to: a new one is found as soon
    // as peli::Create has linked it.
    bool LoadRecord(const QString &id);
    void LoadGraphic() { Graphic.LoadByIdLine(Id); }
    static QString GetDescById(const QString &id);
    static quint8 GetTypeById(const QString &id);
    QList<Mach> GetMachs() const; // with figures and states; nothing for an area of areas

    static QString Properties(); // keys of the JSON form
    QString ToStr() const;
    QString ExportToJSON() const;
    void ImportFromJSON(const QString &json); // never throws; what can't be read stays as it was

    // --- Changes (Line_changes.cpp)
    // With its members, and the rights of its persons and terminals on them. All or nothing.
    bool Insert(QString &error) const;
    bool Update(QString *error = nullptr) const; // not its members
    static void UpdateType(const QString &id, quint8 type);
    // With all that refers to it, but not its machines; when it is refused everything stays. Whoever calls it
    // asks the user first (AreaDeleteConfirm).
    static bool Delete(const QString &id, QString &error);
    // Gives the area a user-defined field, or the one that it has new values.
    bool CreateField(int order, const QString &variable, const QString &values) const;

    // --- Members (Line_changes.cpp)
    // Ids of the comma list that are not in the old one.
    static QString AddedElements(const QStringList &oldList, const QString &newList);
    // Machines or areas (comma lists) that stand in the area from now on: see ShareMachines in assignments.h.
    static bool AccessGrantToProcesses(const QString &id, const QString &machines, QString *error = nullptr);
    static bool AccessGrantToAreas(const QString &id, const QString &areas, QString *error = nullptr);
    // What forbids to delete an area: an area in it or a work order. Throws when the database doesn't answer.
    enum Reference { Member, Order };
    static bool CheckIfInRel(const QString &id, Reference &kind, QString &text);
    static QString FormulaOf(const QStringList &members);
    // Type and formula after the members have changed. A formula that was typed stays: only one that was the
    // sum of the former members is made anew. Without any member (that produces) both stay: false.
    static bool AlgAndeTypeUpdateByProcesses(const QString &id, const QStringList &former);
    static bool AlgAndeTypeUpdateByLines(const QString &id, const QStringList &former);

    // --- What a view shows (Line_view.cpp)
    // Sets VisColor and VisLabel: period 0 from the present states of its machines, else from its figures.
    // Without figures they are read.
    void LineColorView(int period, int kind, const OeeL *oee = nullptr);
    // The same for many areas as LineSet::LoadByIds read them with their figures, in a few queries.
    static void ColorLines(QList<Line> &lines, int period, int kind);

private:
    void showFigure(int period, int kind, const OeeL &oee);
    void show(int colorRole, const QString &figure = {});
};
