#include "data/record/materialFields.h"

#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "data/order/modPr.h"

using namespace Qt::StringLiterals;

namespace modGUI_Uti {
namespace {

using Rows = QList<IORecordWithFieldValues>;

constexpr int productCell = 5; // of rows of modIO
constexpr int descriptionCell = 6;

Rows wrapped(const QStringList &rows) {
    Rows records;
    for (const QString &row : rows)
        records.append({row, {}});
    return records;
}

QString describe(const QString &product, const QString &language) {
    return VarnecPDB::LookupFieldValue(u"Prod"_s, u"Id="_s + product, u"Desc_"_s + language);
}

// Asks for the fields of one question, in the order of its rows.
class MaterialAsking {
public:
    explicit MaterialAsking(const MaterialQuestion &question) : m_question(question) {}

    bool ask(Materials &materials) {
        loadRows(materials);
        const bool confirms = !m_areRelations && m_question.source >= MaterialQuestion::Confirmed;
        resetGenerics();
        const bool hasInputs =
            confirms ? confirmInputs(materials.inputs) : askAll(materials.inputs, Prpr::Input);
        if (!hasInputs)
            return false;
        resetGenerics();
        return askAll(materials.outputs, Prpr::Output);
    }

private:
    void loadRows(Materials &materials) {
        materials = {m_question.inputs, m_question.outputs, {}};
        if (m_question.source == MaterialQuestion::Given)
            return;
        m_areRelations = m_question.record.isEmpty();
        if (m_areRelations) {
            materials = {wrapped(Prpr::Load(m_question.product, Prpr::Input, m_question.language)),
                         wrapped(Prpr::Load(m_question.product, Prpr::Output, m_question.language)),
                         {}};
            return;
        }
        QStringList inputs, outputs;
        tsio::Load(m_question.record, inputs, outputs,
                   {.reference = m_question.reference, .language = m_question.language}, &materials.pieces);
        if (!inputs.isEmpty())
            materials.inputs = wrapped(inputs);
        if (!outputs.isEmpty())
            materials.outputs = wrapped(outputs);
    }

    void resetGenerics() const {
        if (m_question.resetGenerics)
            modFieldsGen::ResetGenericFields();
    }

    std::optional<modIO::ParsedRow> parsed(const IORecordWithFieldValues &record) const {
        return m_areRelations ? modPr::ParseRelationRow(record.IORecord) : modIO::ParseIORow(record.IORecord);
    }

    bool askFor(IORecordWithFieldValues &record, const modIO::ParsedRow &row, int direction) const {
        modFieldsGen::NewValuesRequest how = m_question.fields;
        how.record = row.Id;
        return AskProductFields(row.Id_Prod, direction, m_question.machDate, how, record.FieldValues);
    }

    bool askAll(Rows &records, int direction) const {
        for (IORecordWithFieldValues &record : records) {
            if (const auto row = parsed(record); row && !askFor(record, *row, direction))
                return false;
        }
        return true;
    }

    // Another product may have been used than the stored one.
    bool confirmInputs(Rows &records) const {
        for (IORecordWithFieldValues &record : records) {
            const auto stored = parsed(record);
            const qsizetype place = stored ? placeOfGiven(stored->Id_Prod) : -1;
            if (place < 0)
                continue;
            std::optional<QString> product = stored->Id_Prod;
            if (m_question.source == MaterialQuestion::Confirmed && place < m_question.confirmed.size()) {
                const auto confirmed = parsed(m_question.confirmed[place]);
                if (!confirmed)
                    return true;
                product = confirmed->Id_Prod;
            } else if (stored->Confirm == 1) {
                product = FindProductByCode(stored->Id_Prod, m_question.language);
            }
            if (!product)
                return false;
            useProduct(record, *product);
            if (const auto row = parsed(record); row && !askFor(record, *row, Prpr::Input))
                return false;
        }
        return true;
    }

    qsizetype placeOfGiven(const QString &product) const {
        for (qsizetype i = 0; i < m_question.inputs.size(); ++i) {
            if (const auto row = parsed(m_question.inputs[i]); row && row->Id_Prod == product)
                return i;
        }
        return -1;
    }

    void useProduct(IORecordWithFieldValues &record, const QString &product) const {
        QStringList cells = record.IORecord.split(u'\t');
        if (cells[productCell] == product)
            return;
        cells[productCell] = product;
        cells[descriptionCell] = describe(product, m_question.language);
        record.IORecord = cells.join(u'\t');
    }

    const MaterialQuestion &m_question;
    bool m_areRelations = false;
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
    request.reload = how.reload || how.record.isEmpty();
    if (!request.reload)
        modFields::PrepareOwnerFields(request);
    values.clear();
    return modFieldsGen::AskFields(request, values);
}

std::optional<QString> FindProductByCode(const QString &expected, const QString &language, int type) {
    constexpr int longestCode = 25;
    while (modFieldsGen::keypad) {
        const auto answer = modFieldsGen::keypad({.prompt = expected + u'-' + describe(expected, language),
                                                  .title = VarnekLan::TranslateText(u"ProductCode"_s),
                                                  .type = VarnekUtiCommon::TextValue,
                                                  .maxLength = longestCode});
        if (!answer)
            return std::nullopt;
        const QString code = answer->value(0).toUpper();
        if (modMain::UserCanSeeProduct(code, {.useMachineRelation = true, .prodType = type}).isFound)
            return code;
        VarnekLan::ShowMessage(u"ProdNotFound2"_s, code);
    }
    return std::nullopt;
}

} // namespace modGUI_Uti
