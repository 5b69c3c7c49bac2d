// Lists of the persons whom one may see.
#include "comm/trace.h"
#include "comm/user.h"
#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/system/ProgramState.h"
#include "data/area/PeMa.h"
#include "data/area/peli.h"
#include "data/machine/Tius.h"
#include "data/people/Pers.h"
#include "data/people/PersonnelFields.h"
#include "data/people/rights.h"

using namespace Qt::StringLiterals;

namespace {

// Persons whose machine is one of the viewer's, when the viewer may not see all.
EdbQuery visibleTo(const Pers &viewer, const QString &fields, const QString &where = {}) {
    EdbQuery query{.table = u"Pers"_s, .fields = fields, .where = where};
    if (!viewer.CanSeeAllResources()) {
        query.join1 = u"PeMa"_s;
        query.whereJoin1 = modMain::GetPersonMachineFilter(false, viewer.Id);
    }
    return query;
}

QString nameText(const EdbRows &rows) {
    const QString lastName = rows.text("LastName");
    return rows.text("Id") + u'-' + rows.text("Name") + (lastName.isEmpty() ? QString() : u' ' + lastName);
}

QString rowText(const Pers &person, const QString &login) {
    const auto text = [](auto number) { return VarnekUtiCommon::FieldToText(number); };
    return QStringList{person.Id,
                       person.Name,
                       person.LastName,
                       person.Lang,
                       person.Email01,
                       person.Email02,
                       person.Code,
                       text(int(person.Tooltips)),
                       text(person.Y0),
                       text(person.G0),
                       person.Lines,
                       person.Processes,
                       person.Id_Proc,
                       text(person.Roles),
                       person.Pass,
                       person.Fields_Production,
                       person.Fields_Autocontrol,
                       login,
                       person.Expire,
                       text(int(person.ScheduleAtStart)),
                       text(person.AlertsWeekDays),
                       text(int(person.AlertsType)),
                       person.AlertsAt,
                       person.AlertsSent,
                       person.SSO,
                       Regional::SafeFormatNumber(double(person.MaxUnits) * 100, 2, {.groupDigits = true}),
                       person.DecimalSymbol,
                       text(person.ScheduleFields),
                       text(int(person.OrderScheFields)),
                       text(int(person.Notify)),
                       {}, // the mark for a new password is never shown
                       text(person.MaxTime),
                       {}}
        .join(u'\t');
}

QStringList rowTexts(const EdbQuery &query) {
    const QStringList columns = query.fields.split(u',');
    QStringList texts;
    for (EdbRows rows(query); rows; rows.next()) {
        QStringList values;
        for (const QString &column : columns)
            values << rows.text(column);
        texts << values.join(u'\t');
    }
    return texts;
}

// What else belongs to the persons, by person; one read each for all of them.
struct Relations {
    explicit Relations(const QString &person)
        : lines(peli::VisibleLinesByPerson(person)), machines(PeMa::MachinesByPerson(person)),
          production(fieldsByPerson<PersonnelFieldsProducts>(person)),
          autocontrol(fieldsByPerson<PersonnelFieldsAutoctrl>(person)) {}
    void addTo(Pers &person) const {
        person.Lines = lines.value(person.Id).join(u',');
        person.Processes = machines.value(person.Id).join(u',');
        person.Fields_Production = production.value(person.Id).join(u'|');
        person.Fields_Autocontrol = autocontrol.value(person.Id).join(u'|');
    }
    QHash<QString, QStringList> lines;
    QHash<QString, QStringList> machines;
    QHash<QString, QStringList> production;
    QHash<QString, QStringList> autocontrol;
};

// Login names by person, asked only when somebody has one.
QHash<QString, QString> loginsOf(const QList<Pers> &persons) {
    if (std::none_of(persons.begin(), persons.end(),
                     [](const Pers &person) { return person.HasRole(Pers::HasCentralAccount); }))
        return {};
    const CompanyState &company = program().company;
    return user::LoadIds_User(company.CurrentDBIP, company.CurrentDBPort, company.CurrentCompanyId);
}

} // namespace

