// The lists beside the entries, and what can be done with a chosen person: copying roles, dashboards and the
// link to the reports.
#include "comm/VarnekCom.h"
#include "comm/VarnekDev.h"
#include "config/frmConfPersonnel.h"
#include "platform/ui/clipboard.h"

#include <array>

using namespace Qt::StringLiterals;

namespace {

// The roles in the order of the list: those of one theme stand together.
constexpr std::array roleOrder{0,  1,  2,  39, 3,  4,  5,  6,  7,  8,  9,  10, 40, 11,
                               12, 13, 14, 15, 41, 16, 17, 18, 19, 20, 21, 22, 23, 24,
                               25, 33, 34, 26, 27, 35, 36, 37, 38, 28, 29, 30, 31, 32};

constexpr qint64 bitOf(int role) {
    return qint64(1) << role;
}

QStringList selectedOf(const ui::ListBox &list, const QStringList &values) {
    QStringList selected;
    for (int i = 0; i < list.listCount(); ++i) {
        if (list.isSelected(i))
            selected << values.value(i);
    }
    return selected;
}

} // namespace

void frmConfPersonnel::connectLists() {
    for (ui::ListBox *box : {lstRole, lstFieldsSche, lstFieldsProd}) {
        box->setMultiSelect(true);
        connect(box, &ui::Widget::clicked, this, [this] {
            if (!m_isFilling)
                showNextStep();
        });
    }
    connect(lstRole, &ui::Widget::clicked, this, &frmConfPersonnel::roleClicked);
    const auto pressed = [this](TarskButton *button, auto action) {
        connect(button, &TarskButton::clicked, this, action);
    };
    pressed(cmdMoreLists, [this] { showList(lstRole->visible() ? 1 : lstFieldsSche->visible() ? 2 : 0); });
    pressed(cmdCopyPasteRoles(0), &frmConfPersonnel::copyRoles);
    pressed(cmdCopyPasteRoles(1), &frmConfPersonnel::pasteRoles);
    pressed(cmdCheck, &frmConfPersonnel::tellWhoHasRole);
    pressed(cmdDashBoardCopy, &frmConfPersonnel::copyDashboard);
    pressed(cmdDashBoardPaste, &frmConfPersonnel::pasteDashboard);
    pressed(cmdCopyLink, &frmConfPersonnel::copyReportLink);
}

// In the language of who opens the window.
void frmConfPersonnel::fillLists() {
    lstRole->clear();
    for (const int role : roleOrder)
        lstRole->addItem(VarnekDev::GetRoleText(role));
    lstFieldsSche->clear();
    lstFieldsSche->addItems(VarnekLan::TranslateText(u"pgrtSchedule"_s).split(u',').sliced(1));
    QMap<QString, QString> fields; // products share them
    for (EdbRows rows({.table = u"ProF"_s, .fields = u"Var,z9prof.Desc"_s}); rows; rows.next())
        fields.insert(rows.text("Var"), rows.text("Desc"));
    fields.remove({});
    m_productFields = fields.keys();
    lstFieldsProd->clear();
    for (const auto &[variable, description] : fields.asKeyValueRange())
        lstFieldsProd->addItem(variable + u'-' + description);
}

void frmConfPersonnel::showList(qsizetype wanted) {
    for (qsizetype i = 0; i < std::ssize(m_lists); ++i) {
        for (ui::Widget *control : m_lists[i])
            control->setVisible(i == wanted);
    }
}

// --- What they hold

void frmConfPersonnel::entriesShown() {
    const Person &person = shown();
    showRoles(person.Roles);
    for (int i = 0; i < lstFieldsSche->listCount(); ++i)
        lstFieldsSche->setSelected(i, VarnekUtiCommon::IsBitSet(person.ScheduleFields, i));
    const QStringList fields = person.Fields_Production.split(u'|');
    for (int i = 0; i < lstFieldsProd->listCount(); ++i)
        lstFieldsProd->setSelected(i, fields.contains(m_productFields[i], Qt::CaseInsensitive));
    txtPassword->setText(shownPassword(person));
    m_lines.show(person.Lines, m_shownRow < 0);
    m_processes.show(person.Processes, m_shownRow < 0);
    enableReportLink();
}

bool frmConfPersonnel::isEdited() const {
    return ConfigurationOf::isEdited() || typedPassword() || m_lines.isEdited() || m_processes.isEdited() ||
           rolesInList() != shown().Roles || scheduleFieldsInList() != shown().ScheduleFields ||
           productFieldsInList() != shown().Fields_Production;
}

void frmConfPersonnel::showRoles(qint64 roles) {
    for (int i = 0; i < int(roleOrder.size()); ++i)
        lstRole->setSelected(i, VarnekUtiCommon::IsBitSet(roles, roleOrder[i]));
    m_roles = roles;
}

qint64 frmConfPersonnel::rolesInList() const {
    qint64 roles = 0;
    for (int i = 0; i < int(roleOrder.size()); ++i) {
        if (lstRole->isSelected(i))
            roles |= bitOf(roleOrder[i]);
    }
    return roles;
}

// What the list doesn't offer stays as it is, here and below.
qint64 frmConfPersonnel::scheduleFieldsInList() const {
    qint64 fields = shown().ScheduleFields;
    for (int i = 0; i < lstFieldsSche->listCount(); ++i)
        fields = lstFieldsSche->isSelected(i) ? fields | bitOf(i) : fields & ~bitOf(i);
    return fields;
}

