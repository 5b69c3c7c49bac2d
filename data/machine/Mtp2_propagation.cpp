// Copies of standards to other time usages, and to the scrap and rework of a product.
#include "core/lang/VarnekLan.h"
#include "data/fields/fieldChanges.h"
#include "data/machine/Mtp2.h"
#include "data/machine/Tius.h"
#include "data/order/Prod.h"
#include "data/order/Prpr.h"
#include "data/order/productTypes.h"
#include "data/record/Tstu.h"

using namespace Qt::StringLiterals;

namespace {

QString fieldsRefused() {
    return VarnekLan::GetMessageText(u"3"_s, VarnekLan::TranslateText(u"Update"_s),
                                     VarnekLan::TranslateText(u"cmdFields"_s));
}

// Of several steps that go on after a failure.
void keepFirst(QString *error, const QString &reason) {
    if (error && error->isEmpty())
        *error = reason;
}

} // namespace

bool Mtp2::createCopyOf(const QString &sourceId, QString *error) const {
    if (!Create(error))
        return false;
    // The standard can be worked with all the same when a field is missing; the user is told.
    const modFields::KeepFieldSet others;
    modFields::LoadOwnerFieldDefs(u"ProF"_s, {}, sourceId, modFields::OrderFields, Machine());
    if (!modFields::CopyFieldDefsToOwner(Id))
        keepFirst(error, fieldsRefused());
    return true;
}

// A grid's row: as those of Load, but with a letter for the type and without the last column.
QString Mtp2::rowText(const QString &language) const {
    Prod product;
    if (!product.GetRecord(Product()))
        return {};
    QStringList fields = record::texts(*this, record::Numbers::Plain);
    const QString operationTime = fields.takeLast();
    fields[0] = product.Id;
    fields.insert(1, product.DescByLang(language));
    fields.insert(2, modMain::GetProdTypeText(product.ProdType).left(1));
    fields << VarnekUtiCommon::FieldToText(VarnekUtiCommon::StampToDate(Start())) << Start() << operationTime;
    return fields.join(u'\t');
}

bool Mtp2::PropagateMTP2(const QString &machine, const QString &fromTimeUsage, const QString &toTimeUsage,
                         const QString &product, QString *error) {
    Tius target;
    if (fromTimeUsage == toTimeUsage || !target.GetRecord(toTimeUsage) || target.TUType != Tius::Production)
        return false;
    if (GetRecord(machine, toTimeUsage, product))
        return true;
    if (!GetRecord(machine, fromTimeUsage, product))
        return false;
    const QString sourceId = Id;
    replaceKeyPart(1, toTimeUsage);
    return createCopyOf(sourceId, error);
}

bool Mtp2::IsThereScrapOrReworkToPropagate(const QString &machine, const QString &timeUsage,
                                           const QString &product) {
    return GetRecord(machine, timeUsage, product) && (!Prpr::ProdBadRel(product, modMain::Scrap).isEmpty() ||
                                                      !Prpr::ProdBadRel(product, modMain::Rework).isEmpty());
}

bool Mtp2::PropagateToScrapRework(const QString &machine, const QString &timeUsage, const QString &product,
                                  const QString &language, QStringList &rows, QString *error) {
    rows.clear();
    if (!GetRecord(machine, timeUsage, product))
        return false;
    const Mtp2 source = *this;
    bool anyCopied = false;
    for (const QString &related :
         Prpr::ProdBadRel(product, modMain::Scrap) + Prpr::ProdBadRel(product, modMain::Rework)) {
        Mtp2 copy = source;
        QString reason;
        // A standard that is there already keeps its values and fields.
        const bool isCopied = copy.SetProd(related) && !edb().ExistsRecordById(u"MTP2"_s, copy.Id) &&
                              copy.createCopyOf(source.Id, &reason);
        keepFirst(error, reason);
        if (!isCopied)
            continue;
        *this = copy;
        if (!language.isEmpty())
            rows << rowText(language);
        anyCopied = true;
    }
    return anyCopied;
}

bool Mtp2::PropagateMTP2AndFields(const QStringList &records, const Period &period, QString timeUsageBefore,
                                  const QString &timeUsageAfter, const QString &machine, QString *error) {
    bool anyPropagated = false;
    bool isComplete = true;
    for (const QString &row : records) {
        const QString recordId = row.section(u'\t', 0, 0);
        const QString product = row.section(u'\t', 1, 1);
        if (Tius::GetType(timeUsageBefore) != Tius::Production) {
            // Not a producing state: what counts is the one in which the machine produced last.
            Tstu before;
            before.GetStatusByEndTime(machine, period.start);
            timeUsageBefore = Tstu::ActTU(before.StartTime(), period.limit, period.start, machine);
        }
        if (!GetRecord(machine, timeUsageBefore, product, period.start))
            continue;
        const QString sourceId = Id;
        QString reason;
        if (PropagateMTP2(machine, timeUsageBefore, timeUsageAfter, product, &reason)) {
            if (!moveFieldValues(recordId, sourceId))
                keepFirst(&reason, fieldsRefused());
            anyPropagated = true;
        }
        isComplete &= reason.isEmpty();
        keepFirst(error, reason);
    }
    return anyPropagated && isComplete;
}

// From the fields of the source to those of this standard. The user is told when one can't be moved.
bool Mtp2::moveFieldValues(const QString &record, const QString &sourceId) const {
    const modFields::KeepFieldSet others;
    const auto read = [&](const QString &standard) {
        modFields::PrepareOwnerFields({.owner = Product(),
                                       .owner2 = standard,
                                       .record = record,
                                       .kind = modFields::AllKinds,
                                       .machine = Machine()});
    };
    read(Id);
    modFields::PushFieldSet();
    read(sourceId);
    return modFields::SaveFieldValues(u"PrFi"_s, Machine(), Id, record);
}
