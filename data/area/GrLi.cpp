/*
 * Passes GrLi to the shared record functions, which list its properties and turn it into JSON and
 * back.
 */
#include "data/area/GrLi.h"

#include "data/recordJson.h"

using namespace Qt::StringLiterals;

QString GrLi::Properties() {
    return record::properties<::GrLi>();
}

QString GrLi::ExportToJSON() const {
    return record::toJson(*this);
}

void GrLi::ImportFromJSON(const QString &json) {
    record::fromJson(json, *this);
}
