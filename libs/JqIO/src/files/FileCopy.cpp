#include "files/FileCopy.h"

#include "files/AtomicFile.h"

namespace JqIO {
namespace {

constexpr qint64 PieceBytes = 1 << 20;

} // namespace

bool SaveWithRest(const QString& target, const QByteArray& head, QFile& source)
{
    AtomicFile copy(target);
    if (!copy.isOpen())
        return false;
    for (QByteArray piece = head + source.read(PieceBytes); !piece.isEmpty();
         piece = source.read(PieceBytes))
        if (copy.write(piece) != piece.size())
            return false;
    return source.error() == QFile::NoError && copy.Commit();
}

bool CopyReplacing(const QString& source, const QString& target)
{
    QFile file(source);
    return file.open(QIODevice::ReadOnly) && SaveWithRest(target, {}, file);
}

} // namespace JqIO
