#include "config/frmConfEvents.h"
#include "data/record/Even.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int lastType = std::numeric_limits<quint8>::max();

} // namespace

frmConfEvents::frmConfEvents()
    : ConfigurationOf(u"frmConfEvents"_s, {.record = "Eevent",
                                           .columns = {"grtEvents",
                                                       {{"4NR", &EventType::Id},
                                                        {"25AL", &EventType::Desc},
                                                        {"3NL", &EventType::AvailableForUsers, &asTick}}},
                                           .isBefore = [](const EventType &a, const EventType &b) {
                                               return a.Id.toInt() < b.Id.toInt();
                                           }}) {
    using namespace layout;
    buildFrame({
        .title = u"Events"_s,
        .helpPage = u"confevents.html"_s,
        .records = records("mshEvents"),
        .entries = {row({field(label(lblCod, "lblCod"), combo(cmbId, "cmbId")).width(112),
                         field(label(lblDesc, "lblDesc"), text(txtDesc, "txtDesc"))}),
                    unlabelled(check(chkAvailableForUsers, "chkAvailableForUsers"))},
    });
    for (int type = Even::FirstOwn; type <= lastType; ++type)
        cmbId->addItem(QString::number(type));
    cmbId->setListIndex(0);
    txtDesc->setMaxLength(30);
    m_entries.item(cmbId, &EventType::Id)
        .text(txtDesc, &EventType::Desc, "lblDescKeyb", neededText)
        .check(chkAvailableForUsers, &EventType::AvailableForUsers);
}

EventType frmConfEvents::newRecord() const {
    EventType type;
    int id = Even::FirstOwn;
    const auto isTaken = [&](const EventType &other) { return other.Id.toInt() == id; };
    while (id < lastType && std::ranges::any_of(list(), isTaken))
        ++id;
    type.Id = QString::number(id);
    type.AvailableForUsers = chkAvailableForUsers->isTicked() ? 1 : 0;
    return type;
}

bool frmConfEvents::isEdited() const {
    return ConfigurationOf::isEdited() && !(m_shownRow < 0 && txtDesc->text().isEmpty());
}

// One of the system's can't be chosen: it waits for another number.
bool frmConfEvents::mayStore(EventType &, const EventType *) const {
    if (cmbId->listIndex() < 0)
        return refuseMissing(cmbId);
    return checkCharacters(txtDesc, u"lblDescKeyb"_s);
}

QString frmConfEvents::usersOf(const EventType &type) const {
    return usersOf::eventType(type.Id);
}
