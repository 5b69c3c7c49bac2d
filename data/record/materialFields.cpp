/*
 * Collects the field values of a production's inputs and outputs from the operator, after settling
 * which products the inputs are when these must be confirmed. AskMaterialFields runs a
 * MaterialAsking, which picks the lists, confirms the inputs and then asks material by material
 * through AskProductFields; FindProductByCode serves the confirming with a keypad. A cancel at any
 * point ends the whole round with false. The generic fields are state shared beyond the class,
 * reset on request before the inputs and again before the outputs.
 */
#include "data/record/materialFields.h"

#include "core/common/capitals.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "data/order/Prpr.h"

using namespace Qt::StringLiterals;

namespace modGUI_Uti {
namespace {

using Rows = QList<IORecordWithFieldValues>;

// The language is part of the column name: with EN the text is read from Desc_EN.
QString describe(const QString &product, const QString &language) {
    return VarnecPDB::LookupFieldValue(u"Prod"_s, u"Id="_s + product, u"Desc_"_s + language);
}

// Asks for the fields of one question, in the order of its materials.
class MaterialAsking {
public:
    explicit MaterialAsking(const MaterialQuestion &question) : m_question(question) {}

    bool ask(Materials &materials) {
        // Sources other than Given start from the stored lists; for Confirmed, the question's
        // inputs merely serve to find the place in its confirmed list.
        materials = m_question.source == MaterialQuestion::Given
                        ? Materials{m_question.inputs, m_question.outputs}
                        : m_question.stored;
        resetGenerics();
        // Products come before fields, because the fields belong to the product and a replaced one
        // must have lost its Id by then.
        if (!confirmInputs(materials.inputs) || !askAll(materials.inputs, Prpr::Input))
            return false;
        resetGenerics();
        return askAll(materials.outputs, Prpr::Output);
    }

private:
    void resetGenerics() const {
        if (m_question.resetGenerics)
            modFieldsGen::ResetGenericFields();
    }

    bool askAll(Rows &records, int direction) const {
        for (IORecordWithFieldValues &record : records) {
            modFieldsGen::NewValuesRequest how = m_question.fields;
            how.record = record.IORecord.Id;
            how.ownerBefore = record.IORecord.Id2;
            how.typed = record.FieldValues;
            // AskProductFields turns this on again for a material without an Id, such as one whose
            // product was just replaced.
            how.reload = false; // what the material had is proposed
            if (!AskProductFields(record.IORecord.Id_Prod, direction, m_question.machDate, how,
                                  record.FieldValues))
                return false;
        }
        return true;
    }

    // Another product may have been used than the stored one.
    bool confirmInputs(Rows &records) const {
        if (m_question.source < MaterialQuestion::Confirmed)
            return true;
        for (IORecordWithFieldValues &record : records) {
            modIO::Material &material = record.IORecord;
            // Confirmed looks the product up without asking. ConfirmedAgain asks where Confirm is
            // 1 and keeps the other products. No value means that the operator left.
            const std::optional<QString> product =
                m_question.source == MaterialQuestion::Confirmed ? confirmedFor(material.Id_Prod)
                : material.Confirm == 1 ? FindProductByCode(material.Id_Prod, m_question.language)
                                        : material.Id_Prod;
            if (!product)
                return false;
            // The exchange stores the new product and returns the old one: A replaced by B clears
            // the Id, while A confirmed as A keeps it.
            if (std::exchange(material.Id_Prod, *product) != *product)
                material.Id.clear(); // what was said about the old one is not true of it
        }
        return true;
    }

    // Pairs the two lists by place, up to the end of the shorter one; the first input with that
    // product decides. Without a match the product stays.
    QString confirmedFor(const QString &product) const {
        for (qsizetype i = 0; i < std::min(m_question.inputs.size(), m_question.confirmed.size()); ++i) {
            if (m_question.inputs[i].IORecord.Id_Prod == product)
                return m_question.confirmed[i].IORecord.Id_Prod;
        }
        return product;
    }

    const MaterialQuestion &m_question;
};

} // namespace

bool AskMaterialFields(const MaterialQuestion &question, Materials &materials) {
    const modFields::KeepFieldSet others;
    Materials asked;
    if (!MaterialAsking(question).ask(asked)) {
        materials = {};
        return false;
    }
    materials = asked;
    return true;
}

bool AskProductFields(const QString &product, int direction, const QString &machDate,
                      const modFieldsGen::NewValuesRequest &how, modFieldsGen::EnteredValues &values) {
    modFieldsGen::NewValuesRequest request = how;
    request.owner = product;
    request.kind = direction;
    request.machDate = machDate;
    request.machine = VarnekUtiCommon::WithoutStamp(machDate);
    request.title = VarnekLan::TranslateText(direction == Prpr::Input ? u"Inputs"_s : u"Outputs"_s);
    // Without a record there are no earlier values to propose, so the fields are reloaded even if
    // the caller said no.
    request.reload = how.reload || how.record.isEmpty();
    if (!request.reload)
        modFields::PrepareOwnerFields(request);
    values.clear();
    return modFieldsGen::AskFields(request, values);
}

// Repeats until a code names a product that the user can see, or the operator leaves. Without a
// keypad it returns at once, as if the operator had left.
std::optional<QString> FindProductByCode(const QString &expected, const QString &language, int type) {
    constexpr int longestCode = 25;
    while (modFieldsGen::keypad) {
        const QString title = VarnekLan::TranslateText(u"ProductCode"_s);
        const auto answer =
            modFieldsGen::keypad({.prompt = expected + u'-' + describe(expected, language) + u'\n' + title,
                                  .title = title,
                                  .type = VarnekUtiCommon::TextValue,
                                  .maxLength = longestCode});
        if (!answer)
            return std::nullopt;
        const QString code = inCapitals(answer->value(0));
        const modMain::VisibleProduct product = modMain::UserCanSeeProduct(code, {.prodType = type});
        if (product.isFound)
            return code;
        VarnekLan::ShowMessage(product.isUnknown ? u"DatabaseAway"_s : u"ProdNotFound2"_s, code);
    }
    return std::nullopt;
}

} // namespace modGUI_Uti
