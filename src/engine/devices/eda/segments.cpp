#include "engine/devices/eda/segments.h"

#include "engine/base/state/shared.h"
#include "platform/files/files.h"
#include "platform/texts/text.h"

namespace engine::devices::eda {

QString bootProgramPath()
{
    return base::shared().paths.TrevikPath + "\\V5_EDAPB.bin";
}

QString segmentPath(int segment)
{
    return base::shared().paths.TrevikPath + QString("\\V5_EDAS%1.bin").arg(segment);
}

Result<void> SplitDSPImage()
{
    constexpr int linesPerSegment = 8001;
    const Result<QStringList> lines = platform::readLines(base::shared().paths.TrevikPath + "\\V5_EDAS.bin");
    if (!lines)
        return failure(lines.error());
    DeleteDSPSegments();
    for (int first = 0; first < lines->size(); first += linesPerSegment) {
        const QByteArray content = platform::encodeLines(lines->mid(first, linesPerSegment));
        if (auto written = platform::replaceFileUnsynced(segmentPath(first / linesPerSegment + 1), content);
            !written)
            return written;
    }
    return {};
}

void DeleteDSPSegments()
{
    for (int segment = 1; segment <= segmentCount; ++segment)
        (void)platform::removeFile(segmentPath(segment)); // the next download replaces what stays
}

} // namespace engine::devices::eda
