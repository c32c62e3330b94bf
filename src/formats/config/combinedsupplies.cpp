/*
 * Reads and writes the table of group limits, one fixed-size record with a short text per
 * controller board. Loading turns the texts into numbers and puts the system type's default where
 * that fails; storing keeps the texts as they are.
 */
#include "formats/config/combinedsupplies.h"

#include "formats/config/recordfile.h"
#include "platform/files/files.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"

namespace formats {
namespace {

// The layout is that of the file: a length byte, 255 characters and 12 more bytes make the 268
// that the assertion guards. The length can't exceed the text, as a quint8 ends at 255.
struct SupplyRecord {
    quint8 length;
    char text[255];
    qint32 unused[3];
};
static_assert(sizeof(SupplyRecord) == 268);

constexpr int recordsInFile = 64;

} // namespace

std::vector<int> LoadCombinedSupplies(const QString &systemFolder, int systemType, int boards)
{
    const int usual = systemType == 1 || systemType == 3 ? 32 : 8;
    std::vector<int> limits(std::max(boards, 0), usual);
    // The result is ignored on purpose: the list already holds the defaults, so boards that aren't
    // read, among them those past the 64th, keep theirs.
    std::ignore = readRecords<SupplyRecord>(
        systemFolder + "\\CombSply.cfg", std::min(int(limits.size()), recordsInFile),
        [&](int board, const SupplyRecord &record) {
            limits[board] =
                platform::parseInt(platform::fromAnsi({record.text, record.length})).value_or(usual);
        });
    return limits;
}

Result<void> storeCombinedSupplies(const QString &systemFolder, const QStringList &limits)
{
    QByteArray content;
    // Writes all 64 records however short the list is; boards without a text get "8".
    for (int board = 0; board < recordsInFile; ++board) {
        SupplyRecord record{};
        // Cut before the length is taken, which would otherwise wrap in its single byte.
        const QByteArray text = platform::toAnsi(limits.value(board, "8")).left(sizeof record.text);
        record.length = quint8(text.size());
        std::ranges::copy(text, record.text);
        content.append(platform::bytesOf(record));
    }
    return platform::replaceFile(systemFolder + "\\CombSply.cfg", content);
}

} // namespace formats
