#include "formats/config/combinedsupplies.h"

#include "formats/config/recordfile.h"
#include "platform/numbers.h"
#include "platform/text.h"

namespace formats {
namespace {

struct SupplyRecord {
    quint8 length;
    char text[267];
};
static_assert(sizeof(SupplyRecord) == 268);

} // namespace

std::vector<int> LoadCombinedSupplies(const QString &systemFolder, int systemType, int boards)
{
    constexpr int recordsInFile = 64;
    const int usual = systemType == 1 || systemType == 3 ? 32 : 8;
    std::vector<int> limits(std::max(boards, 0), usual);
    std::ignore = readRecords<SupplyRecord>(
        systemFolder + "\\CombSply.cfg", std::min(int(limits.size()), recordsInFile),
        [&](int board, const SupplyRecord &record) {
            limits[board] =
                platform::parseInt(platform::fromAnsi({record.text, record.length})).value_or(usual);
        });
    return limits;
}

} // namespace formats
