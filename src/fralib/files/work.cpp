#include "fralib/files/work.h"

#include "fralib/link/message.h"
#include "platform/files/files.h"
#include "platform/texts/text.h"
#include "platform/time/datetime.h"

namespace fralib {
namespace {

QString workFilePath(const TSystemSettings &settings, int FRANum)
{
    return settings.SystemPath + QString::asprintf("\\FRAWork.%03d", FRANum);
}

Result<QByteArray> contentIfAny(const QString &path)
{
    return platform::isMissing(path) ? QByteArray() : platform::readFile(path);
}

} // namespace

void setText(std::span<char> field, QStringView text)
{
    platform::setField(field, text);
}

QString textOf(std::span<const char> field)
{
    return platform::trimmedText(field);
}

TFRAWork freeSlot()
{
    TFRAWork slot{};
    setText(slot.ProcName, {});
    setText(slot.TestName, {});
    setText(slot.Comment, {});
    return slot;
}

void numberQueue(WorkTable &table)
{
    constexpr double century = 36525;
    std::map<double, TFRAWork *> byTime; // of two equal times only the first slot's gets a place
    for (TFRAWork &slot : table) {
        slot.QueuePos = 0;
        if (const double time = slot.RequestTime;
            slot.Stat == SlotState::Queued && time < platform::now() + century)
            byTime.emplace(time, &slot);
    }
    for (int position = 0; const auto &[time, slot] : byTime)
        slot->QueuePos = ++position;
}

std::optional<int> queuedAt(const WorkTable &table, int position)
{
    const auto found = std::ranges::find_if(table, [&](const TFRAWork &slot) {
        return position > 0 && slot.QueuePos == position && slot.Stat == SlotState::Queued;
    });
    return found == table.end() ? std::nullopt : std::optional(int(found - table.begin()));
}

void queueAgain(WorkTable &table)
{
    for (TFRAWork &slot : table) {
        if (slot.Stat == SlotState::Held || slot.Stat == SlotState::Running)
            slot.Stat = SlotState::Queued;
    }
    numberQueue(table);
}

records::DateTime UniqueRequestTime(const WorkTable &table, int Slot, records::DateTime now)
{
    constexpr double tenthOfASecond = 0.1 / 86400;
    const auto hasThisTime = [&](const TFRAWork &other) {
        return &other != &table[Slot] && other.RequestTime == now;
    };
    while (std::ranges::any_of(table, hasThisTime))
        now += tenthOfASecond;
    return now;
}

Result<void> saveWorkFile(const TSystemSettings &settings, int FRANum, const WorkTable &table)
{
    QByteArray content;
    for (const TFRAWork &slot : table)
        content.append(platform::bytesOf(slot));
    const QString path = workFilePath(settings, FRANum);
    // Slots beyond the table, from a time with a larger multiplexer, stay.
    return contentIfAny(path).and_then([&](const QByteArray &before) {
        return platform::replaceFile(path, content.append(before.mid(content.size())));
    });
}

Result<WorkTable> loadWorkFile(const TSystemSettings &settings, int FRANum)
{
    return contentIfAny(workFilePath(settings, FRANum)).map([&](const QByteArray &content) {
        WorkTable table(settings.FRA.at(FRANum).MUXChans, freeSlot());
        for (size_t slot = 0; slot < std::min(table.size(), size_t(content.size()) / sizeof(TFRAWork));
             ++slot)
            table[slot] = platform::valueAt<TFRAWork>(content, qsizetype(slot * sizeof(TFRAWork)));
        queueAgain(table);
        return table;
    });
}

} // namespace fralib
