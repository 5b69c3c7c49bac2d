#include "data/quality/Cauf.h"

#include "core/db/requireAnswer.h"
#include "data/fields/ProF.h"

using namespace Qt::StringLiterals;

QStringList Cauf::GetFields() {
    QStringList labels = columnTexts({.table = u"CAuF"_s, .fields = u"z9cauf.`Desc`"_s}, u"Desc"_s);
    labels.removeAll(QString());
    labels.removeDuplicates();
    return labels;
}

taskParts::ByTask Cauf::partsOf(const QStringList &tasks) {
    QList<ProF> fields =
        record::load<ProF>({.table = u"CAuF"_s, .where = taskParts::ofTasks(tasks, u"Id2"_s)});
    requireAnswer();
    taskParts::ByTask parts;
    for (ProF &field : fields) {
        const QString task = std::exchange(field.Id2, {});
        field.Id.clear();
        field.Order = 0;
        parts[task] << record::texts(field, record::Numbers::Plain).join(u'\t');
    }
    return parts;
}

bool Cauf::CheckEqualFields(const QStringList &tasks) {
    return taskParts::areEqual(partsOf(tasks), tasks);
}
