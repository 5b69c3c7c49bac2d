// Settings of the browser that the main program's windows embed, one store for each user. Here they are only
// kept: the browser that shows the pages now has none of them.
#pragma once
#include <QString>
#include <optional>

namespace updater {

class IEFeatures {
public:
    const QString ExeName = QStringLiteral("tarskZ9.exe");

    // "7" when none is installed.
    QString InstalledVersion() const;

    // A feature that is missing is written with its default by the first look at it.
    int feature(const QString &name) const;
    void setFeature(const QString &name, int value) const;
    // 7000 and so on; written by its version, which is 7 at least.
    int FEATURE_BROWSER_EMULATION() const;
    void setFEATURE_BROWSER_EMULATION(int version) const;

    QString ReadPageSetup(const QString &key, const std::optional<QString> &fallback = {}) const;
    void WritePageSetup(const QString &key, const QString &value) const;

private:
    void WriteFeature(const QString &name, int value) const;
    QString pathOf(const QString &feature) const;
};

} // namespace updater
