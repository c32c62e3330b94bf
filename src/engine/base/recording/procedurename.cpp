/*
 * Finds the procedure's file name for a section, first in the position stored with it, then in the
 * text that its header points to. The pointers count from 1 and file offsets from 0, hence the
 * subtractions.
 */
#include "engine/base/recording/procedurename.h"

#include "formats/filenames.h"
#include "platform/texts/text.h"
#include "records/dataheader.h"
#include "records/position.h"

namespace engine::base {

using formats::procedureExtension;

Result<QString> procedureNameIn(const platform::File &file, const records::HeaderType &header)
{
    constexpr qint64 longestText = 512;
    // Only there it has all its letters. Older programs wrote no position.
    if (header.PosDataPtr > 0) {
        const auto position = file.recordAt<records::PositionData>(header.PosDataPtr - 1);
        const QString name = position ? platform::trimmedText(position->ProcName) : QString();
        if (!name.isEmpty())
            return name + procedureExtension;
    }
    // The name's text ends where testAlgPtr begins: pointers 601 and 701 give 100 bytes from
    // offset 600. The clamp keeps damaged pointers from asking for a negative or huge length.
    const qint64 length = std::clamp<qint64>(qint64(header.testAlgPtr) - header.testNamePtr, 0, longestText);
    return file.readAt(std::max<qint64>(header.testNamePtr, 1) - 1, length)
        .and_then([&](const QByteArray &bytes) -> Result<QString> {
            const QString text = platform::trim(platform::fromAnsi(bytes));
            // The search starts at 1 so that a bare extension does not pass for a name.
            const qsizetype extension = text.indexOf(procedureExtension, 1); // the description follows it
            if (extension < 0)
                return failure(QString("The data file \"%1\" does not name its procedure.").arg(file.path()));
            return text.left(extension) + procedureExtension;
        });
}

} // namespace engine::base
