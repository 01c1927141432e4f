#include "files/FolderListing.h"

#include <QDirIterator>

#include <algorithm>

namespace JqIO {

QStringList ListFilesInTree(const QString& folder, Qt::CaseSensitivity order, FileLinks links,
                            const JqShared::CancelCallback& canceled)
{
    if (folder.isEmpty())
        return {};
    QDir::Filters filters = QDir::Files;
    filters.setFlag(QDir::NoSymLinks, links == FileLinks::LeftOut);
    QDirIterator files(QDir(folder).absolutePath(), filters, QDirIterator::Subdirectories);
    QStringList paths;
    while (files.hasNext()) {
        JqShared::ThrowIfCanceled(canceled);
        paths << files.next();
    }
    std::sort(paths.begin(), paths.end(), [order](const QString& first, const QString& second) {
        const int comparison = first.compare(second, order);
        return comparison != 0 ? comparison < 0 : first < second;
    });
    return paths;
}

QStringList FilterBySuffix(const QStringList& paths, const QString& suffix)
{
    const QString ending = '.' + suffix;
    QStringList matching;
    for (const QString& path : paths)
        if (path.endsWith(ending, Qt::CaseInsensitive))
            matching << path;
    return matching;
}

QStringList ListFilesBySuffix(const QString& folder, const QString& suffix)
{
    return FilterBySuffix(ListFilesInTree(folder), suffix);
}

QString CommonParentDirectory(QStringList paths, const QString& fallback)
{
    if (paths.isEmpty())
        return fallback;
    paths.sort();
    const QString first = paths.first(), last = paths.last();
    const qsizetype slash =
        first.left(std::ranges::mismatch(first, last).in1 - first.begin()).lastIndexOf('/');
    return slash > 0 ? first.left(slash) : fallback;
}

} // namespace JqIO
