#pragma once

#include "platform/result.h"

#include <QStringList>

#include <array>
#include <optional>
#include <vector>

// A list of tests to start: a text file with a line for each channel, its fields separated by tabs.
namespace engine::dialogs {

namespace StartField {
enum : int { Channel, FileName, Procedure, CRate, Weight, Comment, Count };
}

using StartRow = std::array<QString, StartField::Count>;

inline constexpr QLatin1String skippedChannel("Skip");

Result<std::vector<StartRow>> LoadStartFile(const QString &path);

// What a row's channel cell may hold at present.
QStringList startableChannels();

struct RowRefusal {
    int row = 0;
    int field = 0;
    QString text;
};

std::optional<RowRefusal> CheckStartRows(const std::vector<StartRow> &rows);

std::vector<qint32> channelsOf(const std::vector<StartRow> &rows);

// For rows that have passed the check. One whose channel is no longer available is passed over.
void startRows(const std::vector<StartRow> &rows);

} // namespace engine::dialogs
