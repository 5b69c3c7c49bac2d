// Picture formats for which other programs have registered filters. Their modules cannot run here: the
// formats are named, and only bitmaps are written.
#pragma once
#include "console/vision/imaging/mRegistry.h"
#include "platform/ui/PictureBox.h"

namespace console {

class MSGrphFilter {
public:
    MSGrphFilter();

    bool IsImportSupported() const { return !m_imports.isEmpty(); }
    bool IsExportSupported() const { return !m_exports.isEmpty(); }

    // For file dialogs: name and pattern of one format after the other. Throw when nothing is registered.
    QString ImportFilterStr() const;
    QString ExportFilterStr() const;

    // Among the last four characters; "tif" and "jpg" for their longer names.
    static QString extensionOf(const QString &file);

    // False for all but bitmaps.
    bool MsoSavePicture(const QString &file, const ui::PictureBox &box) const;

private:
    QList<mRegistry::GraphicsFilterInfo> m_imports;
    QList<mRegistry::GraphicsFilterInfo> m_exports;
};

} // namespace console
