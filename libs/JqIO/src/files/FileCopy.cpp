#include "files/FileCopy.h"

#include "files/AtomicFile.h"

namespace JqIO {
namespace {

constexpr qint64 PieceBytes = 1 << 20;

} // namespace

bool CopyReplacing(const QString& source, const QString& target)
{
    QFile file(source);
    AtomicFile copy(target);
    if (!file.open(QIODevice::ReadOnly) || !copy.isOpen())
        return false;
    for (QByteArray piece = file.read(PieceBytes); !piece.isEmpty(); piece = file.read(PieceBytes))
        if (copy.write(piece) != piece.size())
            return false;
    return file.error() == QFile::NoError && copy.Commit();
}

} // namespace JqIO
