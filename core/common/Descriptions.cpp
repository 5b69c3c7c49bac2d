/*
 * Connects language codes with the members and columns of Descriptions through one table, so that
 * reading, writing and column names follow the same choice. A code that isn't in the table leads
 * to English in all of them.
 */
#include "core/common/Descriptions.h"

namespace {

struct Language {
    const char *code;
    const char *column;
    QString Descriptions::*text;
};

constexpr Language english = {"en", "Desc_en", &Descriptions::Desc_en};
constexpr Language languages[] = {
    {"de", "Desc_de", &Descriptions::Desc_de}, english,
    {"es", "Desc_es", &Descriptions::Desc_es}, {"it", "Desc_it", &Descriptions::Desc_it},
    {"pt", "Desc_pt", &Descriptions::Desc_pt}, {"sk", "Desc_sk", &Descriptions::Desc_sk},
    {"zh", "Desc_zh", &Descriptions::Desc_zh},
};

const Language &find(const QString &code) {
    for (const Language &language : languages) {
        if (code == QLatin1StringView(language.code))
            return language;
    }
    return english;
}

} // namespace

const QString &Descriptions::DescByLang(const QString &language) const {
    return this->*find(language).text;
}

// With an unknown code this overwrites the English text.
void Descriptions::setDescription(const QString &language, const QString &description) {
    this->*find(language).text = description;
}

void Descriptions::fillOthers(const QString &language, const Descriptions &pattern) {
    const QString text = DescByLang(language);
    // Texts equal to the pattern's are replaced only if this one was changed. If the pattern has
    // "Pump" and "Pumpe" and the English text is now "Valve", a German "Pumpe" becomes "Valve"
    // too; if it is still "Pump", only empty texts are filled.
    const bool isOther = text != pattern.DescByLang(language);
    for (const Language &each : languages) {
        QString &own = this->*each.text;
        if (own.isEmpty() || (isOther && own == pattern.*each.text))
            own = text;
    }
}

QString descColumn(const QString &language) {
    return QString::fromLatin1(find(language).column);
}
