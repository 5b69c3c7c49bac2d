#include "updater/IEFeatures.h"

#include "core/system/RunTimeError.h"
#include "platform/registry.h"

using namespace Qt::StringLiterals;

namespace updater {
namespace {

struct Feature {
    const char *name;
    int fallback;
};
constexpr Feature features[] = {
    {"FEATURE_ENABLE_WEB_CONTROL_VISUALS", 1},
    {"FEATURE_RESTRICT_ACTIVEXINSTALL", 1},
    {"FEATURE_ADDON_MANAGEMENT", 0},
    {"FEATURE_AJAX_CONNECTIONEVENTS", 1},
    {"FEATURE_ENABLE_CLIPCHILDREN_OPTIMIZATION", 1},
    {"FEATURE_MANAGE_SCRIPT_CIRCULAR_REFS", 1},
    {"FEATURE_MIME_HANDLING", 1},
    {"FEATURE_DOMSTORAGE", 1},
    {"FEATURE_GPU_RENDERING", 1},
    {"FEATURE_IVIEWOBJECTDRAW_DMLT9_WITH_GDI", 0},
    {"FEATURE_NINPUT_LEGACYMODE", 0},
    {"FEATURE_DISABLE_LEGACY_COMPRESSION", 1},
    {"FEATURE_LOCALMACHINE_LOCKDOWN", 0},
    {"FEATURE_BLOCK_LMZ_OBJECT", 0},
    {"FEATURE_BLOCK_LMZ_SCRIPT", 0},
    {"FEATURE_DISABLE_NAVIGATION_SOUNDS", 1},
    {"FEATURE_SCRIPTURL_MITIGATION", 1},
    {"FEATURE_SPELLCHECKING", 1},
    {"FEATURE_STATUS_BAR_THROTTLING", 1},
    {"FEATURE_TABBED_BROWSING", 1},
    {"FEATURE_VALIDATE_NAVIGATE_URL", 1},
    {"FEATURE_WEBOC_DOCUMENT_ZOOM", 1},
    {"FEATURE_WEBOC_POPUPMANAGEMENT", 1},
    {"FEATURE_WEBOC_MOVESIZECHILD", 0},
    {"FEATURE_WEBSOCKET", 1},
    {"FEATURE_WINDOW_RESTRICTIONS", 1},
    {"FEATURE_XMLHTTP", 1},
};

const QString browser = u"Software\\Microsoft\\Internet Explorer\\"_s;
const QString emulation = u"FEATURE_BROWSER_EMULATION"_s;

void store(const QString &path, const QString &value) {
    if (!registry::writePath(path, value))
        throw RunTimeError(RunTimeError::PathAccess, path);
}

} // namespace

QString IEFeatures::InstalledVersion() const {
    for (const auto &name : {u"svcVersion"_s, u"Version"_s}) {
        const QString version = registry::readPath(u"HKLM\\"_s + browser + name).value_or(QString());
        if (!version.isEmpty())
            return version;
    }
    return u"7"_s;
}

QString IEFeatures::pathOf(const QString &feature) const {
    return u"HKCU\\"_s + browser + u"Main\\FeatureControl\\"_s + feature + u'\\' + ExeName;
}

void IEFeatures::WriteFeature(const QString &name, int value) const {
    store(pathOf(name), QString::number(value));
}

int IEFeatures::feature(const QString &name) const {
    const auto known = std::find_if(std::begin(features), std::end(features),
                                    [&](const Feature &entry) { return name == QLatin1String(entry.name); });
    if (known == std::end(features))
        throw RunTimeError(RunTimeError::InvalidArgument, name);
    if (const auto stored = registry::readPath(pathOf(name)))
        return stored->toInt();
    WriteFeature(name, known->fallback);
    return known->fallback;
}

void IEFeatures::setFeature(const QString &name, int value) const {
    WriteFeature(name, value);
}

int IEFeatures::FEATURE_BROWSER_EMULATION() const {
    return registry::readPath(pathOf(emulation)).value_or(u"7000"_s).toInt();
}

void IEFeatures::setFEATURE_BROWSER_EMULATION(int version) const {
    version = std::max(version, 7);
    WriteFeature(emulation, version * 1000 + (version < 11 ? 0 : 1));
}

QString IEFeatures::ReadPageSetup(const QString &key, const std::optional<QString> &fallback) const {
    if (const auto stored = registry::readPath(u"HKCU\\"_s + browser + u"PageSetup\\"_s + key))
        return *stored;
    if (fallback)
        WritePageSetup(key, *fallback);
    return fallback.value_or(QString());
}

void IEFeatures::WritePageSetup(const QString &key, const QString &value) const {
    store(u"HKCU\\"_s + browser + u"PageSetup\\"_s + key, value);
}

} // namespace updater
