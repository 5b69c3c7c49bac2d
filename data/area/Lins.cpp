/*
 * Reads and creates LinS rows and turns them into JSON and back, leaving the work to the record
 * helpers, which take the fields from Lins::columns().
 */
#include "data/area/Lins.h"

#include "comm/VarnekCom.h"
#include "data/recordJson.h"

using namespace Qt::StringLiterals;

QString Lins::Properties() {
    return record::jsonNames<Lins>().join(u'\t');
}

bool Lins::LoadById(const QString &line) {
    return record::loadById(line, *this, "Id_Line");
}

bool Lins::Create(const QString &line, QString *error) {
    return VarnekCom::SendChange(u"New LinS "_s + line, ChangeRecord::insert(u"LinS"_s).key(line), error);
}

QString Lins::ExportToJSON() const {
    return record::toJson(*this);
}

void Lins::ImportFromJSON(const QString &json) {
    record::fromJson(json, *this);
}