QString frmConfPersonnel::productFieldsInList() const {
    QStringList fields = shown().Fields_Production.split(u'|', Qt::SkipEmptyParts);
    const QStringList selected = selectedOf(*lstFieldsProd, m_productFields);
    fields.removeIf([&](const QString &field) {
        return m_productFields.contains(field, Qt::CaseInsensitive) &&
               !selected.contains(field, Qt::CaseInsensitive);
    });
    for (const QString &field : selected) {
        if (!fields.contains(field, Qt::CaseInsensitive))
            fields << field;
    }
    return fields.join(u'|');
}

// --- Roles

void frmConfPersonnel::roleClicked() {
    const qint64 wanted = rolesInList();
    const qint64 changed = wanted ^ m_roles;
    if (m_isFilling || changed == 0)
        return;
    const ScopedValue asking(m_isFilling, true);
    const bool isAllowed = std::ranges::all_of(roleOrder, [&](int role) {
        return (changed & bitOf(role)) == 0 || mayChangeRole(role, (wanted & bitOf(role)) != 0);
    });
    showRoles(isAllowed ? wanted : m_roles);
    showNextStep();
}

bool frmConfPersonnel::mayChangeRole(int role, bool isGranted) {
    if (role == Pers::SuperAdministrator && !CurrentPerson().HasRole(role)) {
        VarnekLan::ShowMessage(u"OnlySuperAdmin"_s);
        return false;
    }
    if (role != Pers::SuperAdministrator && role != Pers::Administrator)
        return true;
    if (isGranted) {
        const std::optional<QString> typed = typedPassword();
        const bool hasPassword = typed ? !typed->isEmpty() : !shown().Pass.isEmpty();
        return role != Pers::Administrator || hasPassword ||
               deny(txtPassword, u"RoleAdminNeedsNewPassword"_s);
    }
    return m_shownRow < 0 || !isOwn(shown()) ||
           VarnekLan::ShowMessage(role == Pers::Administrator ? u"ConfirmNotAdmin"_s
                                                              : u"ConfirmNotSuperAdmin"_s) != VarnekLan::No;
}

void frmConfPersonnel::copyRoles() {
    m_copiedRoles = chosen() ? std::optional(chosen()->Roles) : std::nullopt;
    cmdCopyPasteRoles(1)->setEnabled(m_copiedRoles.has_value());
}

// Administrators are made one by one, by a press on that role.
void frmConfPersonnel::pasteRoles() {
    if (!chosen())
        return;
    constexpr qint64 kept = bitOf(Pers::Administrator) | bitOf(Pers::SuperAdministrator);
    showRoles((*m_copiedRoles & ~kept) | (m_roles & kept));
    showNextStep();
}

void frmConfPersonnel::tellWhoHasRole() const {
    if (lstRole->listIndex() < 0) {
        VarnekLan::ShowMessage(u"SelectRole"_s);
        return;
    }
    const int role = roleOrder[size_t(lstRole->listIndex())];
    QStringList persons;
    for (const Person &person : list()) {
        if (person.HasRole(role))
            persons << person.Id + u'-' + person.Name + u' ' + person.LastName;
    }
    const QString name = VarnekDev::GetRoleText(role);
    persons.isEmpty()
        ? VarnekLan::ShowMessage(u"RolesListNoUsers"_s, name)
        : VarnekLan::ShowMessage(u"RolesListOfUsers"_s, name, QString(persons.join(u", "_s) + u'.'));
}

// --- Dashboards and reports

void frmConfPersonnel::copyDashboard() {
    if (!chosen()) {
        VarnekLan::ShowMessage(u"SelectInGrid"_s);
        return;
    }
    m_copiedDashboard = chosen()->Id;
    cmdDashBoardPaste->setEnabled(true);
}

// The central station copies it, for persons that it knows.
void frmConfPersonnel::pasteDashboard() {
    const Person *person = chosenAndStored();
    if (!person || VarnekLan::ShowMessage(u"DashboardReplaceConfirm"_s) != VarnekLan::Yes)
        return;
    const QString target = person->Id;
    const ui::WaitCursor wait(this);
    VarnekCom::SendToCentral(VarnekUtiCommon::GetNowStamp(),
                             QStringList{u"[DC]"_s, m_copiedDashboard, target}.join(u'|'));
}

// Only who has just given the password knows it, and can hand the link out.
void frmConfPersonnel::enableReportLink() const {
    const std::optional<QString> password = typedPassword();
    cmdCopyLink->setEnabled(m_shownRow >= 0 && shown().HasRole(Pers::OpensReports) && password &&
                            !password->isEmpty());
}

// The address holds the password: it must reach neither a log nor a message.
void frmConfPersonnel::copyReportLink() const {
    const std::optional<QString> password = typedPassword();
    if (!chosen() || !password) {
        VarnekLan::ShowMessage(u"SelectInGrid"_s);
        return;
    }
    const CompanyState &company = program().company;
    const QString query =
        u"bdd=%1&username=%2&password="_s.arg(company.CurrentCompanyId, txtId->text()) + *password;
    clipboard::setText(company.WebServerUrl + u"/tarskZ9/client/index.php?"_s +
                       modCommon::TextToHexCodes(query));
    VarnekLan::ShowMessage(u"LinkToAccessReportsCopied"_s);
}
