#include "engine/base/stores/fracalibration.h"

#include "engine/api/base.h"
#include "engine/base/events/guard.h"
#include "engine/base/state/shared.h"
#include "platform/bytes.h"
#include "platform/files/files.h"
#include "platform/texts/numbers.h"

#include <numbers>

namespace engine::base {
namespace {

constexpr int loadingPlace = 280;
constexpr qsizetype tableSize = sizeof(TCalInfo);

constinit UnitOf<std::vector<TCalInfo>> tables;

// Frequency, phase in degrees and gain; as much as can be read of them.
TCalPoint pointOf(const QString &line)
{
    const QStringList fields = line.split(u'\t');
    const auto frequency = platform::parseFloat(fields.value(0));
    const auto degrees = platform::parseFloat(fields.value(1));
    const double gain = platform::parseFloat(fields.value(2)).value_or(0);
    if (!frequency || gain == 0)
        return {};
    if (!degrees)
        return {float(*frequency), 0, 0};
    return {float(*frequency), *degrees / 180 * std::numbers::pi, 1 / gain};
}

TCalInfo tableOf(const QStringList &lines)
{
    TCalInfo table{};
    auto &points = table.MuxPos.front();
    for (size_t point = 0; point < points.size(); ++point)
        points[point] = pointOf(lines.value(qsizetype(point) + 1)); // behind the header line
    table.MuxPos.fill(points);
    return table;
}

bool takeStored(const QByteArray &content)
{
    // The link to our own analyzer board keeps a use flag and one table under the same name.
    const qsizetype start = content.size() == tableSize + 1 ? 1 : 0;
    for (qsizetype offset = start; TCalInfo & table : *tables) {
        table = platform::valueAt<TCalInfo>(content, offset);
        offset += tableSize;
    }
    return true;
}

} // namespace

Unit &fraCalibrationUnit()
{
    return tables;
}

const std::vector<TCalInfo> &fraCalibration()
{
    return *tables;
}

Result<bool> LoadFRACalInfo(const QString &folder, int count)
{
    if (count < 1)
        return failure(QString("%1 calibration tables can't be loaded: ask for one or more.").arg(count));
    tables->resize(size_t(count));

    const QString storedPath = folder + "\\FRAData.cfg";
    if (platform::fileExists(storedPath))
        return platform::readFile(storedPath).map(takeStored);

    const QString textPath = folder + "\\FraMuxData.txt";
    if (!platform::fileExists(textPath))
        return false;
    return platform::readLines(textPath).and_then([&](const QStringList &lines) {
        tables->front() = tableOf(lines);
        return platform::replaceFile(storedPath, std::as_bytes(std::span(*tables))).map([] { return true; });
    });
}

extern "C" void VBFRAGetCalInfo(qint32 count)
{
    guarded(loadingPlace, false, [&]() -> Result<bool> {
        if (!isBound())
            return failure("The analyzer's calibration was asked for before InitializeVars.");
        return LoadFRACalInfo(shared().paths.SysPath, count);
    });
}

} // namespace engine::base
