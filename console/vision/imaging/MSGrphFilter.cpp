/*
 * Builds the filter texts for file dialogs from the graphics filters that are registered for
 * import and export, and saves a picture box as a bitmap. Both lists are read once, on
 * construction.
 */
#include "console/vision/imaging/MSGrphFilter.h"
#include "platform/RunTimeError.h"

using namespace Qt::StringLiterals;

namespace console {
namespace {

using Filters = QList<mRegistry::GraphicsFilterInfo>;

QString namesAndPatterns(const Filters &filters) {
    // Thrown for an empty list, so neither filter text can be built without at least one
    // registered filter.
    if (filters.isEmpty())
        throw RunTimeError(RunTimeError::SubscriptOutOfRange, u"Subscript out of range"_s);
    QStringList texts;
    for (const auto &filter : filters)
        texts << u"%1 (*.%2 )|*.%2"_s.arg(filter.Name, filter.Extensions);
    return texts.join(u'|');
}

} // namespace

MSGrphFilter::MSGrphFilter() {
    mRegistry::EnumGraphicsFilters(m_imports, false);
    mRegistry::EnumGraphicsFilters(m_exports, true);
}

QString MSGrphFilter::ImportFilterStr() const {
    const QString formats = namesAndPatterns(m_imports);
    QString all;
    // For bmp and gif this gives "*.bmp;*.gif;", to which the two longer spellings are added.
    for (const auto &filter : m_imports)
        all += u"*."_s + filter.Extensions + u';';
    all += u"*.tiff;*.jpeg"_s;
    return u"All graphics (%1)|%1|%2"_s.arg(all, formats);
}

QString MSGrphFilter::ExportFilterStr() const {
    const QString formats = namesAndPatterns(m_exports);
    // Bitmaps are what MsoSavePicture writes, so they are offered even if no filter is registered
    // for them.
    const bool hasBitmaps =
        std::ranges::any_of(m_exports, [](auto &filter) { return filter.Extensions == u"bmp"; });
    return hasBitmaps ? formats : u"Windows bitmap (*.bmp)|*.bmp|"_s + formats;
}

QString MSGrphFilter::extensionOf(const QString &file) {
    // Four characters hold "tiff" and "jpeg" whole, and shorter endings with their dot: "a.BMP"
    // gives ".BMP" and then "bmp".
    QString extension = file.right(4);
    if (extension.startsWith(u'.'))
        extension.remove(0, 1);
    if (extension == u"tiff")
        return u"tif"_s;
    return extension == u"jpeg" ? u"jpg"_s : extension.toLower();
}

// For other extensions it returns false and writes no file.
bool MSGrphFilter::MsoSavePicture(const QString &file, const ui::PictureBox &box) const {
    return extensionOf(file) == u"bmp" && box.picture().save(file, "BMP");
}

} // namespace console