QString Pers::Properties() {
    return u"id,name,lastname,language,email01,email02,code,tooltips,y0,g0,areas,processes,process,roles,"
           "password,fields_production,fields_autocontrol,user,expire,alertsweekdays,alertstype,alertsat,"
           "alertssent,sso,maxunits,decimalsymbol,schedulefields,orderschefields,notify,resetFields,"
           "reset_password,maximun_time"_s.replace(u',', u'\t');
}

QString Pers::Fields() {
    return u"Id,Name,LastName,Lang,Email01,Email02,Code,Tooltips,Y0,G0,,,Id_Proc,Roles,Pass,,,,Expire,"
           "AlertsWeekDays,AlertsType,AlertsAt,AlertsSent,SSO,MaxUnits,DecimalSymbol,ScheduleFields,"
           "OrderScheFields,Notify,ResetPass,MaxTime"_s.replace(u',', u'\t');
}

QStringList Pers::Load(const QString &id, const QString &fields) const {
    EdbQuery query = id.isEmpty() ? visibleTo(*this, {}) : visibleTo(Pers(), {}, u"Id="_s + sqlText(id));
    query.fields = fields.isEmpty() ? u"z9pers.*"_s : fields;
    if (!fields.isEmpty())
        return rowTexts(query);

    QList<Pers> persons = record::load<Pers>(query);
    const Relations relations(id);
    const auto logins = loginsOf(persons);
    QStringList rows;
    for (Pers &person : persons) {
        relations.addTo(person);
        rows << rowText(person, person.HasRole(HasCentralAccount) ? logins.value(person.Id) : QString());
    }
    return rows;
}

QStringList Pers::LoadId() const {
    return columnTexts(visibleTo(*this, u"Id"_s));
}

void Pers::LoadIdCode(QStringList &ids, QStringList &codes) const {
    ids.clear();
    codes.clear();
    for (EdbRows rows(visibleTo(*this, u"Id,Code"_s)); rows; rows.next()) {
        ids << rows.text("Id");
        codes << rows.text("Code");
    }
}

QStringList Pers::LoadId_ByRole(int role) const {
    QStringList ids;
    for (EdbRows rows(visibleTo(*this, u"Id,Roles"_s)); rows; rows.next()) {
        if (VarnekUtiCommon::IsBitSet(rows.bits("Roles"), role))
            ids << rows.text("Id");
    }
    return ids;
}

QStringList Pers::LoadId_NameAndLastName(bool onlyActive) const {
    const VarnekCom::ProcedureTrace trace(u"LoadId_NameAndLastName"_s);
    const QString active = u"Expire='' OR Expire>"_s + sqlText(VarnekUtiCommon::GetNowStamp());
    QStringList persons;
    for (EdbRows rows(visibleTo(*this, u"Id,Name,LastName"_s, onlyActive ? active : QString())); rows;
         rows.next())
        persons << nameText(rows);
    return persons;
}

void Pers::AddNameAndLastNameToList(QStringList &ids) const {
    const VarnekCom::ProcedureTrace trace(u"AddNameAndLastNameToList"_s);
    if (ids.isEmpty())
        return;
    QHash<QString, QString> names;
    for (EdbRows rows(visibleTo(*this, u"Id,Name,LastName"_s, u"Id IN ("_s + sqlTextList(ids) + u')')); rows;
         rows.next())
        names.insert(rows.text("Id").toUpper(), nameText(rows));
    for (QString &id : ids)
        id = names.value(id.toUpper(), id);
}

QStringList Pers::CheckUserProcessRelation(const QString &machine) const {
    return machine.isEmpty() ? QStringList()
                             : columnTexts(visibleTo(*this, u"Id"_s, u"Id_Proc="_s + sqlText(machine)));
}

bool Pers::Available() const {
    EdbQuery query = visibleTo(*this, u"Id"_s);
    query.limit = 1;
    return bool(EdbRows(query));
}

bool Pers::Id_Proc_Associated(const QString &machine, const QString &personsMachine) const {
    return machine.isEmpty() ? !personsMachine.isEmpty() : !CheckUserProcessRelation(machine).isEmpty();
}

QString Pers::Id_TU_Default_Based_On_Pers_Id_Proc(const QString &machine,
                                                  const QString &personsMachine) const {
    return Id_Proc_Associated(machine, personsMachine) ? Tius::GetTUTypeDef(Tius::Production) : QString();
}
