/*
 * Lists the graphics filters for import or export from the machine's part of the registry.
 * EnumGraphicsFilters walks the keys, ReadFilterInfo reads one of them, and the texts pass through
 * TrimAtNull.
 */
#include "console/vision/imaging/mRegistry.h"
#include "platform/registry.h"

using namespace Qt::StringLiterals;

namespace console::mRegistry {

bool EnumGraphicsFilters(QList<GraphicsFilterInfo> &filters, bool isExport) {
    const QString root =
        u"Software\\Microsoft\\Shared Tools\\Graphics Filters\\"_s + (isExport ? u"Export"_s : u"Import"_s);
    const QStringList keys = registry::keysBelow(registry::Root::Machine, root);
    if (keys.isEmpty())
        return false;
    // Cleared only now, so that the caller's list survives when no key is found.
    filters.clear();
    for (const QString &key : keys)
        filters << ReadFilterInfo(root + u'\\' + TrimAtNull(key));
    return true;
}

GraphicsFilterInfo ReadFilterInfo(const QString &keyPath) {
    // A key that does not exist gives a record with empty fields, KeyPath too.
    if (!registry::keyExists(registry::Root::Machine, keyPath))
        return {};
    return {.Extensions = ReadLocalMachineString(keyPath, u"Extensions"_s).toLower(),
            .Name = ReadLocalMachineString(keyPath, u"Name"_s),
            .Path = ReadLocalMachineString(keyPath, u"Path"_s),
            .KeyPath = keyPath};
}

QString ReadLocalMachineString(const QString &keyPath, const QString &valueName) {
    return TrimAtNull(registry::read(registry::Root::Machine, keyPath, valueName));
}

QString TrimAtNull(const QString &text) {
    // Without a character 0 indexOf gives -1, and left(-1) returns the whole text.
    return text.left(text.indexOf(QChar(u'\0')));
}

} // namespace console::mRegistry
